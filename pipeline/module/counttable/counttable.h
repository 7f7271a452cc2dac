/// Counts of events as the modules leave them on the terminal and in the output's history.
#pragma once

#include <string>
#include <vector>

namespace counttable {

struct Count {
    int key;
    long long events;
};

/// Four counts a line, below a heading for the keys of five letters.
std::vector<std::string> tableOf(const std::string& heading, const std::vector<Count>& counts);
/// A line across the table, after two blanks.
std::string rule(char mark, int length = 63);

}  // namespace counttable
