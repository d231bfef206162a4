#pragma once

#include "norvane/geometry/numeric/DoubleMatrix.h"

namespace Norvane::Ko::detail {

/// Linear equations and inequalities over non-negative variables: entries x variables = right-hand side in
/// the first rows, entries x variables <= right-hand side in the others. Solving it exchanges rows with
/// columns; the labels tell which variable each one carries.
struct SimplexTableau {
    enum Label : int {
        equation = 0,   // must leave the rows and never comes back
        slack = 1,      // what an inequality leaves over, not negative
        redundant = 2,  // the row of an equation that follows from the others
        variable = 3,   // not negative
    };

    /// All entries and the right-hand side are zero.
    SimplexTableau(int equations, int inequalities, int variables);

    DoubleMatrix entries;
    InlineArray<double, 9> rhs;
    InlineArray<int, 9> rowLabels;
    InlineArray<int, 9> columnLabels;
};

/// Solves for variable `column` in row `row`.
void TableauExchange(SimplexTableau& t, int row, int column);

/// Takes the equations out of the rows. False when they contradict each other by `tol` or more.
bool TableauEliminateFree(SimplexTableau& t, double tol);

/// Makes every variable of the rows non-negative, within `tol`. False when that can't be done.
bool TableauSimplex(SimplexTableau& t, double tol);

/// Whether the system has a solution within `tol`. A system without variables counts as unsolvable.
bool IsFeasible(SimplexTableau& t, double tol);

}  // namespace Norvane::Ko::detail
