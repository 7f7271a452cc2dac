/*
 * Reads a tool's parameters into timing_params. qygetparams takes the general ones first and then
 * runs a chain of steps that share one status, so after a failure the later steps do nothing. The
 * output step comes last because it may build the file name from the first input file, which must
 * be in params by then. The functions before it are helpers for the other steps: they copy strings
 * into malloc memory, or read numbers for which "INDEF" stands for a default.
 */
#include <cstring>
#include <filesystem>
#include <string>

#include "libzwutils_2.7/outputs.h"
#include "qmb.h"
#include "raise.h"
#include "text/text.h"
#include "tumvel.h"
#include "zwio.h"

using namespace tumvel;

namespace {

constexpr const char* source = "par/qygetparams";

/// Reads parameters one after the other until one fails.
class ParameterReader {
public:
    // Keeps the caller's pointer, not a copy, so a failed range check between two reads also stops
    // the reads after it.
    explicit ParameterReader(int* status) : status_(status) {}

    void whole(const char* name, int& value) {
        read(name, [&] { return QMBGetInt(name, &value); });
    }
    void real(const char* name, double& value) {
        read(name, [&] { return QMBGetReal(name, &value); });
    }
    void flag(const char* name, int& value) {
        read(name, [&] { return QMBGetBool(name, &value); });
    }

private:
    // The query runs only while the status is zero. After a failure the remaining values stay as
    // the caller left them.
    template <typename Query>
    void read(const char* name, Query query) {
        if (*status_) return;
        if (const int failed = query())
            raise(status_, failed, source, "Error reading the '%s' parameter", name);
    }

    int* status_;
};

// Parameters that the task doesn't ask for aren't read, and their fields keep the values they came
// with.
void readGeneralParameters(const timing_task& task, timing_params& params, int* status) {
    ParameterReader read(status);
    if (task.read_gapfill) read.whole("gapfill", params.gapfill);
    // This check also runs for a task that doesn't read gapfill, so the value already in params
    // must not be negative.
    if (*status == 0 && params.gapfill < 0)
        raise(status, invalidValue, source, "gapfill=%d must be greater than 0 newbins",
              params.gapfill);
    read.flag("forcestart", params.forcestart);
    if (task.read_errorbars) read.whole("errorbars", params.errorbars);
    // Tied to read_errorbars, so that an unread value below 2, such as 0, is no failure.
    if (*status == 0 && task.read_errorbars && params.errorbars < 2)
        raise(status, invalidValue, source,
              "errorbars=%d to small, Minimum number of points for sigma from scatter is 2",
              params.errorbars);
    read.flag("exposure", params.exposure);
    read.whole("normalization", params.normalization);
    read.flag("simultaneous", params.simultaneous);
    read.real("spwinbefore", params.spwinbefore);
    // Written as a negated >= so that NaN fails as well; spwinbefore < 0 would let it through.
    if (*status == 0 && !(params.spwinbefore >= 0))
        raise(status, invalidValue, source, "spwinbefore=%g must be greater than 0 seconds",
              params.spwinbefore);
    read.real("spwinafter", params.spwinafter);
    if (*status == 0 && !(params.spwinafter >= 0))
        raise(status, invalidValue, source, "spwinafter=%g must be greater than 0 seconds",
              params.spwinafter);
    read.real("rescale", params.rescale);
    read.real("offset", params.offset);
    if (task.power_of_two) read.flag("fast", params.fast);
    if (task.read_flatexpo) read.flag("flatexpo", params.flatexpo);
}

using Step = int (*)(const timing_task*, timing_params*, int*);

// Runs a step unless something failed before. The message is raised in addition to whatever the
// step itself reported, and names the stage that failed.
void runStep(Step step, const timing_task* task, timing_params* params, const char* message,
             int* status) {
    if (*status) return;
    if (const int failed = step(task, params, status)) raise(status, failed, source, "%s", message);
}

// On failure value is left alone and the status of the query is returned.
int readText(const char* name, std::string& value) {
    char text[QMBMAXLINE];
    const int status = QMBGetString(name, text);
    if (status == 0) value = text;
    return status;
}

/// The first input's name without folders, up to its first ".".
std::string rootOfInput(const timing_params& params) {
    // Needs at least one series with one file. "data/abc.lc.gz" becomes "abc.lc.gz" here and "abc"
    // below; without a "." find gives npos and the whole name is kept.
    const std::string name = std::filesystem::path(params.series[0]->files[0]->name).filename();
    return name.substr(0, name.find('.'));
}

// Only the first seven characters count, so "default_x" passes too. A shorter value is compared
// whole and doesn't match.
bool beginsWithDefault(const std::string& value) {
    return text::isEqualNoCase(value.substr(0, 7), "default");
}

/// Reads a number that may be "INDEF" or empty.
template <typename T, typename Query>
int readOrDefault(const char* name, T& value, T otherwise, Query query) {
    // Read as text first, because "INDEF" would fail as a number. Only when the text is no special
    // case does the typed query run.
    char text[QMBMAXLINE] = "";
    const bool isRead = QMBGetAsString(name, text) == 0;
    if (isRead && text::isEqualNoCase(text, "INDEF")) {
        value = otherwise;
        return 0;
    }
    // An empty text has a meaning for doubles only; an empty int goes on to the typed query and
    // gets its status.
    if constexpr (std::is_same_v<T, double>) {
        if (isRead && !*text) {
            value = TIMING_UNDEFINED;
            return 0;
        }
    }
    // The parameter was already read as text above, so the second read runs in the mode without
    // queries. The old mode is put back before the status is returned, so a failed query doesn't
    // leave it changed.
    const int mode = QMBGetQueryMode();
    QMBOverrideQueryMode(QMBNoQuery);
    const int status = query(name, &value);
    QMBOverrideQueryMode(mode);
    return status;
}

}  // namespace

