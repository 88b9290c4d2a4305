#pragma once

#include "console/SourceFiles/effects/effectdisplay.h"
#include "console/SourceFiles/mem_mixer.h"
#include "tests/console/desk/fades.h"
#include "tests/console/store.h"

// A whole console: one memory for parameters, blocks and libraries, in which a change has its consequences.
// How records and commands are read and written is its own.
class DeskStore : public ConsoleStore {
public:
    DeskStore();

    bool has(const wire::Address& a) const override;
    std::int32_t value(const wire::Address& a) const override;
    void change(const wire::Address& a, std::int32_t v) override;
    void hold(const wire::Address& a, std::int32_t v) override;
    QByteArray block(int type, int number) const override;
    std::int32_t setBlock(int type, int number, const QByteArray& data) override;
    std::int32_t command(const QByteArray& name, const QByteArray& block, wire::Reader operands) override;

    std::vector<wire::Address> followers() const override { return toTell; }
    void setFadeUnit(std::chrono::microseconds unit) override { fades.setUnit(unit); }
    std::vector<wire::Address> travel() override { return fades.travel(); }
    bool isFading() const { return fades.underWay(); }

    CMixerMemory& memory() { return *model; }

    std::function<void(const wire::Address&)> asked; // before each answer
    std::function<void(int entry)> sceneStored;

private:
    std::int32_t setRecord(int kind, int part, int record, const QByteArray& data);
    std::int32_t obey(const QByteArray& name, const QByteArray& block, wire::Reader operands);
    void changeEffect(const wire::Address& a, int number, std::int32_t v);
    std::int32_t copyChannels(const QByteArray& what, wire::Reader operands);
    void changeChannels(const QByteArray& what, wire::Reader operands);

    const std::unique_ptr<CMixerMemory> model;
    CEffectDisp effects{*model};
    Fades fades{*model};
    std::vector<wire::Address> toTell;
};

// Which kind of record a run of blocks is made of: a library from 0 on, or collection -kind - 1, and the part
// of the library that the run belongs to.
struct RunKind {
    int kind, part;
};
RunKind kindOfRun(const wire::BlockRun& run);
