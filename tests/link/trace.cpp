#include "console/link/protocol/bulkblocks.h"
#include "console/link/protocol/messages.h"
#include "console/link/records.h"
#include "memapi/miditrace.h"
#include "schema/names.h"
#include "tests/link/fixture.h"

#include <QLoggingCategory>

static QStringList traced;

static void trace(const char* rules, const std::function<void()>& act) {
    QLoggingCategory::setFilterRules(rules);
    const auto before = qInstallMessageHandler(
        [](QtMsgType, const QMessageLogContext&, const QString& text) { traced << text; });
    act();
    qInstallMessageHandler(before);
    QLoggingCategory::setFilterRules({});
}

// Whoever shows it to others gives no password away.
TEST(MidiTrace, IsTheSameWhateverThePasswordsAre) {
    Link link;
    const MemLocker lock(*link.api);
    const auto traceAll = [&](int password) {
        for (const auto& [name, element, parameter] : ParameterNames) {
            if (name.find("Password") == name.npos) continue;
            link.api->image()[element].SetValueInternal(0, parameter, password, Change::None, kFromApi);
            traceMidi('>', parameterChange(3, element, parameter, 0, password));
            const QByteArray told = wire::parameterChange(3, {element, parameter, 0}, password);
            traceMidi('<',
                      std::span(reinterpret_cast<const std::uint8_t*>(told.data()), told.size()).subspan(1));
        }
        for (const TBulkBlockInfo& block : bulkBlockTable(BulkTable::Console)) {
            const auto record = MemoryRecords(link.api->image()).read(block.kind, block.indexBase);
            for (int packet = 0; packet < packetsOf(record); ++packet)
                traceMidi('>', bulkPacket(3, block.dataType, block.blockBase, record, packet));
        }
        return std::exchange(traced, {});
    };
    QStringList one, other;
    trace("talvo.midi=true", [&] { one = traceAll(0x11223344), other = traceAll(0x55667788); });
    EXPECT_EQ(one, other);
    EXPECT_TRUE(one.contains("> f0 7d 13 3e 11 01 03 1d 00 00 00 00 ..."));
    EXPECT_GT(one.size(), 40);
}

// It makes the editor compare everything, and a newer console may send it often.
TEST(LinkTrace, NamesACommandThatNobodyUnderstands) {
    Link link;
    link.goOnline();
    const MemLocker lock(*link.api);
    const QByteArray command = wire::command(0, "NewThing", "PASSWORD").word(1).end();
    trace("talvo.link=true",
          [&] { link.api->MAPI_processMIDI(command.constData(), int(command.size()), false, false); });
    const QString all = std::exchange(traced, {}).join('\n');
    EXPECT_TRUE(all.contains("NewThing")) << all.toStdString();
    EXPECT_FALSE(all.contains("PASSWORD")) << all.toStdString();
}
