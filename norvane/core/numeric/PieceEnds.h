#pragma once

#include <cstddef>

namespace Norvane::Ko::detail {

/// An end of one of many pieces that are to be joined: piece k starts at end 2k and ends at end 2k + 1.
using PieceEnd = std::size_t;

constexpr std::size_t PieceOf(PieceEnd end)
{
    return end / 2;
}

/// The other end of the same piece.
constexpr PieceEnd OtherEnd(PieceEnd end)
{
    return end ^ 1;
}

}  // namespace Norvane::Ko::detail
