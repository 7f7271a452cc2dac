/// ccdsummary FILE: a short table of what the CCD tools made of an event file.

#include <algorithm>
#include <iostream>
#include <map>

#include "testing/fitstable.h"

namespace {

// Reads STATUS, GRADE and PI of an event file and prints how many events are flagged, how the
// others divide into grades, and where their channels lie. STATUS comes as one flat list with 48
// values to an event, so event 2 has its first flag at 96. Exceptions on the way end in main as a
// message and exit status 1.
constexpr size_t flagCount = 48;

/// The channel, to the nearest ten, with most events.
int peakOf(const std::vector<int>& channels) {
    std::map<int, int> spectrum;
    // Integer division drops the last digit: 984 becomes 980, and 985 becomes 990. As the map is
    // sorted and max_element keeps the first of equals, a tie goes to the lower channel.
    for (const int channel : channels) ++spectrum[(channel + 5) / 10 * 10];
    const auto fuller = [](const auto& a, const auto& b) { return a.second < b.second; };
    return std::max_element(spectrum.begin(), spectrum.end(), fuller)->first;
}

int nullOf(const std::string& file, const std::string& column) {
    const std::vector<std::string> names = columnNames(file, "EVENTS");
    // FITS counts columns from 1, so the null value of a column in fourth place is in TNULL4.
    const auto number = std::find(names.begin(), names.end(), column) - names.begin() + 1;
    return std::stoi(readKey(file, "EVENTS", "TNULL" + std::to_string(number)).value());
}

void summarize(const std::string& file) {
    const std::vector<double> status = readColumn(file, "EVENTS", "STATUS");
    const std::vector<double> grades = readColumn(file, "EVENTS", "GRADE");
    const std::vector<double> channels = readColumn(file, "EVENTS", "PI");
    const int nullChannel = nullOf(file, "PI");
    int flagged = 0;
    std::map<int, int> byGrade;
    std::vector<int> good;
    for (size_t event = 0; event < grades.size(); ++event) {
        if (status[event * flagCount] != 0) {  // the first flag sums up the bad ones
            ++flagged;
            continue;
        }
        ++byGrade[static_cast<int>(grades[event])];
        const int channel = static_cast<int>(channels[event]);
        // An event with a null PI still counts in its grade, but would distort the range and the
        // peak.
        if (channel != nullChannel) good.push_back(channel);
    }
    const auto [lowest, highest] = std::minmax_element(good.begin(), good.end());
    std::cout << "events read         " << grades.size() << "\n"
              << "flagged as bad      " << flagged << "\n";
    for (const auto& [grade, count] : byGrade)
        std::cout << "good, grade " << grade << "       " << count << "\n";
    std::cout << "PI range            " << *lowest << " to " << *highest << "\n"
              << "most events near PI " << peakOf(good) << "\n";
}

}  // namespace

int main(int argc, char** argv) {
    if (argc != 2) {
        std::cerr << "usage: ccdsummary FILE\n";
        return 2;
    }
    try {
        summarize(argv[1]);
    } catch (const std::exception& error) {
        std::cerr << error.what() << "\n";
        return 1;
    }
}
