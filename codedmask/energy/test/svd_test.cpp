/*
 * Checks svd by multiplying its factors back together, by comparing the singular values with known
 * ones, and by its status for input it can't handle. decompose owns the arrays that svd fills and
 * returns them with the status, so each test only supplies a matrix in row order. The last test
 * covers parray and the global zovtaq_chatpar, which it leaves at -1.
 */
#include <algorithm>
#include <cfloat>
#include <cmath>
#include <functional>
#include <gmock/gmock.h>
#include <vector>

#include "jorvask.h"
#include "zwio.h"

using testing::DoubleNear;
using testing::ElementsAre;
using testing::Pointwise;

namespace {

// For an m x n matrix u is m x n, q has n values and v is n x n, all stored by rows; column k of u
// and of v belongs to q[k].
struct Result {
    int status;
    std::vector<double> u, q, v;
};

// With the default flags the tests use u and v; with 0 they look at q alone.
Result decompose(const std::vector<double>& a, int m, int n, int flags = 3) {
    Result result{0, std::vector<double>(m * n), std::vector<double>(n),
                  std::vector<double>(n * n)};
    std::vector<double> work(n);
    result.status = svd(a.data(), m, n, result.u.data(), result.q.data(), result.v.data(),
                        DBL_EPSILON, flags, work.data());
    return result;
}

}  // namespace

TEST(SingularValues, GiveTheMatrixBack) {
    const struct {
        const char* name;
        int m, n;
        // The values are in descending order. In the last case the third column gives sqrt(9 + 16)
        // = 5 and the first row sqrt(1 + 4) = 2.236.
        std::vector<double> a, values;
    } cases[] = {
        {"4 x 3",
         4,
         3,
         {2, -1, 0.5, 4, 3, -2, 1, 1, 1, 0, 7, 5},
         {8.87993342744943, 5.270037500653629, 2.1502295379262932}},
        {"of rank 2", 3, 3, {1, 2, 3, 4, 5, 6, 7, 8, 9}, {16.84810335261421, 1.068369514554709, 0}},
        {"diagonal", 3, 3, {-3, 0, 0, 0, 0, 0, 0, 0, 2}, {3, 2, 0}},
        {"with a zero in the middle", 3, 3, {1, 2, 0, 0, 0, 3, 0, 0, 4}, {5, 2.23606797749979, 0}},
    };
    // At 1e-20 all elements are far below DBL_EPSILON, so a tolerance that ignored the matrix's
    // size would take them for zeros.
    for (const auto& [name, m, n, a, values] : cases)
        for (const double scale : {1., 1e-20}) {
            SCOPED_TRACE(name);
            std::vector<double> scaled = a;
            for (double& element : scaled) element *= scale;
            Result result = decompose(scaled, m, n);
            ASSERT_EQ(result.status, 0);
            for (int i = 0; i < m; ++i)
                for (int j = 0; j < n; ++j) {
                    // v isn't transposed: element (i, j) is the sum of u(i, k) q(k) v(j, k).
                    double sum = 0;
                    for (int k = 0; k < n; ++k)
                        sum += result.u[i * n + k] * result.q[k] * result.v[j * n + k];
                    // Without the division, any tiny sum would pass at the scale of 1e-20.
                    EXPECT_NEAR(sum / scale, a[i * n + j], 1e-13);
                }
            // Sorting breaks the link between q[k] and the columns k, so it must follow the
            // product above.
            std::ranges::sort(result.q, std::greater());
            for (double& value : result.q) value /= scale;
            EXPECT_THAT(result.q, Pointwise(DoubleNear(1e-13), values));
            std::vector<double> alone = decompose(scaled, m, n, 0).q;
            std::ranges::sort(alone, std::greater());
            for (double& value : alone) value /= scale;
            EXPECT_THAT(alone, Pointwise(DoubleNear(1e-13), values));
        }
}

TEST(SingularValues, HaveVectorsWithTheirSigns) {
    for (const double element : {5., -5.}) {
        const Result result = decompose({element}, 1, 1);
        EXPECT_EQ(result.q[0], 5);
        EXPECT_EQ(result.u[0], -1);
        // The sign of the element ends up in v: for -5 the product is -1 * 5 * 1, for 5 it is -1 *
        // 5 * -1.
        EXPECT_EQ(result.v[0], -element / 5);
    }
}

TEST(SingularValues, AreRefusedOrGivenUp) {
    // A matrix with fewer rows than columns gives -1, one with a NaN gives 1.
    EXPECT_EQ(decompose({1, 2}, 1, 2).status, -1);
    EXPECT_EQ(decompose({1, 2, std::nan(""), 4}, 2, 2).status, 1);
}

TEST(SingularValues, ShowTheirStepsAtChatterSix) {
    zovtaq_chatpar = 6;
    testing::internal::CaptureStdout();
    const double values[] = {1, 2, 3, 4, 5, 6};
    parray("label", values, 3, 2);
    // Of the six values only the first four are expected in print.
    EXPECT_EQ(testing::internal::GetCapturedStdout(), " label\n1.00 2.00 \n3.00 4.00 \n");
    zovtaq_chatpar = -1;
    testing::internal::CaptureStderr();
    decompose({1, 2, 3, 4}, 2, 2);
    EXPECT_EQ(testing::internal::GetCapturedStderr(), "");
}
