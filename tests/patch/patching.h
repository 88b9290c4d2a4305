#pragma once

#include "tests/addons/loadedaddon.h"
#include "tests/preferences.h"
#include "tests/questions.h"
#include "tests/utilities/scripteddialogs.h"

#include <gtest/gtest.h>

#include <QAbstractButton>
#include <QMouseEvent>

// A patch page with a memory, and a user who is asked before a patch is lost.
class PatchDesk : public LoadedAddOn {
public:
    explicit PatchDesk(const char* addOn)
        : LoadedAddOn(addOn) {
        preferences.values = {{5, 0}, {13, 1}};
        memory().MAPI_associate(nullptr, &preferences, 0, nullptr);
    }
    FakePreferences preferences{1};
};
