#pragma once

#include <QLineEdit>

// The field for names that the console stores; it takes only characters that the console knows. Return and a
// click elsewhere accept the edit, Escape gives it up.
class CNameEditor : public QLineEdit {
    Q_OBJECT
    Q_PROPERTY(TrancateMode trancateMode READ trancateMode WRITE setTrancateMode)

public:
    // Where setText() takes white space away.
    enum TrancateMode { Nowhere, Leading, Trailing, BothEnds };
    Q_ENUM(TrancateMode)

    explicit CNameEditor(QWidget* parent = nullptr, const char* name = nullptr);

    TrancateMode trancateMode() const { return m_truncates; }
    // The editor hides when it loses the focus, and a label shows the name in its place.
    void setHideMode(bool on) { m_hides = on; }
    // Opening the context menu does not end the edit.
    void setUsePopupMenuMode(bool on) { m_keepsOnMenu = on; }

public Q_SLOTS:
    void setText(const QString& text);
    void setTrancateMode(TrancateMode mode) { m_truncates = mode; }
    // Shows the editor and starts an edit.
    void focusIn();
    void finishEditing();
    void forceAbort();

Q_SIGNALS:
    void acceptEdit();
    void abortEdit();
    void hideEdit();
    void setLabel(const QString& text);

protected:
    void paintEvent(QPaintEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent*) override { selectAll(); }
    void keyPressEvent(QKeyEvent* event) override;
    void dropEvent(QDropEvent* event) override;
    void focusInEvent(QFocusEvent* event) override;
    void focusOutEvent(QFocusEvent* event) override;

private:
    void leave();

    TrancateMode m_truncates = Nowhere;
    bool m_editing = false;
    bool m_hides = false;
    bool m_keepsOnMenu = false;
    bool m_begins = false; // with the click that is under way
};
