#pragma once

class EditorWindows;
class QMenu;

// Puts Close, Close All, Tile and Cascade on top of the Windows menu.
void addWindowCommands(QMenu& menu, EditorWindows& windows);
