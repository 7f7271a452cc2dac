#pragma once

#include <string>
#include <vector>

/// A response file's matrix: for each input bin the response in every channel.
std::vector<std::vector<double>> readMatrix(const std::string& path);

double sumOf(const std::vector<double>& values);
