/*
 * Ties a metrology row's members to the columns of the current table, so that one record serves
 * both reading and writing.
 */
#include "vonkio.h"

#include <memory>

qorfits::Router* qormission::vonkio::UnitDataRow::connectColumns(qorfits::FilePtr& file, int mode) {
    auto row = std::make_unique<qorfits::Router>(file);
    row->connectScalar(mode, "TIME", TIME);
    row->connectScalar(mode, "X_RAW", X_RAW, qorfits::ifNull(noPosition));
    row->connectScalar(mode, "Y_RAW", Y_RAW, qorfits::ifNull(noPosition));
    row->connectScalar(mode, "X", X);
    row->connectScalar(mode, "Y", Y);
    row->connectScalar(mode, "QUALITY", QUALITY);
    row->connectBits(mode, "PROC_STATUS", PROC_STATUS);
    // Given up only after the last column is bound: if a binding throws, the router is still
    // deleted here.
    return row.release();
}
