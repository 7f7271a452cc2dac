#pragma once

#include <string>

/// Whether printf can take the format with four real numbers: it holds that many conversions, all
/// of them floating-point ones, with their widths and precisions in digits.
bool takesFourNumbers(const std::string& format);
