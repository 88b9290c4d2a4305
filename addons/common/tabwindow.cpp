/*
 * Shows several windows under tabs and makes each one only when its page is first wanted.
 * showPage() asks the tab bar to change, and the bar's tabChanged signal then fills the page and
 * raises it in the stack. fill() gets the content from makePage(), which by default asks the
 * host's page services. Menu entries and restored sessions both arrive at showPage(), and closing
 * the window may bring a reminder of unsaved libraries.
 */
#include "addons/common/tabwindow.h"

#include "memapi/imemapixtnd.h"
#include "platform/pages.h"
#include "platform/services.h"
#include "utilities/userdialogs.h"
#include "widgets/artwork/theme.h"
#include "widgets/controls/tabwidget.h"

#include <QCloseEvent>
#include <QGridLayout>
#include <QStackedWidget>

std::vector<AddOnEntry> tabEntries(const Tabs& tabs, AddOnEntry first) {
    first.groupOrder = 300;
    first.windowId = 1;
    std::vector<AddOnEntry> all = entryFamily(first, int(tabs.pages.size()));
    for (std::size_t i = 0; i < all.size(); ++i) all[i].name = tabs.pages[i].name;
    return all;
}

// The stack is a child of the bar, so the bar has to stay declared ahead of it in the class.
TabWindow::TabWindow(AddOn& addOn, const Tabs& tabs)
    : EditorWindow(addOn, tabs.name, tabs.title, tabs.size)
    , tabs(tabs)
    , bar(new CMWTabWidget(this, "TabWidget"))
    , pages(new QStackedWidget(bar)) {
    if (tabs.fixed) setMaximumSize(tabs.size);
    resize(tabs.size);
    auto* layout = new QGridLayout(this);
    layout->setContentsMargins(6, 6, 6, 6);
    layout->addWidget(bar);

    QStringList titles;
    // Each page starts as an empty holder, so the indices of the stack match those of the table
    // before anything is opened.
    for (int n = 0; n < int(tabs.pages.size()); ++n) {
        const TabPage& page = tabs.pages[n];
        titles << page.title;
        auto* widget = new QWidget;
        widget->setObjectName(page.object ? QString(page.object) : QString("page%1").arg(n));
        pages->addWidget(widget);
    }
    pages->setObjectName("pageStack");
    pages->move(6, 24);
    bar->setTitleString(titles.join(';'));
    bar->setTabWidth(tabs.tabWidth);
    bar->setEnblFontColor(theme::value);
    bar->setDisablFontColor(theme::legend);
    bar->setTabBGColour(theme::ground);
    bar->setDisablTabColor(theme::well);
    bar->setWidgetStackMarginRight(6);
    bar->setWidgetStackMarginBottom(6);
    bar->setWidgetStackAnchor(true);
    connect(bar, &CMWTabWidget::tabChanged, this, [this](int page) {
        // Read before the page is filled and changed, since both can move the focus. A focus
        // outside the pages, as on the tab bar, is left where it is.
        const QWidget* const focus = focusWidget();
        const bool holdsKeys = !focus || pages->isAncestorOf(focus);
        fill(page);
        pages->setCurrentIndex(page);
        // Or the page's first control would have them.
        if (QWidget* content = contentOf(page); content && holdsKeys) content->setFocus();
    });
}

int TabWindow::shownPage() const { return bar->tabId(); }

void TabWindow::showPage(int page) {
    if (page < 0 || page >= pages->count()) return;
    // For the current page no change of tab is needed, so it is filled here. That also repeats an
    // attempt that failed.
    if (page == shownPage()) fill(page);
    bar->changeTab(page);
}

QWidget* TabWindow::contentOf(int page) const {
    const QWidget* widget = pages->widget(page);
    return widget && widget->layout() && widget->layout()->count() ? widget->layout()->itemAt(0)->widget()
                                                                   : nullptr;
}

void TabWindow::fill(int page) {
    QWidget& parent = *pages->widget(page);
    QWidget* const content = contentOf(page) ? nullptr : makePage(page, parent);
    if (!content) return;
    if (!parent.layout()) new QGridLayout(&parent);
    // The cast isn't checked: a makePage() that gives the parent a layout must give it a
    // QGridLayout.
    auto* layout = static_cast<QGridLayout*>(parent.layout());
    layout->setContentsMargins({});
    // Content whose smallest and largest sizes agree stays at the top left, while other content
    // stretches over the page.
    const bool fixed = content->minimumSize() == content->maximumSize();
    layout->addWidget(content, 0, 0, fixed ? Qt::AlignTop | Qt::AlignLeft : Qt::Alignment());
    content->show();
}

QWidget* TabWindow::makePage(int page, QWidget& parent) {
    QWidget* window = nullptr;
    // Without the services the window stays null, and fill() leaves the page empty for a later
    // attempt.
    if (auto* services = dynamic_cast<IPageServices*>(addOn().services()))
        services->CS_openPage(tabs.pages[page].classId, tabs.pages[page].entry, &parent, &window);
    return window;
}

// The first page is always ready, whichever is wanted.
void TabWindow::entryChosen(int entry) {
    if (shownPage() < 0) showPage(0);
    // Entries count from 1 and pages from 0, so entry 3 shows page 2. showPage() ignores numbers
    // out of range.
    showPage(entry - 1);
}

Result TabWindow::getPrivateData(QVariant* data) {
    if (!data) return E_FAIL;
    *data = std::max(shownPage(), 0);
    // Before a page is shown, 0 is saved in place of a negative number.
    data->convert(QMetaType(tabs.savedAs));
    return S_OK;
}

Result TabWindow::setPrivateData(const QVariant& data) {
    if (!data.isValid()) return E_FAIL;
    // Runs later on the GUI thread, so S_OK doesn't tell whether the page exists.
    postToGui(this, [this, page = data.toInt()] { showPage(page); });
    return S_OK;
}

void TabWindow::closeEvent(QCloseEvent* event) {
    // Accepted before the check, so the reminder can't keep the window open.
    event->accept();
    IMemAPIxtnd* const extended = memory() ? memory()->MAPI_xtnd(nullptr) : nullptr;
    // While the memory takes in another state as a whole, its libraries are on their way out.
    if (!extended || memory()->MAPI_ignoreIntermediateChanges() == S_OK) return;
    QStringList names;
    for (const TabPage& page : tabs.pages)
        if (page.library && extended->MAPI_libraryModified(*page.library, nullptr)) names << page.name;
    if (!names.isEmpty())
        UserDialogs::current().warn(this, "TALVO V2", QString(tabs.unsaved).replace("%1", names.join('/')));
}
