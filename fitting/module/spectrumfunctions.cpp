/*
 * Loads spectra and their backgrounds or corrections for Python, and reports their contents, rates
 * and channels. Loading goes through the engine's commands, after which the result is looked up
 * again by the spectrum's number. Some functions get a spectrum by number through parseSpectrum or
 * spectrumAt, others by handle through parseHandle. Sums of rates cover only the noticed channels,
 * while the invariant tuples are built without regard to what is noticed. A background or
 * correction is reported in the channels of the spectrum that it belongs to.
 */
#include <cmath>

#include "functions.h"
#include "libzirvo/commands.h"
#include "pyqxutils.h"
#include "text/text.h"

using namespace pyzirvo;
using zirvo::Attached;
using zirvo::RawSpectrum;
using zirvo::SpectralData;

namespace {

/// One number where it counts for all channels.
Object scaleOf(const SpectralData& owner, const RealArray& scales, bool isOne) {
    // With a single scale the first element speaks for the rest, and Python gets a float instead
    // of a tuple.
    return isOne ? toPython(static_cast<double>(scales[0]))
                 : tupleOf(owner.channels().firsts(scales));
}

/// What doesn't change in a spectrum, or in a background, in the channels of its owner.
Object invariantsTuple(const SpectralData& owner, const RawSpectrum& spectrum,
                       const std::string& file) {
    // Python reads seven values by position: file, rates, errors, whether the errors are Poisson,
    // exposure, area scale and back scale. The channels come from owner even if spectrum is its
    // background, so both tuples can be compared channel by channel.
    return record(file, tupleOf(owner.channels().sums(spectrum.rates)),
                  tupleOf(owner.errors(spectrum)), spectrum.isPoisson, spectrum.exposure,
                  scaleOf(owner, spectrum.areaScale, spectrum.hasOneAreaScale),
                  scaleOf(owner, spectrum.backScale, spectrum.hasOneBackScale));
}

// For functions whose one argument is the spectrum's number; parseHandle below does the same for a
// handle.
SpectralData& parseSpectrum(PyObject* arguments, const char* message) {
    unsigned number = 0;
    parse(arguments, "I", message, &number);
    return spectrumAt(number);
}

SpectralData& parseHandle(PyObject* arguments, const char* message) {
    PyObject* handle = nullptr;
    parse(arguments, "O", message, &handle);
    return spectrumOf(handle);
}

// Values {1, 2, 4} with the middle channel ignored give 5. The array must have no more elements
// than isNoticed, which is read at the same index; an empty one gives 0.
double noticedSum(const SpectralData& spectrum, const RealArray& values) {
    double sum = 0;
    for (std::size_t i = 0; i < values.size(); ++i)
        if (spectrum.isNoticed[i]) sum += values[i];
    return sum;
}

/// From 1.
Object channelsThatAre(const SpectralData& spectrum, bool isNoticed) {
    // If only the second of three channels is ignored, true gives [1, 3] and false gives [2]. The
    // two lists together name each channel once.
    std::vector<std::size_t> channels;
    for (std::size_t i = 0; i < spectrum.isNoticed.size(); ++i)
        if (spectrum.isNoticed[i] == isNoticed) channels.push_back(i + 1);
    return listOf(channels);
}

}  // namespace

PyObject* _pyZirvo_readSpectrum(PyObject*, PyObject* arguments) {
    return call([&] {
        const char* file = nullptr;
        // The z format lets None through as null, so that a missing name and a blank one get the
        // same message below.
        parse(arguments, "z", "Filename parsing error", &file);
        if (!file || text::trimmed(file).empty())
            throw Failure("Error: Data file name is required.");
        // One past the last spectrum, so the file is added and doesn't replace a loaded one: with
        // 2 spectra it becomes number 3. The number is kept, because the new spectrum is fetched
        // by it after loading.
        const std::size_t next = QXContainer::datasets->numberOfSpectra() + 1;
        // For doData only a negative status is a failure, unlike the commands for backgrounds and
        // corrections, where anything but 0 is one.
        if (QXGlobal::doData({"data", std::to_string(next), file}) < 0)
            throw Failure("Error while attempting to load data from " + std::string(file));
        return handleOf(spectrumAt(static_cast<unsigned>(next)).identity);
    });
}

PyObject* _pyZirvo_dataCmd(PyObject*, PyObject* arguments) {
    return call([&] {
        // Zero and positive results count as success here too, as in readSpectrum.
        if (QXGlobal::doData(commandOf(arguments, {"data"})) < 0)
            throw Failure("Data Command Error");
        return 1;
    });
}

PyObject* _pyZirvo_showAllData(PyObject*, PyObject*) {
    return call([] {
        QXGlobal::doShow({"show", "data"});
        return 1;
    });
}

PyObject* _pyZirvo_getNSpectra(PyObject*, PyObject*) {
    return call([] { return QXContainer::datasets->numberOfSpectra(); });
}

PyObject* _pyZirvo_getSpectrum(PyObject*, PyObject* arguments) {
    return call([&] {
        return handleOf(
            parseSpectrum(arguments, "Error: Spectrum index must be a positive integer.").identity);
    });
}

PyObject* _pyZirvo_getIndexFromHandle(PyObject*, PyObject* arguments) {
    return call([&] {
        return parseHandle(arguments, "Programmer Error: Cannot get spectrum object handle.")
            .number;
    });
}

PyObject* _pyZirvo_getSpectrumInvariants(PyObject*, PyObject* arguments) {
    return call([&] {
        const SpectralData& spectrum =
            parseSpectrum(arguments, "Error: Spectrum index must be a positive integer.");
        // For the spectrum itself the file name comes from its raw data; for a background it is
        // the path under which that was attached.
        return invariantsTuple(spectrum, spectrum.raw(), spectrum.raw().name);
    });
}

