#pragma once

#include <cstddef>
#include <vector>

#include "norvane/Export.h"
#include "norvane/geometry/kernel/Vectors.h"

/// Neighbour queries over a set of points. Answers are positions in that set, nearest first. With
/// `includeSelf` false the queried point itself is left out.
class NORVANE_API KNNBase {
public:
    virtual ~KNNBase() = default;

    /// Sets how many neighbours the queries answer, at most all other points. False for 0.
    virtual bool SetK(std::size_t k) = 0;
    /// The K nearest points of any point `q`. With `includeSelf` false the nearest one is taken for `q` and
    /// left out.
    virtual bool ProduceKNN(RyGePoint3d q, std::vector<std::size_t>& out, bool includeSelf) = 0;
    /// The K nearest points of point `i`.
    virtual bool ProduceKNN(std::size_t i, std::vector<std::size_t>& out, bool includeSelf) = 0;
    /// All points within `radius` of point `i`.
    virtual bool ProduceFRKNN(std::size_t i, double radius, std::vector<std::size_t>& out,
                              bool includeSelf) = 0;
    /// Appends the `k` nearest points of `q` without the nearest one. `k` is lowered to the number of points
    /// less one.
    virtual bool QueryNeighbours(const RyGePoint3d& q, std::vector<std::size_t>& out, std::size_t& k) = 0;

protected:
    std::size_t n = 0;
    int K = 0;
};
