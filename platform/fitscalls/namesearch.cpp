#include <set>
#include <stdexcept>

#include "cfitsiostate/cfitsiostate.h"
#include "details.h"
#include "text/text.h"

namespace fitscalls {
namespace {

bool hasOutput(const std::string& name) {
    if (name.find('(') == name.npos) return false;
    if (name.size() >= FLEN_FILENAME) return true;  // CFITSIO may still open it
    try {
        const NameParts parts = parse(name);
        // Without that input, the whole name may still be that of a region.
        return *parts.output && (parts.type != onDisk || exists(parts.path));
    } catch (const std::runtime_error&) {
        return false;  // it can't be opened
    }
}

bool isElsewhere(const std::string& name) {
    try {
        const std::string type = parse(name).type;
        return !type.empty() && type != onDisk;
    } catch (const std::runtime_error&) {
        return false;  // it can't be opened
    }
}

/// Looks through names and filters, and through what they lead to, for a name of some kind.
class Search {
public:
    explicit Search(bool (*isWanted)(const std::string& name)) : isWanted_(isWanted) {}

    bool isInName(const std::string& name) {
        return isWanted_(name) ||
               isInFilter(std::string_view(name).substr(std::min(name.find('['), name.size())));
    }

    bool isInFilter(std::string_view filter) {
        for (const std::string_view function :
             {"gtifilter(", "gtifind(", "gtioverlap(", "regfilter("})
            for (std::string_view rest = filter;;) {
                const size_t start = text::findNoCase(rest, function);
                if (start == rest.npos) break;
                rest.remove_prefix(start + function.size());
                if (isInArgument(rest)) return true;
            }
        for (size_t at = filter.find('@'); at != filter.npos; at = filter.find('@', at + 1))
            if (isInFiles(filter.substr(at + 1))) return true;
        return false;
    }

private:
    /// A function's first argument is a name in quotes, or a keyword that holds one: anything.
    bool isInArgument(std::string_view rest) {
        rest.remove_prefix(std::min(rest.find_first_not_of(" \t"), rest.size()));
        if (rest.starts_with(')')) return false;
        if (!rest.starts_with('\'') && !rest.starts_with('"')) return true;
        return isInName(std::string(rest.substr(1, rest.find(rest[0], 1) - 1)));
    }

    /// Only CFITSIO knows where the name of a filter's file ends, so each one that is there counts.
    bool isInFiles(std::string_view names) {
        std::string path;
        for (const char letter : names.substr(0, FLEN_FILENAME)) {
            path += letter;
            if (isFile(path) && read_.insert(path).second &&
                isInFilter(cfitsiostate::readFilter(path)))
                return true;
        }
        return false;
    }

    bool (*const isWanted_)(const std::string& name);
    std::set<std::string> read_;
};

}  // namespace

bool createsFile(const std::string& name) {
    const Quiet quiet;
    return Search(hasOutput).isInName(name);
}

bool filterCreatesFile(std::string_view filter) {
    const Quiet quiet;
    return Search(hasOutput).isInFilter(filter);
}

bool leavesDisk(const std::string& name) {
    const Quiet quiet;
    const std::optional<Name> file = splitFile(name);
    Search search(isElsewhere);
    return file ? search.isInFilter(file->selection) : search.isInName(name);
}

}  // namespace fitscalls
