/*
 * Shows two patch grids with their cursors and, below them, a scene list split into two halves
 * that scroll side by side as a pair. The rows of the lists have no library behind them: SceneRow
 * works out its texts and pictures from its number alone. The grids share one memory, and since no
 * mouse is over them, they are sent mouse events to bring out the cursor. The pictures are added
 * first, because both grids and rows ask for them by name.
 */
#include "tests/gallery/pages.h"

#include "console/link/memapifactory.h"
#include "memapi/imemapi.h"
#include "widgets/artwork/recipes.h"
#include "widgets/artwork/theme.h"
#include "widgets/controls/grid/grid.h"
#include "widgets/controls/lists/pairedlist.h"
#include "widgets/forms/panel.h"

#include <QCoreApplication>
#include <QGridLayout>
#include <QMouseEvent>

namespace {

// An item for show only: what changes, stores or recalls a scene does nothing or returns an empty
// result. Numbers 0 to 8 count as scenes with data, higher ones as empty places.
struct SceneRow : CListWidgeItem {
    using CListWidgeItem::CListWidgeItem;

    // Negative if this row comes first, zero if the numbers are equal.
    int compare(const CListWidgeItem& other) const override { return getNumber() - other.getNumber(); }
    int getLibIndex() const override { return getNumber(); }
    void setLibIndex(int) override {}
    QString kindName() const override { return "Scene"; }
    IMemAPI* getMemAPI() const override { return nullptr; }
    // Must not exceed the number of titles in columnText, nine, because the number is the index
    // into them.
    bool isValid() const override { return getNumber() < 9; }
    bool isReadOnly() const override { return getNumber() == 0; }
    bool isProtected() const override { return getNumber() == 3; }
    bool hasUndo() const override { return false; }
    // Columns 0, 1 and from 7 on are text; 2 to 6 are the focus columns, which show pictures.
    bool columnHasText(int column, int) const override { return column < 2 || column > 6; }
    QString columnText(int column, bool) const override {
        static const char* const titles[] = {"Initial Data", "Line check", "Walk in",  "Opening", "Ballad",
                                             "Duet",         "Speech",     "Interval", "Finale"};
        // Pads to three digits with zeros, so 4 becomes "004".
        if (column == 0) return QString("%1").arg(getNumber(), 3, 10, QChar('0'));
        if (column == 7) return isValid() ? QString("2026/12/%1  19:30").arg(10 + getNumber()) : QString();
        // Validity is tested first, which keeps the index within the titles.
        return isValid() ? titles[getNumber()] : "[NO DATA!]";
    }
    QPixmap columnPixmap(int column, int) const override {
        // Every third column is off, shifted from row to row: in row 4, column 2 is off, as 6 % 3
        // is 0, and column 3 is on.
        return isValid() ? art::pixmap((getNumber() + column) % 3 ? "gallery_focus" : "gallery_focus_off")
                         : QPixmap();
    }
    void setColumnText(int, const QString&) override {}
    void setColumnValue(int, int, int) override {}
    bool getBuffer(QByteArray&) const override { return false; }
    void setBuffer(const QByteArray&) override {}
    QString store() override { return {}; }
    QString recall() override { return {}; }
    QString clear() override { return {}; }
    QString toggleProtect() override { return {}; }
    void undo() override {}
    void clearUndo() override {}
};

// The grid of a patch with its cursor, and the two halves of a scene list.
class ListsPage : public forms::Panel {
public:
    ListsPage() {
        const art::Picture pictures[] = {
            {"gallery_ball", art::ball(theme::on), {11, 11}},
            {"gallery_focus", art::number("ON", theme::on), {33, 14}},
            {"gallery_focus_off", art::number("OFF", theme::unlit), {33, 14}},
        };
        art::add(pictures);
        auto* layout = new QGridLayout(this);
        addGrid(*layout, 3, theme::mute, 0);
        addGrid(*layout, 13, {177, 204, 255}, 1);

        auto* left = scenes("No.;TITLE", "33.3;130.0");
        left->setFixedSize(165, 300);
        layout->addWidget(left, 1, 0);
        // The first two columns have no width here, as the left half shows them. They stay in the
        // list so that the column numbers are the same in both halves: 2 to 6 for the focus, 7 for
        // the time stamp.
        auto* right =
            scenes(" ; ;FOCUS,HA:,PATCH:,IN:,OUT:,FADE;TIME STAMP", "0;0;33.3:33.3:33.3:33.3:33.3;130.1");
        right->setFixedSize(300, 300);
        layout->addWidget(right, 1, 1);
        left->setPair(right);
        right->setPair(left);
        // Comes last, when each half knows the other.
        left->selectItem(left->itemAt(4));
    }

private:
    void addGrid(QGridLayout& layout, int thickness, QColor cursor, int column) {
        // The first call gets the memory and the second uses it again, so both grids are bound to
        // the same address and channel of one memory.
        if (!m_memory.get()) {
            ComPtr<IUnknown> factory(MemAPI_Factory());
            factory->QueryInterface(IID_IMemAPI, m_memory.out());
        }
        auto* grid = new CGrid(this);
        grid->setOrientation(CGrid::ChannelsDown);
        grid->setValueAsBitMask(false);
        grid->setHorCount(20);
        grid->setVerCount(24);
        // One entry for each of the 20 and 24 counted above, so counts and lists must change
        // together. A 4 closes each group of four heights and of eight widths.
        grid->setGridHeights("2,2,2,4,2,2,2,4,2,2,2,4,2,2,2,4,2,2,2,4");
        grid->setGridWidths("1,2,1,2,1,2,1,4,1,2,1,2,1,2,1,4,1,2,1,2,1,2,1,4");
        grid->setDisabledRects("(16, 12, 8, 4)");
        grid->setBallImg(art::pixmap("gallery_ball"));
        grid->setCursorThickness(thickness);
        grid->setCursorLineColor(cursor);
        grid->setNamedAddress("FEkPatchInInput/kPatchIn");
        // Fixes the size that the grid has after the settings above, so that the layout doesn't
        // stretch it.
        grid->setFixedSize(grid->size());
        m_memory->MAPI_bindProxy(grid, 0);
        // Plays a mouse that enters and then moves to (100, 110). sendEvent delivers at once and
        // doesn't take the event over, so both can live on the stack.
        QEnterEvent enter({}, {}, {});
        QCoreApplication::sendEvent(grid, &enter);
        const QPointF at(100, 110);
        QMouseEvent move(QEvent::MouseMove, at, at, Qt::NoButton, {}, {});
        QCoreApplication::sendEvent(grid, &move);
        layout.addWidget(grid, 0, column);
    }
    // Each half gets thirty items of its own with the same numbers, 0 to 29, of which those from 9
    // on show as empty. The list takes them over through the unique_ptr.
    static CPairedListWidge* scenes(const QString& titles, const QString& sizes) {
        auto* list = new CPairedListWidge;
        list->setColTitles(titles);
        list->setColSizes(sizes);
        for (int i = 0; i < 30; ++i) list->insertItem(std::make_unique<SceneRow>(i, list));
        return list;
    }

    ComPtr<IMemAPI> m_memory;
};

const bool joined = gallery::join("Lists and grids", [] { return new ListsPage; });

} // namespace
