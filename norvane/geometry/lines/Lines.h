#pragma once

#include "norvane/geometry/lines/RyGeImpLinearEnt3d.h"

/// Lines and segments as values. Each is a linear entity and answers everything that one does. Those in the
/// plane have z = 0.

class RyGeLine3d : public RyGeImpLinearEnt3d {
public:
    /// The X axis.
    RyGeLine3d() = default;
    RyGeLine3d(const RyGePoint3d& a, const RyGePoint3d& b) : RyGeImpLinearEnt3d(a, b - a, false, false) {}
};

class RyGeSegment3d : public RyGeImpLinearEnt3d {
public:
    RyGeSegment3d(const RyGePoint3d& start, const RyGePoint3d& end)
        : RyGeImpLinearEnt3d(start, end - start, true, true)
    {
    }
};

class RyGeLine2d : public RyGeImpLinearEnt3d {
public:
    /// The X axis.
    RyGeLine2d() : RyGeLine2d({}, {1.0, 0.0}) {}
    RyGeLine2d(const RyGePoint2d& origin, const RyGeVector2d& direction)
        : RyGeImpLinearEnt3d({origin.x, origin.y, 0.0}, {direction.x, direction.y, 0.0}, false, false)
    {
        setTypeCode(-EntityKind::line2d);
    }
};

class RyGeSegment2d : public RyGeImpLinearEnt3d {
public:
    /// From the origin to (1, 0).
    RyGeSegment2d() : RyGeSegment2d({}, {1.0, 0.0}) {}
    RyGeSegment2d(const RyGePoint2d& start, const RyGePoint2d& end)
        : RyGeImpLinearEnt3d({start.x, start.y, 0.0}, {end.x - start.x, end.y - start.y, 0.0}, true, true)
    {
        setTypeCode(-EntityKind::segment2d);
    }

    RyGePoint2d startPoint() const { return pointAt(getInterval().lower); }
    RyGePoint2d endPoint() const { return pointAt(getInterval().upper); }
    void set(const RyGePoint2d& start, const RyGePoint2d& end)
    {
        setSegment({start.x, start.y, 0.0}, {end.x, end.y, 0.0});
    }

private:
    RyGePoint2d pointAt(double param) const
    {
        const RyGePoint3d p = evalPoint(param);
        return {p.x, p.y};
    }
};
