/*
 * Shows the graphs of the effects on one page at fixed places: two reverbs, an equalizer, a
 * surround panner and a time display. The first reverb and the equalizer are bound to a memory, on
 * channels 0 and 1, while the others are given their settings directly.
 */
#include "tests/gallery/pages.h"

#include "console/link/memapifactory.h"
#include "widgets/artwork/recipes.h"
#include "widgets/forms/panel.h"
#include "widgets/graphs/effects/reverbgraph.h"
#include "widgets/graphs/effects/veqgraph.h"
#include "widgets/graphs/surround.h"
#include "widgets/graphs/timedisplay.h"

#include <QCoreApplication>

namespace {

class EffectGraphsPage : public forms::Panel {
public:
    EffectGraphsPage() {
        resize(1060, 620);
        ComPtr<IUnknown> factory(MemAPI_Factory());
        factory->QueryInterface(IID_IMemAPI, m_memory.out());
        auto* reverb = new CReverbGraph(this);
        reverb->setGeometry(10, 10, 504, 372);
        reverb->setNamedAddress("FEkEffect/");
        m_memory->MAPI_bindProxy(reverb, 0);
        // Follows the binding, whereas the second reverb takes its type without being bound at
        // all.
        reverb->setDefaults(CReverbGraph::Large_Hall);
        auto* room = new CReverbGraph(this);
        room->setGeometry(530, 10, 504, 372);
        room->setReverbType(CReverbGraph::Warm_Room);

        auto* equalizer = new CVEQGraph(this);
        equalizer->setGeometry(10, 400, 530, 190);
        equalizer->setNamedAddress("FEkEffect/");
        m_memory->MAPI_bindProxy(equalizer, 1);

        auto* panner = new CSurround(this);
        panner->move(560, 400);
        panner->setPixmapBgnd(art::pixmap("talvo_slch_grph_dynamics"));
        // Only the top left 13 by 13 pixels of this picture are used.
        panner->setPixmapMain(art::pixmap("talvo_marlo_VEQPointer").copy(0, 0, 13, 13));
        panner->setXY(-20, 30);
        auto* time = new CTimeDisplay(this);
        time->setGeometry(QRect(QPoint(700, 400), time->sizeHint()));
        const Q_UINT8 code[] = {1, 2, 3, 4};
        // Hands over the bytes by a direct call, so the display needs neither address nor binding.
        time->process(code, 0, 0);
        QCoreApplication::processEvents();
    }

private:
    ComPtr<IMemAPI> m_memory;
};

const bool joined = gallery::join("Effect graphs", [] { return new EffectGraphsPage; });

} // namespace
