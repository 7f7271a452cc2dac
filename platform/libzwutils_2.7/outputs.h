/// How a run's outputs take their place, whatever writes them, and spare its inputs.
///
///     zwutils::OutputDraft output(par.outfile);
///     std::ofstream file(output.path());
///     ...
///     if (file.flush()) output.finish();
///
/// For FITS files OutputFile (outputfile.h) and qorfits::create, clone and close do all this
/// themselves.
///
/// Until the run has succeeded the data are in drafts beside the outputs, whose old files stay as
/// they are. Then all finished drafts take their names together; after a failure none does. The
/// same run finds a finished output under its name through qorfits, and through currentPath. Drafts
/// that aren't used are deleted, at the latest when the program ends by itself or is asked to end;
/// a killed program leaves them. An output whose name ends in ".gz" is packed.
///
/// An output can't replace a file that another parameter in use names or the run has read; it is
/// refused before anything is written. Its own parameter has "out" in its name, or the type fw. So
/// a tool needs no list of its inputs, even if it makes up its outputs' names. It calls
/// - noteInput for a file, such as one for calibration, that it finds without a parameter and reads
///   by other means than qorfits or openInput (inputnames.h);
/// - checkOutput at its start for an output that is only written after long work;
/// - none of these for "NONE" and the like, which are no outputs.
#pragma once

#include <fitsio.h>

#include <string>

#pragma GCC visibility push(default)

namespace zwutils {

/// What frames do for their tools. Outside a run, as in a test of a library, no input is known, and
/// each output takes its name as soon as it is finished.
void startRun();  ///< when the parameter file is open
/// Gives all finished outputs their names, unless the run has failed. Throws std::runtime_error
/// when one can't have it; then none has.
void endRun();
/// From now on no output takes its place any more. A frame says so for each error that it catches;
/// a tool that catches its own, and then goes on to close its outputs, says so itself.
void setRunFailed(bool failed = true);

/// True when the value of an input parameter stands for that file, alone or among others.
bool namesFile(const std::string& value, const std::string& path);

/// Keeps a file from being replaced in this run. The name is an input parameter's value: it may
/// select an extension, or name a list of files. Throws std::runtime_error for an output that isn't
/// finished.
void noteInput(const std::string& name);

/// Throws std::runtime_error for an input without a name, and tells which parameters are empty.
void requireInputName(const std::string& name);

/// The clobber setting (zovtaq_clobpar).
bool isClobberSet();

/// What an output has to do with the old file of its name.
enum class OldFile {
    isReplaced,
    /// The output is a copy of it with changes. Others that want to change the same file wait until
    /// this one has its name.
    isChanged,
    isInput  ///< the same for tools that edit in place, whose output may be their input
};

/// Returns the name, which a program has made up for an output. A link of that name is replaced
/// itself: the user may not know of it, nor want to lose the file that it leads to.
std::string madeUpName(const std::string& name);

/// An output while it is written.
class OutputDraft {
public:
    /// mayReplace says whether the user allows to replace an old file; a leading "!" always does. A
    /// program needn't look whether there is one: another run can make it until this one ends.
    /// Links are followed, but for those of made-up names. Throws std::runtime_error when the
    /// output may not be written.
    explicit OutputDraft(const std::string& name, bool mayReplace = isClobberSet(),
                         OldFile old = OldFile::isReplaced);
    ~OutputDraft();
    OutputDraft(const OutputDraft&) = delete;
    OutputDraft& operator=(const OutputDraft&) = delete;

    /// The output's own name, without "!", for messages and keywords.
    const std::string& name() const { return name_; }
    /// Where to write. No file is there yet. It may become a folder, which finish doesn't take.
    const std::string& path() const { return path_; }
    /// To be called when the draft is complete and closed. After a failure of the run, and while an
    /// exception is on its way, it deletes the draft instead.
    void finish();

private:
    std::string name_, path_;
    bool isFinished_ = false;
};

/// For an output that is only written after long work: throws at once when it may not or can't be
/// written.
void checkOutput(const std::string& name, bool mayReplace = isClobberSet());

/// Closes a FITS file that was written, in place of fits_close_file: that one loses up to 4 KB of
/// the file's end on a full disk without a word. Here it is a WRITE_ERROR. Returns the status.
int closeWritten(fitsfile* file, int* status);

/// Where a file lies now: the draft's path if it is a finished output of this run, otherwise the
/// name itself.
std::string currentPath(const std::string& name);
/// The text with the final names of outputs in place of their drafts', for messages of libraries
/// and programs that were given a draft's path.
std::string withFinalNames(std::string text);

}  // namespace zwutils

#pragma GCC visibility pop
