#include "utilities/userdialogs.h"

#include "platform/apilock.h"
#include "platform/settings.h"

#include <QAbstractItemView>
#include <QApplication>
#include <QDesktopServices>
#include <QDir>
#include <QFileDialog>
#include <QFileInfo>
#include <QGridLayout>
#include <QInputDialog>
#include <QLabel>
#include <QLineEdit>
#include <QMessageBox>
#include <QPointer>
#include <QScreen>
#include <QTimer>
#include <QToolTip>
#include <QUrl>
#include <QValidator>

#include <algorithm>
#include <chrono>
#include <utility>

namespace {
UserDialogs theUser;
UserDialogs* inUse = &theUser;

constexpr char kLastFolder[] = "files/folder";

// Keeps the folder of a file that the user chose.
QString chosen(const QString& file) {
    if (!file.isEmpty()) changeUserSetting(kLastFolder, QFileInfo(file).absolutePath());
    return file;
}

// It may have gone, such as with a stick.
QString lastFolder() {
    const QString last = userSettings().value(kLastFolder).toString();
    return QFileInfo(last).isDir() ? last : QDir::homePath();
}

void assertMayWait() { ApiLock::assertNoneHeld("Showing a dialog"); }

// The dialog would take what stands between two of them for the name of one of several files. And the disks
// of other systems can't hold any.
class WithoutQuotationMarks : public QValidator {
    State validate(QString& name, int&) const override {
        name.replace('"', '\'');
        return Acceptable;
    }
};

// A path that is typed selects each folder on its way in the list, and Return would open one of these, if it
// came before the dialog had let go of them. What has been typed counts alone.
QString fileFrom(QFileDialog& dialog, QString* chosenFilter) {
    auto* const typed = dialog.findChild<QLineEdit*>("fileNameEdit");
    auto* const list = dialog.findChild<QAbstractItemView*>("listView");
    if (typed && list)
        QObject::connect(typed, &QLineEdit::textChanged, list, [=] {
            if (typed->isModified()) list->clearSelection();
        });
    if (dialog.exec() != QDialog::Accepted) return {};
    if (chosenFilter) *chosenFilter = dialog.selectedNameFilter();
    return chosen(dialog.selectedFiles().value(0));
}

// A message is only as wide as its text; its title may need more, and room for the frame's buttons.
void showWholeTitle(QMessageBox& box) {
    constexpr int frame = 140;
    auto* const rows = qobject_cast<QGridLayout*>(box.layout());
    if (!rows) return;
    const int width = QFontMetrics(QApplication::font()).horizontalAdvance(box.windowTitle()) + frame;
    rows->addItem(new QSpacerItem(width, 0), rows->rowCount(), 0, 1, rows->columnCount());
}

// The box goes with its parent, should that be closed meanwhile. Without a caption it bears the program's
// name.
int answerTo(QWidget* parent, QMessageBox::Icon icon, const QString& caption, const QString& text,
             QMessageBox::StandardButtons buttons, QMessageBox::StandardButton standard) {
    assertMayWait();
    const QPointer<QMessageBox> box =
        new QMessageBox(icon, caption.isEmpty() ? "TALVO V2 Editor" : caption, text, buttons, parent);
    box->setTextFormat(Qt::PlainText); // a name may look like anything else
    box->setDefaultButton(standard);
    showWholeTitle(*box);
    if (buttons & (QMessageBox::Cancel | QMessageBox::No)) {
        box->setEscapeButton(buttons & QMessageBox::Cancel ? QMessageBox::Cancel : QMessageBox::No);
        if (parent && parent->metaObject()->indexOfSignal("closePatchConfirmDialog()") >= 0)
            QObject::connect(parent, SIGNAL(closePatchConfirmDialog()), box, SLOT(reject()));
    }
    const int answer = box->exec();
    if (!box) return QMessageBox::NoButton;
    delete box;
    return answer;
}
} // namespace

UserDialogs& UserDialogs::current() { return *inUse; }

