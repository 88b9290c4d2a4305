#pragma once

#include "memapi/memproxy.h"
#include "memapi/parameternamed.h"

#include <functional>
#include <set>

// For code that depends on many parameters at once. It reads them here, and is told when one of those that it
// read last has changed: on the GUI thread, once per turn of the event loop, under the memory's lock.
class FollowedValues : public TMemProxyBasic {
public:
    explicit FollowedValues(std::function<void()> changed)
        : changed(std::move(changed)) {}

    // From now on follows the values that `reads` reads through value(), and no others.
    template <class Reads> auto follow(IMemAPI& api, const Reads& reads) {
        const Scope scope(*this, api);
        return reads();
    }
    int value(ParameterNamed parameter, int channel);

    bool isModel48(); // see channels::isModel48()

    // The parts of the console whose edits are edits of the scene.
    static constexpr int sceneParts[] = {0, 1, 2, 11};
    bool isSceneEdited();

    void process(const Q_UINT8*, int, Q_UINT32) override { changed(); }

private:
    struct Scope {
        Scope(FollowedValues& values, IMemAPI& api);
        ~Scope();
        FollowedValues& values;
        const MemLocker lock;
    };

    const std::function<void()> changed;
    std::set<unsigned> keys;
    std::set<unsigned> before; // of which those that are not read again are given up
};
