// After a break the console may hold other values than the windows show. Whatever control is used then, what
// was typed, chosen or brought to the mouse is as it was meant; a turn goes on from the console's value; and
// nothing else has changed.
//
// TALVO_BREAKS gives the seconds that it runs, TALVO_SEED other luck.
#include "tests/undo/controls.h"
#include "tests/undo/hands.h"
#include "tests/undo/show.h"

#include "widgets/controls/compositeaux.h"
#include "widgets/controls/grid/grid.h"
#include "widgets/controls/popup.h"
#include "widgets/graphs/eqcurve.h"

namespace {

class Breaks {
public:
    explicit Breaks(unsigned seed)
        : random(seed) {}

    // Does the same twice: with both sides alike, and after a break in which the console's user has changed
    // what it changes. Returns what has gone wrong.
    std::string round() {
        if (!window || below(random, 8) == 0) {
            show.closeAll();
            window = show.open(random);
            show.rest();
        }
        const auto sorts = window ? controlsOf(*window) : std::vector<std::vector<QWidget*>>();
        if (sorts.empty()) return leave();
        const QPointer<QWidget> control = anyOf(random, anyOf(random, sorts));
        // A popup's keys and a grid's cells go on from what the memory has heard by then.
        if (qobject_cast<CPopup*>(control) || qobject_cast<CGrid*>(control)) return {};
        const Hands::Way& way = anyOf(random, Hands::ways);
        const QPoint at(below(random, control->width()), below(random, control->height()));
        const std::string what = describe(*control) + " is " + way.name;
        const bool turns = isTurn(*control, way);
        const unsigned sameLuck = random();
        const auto use = [&] {
            luck.seed(sameLuck);
            hands.use(*control, way, at);
        };

        const Settings before = show.here();
        use();
        if (show.here() == before) return control ? "" : leave();
        show.rest();
        const Settings meant = show.here();
        const std::vector<ParamAddress> changed = changesBetween(before, meant);
        for (const ParamAddress& each : changed) set(each, before[settingAt(each)]);
        show.rest();
        const auto isAtEnd = [&](const ParamAddress& each) {
            const int value = meant[settingAt(each)];
            return value == within(each, INT_MIN) || value == within(each, INT_MAX);
        };
        const bool isOneValue = changed.size() <= 2 && std::ranges::all_of(changed, isPlain) &&
                                !(turns && std::ranges::any_of(changed, isAtEnd)); // the hand went on
        if (!isOneValue || !control || !control->isVisible() || show.here() != before) return leave();

        show.desk.console.meanwhile([&] {
            for (const ParamAddress& each : changed)
                show.desk.store.change({each.module, each.parameter, each.instance},
                                       farFrom(each, before[settingAt(each)], turns));
        });
        const Settings there = show.atTheConsole();
        if (changesBetween(before, there) != changed) return leave();
        // A busy machine may drop a notch. Where the two values are close, that looks like a turn from the
        // wrong one.
        const auto isClose = [&](const ParamAddress& each) {
            constexpr int someNotches = 16;
            return std::abs(there[settingAt(each)] - before[settingAt(each)]) < someNotches;
        };
        if (turns && std::ranges::any_of(changed, isClose)) return leave();
        show.desk.api->agreement().messageLost();
        hands.meanwhile = [this] { // the console may answer amid a drag
            letPass(below(random, 3));
            return true;
        };
        use();
        hands.meanwhile = {};
        show.rest();
        const Settings found = show.atTheConsole();
        ++acts;
        std::string wrong;
        for (std::size_t i = 0; i < found.size(); ++i) {
            const ParamAddress& each = settingAddresses()[i];
            const bool isMeant = std::ranges::count(changed, each);
            const int wanted = !isMeant ? there[i]
                               : turns  ? within(each, there[i] + meant[i] - before[i])
                                        : meant[i];
            const int tolerance = isMeant && turns ? std::abs(there[i] - before[i]) / 2 : 0;
            if (std::abs(found[i] - wanted) > tolerance)
                wrong += "\n    " + nameOf(each) + ": shown " + std::to_string(before[i]) + ", there " +
                         std::to_string(there[i]) + ", meant " + std::to_string(meant[i]) + ", heard " +
                         std::to_string(found[i]);
        }
        return wrong.empty() ? wrong : what + wrong;
    }

    int acts = 0;

private:
    std::string leave() {
        window = nullptr;
        return {};
    }
    // What a patch or a mask becomes depends on what else is in it.
    static bool isPlain(const ParamAddress& at) {
        const std::string name = nameOf(at);
        return !changesOthers(at) && !name.starts_with("kPatch") && name.find("Mask") == name.npos;
    }
    // Keys and popups are pressed, and what has no handle comes to the mouse.
    static bool isTurn(const QWidget& control, const Hands::Way& way) {
        const QString name = way.name;
        constexpr int smallCurve = 100;
        const bool hasHandle = !qobject_cast<const QAbstractButton*>(&control) &&
                               !qobject_cast<const CCompositeAux*>(&control) &&
                               !(qobject_cast<const CEqCurve*>(&control) && control.width() < smallCurve);
        return name.contains("arrow") || name.contains("wheel") || (name == "dragged" && hasHandle);
    }
    int within(const ParamAddress& at, int value) {
        const MemLocker lock(*show.desk.api);
        const CElement& element = show.desk.api->image()[at.module];
        return std::clamp(value, int(element.GetMinValue(at.parameter, at.instance)),
                          int(element.GetMaxValue(at.parameter, at.instance)));
    }
    int farFrom(const ParamAddress& at, int value, bool turns) {
        if (!turns && (value == 0 || value == 1)) return !value; // maybe a switch, whatever its range
        const int lowest = within(at, INT_MIN), highest = within(at, INT_MAX);
        const int margin = (highest - lowest) / 8;
        return value > lowest + (highest - lowest) / 2 ? lowest + margin : highest - margin;
    }
    void set(const ParamAddress& at, int value) {
        show.desk.set(at.module, at.parameter, at.instance, value);
    }

    Random random, luck;
    Show show{random};
    Hands hands{luck};
    QPointer<QWidget> window;
};

TEST(AfterABreak, AHandHitsWhatItWasMeantFor) {
    const QDeadlineTimer end(qint64(1000 * qEnvironmentVariable("TALVO_BREAKS").toDouble()));
    Breaks breaks(qEnvironmentVariable("TALVO_SEED", "1").toUInt());
    int faults = 0;
    while (breaks.acts < 40 || !end.hasExpired()) {
        const std::string fault = breaks.round();
        faults += !fault.empty();
        EXPECT_EQ(fault, "");
    }
    printf("%d acts, %d faults\n", breaks.acts, faults);
}

} // namespace
