/*
 * Lets scripts open and close the log, set how much is printed, and run an engine command by its
 * name. The log hangs on two streams, tpout and tperr, which are opened and closed as a pair,
 * while outputChannel().logFile() tells whether one is open. Both chatter levels are fields of
 * tpout alone.
 */
#include "functions.h"
#include "libzirvo/commands.h"
#include "pyqxio.h"
#include "pyqxutils.h"

using namespace pyzirvo;

namespace {

void closeLogs() {
    tpout.closeLog();
    tperr.closeLog();
}

/// The console's level, or with another selector than 0 the log's.
int& chatterOf(int selector) { return selector == 0 ? tpout.conChatter : tpout.logChatter; }

}  // namespace

PyObject* _pyZirvo_closeLog(PyObject*, PyObject*) {
    return call([] {
        if (outputChannel().logFile()) {
            // The logs close before the message goes out, so the message is printed when the log
            // is already gone.
            closeLogs();
            tcout << "Log file closed.";
        } else {
            tcout << "No log file is currently open.";
        }
        tcout << std::endl;
        return 0;
    });
}

PyObject* _pyZirvo_getChatter(PyObject*, PyObject* arguments) {
    return call([&] {
        int selector = 0;
        parse(arguments, "i", "Programmer Error: Parsing getChatter", &selector);
        return chatterOf(selector);
    });
}

PyObject* _pyZirvo_setChatter(PyObject*, PyObject* arguments) {
    return call([&] {
        int selector = 0, level = 0;
        parse(arguments, "ii", "Programmer Error: Parsing setChatter", &selector, &level);
        return chatterOf(selector) = level;
    });
}

PyObject* _pyZirvo_getLog(PyObject*, PyObject*) {
    return call([] {
        PyObject* const file = outputChannel().logFile();
        // A null result would tell the interpreter that an Exception is set, so None has to stand
        // for a missing log.
        return shared(file ? file : Py_None);
    });
}

PyObject* _pyZirvo_setLog(PyObject*, PyObject* arguments) {
    return call([&] {
        const char* name = nullptr;
        parse(arguments, "s", "Programmer Error: Parsing setLog arguments.", &name);
        if (outputChannel().logFile()) {
            closeLogs();
            tcout << "Will no longer write to previously opened log file." << std::endl;
        }
        tcout << "Logging to file: " << name << std::endl;
        try {
            // Both streams get the same file name. If either call throws, the script sees one
            // Failure with that name in place of the original error.
            tpout.setLogger(name, false);
            tperr.setLogger(name, true);
        } catch (const std::exception&) {
            throw Failure("Error: Unable to set log file: " + std::string(name));
        }
        return shared(outputChannel().logFile());
    });
}

PyObject* _pyZirvo_doZirvoCmd(PyObject*, PyObject* arguments) {
    return call([&] {
        const std::vector<std::string> words = commandOf(arguments);
        // With no words the lookup is made with an empty name, because front() must not be called
        // on an empty vector.
        const std::string name = words.empty() ? "" : words.front();
        const auto command = QXGlobal::stdInterfaceCmdMap.find(name);
        if (command == QXGlobal::stdInterfaceCmdMap.end())
            throw Failure("Programmer Error: Unable to make function call for " + name);
        // The command gets all the words, its own name included as the first.
        if (command->second(words) != 0) throw Failure("Error executing command: " + name);
        return 0;
    });
}
