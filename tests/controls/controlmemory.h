#pragma once

#include "tests/memapi/fakememapi.h"

// A memory for one control: what is written to it is kept, and the parameter's limits can be chosen.
class ControlMemory : public FakeMemApi {
public:
    struct Write {
        unsigned key;
        int value;
        bool operator==(const Write&) const = default;
    };

    Result MAPI_setValue(short element, short parameter, short channel, int value, unsigned kinds,
                         int transmit) override {
        if (element < 1 || refusing || (refusingSteps && isStep)) return E_FAIL;
        writes.push_back({observerKey(element, parameter, channel), value});
        return FakeMemApi::MAPI_setValue(element, parameter, channel, value / keptStep * keptStep, kinds,
                                         transmit);
    }
    int MAPI_defaultValue(short, short, short, bool alternative, Result* err) override {
        report(err, alternative && !alternativeDefault ? E_FAIL : S_OK);
        return alternative ? alternativeDefault.value_or(-1) : defaultValue;
    }
    Result MAPI_valueText(int, int kind, QString* text, QPixmap*, int value, int, short, int) override {
        *text = QString("%1:%2").arg(kind).arg(value);
        return S_OK;
    }
    int MAPI_valueFromDisplay(int, float shown, int) override { return int(shown * 10); }
    // Counts the acts that have written something, also those that belong to one run.
    void beginAct(const TMemProxy*, bool, bool turns) override {
        if (acts++) return;
        writesBefore = writes.size();
        isStep = turns;
    }
    void endAct() override {
        if (!--acts && writes.size() > writesBefore) ++undoSteps;
    }

    // Gives a control a parameter and binds it, as a window does.
    void bind(TMemProxy& proxy, short element = 5, short parameter = 3, short channel = 2) {
        proxy.setMemAPIaddress(element, parameter, channel);
        MAPI_bindProxy(&proxy, channel);
        writes.clear();
    }

    // Controls with one of these named addresses are bound to the element at the channel.
    Result MAPI_bindProxy(TMemProxy* proxy, int channel) override {
        if (const auto named = elements.find(proxy->namedAddress()); named != elements.end()) {
            proxy->element = named->second;
            proxy->parameter = 0;
            proxy->channel = short(channel);
        }
        return FakeMemApi::MAPI_bindProxy(proxy, channel);
    }

    std::map<QString, short> elements;
    std::vector<Write> writes;
    std::optional<int> alternativeDefault;
    int undoSteps = 0, acts = 0;
    std::size_t writesBefore = 0;
    bool refusingSteps = false, isStep = false;
    int keptStep = 1; // of the parameter's values only every so many-th is kept
};
