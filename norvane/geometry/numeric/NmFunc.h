#pragma once

#include <functional>
#include <utility>
#include <vector>

/// A function of one variable with an interval of its own, and the searches for its roots and minima. They
/// answer false when they find nothing.
///
/// A function that captures no more than two pointers needs no heap storage.
class NmFunc {
public:
    using Function = std::function<double(double)>;

    NmFunc(Function function, double lowerEnd = 0.0, double upperEnd = 0.0)
        : lower(lowerEnd), upper(upperEnd), f(std::move(function))
    {
    }
    virtual ~NmFunc() = default;

    double lower;
    double upper;
    Function f;

    /// `x` becomes a root between `a` and `b`, where the function has opposite signs: a place where its value
    /// is within `tol`, or which is as close to the change of sign as numbers allow.
    virtual bool findRootBetween(double& x, double a, double b, double tol) const;
    /// The same on the function's own interval.
    bool findRoot(double& x, double tol) const { return findRootBetween(x, lower, upper, tol); }

    /// `b` becomes a minimum between `a` and `c`, or the lower end when there is none, and `fMin` its value.
    /// A `b` between the ends tells where to start. Differences of values within `tol` don't count.
    virtual bool minimize(double a, double& b, double c, double& fMin, double tol) const;
    /// The same from a `b` whose value is below those of both ends.
    bool minimizeParabolic(double a, double& b, double c, double& fMin, double tol) const;
};

/// A function of one variable with its derivative.
class NmFuncC1 : public NmFunc {
public:
    NmFuncC1(Function function, Function derivative, double lowerEnd = 0.0, double upperEnd = 0.0)
        : NmFunc(std::move(function), lowerEnd, upperEnd), df(std::move(derivative))
    {
    }

    Function df;

    bool findRootBetween(double& x, double a, double b, double tol) const override;
    /// The minimum is never higher than the start.
    bool minimize(double a, double& b, double c, double& fMin, double tol) const override;
    /// Minimises over the function's own interval, starting at `x`.
    bool minimizeInInterval(double& x, double& fMin, double tol) const;

    /// Newton's iteration from `x`, kept between `a` and `b`.
    bool newtonInInterval(double& x, double a, double b, double tol) const;

    /// All roots on the function's own interval in ascending order. A piece may hold several, as far as the
    /// values and the tangents at its ends let one expect them. Values within `scale` times the machine
    /// precision count as zero, so a place where the function only touches it can appear a few times.
    std::vector<double> findAllRoots(int pieces, double scale) const;

    /// Appends the roots in one piece. `doneA` and `doneB` tell, and keep, whether the ends are in the list
    /// already, so that a root that two pieces share appears once.
    void collectRoots(double a, double b, std::vector<double>& roots, bool& doneA, bool& doneB,
                      double tol) const;

private:
    bool confirmRoot(double& x, double candidate, double a, double b, double tol) const;
};
