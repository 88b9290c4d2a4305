#pragma once

namespace gallery {

// Adds a picture of every recipe that no window's catalogue uses yet, and keys with all four rows.
void addSamples();

} // namespace gallery
