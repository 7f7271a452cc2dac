/*
 * Turns the task's parameters into lists of input files, one list for each series. qygetnser has
 * to run first, since it creates the series that qygetfiles fills. The text of a parameter is
 * split into items, storeItems shares these out to the series, and qyparseopt divides an item into
 * a file name and its options. All of them pass on one status, and once it is set no further
 * series or files are added.
 */
#include <charconv>
#include <cstdlib>
#include <cstring>
#include <memory>
#include <string>

#include "fitscalls/fitscalls.h"
#include "options.h"
#include "qmb.h"
#include "raise.h"
#include "text/plainlocale.h"
#include "tumvel.h"
#include "zwio.h"
#include "zwutils.h"

using namespace tumvel;

namespace {

constexpr const char* source = "par/qygetfiles";
constexpr int missingParameter = -3019;

using Matcher = int (*)(const char*, const char*, timing_option*);

// A two-letter option and the function that tries a token against it. An entry's index in
// optionKinds is also the index of its value in timing_file::options, so reordering the table
// moves the values.
struct OptionKind {
    const char* name;
    Matcher match;
};

// In the order in which a token is tried, which is that of the file's option pairs.
constexpr OptionKind optionKinds[] = {
    {"BT", qymatchopt_bool}, {"FE", qymatchopt_int}, {"FR", qymatchopt_int}, {"LR", qymatchopt_int},
    {"DN", qymatchopt_bool}, {"LE", qymatchopt_int}, {"VX", qymatchopt_int}, {"VY", qymatchopt_int},
    {"VC", qymatchopt_int},  {"VE", qymatchopt_int}, {"VS", qymatchopt_int}, {"RT", qymatchopt_int},
    {"OF", qymatchopt_bool}, {"MU", qymatchopt_dbl}, {"MD", qymatchopt_dbl}, {"ME", qymatchopt_dbl},
    {"MA", qymatchopt_dbl},  {"DI", qymatchopt_dbl}, {"DD", qymatchopt_dbl}, {"DE", qymatchopt_dbl},
    {"DA", qymatchopt_dbl},  {"AA", qymatchopt_dbl}, {"AD", qymatchopt_dbl}, {"AE", qymatchopt_dbl},
    {"SA", qymatchopt_dbl},  {"SD", qymatchopt_dbl}, {"SE", qymatchopt_dbl}, {"QA", qymatchopt_dbl},
    {"QD", qymatchopt_dbl},  {"QE", qymatchopt_dbl}, {"ST", qymatchopt_dbl}, {"SS", qymatchopt_dbl},
    {"DV", qymatchopt_dbl},
};
static_assert(std::size(optionKinds) == timing_option_count);

// The item list is released by a single free, also when a pass of qygetfiles ends early.
struct FreeMemory {
    void operator()(void* memory) const { std::free(memory); }
};
using Items = std::unique_ptr<char*, FreeMemory>;

bool beginsWith(const char* token, const char* option) {
    return strncasecmp(token, option, 2) == 0;
}

/// How much of an item is an existing file, whose name may have blanks in it.
std::size_t lengthOfFile(const std::string& item) {
    // Tries the longest text first, then cuts at the last blank or bracket before that end. With
    // "my file.lc VY2" the whole is no file, so the end goes from 14 to 10 and "my file.lc" is
    // tried. The result 0 means that no such beginning is a file.
    for (std::size_t end = item.size(); end != item.npos && end > 0;
         end = item.find_last_of(" [", end - 1))
        if (fitscalls::isFile(item.substr(0, end))) return end;
    return 0;
}

/// The value of cfile1 and so on, or where there is none that of cfilen.
int readFileNames(int series, char* value, int* status) {
    const std::string name = "cfile" + std::to_string(series);
    int failed = QMBGetFname(name.c_str(), value);
    // Only a missing parameter leads on to cfilen; other errors are raised at once.
    if (failed == missingParameter) {
        zovtaq_chat(4, "Could not find '%s' parameter\n", name.c_str());
        failed = QMBGetFname("cfilen", value);
        if (failed) raise(status, failed, source, "Error reading a 'cfile' parameter\n");
    } else if (failed) {
        raise(status, failed, source, "Error reading the '%s' parameter", name.c_str());
    }
    return *status;
}

/// Shares the items out to the series from the given one on. Returns the next one without files.
int storeItems(timing_params& params, int series, char** items, int count, int* status) {
    int first = 0;
    // The pass with i equal to count closes the last group, as if a separator stood behind the
    // list. From series 1 on, the items a, b, ///, c give 0 to 1 to series 1 and 3 to 3 to series
    // 2, and 3 is returned. An empty group ends in an error from qystorefilenames.
    for (int i = 0; i <= count && series <= params.nser && *status == 0; ++i) {
        if (i < count && std::strncmp(items[i], "///", 3) != 0) continue;
        qystorefilenames(params.series[series - 1], items, first, i - 1, status);
        first = i + 1;
        ++series;
    }
    return series;
}

}  // namespace

