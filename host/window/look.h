#pragma once

class QString;

// The program's dark look. The editor's own windows bring theirs; ordinary dialogs follow the palette.
void applyLook();

// For status bar and dialogs of this program. It is set on those alone, because every widget below
// a style sheet is slower to draw.
QString frameStyle();
