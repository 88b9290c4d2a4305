#pragma once

#include "widgets/forms/form.h"

// The three reverbs have the same page, each with its own names, colour and beginning.
struct ReverbPage {
    const char* effect; // its name in the console, and of the window
    const char* title;
    const char* prefix;   // of its widgets
    const char* picture;  // part of its pictures' names
    const char* meter;    // the names of the meters
    const char* decrease; // the name of the button for a shorter time axis
    int type;             // CReverbGraph::revType
    int zoom;             // at the beginning
    QColor colour;        // of its values
    forms::Form form;
};

inline constexpr int reverbPageCount = 3;
extern const ReverbPage reverbPages[reverbPageCount];
