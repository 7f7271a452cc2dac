/*
 * Makes the engine importable as the Python module _pyZirvo. On import the interpreter calls
 * PyInit__pyZirvo, which creates the module from the method table and then runs zirvoLibInit to
 * connect the engine's streams, register models and commands, seed the random numbers and set an
 * environment variable. The module is handed out only after this setup has succeeded; a
 * std::exception from it becomes an ImportError. From then on, calls from Python go through the
 * table straight to the _pyZirvo_ functions.
 */
#include <pthread.h>

#include <cstdlib>
#include <iostream>
#include <random>

#include "functions.h"
#include "libzirvo/commands.h"
#include "libzirvo/random.h"
#include "libzirvo/settings.h"
#include "pyqxio.h"

// Each entry gives the name that Python sees, the C++ function, the calling convention and the
// docstring. With METH_VARARGS a function gets its positional arguments as one tuple, even if it
// ignores them, and the interpreter refuses keyword arguments. Scripts find a function by the
// string and not by the C++ name, so the string must stay when the function is renamed. The
// interpreter reads up to the entry of nulls, so new entries belong above it. The module refers to
// this table, which therefore needs static storage.
PyMethodDef _PyZirvoMethods[] = {
    {"getFitSettings", _pyZirvo_getFitSettings, METH_VARARGS, "Get the current fit settings."},
    {"getStatistic", _pyZirvo_getStatistic, METH_VARARGS, "Get the fit statistic value."},
    {"getTestStatistic", _pyZirvo_getTestStatistic, METH_VARARGS, "Get the test statistic value."},
    {"setQuery", _pyZirvo_setQuery, METH_VARARGS, "Set the fit query value."},
    {"showFit", _pyZirvo_showFit, METH_VARARGS, "Call the Zirvo \"show fit\" function."},
    {"getChainByIndex", _pyZirvo_getChainByIndex, METH_VARARGS,
     "Get attributes of a loaded chain."},
    {"getChainManagerInfo", _pyZirvo_getChainManagerInfo, METH_VARARGS,
     "Get information from the ChainManager."},
    {"removeChainByName", _pyZirvo_removeChainByName, METH_VARARGS,
     "Unload chain identified by its filename."},
    {"showChain", _pyZirvo_showChain, METH_VARARGS, "Display current chain attributes."},
    {"showChainContainer", _pyZirvo_showChainContainer, METH_VARARGS,
     "Display info for AllChains."},
    {"createModel", _pyZirvo_createModel, METH_VARARGS, "Create a new model."},
    {"fluxCmd", _pyZirvo_fluxCmd, METH_VARARGS, "Zirvo flux command wrapper."},
    {"getArray", _pyZirvo_getArray, METH_VARARGS,
     "Get a model's flux or folded array for a given spectrum."},
    {"getComponentPars", _pyZirvo_getComponentPars, METH_VARARGS,
     "Return a parameter dictionary for a model component."},
    {"getModelFluxLuminCalc", _pyZirvo_getModelFluxLuminCalc, METH_VARARGS,
     "Get a model's most recent flux or lumin calculation."},
    {"getModelFromNameAndGroup", _pyZirvo_getModelFromNameAndGroup, METH_VARARGS,
     "Return a handle for a currently existing Zirvo Model object."},
    {"getModelSourceAssignments", _pyZirvo_getModelSourceAssignments, METH_VARARGS,
     "Get all active model/source assignments."},
    {"getModelTuple", _pyZirvo_getModelTuple, METH_VARARGS,
     "Get info from a currently existing Model object."},
    {"getSpectraForModel", _pyZirvo_getSpectraForModel, METH_VARARGS,
     "Get Model's associated spectrum numbers."},
    {"localModel", _pyZirvo_localModel, METH_VARARGS, "Load a local model library."},
    {"removeModels", _pyZirvo_removeModels, METH_VARARGS, "Remove one or all models."},
    {"showModel", _pyZirvo_showModel, METH_VARARGS,
     "Display information for a single Model object."},
    {"addPyComp", _pyZirvo_addPyComp, METH_VARARGS,
     "Add an Zirvo model component written in Python."},
    {"getParTuple", _pyZirvo_getParTuple, METH_VARARGS, "Return a tuple from a single parameter."},
    {"setParBayes", _pyZirvo_setParBayes, METH_VARARGS, "Set Bayes prior types and values."},
    {"setParFreeze", _pyZirvo_setParFreeze, METH_VARARGS, "Freeze or thaw a single parameter."},
    {"setParLink", _pyZirvo_setParLink, METH_VARARGS, "Set or remove a parameter link."},
    {"setPars", _pyZirvo_setPars, METH_VARARGS, "Set multiple parameters at a time."},
    {"setParsGlobal", _pyZirvo_setParsGlobal, METH_VARARGS,
     "Set multiple pars for multiple model objects."},
    {"setRespPars", _pyZirvo_setRespPars, METH_VARARGS,
     "Set multiple response parameters at a time."},
    {"showPar", _pyZirvo_showPar, METH_VARARGS, "Show all or a subset of parameters."},
    {"getArf", _pyZirvo_getArf, METH_VARARGS, "Get arf for response"},
    {"getChannelEnergies", _pyZirvo_getChannelEnergies, METH_VARARGS,
     "Get spectrum's energies from response."},
    {"getResponse", _pyZirvo_getResponse, METH_VARARGS, "Get a response for spectrum and source"},
    {"hasGainPars", _pyZirvo_hasGainPars, METH_VARARGS,
     "Return True if response has gain parameters."},
    {"setArf", _pyZirvo_setArf, METH_VARARGS, "Set or remove a response's arf"},
    {"setResponse", _pyZirvo_setResponse, METH_VARARGS, "Set a response for spectrum."},
    {"showResponse", _pyZirvo_showResponse, METH_VARARGS, "Display response information."},
    {"dataCmd", _pyZirvo_dataCmd, METH_VARARGS,
     "Pass string directly to Zirvo's data command handler."},
    {"doFakeit", _pyZirvo_doFakeit, METH_VARARGS, "Parse fakeit args and pass to Zirvo."},
    {"getBackgrnd", _pyZirvo_getBackgrnd, METH_VARARGS,
     "Return background information for a given spectrum."},
    {"getCornorm", _pyZirvo_getCornorm, METH_VARARGS, "Get the spectrum's correction scale"},
    {"getFluxLuminCalc", _pyZirvo_getFluxLuminCalc, METH_VARARGS,
     "Get spectrum's most recent flux or lumin calc."},
    {"getIgnoredChannels", _pyZirvo_getIgnoredChannels, METH_VARARGS,
     "Get the ignored channels array."},
    {"getIndexFromHandle", _pyZirvo_getIndexFromHandle, METH_VARARGS,
     "Get a spectrum's index number from its handle."},
    {"getNoticedChannels", _pyZirvo_getNoticedChannels, METH_VARARGS,
     "Get the indirect noticed array."},
    {"getNSpectra", _pyZirvo_getNSpectra, METH_VARARGS, "Get the number of loaded spectra."},
    {"getRate", _pyZirvo_getRate, METH_VARARGS, "Get the spectrum's net and total rates"},
    {"getSpectrum", _pyZirvo_getSpectrum, METH_VARARGS, "Get a spectrum from index number."},
    {"getSpectrumInvariants", _pyZirvo_getSpectrumInvariants, METH_VARARGS,
     "Collect invariant spectrum information."},
    {"readSpectrum", _pyZirvo_readSpectrum, METH_VARARGS, "Read a spectral data file."},
    {"setBackgrnd", _pyZirvo_setBackgrnd, METH_VARARGS, "Set a spectrum object's background."},
    {"showAllData", _pyZirvo_showAllData, METH_VARARGS, "Call the Zirvo \"show data\" function."},
    {"showData", _pyZirvo_showData, METH_VARARGS, "Show a single Spectrum object."},
    {"clearCommands", _pyZirvo_clearCommands, METH_VARARGS,
     "Remove all user-entered plot commands."},
    {"getplotSettings", _pyZirvo_getplotSettings, METH_VARARGS,
     "Get a particular setplot attribute."},
    {"getplotValues", _pyZirvo_getplotValues, METH_VARARGS, "Get array of X or Y plotted values."},
    {"identifyUnits", _pyZirvo_identifyUnits, METH_VARARGS,
     "Determine whether string is a valid energy or wavelength unit."},
    {"setPerHz", _pyZirvo_setPerHz, METH_VARARGS, "Set the isWavePerHz flag for y-axis display."},
    {"setplotCmd", _pyZirvo_setplotCmd, METH_VARARGS, "Zirvo setplot command wrapper."},
    {"showPlot", _pyZirvo_showPlot, METH_VARARGS, "Wrapper for Zirvo show plot."},
    {"doPlot", _pyZirvo_doPlot, METH_VARARGS, "Display the plot."},
    {"closeLog", _pyZirvo_closeLog, METH_VARARGS, "Close the Zirvo log file."},
    {"getChatter", _pyZirvo_getChatter, METH_VARARGS, "Get the console or log chatter level."},
    {"setChatter", _pyZirvo_setChatter, METH_VARARGS, "Set the console or log chatter level."},
    {"getLog", _pyZirvo_getLog, METH_VARARGS, "Get the currently opened log file."},
    {"setLog", _pyZirvo_setLog, METH_VARARGS, "Open and set an Zirvo log file."},
    {"doTclout", _pyZirvo_doTclout, METH_VARARGS, "Call the tclout command handler."},
    {"getAbund", _pyZirvo_getAbund, METH_VARARGS, "Get abundance table setting."},
    {"getModelStringValues", _pyZirvo_getModelStringValues, METH_VARARGS,
     "Get the entire model string database."},
    {"getParallel", _pyZirvo_getParallel, METH_VARARGS, "Get the number of parallel processes."},
    {"getPropDelta", _pyZirvo_getPropDelta, METH_VARARGS, "Get the proportional fit delta value."},
    {"setModelStringValues", _pyZirvo_setModelStringValues, METH_VARARGS,
     "Set the entire mdoel string database"},
    {"getXsect", _pyZirvo_getXsect, METH_VARARGS,
     "Get the name of the photoelectric absorption cross-section"},
    {"showXset", _pyZirvo_showXset, METH_VARARGS, "Show Xset settings."},
    {"doZirvoCmd", _pyZirvo_doZirvoCmd, METH_VARARGS, "Generic Zirvo handler function wrapper"},
    {nullptr, nullptr, 0, nullptr},
};

