#include "console/SourceFiles/dictionary.h"
#include "console/SourceFiles/recordlayout.h"
#include "tests/memory/fixture.h"

#include <random>

// The memory stays whole, whatever a damaged file or a confused console asks for. Worth its time under the
// sanitizers.
class Storm : public MemoryTest {
protected:
    void TearDown() override {
        const ClientRecord& client = memory.client();
        EXPECT_TRUE(client.applyRules && memory.contextIsLive());
        EXPECT_FALSE(client.suppressNotify || client.libraryAccess || client.internalChange);
        EXPECT_FALSE(memory.cueUpdateInProgress);
    }

    // Mostly near the edges of what exists, sometimes far off.
    int number(int count) {
        switch (random() % 8) {
        case 0:
            return count;
        case 1:
            return -1;
        case 2:
            return static_cast<int>(random());
        default:
            return static_cast<int>(random() % std::max(1, count));
        }
    }

    std::int32_t value(const CElement& element, int parameter) {
        switch (random() % 4) {
        case 0:
            return static_cast<std::int32_t>(random());
        case 1:
            return element.GetTypeMax(parameter);
        default:
            return static_cast<std::int32_t>(random() % 200) - 40;
        }
    }

    // Another storm in every round of --gtest_shuffle --gtest_repeat=N.
    std::mt19937 random{12345u + testing::UnitTest::GetInstance()->random_seed()};
};

TEST_F(Storm, ChangesOfAnyAddress) {
    std::vector<std::byte> buffer(9000);
    for (int i = 0; i < 100000; ++i) {
        CElement* element = memory.element(number(kModuleCount));
        if (!element) continue;
        const int parameter = number(element->parameters()), instance = number(element->instances());
        const bool exists = element->has(instance, parameter);
        const std::int32_t wanted = value(*element, parameter);
        const auto kinds = static_cast<ChangeKinds>(random()) & Change::All;
        const auto bytes = std::span(buffer).first(random() % buffer.size());
        int result = Mem::OutOfRange;
        switch (random() % 10) {
        case 0:
        case 1:
        case 2:
            result = element->SetValueInternal(instance, parameter, wanted, kinds, kFromApi);
            break;
        case 3:
            result = memory.SetValueOf(element->module(), instance, parameter, wanted, kinds);
            break;
        case 4: {
            const std::int32_t read = element->GetValue(instance, parameter);
            if (exists && element->area() != StorageArea::None &&
                element->GetIndParamKind(parameter) == kUInt8) {
                ASSERT_TRUE(read >= 0 && read <= 0xFF);
            }
            break;
        }
        case 5:
            element->WriteParamBlock(instance, parameter, number(element->parameters()), bytes, kinds,
                                     kFromApi);
            break;
        case 6:
            element->ReadParamBlock(instance, parameter, number(element->parameters()), bytes);
            break;
        case 7:
            element->GetParamArray(parameter, bytes);
            if (i % 16 == 0) element->SetParamArray(parameter, bytes, kinds);
            break;
        case 8:
            element->IsChanged(instance, parameter, kinds, true);
            element->SetSafeMark(instance, parameter, true);
            element->MarkChanged(instance, parameter, kinds);
            break;
        case 9: {
            constexpr Module pairs[] = {kInputPair, kMixPair, kMatrixPair, kStereoPair};
            CElement& channels = memory[pairs[random() % 4]];
            const int first = number(channels.instances()), second = first ^ 1;
            const auto mode = random() % 2 ? CElement::PairMode::Copy : CElement::PairMode::Reset;
            if (i % 16 == 0) channels.SetPairOn(first, second, mode, kinds);
            if (i % 16 == 1) channels.SetPairOff(first, second, kinds);
            break;
        }
        }
        if (!exists) {
            ASSERT_EQ(result, Mem::OutOfRange);
        }
        if (i % 1000 == 0) changed();
    }
}

// Recalls write stored values as they are. Rules must take any of them.
TEST_F(Storm, RulesOverAnyStoredValues) {
    for (int round = 0; round < 20; ++round) {
        for (const StorageArea area : {StorageArea::Scene, StorageArea::Setup, StorageArea::Backup})
            for (std::byte& byte : memory.area(area)) byte = static_cast<std::byte>(random());
        for (int m = 0; m < kModuleCount; ++m) {
            CElement& element = memory[m];
            for (int p = 0; p < element.parameters(); ++p) {
                const int instance = static_cast<int>(random() % element.instances());
                std::int32_t minimum;
                const std::int32_t maximum = element.GetValueRange(minimum, p, instance);
                const std::int32_t fallback = element.GetInstanceDefault(instance, p);
                if (!lessThan(element.GetIndParamKind(p), maximum, minimum)) {
                    EXPECT_FALSE(lessThan(element.GetIndParamKind(p), maximum, fallback))
                        << parameterName(m, p);
                    EXPECT_FALSE(lessThan(element.GetIndParamKind(p), fallback, minimum))
                        << parameterName(m, p);
                }
                element.GetValue(instance, p);
                element.SetValueInternal(instance, p, value(element, p), Change::All, kFromApi);
            }
        }
        memory.inputPatcher().SyncFromMemory(memory);
        memory.outputPatcher().SyncFromMemory(memory);
    }
}

// The console applies the same rules: what follows from a change of its own must not come back to it, late
// and over what it has moved since. Triggers are the link's to answer for.
TEST_F(Storm, NothingReturnsToTheConsole) {
    for (int i = 0; i < 20000; ++i) {
        CElement& element = memory[static_cast<int>(random() % kBackupBattery)];
        const int parameter = static_cast<int>(random() % element.parameters());
        const int instance = static_cast<int>(random() % element.instances());
        std::int32_t minimum;
        const std::uint32_t range = element.GetValueRange(minimum, parameter, instance) - minimum;
        const auto wanted = static_cast<std::int32_t>(minimum + random() % std::max(1u, range + 1));
        element.SetValueInternal(instance, parameter, wanted, Change::FromConsole, kFromApi);
        for (const ParamAddress& at : changed()) {
            const bool marked = memory[at.module].IsChanged(at.instance, at.parameter, Change::Console);
            memory[at.module].ClearChanged(at.instance, at.parameter, Change::All);
            if (valueTypeOf(at.module, at.parameter).trigger ||
                at == ParamAddress{kBackupLibrary, kLibEditFlag, 0})
                continue;
            ASSERT_FALSE(marked) << moduleName(at.module) << '/' << parameterName(at.module, at.parameter)
                                 << " after " << moduleName(element.module()) << '/'
                                 << parameterName(element.module(), parameter);
        }
    }
}

TEST_F(Storm, RecordsOfAnySize) {
    std::vector<std::byte> current(recordSize(LibraryDesc[kSceneLibrary].kinds[0]));
    for (int i = 0; i < 20000; ++i) {
        const RecordKind& kind = random() % 2 ? CollectionDesc[random() % kCollectionCount]
                                              : LibraryDesc[random() % kLibraryCount].kinds[0];
        std::vector<std::byte> record(random() % 4 ? recordSize(kind, random() % 2) : random() % 400);
        for (std::byte& byte : record) byte = static_cast<std::byte>(random());
        if (record.size() > 18) record[16] = record[17] = std::byte{0};
        if (random() % 2) stampChecksum(record);
        const int result = convertRecord(kind, record, std::span(current).first(recordSize(kind)));
        if (result == Mem::Done) {
            EXPECT_TRUE(hasValidChecksum(std::span(current).first(recordSize(kind))));
        }
    }
}
