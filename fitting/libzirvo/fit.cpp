/*
 * Fits the free parameters of active models and gains to the noticed channels of all spectra, and
 * runs chains around the result. What was measured is collected once for a search, and the models
 * are evaluated anew for each set of values, which is set in the parameters themselves. A fit goes
 * from its checks over a scaling of the norms and the search to the covariance, from which the
 * errors come. Its parameters, channels and covariance are kept, as the next fit compares itself
 * with them and a chain takes its steps from them.
 */
#include "fit.h"

#include <algorithm>
#include <cmath>
#include <stdexcept>

#include "metropolis.h"
#include "parametervalues.h"
#include "streams.h"
#include "tablefile.h"

zirvo::Fit* QXContainer::fit = new zirvo::Fit;

namespace zirvo {
namespace {

/// For the noticed channels of all spectra, without a model. Throws YellowAlert.
std::vector<ChannelCounts> measuredFor(const Statistic& statistic) {
    std::vector<ChannelCounts> measured;
    for (const auto& spectrum : QXContainer::datasets->all()) {
        if (spectrum->correction.spectrum && !statistic.allowsCorrection)
            throw YellowAlert("The statistic " + std::string(statistic.name) +
                              " is for spectra without correction, but " + spectrum->raw().name +
                              " has one.");
        const double exposure = spectrum->raw().exposure;
        // The background is what the net rates leave out. With 5 counts/s, 4 of them net, and 100
        // s there are 500 counts and a background of 100.
        const RealArray counts = spectrum->rates() * exposure,
                        background = counts - spectrum->netRates() * exposure,
                        scales = spectrum->backgroundCountScales(),
                        errors = spectrum->netErrors() * exposure;
        // The last member, the model, stays 0 until withModels fills it into a copy.
        for (std::size_t i = 0; i < counts.size(); ++i)
            if (spectrum->isNoticed[i])
                measured.push_back({counts[i], background[i], scales[i], errors[i], 0});
    }
    return measured;
}

/// One value for each of these channels, with what the models predict now.
std::valarray<double> withModels(const std::vector<ChannelCounts>& measured,
                                 ChannelFunction function) {
    std::valarray<double> values(measured.size());
    // Runs over the noticed channels in the order of measuredFor. The spectra and their noticed
    // channels must be the same as when measured was made, or models would meet the counts of
    // other channels.
    std::size_t place = 0;
    for (const auto& spectrum : QXContainer::datasets->all()) {
        const RealArray model = spectrum->modelRates() * spectrum->raw().exposure;
        for (std::size_t i = 0; i < model.size(); ++i) {
            if (!spectrum->isNoticed[i]) continue;
            ChannelCounts channel = measured[place];
            channel.model = model[i];
            values[place++] = function(channel);
        }
    }
    return values;
}

// The interval is cut at the limits, while sigma stays whole. A value of 2 with sigma 3 and limits
// 0 and 10 gets 0 to 5, "at lower limit".
FitErrors errorsOf(const Parameter& parameter, double sigma) {
    const double value = parameter.value();
    // A value outside its limits widens them, so that the interval always holds the value.
    const double lowest = std::min(value, parameter.value('b'));
    const double highest = std::max(value, parameter.value('t'));
    // Written with a negation so that a NaN, as from the root of a negative variance, also ends
    // here. The -1 stands for no sigma.
    if (!(sigma > 0))
        return {-1, value, value, value > lowest && value < highest ? "undetermined" : "at limit"};
    const bool isLow = value - sigma<lowest, isHigh = value + sigma> highest;
    return {sigma, std::max(value - sigma, lowest), std::min(value + sigma, highest),
            isLow && isHigh ? "at both limits"
            : isLow         ? "at lower limit"
            : isHigh        ? "at upper limit"
                            : "ok"};
}

/// The free norms, or none if the flux can't be scaled by them alone.
std::vector<Parameter*> scalingNorms() {
    std::vector<Parameter*> norms;
    for (const Model* model : QXContainer::models->all())
        for (const Component& component : model->components()) {
            Parameter* norm = component.norm();
            if (!norm || !model->isActive() || norm->isLinked()) continue;
            // The flux of a frozen norm can't follow a common factor, so a single one in an active
            // model rules out the scaling. Linked norms are only passed over.
            if (norm->isFrozen()) return {};
            norms.push_back(norm);
        }
    return norms;
}

/// A fit that begins with about the right flux saves a third of its steps.
void scaleNorms() {
    const std::vector<Parameter*> norms = scalingNorms();
    // Each norm is clamped by itself, so one that meets a limit changes its ratio to the others.
    const auto set = [](Parameter* norm, double value) {
        norm->setValue(std::clamp(value, norm->value('b'), norm->value('t')));
    };
    // No factor leads away from 0.
    if (std::ranges::all_of(norms, [](const Parameter* norm) { return norm->value() == 0; }))
        for (Parameter* norm : norms) set(norm, 1);
    // The factor f with the least sum of (data - f * model)^2, both in units of the errors, is
    // sum(data * model) / sum(model^2). Data of 2 and 4 with a model of 1 and 2 give 10 / 5 = 2.
    double product = 0, square = 0;
    for (const auto& spectrum : QXContainer::datasets->all()) {
        const RealArray errors = spectrum->netErrors(), data = spectrum->netRates() / errors,
                        model = spectrum->modelRates() / errors;
        for (std::size_t i = 0; i < data.size(); ++i) {
            if (!spectrum->isNoticed[i]) continue;
            product += data[i] * model[i];
            square += model[i] * model[i];
        }
    }
    const double factor = product / square;
    // Without noticed channels, or with a model of 0, the factor is 0 / 0, and net rates below 0
    // can make it negative. The norms then stay as they are.
    if (!std::isfinite(factor) || factor <= 0) return;
    for (Parameter* norm : norms) set(norm, norm->value() * factor);
}

// Kept after a fit and compared by beginAgain, where another order of the spectra counts as a
// change, too.
std::vector<NoticedChannels> noticedChannels() {
    std::vector<NoticedChannels> channels;
    for (const auto& spectrum : QXContainer::datasets->all())
        channels.emplace_back(spectrum->identity.address(), spectrum->isNoticed);
    return channels;
}

/// Without a response, a model would count nothing in any channel, whatever its flux.
void requireResponses() {
    for (const auto& spectrum : QXContainer::datasets->all())
        if (!spectrum->firstResponse() && std::ranges::count(spectrum->isNoticed, true) > 0)
            throw YellowAlert("Spectrum " + std::to_string(spectrum->number) + ", " +
                              spectrum->raw().name + ", has no response to fit it with.");
}

/// Without its areas, a spectrum's model counts as if they were 1 cm2 everywhere.
void tellMissingFiles() {
    // These are only messages: the fit counts all the same. Just the first response of each
    // spectrum is looked at.
    for (const auto& spectrum : QXContainer::datasets->all()) {
        const RawSpectrum& raw = spectrum->raw();
        if (!spectrum->background.spectrum && !raw.background.empty())
            tcout << "The background of spectrum " << spectrum->number << ", " << raw.background
                  << ", isn't loaded: its counts are fitted as if they were the source's.\n";
        const Response* response = spectrum->response(1);
        if (response && !response->isDummy() && response->arfPath().empty() &&
            !response->holdsAreas())
            tcout << "Spectrum " << spectrum->number << " has no effective areas"
                  << (raw.area.empty() ? "" : ", as " + raw.area + " isn't loaded")
                  << ": fluxes are right only if its response holds them. If not, name their file "
                     "in ANCRFILE.\n";
    }
}

/// Whether there are errors that the counts don't tell. Many files also list those that they do.
bool hasOwnErrors(const RawSpectrum& spectrum) {
    if (spectrum.systematicVariances.max() > 0) return true;
    // Whole numbers of counts suggest errors that follow from the counts. A count of 250000.1
    // still passes as whole, as 0.1 is below 0.25, but 12.5 doesn't.
    const RealArray counts = spectrum.rates * spectrum.exposure;
    constexpr double rounding = 1e-6;  // of the single precision in files
    return !spectrum.isPoisson && std::ranges::any_of(counts, [](double count) {
        return count < 0 || std::abs(count - std::round(count)) > rounding * std::max(count, 1.0);
    });
}

// Backgrounds are looked at as well, since their errors would be left out just the same.
void tellOwnErrors() {
    const auto tell = [](const RawSpectrum& spectrum) {
        if (hasOwnErrors(spectrum))
            tcout << spectrum.name << " has errors of its own, which cash leaves out. "
                  << "The statistic chi takes them.\n";
    };
    for (const auto& spectrum : QXContainer::datasets->all()) {
        tell(spectrum->raw());
        if (spectrum->background.spectrum) tell(*spectrum->background.spectrum);
    }
}

}  // namespace

// A name of norm with the specifier 1:2 gives norm__1_2.
std::string uniqueName(const Parameter& parameter) {
    std::string specifier = parameter.specifier();
    std::ranges::replace(specifier, ':', '_');
    return parameter.name() + "__" + specifier;
}

// The order, models first and then slope and offset of each response, is also that of the rows of
// the covariance and the columns of a chain. Whoever changes it must keep all of them in step.
std::vector<Parameter*> Fit::parameters() const {
    std::vector<Parameter*> free;
    const auto add = [&](Parameter* parameter) {
        if (parameter && !parameter->isFrozen() && !parameter->isLinked())
            free.push_back(parameter);
    };
    for (const Model* model : QXContainer::models->all())
        if (model->isActive())
            for (const auto& parameter : model->parameters()) add(parameter.get());
    for (const Response* response : QXContainer::datasets->responses()) {
        add(response->slope());
        add(response->offset());
    }
    return free;
}

// The name must be a known one, as the result of findStatistic is used without a test.
std::valarray<double> Fit::terms(const std::string& name) const {
    const Statistic& statistic = *findStatistic(name);
    return withModels(measuredFor(statistic), statistic.term);
}

// Terms are squared and summed later, so a prior enters with its root: a prior statistic of 4
// gives the term 2. One below 0 counts as 0, which keeps the root real.
std::valarray<double> Fit::priorTerms() const {
    std::vector<double> terms;
    for (const Parameter* parameter : parameters())
        terms.push_back(std::sqrt(
            std::max(0.0, parameter->prior.statistic(parameter->value(), parameter->value('l')))));
    return {terms.data(), terms.size()};
}

// The priors follow the channels, one for each free parameter, so a search treats them like
// further channels.
std::valarray<double> Fit::withPriors(const std::valarray<double>& terms) const {
    if (!isBayesian) return terms;
    const std::valarray<double> priors = priorTerms();
    std::valarray<double> all(terms.size() + priors.size());
    std::ranges::copy(terms, std::begin(all));
    std::ranges::copy(priors, std::begin(all) + static_cast<long>(terms.size()));
    return all;
}

double Fit::statistic() const {
    std::valarray<double> terms = this->terms(statisticName);
    // The sum of an empty valarray is undefined. Without channels the priors don't count either.
    if (terms.size() == 0) return 0;
    terms = withPriors(terms);
    return (terms * terms).sum();
}

double Fit::testStatistic() const {
    const std::valarray<double> terms = this->terms(testStatisticName);
    return terms.size() == 0 ? 0 : (terms * terms).sum();
}

std::vector<Variable> Fit::variables(const std::vector<Parameter*>& parameters) const {
    const double share = QXContainer::models->proportionalDelta;
    std::vector<Variable> variables;
    for (const Parameter* parameter : parameters) {
        const double value = parameter->value();
        // Small enough for the derivative, and well above the rounding in single-precision models.
        const double step =
            (share > 0 ? share : 1e-5) * std::max(std::abs(value), parameter->value('d'));
        variables.push_back({value, std::min(value, parameter->value('b')),
                             std::max(value, parameter->value('t')), step});
    }
    return variables;
}

bool Fit::goesOn() const {
    if (query != Query::ask) return query == Query::yes;
    const std::string question = "The fit hasn't found its minimum in " +
                                 std::to_string(iterations) + " iterations. Continue? ";
    // What was told so far must appear before the question.
    tcout.flush();
    QXchannel* channel = tpin.getChannel();
    // At the end of input the answer is empty.
    const std::string answer = channel ? channel->prompts({question}).front() : "";
    return answer.starts_with('y') || answer.starts_with('Y');
}

std::vector<Variable> Fit::beginAgain(const std::vector<Parameter*>& parameters,
                                      const std::vector<NoticedChannels>& channels) const {
    const auto wasFitted = [&](const Parameter* parameter) {
        return std::ranges::count(fitted_, parameter) > 0;
    };
    // A fit of only some of the last fit's parameters also goes on from where they are.
    if (channels == fittedChannels_ && std::ranges::all_of(parameters, wasFitted)) return {};
    if (std::ranges::all_of(parameters, [](const Parameter* parameter) {
            return parameter->value() == parameter->givenValue();
        }))
        return {};
    // The order matters: what the last fit left is scaled and recorded first, and only then are
    // the given values put back. perform() scales those afterwards, so both places to begin have
    // about the right flux.
    scaleNorms();
    std::vector<Variable> left = variables(parameters);
    for (Parameter* parameter : parameters) parameter->setValue(parameter->givenValue());
    return left;
}

Residuals Fit::residualsOf(const std::vector<Parameter*>& parameters) const {
    const Statistic* statistic = findStatistic(statisticName);
    // The measured channels and the statistic are captured once, so later changes of either don't
    // reach this function. Each call leaves the parameters at the values it tried, and they must
    // be set before models and priors are evaluated.
    return [=, this, measured = measuredFor(*statistic)](const std::vector<double>& values) {
        setValues(parameters, values);
        return withPriors(withModels(measured, statistic->term));
    };
}

Minimum Fit::search(const std::vector<Parameter*>& parameters,
                    const std::vector<Variable>& others) {
    const Residuals residuals = residualsOf(parameters);
    Minimum minimum =
        leastsquares::minimise(variables(parameters), residuals, iterations, precision, others);
    // The search may have tried other values last. The next round also reads its start from the
    // parameters.
    setValues(parameters, minimum.values);
    // Each further round has the full number of iterations and takes over the damping, so it
    // needn't find that again. With Query::yes this lasts until the minimum is reached.
    while (!minimum.isReached && goesOn()) {
        minimum = leastsquares::descend(variables(parameters), residuals, iterations, precision,
                                        minimum.damping);
        setValues(parameters, minimum.values);
    }
    return minimum;
}

Matrix Fit::covarianceOf(const std::vector<Parameter*>& parameters,
                         const std::vector<bool>& isHeld) const {
    // The statistic's own terms grow too slowly where a channel has few counts.
    const Statistic& statistic = *findStatistic(statisticName);
    const std::vector<ChannelCounts> measured = measuredFor(statistic);
    // Calculated at the best values and then held fixed, so that the derivatives are those of the
    // models alone.
    const std::valarray<double> deviations = withModels(measured, statistic.deviation);
    const auto difference = [](const ChannelCounts& channel) { return channel.excessOfModel(); };
    // The derivatives move the parameters, which must be back at the minimum afterwards.
    const RestoredValues best(parameters);
    const auto residuals = [&](const std::vector<double>& values) {
        setValues(parameters, values);
        return withPriors(withModels(measured, difference) / deviations);
    };
    return leastsquares::covarianceAt(variables(parameters), isHeld, residuals);
}

void Fit::perform() {
    const std::vector<Parameter*> free = parameters();
    if (terms(statisticName).size() == 0)
        throw YellowAlert("There are no noticed channels to fit.");
    requireResponses();
    if (free.empty()) throw YellowAlert("There are no free parameters to fit.");
    // Whatever is thrown before dismiss() puts the old values back, even after beginAgain has
    // reset them.
    RestoredValues before(free);
    const std::vector<NoticedChannels> channels = noticedChannels();
    const std::vector<Variable> left = beginAgain(free, channels);
    scaleNorms();
    bool isReached = false;
    try {
        const Minimum minimum = search(free, left);
        isReached = minimum.isReached;
        covariance_ = covarianceOf(free, minimum.isHeld);
    } catch (const std::domain_error& error) {
        throw YellowAlert("The fit has failed. " + std::string(error.what()));
    }
    // Only now does the fit count, as the covariance has been found. After a failure the record of
    // the last fit is still whole.
    before.dismiss();
    fitted_.assign(free.begin(), free.end());
    fittedChannels_ = channels;
    // The diagonal holds variances in the order of free: 4 becomes a sigma of 2.
    for (std::size_t i = 0; i < free.size(); ++i)
        free[i]->errors = errorsOf(*free[i], std::sqrt(covariance_[i][i]));
    if (!isReached) tcout << "The fit was ended before its minimum.\n";
    report();
}

void Fit::report() const {
    for (const Parameter* parameter : fitted_) tcout << *parameter;
    tellMissingFiles();
    if (statisticName == "cash") tellOwnErrors();
    long channels = 0;
    for (const auto& spectrum : QXContainer::datasets->all())
        channels += std::ranges::count(spectrum->isNoticed, true);
    tcout << "Fit statistic " << statisticName << ": " << statistic() << " for " << channels
          << " channels and " << fitted_.size() << " free parameters" << std::endl;
}

Matrix Fit::covariance() const {
    const std::vector<Parameter*> now = parameters();
    // errorsOf always gives a state, so an empty one means that the errors of the fit no longer
    // stand. The order must match too, as the rows go by it.
    const bool isCurrent =
        std::ranges::equal(now, fitted_) &&
        std::ranges::none_of(now, [](const Parameter* p) { return p->errors.state.empty(); });
    return isCurrent ? covariance_ : Matrix();
}

Table Fit::walkAround(const std::vector<Parameter*>& free, const Matrix& factor) const {
    Table table{"CHAIN", {}, {{"BURN", chainBurn}, {"STATNAME", statisticName}}};
    for (const Parameter* parameter : free)
        table.columns.push_back({uniqueName(*parameter), "1D", parameter->unit(), {}});
    table.columns.push_back({"FIT_STATISTIC", "1D", "", {}});
    const Residuals residuals = residualsOf(free);
    // Steps beyond 'l' and 'h' count as impossible, and the models aren't evaluated there. A fit
    // keeps to 'b' and 't' instead.
    const auto statisticOf = [&](const std::vector<double>& values) -> double {
        for (std::size_t i = 0; i < free.size(); ++i)
            if (values[i] < free[i]->value('l') || values[i] > free[i]->value('h')) return INFINITY;
        const std::valarray<double> terms = residuals(values);
        return (terms * terms).sum();
    };
    // With a burn of 2 and a length of 3, the walk is to take 5 steps, and the first 2 give no
    // rows.
    int left = chainBurn;
    walk(valuesOf(free), factor, chainBurn + chainLength, statisticOf,
         [&](const std::vector<double>& values, double statistic) {
             if (left-- > 0) return;
             for (std::size_t i = 0; i < free.size(); ++i)
                 table.columns[i].values.push_back(values[i]);
             table.columns.back().values.push_back(statistic);
         });
    return table;
}

void Fit::runChain(const std::string& fileName) {
    // Tested first, or a long walk could end without a place for its rows.
    requireWritable(fileName);
    const std::vector<Parameter*> free = parameters();
    // The Cholesky factor of the covariance turns independent random numbers into steps that are
    // correlated like the parameters.
    const Matrix factor = leastsquares::choleskyFactor(covariance(), leastsquares::roundingShare);
    if (factor.empty())
        throw YellowAlert("A chain needs a fit before it, whose errors tell its steps.");
    const RestoredValues best(free);
    writeTable(fileName, walkAround(free, factor));
    const std::string path = plainName(fileName);
    // Entered only once the table is written. A chain of the same name is replaced.
    chains[path] = {path, chainLength, chainBurn};
}

}  // namespace zirvo
