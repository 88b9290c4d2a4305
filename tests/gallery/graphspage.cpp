/*
 * Draws curves for a range of settings and meters at a range of levels, so that they can be
 * compared side by side. The curves go through add(), which binds each to a channel and writes its
 * settings into the memory, from where the graph gets them. Most of the meters go through feed(),
 * which hands them a record directly and writes nothing to the memory. The methods share m_memory,
 * which must be there before the first of them runs, and m_channel, which add() raises.
 */
#include "tests/gallery/pages.h"

#include "console/link/memapifactory.h"
#include "widgets/artwork/recipes.h"
#include "widgets/forms/panel.h"
#include "widgets/graphs/dynamicscurves.h"
#include "widgets/graphs/eqcurve.h"
#include "widgets/graphs/geqcurve.h"
#include "widgets/graphs/meter.h"
#include "widgets/graphs/pixmapmeter.h"
#include "widgets/graphs/thresholdmeter.h"

#include <QCoreApplication>

namespace {

using Values = std::initializer_list<std::pair<int, int>>; // parameter and value

// Curves of several settings and meters at several levels.
class GraphsPage : public forms::Panel {
public:
    GraphsPage() {
        resize(860, 630);
        ComPtr<IUnknown> factory(MemAPI_Factory());
        factory->QueryInterface(IID_IMemAPI, m_memory.out());
        equalizers();
        dynamics();
        graphicEqualizer();
        meters();
        QCoreApplication::processEvents();
    }

private:
    // Every widget gets a channel of its own, so that its settings are its own too.
    template <class Graph> void add(Graph& graph, const QRect& at, const QString& address, Values values) {
        // The page becomes the parent and so deletes the graph, which callers create with a plain
        // new.
        graph.setParent(this);
        graph.setGeometry(at);
        graph.setNamedAddress(address);
        // The address has to be set before this, and the loop below reads element and channel from
        // the graph after it, so these steps can't change places. The six equalizer curves take
        // channels 0 to 5, the eight dynamics curves 6 to 13.
        m_memory->MAPI_bindProxy(&graph, m_channel++);
        for (const auto& [parameter, value] : values)
            m_memory->MAPI_setValue(graph.element, short(parameter), graph.channel, value,
                                    m_memory->MAPI_allChangeKinds(nullptr), 0);
    }

    void equalizers() {
        // Only the parameters listed are written; the others stay at what the memory holds for
        // that channel.
        const Values settings[] = {
            {{8, 14},
             {9, 28},
             {10, 60},
             {12, 16},
             {13, 52},
             {14, -90},
             {16, 12},
             {17, 80},
             {18, 45},
             {20, 16},
             {21, 104},
             {22, -30}},
            {{3, 1},
             {9, 34},
             {10, 60},
             {12, 18},
             {13, 60},
             {14, 150},
             {18, -40},
             {4, 1},
             {21, 96},
             {22, -120}},
            {{1, 1}, {9, 30}, {10, -60}, {13, 40}, {14, 100}, {17, 70}, {18, 100}, {4, 2}, {6, 1}, {21, 104}},
        };
        int x = 10;
        // Every setting is drawn twice, large and small, and written to two channels. The pairs
        // start at x = 10, 280 and 550, and the last small curve ends at 550 + 200 + 36 = 786,
        // within the page's 860.
        for (const Values& values : settings) {
            auto* large = new CEqCurve;
            large->setPixmap(art::pixmap("talvo_slch_grph_eq"));
            large->setnHandleImages(9);
            large->setHandleImage(art::pixmap("talvo_slch_bal_eq"));
            add(*large, {x, 10, 191, 89}, "FEkInputEQ", values);
            auto* small = new CEqCurve;
            small->setPixmap(art::pixmap("sample_equalizer"));
            add(*small, {x + 200, 10, 36, 31}, "FEkInputEQ", values);
            x += 270;
        }
    }

    // Moves the caller's x on by 100, which leaves 10 pixels between curves 90 wide.
    template <class Curve> void curve(int& x, int y, const QString& module, Values values) {
        auto* graph = new Curve;
        // The gate's curve takes its background as a pixmap, the compressor's as the brush of its
        // background role.
        if constexpr (std::is_same_v<Curve, CGateCurve>) {
            graph->setPixmap(art::pixmap("talvo_slch_grph_dynamics"));
        } else {
            QPalette colours;
            colours.setBrush(graph->backgroundRole(), art::pixmap("talvo_slch_grph_dynamics"));
            graph->setPalette(colours);
        }
        // Binds the graph to the threshold, while values may name other parameters of the same
        // module: add writes them by number.
        add(*graph, {x, y, 90, 90}, "FE" + module + "/kDynaThreshold", values);
        x += 100;
    }

