#pragma once

#include "addons/common/editorface.h"
#include "memapi/parameternamed.h"

#include <QDialog>

// Links two graphic equalizers, or asks whether to break their link: those of two neighbouring racks, or the
// sides A and B of one. The first choice copies the first one's values to the second.
class GeqLinkDialog : public QDialog, public EditorFace {
    Q_OBJECT
    Q_PROPERTY(int channel READ channel WRITE setChannel)

public:
    enum Links { Racks, Sides };

    // The parent's signal closePatchConfirmDialog(), if it has one, closes the dialog without a change.
    GeqLinkDialog(AddOn& addOn, Links links, QWidget* parent = nullptr);

    int channel() const { return rack; }
    void setChannel(int rack); // from 0

    Result runModal() override;

private:
    enum Choice { FirstToSecond = 1, SecondToFirst, ResetBoth };

    void memoryAttached(IMemAPI&) override {}
    int linkedRacks() const { return links == Racks ? 2 : 1; }
    int linkValue(Choice choice) const;
    ParameterNamed linked() const;
    bool isLinked() const;
    void setLink(int value);
    void link(Choice choice);

    const Links links;
    int rack = 0; // the first one that is linked
    QString names[2];
};
