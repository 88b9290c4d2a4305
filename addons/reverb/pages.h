#pragma once

#include "widgets/forms/form.h"

// The three reverbs have the same page, each with its own names, colour and beginning.
struct ReverbPage {
    const char* prefix;   // of its widgets
    const char* picture;  // part of its pictures' and meters' names
    const char* decrease; // the name of the button for a shorter time axis
    int type;             // CReverbGraph::revType
    int zoom;             // at the beginning
    QColor colour;        // of its values
    forms::Form form;     // with the name that the effect has in the console
};

inline constexpr int reverbPageCount = 3;
inline constexpr int reverbOwners = 9; // windows of the effect editor, each with pages of its own
extern const ReverbPage reverbPages[reverbPageCount];
