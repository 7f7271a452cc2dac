#pragma once

#include <fitsio.h>

#include <string>
#include <variant>
#include <vector>

#include "model/param.h"
#include "model/telescope.h"
#include "qorfits.h"

/// Creates an output with an empty primary HDU. It gets its name when it is closed after a good
/// run.
void createOutput(const std::string& name, qorfits::FilePtr* file);

struct Keyword {
    std::string name;
    std::variant<long, double, std::string> value;
    std::string comment;
};
enum class Decimals { fixed, exponential };
/// Writes keywords into the current HDU, replacing those of the same names; real numbers with 6
/// decimals.
void writeKeywords(fitsfile* file, const std::vector<Keyword>& keywords, Decimals form,
                   int* status);

/// What every extension tells: whose data it holds, and from when on.
std::vector<Keyword> missionKeywords(const model::Param& param,
                                     const model::GenTelescope& telescope);

/// What ends every extension: version, date, the parameters if wanted, and checksums.
void writeStandardKeywords(fitsfile* file);
