/*
 * Turns a formula into a curve, so that code for general curves can run on shapes whose points and
 * derivatives are known. evaluate() fills a record with the formula's values, and transformBy()
 * replaces the formula itself. The special queries, such as whether the curve is a line or lies in
 * a plane, are declined.
 */
#pragma once

#include <functional>

#include "norvane/geometry/curves/RyGeImpCurve3d.h"

/// A curve given by a formula. It answers nothing by itself, so that it shows what works for every curve.
class FormulaCurve : public RyGeImpCurve3d {
public:
    /// The point and three derivatives at a parameter.
    using Formula = std::function<std::array<RyGeVector3d, 4>(double)>;

    FormulaCurve(Formula formula, double from, double to, double period = 0.0)
        : RyGeImpCurve3d(EntityKind::curve),
          formula_(std::move(formula)),
          interval_(from, to),
          period_(period)
    {
    }

    int type(bool) const override { return EntityKind::curve; }
    std::unique_ptr<RyGeImpObject> copy() const override { return std::make_unique<FormulaCurve>(*this); }
    /// The same points, wherever they end.
    bool isEqualTo(const RyGeImpEntity3d& other, const RyGeTol& tol) const override
    {
        // The reference cast throws std::bad_cast for a curve of another type. Two parameters
        // stand for the whole curve and the intervals are not compared, so both formulas must be
        // defined at 0.1 and 0.7.
        const auto& curve = dynamic_cast<const FormulaCurve&>(other);
        return evalPoint(0.1).isEqualTo(curve.evalPoint(0.1), tol) &&
               evalPoint(0.7).isEqualTo(curve.evalPoint(0.7), tol);
    }
    void transformBy(const RyGeMatrix3d& transform) override
    {
        // The new formula holds the former one and the matrix by value, so repeated transforms
        // nest and take effect in the order of the calls.
        formula_ = [formula = formula_, transform](double t) {
            std::array<RyGeVector3d, 4> values = formula(t);
            // The first value is a position and goes through the origin as a point, so that a
            // translation moves it; the derivatives are multiplied as vectors.
            values[0] = (transform * (RyGeOrigin3d + values[0])).asVector();
            for (int i = 1; i < 4; ++i)
                values[i].setToProduct(transform, values[i]);
            return values;
        };
        Norvane::Ko::detail::NotifyTransformed(*this, transform);
    }

    RyGeInterval getInterval(bool, bool) const override { return interval_; }
    void setInterval(const RyGeInterval& interval, bool) override
    {
        interval_ = interval;
        Norvane::Ko::detail::NotifyIntervalChanged(*this);
    }
    void resetInterval() override {}
    void reverseParam() override {}

    void evaluate(int, RyGeCurveEvalRecord& record) const override
    {
        const auto [point, first, second, third] = formula_(record.parameter);
        record.point = RyGeOrigin3d + point;
        record.derivatives = {first, second, third};
        record.applyTransform();
        // The point and three derivatives are there, however many were asked for.
        record.known = 4;
    }

    bool isPeriodic(double& period, bool) const override
    {
        period = period_;
        return period_ > 0.0;
    }
    bool isPlanar(RyGeImpPlanarEnt&, const RyGeTol&) const override { return false; }
    bool isLinear(RyGeImpLinearEnt3d&, const RyGeTol&) const override { return false; }
    std::unique_ptr<RyGeImpEntity3d> getDegenerateEntity(const RyGeTol&) const override { return nullptr; }
    bool extremeParamAlong(const RyGeVector3d&, double&) const override { return false; }
    bool chordArea(double, double, double&, const RyGeTol&) const override { return false; }
    CurvePieces splitAtParam(double) const override { return {}; }

private:
    Formula formula_;
    RyGeInterval interval_;
    double period_;
};
