#pragma once

#include <cstdlib>

#include "norvane/geometry/kernel/RyGeImpObject.h"
#include "norvane/geometry/kernel/Vectors.h"

class RyGeImpPlanarEnt;

/// Base of everything that has a place in space: curves, surfaces, points and bound blocks.
class NORVANE_API RyGeImpEntity3d : public RyGeImpObject {
public:
    /// The base knows `type` and the kinds of every entity; a class adds those of its own family.
    bool isKindOf(int kind, bool signedKinds) const override;

    /// The exact kind, negative for an object in the plane z = 0.
    int typeCode() const { return typeCode_; }
    constexpr void setTypeCode(int code) { typeCode_ = code; }
    bool is2d() const { return typeCode_ < 0; }

    /// Same kind and same data.
    virtual bool isEqualTo(const RyGeImpEntity3d& other, const RyGeTol& tol = RyGeDefaultTol) const = 0;
    /// Same points, however they are parametrised.
    virtual bool isEquivalentTo(const RyGeImpEntity3d& other, const RyGeTol& tol = RyGeDefaultTol) const;

    virtual void transformBy(const RyGeMatrix3d& transform) = 0;
    virtual void translateBy(const RyGeVector3d& v);
    /// Turns by `angle` radians, right-handed, about the line through `center` along `axis`.
    void rotateBy(double angle, const RyGeVector3d& axis, const RyGePoint3d& center);
    void mirror(const RyGeImpPlanarEnt& plane);
    virtual void scaleBy(double factor, const RyGePoint3d& center);

    virtual bool isOn(const RyGePoint3d& point, const RyGeTol& tol = RyGeDefaultTol) const = 0;

    /// The entity's twin in an extension library. There is none so far, so both answer null.
    virtual void* createExternal() const { return nullptr; }
    /// The twin is made on the first call and kept until the entity changes.
    void* externalHandle() const;

protected:
    constexpr explicit RyGeImpEntity3d(int typeCode) noexcept : typeCode_(typeCode) {}

    int exactType() const { return std::abs(typeCode_); }
    /// Whether `kind` is the one of the two kinds to which this object answers.
    bool isVariant(int kind, int kind3d, int kind2d, bool signedKinds) const
    {
        return kind == (signedKinds && is2d() ? kind2d : kind3d);
    }

private:
    int typeCode_;
};
