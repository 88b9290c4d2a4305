#pragma once

#include "widgets/forms/form.h"

#include <span>

// What a recall leaves as it is: fields of the inputs, fields of the outputs, and what concerns the whole
// console.
namespace recallsafe {

// A column of a grid, with a key to set and one to clear it for all channels.
struct Field {
    const char* name; // ends the names of its keys
    const char* head;
};

struct Side {
    const char* name; // begins the names of the widgets
    int channels;
    std::span<const Field> fields;
    const char* address;
    const char* bits; // of the fields, as CGrid takes them
    const char* disabled;
    QColor text;   // of the channels' labels
    QColor cursor; // behind them
    QString part(const char* what) const { return QString(name) + what; }
};
extern const Side sides[2];

extern const forms::Form form;

} // namespace recallsafe
