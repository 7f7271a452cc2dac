/*
 * Closes and copies response data while keeping track of who owns the open file. After
 * copyRMFData() both structures point to one file, and sharesFile marks the copy, which must
 * neither write to it on closing nor close it.
 */
#include <exception>

#include "libqorlog_1.0/report.h"
#include "vosket.h"

using qorlog::fail;

namespace vosket {
namespace {

/// A shared file is left to its owner.
void closeFile(RMFData& rmf) {
    if (rmf.sharesFile) rmf.file = nullptr;
    rmf.sharesFile = false;
    qorfits::close(rmf.file);
}

void writeCounts(const RMFData& rmf) {
    // MATRIX has to come last: NUMGRP and NUMELT below go into the extension where this loop
    // stops.
    for (const char* extension : {"EBOUNDS", "MATRIX"}) {
        qorfits::move(rmf.file, extension);
        qorfits::writeKeyValLLong(rmf.file, "DETCHANS", rmf.numChannels,
                                  "Total number of detector PHA channels");
    }
    qorfits::writeKeyValLLong(rmf.file, "NUMGRP", rmf.totalGroups, "Total number of groups");
    qorfits::writeKeyValLLong(rmf.file, "NUMELT", rmf.totalElements,
                              "Total number of non-zero matrix elements");
}

}  // namespace

RMFData::~RMFData() {
    // An exception that left a destructor would end the program. The counts aren't written here,
    // so a file being written needs closeRMFFile().
    try {
        closeFile(*this);
    } catch (const std::exception&) {
        // Only a run that has failed already leaves its file open.
    }
}

void closeRMFFile(RMFData* rmf) {
    if (!rmf) fail("closeRMFFile called with unallocated RMFData structure");
    rmf->row.router.reset();
    if (rmf->file && rmf->writeMode && !rmf->sharesFile) writeCounts(*rmf);
    closeFile(*rmf);
    // Assigning new vectors gives the memory back, which clear() wouldn't.
    for (auto* values : {&rmf->energyLow, &rmf->energyHigh, &rmf->energyMid, &rmf->channelLow,
                         &rmf->channelHigh, &rmf->channelMid, &rmf->row.matrix})
        *values = std::vector<double>();
}

void copyRMFData(RMFData* destination, RMFData* source) {
    // Copying onto itself would otherwise close the file and mark it as shared.
    if (destination == source) return;
    closeFile(*destination);
    *destination = *source;
    // Set after the assignment, which overwrites it with the source's flag.
    destination->sharesFile = true;
}

void copyRMFMatrixRowVars(RMFMatrixRowVars* destination, RMFMatrixRowVars* source) {
    *destination = *source;
}

}  // namespace vosket
