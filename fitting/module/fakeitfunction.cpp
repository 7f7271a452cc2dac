/*
 * Turns a script's list of settings for simulated spectra into the words of the engine's fakeit
 * command and runs it. Settings copies the texts from each Python object, and Command appends
 * words for them step by step. The answers carry no names, so their order is what tells them
 * apart: _pyZirvo_doFakeit has to add backgrounds, responses, noise, prefix and files in just this
 * sequence.
 */
#include "functions.h"
#include "libzirvo/commands.h"
#include "pyqxutils.h"

using namespace pyzirvo;

namespace {

/// What a script wants of one simulated spectrum; nothing where a text is empty.
struct Settings {
    explicit Settings(PyObject* object)
        : response(textAttribute(object, "response")),
          area(textAttribute(object, "arf")),
          background(textAttribute(object, "background")),
          fileName(textAttribute(object, "fileName")),
          exposure(textAttribute(object, "exposure")),
          correction(textAttribute(object, "correction")),
          backExposure(textAttribute(object, "backExposure")) {}

    std::string response, area, background, fileName, exposure, correction, backExposure;
};

/// The engine's command: "&" stands before each answer, "/" in place of one that isn't set.
class Command {
public:
    // Keeps a reference to the settings, not a copy, so the caller's vector must outlive the
    // Command. The number of loaded spectra is taken once, at construction.
    Command(const std::vector<Settings>& settings, bool isWritten) : settings_(settings) {
        words_.emplace_back("fakeit");
        if (!isWritten) words_.emplace_back("nowrite");
    }

    void addBackgrounds() {
        for (std::size_t i = 0; i < settings_.size(); ++i) {
            const std::string& background = settings_[i].background;
            // The last new spectrum gets its number even without a background, so the words show
            // how far the list goes. With 2 loaded spectra and 4 settings, of which only the first
            // names a background b.pha, they are "1 b.pha 4".
            const bool isLastNew = settings_.size() > loaded_ && i + 1 == settings_.size();
            if (background.empty() && !isLastNew) continue;
            words_.push_back(std::to_string(i + 1));
            if (!background.empty()) words_.push_back(background);
        }
    }

    void addResponses() {
        for (std::size_t i = 0; i < settings_.size(); ++i) {
            const Settings& settings = settings_[i];
            const bool isNamed = !settings.response.empty() && settings.response != "/";
            // A loaded spectrum that has a response gets no answer at all, and one without must
            // name its response. A new spectrum gets an answer in either case, an empty one
            // included. The area follows just behind a named response.
            if (i < loaded_) {
                if (QXContainer::datasets->lookup(i + 1)->firstResponse()) continue;
                if (!isNamed)
                    throw Failure("A response is needed for spectrum " + std::to_string(i + 1));
            }
            answer(settings.response);
            if (isNamed) answer(settings.area);
        }
    }

    void answer(const std::string& text) { words_.insert(words_.end(), {"&", text}); }

    /// Behind an "&", like all answers.
    void addFiles() {
        for (const Settings& settings : settings_) {
            answer(settings.fileName.empty() ? "/" : settings.fileName);
            if (settings.exposure.empty() && settings.correction.empty() &&
                settings.backExposure.empty()) {
                answer("/");
                continue;
            }
            // One "&" serves all three values, and the commas keep the places of empty ones: an
            // exposure of 1000 alone gives "1000,", "," and an empty word.
            answer(settings.exposure + ",");
            words_.push_back(settings.correction + ",");
            words_.push_back(settings.backExposure);
        }
    }

    const std::vector<std::string>& words() const { return words_; }

private:
    const std::vector<Settings>& settings_;
    const std::size_t loaded_ = QXContainer::datasets->numberOfSpectra();
    std::vector<std::string> words_;
};

}  // namespace

PyObject* _pyZirvo_doFakeit(PyObject*, PyObject* arguments) {
    return call([&] {
        PyObject* list = nullptr;
        int isNoisy = 0, isUnwritten = 0;
        const char* prefix = nullptr;
        parse(arguments, "Oisi", "Programmer Error: Parsing fakeit command.", &list, &isNoisy,
              &prefix, &isUnwritten);
        std::vector<Settings> settings;
        for (PyObject* object : itemsOf(list)) settings.emplace_back(object);
        // The settings at the front belong to the loaded spectra by position, so a shorter list
        // can't be matched to them. A list of equal length is fine and adds no new spectrum.
        if (settings.size() < QXContainer::datasets->numberOfSpectra())
            throw Failure("Each loaded spectrum needs its settings.");
        Command command(settings, !isUnwritten);
        command.addBackgrounds();
        command.addResponses();
        command.answer(isNoisy ? "y" : "n");
        command.answer(*prefix ? prefix : "/");
        command.addFiles();
        if (QXGlobal::doFakeit(command.words()) != 0) throw Failure("Fakeit error");
        return 1;
    });
}
