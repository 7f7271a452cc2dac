/*
 * Small algebra routines: determinants, the inverse of a 3x3 matrix, polynomials and the parabola
 * through three points. Those that can fail report it through ok and then leave their other
 * results untouched.
 */
#include "qormath.h"

namespace qormath {

double determinant2x2(double a, double b, double c, double d) { return a * d - b * c; }

double determinant3x3(double a11, double a12, double a13, double a21, double a22, double a23,
                      double a31, double a32, double a33) {
    return a11 * determinant2x2(a22, a23, a32, a33) - a12 * determinant2x2(a21, a23, a31, a33) +
           a13 * determinant2x2(a21, a22, a31, a32);
}

void inverse3x3(double a11, double a12, double a13, double a21, double a22, double a23, double a31,
                double a32, double a33, double& i11, double& i12, double& i13, double& i21,
                double& i22, double& i23, double& i31, double& i32, double& i33, bool& ok) {
    const double determinant = determinant3x3(a11, a12, a13, a21, a22, a23, a31, a32, a33);
    ok = determinant != 0;
    if (!ok) return;
    // Each element is a cofactor of the transposed matrix over the determinant; the minors with
    // swapped columns supply the minus signs. Inputs are passed by value, so the results may
    // overwrite the variables they came from.
    i11 = determinant2x2(a22, a23, a32, a33) / determinant;
    i12 = determinant2x2(a13, a12, a33, a32) / determinant;
    i13 = determinant2x2(a12, a13, a22, a23) / determinant;
    i21 = determinant2x2(a23, a21, a33, a31) / determinant;
    i22 = determinant2x2(a11, a13, a31, a33) / determinant;
    i23 = determinant2x2(a13, a11, a23, a21) / determinant;
    i31 = determinant2x2(a21, a22, a31, a32) / determinant;
    i32 = determinant2x2(a12, a11, a32, a31) / determinant;
    i33 = determinant2x2(a11, a12, a21, a22) / determinant;
}

void evaluatepoly(double x, double& result, int degree, double* coeffs) {
    result = 0;
    // Horner's scheme, from the highest power down, with the constant in coeffs[0]. For
    // coefficients 1, 2, 3 and x = 2 it goes 3, 8, 17. It reads degree + 1 coefficients.
    for (int k = degree; k >= 0; --k) result = coeffs[k] + result * x;
}

void getQuadraticCoefficients(double x1, double y1, double x2, double y2, double x3, double y3,
                              double& a, double& b, double& c, bool& ok) {
    ok = x1 != x2 && x1 != x3 && x2 != x3;
    if (!ok) return;
    // Divided differences: powers of abscissae far from 0, such as dates, would leave no digits for
    // what their points differ by.
    const double slope = (y2 - y1) / (x2 - x1);
    // For (1, 1), (2, 4), (3, 9) the slopes are 3 and 5, so a = 2 / 2 = 1, b = 3 - 3 = 0 and c = 1
    // - 1 = 0.
    a = ((y3 - y2) / (x3 - x2) - slope) / (x3 - x1);
    b = slope - a * (x1 + x2);
    c = y1 - x1 * (slope - a * x2);
}

}  // namespace qormath
