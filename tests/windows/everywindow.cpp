#include "tests/forms/formchecks.h"
#include "tests/windows/desk.h"
#include "tests/windows/typedfields.h"

#include "addons/common/followedvalues.h"
#include "memapi/channels.h"
#include "memapi/memapitask.h"
#include "memapi/vocabulary.h"
#include "schema/parameters.h"
#include "utilities/numberformat.h"
#include "widgets/artwork/art.h"
#include "widgets/controls/dial.h"
#include "widgets/controls/fader.h"
#include "widgets/controls/labeldisplay.h"
#include "widgets/controls/textslider.h"

#include <QAbstractScrollArea>
#include <QLabel>
#include <QScrollArea>
#include <QScrollBar>

#include <random>
#include <set>

// Opens every window that a plug-in names behind WINDOWS in its CMakeLists.txt, and looks for what would be
// wrong in any window.

namespace {

// "talvo2_selectedChannel_addon:1:2"
QStringList allWindows() { return QString(TALVO_WINDOWS).split(' ', Qt::SkipEmptyParts); }

// The one that is asked for comes last.
IGenericEditorPluginInterface& addAllTo(Desk& desk, const QString& name) {
    for (const QString& each : allWindows())
        if (!each.startsWith(name + ":")) desk.add(TALVO_PLUGINS "/lib" + each.section(':', 0, 0) + ".so");
    return desk.add(TALVO_PLUGINS "/lib" + name + ".so");
}

// A number with a unit can be typed, wherever it stands.
bool refusesNumbers(const QWidget& widget) {
    const auto* slider = qobject_cast<const CTextSlider*>(&widget);
    const auto* display = qobject_cast<const CLabelDisplay*>(&widget);
    if (!widget.isEnabled() || (!slider && !display)) return false;
    const QString text = (slider ? slider->valueText() : display->text()).trimmed();
    const bool hasUnit = !text.isEmpty() && !text.back().isDigit();
    return hasUnit && NS_Utilities::readNumber(text) && !widget.property("editable").toBool();
}

QStringList faultsOf(QWidget& window) {
    QStringList faults;
    QWidgetList all = window.findChildren<QWidget*>();
    all.prepend(&window);
    for (const QWidget* widget : all) {
        const QString name = widget->objectName();
        faults << widget->property("formErrors").toStringList();
        if (refusesNumbers(*widget)) faults << name + " takes no typed number";
        const bool isControl = widget->metaObject()->indexOfProperty("namedAddress") >= 0;
        if (!isControl || !widget->isVisibleTo(&window) || !widget->parentWidget()) continue;
        if (qobject_cast<QAbstractScrollArea*>(widget->parentWidget()->parentWidget())) continue;
        if (!widget->parentWidget()->rect().adjusted(-1, -1, 1, 1).contains(widget->geometry()))
            faults << name + " is cut off";
    }
    faults.removeDuplicates();
    return faults;
}

// Controls forget the texts of their addresses once they are bound.
QStringList badAddressesIn(QWidget& window) {
    std::vector<forms::Row> rows;
    for (const QObject* object : window.findChildren<QObject*>())
        rows.push_back(
            {.object = object->objectName(), .address = object->property("namedAddress").toString()});
    return formchecks::badAddresses(rows);
}

// A number typed beyond a range gives its nearer end. The very last value may be a word, or infinite.
template <class Control> void typeBeyondRanges(QWidget& window, QStringList& faults) {
    for (auto* control : window.findChildren<Control*>()) {
        const int lowest = control->minValue(), highest = control->maxValue();
        control->setValue(highest);
        if (!control->memAPIReady() || control->value() == lowest) continue; // a unit that the console lacks
        std::set<int> reached;
        for (const double number : {-1e9, 1e9}) {
            control->setValue((lowest + highest) / 2);
            control->acceptNum(number);
            reached.insert(control->value());
        }
        if (reached.size() < 2 || *reached.begin() > lowest + 1 || *reached.rbegin() < highest - 1)
            faults << QString("%1 ends at %2 and %3, not at %4 and %5")
                          .arg(control->objectName())
                          .arg(*reached.begin())
                          .arg(*reached.rbegin())
                          .arg(lowest)
                          .arg(highest);
    }
}

// A console as it stands in a show, for the pictures.
void useDesk(IMemAPI& memory) {
    const auto set = [&](ParameterNamed parameter, int channel, int value) {
        setValueAt(memory, parameter, channel, value);
    };
    for (int n = 0; n < 48; ++n) {
        set("kInputFader/kFader", n, 823 - n * 37 % 500);
        set("kInputOn/kChannelOn", n, n % 5 != 4);
        set("kInputEQ/kEQ2G", n, n * 13 % 240 - 120);
        set("kInputEQ/kEQ3G", n, 90 - n * 29 % 180);
        set("kInputToMix/kMix1Level", n, 400 + n * 41 % 400);
        set("kInputToMix/kMix2Level", n, n * 97 % 800);
        set("kInputMute/kMuteAssign1", n, n % 3 == 0);
    }
    for (int n = 0; n < 16; ++n) set("kMixFader/kFader", n, 823 - n * 20);
}

// A window that shows one channel looks different for each kind of them. Also without pictures: what one
// kind leaves behind shows in the next.
void takePictures(QWidget& window, const QString& name) {
    writePicture(window, name);
    if (window.objectName() != "selectedChannel") return;
    for (const channels::KindInfo& kind : channels::kinds) {
        window.setProperty("channel", kind.first);
        settle();
        writePicture(window, name + "-" + kind.module + QString::number(kind.first));
    }
    window.setProperty("channel", 0);
    settle();
}

// The innermost parts that look different in two windows of one kind.
std::string partsThatDiffer(QWidget& one, QWidget& other) {
    for (QWidget* window : {&one, &other})
        if (QWidget* const focused = window->focusWidget()) focused->clearFocus();
    const auto looksAlike = [](QWidget& a, QWidget& b) { return a.grab().toImage() == b.grab().toImage(); };
    if (looksAlike(one, other)) return {};
    QStringList names;
    const QWidgetList ones = one.findChildren<QWidget*>(), others = other.findChildren<QWidget*>();
    for (qsizetype i = 0; i < std::min(ones.size(), others.size()); ++i)
        if (ones[i]->isVisibleTo(&one) && !ones[i]->findChild<QWidget*>() &&
            !looksAlike(*ones[i], *others[i]))
            names << ones[i]->objectName();
    return "differs: " + names.join(' ').toStdString();
}

// A value that somebody could choose, of all there are.
struct AnyValue {
    short element, parameter, channel;
    int value;

