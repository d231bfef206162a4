#include "norvane/core/grids/FilledCells.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>

namespace Norvane::Ko::detail {
namespace {

TEST(FilledCells, LieRowByRowWithTheirPointsInOrder)
{
    for (const double mostRows : {20.0, 1e12}) {
        for (const bool isShuffled : {false, true}) {
            SCOPED_TRACE(testing::Message() << mostRows << (isShuffled ? ", shuffled" : ""));
            std::mt19937 random(1);
            std::vector<FilledCells::Place> places;
            for (std::uint32_t i = 0; i < 1000; ++i) {
                const double row = (random() % 5) * mostRows / 5.0 - 10.0;
                places.push_back({row, static_cast<double>(random() % 30), i});
            }
            std::vector<FilledCells::Place> expected = places, found;
            std::ranges::sort(expected);
            if (isShuffled) std::ranges::shuffle(places, random);
            const FilledCells cells(places);
            for (const FilledCells::Cell& cell : cells.cells()) {
                for (const std::uint32_t i : cell.points)
                    found.push_back({cell.row, cell.column, i});
            }
            EXPECT_EQ(found, expected);
            EXPECT_EQ(cells.cells().size(), 150U);
        }
    }
    EXPECT_TRUE(FilledCells({}).cells().empty());
}

}  // namespace
}  // namespace Norvane::Ko::detail
