#pragma once

#include <cstddef>

#include "norvane/core/data/PCDataDefault.h"
#include "norvane/core/data/ValueConversions.h"

namespace Norvane::Ko::detail {

/// Reads points for a loop over many of them: straight from memory where they are there, else one by one.
class PointAccess {
public:
    explicit PointAccess(PCDataBase& data) : data_(&data)
    {
        if (auto* inMemory = dynamic_cast<PCDataDefault*>(&data)) points_ = inMemory->getPoints().data();
    }

    std::size_t size() const { return data_->size(); }
    RyGePoint3d operator[](std::size_t i) const
    {
        return ToRyGePoint3d(points_ != nullptr ? points_[i] : data_->pointAt(i));
    }

private:
    const PCDataBase* data_;
    const Point3d* points_ = nullptr;
};

}  // namespace Norvane::Ko::detail
