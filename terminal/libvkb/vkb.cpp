/*
 * Fills a caller's arrays from a JQM file (rdjqm_) and plots such arrays as commands ask (vkb_),
 * for callers that pass arguments by address and texts as padded fields. vkb_ turns the columns
 * into settings, applies the commands it was given and then reads the user's lines until he
 * leaves. The settings and the device's name last through that loop, so a command changes what
 * later PLOTs show. A command that fails is told and the next one is taken; other errors go to the
 * handlers given to cfaces::guarded.
 */
#include "vkb.h"

#include <algorithm>
#include <cerrno>
#include <cmath>
#include <cstdlib>
#include <cstring>
#include <fstream>
#include <sstream>
#include <stdexcept>

#include "cfaces/cfaces.h"
#include "commands.h"
#include "jqmfile.h"
#include "libjyv/gtbuf.h"
#include "libjyv/jyv.h"
#include "libjyv/messages.h"
#include "libjyv/words.h"

namespace {

/// The user's next line, with its words as he wrote them; nothing at the end of input.
std::optional<std::string> nextLine(std::string_view prompt) {
    int status = 0, length = 0;
    gtbuf_(prompt.data(), &status, static_cast<int>(prompt.size()));
    if (status < 0) return {};
    char line[1024];
    gtrest_(line, &length, sizeof line);
    return cfaces::fromPadded(line, sizeof line);
}

std::string askFile() {
    const std::optional<std::string> line = nextLine("JQM file: ");
    std::size_t place = 0;
    return line ? jyv::nextWord(*line, place) : "";
}

std::string contentsOf(const std::string& file) {
    std::ifstream stream(file, std::ios::binary);
    std::ostringstream text;
    // An empty file is no error, but copying nothing is one.
    if (stream.peek() != EOF) text << stream.rdbuf();
    // peek gives EOF for a file that didn't open as well, so is_open has to tell that one from an
    // empty file.
    if (stream.bad() || !stream.is_open() || !text) throw std::runtime_error(std::strerror(errno));
    return std::move(text).str();
}

// The message starts in the middle of a sentence because rdjqm_ puts "The file ... can't be read:
// " before it.
void require(bool isTrue, const std::string& what, int room) {
    if (!isTrue) throw std::runtime_error("it has more than " + std::to_string(room) + " " + what);
}

void storeColumns(const vkb::JqmFile& file, float* data) {
    const std::size_t rows = file.rows();
    // Turns row after row into column after column. In a file of 3 rows and 2 columns, row 1 and
    // column 1, counted from 0, lie in values[3] and go to data[4].
    for (std::size_t row = 0; row < rows; ++row)
        for (std::size_t column = 0; column < file.columns; ++column)
            data[column * rows + row] = file.values[row * file.columns + column];
}

vkb::Columns columnsOf(const float* data, const int* errorFlags, int length, int rows, int count) {
    vkb::Columns columns;
    for (int i = 0; i < count; ++i) {
        // length is the distance from one column to the next, rows the part of it that is used, so
        // rows mustn't be greater. The product is made as ptrdiff_t since it could overflow an
        // int.
        const float* first = data + static_cast<std::ptrdiff_t>(i) * length;
        std::vector<float> values(first, first + rows);
        // The caller's null value becomes NaN, which draw leaves out.
        std::ranges::replace_if(values, [](float value) { return isrnull_(&value) != 0; }, NAN);
        columns.values.push_back(std::move(values));
        // The last column has no next one to hold its errors, so its flag is ignored: flags 0, 1,
        // 1 give errors to the second column alone.
        columns.hasErrors.push_back(errorFlags[i] > 0 && i + 1 < count);
    }
    return columns;
}

std::string firstDevice() {
    const char* type = std::getenv("PGPLOT_TYPE");
    return type && *type ? std::string("/") + type : "/ZUK";
}

/// Calls an action whose error is only told.
template <typename Action>
void attempt(Action action) {
    try {
        action();
    } catch (const std::exception& error) {
        jyv::error(error.what());
    }
}

/// Until the user leaves; -1 when he wants new data.
int carryOutCommands(vkb::Settings& settings) {
    std::string device = firstDevice();
    // The end of input leaves the loop too and gives 0, as EXIT does.
    while (const std::optional<std::string> line = nextLine("VKB> ")) {
        std::size_t place = 0;
        const std::string command = jyv::upperCase(jyv::nextWord(*line, place));
        if (command == "EXIT") return 0;
        if (command == "NEW") return -1;
        // The name is only kept here. A wrong one shows at the next PLOT, whose error attempt
        // tells, and the user can then give another.
        if (command == "DEVICE")
            device = jyv::nextWord(*line, place);
        else if (command == "PLOT")
            attempt([&] { vkb::draw(settings.panels(), device); });
        else if (!command.empty())
            attempt([&] { settings.apply(*line); });
    }
    return 0;
}

}  // namespace

void rdjqm_(const int*, const int*, char* file, float* data, const int* dataRoom, int* errorFlags,
            const int* columnRoom, int* columnLength, int* rowCount, int* columnCount,
            char* commands, const int* commandRoom, int* commandCount, int* status, int fileRoom,
            int commandLength) {
    *columnLength = *rowCount = *columnCount = *commandCount = *status = 0;
    // file works both ways: a name given there is used, and one typed by the user is written back
    // to it in read.
    std::string name = cfaces::fromPadded(file, fileRoom);
    if (name.empty()) name = askFile();
    if (name.empty()) {
        *status = -1;
        return;
    }
    const auto read = [&] {
        require(cfaces::toPadded(name, file, fileRoom), "characters in its name", fileRoom);
        const vkb::JqmFile found = vkb::parseJqm(contentsOf(name));
        // These checks stand before storeColumns because it writes without looking at the room.
        // The counts are set last, so after a command that is too long they are still 0, even if
        // earlier commands were already copied.
        const auto fits = [](std::size_t size, int room) { return size <= std::size_t(room); };
        require(fits(found.values.size(), *dataRoom), "values", *dataRoom);
        require(fits(found.columns, *columnRoom), "columns", *columnRoom);
        require(fits(found.commands.size(), *commandRoom), "commands", *commandRoom);
        for (std::size_t i = 0; i < found.commands.size(); ++i)
            require(
                cfaces::toPadded(found.commands[i], commands + i * commandLength, commandLength),
                "characters in a command", commandLength);
        storeColumns(found, data);
        std::fill_n(errorFlags, found.columns, 0);
        *columnLength = *rowCount = static_cast<int>(found.rows());
        *columnCount = static_cast<int>(found.columns);
        *commandCount = static_cast<int>(found.commands.size());
    };
    cfaces::guarded(status, read, [&](const std::exception& error) {
        jyv::error("The file " + name + " can't be read: " + error.what());
    });
}

void vkb_(const float* data, const int* errorFlags, const int* columnLength, const int* rowCount,
          const int* columnCount, const char* commands, const int* commandCount, int* status,
          int commandLength) {
    cfaces::guarded(
        status,
        [&] {
            vkb::Settings settings(
                columnsOf(data, errorFlags, *columnLength, *rowCount, *columnCount));
            // With an attempt for each command, a bad line costs only itself, and the user still
            // gets his prompt.
            for (int i = 0; i < *commandCount; ++i)
                attempt([&] {
                    settings.apply(cfaces::fromPadded(
                        commands + static_cast<std::ptrdiff_t>(i) * commandLength, commandLength));
                });
            *status = carryOutCommands(settings);
        },
        [](const std::exception& error) { jyv::error(error.what()); });
}
