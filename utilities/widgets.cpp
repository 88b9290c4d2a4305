#include "utilities/widgets.h"

#include "utilities/images.h"
#include "utilities/input.h"
#include "utilities/userdialogs.h"

#include <QApplication>
#include <QDialog>
#include <QLabel>
#include <QTimer>

namespace NS_Utilities {

namespace {
constexpr int MostWidgets = 5500;
constexpr char CoverName[] = "1976_disabled_widget_name_1965";
} // namespace

QWidget* checkForSystemLimit(QWidget* widget, const char* caption, bool silent) {
    if (!mainThreadRunning() || numberOfWidgets(nullptr) <= MostWidgets) return widget;
    delete widget;
    if (!silent)
        UserDialogs::current().warn(nullptr, caption,
                                    "No more editor windows can be opened at this time.\n\n"
                                    "Please try closing other windows, and try again.");
    return nullptr;
}

int numberOfWidgets(const QWidget* widget) {
    return widget ? 1 + int(widget->findChildren<QWidget*>().size()) : int(QApplication::allWidgets().size());
}

void hideShowWidgets(bool hide, QWidget* widget, bool discard) {
    if (!widget) return;
    auto* cover = widget->findChild<QLabel*>(CoverName, Qt::FindDirectChildrenOnly);
    if (discard) {
        delete cover;
        hide ? widget->deleteLater() : widget->show();
        return;
    }
    const bool covered = cover && !cover->isHidden();
    if (hide && !covered) {
        if (!cover) {
            cover = new QLabel(widget);
            cover->setObjectName(CoverName);
        }
        QPixmap pale;
        createDisabledImage(widget, &pale);
        cover->setPixmap(pale);
        cover->setGeometry(widget->rect());
        cover->show();
    }
    if (!hide && cover) cover->hide();
    if (hide == covered) return;
    for (auto* child : widget->findChildren<QWidget*>(Qt::FindDirectChildrenOnly))
        if (child != cover && !child->isWindow()) child->setVisible(!hide);
}

} // namespace NS_Utilities

TModalDialogObserver::TModalDialogObserver(QObject* parent)
    : QObject(parent) {}

bool TModalDialogObserver::moreProcessingNeeded() const { return QApplication::activeModalWidget(); }

void TModalDialogObserver::cancelAllDialogs() {
    if (!NS_Utilities::mainThreadRunning()) return;
    if (auto* dialog = qobject_cast<QDialog*>(QApplication::activeModalWidget()))
        QTimer::singleShot(0, dialog, &QDialog::reject);
}

#include "moc_widgets.cpp"
