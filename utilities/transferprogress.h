#pragma once

#include <QProgressDialog>

// Shows how far something is that would leave half of its work when it ended early. It comes by itself, and a
// key or a click may have been meant for what was there before: only its button, clicked on purpose, stops
// it.
class TransferProgress : public QProgressDialog {
public:
    TransferProgress(const QString& text, const QString& stop, int steps, QWidget* parent);
    void reject() override {}

protected:
    void closeEvent(QCloseEvent* event) override;
};
