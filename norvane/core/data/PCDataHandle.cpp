/*
 * Passes each query on to the data behind `imp_`, and answers with a fixed value instead of
 * dereferencing null when the handle is empty.
 */
#include "norvane/api/PointData.h"

namespace Norvane::Ko {

std::size_t PCDataHandle::size() const
{
    return imp_ != nullptr ? imp_->size() : 0;
}

Point3d PCDataHandle::pointAt(std::size_t i) const
{
    return imp_ != nullptr ? imp_->pointAt(i) : Point3d{};
}

Point3d PCDataHandle::getMinPoint() const
{
    return imp_ != nullptr ? imp_->getMinPoint() : Point3d{};
}

Point3d PCDataHandle::getMaxPoint() const
{
    return imp_ != nullptr ? imp_->getMaxPoint() : Point3d{};
}

double PCDataHandle::getDensity(std::size_t samples, std::size_t k) const
{
    return imp_ != nullptr ? imp_->getDensity(samples, k) : 0.0;
}

Point3d PCDataHandle::getNearestPoint(const Point3d& q) const
{
    // `PCDataDefault` also answers this index when it finds no neighbours or all its points
    // coincide with `q`.
    constexpr std::size_t none = ~std::size_t{0};
    const std::size_t nearest = imp_ != nullptr ? imp_->getNearestPointIndex(q) : none;
    // Any other index implies that `imp_` is set, so it needs no second check.
    return nearest != none ? imp_->pointAt(nearest) : Point3d{-1, -1, -1};
}

}  // namespace Norvane::Ko
