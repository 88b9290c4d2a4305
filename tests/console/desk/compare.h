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
// What each side has for itself, such as its navigation, is the same only while every act does the same on
// both. The recall of a factory preset doesn't.
Comparison compareMemories(CorvanIMemAPI& editor, DeskStore& console, bool withOwnAffairs = true);
