#pragma once

#include <QString>

#include <vector>

// Where a port is to be found, and what the user knows it by.
struct PortPlace {
    QString name;
    QString address; // as long as it is there
    int system = 0;
};

// Gives names to the ports that are there now. Each keeps the one that it had before, also when another
// interface of the same make goes. One that is back under an address of its own isn't there yet: it has gone
// first, for all who have it open.
std::vector<PortPlace> named(std::vector<PortPlace> there, const std::vector<PortPlace>& before);
