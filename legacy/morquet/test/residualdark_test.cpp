/*
 * Checks models of the residual dark distribution: their density, peak and means, sums over
 * pixels, and parameters read from FITS tables or text files. The tests share the way through one
 * parameter object: a set or read call fills it, the calculations use it, and adjustZeroOfRDDmodel
 * shifts its q0. Calculating before a model is set ends the program, as do files that cannot be
 * used, so those cases run as death tests in a child process and leave the parent's parameters
 * alone.
 */
#include "residualdark.h"

#include <gmock/gmock.h>

#include <cmath>
#include <string>

#include "testing/captured.h"
#include "testing/commalocale.h"
#include "testing/fitstable.h"
#include "testing/scratchfolder.h"

using testing::ExitedWithCode;

namespace {

constexpr double accuracy = 1e-6;

class ResidualDark : public testing::Test {
protected:
    ~ResidualDark() override { destroyRDDparam(param); }

    // Only allocated here. Each test has to set or read a model before it calculates anything; the
    // destructor gives the object back.
    RDDparam* const param = allocateRDDparam();
    const ScratchFolder folder;
    const std::string path = folder / "rdd.fits";
};

}  // namespace

TEST_F(ResidualDark, HasAnExponentialTail) {
    // A share of 0.4 has an exponential tail of mean 8, which moves the mean of the whole from 1
    // to 1 + 0.4 * 8 = 4.2. The interval from -60 to 200 holds practically the whole distribution,
    // so its mean agrees.
    setExpTailRDDparam(param, 0.4, 3, 8, 1, accuracy);
    // From scipy.stats.norm and exponnorm.
    const struct {
        double x, density;
    } cases[] = {{-10, 0.000101684047}, {0, 0.090026589},     {2.5, 0.0948604303},
                 {12, 0.0136521646},    {60, 3.36189799e-05}, {-1e4, 0}};
    for (const auto& [x, density] : cases)
        EXPECT_NEAR(calculateRDDmodel(param, x), density, 1e-9) << x;
    EXPECT_DOUBLE_EQ(trueMeanOfRDDmodel(param), 4.2);
    EXPECT_NEAR(intervalMeanOfRDDmodel(param, -60, 200), 4.2, 1e-4);
}

TEST_F(ResidualDark, FindsThePeakOfThePoissonModel) {
    // From scipy's quad and minimize_scalar.
    const struct {
        double frac, sigma, tail, q0, lambda, quantum, peak, density;  // the density at 5
    } cases[] = {{0.3, 3, 8, 1, 2.5, 4, 10.35796, 0.03778480},
                 {0.1, 2, 5, -3, 6, 1.5, 5.57235, 0.09118120},
                 {0.5, 4, 20, 0, 1, 6, 6.68627, 0.03915572},
                 {0.2, 3, 10, 5, 0.7, 2, 6.95866, 0.08713208},
                 {0.1, 3, 8, 0, 12, 5, 58.14270, 2.37050e-5}};
    for (const auto& [frac, sigma, tail, q0, lambda, quantum, peak, density] : cases) {
        setPoissonRDDparam(param, frac, sigma, tail, q0, lambda, quantum, 1e-7);
        EXPECT_NEAR(calculateRDDmodel(param, 5), density, 1e-6) << lambda;
        EXPECT_NEAR(peakOfRDDmodel(param), peak, 0.01) << lambda;
    }
}

TEST_F(ResidualDark, SoonGivesUpWhereThereIsNoDensity) {
    // As from a table's cell without a value.
    const double quantum = 0;
    setPoissonRDDparam(param, 0.3, 3, 8, 1, 2.5, quantum, accuracy);
    // The result is checked inside the capture, so that a single call yields both the value and
    // its warning.
    EXPECT_THAT(errorsOf([&] { EXPECT_TRUE(std::isnan(calculateRDDmodel(param, 5))); }),
                testing::HasSubstr("Warning: RDD integration only accurate to nan"));
}

