#pragma once

#include <cstddef>
#include <memory>
#include <span>

#include "norvane/Export.h"
#include "norvane/api/Records.h"
#include "norvane/geometry/kernel/Vectors.h"

/// One piece of a profile or a boundary in the coordinates of its plane: a straight line or a circular arc.
class NORVANE_API PrimitiveCurve {
public:
    virtual ~PrimitiveCurve() = default;

    /// 7 for a line, 8 for an arc.
    virtual std::size_t Identifier() const = 0;

    const RyGePoint2d& StartPoint() const { return startPoint; }
    const RyGePoint2d& EndPoint() const { return endPoint; }
    /// Moves an end to `p`, which need not lie on the line or circle that carries the piece.
    virtual void SetStartPoint(const RyGePoint2d& p) = 0;
    virtual void SetEndPoint(const RyGePoint2d& p) = 0;
    virtual void Reverse() = 0;

    virtual std::unique_ptr<PrimitiveCurve> Clone() const = 0;

    /// Distance of `p` from the whole line or circle; negative inside a circle.
    virtual double Distance(const RyGePoint2d& p) const = 0;
    virtual double Length() const = 0;
    virtual Norvane::Ko::CurveRecord2d Record() const = 0;

protected:
    RyGePoint2d startPoint, endPoint;
};

class NORVANE_API LinePrimitive final : public PrimitiveCurve {
public:
    static constexpr std::size_t identifier = 7;

    /// The straight piece from `a` to `b`.
    LinePrimitive(const RyGePoint2d& a, const RyGePoint2d& b);
    /// The piece of a carrier line between two parameters.
    LinePrimitive(const RyGePoint2d& origin, const RyGeVector2d& unitDirection, double startParameter,
                  double endParameter);

    /// The least-squares line, as long as its points reach. Null for fewer than two points.
    static std::unique_ptr<LinePrimitive> LSFit(std::span<const RyGePoint2d> points);

    std::size_t Identifier() const override { return identifier; }
    void SetStartPoint(const RyGePoint2d& p) override;
    void SetEndPoint(const RyGePoint2d& p) override;
    void Reverse() override;
    std::unique_ptr<PrimitiveCurve> Clone() const override { return std::make_unique<LinePrimitive>(*this); }
    double Distance(const RyGePoint2d& p) const override;
    double Length() const override { return startPoint.distanceTo(endPoint); }
    Norvane::Ko::CurveRecord2d Record() const override;

    const RyGePoint2d& Origin() const { return origin_; }
    const RyGeVector2d& Direction() const { return direction_; }
    RyGePoint2d PointAt(double parameter) const { return origin_ + parameter * direction_; }
    double ParameterOf(const RyGePoint2d& p) const { return (p - origin_).dotProduct(direction_); }

private:
    RyGePoint2d origin_;
    RyGeVector2d direction_;
    double startParameter_, endParameter_;
};

class NORVANE_API ArcPrimitive final : public PrimitiveCurve {
public:
    static constexpr std::size_t identifier = 8;

    /// Counterclockwise from `startAngle` to `endAngle`, radians from the x axis.
    ArcPrimitive(const RyGePoint2d& centre, double radius, double startAngle, double endAngle);

    /// The least-squares circle, as far round as the points reach. Null when they determine none.
    static std::unique_ptr<ArcPrimitive> LSFit(std::span<const RyGePoint2d> points);

    std::size_t Identifier() const override { return identifier; }
    void SetStartPoint(const RyGePoint2d& p) override;
    void SetEndPoint(const RyGePoint2d& p) override;
    void Reverse() override;
    std::unique_ptr<PrimitiveCurve> Clone() const override { return std::make_unique<ArcPrimitive>(*this); }
    double Distance(const RyGePoint2d& p) const override { return p.distanceTo(centre_) - radius_; }
    /// Length of the way counterclockwise from the start to the end, also after `Reverse`.
    double Length() const override;
    Norvane::Ko::CurveRecord2d Record() const override;

    const RyGePoint2d& Center() const { return centre_; }
    double Radius() const { return radius_; }

private:
    double AngleOf(const RyGePoint2d& p) const;

    RyGePoint2d centre_;
    double radius_;
    double startAngle_, endAngle_;
    bool counterclockwise_ = true;
};
