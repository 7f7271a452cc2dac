/*
 * Checks the lookups of a mirror's area and of its PSF, and a polynomial smoother, against tables
 * filled from simple formulas. A fixture writes such a table to a FITS file in its scratch folder,
 * has the library load it into a global block, and then asks for values at, between and beyond the
 * table's points. The blocks outlive a test, so the fixtures clear theirs first. A load has to
 * come before the lookups; where it fails, they are expected to give 0.
 */
#include "mirror.h"

#include <gmock/gmock.h>

#include <cmath>
#include <functional>
#include <string>
#include <vector>

#include "testing/captured.h"
#include "testing/fitstable.h"
#include "testing/scratchfolder.h"

using testing::HasSubstr;

namespace {

std::vector<double> grid(int count, double start, double step) {
    std::vector<double> values(count);
    for (int i = 0; i < count; ++i) values[i] = start + i * step;
    return values;
}

std::string cells(const std::vector<double>& values, char type = 'D') {
    return std::to_string(values.size()) + type;
}

class MirrorFile : public testing::Test {
protected:
    // The init routines take the length of the path as a last argument by value, since Fortran
    // texts carry no end mark.
    int length() const { return static_cast<int>(path.size()); }

    // Has to stay above path, which is built from it: members are initialised in the order of
    // their declaration.
    const ScratchFolder folder;
    const std::string path = folder / "mirror.fits";
    int status = 0;
};

using Area = std::function<double(double energy, double theta, double phi)>;

class MirrorArea : public MirrorFile {
protected:
    MirrorArea() { vmq_vmqrsp_ = {}; }

    // Energy runs fastest in the table, then theta, then phi. There is one theta fewer than asked
    // for: 31 gives 0 to 29. The energy column is written in eV, so 1.5 is stored as 1500.
    void load(const Area& area, int energies = 121, int thetas = 31) {
        const std::vector<double> e = grid(energies, 0, 0.1), t = grid(thetas - 1, 0, 1),
                                  p = grid(4, 0, 15), inEV = grid(energies, 0, 100);
        std::vector<double> table;
        for (const double phi : p)
            for (const double theta : t)
                for (const double energy : e) table.push_back(area(energy, theta, phi));
        writeFits(path, {FitsTable(), FitsTable("RSP", {{"E", cells(e), "eV"},
                                                        {"E2", "1D"},
                                                        {"T", cells(t), "arcmin"},
                                                        {"P", cells(p), "deg"},
                                                        {"A", cells(table), "cm^2"}})
                                          .row({inEV, 0, t, p, table})});
        vmqea95b_init_(path.c_str(), &status, length());
    }
    static double at(double energy, double theta, double phi) {
        return vmqea95b_(&energy, &theta, &phi);
    }
};

}  // namespace

TEST_F(MirrorArea, FollowsItsTable) {
    load([](double energy, double theta, double phi) { return 100 - energy - theta + phi / 15; });
    ASSERT_EQ(status, 0);
    EXPECT_EQ(vmq_e_order_.e_order[149], 16);  // the energy 1.5, just below 1.5001
    // The areas are 100 - energy - theta + phi / 15, also outside the table: theta 29.5 gives 100
    // - 1 - 29.5 = 69.5. The angles 105, -75 and -795 differ from 15 by multiples of 90 and share
    // its area. The tolerance leaves room for interpolated logarithms, which miss a straight line
    // by about 0.001 here.
    const struct {
        double energy, theta, phi, area;
    } cases[] = {{1.53, 2.5, 0, 95.97}, {0.005, 0, 15, 100.995}, {11.97, 5, 30, 85.03},
                 {2.25, 3, 45, 97.75},  {1, 1, 105, 99},         {1, 1, -75, 99},
                 {1, 1, -795, 99},      {1, -0.5, 0, 99.5},      {1, 29.5, 0, 69.5}};
    for (const auto& [energy, theta, phi, area] : cases)
        EXPECT_NEAR(at(energy, theta, phi), area, 0.01) << energy << ' ' << theta << ' ' << phi;
}

TEST_F(MirrorArea, FallsOffSteeplyFarOutside) {
    load([](double, double theta, double) { return theta < 27 ? std::exp(-theta) : 0; });
    // Halfway between 24 and 25 only the mean of the logarithms gives exp(-24.5); the mean of the
    // areas would be 13% too large.
    EXPECT_NEAR(at(1, 24.5, 0) / std::exp(-24.5), 1, 1e-6);
    // Where one of the areas is 0, there are no logarithms.
    EXPECT_NEAR(at(1, 26.25, 0) / (0.75 * std::exp(-26)), 1, 1e-6);
    // The neighbours 28 and 29 are both 0. Far beyond the table, at 40, the area must at least not
    // turn negative.
    EXPECT_EQ(at(1, 28.5, 0), 0);
    EXPECT_GE(at(1, 40, 0), 0);
}

