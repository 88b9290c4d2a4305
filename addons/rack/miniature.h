#pragma once

#include <QWidget>

#include <array>
#include <vector>

namespace rack {

inline constexpr int bandCount = 31;

// The gains of an equalizer, small: a knob for each band between the top and the bottom of its side.
class Miniature : public QWidget {
public:
    struct Side {
        int top;    // of a knob at the highest gain
        int travel; // down to the lowest one
        bool on = false;
        std::array<int, bandCount> gains{};
        bool operator==(const Side&) const = default;
    };

    explicit Miniature(QWidget& module, std::vector<Side> sides);

    std::vector<Side> sides() const { return shown; }
    void show(const std::vector<Side>& sides);

    static int knobTop(const Side& side, int gain);

protected:
    void paintEvent(QPaintEvent*) override;

private:
    std::vector<Side> shown;
};

} // namespace rack
