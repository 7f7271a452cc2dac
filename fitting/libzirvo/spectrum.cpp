/*
 * Turns spectrum files into rates per channel and keeps the loaded spectra. readSpectrum loads and
 * checks a record, brings its rows into channel order through ChannelRows and converts counts and
 * errors to rates and variances in a RawSpectrum. SpectralData joins that with the Channels made
 * from its grouping; it works out rates in the file's channels and then sums them over each group.
 * DataContainer owns the spectra, and its changes end in renumber, which gives numbers from 1 and
 * tells the shared model container how many data groups there are.
 */
#include "spectrum.h"

#include <algorithm>
#include <cmath>
#include <span>

#include "fitscalls/fitscalls.h"
#include "spectralfile.h"
#include "streams.h"
#include "text/text.h"

zirvo::DataContainer* QXContainer::datasets = new zirvo::DataContainer;

namespace zirvo {
namespace {

// An empty string is the one sign of a missing file that setAttached and the printing test for.
std::string fileOrNothing(const std::string& name) { return text::isNone(name) ? "" : name; }

bool isKeyword(fitsfile* file, const char* name) {
    return fitscalls::readKey<std::string>(file, name).has_value();
}

/// Also where each row has a list of its own length.
bool hasSeveralInRow(fitsfile* file, const char* name) {
    // CFITSIO gives the number of values in a cell, and a negative type for a column of
    // variable-length lists. Without the column both stay 0 and the answer is false, so readRecord
    // can ask for COUNTS and RATE alike.
    int status = 0, type = 0;
    long values = 0;
    if (const int column = fitscalls::findColumn(file, name))
        fits_get_coltype(file, column, &type, &values, nullptr, &status);
    return values > 1 || type < 0;
}

/// Where a record holds each channel: in the row that has its number, or behind the file's rows
/// when it leaves the channel out.
class ChannelRows {
public:
    /// Throws YellowAlert when the numbers don't fit.
    ChannelRows(const PhaRecord& record, std::size_t rows, const std::string& path)
        : rowCount_(rows), rows_(record.ChannelNumbers.size(), missing) {
        // Taking the first rows needs at least that many channel numbers; readSpectrum limits rows
        // to the number of channels.
        const auto numbers = std::span(record.ChannelNumbers).first(rows);
        const long lowest = rows == 0 ? record.FirstChannel : std::ranges::min(numbers);
        // With all channels there, their own numbers tell more than a keyword, which may be wrong.
        first_ = rows == rows_.size() ? lowest : std::min(lowest, record.FirstChannel);
        // With 4 channels from 0 on and rows numbered 0, 2 and 3, rows_ becomes {0, missing, 1,
        // 2}. A second row for channel 2, or one for channel 4, throws. The difference can't be
        // negative, as first_ is at most the lowest number.
        for (std::size_t row = 0; row < rows; ++row) {
            const auto channel = static_cast<std::size_t>(numbers[row] - first_);
            if (channel >= rows_.size() || rows_[channel] != missing)
                throw YellowAlert("The spectrum " + path + " has " + std::to_string(rows_.size()) +
                                  " channels from " + std::to_string(first_) + " on, so row " +
                                  std::to_string(row + 1) + " can't be for " +
                                  std::to_string(numbers[row]) + ".");
            rows_[channel] = row;
        }
        // Channels left over get the places behind the file's rows: in the example, channel 1 gets
        // 3. This counts the parameter up, while rowCount_ keeps the file's number for isMissing
        // to compare with.
        for (std::size_t& row : rows_)
            if (row == missing) row = rows++;
    }

    long first() const { return first_; }
    bool isMissing(std::size_t channel) const { return rows_[channel] >= rowCount_; }

    template <typename Array>
    Array ordered(const auto& values) const {
        // The values must reach behind the file's rows, with one for each channel, because rows_
        // points there for the missing ones.
        Array result(rows_.size());
        for (std::size_t i = 0; i < rows_.size(); ++i) result[i] = values[rows_[i]];
        return result;
    }

private:
    static constexpr std::size_t missing = -1;

