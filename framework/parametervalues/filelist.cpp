/*
 * Splits a parameter's value into file names: one that starts with "@" goes whole to
 * qorfits::expandFileList, any other is split at commas.
 */
#include "filelist.h"

#include "libqorlog_1.0/report.h"
#include "libzwutils_2.7/itemlist.h"
#include "qorfits.h"

using qorlog::fail;

std::vector<std::string> parametervalues::filesOf(const std::string& parameter,
                                                  const std::string& value) {
    std::vector<std::string> files;
    if (value.starts_with("@")) {
        qorfits::expandFileList(value, files);
        return files;
    }
    // itemsOf reports a bad value through status, so it is checked before the list is returned.
    int status = 0;
    files = zwutils::itemsOf(value, ',', status);
    if (status)
        fail("invalid value for " + parameter +
             " parameter; expect single file, or list of values separated by commas, or a file "
             "list");
    return files;
}
