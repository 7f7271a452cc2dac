/// Lists an attitude file: a line of text for each row, with its time and pointing.

#include <cmath>
#include <cstdio>
#include <memory>
#include <stdexcept>

#include "libtrasvfits/alignmentfile.h"
#include "libtrasvfits/attitudefile.h"
#include "libzwutils_2.7/outputs.h"
#include "lineformat.h"
#include "text/text.h"
#include "zwinitrun/olderrun.h"

using zwinitrun::readFileName;
using zwinitrun::readFlag;
using zwinitrun::readText;

namespace {

using AlignPtr = std::unique_ptr<ALIGN, decltype(&destroyAlign)>;
using AttitudePtr = std::unique_ptr<ATTFILE, decltype(&closeAttFile)>;
using StreamPtr = std::unique_ptr<std::FILE, int (*)(std::FILE*)>;

struct DumpParams {
    std::string infile, outfile, alignfile, format;
    AlignPtr align{nullptr, &destroyAlign};

    // A lone hyphen or the word stdout, in capitals or not, means the terminal. dump then goes
    // around the draft file.
    bool writesToTerminal() const {
        return outfile == "-" || text::isEqualNoCase(outfile, "stdout");
    }
};

DumpParams readDumpParams() {
    DumpParams par;
    par.infile = readFileName("infile");
    par.outfile = readFileName("outfile");
    par.alignfile = readFileName("alignfile");
    par.align.reset(readAlign(par.alignfile.c_str()));
    if (!par.align) throw std::runtime_error("Could not read alignment file " + par.alignfile);
    par.format = readText("format", 126);
    // fprintf takes the time and the three angles as doubles without checking them, so that a
    // format with %d or a fifth conversion would be undefined behaviour. The check comes before
    // any output is opened.
    if (!takesFourNumbers(par.format))
        throw std::runtime_error("The format '" + par.format +
                                 "' must hold four conversions of real numbers, such as %f");
    par.format += '\n';
    readFlag("history");
    return par;
}

// A null attitude points nowhere. Its row is still listed, with nan for the three angles.
POINTING findPointing(const QUAT& attitude, const ALIGN& align) {
    return attitude.isNull() ? POINTING{NAN, NAN, NAN} : trasv::toPointing(attitude, align);
}

void listRows(const DumpParams& par, std::FILE* out) {
    const AttitudePtr attitudes(openAttFile(par.infile.c_str()), &closeAttFile);
    if (!attitudes) throw std::runtime_error("Could not open attitude file " + par.infile);
    // FITS rows count from 1, so that the last one is attitudes->rows itself.
    for (long row = 1; row <= attitudes->rows; ++row) {
        double time = 0;
        QUAT attitude;
        if (readTimeFromAttFile(attitudes.get(), &time, row) ||
            readQuatFromAttFile(attitudes.get(), &attitude, row))
            throw std::runtime_error("Could not read row " + std::to_string(row) + " of " +
                                     par.infile);
        const auto [ra, dec, roll] = findPointing(attitude, *par.align);
        std::fprintf(out, par.format.c_str(), time, ra, dec, roll);
    }
}

void writeFile(const DumpParams& par) {
    zwutils::OutputDraft draft(par.outfile, true);
    StreamPtr out(std::fopen(draft.path().c_str(), "w"), &std::fclose);
    if (!out) throw std::runtime_error("Could not create " + draft.name());
    listRows(par, out.get());
    // The error flag has to be read while the stream is open. fclose writes what is still buffered
    // and can fail by itself, on a full disk for instance. release hands the stream over, so that
    // the pointer doesn't close it a second time.
    const bool hasFailed = std::ferror(out.get()) != 0;
    if (std::fclose(out.release()) != 0 || hasFailed)
        throw std::runtime_error("Could not write " + draft.name());
    // An exception further up, from an unreadable row or a failed write, skips this call and
    // leaves the draft unfinished.
    draft.finish();
}

void dump() {
    const DumpParams par = readDumpParams();
    if (!par.writesToTerminal()) return writeFile(par);
    listRows(par, stdout);
    // Lines may still be buffered here, and without the flush the tool would end without noticing
    // that they couldn't be written.
    if (std::fflush(stdout) != 0) throw std::runtime_error("Could not write the list");
}

}  // namespace

int main(int argc, char** argv) { return zwinitrun::runOlderTool(argc, argv, dump); }
