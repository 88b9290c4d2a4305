#pragma once

namespace library {

// Enters the pictures of the library windows into the catalogue.
void addPictures();

} // namespace library
