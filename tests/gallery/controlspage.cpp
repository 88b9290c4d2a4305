/*
 * Lays out the controls of the console in one grid so that their looks can be compared. The
 * constructor writes the header row and then runs the groups of rows one after another; most rows
 * come from states(), which builds five copies of a control and brings each into its state. All of
 * them place widgets through the shared cursor m_row and m_column, so the order of calls decides
 * where things land. The last group, bound(), also needs a memory: it binds its controls to
 * channel 0 and writes values for them to show.
 */
#include "tests/gallery/pages.h"

#include "console/link/memapifactory.h"
#include "widgets/artwork/recipes.h"
#include "widgets/artwork/theme.h"
#include "widgets/controls/animation.h"
#include "widgets/controls/compositeaux.h"
#include "widgets/controls/decoration.h"
#include "widgets/controls/dial.h"
#include "widgets/controls/fader.h"
#include "widgets/controls/headamp.h"
#include "widgets/controls/labeldisplay.h"
#include "widgets/controls/nameeditor.h"
#include "widgets/controls/pixmapswitcher.h"
#include "widgets/controls/popup.h"
#include "widgets/controls/pulldownmenu.h"
#include "widgets/controls/radiobutton.h"
#include "widgets/controls/selectbutton.h"
#include "widgets/controls/statedisplay.h"
#include "widgets/controls/statedisplaymulti.h"
#include "widgets/controls/tabwidget.h"
#include "widgets/controls/textslider.h"
#include "widgets/forms/panel.h"

#include <QCoreApplication>
#include <QGridLayout>

namespace {

// Every control in every state: a row for each kind, a column for each state.
class ControlsPage : public forms::Panel {
public:
    ControlsPage() {
        m_grid->setHorizontalSpacing(24);
        m_grid->setVerticalSpacing(8);
        // The first caption is blank and stands above the names of the rows. The other five follow
        // the order of State, so a new state needs its caption here.
        for (const char* state : {"", "REST", "SET", "PRESSED", "DISABLED", "SET, DISABLED"}) caption(state);
        buttons();
        ranges();
        texts();
        displays();
        composites();
        bound();
    }

private:
    void caption(const QString& text) {
        auto* label = new CTransLabel;
        label->setText(text);
        label->setAlignment(Qt::AlignLeft | Qt::AlignVCenter);
        QPalette colours;
        colours.setColor(QPalette::WindowText, theme::caption);
        label->setPalette(colours);
        label->setFixedSize(110, 12);
        add(label);
    }
    void add(QWidget* widget) {
        // Every call moves the cursor one column on, and only nextRow takes it back. The layout
        // belongs to the page, so the page becomes the widget's parent and deletes it.
        m_grid->addWidget(widget, m_row, m_column++, Qt::AlignLeft | Qt::AlignVCenter);
    }
    // The name itself takes column 0, so the next widget added lands in column 1, under REST.
    void nextRow(const QString& name) {
        ++m_row;
        m_column = 0;
        caption(name);
    }

    // The order matters: states() disables everything from Disabled on, and States, at the end, is
    // the number of states.
    enum State { Rest, Set, Pressed, Disabled, SetDisabled, States };

    // make builds the control, set changes its value, press its pressed look.
    template <class Widget, class Make, class SetIt, class Press>
    void states(const QString& name, Make make, SetIt set, Press press) {
        nextRow(name);
        for (int state = Rest; state < States; ++state) {
            auto* widget = new Widget;
            // Has to come first, since set builds on it: setSelection(1) needs the labels, and
            // setValue(70) the range, that make has given.
            make(*widget);
            // SetDisabled, for instance, passes through set and is then disabled, as 4 >= 3.
            // Pressed gets its pressed look only and keeps the value from make.
            if (state == Set || state == SetDisabled) set(*widget);
            if (state == Pressed) press(*widget);
            widget->setDisabled(state >= Disabled);
            add(widget);
        }
    }
    // Passed as set or press where a control has nothing to show for it; that column then looks
    // like REST.
    static constexpr auto nothing = [](auto&) {};

    // Returns a setup function that cuts the named picture into as many parts as it has rows. The
    // name must be one that art::find knows, since its result is used at once, and the text must
    // outlive the function, which keeps only the pointer.
    template <class Button> static auto pictured(const char* name) {
        return [name](Button& button) {
            const art::Picture* picture = art::find(name);
            button.setnSubImages(picture->rows);
            button.setCombinedImage(art::pixmap(name));
        };
    }