PyObject* _pyZirvo_showData(PyObject*, PyObject* arguments) {
    return call([&] {
        const SpectralData& spectrum =
            parseHandle(arguments, "Programmer Error: Cannot get spectrum object handle.");
        // Rates are per second, so the exposure turns them into counts: 2.5 in the noticed
        // channels over 1000 s gives 2500.
        tcout << spectrum << " Spectral data counts: "
              << spectrum.raw().exposure * noticedSum(spectrum, spectrum.rates()) << std::endl;
        tcout << " Model predicted rate: " << noticedSum(spectrum, spectrum.modelRates()) << "\n"
              << std::endl;
        return 1;
    });
}

PyObject* _pyZirvo_getRate(PyObject*, PyObject* arguments) {
    return call([&] {
        const SpectralData& spectrum =
            parseSpectrum(arguments, "Programmer Error: Parsing getRate arg.");
        // Kept in a variable because the array is multiplied by itself below.
        const RealArray errors = spectrum.netErrors();
        // The order is net rate, its error, total rate and model rate. Errors of channels add in
        // squares, so noticed channels with errors 3 and 4 have an error of 5 together.
        return record(noticedSum(spectrum, spectrum.netRates()),
                      std::sqrt(noticedSum(spectrum, errors * errors)),
                      noticedSum(spectrum, spectrum.rates()),
                      noticedSum(spectrum, spectrum.modelRates()));
    });
}

PyObject* _pyZirvo_getCornorm(PyObject*, PyObject* arguments) {
    return call([&] {
        return parseHandle(arguments, "Programmer Error: Spectrum handle conversion in getCornorm.")
            .raw()
            .correctionScale;
    });
}

PyObject* _pyZirvo_getFluxLuminCalc(PyObject*, PyObject* arguments) {
    return call([&] {
        unsigned number = 0;
        int isFlux = 0;
        // Any isFlux but 0 asks for fluxes, and 0 asks for luminosities.
        parse(arguments, "Ii", "Programmer Error: Parsing getFluxLuminCalc arg.", &number, &isFlux);
        const SpectralData& spectrum = spectrumAt(number);
        std::vector<double> values;
        // Each result adds six numbers to one flat list: the energy flux with its low and high
        // limit, then the photon flux with its own. Two results make 12 numbers, the second
        // starting at place 6.
        for (const auto& latest : isFlux ? spectrum.fluxes : spectrum.luminosities)
            values.insert(values.end(), {latest.energyFlux, latest.energyLow, latest.energyHigh,
                                         latest.photonFlux, latest.photonLow, latest.photonHigh});
        // Before any calculation Python gets six zeros, so it can read one full group without
        // testing the length.
        return tupleOf(values.empty() ? std::vector<double>(6) : values);
    });
}

PyObject* _pyZirvo_getNoticedChannels(PyObject*, PyObject* arguments) {
    return call([&] {
        return channelsThatAre(
            parseSpectrum(arguments, "Programmer Error: Parsing getNoticedChannels arg."), true);
    });
}

PyObject* _pyZirvo_getIgnoredChannels(PyObject*, PyObject* arguments) {
    return call([&] {
        return channelsThatAre(
            parseSpectrum(arguments, "Programmer Error: Parsing getIgnoredChannels arg."), false);
    });
}

PyObject* _pyZirvo_getBackgrnd(PyObject*, PyObject* arguments) {
    return call([&] {
        unsigned number = 0, isCorrection = 0;
        parse(arguments, "II", "Error: Cannot parse getBackgrnd arguments.", &number,
              &isCorrection);
        const SpectralData& spectrum = spectrumAt(number);
        // A reference to the one asked for, so the rest of the function is the same for both
        // kinds.
        const Attached& attached = isCorrection ? spectrum.correction : spectrum.background;
        // An attached file is optional. This test must come before the pointer is followed in the
        // call below.
        if (!attached.spectrum)
            throw Failure(isCorrection ? "Error: Spectrum has no correction."
                                       : "Error: Spectrum has no background.");
        return invariantsTuple(spectrum, *attached.spectrum, attached.path);
    });
}

PyObject* _pyZirvo_setBackgrnd(PyObject*, PyObject* arguments) {
    return call([&] {
        unsigned number = 0, isCorrection = 0;
        const char* file = nullptr;
        // The file stands between the two numbers here, whereas getBackgrnd takes the numbers
        // alone. None for the file becomes the word "none".
        parse(arguments, "IzI", "Back/corr filename parsing error", &number, &file, &isCorrection);
        const std::vector<std::string> words = {isCorrection ? "corfile" : "backgrnd",
                                                std::to_string(number), file ? file : "none"};
        // The first word in words already names the command, so the handler has to be chosen by
        // the same flag.
        if (isCorrection && QXGlobal::doCorfile(words) != 0)
            throw Failure("Correction file setting error");
        if (!isCorrection && QXGlobal::doBackgrnd(words) != 0)
            throw Failure("Background file setting error");
        // Looked up only after the command, so that the tuple describes what is attached now.
        const SpectralData& spectrum = spectrumAt(number);
        const Attached& attached = isCorrection ? spectrum.correction : spectrum.background;
        // If nothing is attached after the command, Python gets None. This is a normal result
        // here, while getBackgrnd reports it as an error.
        return attached.spectrum ? invariantsTuple(spectrum, *attached.spectrum, attached.path)
                                 : shared(Py_None);
    });
}
