#include "tests/gallery/pages.h"

namespace gallery {
namespace {

std::vector<Page>& all() {
    static std::vector<Page> pages;
    return pages;
}

} // namespace

bool join(const QString& name, std::function<QWidget*()> make) {
    all().push_back({name, std::move(make)});
    return true;
}

const std::vector<Page>& pages() { return all(); }

} // namespace gallery