TEST_F(MirrorArea, NeedsATableThatFits) {
    const Area one = [](double, double, double) { return 1; };
    const auto echoed = [&](int energies, int thetas) {
        return outputOf([&] { load(one, energies, thetas); });
    };
    // 501 and 7 lie just outside the permitted 8 to 500. The status is not reset between the
    // loads, so the second starts with 1.
    EXPECT_THAT(echoed(501, 3), HasSubstr("Column 1 has 501 values, not 8 to 500"));
    EXPECT_EQ(status, 1);
    EXPECT_THAT(echoed(7, 3), HasSubstr("read error occured in vmqea95b"));
    EXPECT_EQ(at(1, 1, 1), 0);
    // The extension has the right name but is an image without columns.
    writeFits(path, {FitsTable(), FitsTable::image("RSP", {{1}})});
    vmqea95b_init_(path.c_str(), &status, length());
    EXPECT_EQ(status, 1);
    EXPECT_EQ(at(1, 1, 1), 0);
}

TEST(MirrorSmoothing, FitsPolynomials) {
    const double x[] = {1, 2, 4, 7, 9}, y[] = {2, 5, 17, 50, 82}, x0 = 5;  // 1 + x^2
    const int n = 5;
    // Modes 0, 1 and 2 fit a constant, a line and a parabola. The constant is the mean, 156 / 5 =
    // 31.2; the line has the slope 450.4 / 45.2 and gives 31.2 + 0.4 * 9.9646 = 35.1858 at 5; the
    // parabola is exact.
    const double expected[] = {31.2, 35.1858, 26};
    for (const int mode : {0, 1, 2}) {
        double found = 0;
        vmq_smooth_(x, y, &n, &x0, &found, &mode);
        EXPECT_NEAR(found, expected[mode], 1e-3) << mode;
    }
}

namespace {

class MirrorPsf : public MirrorFile {
protected:
    MirrorPsf() { vmq_psf_data_ = {}; }

    // Radius runs fastest, then theta, phi and energy. The energies 1.5 and 3.5 are the middles of
    // the bins from low to high, and k + 0.5 is the middle of a radius bin.
    void load(const Area& psf, int radii = 101) {
        const std::vector<double> r = grid(radii, 0, 1), t = grid(3, 0, 10), p = {0, 30, 45},
                                  low = {1, 3}, high = {2, 4};
        std::vector<double> table;
        for (const double energy : {1.5, 3.5})
            for (const double phi : p)
                for (const double theta : t)
                    for (int k = 0; k < radii; ++k)
                        table.push_back(4 * psf(energy, theta, phi) * std::exp(-(k + 0.5) * 0.05));
        writeFits(path, {FitsTable(), FitsTable("PSF", {{"R", cells(r)},
                                                        {"R2", "1D"},
                                                        {"T", cells(t)},
                                                        {"P", cells(p)},
                                                        {"E1", "2E"},
                                                        {"E2", "2E"},
                                                        {"PSF", cells(table)}})
                                          .key("PIXSIZE", 4.0)
                                          .row({r, 0, t, p, low, high, table})});
        vmqpsf95b_init_(path.c_str(), &status, length());
    }
    static double at(double energy, double theta, double phi, double dx) {
        // The division lets the tests name the thetas of the table. With dy at 0, dx is the
        // radius.
        const double dy = 0, angle = theta / 1.0181088;
        return vmqpsf95b_(&energy, &angle, &phi, &dx, &dy);
    }
};

}  // namespace

TEST_F(MirrorPsf, FollowsItsTable) {
    load([](double energy, double theta, double phi) {
        return std::exp(energy + theta - phi / 10);
    });
    ASSERT_EQ(status, 0);
    // The logarithm is energy + theta - phi / 10 - radius. Phi is mirrored at 45: 80, -80 and 100
    // count as 10, and 50 as 40, so 2 + 5 - 4 - 1 = 2. Within the middle of the first bin the
    // value stays constant: 0.01 gives 1.5 - 0.025.
    const struct {
        double energy, theta, phi, radius, logarithm;
    } cases[] = {{1.5, 0, 0, 1, 0.5},      {2.5, 5, 15, 2, 4}, {3, 12, 100, 0.3, 13.7},
                 {2, 5, -80, 1, 5},        {2, 5, 80, 1, 5},   {2, 5, 50, 1, 2},
                 {1.5, 0, 0, 0.01, 1.475}, {5, 30, 0, 1, 34}};
    for (const auto& [energy, theta, phi, radius, logarithm] : cases)
        EXPECT_NEAR(std::log(at(energy, theta, phi, radius)), logarithm, 1e-6)
            << phi << ' ' << radius;
    EXPECT_LT(at(1.5, 0, 0, 200), 1e-6 * at(1.5, 0, 0, 5));
}

// Unlike the area, the PSF does not turn to linear weights beside a zero. At theta 0 the zero at
// 10 has no weight and must not spoil the result.
TEST_F(MirrorPsf, IsNothingWhereAZeroHasAShare) {
    load([](double, double theta, double) { return theta == 10 ? 0 : 1; });
    EXPECT_EQ(at(2, 5, 0, 1), 0);
    EXPECT_EQ(at(2, 10, 0, 1), 0);
    EXPECT_NEAR(at(2, 0, 0, 1), std::exp(-1), 1e-9);
}

TEST_F(MirrorPsf, NeedsATableThatFits) {
    load([](double, double, double) { return 1; }, 601);
    EXPECT_EQ(status, -99);
    writeFits(path, {FitsTable(), FitsTable::image("PSF", {{1}})});
    vmqpsf95b_init_(path.c_str(), &status, length());
    EXPECT_EQ(status, -99);
    EXPECT_EQ(at(2, 5, 0, 1), 0);
}
