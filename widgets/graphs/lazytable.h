#pragma once

#include <algorithm>
#include <memory>
#include <vector>

// Curves that are computed when they are first drawn. An index outside the table means its nearest entry. GUI
// thread only.
template <class Curve> class LazyTable {
public:
    using Compute = Curve (*)(int index);

    LazyTable(int size, Compute compute)
        : m_curves(std::size_t(size))
        , m_compute(compute) {}

    const Curve& operator[](int index) {
        index = std::clamp(index, 0, int(m_curves.size()) - 1);
        auto& curve = m_curves[std::size_t(index)];
        if (!curve) curve = std::make_unique<const Curve>(m_compute(index));
        return *curve;
    }

private:
    std::vector<std::unique_ptr<const Curve>> m_curves;
    const Compute m_compute;
};