DialogsReplaced::DialogsReplaced(UserDialogs& dialogs)
    : previous(std::exchange(inUse, &dialogs)) {}

DialogsReplaced::~DialogsReplaced() { inUse = previous; }

UserDialogs::Answer UserDialogs::ask(QWidget* parent, const QString& caption, const QString& text) {
    const auto answer = answerTo(parent, QMessageBox::Question, caption, text,
                                 QMessageBox::Yes | QMessageBox::No | QMessageBox::Cancel, QMessageBox::Yes);
    return answer == QMessageBox::Yes ? Yes : answer == QMessageBox::No ? No : Cancel;
}

bool UserDialogs::confirm(QWidget* parent, const QString& caption, const QString& text) {
    return answerTo(parent, QMessageBox::Question, caption, text, QMessageBox::Yes | QMessageBox::No,
                    QMessageBox::No) == QMessageBox::Yes;
}

void UserDialogs::warn(QWidget* parent, const QString& caption, const QString& text) {
    answerTo(parent, QMessageBox::Warning, caption, text, QMessageBox::Ok, QMessageBox::Ok);
}

void UserDialogs::fail(QWidget* parent, const QString& caption, const QString& text) {
    answerTo(parent, QMessageBox::Critical, caption, text, QMessageBox::Ok, QMessageBox::Ok);
}

// An ordinary tool tip would go with the button that the user holds down.
void UserDialogs::hint(const QString& text) {
    static QPointer<QLabel> shown;
    if (shown || QApplication::activeModalWidget()) return; // which has more to say
    shown = new QLabel(text, QApplication::activeWindow(), Qt::ToolTip);
    shown->setTextFormat(Qt::PlainText);
    shown->setAttribute(Qt::WA_DeleteOnClose);
    shown->setFrameStyle(QFrame::Box);
    shown->setPalette(QToolTip::palette());
    shown->setMargin(6);
    constexpr QPoint besidePointer(16, 20);
    const QPoint pointer = QCursor::pos();
    QRect place(pointer + besidePointer, shown->sizeHint());
    if (const QScreen* screen = QGuiApplication::screenAt(pointer)) {
        const QRect whole = screen->availableGeometry();
        if (place.bottom() > whole.bottom()) place.moveBottom(pointer.y() - besidePointer.y());
        place.moveRight(std::min(place.right(), whole.right()));
    }
    shown->move(place.topLeft());
    shown->show();
    constexpr std::chrono::seconds readable(3);
    QTimer::singleShot(readable, shown, &QWidget::close);
}

QString UserDialogs::password(QWidget* parent, const QString& caption, const QString& text) {
    assertMayWait();
    return QInputDialog::getText(parent, caption, text, QLineEdit::Password);
}

QString UserDialogs::fileToSave(QWidget* parent, const QString& caption, const QString& name,
                                const QString& filter, QString* chosenFilter) {
    assertMayWait();
    const WithoutQuotationMarks wholeName;
    QFileDialog dialog(parent, caption, lastFolder(), filter);
    dialog.setAcceptMode(QFileDialog::AcceptSave);
    dialog.setOption(QFileDialog::DontConfirmOverwrite); // the name still gets its extension
    if (auto* const typed = dialog.findChild<QLineEdit*>("fileNameEdit")) typed->setValidator(&wholeName);
    const QFileInfo file(name);
    dialog.selectFile(file.dir().exists() ? name : file.fileName());
    return fileFrom(dialog, chosenFilter);
}

QString UserDialogs::fileToOpen(QWidget* parent, const QString& caption, const QString& filter,
                                QString* chosenFilter) {
    assertMayWait();
    QFileDialog dialog(parent, caption, lastFolder(), filter);
    dialog.setFileMode(QFileDialog::ExistingFile);
    return fileFrom(dialog, chosenFilter);
}

bool UserDialogs::show(const QString& file) {
    return QFileInfo::exists(file) && QDesktopServices::openUrl(QUrl::fromLocalFile(file));
}
