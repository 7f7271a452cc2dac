/*
 * Gives the bits of RECO_STATUS their names and reports how often they were set in a run. prReco()
 * first logs a line for each bit, then totals over groups of bits. The groups are ranges of
 * neighbouring values of the enum, so its order, the table of names and the ranges have to be
 * changed together.
 */
#include "recostatus.h"

#include <initializer_list>

#include "field.h"
#include "libqorlog_1.0/report.h"

using qorlog::logInfo;

namespace wkzevtidlib {
namespace {

// The index is the bit number, so the names must stay in step with RecoStatus. Bits 0, 32 and 37
// to 39 have no enumerator and hold their places here, which keeps
// RECO_GOTO_ESCAPE_CALC_VIA_F_FAILURE at 33.
constexpr const char* names[recoStatusBits] = {"RECO_BIT_UNASSIGNED_1",
                                               "RECO_PSEUDO",
                                               "RECO_CALMODE",
                                               "RECO_READALL",
                                               "RECO_NOTSURE",
                                               "RECO_BAD_PROC_STATUS",
                                               "RECO_SKIP_RECO",
                                               "RECO_NO_SIGNALS",
                                               "RECO_FASTBGO_HITPAT",
                                               "RECO_TOO_MANY_SIGNALS",
                                               "RECO_ALL_SIGNALS_LOW",
                                               "RECO_CLUSTER_TOO_MANY_SIGNALS",
                                               "RECO_CLUSTER_WRONG_SHAPE",
                                               "RECO_SI_SI_GROUP_TOO_LARGE",
                                               "RECO_TOO_MANY_HITS",
                                               "RECO_ALL_BAD_F_M_EQ_2",
                                               "RECO_ALL_BAD_F_M_GT_2",
                                               "RECO_ALL_BAD_G",
                                               "RECO_ALL_LOW_PROB_M_EQ_2",
                                               "RECO_ALL_LOW_PROB_M_GT_2",
                                               "RECO_SINGULARITY_IN_ESCAPE_CALC",
                                               "RECO_ONE_SIGNAL",
                                               "RECO_ONE_GOOD_SIGNAL",
                                               "RECO_ONE_HIT_REMAINING_1_0",
                                               "RECO_ONE_HIT_REMAINING_1A_1A",
                                               "RECO_ONE_HIT_REMAINING_1A_1B",
                                               "RECO_ONE_HIT_REMAINING_1A_2",
                                               "RECO_ONE_HIT_REMAINING_1A_3",
                                               "RECO_ONE_SEQUENCE_REMAINING_F",
                                               "RECO_ONE_SEQUENCE_REMAINING_G",
                                               "RECO_ONE_SEQUENCE_REMAINING_PROBSEQ",
                                               "RECO_ONE_SEQUENCE_REMAINING_TIE_BREAK",
                                               "RECO_BIT_UNASSIGNED_2",
                                               "RECO_GOTO_ESCAPE_CALC_VIA_F_FAILURE",
                                               "RECO_GOTO_ESCAPE_CALC_VIA_G_FAILURE",
                                               "RECO_GOTO_ESCAPE_CALC_VIA_PROBSEQ_FAILURE",
                                               "RECO_PERFORM_ESCAPE_CALC",
                                               "RECO_BIT_UNASSIGNED_3",
                                               "RECO_BIT_UNASSIGNED_4",
                                               "RECO_BIT_UNASSIGNED_5"};

// Both ends belong to the range; a single bit has the same first and last.
struct BitRange {
    int first, last;
};
// The list doesn't own its ranges. They live as long as the array in prReco() that is initialized
// with them, so a Total must not be copied out to outlive it.
struct Total {
    const char* label;
    std::initializer_list<BitRange> bits;
};

// With 5 counts in bit 21 and 2 in bit 22, the range from 21 to 22 gives 7. A bit that is in two
// ranges of one total would be counted twice.
long long sum(const RecoCounts& counts, const Total& total) {
    long long result = 0;
    for (const auto& [first, last] : total.bits)
        for (int bit = first; bit <= last; ++bit) result += counts[bit];
    return result;
}

}  // namespace

// The bit isn't checked and must be from 0 to recoStatusBits - 1. The name is a literal, so the
// pointer stays valid.
const char* recoStatusName(int bit) { return names[bit]; }

void prReco(const RecoCounts& counts) {
    // The first four ranges cover bits 5 to 31 without gap or overlap: 5 to 10, 11 to 20, 21 to 22
    // and 23 to 31. A new way to end belongs inside one of them, or the totals miss it. Bit 20 is
    // in failed and also stands alone as singular, because it ends an escape calculation too.
    const BitRange unattempted{RECO_BAD_PROC_STATUS, RECO_ALL_SIGNALS_LOW},
        failed{RECO_CLUSTER_TOO_MANY_SIGNALS, RECO_SINGULARITY_IN_ESCAPE_CALC},
        trivial{RECO_ONE_SIGNAL, RECO_ONE_GOOD_SIGNAL},
        succeeded{RECO_ONE_HIT_REMAINING_1_0, RECO_ONE_SEQUENCE_REMAINING_TIE_BREAK},
        escapeRoutes{RECO_GOTO_ESCAPE_CALC_VIA_F_FAILURE,
                     RECO_GOTO_ESCAPE_CALC_VIA_PROBSEQ_FAILURE},
        singular{RECO_SINGULARITY_IN_ESCAPE_CALC, RECO_SINGULARITY_IN_ESCAPE_CALC},
        escaped{RECO_PERFORM_ESCAPE_CALC, RECO_PERFORM_ESCAPE_CALC};
    // Totals count bits, not occurrences, and agree with the number of occurrences if each one
    // sets exactly one bit of 5 to 31. With 10 unattempted, 3 failed, 4 trivial and 20 succeeded,
    // 37 are processed, 27 attempted and 23 of those have multiple signals. The two escape totals
    // differ when a route bit was set without bit 20 or 36 following.
    const Total totals[] = {
        {"Occurrences processed:        ", {unattempted, failed, trivial, succeeded}},
        {"   No reconstruction attempted:   ", {unattempted}},
        {"   Reconstruction attempted:      ", {failed, trivial, succeeded}},
        {"      Trivial reconstruction (1 signal):        ", {trivial}},
        {"      Multiple-signal reconstruction attempted: ", {failed, succeeded}},
        {"                                        Succeeded: ", {succeeded}},
        {"                                           Failed: ", {failed}},
        {"Escape energy calculations attempted:                      ", {escapeRoutes}},
        {"Escape energy calculations completed or found impossible:  ", {singular, escaped}},
    };
    logInfo(2) << "Histogram of RECO_STATUS bits: " << std::endl;
    for (int bit = 0; bit < recoStatusBits; ++bit) {
        std::string name = names[bit];
        // Pads the name so that the counts line up. The longest name has 41 characters; one above
        // 44 would be cut.
        name.resize(44, ' ');
        logInfo(2) << "     Bit " << Field{bit, 2} << ":  " << name << Field{counts[bit], 10}
                   << std::endl;
    }
    logInfo(2) << "SUMMARY OF RECO_STATUS COUNTS" << std::endl;
    for (const Total& total : totals) logInfo(2) << total.label << sum(counts, total) << std::endl;
}

}  // namespace wkzevtidlib
