#pragma once

#include <cstddef>
#include <memory>
#include <vector>

#include "norvane/Export.h"
#include "norvane/api/Records.h"
#include "norvane/core/neighbours/KNNBase.h"
#include "norvane/core/neighbours/Neighbour.h"
#include "norvane/geometry/kernel/Vectors.h"

namespace Norvane::Ko::detail {
class PointTree;
}

/// Exact neighbour queries over a copy of points. Answers come by distance, equally distant ones by index. K
/// is 10 at first. Without any point, or with one that is not finite, every query answers false.
///
/// One query at a time: they share their working memory.
class NORVANE_API KNNProducer final : public KNNBase {
public:
    explicit KNNProducer(const std::vector<RyGePoint3d>* points);
    explicit KNNProducer(const std::vector<Norvane::Ko::Point3d>* points);
    /// Points of a plane lie at z = 0.
    explicit KNNProducer(const std::vector<RyGePoint2d>* points);
    ~KNNProducer() override;

    bool SetK(std::size_t k) override;
    bool ProduceKNN(RyGePoint3d q, std::vector<std::size_t>& out, bool includeSelf) override;
    bool ProduceKNN(std::size_t i, std::vector<std::size_t>& out, bool includeSelf) override;
    bool ProduceFRKNN(std::size_t i, double radius, std::vector<std::size_t>& out, bool includeSelf) override;
    bool QueryNeighbours(const RyGePoint3d& q, std::vector<std::size_t>& out, std::size_t& k) override;

    /// The `k` points nearest to `q` with their squared distances; all points when there are fewer.
    void findNearest(const RyGePoint3d& q, std::size_t k,
                     std::vector<Norvane::Ko::detail::Neighbour>& out) const;

    /// The positions of all points within `radius` of point `i` without itself, in no particular order: what
    /// a fit needs, in half the time.
    void findPointsWithin(std::size_t i, double radius, std::vector<RyGePoint3d>& out);

    /// The indices of all points, near ones close together. Queries about one point after the other run
    /// several times faster in this order than in any other.
    std::vector<std::size_t> spatialOrder() const;

    /// For what else a tree can be asked.
    const Norvane::Ko::detail::PointTree& tree() const { return *tree_; }

private:
    explicit KNNProducer(std::unique_ptr<const Norvane::Ko::detail::PointTree> tree);

    std::unique_ptr<const Norvane::Ko::detail::PointTree> tree_;
    std::vector<Norvane::Ko::detail::Neighbour> found_;
};
