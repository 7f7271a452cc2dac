#pragma once

#include <fitsio.h>

#include <source_location>
#include <string>
#include <vector>

#include "param.h"

/// A table of a calibration file, read by column. Every failure names the step and the file.
class InputTable {
public:
    /// Opens the table that the name selects, else the file's first one. A message replaces the one
    /// for an extension that the file doesn't have.
    explicit InputTable(const std::string& name, const std::string& noExtension = "");
    ~InputTable();
    InputTable(const InputTable&) = delete;
    InputTable& operator=(const InputTable&) = delete;

    const std::string& name() const { return name_; }
    /// CFITSIO's own handle, for what isn't here.
    fitsfile* file() const { return file_; }

    /// Ends the run for another telescope's file and reports another instrument's. kind says in the
    /// messages what the file holds, as in "mirror".
    void checkMission(const std::string& kind, const Param& param,
                      std::source_location caller = std::source_location::current()) const;

    // action is for the message of a failure.
    std::string text(const std::string& keyword, const std::string& action) const;
    double number(const std::string& keyword) const;
    long integer(const std::string& keyword) const;
    bool flag(const std::string& keyword) const;

    /// Throws when there are none.
    long numRows() const;
    int columnNumber(const std::string& column,
                     const std::string& action = "getting column numbers in") const;
    /// A column with one element a row: long, double, std::string or bool.
    template <typename T>
    void read(const std::string& column, std::vector<T>& values) const;

    void close();

private:
    std::string name_;
    fitsfile* file_ = nullptr;
};

/// The name of another table in the same file.
std::string otherTable(const std::string& name, const std::string& extension);
