#pragma once

#include "tests/questions.h"
#include "tests/windows/desk.h"

#include <QAbstractButton>
#include <QApplication>
#include <QPointer>
#include <QTimer>

// The rack windows with the console's memory. Records what they send.
class RackDesk : public Desk {
public:
    RackDesk() {
        for (const char* name : {"geq", "varo15geq", "rack", "rackmodule", "effect", "reverb"})
            plugins[name] = &add(QString(TALVO_PLUGINS "/libtalvo2_%1_addon.so").arg(name));
    }

    // Opened as the user does; the following window of another plug-in among them.
    std::unique_ptr<QWidget> window(const char* plugin, int entry) {
        auto made = open(*plugins.at(plugin), entry);
        made->show();
        settle();
        return made;
    }

    Result CS_openEditor(const GUID& id, int entry, QWidget** out, const QRect*, bool) override {
        opened.push_back({id, entry});
        *out = target;
        return target ? S_OK : E_FAIL;
    }
    QPointer<QWidget> target; // what the next CS_openEditor() returns

    std::map<std::string, IGenericEditorPluginInterface*> plugins;
};

// Acts on the next modal dialog as soon as it stands.
inline void whenAsked(QObject& context, std::function<void(QDialog&)> act) {
    QTimer::singleShot(0, &context, [&context, act = std::move(act)] {
        auto* dialog = qobject_cast<QDialog*>(QApplication::activeModalWidget());
        dialog ? act(*dialog) : whenAsked(context, act);
    });
}

inline void press(QWidget& window, const char* key) {
    partOf<QAbstractButton>(window, key).click();
    settle();
}
