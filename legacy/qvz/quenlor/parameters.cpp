/*
 * Fetches the run's settings and checks what can be checked before a file is opened. Text answers
 * pass through readText, which trims them and turns an exception from the query into a Failure
 * after showing its advice. The number of files has to be read first, because read_infile needs it
 * to know how many names to ask for or to take from a list.
 */
#include "parameters.h"

#include <cstdlib>
#include <filesystem>
#include <fstream>

#include "libqvz_6.19/events.h"
#include "libvuq_2.9/parameters.h"
#include "libzwutils_2.7/outputs.h"
#include "text/text.h"

namespace quenlor {
namespace {

constexpr int mostFiles = 10;

/// The advice appears when the parameter can't be read.
std::string readText(const std::string& name, std::initializer_list<const char*> advice) {
    try {
        return std::string(text::trimmed(vuq::queryText(name)));
    } catch (const std::exception& error) {
        QVZ_Fcecho(" ");
        for (const char* line : advice) QVZ_Fcecho(line);
        throw Failure(error.what());
    }
}

std::string readInputName() {
    return readText("infile", {"Could not get input file name.", "Check input file name !"});
}

std::vector<std::string> readList(const std::string& name, int count) {
    std::ifstream list(name);
    std::vector<std::string> files;
    // Stops at the count, so further lines are ignored. A blank line counts as a name, an empty
    // one.
    for (std::string line; std::ssize(files) < count && std::getline(list, line);)
        files.emplace_back(text::trimmed(line));
    if (std::ssize(files) < count)
        throw Failure("Can't get the contents from the file, exit ! It must name " +
                      std::to_string(count) + " files: " + name);
    zwutils::noteInput(name);
    return files;
}

// Compares each pair both as text and as files, so two spellings of one path are caught. The error
// code keeps equivalent from throwing for a missing file, which is left for the opening to report.
void requireDifferent(const std::vector<std::string>& files) {
    std::error_code ignored;
    for (std::size_t i = 0; i < files.size(); ++i)
        for (std::size_t j = 0; j < i; ++j)
            if (files[i] == files[j] || std::filesystem::equivalent(files[i], files[j], ignored))
                throw Failure("The input file " + files[i] +
                              " is given twice. Name several files in a list: infile=@list");
}

}  // namespace

int read_num_file() {
    // Text without a leading number becomes 0 here and is refused below.
    const int count = std::atoi(readText("num_file", {"Check the number !"}).c_str());
    if (count > mostFiles) throw Failure("Maximum number of files is 10 !!!");
    if (count < 1) throw Failure("The number of files must be from 2 to 10");
    return count;
}

std::vector<std::string> read_infile(int count) {
    std::vector<std::string> files{readInputName()};
    if (files[0].starts_with('@'))
        files = readList(files[0].substr(1), count);
    else
        while (std::ssize(files) < count) files.push_back(readInputName());
    requireDifferent(files);
    return files;
}

std::string read_outfile() {
    return readText("outfile", {"Could not get output file name.", "Check output file name !"});
}

bool read_clobber() {
    return taskrun::ask(vuq::queryBool, "clobber", "Error reading clobber parameter");
}

}  // namespace quenlor
