#include "addons/master/consequence.h"

#include "memapi/vocabulary.h"

#include <QStringList>

#include <ranges>

namespace {

// The things that a transfer of all replaces, in the words of a question.
constexpr struct {
    int library;
    const char* entry;
} kinds[] = {
    {kSceneLibrary, "scene"},
    {kInputChannelLibrary, "input channel preset"},
    {kOutputChannelLibrary, "output channel preset"},
    {kInputEQLibrary, "input EQ preset"},
    {kOutputEQLibrary, "output EQ preset"},
    {kDynamicsLibrary, "dynamics preset"},
    {kGEQLibrary, "GEQ preset"},
    {kEffectLibrary, "effect preset"},
};

QString counted(std::size_t entries, const char* one) {
    return QString("%1 %2%3").arg(entries).arg(one, entries == 1 ? "" : "s");
}

// " (1 scene, 41 presets)", once they are known.
QString countOf(const std::optional<LibraryEntries>& entries) {
    if (!entries) return {};
    std::size_t scenes = 0, presets = 0;
    for (const auto& [library, numbers] : *entries)
        (library == kSceneLibrary ? scenes : presets) += numbers.size();
    return " (" + counted(scenes, "scene") + ", " + counted(presets, "preset") + ")";
}

// "scene #005", "scenes #005, #006 and 3 more"
QString namesOf(const std::vector<int>& scenes) {
    constexpr std::size_t named = 3;
    QStringList names;
    for (const int scene : scenes | std::views::take(named)) names << QString::asprintf("#%03d", scene);
    return (scenes.size() == 1 ? "scene " : "scenes ") + names.join(", ") +
           (scenes.size() > named ? QString(" and %1 more").arg(scenes.size() - named) : "");
}

// How things stand between the two.
QStringList standing(const PlannedTransfer& plan) {
    const ConsoleContents& there = plan.there;
    QStringList told;
    if (!plan.consoleAnswers) told << "No answer from the console.";
    if (!plan.news.isEmpty())
        told << plan.news;
    else if (plan.okIsPressed && plan.consoleAnswers)
        told << "Looking at the console once more.";
    if (plan.why) {
        const QString words = wordsFor(*plan.why);
        told << words[0].toUpper() + words.mid(1) + '.';
    }
    if (there.hasMix == false)
        told << "The console's mix is empty.";
    else if (there.lacksOurs)
        told << "The console still lacks most of the mix here.";
    else if (there.hasMix && !plan.isLinked)
        told << "There is a mix at the console.";
    else if (!there.hasMix && !plan.okIsPressed && plan.consoleAnswers && plan.why && plan.why->mixIsLost)
        told << "Looking whether it has its mix back.";
    return told;
}

QStringList lost(const PlannedTransfer& plan) {
    if (!plan.loss)
        return {QString("Which scenes %1 loses isn't known yet.")
                    .arg(plan.toConsole ? "the console" : "this session")};
    const auto& [entries, uncompared] = *plan.loss;
    QStringList told;
    if (!entries.empty())
        told << QString("%1 loses %2.").arg(plan.toConsole ? "The console" : "This session", listOf(entries));
    if (!uncompared.empty())
        told << QString("Not compared yet, so they may differ: %1.").arg(listOf(uncompared));
    return told;
}

QStringList replaced(const PlannedTransfer& plan) {
    const QString libraries =
        "libraries" + countOf(plan.toConsole ? plan.there.entries : std::optional(plan.here.all)) + ", ";
    QStringList told{QString("Replaced %1: mix, %2%3.")
                         .arg(plan.toConsole ? "there" : "here", plan.withLibraries ? libraries : QString(),
                              plan.toConsole ? "patches, 48V, recall safe, mute safe, output delays and "
                                               "polarity, monitor, all MIDI settings, user-defined keys, "
                                               "preferences"
                                             : "the console's set-up")};
    if (plan.toConsole)
        told << QString("House settings %1: clock, digital slots, cascade, output levels, talkback, pan law, "
                        "ports of stage boxes, gains and 48V of new ones, the guest's rights.")
                    .arg(plan.withHouse ? "replaced" : "stay, and replace those here");
    const bool mayBeLost = plan.there.hasMix == false || (plan.why && plan.why->mixIsLost);
    if (plan.toConsole && !plan.withHouse && mayBeLost)
        told << "Tick House Settings only if the console has lost these as well.";
    if (!plan.withLibraries)
        told << (plan.toConsole && !plan.here.all.empty()
                     ? "Scenes and presets stay. Those here" + countOf(plan.here.all) +
                           " aren't sent without All Libs."
                     : "Scenes and presets stay.");
    return told;
}

// What can be done about it.
QStringList kept(const PlannedTransfer& plan) {
    if (plan.toConsole) return {"Nothing takes that back."};
    QStringList told;
    if (plan.isSaved)
        told << QString("The next save keeps the file %1 beside the new one.").arg(plan.session);
    if (plan.isUnsaved) told << "What isn't saved yet can be saved first.";
    return told;
}

} // namespace

QString listOf(const LibraryEntries& entries) {
    QStringList names;
    for (const auto& [library, entry] : kinds)
        if (const auto found = entries.find(library); found != entries.end())
            names << (library == kSceneLibrary ? namesOf(found->second)
                                               : counted(found->second.size(), entry));
    return names.join(", ");
}

QString consequenceOf(const PlannedTransfer& plan) {
    const QString heard = plan.toConsole ? QString("What is heard changes to %1 at once.").arg(plan.session)
                                         : "What is heard stays as it is.";
    return (standing(plan) << heard << lost(plan) << replaced(plan) << kept(plan)).join('\n');
}

QString consequenceOfFollowing(const QString& missing) {
    return "Online the console's mix comes by itself" +
           (missing.isEmpty() ? "." : ", as far as the editor can follow.\nNot in step: " + missing) +
           "\nScenes and presets stay.";
}
