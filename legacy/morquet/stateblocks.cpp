/*
 * Defines the blocks of state that the library shares with its callers, and stops the build when a
 * changed member alters one of the checked sizes.
 */
#include "stateblocks.h"

CalibrationBlock cal_;
OperationModeBlock operation_mode_;
TransformBlock transform_;
TelescopeBlock telescope_;
StartStopBlock start_stop_;
CcdSettingsBlock wqj_ob_params_;
CcdGeometryBlock wqj_ccd_;
MisalignmentBlock misalignment_;
AspectBlock aspect_;
AspectTimeBlock aspect_time_;
GainHistoryBlock gain_history_;
GainHistoryTimeBlock gain_history_time_;

// Callers count words.
static_assert(sizeof(CalibrationBlock) == 4 * (24 + 4 * 65536 + 15));
static_assert(sizeof(OperationModeBlock) == 4 * 25);
static_assert(sizeof(TransformBlock) == 4 * 40);
// Two matrices of 9 doubles and 4 floats make 160 bytes, without padding.
static_assert(sizeof(MisalignmentBlock) == 8 * 18 + 4 * 4);
static_assert(sizeof(AspectBlock) == 4 * 36);
static_assert(sizeof(GainHistoryBlock) == 4 * (1 + 5 * 5000 + 5000 * 32 + 4 + 2 + 6));