    AnyValue(IMemAPI& memory, std::mt19937& random) {
        const auto below = [&](int count) { return short(random() % unsigned(std::max(count, 1))); };
        element = short(1 + below(memory.MAPI_numElements(nullptr) - 1));
        parameter = below(memory.MAPI_numParameters(element, nullptr));
        channel = below(memory.MAPI_numChannels(element, nullptr));
        const int lowest = memory.MAPI_minValue(element, parameter, channel, nullptr);
        const auto range = unsigned(memory.MAPI_maxValue(element, parameter, channel, nullptr) - lowest);
        value = lowest + int(range + 1 ? random() % (range + 1) : random());
    }
    void set(IMemAPI& memory) const {
        memory.MAPI_xtnd(nullptr)->MAPI_setValueAndNotify(element, parameter, short(~channel), value,
                                                          memory.MAPI_allChangeKinds(nullptr));
    }
};

class EveryWindow : public ::testing::TestWithParam<std::string> {};

TEST_P(EveryWindow, IsSound) {
    const QStringList parts = QString::fromStdString(GetParam()).split(':');
    const QStringList picturesBefore = art::names();
    Desk desk;
    IGenericEditorPluginInterface& addOn = addAllTo(desk, parts[0]);
    if (!qEnvironmentVariable("TALVO_PICTURES").isEmpty()) useDesk(desk.memory());
    for (const QString& entry : parts.mid(1)) {
        SCOPED_TRACE(entry.toStdString());
        QStringList faults;
        desk.beforeBinding = [&](QWidget& made) { faults << badAddressesIn(made); };
        const auto window = desk.open(addOn, entry.toInt());
        ASSERT_TRUE(window);
        window->show();
        settle();
        faults << faultsOf(*window);
        takePictures(*window, parts[0] + "-" + entry);
        typeBeyondRanges<CDial>(*window, faults);
        typeBeyondRanges<CFader>(*window, faults);
        typeBeyondRanges<CTextSlider>(*window, faults);
        EXPECT_TRUE(faults.isEmpty()) << qPrintable(faults.join('\n'));
        // Otherwise the workspace gets a scroll bar, which covers other windows' keys.
        constexpr int roomOnSmallScreen = 670;
        EXPECT_LE(window->minimumHeight(), roomOnSmallScreen);
        // The console may turn out to be the smaller one.
        desk.setModel48(false);
        settle();
        writePicture(*window, parts[0] + "-" + entry + "-32");
        desk.setModel48(true);
    }
    QStringList pictures = art::names();
    pictures.removeIf([&](const QString& name) { return picturesBefore.contains(name); });
    const QStringList alike = formchecks::looksTooMuchAlike(pictures);
    EXPECT_TRUE(alike.isEmpty()) << qPrintable(alike.join('\n'));
}

TEST_P(EveryWindow, TakesWhatItShows) {
    const QStringList parts = QString::fromStdString(GetParam()).split(':');
    Desk desk;
    IGenericEditorPluginInterface& addOn = addAllTo(desk, parts[0]);
    for (const QString& entry : parts.mid(1)) {
        const auto window = desk.open(addOn, entry.toInt());
        ASSERT_TRUE(window);
        window->show();
        settle();
        std::set<QString> known;
        EXPECT_EQ(faultsOfTyping(*window, known), "") << entry.toStdString();
    }
}

// Two consoles' worth of the same changes, one of them with windows that open and close meanwhile: a window
// that writes of its own accord makes the memories differ.
TEST_P(EveryWindow, ChangesNothingByShowingIt) {
    const QStringList parts = QString::fromStdString(GetParam()).split(':');
    Desk shown, untouched;
    IGenericEditorPluginInterface& addOn = addAllTo(shown, parts[0]);

    std::mt19937 random(1);
    const auto changeBoth = [&] {
        const AnyValue any(untouched.memory(), random);
        for (Desk* desk : {&shown, &untouched}) any.set(desk->memory());
    };

    const int openings = qEnvironmentVariable("TALVO_OPENINGS", "2").toInt();
    for (int n = 0; n < openings; ++n)
        for (const QString& entry : parts.mid(1)) {
            const auto window = shown.open(addOn, entry.toInt());
            if (!window) continue; // the console may lack its channels by now
            window->show();
            for (int turn = 0; turn < 4; ++turn) {
                for (int i = 0; i < 100; ++i) changeBoth();
                QCoreApplication::processEvents();
            }
        }
    settle();
    QStringList differences;
    IMemAPI &one = shown.memory(), &other = untouched.memory();
    for (short e = 1; e < one.MAPI_numElements(nullptr); ++e)
        for (short p = 0; p < one.MAPI_numParameters(e, nullptr); ++p)
            for (short c = 0; c < one.MAPI_numChannels(e, nullptr); ++c) {
                unsigned a = 0, b = 0;
                one.MAPI_rawValue(&a, e, p, c);
                other.MAPI_rawValue(&b, e, p, c);
                if (a != b)
                    differences << QString("%1/%2[%3]: %4, not %5").arg(e).arg(p).arg(c).arg(a).arg(b);
            }
    EXPECT_TRUE(differences.isEmpty()) << qPrintable(differences.mid(0, 20).join('\n'));
}

// A window that has stood open looks like one that is opened now, whatever has changed meanwhile.
TEST_P(EveryWindow, HearsOfAllThatItShows) {
    const QStringList parts = QString::fromStdString(GetParam()).split(':');
    Desk desk;
    IGenericEditorPluginInterface& addOn = addAllTo(desk, parts[0]);
    IMemAPI& memory = desk.memory();
    IMemAPIxtnd& more = *memory.MAPI_xtnd(nullptr);
    std::mt19937 random(qEnvironmentVariable("TALVO_SEED", "1").toUInt());
    const auto below = [&](int count) { return int(random() % unsigned(count)); };
    const auto work = [&] {
        for (int i = 0; i < 200; ++i) {
            const AnyValue any(memory, random);
            // Some windows stay with what was selected when they opened. The editor's workspace opens them
            // anew for another model, and refreshes them for another sampling rate. A guest may recall
            // nothing.
            constexpr short left[] = {kBackupKeySelect, kBackupModelName, kBackupCurrentFs, kUK_UserLevel};
            if (std::ranges::find(left, any.element) == std::end(left)) any.set(memory);
        }
        // The sends to a pair of buses depend on the pair, and a safe input keeps its sends in a recall.
        desk.set("kBackupKeySelect/kKeySelectSelCh", 0, 0);
        desk.set("kSetupRecallSafeIn/kRecallSafeMode", 0, 1);
        desk.set("kSetupRecallSafeIn/kRecallSafeOn", 0, below(2));
        for (short bus = 0; bus < 8; bus += 2)
            for (const Module pairs : {kInputPair, kMixPair, kMatrixPair})
                below(2) ? memory.MAPI_pairChannels(pairs, bus, bus + 1, below(2))
                         : memory.MAPI_unpairChannels(pairs, bus, bus + 1);
        for (short bus = 0; bus < 8; ++bus)
            for (const Module sends : {kInputToMix, kInputToMatrix})
                memory.MAPI_setValue(sends, short(kMix1Level + 3 * bus), 0, below(1024),
                                     memory.MAPI_allChangeKinds(nullptr), 0);
        more.MAPI_recallEffectLibrary(1 + below(48), below(4));
        memory.MAPI_memTask(nullptr)->processAll();
        settle();
    };
    constexpr int scenes = 3;
    for (int number = 1; number <= scenes; ++number) {
        work();
        QObject* scene = nullptr;
        ASSERT_EQ(memory.MAPI_libraryInfo(kSceneLibrary, number, &scene, nullptr, false, 0), S_OK);
        scene->setProperty("lib_store", 0);
        scene->setProperty("lib_clear_undo", true);
    }
    const int turns = qEnvironmentVariable("TALVO_TURNS", "4").toInt();
    for (const QString& entry : parts.mid(1)) {
        SCOPED_TRACE(entry.toStdString());
        const auto window = desk.open(addOn, entry.toInt());
        if (!window) continue;
        window->show();
        for (int turn = 0; turn < turns; ++turn) {
            work();
            ASSERT_EQ(more.MAPI_recallLibrary(kSceneLibrary, 1 + below(scenes), 0, 0), S_OK);
            memory.MAPI_memTask(nullptr)->processAll();
            const auto fresh = desk.open(addOn, entry.toInt());
            ASSERT_TRUE(fresh);
            fresh->resize(window->size());
            fresh->setProperty("channel", window->property("channel"));
            fresh->show();
            settle();
            // A grid opens where something is patched now, and stays there.
            const auto views = window->findChildren<QScrollArea*>(),
                       others = fresh->findChildren<QScrollArea*>();
            for (qsizetype i = 0; i < std::min(views.size(), others.size()); ++i)
                for (const auto bar : {&QScrollArea::horizontalScrollBar, &QScrollArea::verticalScrollBar})
                    (others[i]->*bar)()->setValue((views[i]->*bar)()->value());
            std::string difference;
            eventually([&] { return (difference = partsThatDiffer(*window, *fresh)).empty(); }, 2000);
            EXPECT_EQ(difference, "") << "in turn " << turn;
        }
    }
}

std::vector<std::string> names() {
    std::vector<std::string> all;
    for (const QString& each : allWindows()) all.push_back(each.toStdString());
    return all;
}

INSTANTIATE_TEST_SUITE_P(Of, EveryWindow, ::testing::ValuesIn(names()), [](const auto& each) {
    return each.param.substr(0, each.param.find(':')); // the plug-in's name
});

} // namespace
