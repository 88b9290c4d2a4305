#pragma once

#include "addons/common/channelwindow.h"
#include "addons/master/scenebrowser.h"
#include "utilities/entryquestion.h"
#include "widgets/controls/nameeditor.h"

// The console at a glance: the selected channel, the link, the scene, and keys that open the overviews.
class MasterEditor : public ChannelWindow {
    Q_OBJECT

public:
    explicit MasterEditor(AddOn& addOn);

    bool eventFilter(QObject* watched, QEvent* event) override;

protected:
    void memoryAttached(IMemAPI& api) override;
    forms::View look(FollowedValues& values) override;
    void refresh() override;
    bool isAboutChannel(const QWidget& field) const override { return &field != sceneTitle; }

private Q_SLOTS:
    void handle_onlineChanged(bool) { arrange(); }
    void handle_editFlag() { arrange(); }
    void handle_libRecalled(int kind, int entry, int channel);
    void handle_libAttrChanged(int kind, int channel, int entry);
    void handle_synchronized();

private:
    static const forms::Form form;

    void showCurrentScene(); // unless the user has chosen another since
    void browse(int by);
    void doOnline(bool on);
    void doRecallScene();
    void doStoreScene();
    // Asks if the preferences want it, or if the user may not have seen which scene is shown.
    std::optional<Held> chosenScene(EntryAct act, int preference, const QString& question);
    QObject* scene(std::optional<int> number) const;
    void giveTitle();
    // Whether it was done. What belongs to the act before is taken back along with it.
    bool act(const Held& chosen, const char* property, const QVariant& value, bool goesOn = false);

    SceneBrowser scenes;
    CNameEditor* const sceneTitle; // of a scene that was stored without one
    Held storedScene;              // as it was then
    CSimpleNotifier currentScene;  // the console's
};
