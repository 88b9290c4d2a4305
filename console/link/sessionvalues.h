#pragma once

#include "console/SourceFiles/mem_mixer.h"

#include <QByteArray>

#include <optional>
#include <vector>

// Every value that belongs to the user's work, as it is kept in the project of the host. Values go by the
// names of their module and parameter, so that a later memory finds what it still has.
class SessionValues {
public:
    // Under the API lock.
    static QByteArray save(CMixerMemory& memory);

    // Nothing unless the data is whole.
    static std::optional<SessionValues> read(const QByteArray& data);
    // Stores what differs: shown everywhere, but not sent to the console. Under the API lock.
    void apply(CMixerMemory& memory) const;

private:
    struct Parameter {
        int module;
        int parameter;
        std::vector<qint32> values; // of all instances
    };
    std::vector<Parameter> parameters;
};
