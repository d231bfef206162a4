/*
 * Decides whether linear equations and inequalities have a non-negative solution by exchanging
 * rows and columns of one tableau in place. `IsFeasible` first has the equations pivoted out of
 * the rows, then `TableauSimplex` repairs negative right-hand sides. The order matters, because
 * the second step passes over rows that still carry an equation. Both pivot through
 * `TableauExchange`, which swaps the labels along with the numbers.
 */
#include "norvane/geometry/numeric/SimplexTableau.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace Norvane::Ko::detail {
namespace {

bool IsEligible(int label)
{
    return label == SimplexTableau::slack || label == SimplexTableau::variable;
}

/// The first eligible item with the smallest value below 1, or -1.
template <class Labels, class ValueAt>
int SmallestEligible(const Labels& labels, ValueAt valueAt, double& smallest)
{
    int found = -1;
    // The callers act on values of -tol or less, so 1 is a high enough start. The strict
    // comparison keeps the lowest index among equals and passes over NaN.
    smallest = 1.0;
    for (int i = 0; i < labels.size(); ++i) {
        if (IsEligible(labels[i]) && valueAt(i) < smallest) {
            smallest = valueAt(i);
            found = i;
        }
    }
    return found;
}

}  // namespace

SimplexTableau::SimplexTableau(int equations, int inequalities, int variables)
    : entries(equations + inequalities, variables), rhs(equations + inequalities)
{
    rowLabels.assign(rhs.size(), slack);
    std::fill_n(rowLabels.begin(), equations, equation);
    columnLabels.assign(variables, variable);
}

void TableauExchange(SimplexTableau& t, int row, int column)
{
    std::swap(t.rowLabels[row], t.columnLabels[column]);
    const int columns = t.entries.cols();
    double* pivotRow = &t.entries(row, 0);
    const double pivot = pivotRow[column];
    // The other rows come first, as they need the pivot row before it is divided.
    for (int i = 0; i < t.entries.rows(); ++i) {
        if (i == row) continue;
        double* other = &t.entries(i, 0);
        const double factor = -other[column] / pivot;
        for (int j = 0; j < columns; ++j)
            other[j] += factor * pivotRow[j];
        // This column now belongs to the variable that left the row, and the factor is its
        // coefficient.
        other[column] = factor;
        t.rhs[i] += factor * t.rhs[row];
    }
    for (int j = 0; j < columns; ++j)
        pivotRow[j] /= pivot;
    pivotRow[column] = 1.0 / pivot;
    t.rhs[row] /= pivot;
}

bool TableauEliminateFree(SimplexTableau& t, double tol)
{
    for (int i = 0; i < t.entries.rows(); ++i) {
        if (t.rowLabels[i] != SimplexTableau::equation) continue;
        int column = -1;
        double largest = 0.0;
        for (int j = 0; j < t.entries.cols(); ++j) {
            const double size = std::abs(t.entries(i, j));
            if (IsEligible(t.columnLabels[j]) && size > largest) {
                largest = size;
                column = j;
            }
        }
        // With x = 1 and 2x = 2, the first exchange leaves the second row without an eligible
        // column and with right-hand side 2 - 2 * 1 = 0: redundant. With 2x = 3 it leaves 1, a
        // contradiction.
        if (column >= 0 && largest >= tol) {
            TableauExchange(t, i, column);
        } else if (std::abs(t.rhs[i]) < tol) {
            t.rowLabels[i] = SimplexTableau::redundant;
        } else {
            return false;
        }
    }
    return true;
}

bool TableauSimplex(SimplexTableau& t, double tol)
{
    // Bounds the loop should the exchanges go in circles; running out counts as unsolvable.
    const int mostExchanges = 2 * t.entries.rows() * t.entries.cols();
    for (int exchanges = 0; exchanges < mostExchanges; ++exchanges) {
        double smallest;
        const int row = SmallestEligible(t.rowLabels, [&](int i) { return t.rhs[i]; }, smallest);
        if (row < 0 || smallest > -tol) {
            // NaN is never picked as the smallest value, so it has to be ruled out here.
            return std::none_of(t.rhs.begin(), t.rhs.end(), [](double value) { return std::isnan(value); });
        }
        const int column =
            SmallestEligible(t.columnLabels, [&](int j) { return t.entries(row, j); }, smallest);
        // Without a negative entry, non-negative terms would have to add up to a negative number.
        if (column < 0 || smallest > -tol) return false;
        TableauExchange(t, row, column);
    }
    return false;
}

bool IsFeasible(SimplexTableau& t, double tol)
{
    return TableauEliminateFree(t, tol) && TableauSimplex(t, tol);
}

}  // namespace Norvane::Ko::detail
