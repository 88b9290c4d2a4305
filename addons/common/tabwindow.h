#pragma once

#include "addons/common/editorwindow.h"
#include "memapi/vocabulary.h"

#include <optional>
#include <span>

class CMWTabWidget;
class QStackedWidget;

// A page is the window of another plug-in.
struct TabPage {
    const char* title; // on the tab
    const char* name;  // in the menu
    GUID classId;
    int entry = 1;
    const char* object = nullptr;              // the page's name; "page0" and so on without one
    std::optional<LibraryNumber> library = {}; // that it shows
};

struct Tabs {
    const char* name;
    const char* title;
    QSize size; // the smallest
    std::span<const TabPage> pages;
    int tabWidth = 116;
    QMetaType::Type savedAs = QMetaType::Int; // the shown page, in a session
    bool fixed = false;                       // the size is the largest as well
    // What reminds the user of unsaved library files before the window closes; "%1" stands for their pages.
    // Nothing is lost with the window, the memory keeps the files' entries.
    const char* unsaved = nullptr;
};

// The entries of a tab window, one for each page, which "%1" names in their texts.
std::vector<AddOnEntry> tabEntries(const Tabs& tabs, AddOnEntry first);

// Several plug-ins' windows under tabs. A page is filled when it is shown for the first time, and tried again
// the next time when that failed. Entry n of the plug-in shows page n.
class TabWindow : public EditorWindow {
public:
    TabWindow(AddOn& addOn, const Tabs& tabs);

    int shownPage() const;
    void showPage(int page);
    // The widget on a page; null before it was shown.
    QWidget* contentOf(int page) const;

    void entryChosen(int entry) override;
    Result getPrivateData(QVariant* data) override;
    Result setPrivateData(const QVariant& data) override;

protected:
    // The pages' windows have been given the memory by the host.
    void memoryAttached(IMemAPI&) override {}
    void closeEvent(QCloseEvent* event) override;

    // For pages that are no plug-in's window.
    virtual QWidget* makePage(int page, QWidget& parent);

private:
    void fill(int page);

    const Tabs& tabs;
    CMWTabWidget* const bar;
    QStackedWidget* const pages;
};
