#include <algorithm>

#include "commands.h"
#include "fitscalls/fitscalls.h"
#include "gain.h"
#include "text/text.h"
#include "words.h"

using namespace zirvo;

namespace {

std::string fileIn(const std::string& word) { return text::isNone(word) ? "" : word; }

/// The name of a file that a spectrum names. Whoever made that mustn't learn who opens it, as the
/// server of an address would, or have it wait for the standard input.
const std::string& onDisk(const std::string& name) {
    if (fitscalls::leavesDisk(name))
        throw YellowAlert("The spectrum names " + name + ", which isn't a file on disk.");
    return name;
}

/// With the files that the spectrum names, as far as they can be read: a missing one is told, and
/// can be given later.
std::unique_ptr<SpectralData> load(const std::string& path, int group) {
    auto spectrum = std::make_unique<SpectralData>(readSpectrum(path), group);
    const RawSpectrum& raw = spectrum->raw();
    carriedOut([&] { spectrum->setAttached(spectrum->background, onDisk(raw.background)); });
    carriedOut([&] { spectrum->setAttached(spectrum->correction, onDisk(raw.correction)); });
    if (raw.response.empty()) return spectrum;
    carriedOut([&] {
        auto response = std::make_unique<Response>(1, raw.rates.size(), onDisk(raw.response));
        carriedOut([&] { response->setArf(onDisk(raw.area)); });
        spectrum->setResponse(1, std::move(response));
    });
    return spectrum;
}

void loadInto(const std::string& place, const std::string& file) {
    const Numbers numbers = numbersIn(place);
    DataContainer& datasets = *QXContainer::datasets;
    const SpectralData* old = datasets.lookup(numbers.first);
    if (numbers.first < 1 || numbers.first > static_cast<int>(datasets.numberOfSpectra()) + 1)
        throw YellowAlert("The next spectrum has the number " +
                          std::to_string(datasets.numberOfSpectra() + 1) + ", not " +
                          std::to_string(numbers.first) + ".");
    if (text::isNone(file)) {
        datasets.remove(spectrumOf(numbers.first).number);
        return;
    }
    const int usual = old ? old->dataGroup : 1;
    const int group = numbers.scope.empty() ? usual : countIn(numbers.scope);
    if (group < 1 || group > datasets.numberOfGroups() + 1)
        throw YellowAlert("The next data group is " +
                          std::to_string(datasets.numberOfGroups() + 1) + ", not " +
                          std::to_string(group) + ".");
    datasets.put(numbers.first, load(file, group));
}

int setAttached(const QXGlobal::Words& words, Attached SpectralData::* place) {
    return carriedOut([&] {
        requireWords(words, 3, 3, words[0] + " NUMBER FILE");
        SpectralData& spectrum = spectrumOf(countIn(words[1]));
        spectrum.setAttached(spectrum.*place, fileIn(words[2]));
    });
}

}  // namespace

int QXGlobal::doData(const Words& words) {
    return carriedOut([&] {
        if (words.size() == 2 && text::isNone(words[1])) {
            QXContainer::datasets->clear();
            return;
        }
        if (words.size() < 3 || words.size() % 2 == 0)
            throw YellowAlert("The command is: data [GROUP:]NUMBER FILE ..., or data none");
        for (std::size_t i = 1; i < words.size(); i += 2) loadInto(words[i], words[i + 1]);
    });
}

int QXGlobal::doBackgrnd(const Words& words) {
    return setAttached(words, &SpectralData::background);
}

int QXGlobal::doCorfile(const Words& words) {
    return setAttached(words, &SpectralData::correction);
}

int QXGlobal::doResponse(const Words& words) {
    return carriedOut([&] {
        requireWords(words, 3, 3, "response SOURCE:NUMBER FILE");
        const auto [source, spectrum] = responsePlaceIn(words[1]);
        const std::string file = fileIn(words[2]);
        std::unique_ptr<Response> response;
        if (!file.empty())
            response = std::make_unique<Response>(source, spectrum.raw().rates.size(), file);
        spectrum.setResponse(source, std::move(response));
    });
}

namespace {

Response& responseIn(const std::string& word) {
    const auto [source, spectrum] = responsePlaceIn(word);
    Response* response = spectrum.response(source);
    if (!response) throw YellowAlert("There is no response " + word + ".");
    return *response;
}

}  // namespace

int QXGlobal::doArf(const Words& words) {
    return carriedOut([&] {
        requireWords(words, 3, 3, "arf SOURCE:NUMBER FILE");
        responseIn(words[1]).setArf(fileIn(words[2]));
    });
}

int QXGlobal::doDummy(const Words& words) {
    return carriedOut([&] {
        requireWords(words, 2, 2, "dummy SOURCE:NUMBER");
        const auto [source, spectrum] = responsePlaceIn(words[1]);
        spectrum.setResponse(source,
                             std::make_unique<Response>(source, spectrum.raw().rates.size()));
    });
}

int QXGlobal::doGain(const Words& words) {
    return carriedOut([&] {
        requireWords(words, 3, 4, "gain SOURCE:NUMBER SLOPE OFFSET, or gain SOURCE:NUMBER none");
        Response& response = responseIn(words[1]);
        if (text::isNone(words[2])) {
            response.removeGain();
            return;
        }
        requireWords(words, 4, 4, "gain SOURCE:NUMBER SLOPE OFFSET");
        const int number =
            response.slope() ? response.slope()->number() : nextGainNumber(response.sourceNumber());
        response.setGain(numberIn(words[2]), numberIn(words[3]), number);
    });
}

int QXGlobal::doIgnore(const Words& words) {
    return carriedOut([&] {
        if (words.size() < 2)
            throw YellowAlert("The command is: " + words[0] + " NUMBER:FIRST-LAST");
        for (std::size_t i = 1; i < words.size(); ++i) {
            const Numbers range = numbersIn(words[i]);
            SpectralData& spectrum = spectrumOf(range.scope.empty() ? 1 : countIn(range.scope));
            const int last = std::min(range.last, static_cast<int>(spectrum.isNoticed.size()));
            for (int channel = std::max(range.first, 1); channel <= last; ++channel)
                spectrum.isNoticed[channel - 1] = words[0] == "notice";
        }
    });
}