TEST(Polynomial, TellsItsLastCorrection) {
    // The values are cubes, so a cubic through four points is exact: 2.4 cubed is 13.824. The
    // parabola through 1, 2 and 3 differs from it by (2.4 - 1) * (2.4 - 2) * (2.4 - 3) = -0.336,
    // which is the last correction.
    const double x[] = {0, 1, 2, 3, 4}, y[] = {0, 1, 8, 27, 64};
    double value = 0, error = 0;
    rdd_poly_interpolate(x, y, 4, &value, &error, 2.4);
    EXPECT_NEAR(value, 13.824, 1e-12);
    // From the parabola through the first three points.
    EXPECT_NEAR(error, 1.4 * 0.4 * -0.6, 1e-12);
}

TEST_F(ResidualDark, AddsPixels) {
    // Without a tail each pixel is a Gaussian with mean 1 and variance 9. Two of them add up to
    // mean 2 and variance 18, which gives the exponent -(x - 2)^2 / 36.
    setExpTailRDDparam(param, 0, 3, 8, 1, accuracy);
    // The sum of two Gaussians is one.
    for (const double x : {-3., 2., 7.}) {
        const double u = (x - 2) / 3;
        EXPECT_NEAR(multiPixelRDDmodel(param, 2, x),
                    std::exp(-u * u / 4) / 3 / std::sqrt(4 * std::acos(-1)), 1e-5);
    }
    // A single pixel must give exactly the plain model, without errors from a convolution.
    EXPECT_EQ(multiPixelRDDmodel(param, 1, 2), calculateRDDmodel(param, 2));
}

TEST_F(ResidualDark, MovesItsZero) {
    for (const int method : {0, 1, 2}) {
        // Set afresh for each method, since the adjustment changes q0 and the next one would
        // otherwise start from a shifted model.
        setExpTailRDDparam(param, 0.3, 3, 8, 2, accuracy);
        adjustZeroOfRDDmodel(param, method);
        const double zero = method == 0   ? peakOfRDDmodel(param)
                            : method == 1 ? trueMeanOfRDDmodel(param)
                                          : intervalMeanOfRDDmodel(param, -40, 40);
        EXPECT_NEAR(zero, 0, 1e-4) << method;
    }
    // An unknown method only prints its message; q0 must stay.
    const double before = param->q0;
    EXPECT_EQ(errorsOf([&] { adjustZeroOfRDDmodel(param, 3); }),
              "Unknown method for adjusting distribution zero\n");
    EXPECT_EQ(param->q0, before);
}

TEST_F(ResidualDark, NeedsAModel) {
    EXPECT_EXIT(calculateRDDmodel(param, 0), ExitedWithCode(1), "RDD model parameters not set");
    EXPECT_EXIT(peakOfRDDmodel(param), ExitedWithCode(1), "do not appear to be set");
}

TEST_F(ResidualDark, ReadsTablesInTime) {
    FitsTable table("RDD_T1", {{"TIME", "1D"},
                               {"WQJ1M4FR", "1D"},
                               {"WQJ1M4SG", "1D"},
                               {"WQJ1M4X1", "1D"},
                               {"WQJ1M4QP", "1D"}});
    // In whatever order, and with gaps.
    for (const double time : {400., 100., 200.}) table.row({time, 0.1, time / 10, time, 7});
    // Rows with a missing time or value must be skipped. Otherwise the one at 170 would be a
    // neighbour of 150 and spoil its sigma.
    table.row({null, 0.1, 99, 1, 7}).row({170, 0.1, null, 1, 7});
    writeFits(path, {FitsTable(), table});
    // Sigma is a tenth of the time, so it shows which time was used. 150 lies between rows and
    // gives 15; 50 and 500 lie outside and continue the line through the nearest two, 10 - 50 *
    // 0.1 = 5.
    const struct {
        double time, sigma;
    } cases[] = {{50, 5}, {100, 10}, {150, 15}, {200, 20}, {300, 30}, {500, 50}};
    for (const auto& [time, sigma] : cases) {
        readRDDparam(param, path.c_str(), 1, 0, 4, accuracy, time);
        EXPECT_DOUBLE_EQ(param->sigma, sigma) << time;
    }
    EXPECT_EQ(param->q0, 7);
    // The columns are named for sensor 1 only, so sensor 0 finds none.
    EXPECT_EXIT(readRDDparam(param, path.c_str(), 0, 0, 4, accuracy, 100),
                ExitedWithCode(COL_NOT_FOUND), "Error reading FITS ExpTail RDD cal file");
    promiseRows(path);
    EXPECT_EXIT(readRDDparam(param, path.c_str(), 1, 0, 4, accuracy, 100),
                ExitedWithCode(END_OF_FILE), "Error reading FITS ExpTail RDD cal file");
}

