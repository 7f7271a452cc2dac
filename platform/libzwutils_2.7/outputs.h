/// How a run's outputs take their place, whatever writes them.
///
///     protectFiles({par.infile, par.gainfile}, {par.outfile});
///     OutputDraft output(par.outfile);
///     fits_create_diskfile(&file, output.path().c_str(), &status);  // or std::ofstream
///     ...
///     closeWritten(file, &status);
///     if (status == 0) output.finish();
///
/// Until finish the data are in a draft beside the output, whose old file stays as it is. finish
/// gives the draft the output's name at once, so that the same run can read the output or open it
/// again. A draft that isn't finished is deleted with its object, and at the latest when the
/// program ends by itself or is asked to end; a killed program leaves it under the draft's name. An
/// output whose name ends in ".gz" is packed at the end.
///
/// qorfits::create, clone and close do all this themselves, but for protectFiles.
#pragma once

#include <fitsio.h>

#include <string>
#include <vector>

#pragma GCC visibility push(default)

/// Refuses outputs that would take the place of an input, of each other, or of a file that the
/// program has open, such as its log. One call names all outputs. Inputs are parameter values: a
/// name may select an extension, "@list" stands for the list and for all files that it names. An
/// output "NONE", in any case, or "" is none. Throws std::runtime_error before anything is written.
void protectFiles(const std::vector<std::string>& inputs, const std::vector<std::string>& outputs);

/// True when the value of an input parameter stands for that file, alone or among others.
bool namesFile(const std::string& value, const std::string& path);

/// After a failure no output takes its place any more: finish deletes the draft. runTool says so
/// for its tools before it runs their last step; a tool in another frame that closes its outputs
/// also after an error says so itself, or doesn't call finish. Each start of a frame is a new run.
void setRunFailed(bool failed = true);

/// An output while it is written.
class OutputDraft {
public:
    /// A leading "!" or the clobber setting (zovtaq_clobpar) allows to replace an old file. Links
    /// are followed. Throws std::runtime_error when the output may not be written.
    explicit OutputDraft(const std::string& name);
    ~OutputDraft();
    OutputDraft(const OutputDraft&) = delete;
    OutputDraft& operator=(const OutputDraft&) = delete;

    /// The output's own name, without "!", for messages and keywords.
    const std::string& name() const { return name_; }
    /// Where to write. No file is there yet.
    const std::string& path() const { return path_; }
    /// To be called when the draft is complete and closed. After a failure of the run, and while an
    /// exception is on its way, it deletes the draft instead.
    void finish();

private:
    void pack();

    std::string name_, target_, path_;
    bool mayReplace_;
};

/// For an output that is only written after long work: throws at once when it may not or can't be
/// written.
void checkOutput(const std::string& name);

/// Closes a FITS file that was written, in place of fits_close_file: that one loses up to 4 KB of
/// the file's end on a full disk without a word. Here it is a WRITE_ERROR. Returns the status.
int closeWritten(fitsfile* file, int* status);

/// Where a file lies now: the draft's path if it is an output that this program still writes,
/// otherwise the name itself.
std::string currentPath(const std::string& name);
/// The text with the final names of outputs in place of their drafts', for messages of libraries
/// that were given a draft's path.
std::string withFinalNames(std::string text);

#pragma GCC visibility pop
