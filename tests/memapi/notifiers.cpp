#include "memapi/nameobserver.h"
#include "memapi/paraminfo.h"
#include "memapi/simplenotifier.h"
#include "platform/persistentstream.h"
#include "tests/events.h"
#include "tests/memapi/fakememapi.h"

#include <gmock/gmock.h>

#include <QLineEdit>

using testing::ElementsAre;

namespace {

class Receiver : public QObject {
    Q_OBJECT

public slots:
    void value(int v) { values.push_back(v); }
    void valueOf(int v, CSimpleNotifier* notifier) {
        values.push_back(v);
        sender = notifier;
    }

public:
    std::vector<int> values;
    CSimpleNotifier* sender = nullptr;
};

class Notifiers : public testing::Test {
protected:
    int stored(int parameter) { return api.MAPI_getValue(60, short(parameter), 3, 0, nullptr); }
    void store(int parameter, int value) { api.MAPI_setValue(60, short(parameter), 3, value, 0x7FF, 0); }
    template <class T> T& bound(T& notifier) {
        notifier.setMemAPIaddress(60, 7, 3);
        api.MAPI_bindChannel(&notifier, 3);
        return notifier;
    }
    TNameObserver& nameIn(QLineEdit& edit, int parameters = 2, bool fill = true) {
        auto* name = TNameObserver::CreateAndConnect(&edit, {}, parameters > 1, parameters, fill);
        name->setMemAPIaddress(60, 7, 3);
        api.MAPI_bindChannel(&edit, 3);
        return *name;
    }

    FakeMemApi api;
    Receiver receiver;
};

} // namespace

TEST_F(Notifiers, TheFirstRefreshIsAlwaysReportedToTheMembersKind) {
    IMemAPI::TSingleAddress address;
    address.element = 60;
    address.parameter = 7;
    address.channel = 3;
    int datum = 0;
    CSimpleNotifier* notifier = CSimpleNotifier::Create(
        api, &receiver, &address, 3, SLOT(valueOf(int, CSimpleNotifier*)), nullptr, &datum);
    EXPECT_EQ(receiver.sender, notifier);
    EXPECT_EQ(notifier->refCon(), &datum);
    CSimpleNotifier::Create(api, &receiver, &address, 3, SLOT(value(int)));
    EXPECT_THAT(receiver.values, ElementsAre(0, 0));
}

TEST_F(Notifiers, OnlyWhatTheUserDoesIsWrittenBack) {
    CSimpleNotifier notifier;
    bound(notifier);
    api.defaultValue = 300;
    store(7, 50);
    settle();
    EXPECT_EQ(notifier.getValue(), 50);
    notifier.reset2defaults(0);
    EXPECT_EQ(stored(7), 300);

    QByteArray clipboard;
    {
        PersistentStream out(&clipboard, QIODevice::WriteOnly);
        notifier.copyParameters(out, 0);
    }
    EXPECT_EQ(clipboard.toHex(), "0003003c00070000012c");
    store(7, 1);
    notifier.pasteParameters(PersistentStream(clipboard), 0);
    EXPECT_EQ(stored(7), 300);

    // Another parameter's value, or half a record, leaves it alone.
    for (const char* wrong : {"0003003c000800000001", "0003003c0007"}) {
        notifier.pasteParameters(PersistentStream(QByteArray::fromHex(wrong)), 0);
        EXPECT_EQ(stored(7), 300) << wrong;
    }
}

TEST_F(Notifiers, ARangeIsSteppedThrough) {
    CValueRangeProxy range;
    range.setRange(0, 10);
    bound(range);
    struct Step {
        bool loop;
        int from;
        void (CValueRangeProxy::*step)();
        int to;
    };
    for (const Step& s :
         {Step{false, 9, &CValueRangeProxy::incValue, 9}, Step{true, 9, &CValueRangeProxy::incValue, 0},
          Step{false, 0, &CValueRangeProxy::decValue, 0}, Step{true, 0, &CValueRangeProxy::decValue, 9},
          Step{false, 4, &CValueRangeProxy::incValue, 5}}) {
        range.setLoop(s.loop);
        range.setValue(s.from);
        (range.*s.step)();
        EXPECT_EQ(stored(7), s.to);
    }

    range.disableActiveMode();
    range.setValue(2);
    EXPECT_EQ(range.getValue(), 2);
    EXPECT_EQ(stored(7), 5);
}

