/*
 * Reads the TIMECOLDEF table into a map from system name to the names of its time columns, and
 * looks systems up in it. Blank names are made empty on loading, which isAbsent relies on.
 */
#include "timecoldef.h"

#include "libqorfits_1.0/openfile.h"
#include "libqorfits_1.0/readtable.h"
#include "libqorlog_1.0/report.h"

using qorlog::fail;

namespace timecoldef {

void load(const std::string& filename, ColDefInfo& info) {
    const qorfits::OpenFile file(filename, "TIMECOLDEF");
    if (!qorfits::readOK(file)) fail("failed to open timecoldef FITS file: " + filename);

    std::string system;
    ColumnNames names;
    qorfits::Router row(file);
    // Ties a column to a variable that each row fills anew, so system and names must outlive the
    // loop.
    const auto connect = [&row](const char* column, auto& value,
                                const qorfits::NullMark& null = {}) {
        row.connectScalar(qorfits::readOnly, column, value, null);
    };
    connect("SYSTEM", system);
    connect("SciTI", names.SciTI);
    connect("SciS_Time", names.SciS_Time);
    connect("LTIME1EVT", names.LTIME1EVT);
    connect("BITS", names.BITS, qorfits::ifNull(0));
    connect("LTIME2EVT", names.LTIME2EVT);
    connect("HKEXTNAME", names.HKEXTNAME);
    connect("LTIME1HK", names.LTIME1HK);
    connect("LTIME2", names.LTIME2);
    connect("TI1HK", names.TI1HK);
    connect("LTFACTHK", names.LTFACTHK);
    connect("LTFACTBITS", names.LTFACTBITS, qorfits::ifNull(0));
    connect("LTRESEVT", names.LTRESEVT);
    connect("LTRESHK", names.LTRESHK);
    qorfits::forEachRow(file, [&] {
        // A blank cell is read as a single space, which isAbsent would take for a name.
        for (std::string* name :
             {&names.SciTI, &names.SciS_Time, &names.LTIME1EVT, &names.LTIME2EVT, &names.HKEXTNAME,
              &names.LTIME1HK, &names.LTIME2, &names.TI1HK})
            if (*name == " ") name->clear();
        // Stores a copy, as names is used again. A later row of the same system replaces the
        // earlier one.
        info[system] = names;
    });
}

void get(const ColDefInfo& info, const std::string& system, ColumnNames& names) {
    const auto found = info.find(system);
    if (found == info.end()) fail("Invalid system name: " + system);
    names = found->second;
}

bool isAbsent(const std::string& name) { return name.empty() || name == "NA"; }

}  // namespace timecoldef
