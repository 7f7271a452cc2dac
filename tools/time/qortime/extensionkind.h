/// What kind of data an extension holds, by its header.
#pragma once

#include <string>

namespace qortimelib {

struct ExtensionHeader {
    std::string extname, instrume, detnam, datamode;  ///< in upper case
};

struct ExtensionKind {
    std::string optype = "BAD";     ///< how its times are computed
    std::string sysname = "BAD";    ///< the system whose columns it has
    std::string delayname = "BAD";  ///< the system whose delays count; BAD for none
    bool isInstrumentGti = false;   ///< intervals given by two counts of a board's clock
    bool stampsParameters = true;   ///< whether the tool's parameters go into its history
    ExtensionHeader header = {};

    bool isKnown() const { return optype != "BAD" && sysname != "BAD"; }
    bool hasDelay() const { return delayname != "BAD"; }
    /// Whether it comes from the second of two like instruments.
    bool isSecondUnit() const { return optype.find('2') != std::string::npos; }
    bool isCcd() const { return optype == "ZRP" || optype == "ZRP_NOWIN"; }
    bool isCalorimeter() const { return optype == "QMV" || optype == "QMV_TRIG"; }
    bool isMetrology() const { return optype == "VONK1" || optype == "VONK2"; }
    /// A strip imager or Compton camera whose boards have a clock.
    bool isImager() const;
    /// Each value on a line of its own.
    void log() const;
};

/// The kind is known only if a rule applies.
ExtensionKind classify(const ExtensionHeader& header);

}  // namespace qortimelib