int qymatchopt_bool(const char* token, const char* option, timing_option* pair) {
    // A flag carries no value, so the whole token must match: "DN1" is not "DN".
    if (strcasecmp(token, option) != 0) return 0;
    pair->is_set = pair->whole = 1;
    return 1;
}

int qymatchopt_int(const char* token, const char* option, timing_option* pair) {
    if (!beginsWith(token, option)) return 0;
    pair->is_set = 1;
    // from_chars leaves its target alone when it finds no number, so a bare "VY" is set with the
    // value 0.
    pair->whole = 0;
    std::from_chars(token + 2, token + std::strlen(token), pair->whole);
    return 1;
}

int qymatchopt_dbl(const char* token, const char* option, timing_option* pair) {
    if (!beginsWith(token, option)) return 0;
    pair->is_set = 1;
    // strtod takes the decimal point from the locale in force, so this object has to live until
    // the number is read.
    const text::PlainLocale plain;
    pair->real = std::strtod(token + 2, nullptr);
    return 1;
}

int qyparseopt(const char* item, timing_file* file, int* status) {
    if (*status) return *status;
    std::string text = item;
    const std::size_t end = lengthOfFile(item);
    std::string name = text.substr(0, end);
    // fits_split_names cuts the text in place and remembers its position for the calls with null.
    // So the name is copied out before, and the text has to outlive the loop.
    const char* token = fits_split_names(text.data() + end);
    // A bracket right behind the file belongs to its name: "my file.lc[2] VY3" gives the name "my
    // file.lc[2]" and the option VY3. Where no file was found, the first token is the whole name.
    if (token && (end == 0 || item[end] == '[')) {
        name += token;
        token = fits_split_names(nullptr);
    }
    file->name = stralloc(name.c_str());
    for (; token; token = fits_split_names(nullptr)) {
        int i = 0;
        while (i < timing_option_count &&
               !optionKinds[i].match(token, optionKinds[i].name, &file->options[i]))
            ++i;
        if (i == timing_option_count)
            return raise(status, invalidValue, "par/qyparseopt", "Unknown file option: %s\n",
                         token);
    }
    return *status;
}

int qystorefilenames(timing_input_series* series, char** items, int first, int last, int* status) {
    if (*status) return *status;
    const int count = last - first + 1;
    if (count < 1) return raise(status, invalidValue, source, "Invalid bounds in filename list");
    series->files = static_cast<timing_file**>(std::calloc(count, sizeof(timing_file*)));
    for (int i = 0; i < count && *status == 0; ++i) {
        auto* const file = static_cast<timing_file*>(std::calloc(1, sizeof(timing_file)));
        // This also checks the list itself, before its first use. The new file is in no list yet,
        // so it has to be freed here.
        if (!series->files || !file) {
            std::free(file);
            return raise(status, MEMORY_ALLOCATION, source,
                         "Failed to allocate space for input files");
        }
        file->number = i + 1;
        series->files[i] = file;
        // Grows with each file stored, so that after a failure the count covers only entries that
        // are filled.
        series->nfiles = series->nfiles_alloc = i + 1;
        qyparseopt(items[first + i], file, status);
    }
    return *status;
}

int qygetnser(const timing_task*, timing_params* params, int* status) {
    if (*status) return *status;
    int count = 0;
    if (const int failed = QMBGetInt("nser", &count))
        return raise(status, failed, "par/qygetnser", "Error getting number of series");
    if (count < 1)
        return raise(status, invalidValue, "par/qygetnser", "Invalid number of series: %d", count);
    params->series =
        static_cast<timing_input_series**>(std::calloc(count, sizeof(timing_input_series*)));
    for (int i = 0; i < count; ++i) {
        auto* const series =
            static_cast<timing_input_series*>(std::calloc(1, sizeof(timing_input_series)));
        if (!params->series || !series) {
            std::free(series);
            return raise(status, MEMORY_ALLOCATION, "par/qygetnser",
                         "Failed to allocate space for series");
        }
        series->number = i + 1;
        params->series[i] = series;
        // Like nfiles, this counts only what exists, so loops up to nser meet no null pointer.
        params->nser = params->nser_alloc = i + 1;
    }
    return *status;
}

int qygetfiles(const timing_task*, timing_params* params, int* status) {
    for (int series = 1; series <= params->nser && *status == 0;) {
        char value[QMBMAXLINE];
        if (readFileNames(series, value, status)) break;
        int count = 0, failed = 0;
        const Items items(expand_item_list(value, &count, ',', 1, 1, 1, &failed));
        if (failed) return raise(status, failed, source, "Failed to parse input file '%s'", value);
        // One parameter can fill several series: if cfile1 serves series 1 and 2, the next one
        // read is cfile3.
        series = storeItems(*params, series, items.get(), count, status);
    }
    return *status;
}
