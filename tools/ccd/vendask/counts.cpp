#include "counts.h"

#include "libqorlog_1.0/report.h"

using qorlog::logInfo;

void vendasklib::Counts::log() const {
    static constexpr const char* labels[noVideoTemperature] = {
        "  Number of events read:                   ",
        "  Number successfully processed:           ",
        "  Number filled with NULLs:                ",
        "    bad PROC_STATUS:                       ",
        "    TIME=NULL:                             ",
        "    PHAS[0] < event threshold:             ",
        "    CCD_ID out of range:                   ",
        "    SEGMENT out of range:                  ",
        "    READNODE out of range:                 ",
        "    RAWX out of range:                     ",
        "    ACTY out of range:                     ",
        "    ADCAVE = NULL:                         ",
        "    input startcol = NULL:                 ",
        "    PHAS[0-8] < par.negativeph:            ",
        "    NULL set by even/odd correction:       ",
        "    NULL set by charge trail correction:   ",
        "    NULL set by CTI correction:            ",
        "    NULL set by grade/PHA calculation:     ",
        "    NULL set by gain (PHA->PI) correction: ",
    };
    logInfo(2) << "Number of events with special status:      " << std::endl;
    for (int counter = 0; counter < noVideoTemperature; ++counter)
        logInfo(2) << labels[counter] << counts_[counter] << std::endl;
    // Their pulse heights are a little off.
    if (const long long count = counts_[noVideoTemperature])
        logInfo(2) << "  no video temperature: " << count << std::endl;
}
