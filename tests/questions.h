#pragma once

#include <QAbstractButton>
#include <QApplication>
#include <QMessageBox>
#include <QPointer>
#include <QTimer>

#include <functional>

// Lets the user or the console react to each question that comes, in turn. Returns their texts; one too many
// is refused.
using Answer = std::function<void(QMessageBox&)>;
inline void yes(QMessageBox& box) { box.button(QMessageBox::Yes)->click(); }
inline void no(QMessageBox& box) { box.button(QMessageBox::No)->click(); }
inline void refuse(QMessageBox& box) { box.button(QMessageBox::No) ? no(box) : box.reject(); }

inline QStringList questionsDuring(const std::function<void()>& choice, const std::vector<Answer>& answers) {
    QStringList texts;
    QPointer<QMessageBox> last;
    QTimer watch;
    QObject::connect(&watch, &QTimer::timeout, [&] {
        auto* box = qobject_cast<QMessageBox*>(QApplication::activeModalWidget());
        if (!box || box == last) return;
        last = box;
        texts << box->text();
        std::size_t(texts.size()) <= answers.size() ? answers[texts.size() - 1](*box) : refuse(*box);
    });
    watch.start(2);
    choice();
    return texts;
}
