#pragma once

#include "tests/textwith.h"
#include "utilities/userdialogs.h"

#include <QStringList>

#include <deque>
#include <utility>

// Answers in the user's place and writes down what it was told.
class ScriptedDialogs : public UserDialogs {
public:
    Answer ask(QWidget*, const QString& caption, const QString& text) override {
        said << caption + "|" + text;
        if (answers.empty()) return Cancel;
        const Answer answer = answers.front();
        answers.pop_front();
        return answer;
    }
    bool confirm(QWidget* parent, const QString& caption, const QString& text) override {
        return ask(parent, caption, text) == Yes;
    }
    void warn(QWidget*, const QString& caption, const QString& text) override {
        said << caption + "|" + text;
    }
    void fail(QWidget*, const QString& caption, const QString& text) override {
        said << caption + "|" + text;
    }
    QString password(QWidget*, const QString& caption, const QString& text) override {
        said << caption + "|" + text;
        return std::exchange(typed, {});
    }
    QString fileToSave(QWidget*, const QString&, const QString& name, const QString& filters,
                       QString* chosen) override {
        ++fileDialogs;
        proposed = name;
        return choose(filters, chosen);
    }
    QString fileToOpen(QWidget*, const QString&, const QString& filters, QString* chosen) override {
        ++fileDialogs;
        return choose(filters, chosen);
    }
    bool show(const QString& path) override {
        shown << path;
        return false;
    }

    QString file;
    int filter = 0; // which of the filters the user selects
    std::deque<Answer> answers;
    QString typed; // as the next password

    QStringList said;
    QStringList shown;
    QString allFilters;
    QString proposed;
    int fileDialogs = 0;

private:
    QString choose(const QString& filters, QString* chosen) {
        allFilters = filters;
        *chosen = filters.split(";;").value(filter);
        return file;
    }
    DialogsReplaced inPlace{*this};
};
