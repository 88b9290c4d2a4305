#pragma once

#include "widgets/forms/form.h"

namespace master {

extern const forms::Form form;

} // namespace master
