#pragma once

#include "addons/common/editorface.h"
#include "addons/reverb/pages.h"
#include "memapi/simplenotifier.h"
#include "widgets/forms/panel.h"

// The page that the effect editor shows for a reverb. Whoever holds it binds it to the effect's unit; it
// closes itself when the unit has another effect.
class ReverbEditor : public forms::Panel, public EditorFace {
public:
    ReverbEditor(AddOn& addOn, const ReverbPage& page);

    void setDrawerOpen(bool open);

    void entryChosen(int entry) override;
    Result getPrivateData(QVariant* data) override;
    Result setPrivateData(const QVariant& data) override;

protected:
    void memoryAttached(IMemAPI& api) override;

private:
    template <class Widget = QWidget> Widget* get(const char* object) const {
        return ui.get<Widget>(page.prefix + QString(object));
    }
    void joinZoom();
    void joinDrawer();
    void closeIfReplaced();

    const ReverbPage& page;
    const forms::Ui ui;
    int owner = 0; // which of the effect editor's windows this page is for
    bool named = false;
    int ownType = -1;
    CSimpleNotifier type{this}, utility{this}, roomSize{this};
};
