#pragma once

#include <QStringList>

class CorvanIMemAPI;
class DeskStore;

// Where the memories of editor and console differ, by name: every value that the two exchange, every block
// and every library entry. Empty when they hold the same.
struct Comparison {
    int values = 0, records = 0; // how many were compared
    QStringList differences;
};
// Selections, cues and navigation are each side's own affair, unless the two work in turn.
Comparison compareMemories(CorvanIMemAPI& editor, DeskStore& console, bool withOwnAffairs = true);
