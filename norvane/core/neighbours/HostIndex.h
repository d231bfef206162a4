#pragma once

#include <cstddef>
#include <memory>
#include <vector>

#include "norvane/core/neighbours/KNNBase.h"

namespace Norvane::Ko::detail {

/// An index that the host made. It may know other points than those it is used for: answers from `pointCount`
/// on are left out.
class HostIndex final : public KNNBase {
public:
    /// Takes a `KNNProducer` over and deletes it in the end; any other index stays the host's.
    HostIndex(KNNBase& index, std::size_t pointCount);
    ~HostIndex() override;

    bool SetK(std::size_t k) override;
    bool ProduceKNN(RyGePoint3d q, std::vector<std::size_t>& out, bool includeSelf) override;
    bool ProduceKNN(std::size_t i, std::vector<std::size_t>& out, bool includeSelf) override;
    bool ProduceFRKNN(std::size_t i, double radius, std::vector<std::size_t>& out, bool includeSelf) override;
    bool QueryNeighbours(const RyGePoint3d& q, std::vector<std::size_t>& out, std::size_t& k) override;

private:
    bool onlyKnownPoints(bool found, std::vector<std::size_t>& out) const;

    KNNBase& index_;
    std::unique_ptr<KNNBase> owned_;
};

}  // namespace Norvane::Ko::detail
