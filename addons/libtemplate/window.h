#pragma once

#include "addons/common/editorwindow.h"
#include "addons/libtemplate/destination.h"
#include "addons/libtemplate/row.h"

#include <optional>

class CLibTemplateFile;
class CLabelDisplay;
class CPairedListWidge;
class COnOffButton;
class CPixmapSwitcher;
class EntryPlate;
class QBoxLayout;
class QScrollBar;
class QTimer;

// A library of the console, and beside it the entries of a library file. Scenes have more to show: each of
// their lists goes on in a second one.
class CLibTemplate : public EditorWindow {
    Q_OBJECT
    // Which of the two dynamics of an input, or which rack, entries are recalled into and stored from.
    Q_PROPERTY(int dynamicsId READ target WRITE chooseTarget)

public:
    CLibTemplate(AddOn& addOn, const library::Kind& kind);
    ~CLibTemplate() override;

    int target() const { return destination.target; }
    void chooseTarget(int target);

    bool eventFilter(QObject* watched, QEvent* event) override;

public Q_SLOTS:
    void FileOpenEvent();
    void FileCloseEvent();
    void FileSaveEvent();
    void FileSaveAsEvent();
    void MainStoreEvent();
    void MainRecallEvent();
    void MainClearEvent();
    void MainUndoEvent();
    void MainProtectEvent();
    void libAttrChanged(int kind, int entry, int channel);
    void libRecalled(int kind, int entry, int channel);
    void synchronized();
    void onlineChanged(bool) { arrange(); } // what is only there can be recalled, or no more

protected:
    void memoryAttached(IMemAPI& api) override;
    forms::View look(FollowedValues& values) override;
    void refresh() override;
    void showEvent(QShowEvent* event) override;
    void focusInEvent(QFocusEvent* event) override;

private:
    // The console's or the file's half of the window.
    struct Half {
        CPairedListWidge* list = nullptr;
        CPairedListWidge* detail = nullptr;
        QScrollBar* bar = nullptr;
        std::optional<library::Side> side;
    };

    // The channel or rack that STORE and RECALL are about.
    struct Aim {
        QString place;
        Marks::Mark channels = 0; // another once they have moved
        bool operator==(const Aim&) const = default;
    };

    bool isScenes() const { return kind.number == kSceneLibrary; }
    COnOffButton* key(const char* name, const char* picture, void (CLibTemplate::*command)());
    QLayout* makeTop();
    QWidget* makeTargets();
    QWidget* makeHalf(Half& half, bool fromFile);
    CPairedListWidge* makeList(const char* name, QWidget* parent);
    void fill(Half& half);
    void connectButtons(Half& half);
    void setPredicates();

    CPairedListWidge* activeList() const;
    Aim aim() const;
    QString meantBefore(const Aim& now) const;
    void command(void (CListWidge::*command)());
    void fileCommand(void (CLibTemplateFile::*command)());
    void updateButtons();
    void showCurrentScene();
    void showFile();
    void showPlates();
    void showTargets();

    const library::Kind& kind;
    std::shared_ptr<CLibTemplateFile> file;
    Half console, beside;
    library::Destination destination;
    int dynamics = 0; // chosen by the user
    Aim meant;        // as it was shown when the user chose a row
    bool acting = false;
    bool scrollsWhenShown = false; // to the current scene

    COnOffButton *store, *recall, *clear, *undo, *protect;
    std::vector<COnOffButton*> targets;
    CPixmapSwitcher* conflict = nullptr;
    CLabelDisplay* fileName = nullptr;
    EntryPlate *currentPlate = nullptr, *chosenPlate;
    QTimer* changesSettle;
};
