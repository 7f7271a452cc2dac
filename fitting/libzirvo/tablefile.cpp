#include "tablefile.h"

#include <fitsio.h>

#include <filesystem>

#include "fitscalls/fitscalls.h"
#include "libzwutils_2.7/outputs.h"
#include "streams.h"
#include "usedfile.h"

namespace zirvo {
namespace {

std::vector<char*> pointers(std::vector<std::string>& texts) {
    std::vector<char*> result;
    for (std::string& text : texts) result.push_back(text.data());
    return result;
}

void writeKeyword(fitsfile* file, const std::string& name, const KeywordValue& value, int* status) {
    const char* key = name.c_str();
    if (const auto* text = std::get_if<std::string>(&value))
        fits_update_key_longstr(file, key, text->c_str(), nullptr, status);
    else if (const auto* real = std::get_if<double>(&value))
        fits_update_key_dbl(file, key, *real, -15, nullptr, status);
    else if (const auto* whole = std::get_if<int>(&value))
        fits_update_key_lng(file, key, *whole, nullptr, status);
    else
        fits_update_key_log(file, key, std::get<bool>(value), nullptr, status);
}

void fill(fitsfile* file, const Table& table, int* status) {
    std::vector<std::string> names, formats, units;
    for (const TableColumn& column : table.columns) {
        names.push_back(column.name);
        formats.push_back(column.format);
        units.push_back(column.unit);
    }
    const auto rows = static_cast<long long>(table.columns.front().values.size());
    fits_create_tbl(file, BINARY_TBL, rows, static_cast<int>(names.size()), pointers(names).data(),
                    pointers(formats).data(), pointers(units).data(), table.extension.c_str(),
                    status);
    for (const auto& [name, value] : table.keywords) writeKeyword(file, name, value, status);
    int number = 0;
    for (const TableColumn& column : table.columns)
        fits_write_col(file, TDOUBLE, ++number, 1, 1, rows,
                       const_cast<double*>(column.values.data()), status);
}

}  // namespace

std::string plainName(const std::string& name) { return name.substr(name.starts_with('!')); }

void requireWritable(const std::string& name) {
    const std::string path = plainName(name);
    if (isUsed(path))
        throw YellowAlert("The file " + path + " is in use here, so it can't be replaced.");
    if (path == name && std::filesystem::exists(path))
        throw YellowAlert("The file " + path + " exists. To replace it, write \"!\" before it.");
}

void writeTable(const std::string& name, const Table& table) {
    requireWritable(name);
    try {
        zwutils::OutputDraft output(name);
        fitsfile* file = nullptr;
        int status = 0;
        fitscalls::createNamed(output.path(), &file, &status);
        fill(file, table, &status);
        char text[FLEN_STATUS];
        fits_get_errstatus(file ? zwutils::closeWritten(file, &status) : status, text);
        fits_clear_errmsg();
        if (status != 0)
            throw YellowAlert("The file " + output.name() + " can't be written: " + text + ".");
        output.finish();
    } catch (const YellowAlert&) {
        throw;
    } catch (const std::exception& error) {
        throw YellowAlert(error.what());
    }
}

}  // namespace zirvo
