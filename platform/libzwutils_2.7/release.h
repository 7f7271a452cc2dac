#pragma once

namespace zwutils {

/// The release that most tools belong to, as their frames want it.
inline constexpr const char* releaseTag = "$Name: tolvane6_19_20160511_final $";
/// The release of the tools that came later.
inline constexpr const char* laterReleaseTag = "$Name: Qorvan_24Jun2016_V003 $";

}  // namespace zwutils
