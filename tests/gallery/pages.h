#pragma once

#include <functional>
#include <QString>
#include <vector>

class QWidget;

// What the gallery shows. A page joins with one line in its source file:
//     static const bool joined = gallery::join("Dials", [] { return new DialPage; });
namespace gallery {

struct Page {
    QString name;
    std::function<QWidget*()> make;
};

bool join(const QString& name, std::function<QWidget*()> make);
const std::vector<Page>& pages();

} // namespace gallery
