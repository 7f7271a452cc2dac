#pragma once

namespace kelvaro {

inline constexpr double earthRadius = 6378.137;  ///< at the equator, km

}  // namespace kelvaro