    std::size_t rowCount_;
    std::vector<std::size_t> rows_;
    long first_;
};

/// The record of a file that holds a spectrum to fit, with a channel in each row.
PhaRecord readRecord(const SpectralFile& file, const std::string& path) {
    PhaRecord record;
    const int status = loadSpectrum(file, 0, &record);
    // Only a missing keyword is named; any other failure is told as a missing spectrum.
    file.requireExtension(status, status == KEY_NO_EXIST ? "keyword DETCHANS" : "spectrum");
    if (!fitscalls::findColumn(file, "COUNTS") && !fitscalls::findColumn(file, "RATE"))
        file.require(COL_NOT_FOUND, "column COUNTS or RATE");
    for (const char* column : {"CHANNEL", "COUNTS", "RATE"})
        if (hasSeveralInRow(file, column))
            throw YellowAlert("The file " + path +
                              " has a spectrum in each row; it must have a channel there.");
    if (record.NumberChannels < 1) file.require(1, "channels");
    // Written as a negation so that NaN fails too. Rates and errors are later divided by the
    // exposure.
    if (!(record.ExposureTime > 0)) file.require(1, "EXPOSURE above 0");
    return record;
}

/// The exposure is known by then.
void setRates(const PhaRecord& record, const ChannelRows& rows, RawSpectrum& raw) {
    raw.rates = rows.ordered<RealArray>(record.ChannelValues);
    raw.variances = rows.ordered<RealArray>(record.StatError);
    // From here on these are variances, which add up when channels are grouped; standard
    // deviations don't.
    raw.variances *= raw.variances;
    // Errors that are all 0 count as not given, so the counts must tell them.
    raw.isPoisson = record.PoissonErrors || raw.variances.max() == 0;
    if (record.Hduclas3 != "RATE") {
        raw.rates /= raw.exposure;
        raw.variances /= raw.exposure * raw.exposure;
    }
    // Needs the rates, so it follows the division above. 100 counts in 50 s give a rate of 2 and a
    // variance of 2 / 50 = 0.04; its root 0.2 is sqrt(100) / 50.
    if (raw.isPoisson) raw.variances = raw.rates / raw.exposure;
    // The systematic error is a fraction of the rate: 0.05 at 2 counts/s is 0.1, with a variance
    // of 0.01.
    RealArray systematicErrors = rows.ordered<RealArray>(record.SysError) * raw.rates;
    systematicErrors[systematicErrors != systematicErrors] = 0;  // undefined ones are NaN
    raw.systematicVariances = systematicErrors * systematicErrors;
}

}  // namespace

RawSpectrum readSpectrum(const std::string& path) {
    const SpectralFile file(path);
    const PhaRecord record = readRecord(file, path);
    const std::size_t channels = record.NumberChannels;
    int status = 0;
    const std::size_t fileRows = fitscalls::countRows(file, &status);
    // Rows beyond the number of channels are left out; with fewer rows, the other channels are
    // missing.
    const ChannelRows rows(record, std::min(fileRows, channels), path);
    RawSpectrum raw;
    raw.name = path;
    raw.file = file.use();
    raw.firstChannel = rows.first();
    raw.exposure = record.ExposureTime;
    raw.correctionScale = record.CorrectionScale;
    setRates(record, rows, raw);
    raw.areaScale = rows.ordered<RealArray>(record.AreaScaling);
    raw.backScale = rows.ordered<RealArray>(record.BackScaling);
    // Some files have a 0 where nobody has measured it.
    raw.backScale[raw.backScale == 0.0] = 1;
    // A keyword decides even if there is a column too. spectrumTable writes the scale back in the
    // same form.
    raw.hasOneAreaScale = isKeyword(file, "AREASCAL") || !fitscalls::findColumn(file, "AREASCAL");
    raw.hasOneBackScale = isKeyword(file, "BACKSCAL") || !fitscalls::findColumn(file, "BACKSCAL");
    raw.grouping = rows.ordered<std::vector<int>>(record.Grouping);
    raw.isBad = rows.ordered<std::vector<bool>>(record.Quality);
    // A channel without a row is bad whatever the record has as its quality, which keeps its whole
    // group from being noticed at first.
    for (std::size_t i = 0; i < channels; ++i)
        if (rows.isMissing(i)) raw.isBad[i] = true;
    raw.background = fileOrNothing(record.Backfile);
    raw.correction = fileOrNothing(record.Corrfile);
    raw.response = fileOrNothing(record.Respfile);
    raw.area = fileOrNothing(record.Ancrfile);
    return raw;
}

Channels::Channels(const std::vector<int>& grouping) {
    // Anything but -1 begins a channel, and so does the first entry even if it is -1. {1, -1, -1,
    // 0, 1, -1} gives the beginnings 0, 3, 4 and, with the end added below, 6: three channels.
    // That end lets begin(i + 1) work for the last channel too.
    for (std::size_t i = 0; i < grouping.size(); ++i)
        if (i == 0 || grouping[i] != -1) begins_.push_back(i);
    begins_.push_back(grouping.size());
}

RealArray Channels::sums(const RealArray& raw) const {
    RealArray sums(size());
    for (std::size_t i = 0; i < size(); ++i)
        for (std::size_t k = begins_[i]; k < begins_[i + 1]; ++k) sums[i] += raw[k];
    return sums;
}

RealArray Channels::firsts(const RealArray& raw) const {
    RealArray firsts(size());
    for (std::size_t i = 0; i < size(); ++i) firsts[i] = raw[begins_[i]];
    return firsts;
}

// raw_ is declared before channels_ and thus filled before its grouping is read here.
SpectralData::SpectralData(RawSpectrum raw, int group)
    : dataGroup(group), raw_(std::move(raw)), channels_(raw_.grouping) {
    // One bad channel of the file is enough to leave out the whole group.
    for (std::size_t i = 0; i < channels_.size(); ++i) {
        const auto begin = raw_.isBad.begin() + static_cast<long>(channels_.begin(i));
        const auto end = raw_.isBad.begin() + static_cast<long>(channels_.begin(i + 1));
        isNoticed.push_back(std::find(begin, end, true) == end);
    }
}

// The channels, the noticed ones, the attached spectra and the responses stay, so the new arrays
// must have as many values as the old ones.
void SpectralData::replace(RawSpectrum raw) { raw_ = std::move(raw); }

void SpectralData::setAttached(Attached& place, const std::string& path) {
    // Built aside and moved into place last, so that a file that can't be read or doesn't fit
    // leaves the earlier one attached.
    Attached attached{path, nullptr};
    if (!path.empty()) {
        attached.spectrum = std::make_unique<RawSpectrum>(readSpectrum(path));
        if (attached.spectrum->rates.size() != raw_.rates.size())
            throw YellowAlert("The spectrum " + path + " has " +
                              std::to_string(attached.spectrum->rates.size()) + " channels, " +
                              raw_.name + " has " + std::to_string(raw_.rates.size()) + ".");
    }
    place = std::move(attached);
}

// Takes any spectrum with this one's file channels and groups it the same way. Where the counts
// tell the error, or none is given, the variance is that of the group's summed counts, but at
// least that of one count: none in 50 s give 1 / 2500, an error of 0.02 counts/s. Systematic
// variances come on top.
RealArray SpectralData::errors(const RawSpectrum& spectrum) const {
    RealArray variances = channels_.sums(spectrum.variances);
    const RealArray poisson = channels_.sums(spectrum.rates) / spectrum.exposure;
    // No counts say little about how many there could be: as much as one.
    const double least = 1 / (spectrum.exposure * spectrum.exposure);
    for (std::size_t i = 0; i < variances.size(); ++i)
        if (spectrum.isPoisson || variances[i] == 0) variances[i] = std::max(poisson[i], least);
    return std::sqrt(variances + channels_.sums(spectrum.systematicVariances));
}

// Needs a background; callers check that first. With equal area scales, a backScale of 0.01 here
// and 0.05 there gives 0.2. readSpectrum has replaced a backScale of 0, so that ratio stays
// finite. Where both area scales are 0, the quotient is NaN until it is set to 0 below.
RealArray SpectralData::backgroundScales() const {
    const RawSpectrum& other = *background.spectrum;
    RealArray scales = raw_.backScale / other.backScale * raw_.areaScale / other.areaScale;
    // In a gap of the detector, the background has no area either.
    scales[raw_.areaScale == 0.0] = 0;
    return scales;
}

RealArray SpectralData::rawBackgroundRates() const {
    if (!background.spectrum) return RealArray(raw_.rates.size());
    return background.spectrum->rates * backgroundScales();
}

RealArray SpectralData::likelyBackgroundRates() const {
    if (!background.spectrum) return RealArray(raw_.rates.size());
    return background.spectrum->likelyRates() * backgroundScales();
}

RealArray SpectralData::netRates() const {
    RealArray net = rates() - backgroundRates();
    if (correction.spectrum)
        net -= raw_.correctionScale * channels_.sums(correction.spectrum->rates);
    return net;
}

RealArray SpectralData::netErrors() const {
    const RealArray own = errors(raw_);
    if (!background.spectrum) return own;
    const RealArray scales = backgroundScales();
    // Scaled before the sum, since the scales may differ within a group, and squared because these
    // are variances.
    const RealArray variances =
        background.spectrum->variances + background.spectrum->systematicVariances;
    return std::sqrt(own * own + channels_.sums(variances * scales * scales));
}

RealArray SpectralData::backgroundCountScales() const {
    RealArray means(channels_.size());
    if (!background.spectrum) return means;
    // Scales for rates become scales for counts with the ratio of the exposures.
    const RealArray scales = backgroundScales() * (raw_.exposure / background.spectrum->exposure);
    const RealArray sums = channels_.sums(scales), squares = channels_.sums(scales * scales);
    // A mean in which each scale is its own weight: 0.2 and 0.4 give 0.2 / 0.6 = 0.33, and equal
    // scales give themselves. It is the variance of the scaled background over its mean if the
    // file's channels have equal counts. A group without area keeps 0.
    for (std::size_t i = 0; i < means.size(); ++i)
        if (sums[i] > 0) means[i] = squares[i] / sums[i];
    return means;
}

RealArray SpectralData::rawModelRates(const Model& model) const {
    // A source without a response adds nothing, so the prediction is all zeros.
    const Response* response = this->response(model.sourceNumber());
    if (!response) return RealArray(raw_.rates.size());
    const RealArray flux = model.flux(response->energies(), static_cast<int>(number));
    return response->fold(flux) * raw_.areaScale;
}

RealArray SpectralData::rawModelRates() const {
    RealArray rates(raw_.rates.size());
    for (const Model* model : models()) rates += rawModelRates(*model);
    return rates;
}

std::vector<const Model*> SpectralData::models() const {
    std::vector<const Model*> models;
    for (const auto& response : responses_) {
        if (!response) continue;
        // A source can have a response and yet no model for this data group; it is then skipped.
        const std::string name =
            QXContainer::models->lookupModelForSource(response->sourceNumber());
        if (const Model* model = QXContainer::models->lookup(name, dataGroup))
            models.push_back(model);
    }
    return models;
}

Response* SpectralData::response(unsigned source) const {
    return source >= 1 && source <= responses_.size() ? responses_[source - 1].get() : nullptr;
}

// source counts from 1. A null response removes the one there; nulls at the end are then dropped,
// so the size of responses_ is the highest source with a response, which numberOfSources relies
// on.
void SpectralData::setResponse(unsigned source, std::unique_ptr<Response> response) {
    if (responses_.size() < source) responses_.resize(source);
    responses_[source - 1] = std::move(response);
    while (!responses_.empty() && !responses_.back()) responses_.pop_back();
}

Response* SpectralData::firstResponse() const {
    const auto found =
        std::ranges::find_if(responses_, [](const auto& response) { return response != nullptr; });
    return found == responses_.end() ? nullptr : found->get();
}

ChannelEnergies SpectralData::energies() const {
    const Response* response = firstResponse();
    return response ? energies(*response) : ChannelEnergies();
}

ChannelEnergies SpectralData::energies(const Response& response) const {
    ChannelEnergies energies;
    const auto& [low, high] = response.channelEnergies();
    for (std::size_t i = 0; i < channels_.size(); ++i) {
        // Energies may fall as channel numbers rise, so either end of the group can hold its
        // lowest or highest one. No group is empty, so last is never before first.
        const std::size_t first = channels_.begin(i), last = channels_.begin(i + 1) - 1;
        energies.low.push_back(std::min(low[first], low[last]));
        energies.high.push_back(std::max(high[first], high[last]));
    }
    return energies;
}

std::ostream& operator<<(std::ostream& stream, const SpectralData& spectrum) {
    const auto fileOf = [](const std::string& path) { return path.empty() ? "none" : path; };
    stream << "Spectrum " << spectrum.number << "  " << spectrum.raw().name << "  data group "
           << spectrum.dataGroup << "\n  " << spectrum.channels().size() << " channels, "
           << std::ranges::count(spectrum.isNoticed, true) << " noticed; exposure "
           << spectrum.raw().exposure << " s\n  background " << fileOf(spectrum.background.path)
           << "; correction " << fileOf(spectrum.correction.path) << '\n';
    for (const auto& response : spectrum.responses())
        if (response)
            stream << "  source " << response->sourceNumber() << ": response "
                   << (response->isDummy() ? "dummy" : response->path()) << ", area "
                   << fileOf(response->arfPath()) << '\n';
    return stream;
}

SpectralData* DataContainer::lookup(std::size_t number) const {
    return number >= 1 && number <= spectra_.size() ? spectra_[number - 1].get() : nullptr;
}

void DataContainer::put(std::size_t number, std::unique_ptr<SpectralData> spectrum) {
    // A number beyond the end doesn't leave a gap: 7 with three spectra makes it the fourth.
    // Replacing destroys the old spectrum, and pointers to it from lookup dangle.
    if (number > spectra_.size())
        spectra_.push_back(std::move(spectrum));
    else
        spectra_.at(number - 1) = std::move(spectrum);
    renumber();
}

// The number must be that of a spectrum. Those behind it move down by one.
void DataContainer::remove(std::size_t number) {
    spectra_.erase(spectra_.begin() + static_cast<long>(number) - 1);
    renumber();
}

void DataContainer::clear() {
    spectra_.clear();
    renumber();
}

// Reads each dataGroup, so that must be set before a spectrum is put in.
void DataContainer::renumber() {
    unsigned number = 0;
    for (const auto& spectrum : spectra_) spectrum->number = ++number;
    QXContainer::models->setGroupCount(numberOfGroups());
}

unsigned DataContainer::numberOfSources() const {
    std::size_t sources = spectra_.empty() ? 0 : 1;
    for (const auto& spectrum : spectra_) sources = std::max(sources, spectrum->responses().size());
    return static_cast<unsigned>(sources);
}

// The highest group in use, even if lower ones have no spectrum.
int DataContainer::numberOfGroups() const {
    int groups = 0;
    for (const auto& spectrum : spectra_) groups = std::max(groups, spectrum->dataGroup);
    return groups;
}

// The spectra keep owning these; the pointers last only until a response or its spectrum is
// replaced or removed.
std::vector<Response*> DataContainer::responses() const {
    std::vector<Response*> responses;
    for (const auto& spectrum : spectra_)
        for (const auto& response : spectrum->responses())
            if (response) responses.push_back(response.get());
    return responses;
}

}  // namespace zirvo
