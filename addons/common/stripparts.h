#pragma once

#include "widgets/controls/compositeaux.h"
#include "widgets/forms/form.h"

// What the strips of all kinds of channels are made of. A strip's form puts the parts together; which
// pictures it needs follows from its rows.
namespace strips {

inline constexpr int width = 54; // of a channel

// A channel within a strip. In its addresses "*" stands for its module: "k*Fader/kFader".
struct Column {
    QString pictures; // how their names begin: "talvo_over"
    QString module;
    QString code = "FE";
    int left = 0;
    unsigned selectOffset = 0; // from the strip's channel to the console's number of it

    Column at(int newLeft) const { return {pictures, module, code, newLeft, selectOffset}; }
    QString picture(const char* name) const { return pictures + '_' + name; }
    QString address(QString pattern) const { return code + pattern.replace('*', module); }
    QRect place(const QRect& at) const { return at.translated(left, 0); }

    forms::Row key(const char* object, const char* parent, QPoint at, const char* picture,
                   const char* parameter) const;
    forms::Row smallKey(const char* object, const char* parent, QPoint at, const char* picture,
                        const char* parameter) const;
    forms::Row selectKey(const char* object, const char* parent, QPoint at = {6, 3}) const;
    // Switches at the press, so that it is heard at once.
    forms::Row onKey(const char* object, const char* parent, QPoint at = {6, 36}) const;
    forms::Row dial(const char* object, const char* parent, QPoint at, const char* picture, int tableId,
                    const char* parameter, const char* display) const;
    forms::Row headAmpDial(const char* object, const char* parent, const char* display) const;
    // Of the high-pass filter.
    forms::Row frequency(const char* object, const char* parent) const;
    forms::Row value(const char* object, const char* parent, int top, const char* editFormat = nullptr) const;
    forms::Row curve(const char* object, const char* parent) const;
    // The lamps of gain reduction, and those of a gate.
    forms::Row reduction(const char* object, const char* parent, const char* dynamics,
                         const char* meter) const;
    forms::Row gate(const char* object, const char* parent, const char* dynamics, const char* meter) const;
    forms::Row name(const char* object, const char* parent, int top = 204) const;

    // Keys for the routing to stereo and mono, in place of which one for all three may stand.
    std::vector<forms::Row> routing(const char* parent, const char* stereo, const char* mono) const;

    struct Fader {
        const char* fader;
        const char* value;
        const char* number;
        const char* recallSafe = "recallSafe";
        const char* muteSafe = "muteSafe"; // null for channels that can't be muted by groups
        const char* cap = "fdr_knob";
        int top = 50;
    };
    // The fader with its value, the channel's number, and the marks of a channel that is safe from recalls
    // and group mutes.
    std::vector<forms::Row> fader(const char* parent, const Fader& names) const;
    // Groups that a channel belongs to, in a column of numbers.
    forms::Row groups(const char* object, const char* parent, int left, const char* picture,
                      const char* parameter) const;
};

// A group of sends that a block can show.
struct SendSource {
    const char* picture; // behind them
    int count;
    int first;                   // number
    const char* address;         // see CCompositeAux
    const char* marks = nullptr; // beside the bars in place of numbers, separated by ";"
    const char* title = nullptr; // above them, where no choice of sources stands
};

struct SendBlock {
    QRect at;
    const char* layers = "40;40;40;41"; // heights
    int header = 14;
    int margin = 15;
    CCompositeAux::EAddressingMode mode = CCompositeAux::eMix;
};

forms::Row sends(const char* object, const char* parent, const SendBlock& block, const SendSource& source);

// Paints the grounds of all its sources. Before the form is built.
void addSendGrounds(const SendBlock& block, std::span<const SendSource> sources);

// All others that the rows show; and those that a strip exchanges, of the given size.
std::vector<forms::Paint> picturesOf(const std::vector<forms::Row>& rows, const QString& pictures);
void addPicture(const QString& pictures, const char* name, QSize size);

} // namespace strips