TEST_F(ResidualDark, ReadsPoissonTablesOfOtherCcds) {
    // The name of the extension holds sensor 0, CCD 2 and mode 1. A request for CCD 1 falls back
    // on the CCD in S0DEFCCD.
    FitsTable header, table("RDD_S0C2M1", {{"TIME", "1D"},
                                           {"F", "1D"},
                                           {"SIGMA", "1D"},
                                           {"Q", "1D"},
                                           {"Q0", "1D"},
                                           {"LAMBDA", "1D"},
                                           {"J", "1D"}});
    header.key("RDDMODEL", std::string("poisson")).key("S0DEFCCD", 2);
    for (const double time : {100., 200.}) table.row({time, 0.1, 3, 8, 1, 2.5, 4});
    writeFits(path, {header, table});
    EXPECT_EQ(outputOf([&] { readRDDparam(param, path.c_str(), 0, 1, 1, accuracy, 150); }),
              "Using default CCD 2 instead of CCD 1 for RDD model\n");
    EXPECT_EQ(param->quantum, 4);
    EXPECT_EQ(param->model, 2);
    // There is no extension for mode 4. An exit code keeps only the low byte of the status, so 301
    // arrives as 45.
    EXPECT_EXIT(readRDDparam(param, path.c_str(), 0, 1, 4, accuracy, 150),
                ExitedWithCode(301 % 256), "Can't fits RDD param extension for WQJ0, 4 CCD mode");
    writeFits(path, {FitsTable().key("RDDMODEL", std::string("OTHER"))});
    EXPECT_EXIT(readRDDparam(param, path.c_str(), 0, 1, 1, accuracy, 150), ExitedWithCode(1),
                "Error opening FITS RDD cal file");
}

TEST_F(ResidualDark, ReadsTexts) {
    // Stands for a caller whose locale writes decimal commas. The numbers in the file have points
    // and must be read all the same.
    const CommaLocale callersLocale;
    const std::string text = folder / "rdd.txt";
    // The time counts from the reference, 1100 - 1000 = 100. The matching line starts with sensor
    // 0 and mode 4; its pairs of slope and offset give sigma 0.01 * 100 + 2 = 3, tail 0.02 * 100 +
    // 5 = 7 and q0 0.1 * 100 - 1 = 9.
    writeText(text,
              "! made by hand\n1000 the reference\n1 4 9 9 9 9 9 9 9 9\n"
              "0 4 0 100 0.01 2 0.02 5 0.1 -1\nnot read\n");
    readRDDparam(param, text.c_str(), 0, 1, 4, accuracy, 1100);
    EXPECT_DOUBLE_EQ(param->frac, 1 - std::exp(-1));
    EXPECT_DOUBLE_EQ(param->sigma, 3);
    EXPECT_DOUBLE_EQ(param->tail, 7);
    EXPECT_DOUBLE_EQ(param->q0, 9);
    const auto read = [&](int sensor) {
        readRDDparam(param, text.c_str(), sensor, 1, 4, accuracy, 1100);
    };
    // Sensor 2 matches neither line, so reading goes on to the words after them, which are no
    // numbers. For sensor 0 it stops before.
    EXPECT_EXIT(read(2), ExitedWithCode(1), "Invalid .* ASCII RDD calibration file format");
    writeText(text, "1000\n");
    EXPECT_EXIT(read(0), ExitedWithCode(1), "Did not find parameters for WQJ0 4 CCD mode");
    EXPECT_EXIT(readRDDparam(param, "/none", 0, 1, 4, accuracy, 1), ExitedWithCode(1),
                "Can't open RDD calibration file /none");
}
