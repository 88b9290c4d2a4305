#pragma once

#include <QByteArray>

class SimConsole;

// Runs one line of text on the console and returns what to print: "help" lists what there is.
QByteArray runLine(SimConsole& console, const QByteArray& line);
