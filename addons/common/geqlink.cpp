#include "addons/common/geqlink.h"

#include "addons/common/geqform.h"
#include "addons/common/patchconfirm.h"
#include "addons/common/rackwindow.h"
#include "memapi/undostep.h"
#include "schema/parameters.h"

#include <QGridLayout>
#include <QGroupBox>
#include <QPointer>
#include <QPushButton>

GeqLinkDialog::GeqLinkDialog(AddOn& addOn, Links links, QWidget* parent)
    : QDialog(parent)
    , EditorFace(addOn)
    , links(links) {
    setObjectName("Linking");
    setWindowTitle(links == Racks ? tr("GEQ LINKING") : tr("GEQ LINK"));
    setModal(true);
    auto* box = new QGroupBox(tr("Make Link?"));
    auto* choices = new QGridLayout(box);
    const auto add = [&](const char* name, const QString& text, int row, int column) {
        auto* button = new QPushButton(text);
        button->setObjectName(name);
        choices->addWidget(button, row, column);
        return button;
    };
    const std::pair<const char*, Choice> buttons[] = {{"left2right_button", FirstToSecond},
                                                      {"right2left_button", SecondToFirst},
                                                      {"resetBoth_button", ResetBoth}};
    for (const auto& [name, choice] : buttons)
        connect(add(name, choice == ResetBoth ? tr("Reset Both") : QString(), choice - 1, 0),
                &QPushButton::clicked, this, [this, choice = choice] { done(choice); });
    QPushButton* cancel = add("cancel_button", tr("Cancel"), 2, 2);
    cancel->setDefault(true);
    connect(cancel, &QPushButton::clicked, this, &QDialog::reject);
    choices->setColumnMinimumWidth(1, 70);
    auto* all = new QGridLayout(this);
    all->addWidget(box);
    all->setSizeConstraint(QLayout::SetFixedSize);
    cancel->setFocus(); // or the first choice would take its place
    if (parent && parent->metaObject()->indexOfSignal("closePatchConfirmDialog()") >= 0)
        connect(parent, SIGNAL(closePatchConfirmDialog()), this, SLOT(reject()));
    setChannel(0);
}

void GeqLinkDialog::setChannel(int newRack) {
    rack = links == Racks ? newRack & ~1 : newRack;
    for (int i : {0, 1}) names[i] = links == Racks ? QString("GEQ%1").arg(rack + i + 1) : QString("AB"[i]);
    findChild<QPushButton*>("left2right_button")->setText(names[0] + " -> " + names[1]);
    findChild<QPushButton*>("right2left_button")->setText(names[1] + " -> " + names[0]);
}

Result GeqLinkDialog::runModal() {
    if (!memory() || rack < 0 || rack >= rackCount) return S_OK;
    const QPointer<GeqLinkDialog> alive(this);
    if (isLinked()) {
        const QString question = tr("Break Link? (%1-%2)").arg(names[0], names[1]);
        if (NSPatchCommon::execConfirmDialog(parentWidget(), question, tr("CONFIRMATION")) && alive)
            setLink(0);
        return S_OK;
    }
    const int choice = exec();
    if (alive && choice != Rejected) link(Choice(choice));
    return S_OK;
}

// Linked racks both hold the number of the rack that is copied; the two sides of a rack hold which side it
// is.
int GeqLinkDialog::linkValue(Choice choice) const {
    const int second = choice == SecondToFirst;
    return links == Racks ? rack + 1 + second : 1 + second;
}

ParameterNamed GeqLinkDialog::linked() const { return {kGEQ, links == Racks ? kGEQLink : kGEQLRLink}; }

bool GeqLinkDialog::isLinked() const { return valueAt(*memory(), linked(), rack) != 0; }

void GeqLinkDialog::setLink(int value) {
    const UserAct act(*memory());
    for (int i = 0; i < linkedRacks(); ++i) setValueAt(*memory(), linked(), rack + i, value);
}

void GeqLinkDialog::link(Choice choice) {
    const UserAct act(*memory());
    if (choice == ResetBoth) {
        const int next = links == Racks; // the second equalizer's rack
        const geq::SideParameters& second = next ? geq::left : geq::right;
        setValueAt(*memory(), geq::left.flat, rack, 1);
        setValueAt(*memory(), second.flat, rack + next, 1);
        setValueAt(*memory(), geq::left.on, rack, 0);
        setValueAt(*memory(), second.on, rack + next, 0);
        for (const int side : {0, 1 + next})
            setValueAt(*memory(), "kBackupKeySelectGEQ/kKeySelectGEQFaderAssign", 2 * rack + side, 0);
    }
    setLink(linkValue(choice));
}

#include "moc_geqlink.cpp"
