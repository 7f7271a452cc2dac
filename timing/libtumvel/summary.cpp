/*
 * Prints a summary of a chosen file: its extensions, times, corrections and columns. qysummfile
 * writes the headings and calls the describing functions in the order of the page. Many calls
 * print only part of a line and leave its end to a later one, so their order makes the layout.
 * Nothing in the file's description is changed.
 */
#include <cstdio>
#include <string>

#include "tumvel.h"
#include "zwio.h"

namespace {

// The chat level of the whole summary, so that its parts appear or stay silent together.
constexpr int level = 2;

// Gives an empty text if the conversion fails; the label is still printed, and the caller's status
// isn't touched.
std::string dayText(double days) {
    char text[81] = "";
    int status = 0;
    qydaytostr(days, 3, text, &status);
    return status ? "" : text;
}

// 0 stands for a column that the file lacks, and nothing is printed for it.
void sayNumbered(int number, const char* what) {
    if (number) zovtaq_chat(level, "%d - %s; ", number, what);
}

// The sign of time_system picks the wording: above 0 the times are labelled TJD, below 0 the time
// system is called "Literal". The texts of the file go to std::string or %s and must not be null.
void describeData(const timing_file& file) {
    const bool isTjd = file.time_system > 0;
    const std::string extension = std::to_string(file.data_ext) + " - " + file.extname;
    char binTime[32] = "none";
    if (file.timedel > 0) std::snprintf(binTime, sizeof binTime, "%-12.4g", file.timedel);
    // Two entries share a line: the left one is padded to 18 characters and has no line break, the
    // right one ends the line. Adding or moving a single call would shift the pairs after it.
    zovtaq_chat(level, " Source ............ %-18s", file.object);
    zovtaq_chat(level, "%s%-18s\n", isTjd ? " TJD Start Time .... " : " Start Time (d) .... ",
                dayText(file.start).c_str());
    zovtaq_chat(level, " FITS Extension .... %-18s", extension.c_str());
    zovtaq_chat(level, "%s%-18s\n", isTjd ? " TJD Stop Time ..... " : " Stop Time (d) ..... ",
                dayText(file.stop).c_str());
    // Both ends count, so rows 5 to 14 are 14 - 5 + 1 = 10.
    zovtaq_chat(level, " No. of Rows ....... %-18s Bin Time (s) ...... %-18s\n",
                std::to_string(file.last_row - file.first_row + 1).c_str(), binTime);
    zovtaq_chat(level, " Right Ascension ... %-18s", file.ra);
    zovtaq_chat(level, " Internal time sys.. %-18s\n",
                file.time_system < 0 ? "Literal" : "Converted to TJD");
    zovtaq_chat(level, " Declination ....... %-18s", file.dec);
    zovtaq_chat(level, " Experiment ........ %-18s\n",
                (std::string(file.telescop) + " " + file.instrume).c_str());
    // The line is left out only if both texts are empty; with just one of them the other is shown
    // blank.
    if (!*file.detname && !*file.filter) return;
    zovtaq_chat(level, " Detector .......... %-18s", file.detname);
    zovtaq_chat(level, " Filter ............ %-18s\n", file.filter);
}

void describeCorrections(const timing_file& file) {
    const auto answer = [](int isApplied) { return isApplied ? "Yes" : "No"; };
    zovtaq_chat(
        level, " Corrections applied: Vignetting - %3s; Deadtime - %3s; Bkgd - %3s; Clock - %3s\n",
        answer(file.vignapp), answer(file.deadapp), answer(file.backapp), answer(file.clockapp));
    // The values follow the order of the line above: vignetting, dead time, background. The clock
    // correction has no value, so clockapp alone doesn't bring up this line.
    if (file.vignapp || file.deadapp || file.backapp)
        zovtaq_chat(level, "              values: %-14.9g    %-14.9g  %-14.9g\n", file.vignet,
                    file.deadc, file.backv);
}

void describeIntervals(const timing_file& file) {
    // The 16 characters beyond FLEN_VALUE leave room for the number and the dash; snprintf cuts
    // what is longer still.
    char extension[FLEN_VALUE + 16];
    std::snprintf(extension, sizeof extension, "%d - %-12s", file.gti_ext, file.gti_extname);
    zovtaq_chat(level, " FITS Extension ....  %-18s", extension);
    zovtaq_chat(level, " First GTI Start ...  %-18s\n", dayText(file.gti_start).c_str());
    zovtaq_chat(level, " No. of Rows .......  %-18s", std::to_string(file.gti_nrows).c_str());
    zovtaq_chat(level, " Last GTI Stop .....  %-18s\n", dayText(file.gti_stop).c_str());
    zovtaq_chat(level, " Selected columns: %d - GTI Start; %d - GTI Stop\n", file.gti_start_col,
                file.gti_stop_col);
    zovtaq_chat(level, "\n\n");
}

}  // namespace

// Does nothing after an earlier failure and otherwise returns the status unchanged. The parts on
// good time intervals, near the top and at the end, appear only if gti_ext isn't 0.
int qysummfile(const timing_file* file, int* status) {
    if (*status) return *status;
    zovtaq_chat(level, "\n Selected FITS extensions: %d - RATE TABLE; ", file->data_ext);
    if (file->gti_ext) zovtaq_chat(level, "%d - GTIS; ", file->gti_ext);
    zovtaq_chat(level, "\n\n");
    describeData(*file);
    zovtaq_chat(level, "\n");
    describeCorrections(*file);
    zovtaq_chat(level, "\n Selected Columns: ");
    sayNumbered(file->time_col, "Time");
    sayNumbered(file->rate_col, "Y-axis");
    sayNumbered(file->error_col, "Y-error");
    sayNumbered(file->dead_col, "Dead Time");
    sayNumbered(file->timedel_col, "Delta Time");
    sayNumbered(file->fracexp_col, "Fractional exposure");
    sayNumbered(file->channel_col, "E-Channel");
    zovtaq_chat(level, "\n\n%s\n\n",
                file->data_kind == timing_events ? " File contains arrival-time data."
                                                 : " File contains binned data.");
    if (file->gti_ext) describeIntervals(*file);
    return *status;
}