    void buttons() {
        // Taking the common base class lets these two serve the different button classes below.
        // setDown changes the look alone and doesn't emit pressed or clicked.
        const auto on = [](QAbstractButton& button) { button.setChecked(true); };
        const auto down = [](QAbstractButton& button) { button.setDown(true); };
        for (const char* name :
             {"talvo_slch_btn_on", "talvo_slch_btn_+48", "talvo_slch_btn_phase", "talvo_slch_btn_type_1",
              "talvo_slch_btn_library", "talvo_slch_btn_arrow_left"})
            states<COnOffButton>("COnOffButton", pictured<COnOffButton>(name), on, down);
        // With no picture to go by, text and size are given by hand.
        const auto plain = [](COnOffButton& button) {
            button.setText("KEY");
            button.setFixedSize(32, 14);
        };
        states<COnOffButton>("without a picture", plain, on, down);
        states<CSelectButton>("CSelectButton", pictured<CSelectButton>("talvo_slch_btn_cue"), on, down);
        states<CRadioButton>("CRadioButton", pictured<CRadioButton>("talvo_slch_btn_on"), on, down);
        const auto popup = [](CPopup& button) {
            button.setLabels("PRE EQ;PRE FADER;POST ON");
            button.setSelection(0);
            button.setFixedSize(57, 11);
        };
        states<CPopup>(
            "CPopup", popup, [](CPopup& button) { button.setSelection(1); }, down);
        // Runs the popup's setup and adds one setting, so this row and the one above can be
        // compared in their disabled columns.
        const auto grey = [popup](CPopup& button) {
            popup(button);
            button.setGreyOnDisable(true);
        };
        states<CPopup>(
            "greyed when disabled", grey, [](CPopup& button) { button.setSelection(1); }, down);
    }

    void ranges() {
        // A null name asks for the dial without a picture, which then needs a size of its own.
        const auto dial = [](const char* name) {
            return [name](CDial& dial) {
                dial.setRange(0, 100);
                dial.setValue(0);
                if (name) {
                    // The first pair of brackets makes the setup function, the second runs it on
                    // this dial.
                    pictured<CDial>(name)(dial);
                } else {
                    dial.setFixedSize(30, 30);
                }
            };
        };
        const auto turn = [](CDial& dial) { dial.setValue(70); };
        for (const char* name : {"talvo_slch_knob_eq_61", "talvo_slch_knob_ha_61"})
            states<CDial>("CDial", dial(name), turn, nothing);
        states<CDial>("without a picture", dial(nullptr), turn, nothing);
        const auto fader = [](bool pictured) {
            return [pictured](CFader& fader) {
                fader.setFlipValues(true);
                if (pictured) {
                    fader.setnSubImages(art::find("talvo_slch_fdr_st_knob")->rows);
                    fader.setThumbImage(art::pixmap("talvo_slch_fdr_st_knob"));
                }
                fader.setFixedSize(22, 100);
            };
        };
        // No range is set above, so 823 relies on the one that CFader starts with.
        const auto raise = [](CFader& fader) { fader.setValue(823); };
        states<CFader>("CFader", fader(true), raise, nothing);
        states<CFader>("without a picture", fader(false), raise, nothing);
        // Width and height trade places with the upright fader's, 100 by 22 in place of 22 by 100.
        const auto lying = [](CFader& fader) {
            fader.setOrientation(Qt::Horizontal);
            fader.setFixedSize(100, 22);
        };
        states<CFader>("lying", lying, raise, nothing);
    }

    void texts() {
        const auto label = [](bool grey) {
            return [grey](CLabelDisplay& label) {
                label.setText(QString("-%1dB").arg(theme::infinity));
                label.setGreyOnDisable(grey);
                label.setFixedSize(42, 9);
            };
        };
        states<CLabelDisplay>("CLabelDisplay", label(false), nothing, nothing);
        states<CLabelDisplay>("greyed when disabled", label(true), nothing, nothing);
        const auto slider = [](CTextSlider& slider) {
            // The comma fills text first and then makes true the result, so a value of 25 reads
            // "25 ms".
            slider.setLookupFunc(
                [](QString& text, int value) { return text = QString::number(value) + " ms", true; });
            slider.setGreyOnDisable(true);
            slider.setEnableFocusRect(true);
            slider.setFixedSize(42, 14);
        };
        states<CTextSlider>(
            "CTextSlider", slider, [](CTextSlider& slider) { slider.setValue(25); }, nothing);
        const auto menu = [](CPullDownMenu& menu) {
            menu.setMenuItemList("500ms;1s;2s;4s");
            menu.setFixedSize(42, 14);
        };
        states<CPullDownMenu>(
            "CPullDownMenu", menu, [](CPullDownMenu& menu) { menu.incMenu(); }, nothing);
        const auto name = [](CNameEditor& editor) {
            editor.setText("Kick");
            editor.setFrame(false);
            editor.setFixedSize(70, 11);
        };
        states<CNameEditor>("CNameEditor", name, nothing, nothing);
    }