TEST_F(Notifiers, ARangeOfChannelsReportsAnyOfThem) {
    CSimpleNotifierRange range(nullptr, nullptr, 4);
    range.setAlwaysUpdate(true);
    bound(range);
    QObject::connect(&range, SIGNAL(valueChanged(int)), &receiver, SLOT(value(int)));
    api.MAPI_setValue(60, 7, 6, 99, 0x7FF, 0);
    settle();
    EXPECT_THAT(receiver.values, ElementsAre(0));
    range.disconnectMemAPI();
    api.MAPI_setValue(60, 7, 6, 98, 0x7FF, 0);
    settle();
    EXPECT_EQ(receiver.values.size(), 1u);
}

TEST_F(Notifiers, NamesArePackedIntoParameters) {
    struct Case {
        int parameters;
        bool fill;
        const char* text;
        unsigned first;
        unsigned second;
    };
    const Case cases[] = {{1, true, "Kick", 0x4B69636B, 0},
                          {2, true, "Vox", 0x566F7820, 0x20202020},
                          {2, false, "Vox", 0x566F7800, 0},
                          {1, true, "Kicker", 0x4B69636B, 0},
                          {1, true, "\xC3\x84\xE6\x97\xA5 \n", 0x413F2020, 0},
                          {2, true, "Łœß🎸’", 0x4C6F6573, 0x733F2720}};
    for (const Case& c : cases) {
        SCOPED_TRACE(c.text);
        store(7, 0);
        store(8, 0);
        QLineEdit edit;
        nameIn(edit, c.parameters, c.fill).setName(c.parameters == 1, QString::fromUtf8(c.text));
        EXPECT_EQ(unsigned(stored(7)), c.first);
        EXPECT_EQ(unsigned(stored(8)), c.second);
    }
}

TEST_F(Notifiers, ANameFollowsTheMemoryAndAnEditThatIsGivenUp) {
    store(7, 0x41420000);
    store(8, 0x43444546);
    QLineEdit edit;
    TNameObserver& name = nameIn(edit);
    settle();
    EXPECT_EQ(edit.text(), "ABCDEF");
    edit.setText("nonsense");
    name.reloadValues();
    EXPECT_EQ(edit.text(), "ABCDEF");
    name.setShortName("Kick"); // not for a name of two parameters
    EXPECT_EQ(name.getName(), "ABCDEF");
    edit.setText("Drums");
    emit edit.returnPressed();
    EXPECT_EQ(stored(7), 0x4472756D);
    api.readOnly = true;
    edit.setText("Refused");
    emit edit.returnPressed();
    EXPECT_EQ(edit.text(), "Drums   ");
}

TEST_F(Notifiers, ANameThatWasOnlyLookedAtIsNotWritten) {
    // "Kik " and "K\xE9k ", then nothing
    for (const int first : {0x4B696B20, 0x4BE96B20})
        for (const bool fill : {true, false}) {
            SCOPED_TRACE(fill);
            store(7, first);
            store(8, 0);
            QLineEdit edit;
            nameIn(edit, 2, fill);
            settle();
            edit.setText(edit.text().trimmed());
            emit edit.returnPressed();
            EXPECT_EQ(stored(7), first);
            EXPECT_EQ(stored(8), 0);
        }
}

TEST(ParamInfo, TheWritersParameterMayDifferFromTheProxys) {
    CSimpleNotifier proxy;
    proxy.setMemAPIaddress(60, 7, 3);
    QByteArray bytes;
    PersistentStream stream(&bytes, QIODevice::WriteOnly);
    TParamInfoWriter(proxy, -5, &stream, -1);
    TParamInfoWriter(proxy, -5, &stream, 9);
    EXPECT_EQ(bytes.toHex(), "0003003c0007fffffffb"
                             "0003003c0009fffffffb");
}

#include "notifiers.moc"
#include "tests/events.h"
