/// The functions that scripts see. The interpreter calls them with the module and a tuple of
/// arguments; a null result says that an Exception is set.
#pragma once

#define PY_SSIZE_T_CLEAN
#include <Python.h>

#pragma GCC visibility push(default)
extern "C" {

// The interpreter finds the functions through this array, so one without an entry here can't be
// called from Python. Python reads it up to an entry of nulls, which has to stay last.
extern PyMethodDef _PyZirvoMethods[];

/// Brings the engine up. What it throws ends the import.
void zirvoLibInit();
// On import Python looks for a symbol made of "PyInit_" and the module's name, here _pyZirvo. The
// name, the C linkage and the default visibility set above therefore have to stay.
PyObject* PyInit__pyZirvo();

// Fits and chains

PyObject* _pyZirvo_getFitSettings(PyObject* module, PyObject* arguments);
PyObject* _pyZirvo_getStatistic(PyObject* module, PyObject* arguments);
PyObject* _pyZirvo_getTestStatistic(PyObject* module, PyObject* arguments);
// Takes one character: 'o' to ask, 'y' for yes, 'n' for no.
PyObject* _pyZirvo_setQuery(PyObject* module, PyObject* arguments);
PyObject* _pyZirvo_showFit(PyObject* module, PyObject* arguments);
// Takes a number from 1 up to the count of loaded chains; another one raises an Exception.
PyObject* _pyZirvo_getChainByIndex(PyObject* module, PyObject* arguments);
PyObject* _pyZirvo_getChainManagerInfo(PyObject* module, PyObject* arguments);
// Takes the chain's file name. The result is 0, or -1 if no such chain is loaded, so the caller
// has to look at it.
PyObject* _pyZirvo_removeChainByName(PyObject* module, PyObject* arguments);
// Takes the script's chain object, not a number or a file name.
PyObject* _pyZirvo_showChain(PyObject* module, PyObject* arguments);
PyObject* _pyZirvo_showChainContainer(PyObject* module, PyObject* arguments);

// Models

PyObject* _pyZirvo_createModel(PyObject* module, PyObject* arguments);
// Takes a flag, nonzero for "flux" and 0 for "lumin", and a list of the words that follow the
// command's name.
PyObject* _pyZirvo_fluxCmd(PyObject* module, PyObject* arguments);
// Takes a model handle, a spectrum's number and a flag. With 0 it gives the model's flux on the
// energies of the response, otherwise the model's rates in the noticed channels, so the two
// results can differ in length.
PyObject* _pyZirvo_getArray(PyObject* module, PyObject* arguments);
PyObject* _pyZirvo_getComponentPars(PyObject* module, PyObject* arguments);
// Gives the stored values of the model's last calculation and starts no new one. A nonzero flag
// selects flux, 0 luminosity.
PyObject* _pyZirvo_getModelFluxLuminCalc(PyObject* module, PyObject* arguments);
// Takes a name, empty for the unnamed model, and a data group. The result is a handle, as
// getModelTuple, getArray and showModel expect it.
PyObject* _pyZirvo_getModelFromNameAndGroup(PyObject* module, PyObject* arguments);
// Gives a dictionary from source numbers to model names. Sources without a model are left out, and
// the unnamed model appears as an empty text.
PyObject* _pyZirvo_getModelSourceAssignments(PyObject* module, PyObject* arguments);
PyObject* _pyZirvo_getModelTuple(PyObject* module, PyObject* arguments);
PyObject* _pyZirvo_getSpectraForModel(PyObject* module, PyObject* arguments);
PyObject* _pyZirvo_localModel(PyObject* module, PyObject* arguments);
// Takes one model's name; an empty one sends "model clear" instead.
PyObject* _pyZirvo_removeModels(PyObject* module, PyObject* arguments);
PyObject* _pyZirvo_showModel(PyObject* module, PyObject* arguments);

// Components written in Python

PyObject* _pyZirvo_addPyComp(PyObject* module, PyObject* arguments);

// Parameters

PyObject* _pyZirvo_getParTuple(PyObject* module, PyObject* arguments);
PyObject* _pyZirvo_setParBayes(PyObject* module, PyObject* arguments);
PyObject* _pyZirvo_setParFreeze(PyObject* module, PyObject* arguments);
PyObject* _pyZirvo_setParLink(PyObject* module, PyObject* arguments);
PyObject* _pyZirvo_setPars(PyObject* module, PyObject* arguments);
PyObject* _pyZirvo_setParsGlobal(PyObject* module, PyObject* arguments);
PyObject* _pyZirvo_setRespPars(PyObject* module, PyObject* arguments);
PyObject* _pyZirvo_showPar(PyObject* module, PyObject* arguments);

// Responses

PyObject* _pyZirvo_getArf(PyObject* module, PyObject* arguments);
PyObject* _pyZirvo_getChannelEnergies(PyObject* module, PyObject* arguments);
PyObject* _pyZirvo_getResponse(PyObject* module, PyObject* arguments);
PyObject* _pyZirvo_hasGainPars(PyObject* module, PyObject* arguments);
PyObject* _pyZirvo_setArf(PyObject* module, PyObject* arguments);
PyObject* _pyZirvo_setResponse(PyObject* module, PyObject* arguments);
PyObject* _pyZirvo_showResponse(PyObject* module, PyObject* arguments);

// Spectra

PyObject* _pyZirvo_dataCmd(PyObject* module, PyObject* arguments);
// Takes the list of settings, a flag for noise, a prefix and a flag that is nonzero when no files
// are to be written.
PyObject* _pyZirvo_doFakeit(PyObject* module, PyObject* arguments);
PyObject* _pyZirvo_getBackgrnd(PyObject* module, PyObject* arguments);
PyObject* _pyZirvo_getCornorm(PyObject* module, PyObject* arguments);
PyObject* _pyZirvo_getFluxLuminCalc(PyObject* module, PyObject* arguments);
PyObject* _pyZirvo_getIgnoredChannels(PyObject* module, PyObject* arguments);
PyObject* _pyZirvo_getIndexFromHandle(PyObject* module, PyObject* arguments);
PyObject* _pyZirvo_getNoticedChannels(PyObject* module, PyObject* arguments);
PyObject* _pyZirvo_getNSpectra(PyObject* module, PyObject* arguments);
PyObject* _pyZirvo_getRate(PyObject* module, PyObject* arguments);
PyObject* _pyZirvo_getSpectrum(PyObject* module, PyObject* arguments);
PyObject* _pyZirvo_getSpectrumInvariants(PyObject* module, PyObject* arguments);
PyObject* _pyZirvo_readSpectrum(PyObject* module, PyObject* arguments);
PyObject* _pyZirvo_setBackgrnd(PyObject* module, PyObject* arguments);
PyObject* _pyZirvo_showAllData(PyObject* module, PyObject* arguments);
PyObject* _pyZirvo_showData(PyObject* module, PyObject* arguments);

// Plots

PyObject* _pyZirvo_clearCommands(PyObject* module, PyObject* arguments);
PyObject* _pyZirvo_getplotSettings(PyObject* module, PyObject* arguments);
PyObject* _pyZirvo_getplotValues(PyObject* module, PyObject* arguments);
PyObject* _pyZirvo_identifyUnits(PyObject* module, PyObject* arguments);
PyObject* _pyZirvo_setPerHz(PyObject* module, PyObject* arguments);
PyObject* _pyZirvo_setplotCmd(PyObject* module, PyObject* arguments);
PyObject* _pyZirvo_showPlot(PyObject* module, PyObject* arguments);
PyObject* _pyZirvo_doPlot(PyObject* module, PyObject* arguments);

// Text and log

PyObject* _pyZirvo_closeLog(PyObject* module, PyObject* arguments);
PyObject* _pyZirvo_getChatter(PyObject* module, PyObject* arguments);
// Takes the selector, 0 for the console and another value for the log, then the level, which is
// also the result.
PyObject* _pyZirvo_setChatter(PyObject* module, PyObject* arguments);
// The result is None while no log is open.
PyObject* _pyZirvo_getLog(PyObject* module, PyObject* arguments);
// Closes a log that is still open before it turns to the new one, and gives the new log's file
// object.
PyObject* _pyZirvo_setLog(PyObject* module, PyObject* arguments);

// Settings

PyObject* _pyZirvo_doTclout(PyObject* module, PyObject* arguments);
PyObject* _pyZirvo_getAbund(PyObject* module, PyObject* arguments);
PyObject* _pyZirvo_getModelStringValues(PyObject* module, PyObject* arguments);
PyObject* _pyZirvo_getParallel(PyObject* module, PyObject* arguments);
PyObject* _pyZirvo_getPropDelta(PyObject* module, PyObject* arguments);
PyObject* _pyZirvo_setModelStringValues(PyObject* module, PyObject* arguments);
PyObject* _pyZirvo_getXsect(PyObject* module, PyObject* arguments);
PyObject* _pyZirvo_showXset(PyObject* module, PyObject* arguments);

// Any command

PyObject* _pyZirvo_doZirvoCmd(PyObject* module, PyObject* arguments);
}
#pragma GCC visibility pop
