/// What the mission's tools share: calibration files by name or look-up, header copying, checks of
/// their inputs. Failures are std::runtime_error.
///
/// Readers of the mission's calibration files have headers of their own beside this one.
#pragma once

#include <array>
#include <string>

#include "qorfits.h"

#pragma GCC visibility push(default)
namespace qormission {

std::string getTELESCOPString();
bool isValidTELESCOP(const std::string& telescope);

/// Throws when the current table has no rows.
void checkEmptyTable(qorfits::FilePtr file, const std::string& fileName);

namespace quirn {
/// The calibration file to open: value itself, or for "QUIRN" the newest good file that the
/// calibration database holds for the other arguments, with the number of its extension, as in
/// "gain.fits[2]". fileType is for messages. "-" stands for any value; date is that of the
/// observation, "now" or "-" for today.
std::string resolve(const std::string& value, const std::string& fileType,
                    const std::string& instrument, const std::string& detector,
                    const std::string& codeName, const std::string& date,
                    const std::string& expression, const std::string& telescope);
}  // namespace quirn

namespace keyword {
/// The kind of HDU that receives the keywords. All take the same ones.
enum Filetype { primary = 0, extension = 1, events = 2, gti = 4 };
/// Copies what describes the observation from one current HDU to another: no structure, no columns,
/// no commentary, checksums, DATE, CREATOR or EXTNAME. A keyword that is already there takes the
/// copied value.
void copyAllKeywords(qorfits::FilePtr from, qorfits::FilePtr to, int kind);
}  // namespace keyword

}  // namespace qormission

namespace procstatus {
enum {
    outOfOrder = 21,  ///< the row lies later in its file than in time; it is good all the same
    bitCount = 32
};
/// True when a row may be processed: all of its 32 PROC_STATUS bits, one byte each, are 0, but for
/// the one that means out of order.
bool processRow(const char* bits);
}  // namespace procstatus

namespace qormission {
/// The column PROC_STATUS of a row.
struct ProcStatus {
    std::array<char, procstatus::bitCount> bits{};

    void connect(qorfits::Router& row, int mode) { row.connectBits(mode, "PROC_STATUS", bits); }
    bool isGood() const { return procstatus::processRow(bits.data()); }
};
}  // namespace qormission
#pragma GCC visibility pop
