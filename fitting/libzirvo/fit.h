/// Fits of the models to the spectra, and chains of parameters that are about as likely.
#pragma once

#include <map>
#include <string>
#include <utility>
#include <valarray>
#include <vector>

#include "leastsquares/leastsquares.h"
#include "model.h"
#include "spectrum.h"
#include "statistics.h"
#include "tablefile.h"

#pragma GCC visibility push(default)
namespace zirvo {

using leastsquares::Matrix, leastsquares::Minimum, leastsquares::Residuals, leastsquares::Variable;

struct Chain {
    std::string fileName;
    int length = 0;  ///< rows
    int burn = 0;    ///< steps that were left out before the first
    std::string format() const { return "fits"; }
};

/// Of the spectrum whose identity has this address.
using NoticedChannels = std::pair<const void*, std::vector<bool>>;

class Fit {
public:
    enum class Query { ask = 0, yes = 1, no = 2 };

    /// All that isn't frozen or linked, of active models and gains.
    std::vector<Parameter*> parameters() const;
    double statistic() const;
    /// Always chi-squared.
    double testStatistic() const;
    /// Throws YellowAlert; the parameters are then as before.
    void perform();
    /// For parameters(), after a fit that still counts; else empty.
    Matrix covariance() const;
    /// With their steps for derivatives.
    std::vector<Variable> variables(const std::vector<Parameter*>& parameters) const;

    /// Runs from the parameters' values on, which stay, and writes and loads the chain. Needs a
    /// fit. Throws YellowAlert.
    void runChain(const std::string& fileName);

    std::string statisticName = "chi", methodName = "levenberg";
    static constexpr const char* testStatisticName = "chi";
    int iterations = 100;
    double precision = 1e-5;
    bool isBayesian = false;  ///< whether priors count
    Query query = Query::ask;

    std::map<std::string, Chain> chains;  ///< the loaded ones by file name
    int chainLength = 1000, chainBurn = 0;

private:
    /// For the noticed channels of all spectra.
    std::valarray<double> terms(const std::string& statisticName) const;
    std::valarray<double> priorTerms() const;
    std::valarray<double> withPriors(const std::valarray<double>& terms) const;
    /// The terms of the statistic, for any values that these parameters then get. What is measured
    /// counts as it is now, or most of a search would go into calculating that again.
    Residuals residualsOf(const std::vector<Parameter*>& parameters) const;
    /// Gives parameters back the values that they had before any fit, and returns what the last fit
    /// has left, if that differs. Where other channels have led them, as those without a source,
    /// there may be no way back. Does nothing if the last fit had all of these parameters and the
    /// same channels.
    std::vector<Variable> beginAgain(const std::vector<Parameter*>& parameters,
                                     const std::vector<NoticedChannels>& channels) const;
    /// The other variables are a further place to begin, if there are any.
    Minimum search(const std::vector<Parameter*>& parameters, const std::vector<Variable>& others);
    Matrix covarianceOf(const std::vector<Parameter*>& parameters,
                        const std::vector<bool>& isHeld) const;
    bool goesOn() const;
    Table walkAround(const std::vector<Parameter*>& free, const Matrix& factor) const;
    void report() const;

    std::vector<const Parameter*> fitted_;
    std::vector<NoticedChannels> fittedChannels_;
    Matrix covariance_;
};

/// The name of a parameter among those of all models, as for a column.
std::string uniqueName(const Parameter& parameter);

}  // namespace zirvo

namespace QXContainer {
extern zirvo::Fit* fit;
}
#pragma GCC visibility pop
