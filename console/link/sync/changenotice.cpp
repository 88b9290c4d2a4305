#include "console/link/sync/changenotice.h"

void Notices::tell(const Sentence& sentence, const QString& name, std::chrono::seconds time,
                   const About& about) {
    const auto now = Clock::now();
    std::erase_if(all, [&](const Notice& each) {
        const bool isSame = each.sentence.ofOne == sentence.ofOne && each.name == name && each.about == about;
        return isSame || now > each.end;
    });
    all.push_back({sentence, name, about, now, now + time});
}

void Notices::tellOnly(const QString& text, std::chrono::seconds time) {
    all.clear();
    tell({"%1", "%1"}, text, time);
}

QString Notices::text() const {
    const auto now = Clock::now();
    std::vector<std::pair<Sentence, QStringList>> told;
    for (auto each = all.rbegin(); each != all.rend(); ++each) {
        if (now > each->end) continue;
        auto place = std::ranges::find(told, each->sentence.ofOne, [](auto& one) { return one.first.ofOne; });
        if (place == told.end()) place = told.insert(place, {each->sentence, {}});
        if (!place->second.contains(each->name)) place->second.prepend(each->name);
    }
    QStringList sentences;
    for (const auto& [sentence, names] : told)
        sentences << (names.size() == 1 ? sentence.ofOne : sentence.ofSeveral).arg(names.join(", "));
    return sentences.join(". ");
}

void ChangeNotice::lost(const QString& what) {
    notices.tell({"The change %1 didn't get to the console", "The changes %1 didn't get to the console"},
                 what, times.notice);
}

void ChangeNotice::replaced(const ParamAddress& value) {
    notices.tell(
        {"The change of %1 was replaced at the console", "The changes of %1 were replaced at the console"},
        nameOf(value), times.notice);
}

void ChangeNotice::hitAnother(const ParamAddress& value, const ParamAddress& meant) {
    const QString rest =
        QStringLiteral("changed instead of %1, which had just been moved at the console").arg(nameOf(meant));
    notices.tell({"%1 was " + rest, "%1 were " + rest}, nameOf(value), times.notice);
}

void ChangeNotice::recalledNothing(const RecordNumber& entry) {
    notices.tell({"The recall of %1 changed nothing at the console",
                  "The recalls of %1 changed nothing at the console"},
                 nameOf(entry), times.notice);
}

void ChangeNotice::metAnother(const QString& what) {
    constexpr char text[] = "The console had moved its scenes: %1";
    notices.tell({text, text}, what, times.notice);
}

void ChangeNotice::forgetMix() {
    notices.forget([](const auto& about) { return !std::holds_alternative<Notices::Entry>(about); });
}

// For longer than the rest, as a last copy may be here.
void ChangeNotice::gone(const RecordNumber& entry, const QString& title) {
    const QString name =
        title.isEmpty() ? nameOf(entry) : QStringLiteral("%1 \"%2\"").arg(nameOf(entry), title);
    constexpr char text[] = "Replaced or removed at the console: %1";
    notices.tell({text, text}, name, 2 * times.notice, Notices::Entry(entry, title));
}

void ChangeNotice::notGone(const RecordNumber& entry, const QString& title) {
    notices.forget([&](const auto& about) { return about == Notices::About(Notices::Entry(entry, title)); });
}

void ChangeNotice::isBack(const RecordNumber& entry, const QString& title) {
    notices.forget([&](const auto& about) {
        const auto* const gone = std::get_if<Notices::Entry>(&about);
        return gone && gone->first.first == entry.first && gone->second == title && !title.isEmpty();
    });
}