    void dynamics() {
        // Numbers of parameters within the dynamics modules, as add writes them.
        enum { Type = 1, Range = 10, Ratio = 13, Gain = 14, Knee = 15, Threshold = 16 };
        // Eight curves follow, at x = 10 to 710, so the last one ends at 800.
        int x = 10;
        for (const int knee : {0, 2, 5})
            curve<CCompCurve>(x, 120, "kInputDynamics1",
                              {{Type, 2}, {Ratio, 7}, {Knee, knee}, {Threshold, -300}, {Gain, 40}});
        curve<CCompCurve>(x, 120, "kInputDynamics1", {{Type, 3}, {Ratio, 5}, {Knee, 3}, {Threshold, -200}});
        for (const int type : {4, 5})
            curve<CCompCurve>(x, 120, "kInputDynamics2",
                              {{Type, type}, {Ratio, 5}, {Knee, 20}, {Threshold, -200}});
        for (const int type : {0, 1})
            curve<CGateCurve>(x, 120, "kInputDynamics1", {{Type, type}, {Range, -30}, {Threshold, -300}});
    }

    void graphicEqualizer() {
        auto* graph = new CGEQCurve;
        QPalette colours;
        colours.setColor(graph->foregroundRole(), {149, 187, 244});
        graph->setPalette(colours);
        // Starting again at 0 disturbs none of the curves above, because this graph belongs to
        // another element.
        m_channel = 0;
        add(*graph, {10, 230, 747, 240}, "FEkGEQ/kGEQGainL1",
            {{12, 60}, {15, -60}, {20, 30}, {21, 50}, {22, 80}, {23, 50}, {28, 150}, {29, 150}, {34, 10}});
    }

    // Splits level and peak into two bytes of seven bits each, the high one first: 118 becomes 0
    // and 118, and 200 would become 1 and 72. The address must be set before the call, as the
    // meter is bound here.
    void feed(MeterControl& meter, int level, int peak) {
        m_memory->MAPI_bindProxy(&meter, 0);
        const Q_UINT8 record[] = {Q_UINT8(level >> 7), Q_UINT8(level & 127), Q_UINT8(peak >> 7),
                                  Q_UINT8(peak & 127)};
        meter.process(record, MemOperation::Refresh, 0);
    }

    // Moves the caller's x on by 12 for the next bar.
    void bar(int& x, const QString& lit, const QString& unlit, int selector, int level) {
        auto* meter = new CMeter(this);
        meter->setMeterSelector(CMeter::EMeterSelector(selector));
        meter->setMeterBgndImage(art::pixmap(unlit));
        meter->setMeterImage(art::pixmap(lit));
        meter->move(x, 490);
        meter->setNamedAddress("FEkMeterInput/kMeterInPreAtt");
        // The peak is the same for all the bars, so levels such as 60 lie below it and 122 or 127
        // above.
        feed(*meter, level, 118);
        x += 12;
    }

    void meters() {
        int x = 10;
        for (const int level : {0, 60, 95, 110, 122, 127})
            bar(x, "talvo_slch_lmt_fader_level_on", "talvo_slch_lmt_fader_level_off", CMeter::eMtr_SelCh,
                level);
        for (const int level : {50, 100, 127})
            bar(x, "talvo_slch_lmt_dyna_level_on", "talvo_slch_lmt_dyna_level_off", CMeter::eMtr_CompOut,
                level);
        for (const int level : {127, 119, 95})
            bar(x, "talvo_slch_lmt_dyna_gr_on_comp", "talvo_slch_lmt_dyna_gr_off", CMeter::eMtr_GR_SelCh,
                level);
        for (const int level : {126, 127})
            bar(x, "talvo_slch_lmt_fader_level_on_sigma", "talvo_slch_lmt_fader_level_off_sigma",
                CMeter::eMtr_Sigma, level);

        // Fourteen bars, 12 pixels apart, have moved x from 10 to 178, so the lamps stand at 198
        // and the step meter at 258. y is declared outside both loops, so the second picture's
        // lamps go on below the first's.
        int y = 490;
        for (const char* picture : {"sample_gate", "sample_compressor"})
            for (int row = 0; row < art::find(picture)->rows; ++row, y += 12) {
                // One meter for each row of the picture, each showing another row, so that all its
                // steps are seen at once.
                auto* lamps = new CThresholdMeter(this);
                lamps->setnSubImages(art::find(picture)->rows);
                lamps->setCombinedImage(art::pixmap(picture));
                // Called when the image and its number of parts are set, and before a part is
                // chosen.
                lamps->adjustParams();
                lamps->setCurrentImage(row);
                lamps->move(x + 20, y);
            }
        auto* steps = new CPixmapMeter(this);
        steps->setCombinedImage(art::pixmap("sample_compressor"));
        // Seven images take six bounds, one between each two neighbours, so the number and the
        // list below must change together.
        steps->setnSubImages(7);
        steps->setBoundList("20;40;50;60;70;78");
        steps->setNamedAddress("FEkMeterInput/kMeterInPreAtt");
        steps->move(x + 80, 490);
        feed(*steps, 100, 0);
    }

    ComPtr<IMemAPI> m_memory;
    // The channel that the next add() takes.
    int m_channel = 0;
};

const bool joined = gallery::join("Graphs", [] { return new GraphsPage; });

} // namespace
