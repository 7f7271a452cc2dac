/*
 * Adds one history line with task and time. The calls share one status, so a failed clock call
 * also keeps the line out.
 */
#include <cstdio>
#include <string>

#include "cquvels.h"

int c_timestamp(fitsfile* file) {
    if (!file) return NULL_INPUT_PTR;
    char task[41], now[30] = "";
    int isLocal = 0, status = 0;
    c_gtaskn(task);
    fits_get_system_time(now, &isLocal, &status);
    const std::string text = std::string(task) + " at " + now + (isLocal ? "" : "UTC");
    fits_write_history(file, text.c_str(), &status);
    if (status) fits_report_error(stderr, status);
    return status;
}
