#pragma once

namespace zwutils {

/// The release that most tools belong to, as their frames want it.
inline constexpr const char* releaseTag = "$Name: tolvane6_19_20160511_final $";

}  // namespace zwutils
