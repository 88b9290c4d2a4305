// A plug-in for tests only: a dial on one parameter, and an echo. Whatever the dial shows goes back to the
// console as another parameter, which tells when a message has got all the way to the screen.

#include "addons/common/addon.h"
#include "addons/selectedChannel/form.h"
#include "memapi/imemapi.h"
#include "widgets/artwork/art.h"
#include "widgets/controls/dial.h"
#include "widgets/controls/labeldisplay.h"

namespace {

constexpr GUID CLSID_Trial = uuid(0x7E57AB1E, 0x0001, 0x4000, 0x8000, 0x000000000001);
constexpr short kInputEQ = 60, kEQ1G = 10, kChannel = 5;

class Trial : public QWidget, public IEditorExtensions {
public:
    explicit Trial(AddOn& addOn)
        : addOn(addOn) {
        setWindowTitle("Trial");
        setFixedSize(200, 120);
        dial.setGeometry(20, 20, 80, 80);
        dial.setCombinedImage(art::pixmap("talvo_slch_knob_eq_61"));
        dial.setnSubImages(61);
        dial.setTableId(-5);
        dial.setNamedAddress("FEkInputEQ/kEQ4G");
        value.setGeometry(110, 50, 70, 20);
        connect(&dial, &CDial::textualValueChange, &value, &CLabelDisplay::setText);
    }

    Result attachMemAPI(IMemAPI* api) override {
        connect(&dial, &CDial::valueChanged, this, [api](int shown) {
            api->MAPI_transmitValue(kInputEQ, kEQ1G, kChannel, unsigned(shown)); // no act of the user's
        });
        return api->MAPI_bindChannel(this, kChannel);
    }
    Result getPrivateData(QVariant*) override { return E_NOTIMPL; }
    Result setPrivateData(const QVariant&) override { return E_NOTIMPL; }
    Result getAddOn(IGenericEditorPluginInterface** out) override {
        *out = &addOn;
        return S_OK;
    }

private:
    AddOn& addOn;
    CDial dial{this, "dial"};
    CLabelDisplay value{this, "value"};
};

constexpr AddOnEntry entries[] = {
    {.caption = "Trial",
     .shortcut = "Ctrl+9",
     .menuPath = "&Windows[/]Trial",
     .open = [](AddOn& addOn, Result&) -> QWidget* { return new Trial(addOn); }}};

} // namespace

IGenericEditorPluginInterface* talvo2_factory() {
    selected::pictures();
    return new AddOn(CLSID_Trial, entries);
}