// Prepares the engine for the whole process. The standard channels come first, so that they are in
// place when the later steps run. A std::exception thrown here reaches the catch in
// PyInit__pyZirvo, and the import fails.
void zirvoLibInit() {
    // The channels live as long as the process.
    QXstream::defineChannel(tpin, new PyqxIO(&std::cin, &std::cout), -32768);
    // A tied stream is flushed before input is read, so a prompt written to tcout is visible
    // before the engine waits for the answer.
    tcin.tie(&tcout);
    // The output channels get a null where tpin gets std::cin, as nothing is read through them.
    QXstream::defineChannel(tpout, new PyqxIO(nullptr, &std::cout), 1024);
    // Errors go to std::cerr, so they stay apart when a script's standard output is redirected.
    QXstream::defineChannel(tperr, new PyqxIO(nullptr, &std::cerr), 0);
    zirvo::registerModels();
    QXGlobal::createStdInterfaceCmdMap();
    // The lambda captures nothing, which lets it convert to the plain function pointer that
    // pthread_atfork takes. Each run asks std::random_device for another number instead of using
    // the first seed again.
    const auto seed = [] { zirvo::seedRandom(std::random_device()()); };
    // Seeds this process itself; the handler registered next runs only in a child, right after the
    // fork.
    seed();
    // Or processes that simulate side by side would all draw the same.
    pthread_atfork(nullptr, nullptr, seed);
    // The environment keeps the pointer.
    static std::string program =
        "ZIRVO_CURRENT=" + std::string(std::getenv("ZOVTAQ")) + "/bin/zirvo";
    // putenv takes a pointer to characters that aren't const, hence data() of a string that isn't
    // const either. With ZOVTAQ set to /opt/zirvo the entry reads
    // ZIRVO_CURRENT=/opt/zirvo/bin/zirvo. Assigning to program later could free or alter memory
    // that the environment still uses.
    putenv(program.data());
}

