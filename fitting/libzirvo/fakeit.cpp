#include <algorithm>
#include <functional>
#include <map>
#include <set>

#include "arithmetic/poisson.h"
#include "commands.h"
#include "libzwutils_2.7/outputs.h"
#include "random.h"
#include "spectrumtable.h"
#include "tablefile.h"
#include "words.h"

using namespace zirvo;

namespace {

/// The command's words up to the first "&", and the answers, each of which begins with one.
struct Request {
    bool isWritten = true;
    int count = 0;                           ///< of spectra, if that is more than are loaded
    std::map<int, std::string> backgrounds;  ///< by the spectrum's number
    std::vector<std::string> answers;
};

Request requestIn(const QXGlobal::Words& words) {
    Request request;
    auto word = words.begin() + 1;
    if (word != words.end() && *word == "nowrite") {
        request.isWritten = false;
        ++word;
    }
    while (word != words.end() && *word != "&") {
        const int number = countIn(*word++);
        request.count = std::max(request.count, number);
        if (word != words.end() && *word != "&") request.backgrounds[number] = *word++;
    }
    for (; word != words.end(); ++word) {
        if (*word == "&")
            request.answers.emplace_back();
        else
            request.answers.back() += *word;
    }
    return request;
}

/// Gives one answer after the other; "/" is an empty one, as are those that are missing.
class Answers {
public:
    explicit Answers(const std::vector<std::string>& answers) : answers_(answers) {}
    std::string next() {
        if (place_ == answers_.size()) return "";
        const std::string& answer = answers_[place_++];
        return answer == "/" ? "" : answer;
    }

private:
    const std::vector<std::string>& answers_;
    std::size_t place_ = 0;
};

/// "1000,,200": exposure, correction scale and the background's exposure; each may be missing.
struct Exposures {
    double exposure, correctionScale, background;
};

void readExposures(const std::string& text, Exposures& exposures) {
    std::size_t place = 0;
    for (double* value : {&exposures.exposure, &exposures.correctionScale, &exposures.background}) {
        const std::size_t end = std::min(text.find(',', place), text.size());
        if (end > place) *value = numberIn(text.substr(place, end - place));
        place = std::min(end + 1, text.size());
    }
    if (!(exposures.exposure > 0 && exposures.background > 0))
        throw YellowAlert("An exposure must be above 0.");
}

constexpr std::size_t dummyChannels = 1000;
constexpr double usualExposure = 1000;

std::unique_ptr<Response> responseFor(std::size_t channels, const std::string& file,
                                      const std::string& area) {
    if (file.empty()) return std::make_unique<Response>(1, channels ? channels : dummyChannels);
    auto response = std::make_unique<Response>(1, channels, file);
    if (!area.empty()) response->setArf(area);
    return response;
}

std::unique_ptr<SpectralData> newSpectrum(std::unique_ptr<Response> response) {
    const std::size_t channels = response->channelEnergies().low.size();
    RawSpectrum raw;
    raw.firstChannel = response->firstChannel();
    raw.exposure = usualExposure;
    raw.rates = raw.variances = raw.systematicVariances = RealArray(channels);
    raw.areaScale = raw.backScale = RealArray(1, channels);
    raw.grouping.assign(channels, 0);
    raw.isBad.assign(channels, false);
    auto spectrum = std::make_unique<SpectralData>(std::move(raw));
    spectrum->setResponse(1, std::move(response));
    return spectrum;
}

RealArray counts(const RealArray& expected, bool isNoisy) {
    if (!isNoisy) return expected;
    RealArray counts(expected.size());
    poisson::Deviates deviates;
    for (std::size_t i = 0; i < counts.size(); ++i)
        counts[i] = deviates.draw(std::max(expected[i], 0.0), uniformDeviate);
    return counts;
}

void setCounts(RawSpectrum& raw, const RealArray& expectedRates, double exposure, bool isNoisy) {
    raw.file.reset();
    raw.exposure = exposure;
    raw.expectedRates = expectedRates;
    raw.rates = counts(expectedRates * exposure, isNoisy) / exposure;
    raw.isPoisson = true;
    raw.variances = raw.rates / exposure;
    raw.systematicVariances = 0;
}

/// A simulated spectrum before it takes the place of the other counts.
struct Simulated {
    SpectralData* spectrum;
    RawSpectrum raw;
    std::unique_ptr<RawSpectrum> background;
};

std::string backgroundName(const std::string& name) {
    const std::size_t point = name.rfind('.');
    const std::size_t end =
        point == name.npos || name.find('/', point) != name.npos ? name.size() : point;
    return zwutils::madeUpName(name.substr(0, end) + "_bkg" + name.substr(end));
}

Simulated simulate(SpectralData& spectrum, const std::string& name, const std::string& exposureText,
                   bool isNoisy) {
    Simulated result{&spectrum, spectrum.raw(), nullptr};
    const RawSpectrum* background = spectrum.background.spectrum.get();
    Exposures exposures{result.raw.exposure, result.raw.correctionScale,
                        background ? background->exposure : 1};
    readExposures(exposureText, exposures);
    RealArray expected = spectrum.rawModelRates() + spectrum.likelyBackgroundRates();
    if (const RawSpectrum* correction = spectrum.correction.spectrum.get())
        expected += exposures.correctionScale * correction->rates;
    setCounts(result.raw, expected, exposures.exposure, isNoisy);
    const Response& response = *spectrum.firstResponse();
    result.raw.name = plainName(name);
    result.raw.correctionScale = exposures.correctionScale;
    result.raw.correction = spectrum.correction.path;
    result.raw.response = response.path();
    result.raw.area = response.arfPath();
    result.raw.background = "";
    if (!background) return result;
    result.background = std::make_unique<RawSpectrum>(*background);
    setCounts(*result.background, background->likelyRates(), exposures.background, isNoisy);
    result.background->name = result.raw.background = backgroundName(result.raw.name);
    return result;
}

/// Checks all before it writes any.
void write(const std::vector<Simulated>& spectra, const std::vector<std::string>& names) {
    std::vector<std::pair<std::string, const RawSpectrum*>> files;
    for (std::size_t i = 0; i < spectra.size(); ++i) {
        files.emplace_back(names[i], &spectra[i].raw);
        if (spectra[i].background)
            files.emplace_back(backgroundName(names[i]), spectra[i].background.get());
    }
    std::set<std::string> paths;
    for (const auto& [name, raw] : files) {
        requireWritable(name);
        if (!paths.insert(plainName(name)).second)
            throw YellowAlert("Two simulated spectra can't both be written to " + name + ".");
    }
    for (const auto& [name, raw] : files) writeTable(name, spectrumTable(*raw));
}

/// What a failure takes back, the last first.
class Undo {
public:
    ~Undo() {
        for (auto step = steps_.rbegin(); step != steps_.rend(); ++step) (*step)();
    }
    void add(std::function<void()> step) { steps_.push_back(std::move(step)); }
    void dismiss() { steps_.clear(); }

private:
    std::vector<std::function<void()>> steps_;
};

/// The loaded spectra, and those to be added, with a response and the background that was asked
/// for.
class Participants {
public:
    Participants(const Request& request, Answers& answers) {
        const int loaded = static_cast<int>(QXContainer::datasets->numberOfSpectra());
        for (int number = 1; number <= std::max(loaded, request.count); ++number) {
            SpectralData* spectrum = QXContainer::datasets->lookup(number);
            if (!spectrum) {
                added_.push_back(newSpectrum(nextResponse(0, answers)));
                spectrum = added_.back().get();
                spectrum->number = number;
            } else if (!spectrum->firstResponse()) {
                spectrum->setResponse(1, nextResponse(spectrum->raw().rates.size(), answers));
                undo_.add([=] { spectrum->setResponse(1, nullptr); });
            }
            const auto background = request.backgrounds.find(number);
            if (background != request.backgrounds.end())
                setBackground(*spectrum, background->second);
            if (number > loaded) takeScales(*spectrum);
            all_.push_back(spectrum);
        }
        if (all_.empty()) throw YellowAlert("There is no spectrum to simulate.");
    }