    void displays() {
        // pictured serves displays as well as buttons, as it asks only for setnSubImages and
        // setCombinedImage.
        const auto lamp = pictured<StateDisplayWidget>("talvo_slch_txt_frequency");
        states<StateDisplayWidget>(
            "StateDisplayWidget", lamp, [](auto& lamp) { lamp.setValue(1); }, nothing);
        const auto tabs = pictured<CPixmapSwitcher>("talvo_slch_txt_ratio");
        states<CPixmapSwitcher>(
            "CPixmapSwitcher", tabs, [](auto& tabs) { tabs.setCurrentImage(1); }, nothing);
        const auto frame = [](CFrame& frame) {
            frame.setLineWidth(1);
            frame.setinsideColor(theme::panel);
            frame.setFixedSize(60, 24);
        };
        states<CFrame>("CFrame", frame, nothing, nothing);
    }

    void composites() {
        // Goes round states(), because the tabs are too wide for one column: a single example
        // spans columns 1 to 4. It doesn't move m_column, so whatever comes next has to begin with
        // nextRow.
        nextRow("CMWTabWidget");
        auto* tabs = new CMWTabWidget;
        tabs->setTitleString("INPUT;OUTPUT;EFFECT");
        tabs->setTabWidth(80);
        tabs->changeTab(1);
        tabs->setFixedSize(300, 60);
        m_grid->addWidget(tabs, m_row, 1, 1, 4);
    }

    // What shows nothing without a memory.
    void bound() {
        const std::vector<QString> groups = {"1", "2", "3", "4", "5", "6", "7", "8"};
        // Both pictures are drawn from the same eight names, one lit and one unlit. Their number
        // must agree with setnSubImages below, which takes it from groups too.
        const art::Picture pictures[] = {
            {"gallery_groups_on", art::bits(groups, theme::cue, true), {12, 80}},
            {"gallery_groups_off", art::bits(groups, theme::cue, false), {12, 80}},
        };
        // Has to come before art::pixmap asks for these two names.
        art::add(pictures);
        // The factory is needed only to reach IMemAPI. QueryInterface gives m_memory a reference
        // of its own, which stays when the factory goes at the end of this method.
        ComPtr<IUnknown> factory(MemAPI_Factory());
        factory->QueryInterface(IID_IMemAPI, m_memory.out());

        nextRow("CCompositeAux");
        auto* sends = new CCompositeAux;
        sends->setNumChildren(12);
        sends->setHeaderList("4;4;4");
        sends->setNamedAddress("FEkInputToMix/kMix%1Level");
        // The height grows with the children: one separation for each of the twelve, and 12 pixels
        // more. A separation of 20 would make it 252.
        sends->setFixedSize(80, 12 * sends->separation() + 12);
        add(sends);
        nextRow("StateDisplayBit");
        auto* assigned = new StateDisplayBit;
        assigned->setnSubImages(int(groups.size()));
        assigned->setCombinedOnImage(art::pixmap("gallery_groups_on"));
        assigned->setCombinedOffImage(art::pixmap("gallery_groups_off"));
        assigned->setMultiMode(true);
        assigned->setNamedAddress("FEkInputDCA/kDCAAssign1");
        add(assigned);

        // Comes after the addresses are set and before any value is written, as set reads element
        // and parameter from the controls.
        m_memory->MAPI_bindChannel(this, 0);
        // places shifts the write to a neighbouring parameter of the same element: 0 is the
        // control's own, -1 and -2 are the two before it.
        const auto set = [this](const TMemProxy& proxy, int places, int value) {
            m_memory->MAPI_setValue(proxy.element, short(proxy.parameter + places), 0, value,
                                    m_memory->MAPI_allChangeKinds(nullptr), 0);
        };
        const QList<CAuxChild*> all = sends->findChildren<CAuxChild*>();
        // Gives the children different values, so that they can be told apart. Child 4 gets 150 +
        // 75 * 4 = 450, then 1 at -2, as 4 isn't a multiple of 3, and 0 at -1, as 4 % 4 isn't 1.
        // The highest value, for child 11, is 975.
        for (int i = 0; i < all.size(); ++i) {
            set(*all[i], 0, 150 + 75 * i);
            set(*all[i], -2, i % 3 != 0);
            set(*all[i], -1, i % 4 == 1);
        }
        // Offsets from the control's first parameter, counted from 0, so these are the groups
        // named 1, 3 and 8.
        for (const int group : {0, 2, 7}) set(*assigned, group, 1);
        // Handles the events pending now, so that anything the writes have queued for the controls
        // is done before the page is shown.
        QCoreApplication::processEvents();
    }

    ComPtr<IMemAPI> m_memory;
    // Made before the constructor's body runs, which places captions in it from the start. The
    // page is its parent and deletes it.
    QGridLayout* m_grid = new QGridLayout(this);
    int m_row = 0;
    int m_column = 0;
};

// Initialising this constant at start-up is what enters the page in the gallery. The page itself
// is built only when the function passed here is called.
const bool joined = gallery::join("Controls", [] { return new ControlsPage; });

} // namespace
