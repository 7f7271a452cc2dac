#pragma once

#include <cstdarg>
#include <cstdio>
#include <memory>
#include <string>

namespace tarnelc {

/// A listing in the folder "output". Without that folder there is none, only a message.
class DebugFile {
public:
    explicit DebugFile(const std::string& name) {
        const std::string path = "output/" + name;
        std::remove(path.c_str());  // what a link of that name leads to is somebody else's
        file_.reset(std::fopen(path.c_str(), "wx"));
        if (!file_) std::printf("WARNING: can't write output/%s\n", name.c_str());
    }

    void print(const char* format, ...) __attribute__((format(printf, 2, 3))) {
        if (!file_) return;
        va_list arguments;
        va_start(arguments, format);
        std::vfprintf(file_.get(), format, arguments);
        va_end(arguments);
    }

private:
    struct Close {
        void operator()(std::FILE* file) const { std::fclose(file); }
    };
    std::unique_ptr<std::FILE, Close> file_;
};

}  // namespace tarnelc
