/*
 * Turns the estimated rates and the counted events into two tables of the same form. Events are
 * counted one by one through Nevtgr, and calcBranch is meant for the finished counts. One overload
 * of tabulate handles the estimate, the other the counts, and both end with addSums, which reads
 * the values of all pixels and so has to come last. The mask acts on the sums and the exposures,
 * while the rates of single pixels are kept for all of them.
 */
#include "ratios.h"

#include <numeric>

#include "libqorlog_1.0/report.h"

using qorlog::fail;
using qorlog::logDebug;
using qorlog::logOut;
using qorqmv::pixelCount;

namespace branchlib {
namespace {

// The grade is used as an array index, so a value outside the range has to stop the run before it
// gets there.
int checkedGrade(int itype) {
    if (itype < 0 || itype >= gradeCount)
        fail("event grade not recognized: ITYPE = " + std::to_string(itype));
    return itype;
}

// Multiplying by the mask drops the pixels with 0: rates 2, 3 and 4 with mask 1, 0, 1 give 6. The
// start value has to be 0.0, as an integer 0 would make the sum an int and cut off fractions.
double sumOf(const PixelValues& values, const PixelNumbers& mask) {
    return std::inner_product(values.begin(), values.end(), mask.begin(), 0.0);
}

void addSums(const PixelNumbers& mask, BranchTable& table) {
    for (Rates* rates : {&table.good, &table.crosstalk}) {
        rates->sum = sumOf(rates->all, mask);
        for (int grade = 0; grade < gradeCount; ++grade)
            rates->sumByGrade[grade] = sumOf(rates->byGrade[grade], mask);
    }
    table.totalSum = sumOf(table.total, mask);
    // The mean is over the pixels in the mask, not over all of them. An empty mask gives 0 / 0 and
    // so NaN.
    table.totalMean = table.totalSum / std::accumulate(mask.begin(), mask.end(), 0);
    // The ratio is the grade's share of the good events, without cross-talk: 30 of 40 counts/s
    // give 0.75.
    for (int grade = 0; grade < gradeCount; ++grade)
        table.ratios[grade] = table.good.sumByGrade[grade] / table.good.sum;
}

BranchTable tabulate(const BranchEstimate& estimate, double exposure, const PixelNumbers& mask) {
    BranchTable table;
    for (int pixel = 0; pixel < pixelCount; ++pixel) {
        // These names are bound by position and so depend on the order of the fields in the
        // estimate.
        const auto& [ownRate, crosstalkRate, shares] = estimate[pixel];
        table.good.all[pixel] = ownRate;
        table.crosstalk.all[pixel] = crosstalkRate;
        table.total[pixel] = ownRate + crosstalkRate;
        for (int grade = 0; grade < gradeCount; ++grade) {
            const double rate = shares[grade] * ownRate;
            table.good.byGrade[grade][pixel] = rate;
            table.crosstalk.byGrade[grade][pixel] = shares[grade] * crosstalkRate;
            // Dividing by ownRate gives back the grade's share, but NaN where ownRate is 0, so the
            // exposure of a pixel without a rate of its own is marked as unknown.
            table.exposures[grade][pixel] = mask[pixel] * exposure * (rate / ownRate);
        }
    }
    addSums(mask, table);
    return table;
}

BranchTable tabulate(const Nevtgr& counts, bool isReal, double exposure, const PixelNumbers& mask) {
    BranchTable table;
    for (int pixel = 0; pixel < pixelCount; ++pixel) {
        table.good.all[pixel] = counts.m_good[pixel] / exposure;
        table.crosstalk.all[pixel] = counts.m_crosstalk[pixel] / exposure;
        // Taken from the count of all rows, which needn't equal the good and cross-talk events
        // together.
        table.total[pixel] = counts.m_all[pixel] / exposure;
        // In real files the photons include those that were lost, so the exposures of the grades
        // can add up to less than the full exposure. The type double keeps the division below from
        // being one of integers.
        const double photons = isReal ? counts.m_total[pixel] : counts.m_good[pixel];
        for (int grade = 0; grade < gradeCount; ++grade) {
            const long long good = counts.m_goodByGrade[grade][pixel];
            table.good.byGrade[grade][pixel] = good / exposure;
            table.crosstalk.byGrade[grade][pixel] =
                counts.m_crosstalkByGrade[grade][pixel] / exposure;
            // With 50 good events of this grade among 200 photons in 1000 s, the grade gets 250 s.
            table.exposures[grade][pixel] = good / photons * (exposure * mask[pixel]);
        }
    }
    addSums(mask, table);
    return table;
}

void logPixels(const Nevtgr& counts, double exposure, const PixelNumbers& mask,
               const BranchTable& calculated) {
    const auto line = [](const char* label, auto value) {
        logDebug() << label << value << std::endl;
    };
    for (int pixel = 0; pixel < pixelCount; ++pixel) {
        logDebug() << std::string(47, '*') << std::endl;
        line("pixel = ", pixel);
        line("exposure time = ", exposure);
        line("mask_frac = ", mask[pixel]);
        line("expose hp = ", calculated.exposures[highPrimary][pixel]);
        line("expose mp = ", calculated.exposures[midPrimary][pixel]);
        line("expose ms = ", calculated.exposures[midSecondary][pixel]);
        line("expose lp = ", calculated.exposures[lowPrimary][pixel]);
        line("expose ls = ", calculated.exposures[lowSecondary][pixel]);
        line("rejected = ", counts.m_rejected[pixel]);
        line("lost = ", counts.m_lost[pixel]);
        line("crosstalk = ", counts.m_crosstalk[pixel]);
        line("baseline = ", counts.m_baseline[pixel]);
        line("quick double = ", counts.m_quickDouble[pixel]);
        line("high primary = ", counts.m_goodByGrade[highPrimary][pixel]);
        line("mid primary = ", counts.m_goodByGrade[midPrimary][pixel]);
        line("mid secondary = ", counts.m_goodByGrade[midSecondary][pixel]);
        line("low primary = ", counts.m_goodByGrade[lowPrimary][pixel]);
        line("low secondary = ", counts.m_goodByGrade[lowSecondary][pixel]);
        line("total events = ", counts.m_total[pixel]);
        line("total bad events = ", counts.m_bad[pixel]);
    }
}

}  // namespace

// Both counts go up together, so that the grades add up to m_good. The ratios rely on this to add
// up to 1.
void Nevtgr::addGood(int pixel, int itype) {
    ++m_good[pixel];
    ++m_goodByGrade[checkedGrade(itype)][pixel];
}

void Nevtgr::addCrosstalk(int pixel, int itype) {
    ++m_crosstalk[pixel];
    ++m_crosstalkByGrade[checkedGrade(itype)][pixel];
}

outputVars calcBranch(const Par& par, double exposure, const BranchEstimate& estimate,
                      const PixelNumbers& mask, const Nevtgr& counts) {
    logOut() << "Calculate branching ratios per pixel for event list" << std::endl;
    // The order is that of the fields in outputVars, the estimate first. Both tables get the same
    // exposure and mask, which makes them comparable.
    const outputVars results{tabulate(estimate, exposure, mask),
                             tabulate(counts, par.isReal(), exposure, mask)};
    // The log has some twenty lines for each pixel, so it is written just for debugging.
    if (qorlog::get_debug()) logPixels(counts, exposure, mask, results.calculated);
    return results;
}

}  // namespace branchlib
