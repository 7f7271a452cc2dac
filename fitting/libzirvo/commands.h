/// The engine's commands. Each takes its words, the command's own first, and returns 0, or -1 after
/// an error, which it has told.
#pragma once

#include <functional>
#include <map>
#include <string>
#include <vector>

#pragma GCC visibility push(default)
namespace QXGlobal {

using Words = std::vector<std::string>;

// Spectra. Files are named; "none" takes one away.

int doData(const Words& words);      ///< data [GROUP:]NUMBER FILE ... | none
int doBackgrnd(const Words& words);  ///< backgrnd NUMBER FILE
int doCorfile(const Words& words);   ///< corfile NUMBER FILE
int doResponse(const Words& words);  ///< response SOURCE:NUMBER FILE
int doArf(const Words& words);       ///< arf SOURCE:NUMBER FILE
int doDummy(const Words& words);     ///< dummy SOURCE:NUMBER
int doGain(const Words& words);      ///< gain SOURCE:NUMBER SLOPE OFFSET | none
int doIgnore(const Words& words);    ///< ignore, or notice, NUMBER:FIRST-LAST ...
int doFakeit(const Words& words);    ///< see fakeit.h

// Models. A parameter is named "3" or, with its model, "m2:3", and "2-4" are several; that of a
// gain has its source there.

/// model [SOURCE:NAME] EXPRESSION [& VALUE] ... [& /*] | NAME none | clear
int doModel(const Words& words);
int doLmod(const Words& words);  ///< lmod PACKAGE [FOLDER]
int doLoad(const Words& words);  ///< load LIBRARY
/// The text is "PARAMETER VALUE [& VALUE ...]", as Parameter::modify takes values. Throws
/// YellowAlert and changes nothing for a parameter that isn't there.
void doNewpar(const std::string& text, bool isResponse);
int doFreeze(const Words& words);  ///< freeze PARAMETER ..., or rfreeze for gains
int doThaw(const Words& words);    ///< thaw, or rthaw
int doUntie(const Words& words);   ///< untie, or runtie
/// bayes PARAMETER cons | exp MEAN | jeffreys | gauss MEAN SIGMA, with r before a gain's number; or
/// bayes on | off
int doBayes(const Words& words);
/// flux LOW HIGH, or lumin LOW HIGH REDSHIFT, for energies in keV
int doFlux(const Words& words);

// Fits

int doFit(const Words& words);        ///< fit
int doStatistic(const Words& words);  ///< statistic NAME
int doMethod(const Words& words);     ///< method NAME [ITERATIONS [PRECISION]]
int doChain(const Words& words);      ///< chain length N | burn N | run FILE

// Plots, settings and answers

int doSetplot(const Words& words);  ///< setplot KEY VALUE ... | command TEXT
/// What to plot, such as "data", in one panel each. Asks for plot commands afterwards if it is
/// interactive. Throws YellowAlert.
void commonPlotHandler(const Words& words, bool isInteractive);
int doXset(const Words& words);  ///< xset [delta SHARE | KEY VALUE]
int doShow(const Words& words);  ///< show data | model | par [PARAMETER ...] | fit | plot | control
/// tclout param PARAMETER: its value, step and limits, or its link, as newpar takes them.
int doTclout(const Words& words, std::string& answer);

extern std::map<std::string, std::function<int(const Words&)>> stdInterfaceCmdMap;
void createStdInterfaceCmdMap();

}  // namespace QXGlobal
#pragma GCC visibility pop
