#include "widgets/forms/form.h"

#include <map>

namespace forms {
namespace {

QSize sizeOf(const Form& form, const std::vector<Row>& rows, const QString& picture) {
    if (picture == form.background) return form.size;
    for (const Row& row : rows)
        for (const Image& image : row.pictures)
            if (image.name == picture) return row.rectangle.size();
    throw std::logic_error(QString("%1 shows no %2").arg(form.name, picture).toStdString());
}

Stencil prepared(const Form& form) {
    const std::vector<Row> rows = expanded(form.rows());
    std::vector<art::Picture> pictures;
    if (form.pictures)
        for (const Paint& paint : form.pictures())
            pictures.push_back(
                {paint.name, paint.recipe, sizeOf(form, rows, paint.name), paint.rows, paint.columns});
    art::add(pictures);
    return Stencil(rows);
}

} // namespace

const Stencil& stencilOf(const Form& form) {
    static std::map<const Form*, Stencil> stencils;
    const auto found = stencils.find(&form);
    return found != stencils.end() ? found->second : stencils.emplace(&form, prepared(form)).first->second;
}

} // namespace forms