    const std::vector<SpectralData*>& all() const { return all_; }
    void join() {
        undo_.dismiss();
        for (auto& spectrum : added_)
            QXContainer::datasets->put(QXContainer::datasets->numberOfSpectra() + 1,
                                       std::move(spectrum));
    }

private:
    /// A loaded spectrum is always asked for an area too, a new one only behind a response.
    static std::unique_ptr<Response> nextResponse(std::size_t channels, Answers& answers) {
        const std::string file = answers.next();
        const std::string area = file.empty() && channels == 0 ? "" : answers.next();
        return responseFor(channels, file, area);
    }

    void setBackground(SpectralData& spectrum, const std::string& path) {
        const auto old = std::make_shared<Attached>(std::move(spectrum.background));
        undo_.add([=, &spectrum] { spectrum.background = std::move(*old); });
        spectrum.setAttached(spectrum.background, path);
    }

    /// A new spectrum comes from the same area and part of the sky as its background.
    static void takeScales(SpectralData& spectrum) {
        const RawSpectrum* background = spectrum.background.spectrum.get();
        if (!background) return;
        RawSpectrum raw = spectrum.raw();
        raw.exposure = background->exposure;
        raw.areaScale = background->areaScale;
        raw.backScale = background->backScale;
        raw.hasOneAreaScale = background->hasOneAreaScale;
        raw.hasOneBackScale = background->hasOneBackScale;
        spectrum.replace(std::move(raw));
    }

    std::vector<std::unique_ptr<SpectralData>> added_;
    Undo undo_;
    std::vector<SpectralData*> all_;
};

}  // namespace

int QXGlobal::doFakeit(const Words& words) {
    return carriedOut([&] {
        const Request request = requestIn(words);
        if (QXContainer::models->all().empty()) throw YellowAlert("A simulation needs a model.");
        Answers answers(request.answers);
        Participants participants(request, answers);
        const bool isNoisy = answers.next() != "n";
        const std::string prefix = answers.next();
        std::vector<Simulated> simulated;
        std::vector<std::string> names;
        for (SpectralData* spectrum : participants.all()) {
            const std::string name = answers.next();
            const std::string number = std::to_string(names.size() + 1);
            names.push_back(!name.empty()
                                ? name
                                : zwutils::madeUpName(prefix + "simulated_" + number + ".pha"));
            simulated.push_back(simulate(*spectrum, names.back(), answers.next(), isNoisy));
        }
        if (request.isWritten) write(simulated, names);
        for (Simulated& result : simulated) {
            if (result.background)
                result.spectrum->background = {result.raw.background, std::move(result.background)};
            result.spectrum->replace(std::move(result.raw));
        }
        participants.join();
    });
}
