#pragma once

#include <array>
#include <string>

#include "qorfits.h"

namespace qmvsamcnt {

/// What a kind of file is called, and its columns where the parameters leave them open.
struct FileKind {
    const char *name, *extension;
    /// The columns for the parameters col1 to col5; null for those without use. A "#" stands for
    /// START and STOP.
    std::array<const char*, 5> inputs;
    const char* output;  ///< a "#" stands for the two columns' endings
};

inline constexpr FileKind pixelEvents{
    "PIXEL",
    "EVENTS",
    {"TRIG_LP", "TIME_VERNIER", "WFRB_WRITE_LP", "WFRB_SAMPLE_CNT", nullptr},
    "SAMPLECNT#"};
/// Events of the anti-coincidence detector, and others that have no pulse analysis either.
inline constexpr FileKind anticoEvents{
    "ANTICO",
    "EVENTS",
    {"TRIG_LP", nullptr, "WFRB_WRITE_LP", "WFRB_SAMPLE_CNT", "FLG_EVENT_LOST"},
    "SAMPLECNT"};
inline constexpr FileKind housekeeping{
    "HK", "HK_ALLUSR", {"LATCH_SAMPLE_CNT", "LATCH_BASE_CNT"}, "SAMPLECNT"};
inline constexpr FileKind lostIntervals{
    "GTILOST",
    "GTILOST",
    {"EL_#_LP", nullptr, "WFRB_WRITE_LP", "WFRB_SAMPLE_CNT", nullptr},
    "SAMPLECNT#"};

/// The kind of file that the current table belongs to.
const FileKind& recognize(qorfits::FilePtr table);

/// The text with its first "#" replaced. parameter is for the message when it has none.
std::string replaceHash(const std::string& text, const std::string& replacement,
                        const std::string& parameter);

}  // namespace qmvsamcnt
