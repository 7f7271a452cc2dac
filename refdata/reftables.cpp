/// reftables TEXT FITS: makes FITS tables from a text.
///
///     # a comment
///     [EXTNAME]
///     KEYWORD = value
///     COLUMN:FORMAT:UNIT ...
///     a row's numbers or words, as many as the columns hold together
///
/// Keywords and rows belong to the table above them; a table's columns are given once, before its
/// rows.

#include <fitsio.h>

#include <cstdio>
#include <fstream>
#include <iostream>
#include <sstream>
#include <stdexcept>
#include <string>
#include <utility>
#include <vector>

#include "fitscalls/fitscalls.h"

namespace {

// Repeated spaces count as one, but an empty part between other separators is kept, so that A::keV
// still has its unit in third place.
std::vector<std::string> split(const std::string& text, char separator) {
    std::vector<std::string> parts;
    std::istringstream stream(text);
    for (std::string part; std::getline(stream, part, separator);)
        if (separator != ' ' || !part.empty()) parts.push_back(part);
    return parts;
}

// Takes the text line by line and keeps what the current table needs. Keywords wait until the
// column line, because the extension they go into is only created there; they have to precede it.
class Writer {
public:
    explicit Writer(const std::string& path) {
        // CFITSIO won't create a file that exists. That there may be nothing to remove doesn't
        // matter.
        std::remove(path.c_str());
        fitscalls::createNamed(path, &file_.handle, &file_.status);
        // An empty primary array comes first, since FITS allows tables only as extensions.
        fits_create_img(file_.handle, BYTE_IMG, 0, nullptr, &file_.status);
        check();
    }

    void take(const std::string& line) {
        // The line must not be empty. The order of the tests matters: a line with " = " is a
        // keyword wherever it stands, and the first other line after the name gives the columns.
        if (line.front() == '[') {
            extension_ = line.substr(1, line.find(']') - 1);
            keywords_.clear();
            columns_.clear();
            row_ = 0;
        } else if (line.find(" = ") != std::string::npos) {
            keywords_.push_back(line);
        } else if (columns_.empty()) {
            createTable(split(line, ' '));
        } else {
            writeRow(split(line, ' '));
        }
        check();
    }

    void close() {
        // The handle is given up before the check can throw, so that it isn't closed twice.
        // Closing flushes the buffers, which may reveal a write error.
        fits_close_file(std::exchange(file_.handle, nullptr), &file_.status);
        check();
    }

private:
    struct Column {
        int type = 0;
        // How many words of a row the column takes.
        long repeat = 0;
    };

    void check() const {
        // CFITSIO calls do nothing once the status is an error, so one check after several calls
        // still reports the first failure.
        if (file_.status == 0) return;
        char text[FLEN_STATUS];
        fits_get_errstatus(file_.status, text);
        throw std::runtime_error(text);
    }

    void createTable(const std::vector<std::string>& columns) {
        std::vector<fitscalls::Column> forms;
        for (const std::string& column : columns) {
            const std::vector<std::string> parts = split(column, ':');
            if (parts.size() < 2) throw std::runtime_error("a column needs a format: " + column);
            forms.push_back({parts[0], parts[1], parts.size() > 2 ? parts[2] : ""});
        }
        fitscalls::appendTable(file_.handle, extension_, 0, forms, &file_.status);
        for (int number = 1; number <= std::ssize(forms); ++number) {
            Column shape;
            fits_get_coltype(file_.handle, number, &shape.type, &shape.repeat, nullptr,
                             &file_.status);
            // For text the repeat is the width in characters, but a cell takes one word: 20A needs
            // one, 3D needs three.
            if (shape.type == TSTRING) shape.repeat = 1;
            columns_.push_back(shape);
        }
        for (const std::string& keyword :
             keywords_) {  // as a header line, whose type CFITSIO finds
            char card[FLEN_CARD];
            int type = 0;
            fits_parse_template(const_cast<char*>(keyword.c_str()), card, &type, &file_.status);
            fits_write_record(file_.handle, card, &file_.status);
        }
    }

    void writeRow(const std::vector<std::string>& words) {
        ++row_;
        size_t needed = 0;
        // Columns 1D, 3D and 8A need 1 + 3 + 1 = 5 words. Checking this first keeps the iterator
        // below within the row.
        for (const Column& column : columns_) needed += column.repeat;
        if (words.size() != needed)
            throw std::runtime_error("row " + std::to_string(row_) + " of " + extension_ + " has " +
                                     std::to_string(words.size()) + " values, not " +
                                     std::to_string(needed));
        auto word = words.begin();
        for (size_t column = 0; column < columns_.size(); ++column)
            for (long element = 1; element <= columns_[column].repeat; ++element)
                writeElement(static_cast<int>(column) + 1, element, *word++);
    }

    void writeElement(int column, long element, const std::string& text) {
        if (columns_[column - 1].type == TSTRING) {
            // For text CFITSIO expects an array of pointers, here an array of one.
            const char* address = text.c_str();
            fits_write_col(file_.handle, TSTRING, column, row_, element, 1, &address,
                           &file_.status);
        } else {
            // CFITSIO converts the double to the column's own type. A word that isn't a number
            // throws, which ends the program with an error.
            double value = std::stod(text);
            fits_write_col(file_.handle, TDOUBLE, column, row_, element, 1, &value, &file_.status);
        }
    }

    fitscalls::File file_;
    std::string extension_;
    std::vector<std::string> keywords_;
    std::vector<Column> columns_;
    long row_ = 0;
};

void convert(const std::string& textPath, const std::string& fitsPath) {
    std::ifstream text(textPath);
    if (!text) throw std::runtime_error("can't read it");
    Writer writer(fitsPath);
    for (std::string line; std::getline(text, line);)
        if (!line.empty() && line.front() != '#') writer.take(line);
    // Closing here rather than by destruction lets an error be thrown.
    writer.close();
}

}  // namespace

int main(int argc, char** argv) {
    if (argc != 3) {
        std::cerr << "usage: reftables TEXT FITS\n";
        return 2;
    }
    try {
        convert(argv[1], argv[2]);
    } catch (const std::exception& error) {
        std::cerr << argv[1] << ": " << error.what() << "\n";
        // The writer is already destroyed at this point, so the file is no longer open. Removing
        // it keeps a partial table from being taken for a complete one.
        std::remove(argv[2]);
        return 1;
    }
}
