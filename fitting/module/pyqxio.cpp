/*
 * Connects the engine's text channels to C++ streams and to a log file that is a Python file
 * object. Writing filters each text twice, once for the console and once for the log, by separate
 * chatter levels. Two channels can share one log file, so its reference count decides whether
 * closing a log really closes the file.
 */
#include "pyqxio.h"

#include <algorithm>

using pyzirvo::Object;

PyqxIO::PyqxIO(std::istream* input, std::ostream* output) : input_(input), output_(output) {}

long PyqxIO::read(char* buffer, long size) {
    *output_ << prompt_ << std::flush;
    std::string line;
    if (input_) {
        // An earlier end of input doesn't stop this read.
        input_->clear();
        std::getline(*input_, line);
    }
    // One place is kept for the newline. With size 10, "fit" returns 4, while a line of 12
    // characters is cut to 9 and returns 10; the rest is lost. End of input gives just a newline.
    // No terminating zero is written, and size must be at least 1.
    const long length = std::min(static_cast<long>(line.size()), size - 1);
    std::copy_n(line.begin(), length, buffer);
    buffer[length] = '\n';
    return length + 1;
}

long PyqxIO::write(const char* text, long length) {
    const auto isWanted = [](int verbosity, int chatter) {
        // Verbosity 0 is silent at every chatter level. At chatter 10, a text of verbosity 10
        // appears and one of 25 doesn't.
        return verbosity != 0 && verbosity <= chatter;
    };
    if (isWanted(stream->conVerbose(), stream->conChatter)) output_->write(text, length).flush();
    if (logFile_ && isWanted(stream->logVerbose(), stream->logChatter)) writeLog(text, length);
    return length;
}

void PyqxIO::writeLog(const char* text, long length) {
    // A message may come while the interpreter has an error set, which isn't the log's.
    PyObject *type = nullptr, *value = nullptr, *trace = nullptr;
    PyErr_Fetch(&type, &value, &trace);
    const Object line(PyUnicode_DecodeUTF8(text, length, "surrogateescape"));
    const bool isWritten =
        line && PyFile_WriteObject(line.get(), logFile_.get(), Py_PRINT_RAW) == 0;
    PyErr_Restore(type, value, trace);
    // Reached after the earlier error is restored. The notice goes straight to the output stream,
    // since write would try the broken log again.
    if (isWritten) return;
    *output_ << "***Failed attempt to write to log file.\n***  Log file will be closed."
             << std::endl;
    tpout.closeLog();
    tperr.closeLog();
}

void PyqxIO::internalSetLogger(const std::string& name, bool isShared) {
    if (isShared) {
        const auto* output = dynamic_cast<PyqxIO*>(tpout.getChannel());
        if (output) logFile_ = pyzirvo::shared(output->logFile());
        return;
    }
    // The old file is let go first, so a failed opening leaves the channel without a log.
    logFile_.reset();
    const Object io(PyImport_ImportModule("io"));
    const Object path(PyUnicode_DecodeFSDefault(name.c_str()));
    if (io && path)
        logFile_.reset(PyObject_CallMethod(io.get(), "open", "Osissz", path.get(), "w", 1, "utf-8",
                                           "surrogateescape", nullptr));
    PyErr_Clear();
    if (!logFile_) throw LogFileOpenFailure(name);
}

void PyqxIO::internalCloseLog() {
    if (!logFile_) return;
    // Others may still write to it; scripts may also have closed it.
    const char* end = Py_REFCNT(logFile_.get()) == 1 ? "close" : "flush";
    const Object result(PyObject_CallMethod(logFile_.get(), end, nullptr));
    PyErr_Clear();
    logFile_.reset();
}

PyqxIO& outputChannel() { return dynamic_cast<PyqxIO&>(*tpout.getChannel()); }
