#pragma once

#include "tests/addons/loadedaddon.h"
#include "tests/link/fixture.h"
#include "tests/utilities/scripteddialogs.h"

#include <gtest/gtest.h>

#include <QAbstractButton>
#include <QApplication>
#include <QMessageBox>
#include <QMouseEvent>
#include <QPointer>
#include <QTimer>

// A patch page with a memory, and a user who is asked before a patch is lost.
class PatchDesk : public LoadedAddOn {
public:
    explicit PatchDesk(const char* addOn)
        : LoadedAddOn(addOn) {
        preferences.values = {{5, 0}, {13, 1}};
        memory().MAPI_associate(nullptr, &preferences, 0, nullptr);
    }
    FakePreferences preferences{1};
};

// What the user does with each question that comes, in turn. Answers their texts; one too many is refused.
using Answer = std::function<void(QMessageBox&)>;
inline void yes(QMessageBox& box) { box.button(QMessageBox::Yes)->click(); }
inline void no(QMessageBox& box) { box.button(QMessageBox::No)->click(); }

inline QStringList questionsDuring(const std::function<void()>& choice, const std::vector<Answer>& answers) {
    QStringList texts;
    QPointer<QMessageBox> last;
    QTimer watch;
    QObject::connect(&watch, &QTimer::timeout, [&] {
        auto* box = qobject_cast<QMessageBox*>(QApplication::activeModalWidget());
        if (!box || box == last) return;
        last = box;
        texts << box->text();
        std::size_t(texts.size()) <= answers.size() ? answers[texts.size() - 1](*box) : no(*box);
    });
    watch.start(2);
    choice();
    return texts;
}
