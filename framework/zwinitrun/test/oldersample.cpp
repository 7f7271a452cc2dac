// Destroys an object on each way out, which the sanitizers would miss otherwise.
#include <fstream>
#include <memory>
#include <stdexcept>

#include "libzwutils_2.7/outputs.h"
#include "olderrun.h"
#include "zwio.h"

int main(int argc, char** argv) {
    return zwinitrun::runOlderTool(argc, argv, [] {
        const auto title = std::make_unique<std::string>(zwinitrun::readText("title", 20));
        const double number = zwinitrun::readNumber("number");
        zwutils::OutputDraft output("sample.txt");
        std::ofstream(output.path()) << number;
        output.finish();
        if (number < 0) throw std::runtime_error(*title + " can't be negative");
        zovtaq_chat(1, "%s is %g\n", title->c_str(), number);
    });
}
