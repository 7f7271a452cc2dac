/// Why the reconstruction of an occurrence ended, and which ways it took: the bits of RECO_STATUS.
#pragma once

#include <array>

namespace wkzevtidlib {

enum RecoStatus {
    RECO_PSEUDO = 1,
    RECO_CALMODE,
    RECO_READALL,
    RECO_NOTSURE,
    // Without an event: nothing was attempted
    RECO_BAD_PROC_STATUS,
    RECO_SKIP_RECO,
    RECO_NO_SIGNALS,
    RECO_FASTBGO_HITPAT,
    RECO_TOO_MANY_SIGNALS,
    RECO_ALL_SIGNALS_LOW,
    // Without an event: the reconstruction failed
    RECO_CLUSTER_TOO_MANY_SIGNALS,
    RECO_CLUSTER_WRONG_SHAPE,
    RECO_SI_SI_GROUP_TOO_LARGE,
    RECO_TOO_MANY_HITS,
    RECO_ALL_BAD_F_M_EQ_2,
    RECO_ALL_BAD_F_M_GT_2,
    RECO_ALL_BAD_G,
    RECO_ALL_LOW_PROB_M_EQ_2,
    RECO_ALL_LOW_PROB_M_GT_2,
    RECO_SINGULARITY_IN_ESCAPE_CALC,
    // With an event
    RECO_ONE_SIGNAL,
    RECO_ONE_GOOD_SIGNAL,
    RECO_ONE_HIT_REMAINING_1_0,
    RECO_ONE_HIT_REMAINING_1A_1A,
    RECO_ONE_HIT_REMAINING_1A_1B,
    RECO_ONE_HIT_REMAINING_1A_2,
    RECO_ONE_HIT_REMAINING_1A_3,
    RECO_ONE_SEQUENCE_REMAINING_F,
    RECO_ONE_SEQUENCE_REMAINING_G,
    RECO_ONE_SEQUENCE_REMAINING_PROBSEQ,
    RECO_ONE_SEQUENCE_REMAINING_TIE_BREAK,
    // On the way
    RECO_GOTO_ESCAPE_CALC_VIA_F_FAILURE = 33,
    RECO_GOTO_ESCAPE_CALC_VIA_G_FAILURE,
    RECO_GOTO_ESCAPE_CALC_VIA_PROBSEQ_FAILURE,
    RECO_PERFORM_ESCAPE_CALC,
};
constexpr int recoStatusBits = 40;

const char* recoStatusName(int bit);

/// How often each bit was set in the run.
using RecoCounts = std::array<long long, recoStatusBits>;

/// Writes these counts and what they add up to into the log.
void prReco(const RecoCounts& counts);

}  // namespace wkzevtidlib
