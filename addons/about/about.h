/*
 * Declares a dialog that its constructor fills and showBuild() extends by one label, while the
 * host works it through IEditorExtensions.
 */
#pragma once

#include "platform/plugin.h"

#include <QDialog>

// The editor's name, version and legal notice over a picture.
class About : public QDialog, public IEditorExtensions {
    Q_OBJECT

public:
    explicit About(QWidget* parent);

    void showBuild();

    Result getPrivateData(QVariant*) override { return S_OK; }
    Result setPrivateData(const QVariant&) override { return S_OK; }
    Result attachMemAPI(IMemAPI*) override;
    Result runModal() override;
    Result getAddOn(IGenericEditorPluginInterface** addOn) override;

protected:
    void paintEvent(QPaintEvent* event) override;

private:
    // Names QLabel in place, so no include is needed for it here.
    class QLabel* label(const char* name, const QRect& place, const QColor& colour, const QString& text);
};
