/*
 * Answers Python's questions about the responses of spectra, and sets responses and ARFs through
 * the engine's own commands. Python names a spectrum or response by a handle, which is resolved
 * anew in each call that takes one. Sources are counted from 0 in the indices that Python passes,
 * but from 1 in the engine, so the functions that take an index add one. A response is asked for
 * its source number, while its spectrum has to be searched for with ownerOf.
 */
#include <algorithm>

#include "functions.h"
#include "libzirvo/commands.h"
#include "pyqxutils.h"

using namespace pyzirvo;
using zirvo::Response;
using zirvo::SpectralData;

namespace {

// Finds the spectrum by comparing addresses, so a copy of a response wouldn't be found. The
// response must be held by one of the loaded spectra, as the search result is used directly.
const SpectralData& ownerOf(const Response& response) {
    const auto& spectra = QXContainer::datasets->all();
    return **std::ranges::find_if(spectra, [&](const auto& spectrum) {
        return spectrum->response(response.sourceNumber()) == &response;
    });
}

/// One more than there are channels, also where their energies fall.
std::vector<double> channelEdges(const zirvo::ChannelEnergies& energies) {
    const auto& [low, high] = energies;
    if (low.empty()) return {};
    // Compares only the first and last channel, so the energies must run in one direction. A
    // single channel counts as rising and gives its low and high edge.
    const bool isFalling = low.front() > low.back();
    // Rising channels with low {1, 2, 3} and high {2, 3, 4} give 1, 2, 3, 4. Falling ones with low
    // {3, 2, 1} and high {4, 3, 2} give 4, 3, 2, 1. The edges thus keep the order of the channels.
    std::vector<double> edges = isFalling ? high : low;
    edges.push_back(isFalling ? low.back() : high.back());
    return edges;
}

// Python gets these values by position: path or "dummy", channel edges, energies, handle, source
// number. A change of order changes what scripts read.
Object responseTuple(const Response& response) {
    return record(response.isDummy() ? "dummy" : response.path(),
                  tupleOf(channelEdges(ownerOf(response).energies(response))),
                  tupleOf(response.energies()), handleOf(response.identity),
                  response.sourceNumber());
}

// For the functions whose one argument is a response handle; message is the text for arguments
// that can't be parsed.
Response& parseResponse(PyObject* arguments, const char* message) {
    PyObject* handle = nullptr;
    parse(arguments, "O", message, &handle);
    return responseOf(handle);
}

}  // namespace

PyObject* _pyZirvo_getResponse(PyObject*, PyObject* arguments) {
    return call([&] {
        PyObject* handle = nullptr;
        unsigned index = 0;
        parse(arguments, "OI", "Programmer Error: Spectrum handle conversion in getResponses.",
              &handle, &index);
        const SpectralData& spectrum = spectrumOf(handle);
        // Index 0 means source 1, so with 2 sources the indices 0 and 1 pass and 2 is refused. The
        // test comes before index + 1 is used.
        if (index >= QXContainer::datasets->numberOfSources())
            throw Failure("Error: Response array element '" + std::to_string(index) +
                          "' is out of bounds.");
        // A source that exists may still lack a response in this spectrum. That is no error: a
        // message is printed and Python gets None.
        if (const Response* response = spectrum.response(index + 1))
            return responseTuple(*response);
        tcout << "Spectrum " << spectrum.number << " has no response for source " << index + 1
              << std::endl;
        return shared(Py_None);
    });
}

PyObject* _pyZirvo_getChannelEnergies(PyObject*, PyObject* arguments) {
    return call([&] {
        unsigned number = 0;
        parse(arguments, "I", "Programmer Error: Parsing getChannelEnergies arg.", &number);
        const std::vector<double> edges = channelEdges(spectrumAt(number).energies());
        // channelEdges gives an empty vector if the spectrum has no channel energies, and Python
        // gets an error rather than an empty tuple.
        if (edges.empty()) throw Failure("No energies are currently assigned to the spectrum.");
        return tupleOf(edges);
    });
}

PyObject* _pyZirvo_getArf(PyObject*, PyObject* arguments) {
    return call([&] {
        const Response& response =
            parseResponse(arguments, "Programmer Error: Response handle conversion in getArf.");
        // Tested before the path, so that a dummy response gets its own message.
        if (response.isDummy()) throw Failure("Error: Dummy response has no Arf.");
        if (response.arfPath().empty()) throw Failure("Error: Response has no Arf.");
        return response.arfPath();
    });
}

PyObject* _pyZirvo_hasGainPars(PyObject*, PyObject* arguments) {
    return call([&] {
        return parseResponse(arguments, "Programmer Error: Cannot get response object handle.")
                   .slope() != nullptr;
    });
}

PyObject* _pyZirvo_showResponse(PyObject*, PyObject* arguments) {
    return call([&] {
        const Response& response =
            parseResponse(arguments, "Programmer Error: Cannot get response object handle.");
        tcout << '\n'
              << (response.isDummy() ? "Dummy response" : response.path())
              << " associated with spectrum " << ownerOf(response).number << " source "
              << response.sourceNumber() << "\n   energies: " << response.numberOfEnergies()
              << " channels: " << response.channelEnergies().low.size()
              << "\nUsing ARF: " << (response.arfPath().empty() ? "None" : response.arfPath())
              << "\n"
              << std::endl;
        // Without a slope there are no gain parameters to print. Only the slope is tested, so a
        // response that has one must have an offset too.
        if (!response.slope()) return 1;
        tcout << "Using response model:\n"
              << std::string(72, '=') << "\nRpar Spectrum Rmodel   Rpar_name  Unit   Value\n\n"
              << *response.offset() << *response.slope() << std::string(72, '_') << "\n"
              << std::endl;
        return 1;
    });
}

PyObject* _pyZirvo_setArf(PyObject*, PyObject* arguments) {
    return call([&] {
        PyObject* handle = nullptr;
        const char* file = nullptr;
        // The z format accepts None and leaves file null, which becomes the word "none" in the
        // command.
        parse(arguments, "Oz", "Programmer Error: Response handle conversion in setArf.", &handle,
              &file);
        const Response& response = responseOf(handle);
        // The command wants source:spectrum, so source 2 of spectrum 3 is "2:3". The source number
        // comes from the engine and already counts from 1.
        const std::string place = std::to_string(response.sourceNumber()) + ":" +
                                  std::to_string(ownerOf(response).number);
        if (QXGlobal::doArf({"arf", place, file ? file : "none"}) != 0)
            throw Failure("Arf file setting error");
        return 1;
    });
}

PyObject* _pyZirvo_setResponse(PyObject*, PyObject* arguments) {
    return call([&] {
        PyObject* handle = nullptr;
        unsigned index = 0;
        const char* file = nullptr;
        parse(arguments, "OIz", "Programmer Error: Spectrum handle conversion in setResponse.",
              &handle, &index, &file);
        // Here the source comes from Python as an index from 0, so index 0 of spectrum 3 becomes
        // "1:3".
        const std::string place =
            std::to_string(index + 1) + ":" + std::to_string(spectrumOf(handle).number);
        if (QXGlobal::doResponse({"response", place, file ? file : "none"}) != 0)
            throw Failure("Response file setting error");
        return 1;
    });
}