// The interpreter finds this function by its name, which is PyInit_ followed by the module's name,
// and that name begins with an underscore of its own. To rename the module, change the function
// and the string in the definition together.
PyObject* PyInit__pyZirvo() {
    // Static, because the module keeps a pointer to its definition. The size of -1 tells the
    // interpreter that the module has its state in globals, and so can't be set up separately for
    // sub-interpreters.
    static PyModuleDef definition = {PyModuleDef_HEAD_INIT,
                                     "_pyZirvo",
                                     nullptr,
                                     -1,
                                     _PyZirvoMethods,
                                     nullptr,
                                     nullptr,
                                     nullptr,
                                     nullptr};
    // Held in an Object so that the reference is given back if the setup below fails.
    pyzirvo::Object module(PyModule_Create(&definition));
    // The interpreter has set its error already, and null passes it on. Calling owned would throw
    // Raised instead, which isn't a std::exception and would arise outside the try block.
    if (!module) return nullptr;
    try {
        // Runs after the module exists, so a failure to create it leaves the streams and the
        // environment untouched.
        zirvoLibInit();
    } catch (const std::exception& error) {
        // A C++ exception must not travel through the interpreter's C code. It becomes a Python
        // error, and the null returned tells the interpreter to raise it.
        PyErr_SetString(PyExc_ImportError, error.what());
        return nullptr;
    }
    // The interpreter takes over the reference, so the Object must let go of it without a
    // decrement.
    return module.release();
}
