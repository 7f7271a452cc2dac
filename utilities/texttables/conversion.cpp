/*
 * Turns one text table into one FITS file and reports the outcome on standard output and as the
 * exit status. The output's name is made from the input's, then the text is read and checked as a
 * whole, and only then is the FITS file opened, so a text that can't be read leaves an older
 * output as it was. Helpers report problems by throwing; convertTextTable turns what they throw
 * into messages.
 */
#include "conversion.h"

#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <fstream>

#include "libzwutils_2.7/outputfile.h"

namespace texttables {
namespace {

// Differs from EXIT_FAILURE, so that a caller can tell missing dimension keywords from other
// failures.
constexpr int noDimensions = 255;  // the exit status

/// Beside the text, without its ".txt" and ".dat".
std::string outputName(const std::string& input, int type) {
    // "a.txt.d/psf.dat.txt" with type 1 gives "a.txt.d/psf_type1.fits". The endings go wherever
    // they stand in the file's name, but the folder's part is kept.
    const std::filesystem::path path = input;
    std::string name = path.filename();
    for (const std::string ending : {".txt", ".dat"})
        for (std::size_t at; (at = name.find(ending)) != name.npos;) name.erase(at, ending.size());
    return zwutils::madeUpName(path.parent_path() /
                               (name + "_type" + std::to_string(type) + ".fits"));
}

TextTable readFile(const std::string& name, bool hasAngles) {
    std::ifstream text(name);
    if (!text) throw std::runtime_error("the file can't be opened");
    return readTextTable(text, hasAngles);
}

// Without a format a column can't be created. A missing TTYPEn is let through, with an empty name.
void requireColumns(const TextTable& table) {
    for (std::size_t i = 0; i < table.columns.size(); ++i)
        if (table.columns[i].format.empty())
            throw std::runtime_error("TFORM" + std::to_string(i + 1) + " is missing");
}

void write(const std::string& name, const TextTable& table, int type, const Kind& kind) {
    if (type == 1 && kind.hasAngles) std::printf("Creating type %s_FITS_1 file.\n", kind.shortName);
    if (type == 2) std::printf("Creating type %s_FITS_2 file.\n", kind.shortName);
    zwutils::OutputFile file(name, true);
    int status = 0, count = 0;
    // A table can't be a FITS file's first HDU, so an empty primary array comes before it.
    fits_create_img(file, BYTE_IMG, 0, nullptr, &status);
    (type == 1 ? writeOneTable : writeTableForEachColumn)(file, table, kind, &status);
    // The HDU written last is still the current one, so its number is also the count.
    fits_get_hdu_num(file, &count);
    file.finish(status);
    if (type == 2) std::printf("This file has %d HDU sections.\n", count);
}

}  // namespace

int convertTextTable(int argc, char** argv, const Kind& kind) {
    if (argc != 3) {
        std::printf("\nCALLING SEQUENCE:  %s <ascii filename> <fits type (1 or 2)>\n",
                    kind.program);
        return EXIT_SUCCESS;
    }
    const std::string input = argv[1];
    const int type = std::atoi(argv[2]);
    const std::string output = outputName(input, type);
    std::printf("\nInput ASCII file = %s\n", input.c_str());
    std::printf("Output FITS file (type %d) = %s\n\n", type, output.c_str());
    try {
        const TextTable table = readFile(input, kind.hasAngles);
        std::printf("NCOL: %zu  NROW: %zu  EXTNAME: %s\n", table.columns.size(), table.rows,
                    table.extension.c_str());
        // Tested after the text is read, so a bad text is reported before a bad type. An argument
        // that is no number becomes 0 and ends here too.
        if (type != 1 && type != 2) {
            std::puts("ERROR: FITS type must be 1 or 2");
            return EXIT_FAILURE;
        }
        requireColumns(table);
        write(output, table, type, kind);
        return EXIT_SUCCESS;
    } catch (const NoDimensions&) {
        std::printf("%s ERROR: could not find correct matrix dimension keywords!\n",
                    kind.shortName);
        return noDimensions;
    } catch (const std::exception& error) {
        std::printf("%s ERROR: %s: %s\n", kind.shortName, input.c_str(), error.what());
        return EXIT_FAILURE;
    }
}

}  // namespace texttables
