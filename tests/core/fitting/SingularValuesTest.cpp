#include "norvane/core/fitting/SingularValues.h"

#include <gtest/gtest.h>

#include <array>
#include <cmath>
#include <limits>
#include <random>
#include <vector>

namespace Norvane::Ko::detail {
namespace {

using Rows = std::vector<std::array<double, 4>>;

struct Decomposition {
    Rows U;
    double s[4] = {};
    double V[16] = {};
    bool done = false;
};

Decomposition Decompose(const Rows& A)
{
    Decomposition result;
    result.U.resize(A.size());
    std::vector<const double*> in;
    std::vector<double*> out;
    for (const auto& row : A)
        in.push_back(row.data());
    for (auto& row : result.U)
        out.push_back(row.data());
    result.done =
        SingularValueDecompose(in.data(), static_cast<int>(A.size()), out.data(), result.s, result.V);
    return result;
}

Rows RandomRows(int m)
{
    std::mt19937 engine(3);
    std::uniform_real_distribution<double> value(-5.0, 5.0);
    Rows rows(m);
    for (auto& row : rows) {
        for (double& x : row)
            x = value(engine);
    }
    return rows;
}

TEST(SingularValues, ProductGivesTheMatrixBack)
{
    Rows zeroColumn = RandomRows(30), equalColumns = RandomRows(30);
    for (auto& row : zeroColumn)
        row[2] = 0.0;
    for (auto& row : equalColumns)
        row[3] = row[0];
    const Rows identity = {{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}};
    const Rows cases[] = {RandomRows(1),   RandomRows(2), RandomRows(3), RandomRows(4), RandomRows(5),
                          RandomRows(500), identity,      zeroColumn,    equalColumns,  Rows(6)};
    for (std::size_t c = 0; c < std::size(cases); ++c) {
        SCOPED_TRACE(c);
        const Rows& A = cases[c];
        const Decomposition d = Decompose(A);
        ASSERT_TRUE(d.done);
        for (int j = 0; j < 4; ++j) {
            EXPECT_GE(d.s[j], j < 3 ? d.s[j + 1] : 0.0);
            for (int k = 0; k < 4; ++k) {
                double vv = 0.0, uu = 0.0;
                for (int i = 0; i < 4; ++i)
                    vv += d.V[4 * i + j] * d.V[4 * i + k];
                for (const auto& u : d.U)
                    uu += u[j] * u[k];
                EXPECT_NEAR(vv, j == k ? 1.0 : 0.0, 1e-13);
                if (A.size() >= 4) {
                    EXPECT_NEAR(uu, j == k ? 1.0 : 0.0, 1e-13);
                }
            }
        }
        for (std::size_t i = 0; i < A.size(); ++i) {
            for (int j = 0; j < 4; ++j) {
                double x = 0.0;
                for (int k = 0; k < 4; ++k)
                    x += d.U[i][k] * d.s[k] * d.V[4 * j + k];
                EXPECT_NEAR(x, A[i][j], 1e-12);
            }
        }
    }
}

TEST(SingularValues, ZeroColumnIsTheLastRightVector)
{
    Rows A = RandomRows(30);
    for (auto& row : A)
        row[2] = 0.0;
    const Decomposition d = Decompose(A);
    EXPECT_NEAR(d.s[3], 0.0, 1e-14);
    EXPECT_NEAR(std::abs(d.V[4 * 2 + 3]), 1.0, 1e-14);
}

TEST(SingularValues, NonFiniteInputIsRefused)
{
    for (double bad : {std::numeric_limits<double>::quiet_NaN(), std::numeric_limits<double>::infinity()}) {
        for (int column = 0; column < 4; ++column) {
            Rows A = RandomRows(10);
            A[4][column] = bad;
            const Decomposition d = Decompose(A);
            EXPECT_FALSE(d.done);
            EXPECT_EQ(d.s[0], 0.0);
            EXPECT_EQ(d.U[4][column], 0.0);
        }
    }
}

}  // namespace
}  // namespace Norvane::Ko::detail