// The copy belongs to the caller, who releases it with free. Null gives null.
char* stralloc(const char* text) { return text ? strdup(text) : nullptr; }

// Null if either part is null; otherwise a joined copy to be released with free.
char* strcatalloc(const char* first, const char* second) {
    return first && second ? strdup((std::string(first) + second).c_str()) : nullptr;
}

// Mind the order of the arguments: here the default comes last, in qygindefint it comes before the
// value.
int qygindefdbl(const char* name, double* value, double otherwise) {
    return readOrDefault(name, *value, otherwise, QMBGetReal);
}

int qygindefint(const char* name, int otherwise, int* value) {
    return readOrDefault(name, *value, otherwise, QMBGetInt);
}

int qygetparams(const timing_task* task, timing_params* params, int* status) {
    if (*status) return *status;
    readGeneralParameters(*task, *params, status);
    runStep(qygetnser, task, params, "Error getting number of series", status);
    runStep(qygetfiles, task, params, "Error getting input files", status);
    runStep(qyskimfiles, task, params, "Error reading files", status);
    runStep(qygetwin, task, params, "Error getting windows", status);
    runStep(qygetbinmode, task, params, "Error getting bin mode parameters", status);
    if (task->read_newbin) {
        runStep(qygettime, task, params, "Error getting TIME task new bin parameters", status);
        runStep(qygettimebreak, task, params, "Error getting timebreak parameter", status);
    }
    runStep(qygetnbin, task, params, "Error getting new bin parameters", status);
    runStep(qygetfout, task, params, "Error getting output filename", status);
    return *status;
}

// Reads no parameter: each series gets the same fixed windows. params->nser and the series
// themselves must be set up before.
int qygetwin(const timing_task*, timing_params* params, int* status) {
    if (*status) return *status;
    for (int i = 0; i < params->nser; ++i) {
        timing_input_series& series = *params->series[i];
        series.bin_window[0] = 0.25;
        series.newbin_window[0] = 0.0099999998;
        series.interval_window[0] = 0.5;
        series.bin_window[1] = series.newbin_window[1] = series.interval_window[1] = 50;
    }
    return *status;
}

// A task without output leaves both names in params untouched.
int qygetfout(const timing_task* task, timing_params* params, int* status) {
    if (*status || !task->want_output) return *status;
    constexpr const char* here = "par/qygetfout";
    std::string root, name;
    if (const int failed = readText("outfileroot", root))
        return raise(status, failed, here, "Error reading the 'outfileroot' parameter");
    if (const int failed = readText("outfile", name))
        return raise(status, failed, here, "Error getting 'outfile' parameter");
    // With outfile "default", a root "run1" gives "run1", while a root "default" and a first input
    // "data/abc.lc" give "abc". Any other outfile is taken as typed.
    if (text::isEqualNoCase(name, "default"))
        name = beginsWithDefault(root) ? rootOfInput(*params) : root;
    // A leading space means no output file. The name is emptied before the next step, which would
    // otherwise add an extension.
    if (name.starts_with(' ')) name.clear();
    // A name with a "." anywhere is used as it is. Otherwise ".f" and the first two characters of
    // the task's kind are added: "run1" with a kind "abc" goes to madeUpName as "run1.fab".
    if (!name.empty() && name.find('.') == name.npos)
        name = zwutils::madeUpName(name + ".f" + std::string(task->kind).substr(0, 2));
    // The root is stored as read, even if it is "default"; only outfile holds the resolved name.
    // Both copies are freed by qyrelease.
    params->outfileroot = stralloc(root.c_str());
    params->outfile = stralloc(name.c_str());
    if (name.empty())
        zovtaq_chat(4, "No output file name\n");
    else
        zovtaq_chat(4, "Using output file name: %s\n", name.c_str());
    return *status;
}
