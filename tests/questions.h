#pragma once

#include "tests/textwith.h"

#include <QAbstractButton>
#include <QApplication>
#include <QMessageBox>
#include <QPointer>
#include <QTimer>

#include <functional>

// Lets the user or the console react to each question that comes, in turn. Returns their texts; one too many
// is refused and fails the test.
using Answer = std::function<void(QMessageBox&)>;
inline void reply(QMessageBox& box, QMessageBox::StandardButton answer) {
    QAbstractButton* const button = box.button(answer);
    EXPECT_TRUE(button) << "no answer to: " << box.text().toStdString();
    button ? button->click() : box.reject();
}
inline void yes(QMessageBox& box) { reply(box, QMessageBox::Yes); }
inline void no(QMessageBox& box) { reply(box, QMessageBox::No); }

inline QStringList questionsDuring(const std::function<void()>& choice, const std::vector<Answer>& answers) {
    QStringList texts;
    QPointer<QMessageBox> last;
    QTimer watch;
    QObject::connect(&watch, &QTimer::timeout, [&] {
        auto* box = qobject_cast<QMessageBox*>(QApplication::activeModalWidget());
        if (!box || box == last) return;
        last = box;
        texts << box->text();
        if (std::size_t(texts.size()) <= answers.size()) return answers[texts.size() - 1](*box);
        ADD_FAILURE() << "asked without need: " << box->text().toStdString();
        box->reject();
    });
    watch.start(2);
    choice();
    return texts;
}
