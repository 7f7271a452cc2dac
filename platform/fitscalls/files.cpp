#include <fcntl.h>
#include <pwd.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <stdexcept>

#include "cfitsiostate/cfitsiostate.h"
#include "details.h"

namespace fitscalls {
namespace {

/// What is selected from the standard input, "-" or "stdin"; nothing for other names.
std::optional<std::string> selectionFromInput(const std::string& name) {
    for (const std::string input : {"-", "stdin"}) {
        if (!name.starts_with(input)) continue;
        const std::string rest = name.substr(input.size());
        if (rest.empty() || rest.starts_with('[')) return rest;
        if (rest.size() > 1 && rest[0] == '+' &&
            rest.find_first_not_of("0123456789", 1) == rest.npos)
            return "[" + rest.substr(1) + "]";  // CFITSIO doesn't know it here
    }
    return std::nullopt;
}

/// CFITSIO would take a part of it for a selection, a template or the name of a server, or drop a
/// blank at its end.
bool isMisread(const std::string& path) {
    return path.find_first_of("[(+:") != std::string::npos || path.ends_with(' ');
}

/// CFITSIO finds a packed file without its suffix, too.
std::string storedPath(const std::string& path) {
    return !isFile(path) && isFile(path + ".gz") ? path + ".gz" : path;
}

/// What a name stands for that begins with "~/" or "~NAME/", the home folder of a user. CFITSIO
/// knows them, too, but crashes where there is no such user.
std::optional<std::string> inHome(const std::string& name) {
    const std::size_t end = name.find('/');
    if (!name.starts_with('~') || end == name.npos) return std::nullopt;
    const std::string user = name.substr(1, end - 1);
    const passwd* const known = user.empty() ? nullptr : ::getpwnam(user.c_str());
    const char* const home = known ? known->pw_dir : user.empty() ? std::getenv("HOME") : nullptr;
    if (!home || *home == '~') return std::nullopt;
    return home + name.substr(end);
}

/// CFITSIO drops blanks before a name, and takes "~" for a user's home, "-" and "stdin" for the
/// standard input, whatever follows them.
std::string withPlainStart(const std::string& path) {
    const bool hasTilde = path.starts_with('~');
    const bool isOdd =
        hasTilde || path.starts_with(' ') || path.starts_with('-') || path.starts_with("stdin");
    if (isOdd && isFile(storedPath(path))) return "./" + path;
    return hasTilde ? inHome(path).value_or("./" + path) : path;
}

int close(fitsfile** file, int failed, int* status) {
    int ignored = 0;
    if (*file) fits_close_file(*file, &ignored);
    *file = nullptr;
    return *status = failed;
}

/// As CFITSIO understands the selection.
int openAsCalled(const Name& name, int mode, fitsfile** file, int* status) {
    if (name.selection.empty() && isFile(storedPath(name.path)))
        return fits_open_diskfile(file, withPlainStart(name.path).c_str(), mode, status);
    const PlainName plain(name.path, mode);
    const std::string text = plain.text() + name.selection;
    if (createsFile(text)) return *status = FILE_NOT_CREATED;
    // CFITSIO knows open files by their names. One that is being written must be found, not opened
    // again, so it gets the plain name meanwhile. None may keep that: the next file can get it,
    // too.
    fitsfile* whole = nullptr;
    if (plain.isOther() && mode == READWRITE &&
        fits_open_diskfile(&whole, withPlainStart(name.path).c_str(), mode, status) == 0)
        cfitsiostate::setFileName(whole, plain.text());
    fits_open_file(file, text.c_str(), mode, status);
    if (whole)
        cfitsiostate::setFileName(whole, name.path);
    else if (*status == 0 && isFiltered(name.selection))
        // A copy in memory, which messages would call so.
        cfitsiostate::setFileName(*file, name.path + name.selection);
    else if (*status == 0 && plain.isOther())
        cfitsiostate::setFileName(*file, name.path);
    int ignored = 0;
    if (whole) fits_close_file(whole, &ignored);
    return *status;
}

bool isAtPrimary(fitsfile* file) {
    int hdu = 0;
    return fits_get_hdu_num(file, &hdu) == 1;
}

bool hasPixels(fitsfile* file) {
    int type = 0, axes = 0, status = 0;
    fits_get_hdu_type(file, &type, &status);
    if (type == IMAGE_HDU) fits_get_img_dim(file, &axes, &status);
    return status == 0 && type == IMAGE_HDU && axes > 0;
}

bool holdsData(fitsfile* file) {
    int type = 0, status = 0;
    fits_get_hdu_type(file, &type, &status);
    return type != IMAGE_HDU || hasPixels(file);
}

/// CFITSIO takes the primary HDU for the extension where both have the name. Then this is the
/// selection with the extension's number in place of its name, otherwise nothing.
std::string selectionByNumber(const Name& name) {
    std::string extension = parse("file" + name.selection).extension;
    char wanted[FLEN_VALUE] = "", column[FLEN_VALUE] = "", row[FLEN_FILENAME] = "";
    int number = 0, version = 0, type = 0;
    File file;
    fits_parse_extspec(extension.data(), &number, wanted, &version, &type, column, row,
                       &file.status);
    if (*wanted) openAsCalled({name.path, ""}, READONLY, &file.handle, &file.status);
    if (!file.handle || !isCalled(file.handle, wanted)) return "";
    for (int hdu = 2; moveTo(file.handle, hdu, &file.status); ++hdu)
        if (isCalled(file.handle, wanted) &&
            (version == 0 || readKey<int>(file.handle, "EXTVER").value_or(1) == version)) {
            std::string selection = name.selection;
            return selection.replace(selection.find(extension),
                                     std::min(extension.find(';'), extension.size()),
                                     std::to_string(hdu - 1));
        }
    return "";
}

bool isPacked(const std::string& path) {
    return std::ifstream(path, std::ios::binary).get() == 0x1f;
}

/// The size as a packed file ends with it.
std::string lastBytes(long long size) {
    std::string bytes;
    for (int byte = 0; byte < 4; ++byte) bytes += static_cast<char>(size >> 8 * byte);
    return bytes;
}

/// Whether another packed file seems to begin in a packed one: behind an end, if that is known.
/// Some packers add an empty one, which doesn't count.
bool hasMembersBehind(const std::string& path, const std::string& end = "") {
    constexpr std::size_t headerLength = 10;
    constexpr std::uintmax_t largestEmpty = 64;
    const std::string border = end + "\x1f\x8b\x08";
    // A large file has these three bytes by chance, too.
    const auto isHeader = [&](std::string_view bytes) {
        const unsigned char flags = bytes[3], effort = bytes[8];
        return flags < 32 && (effort == 0 || effort == 2 || effort == 4);
    };
    std::ifstream file(path, std::ios::binary);
    std::uintmax_t start = 1;  // of the block; the first packed file begins before it
    file.seekg(1);
    std::string block(1 << 20, '\0');
    for (std::size_t kept = 0;;) {
        file.read(block.data() + kept, static_cast<std::streamsize>(block.size() - kept));
        const std::string_view read(block.data(), kept + file.gcount());
        for (std::size_t at = 0; (at = read.find(border, at)) != read.npos; ++at)
            if (at + end.size() + headerLength <= read.size() &&
                isHeader(read.substr(at + end.size())))
                return std::filesystem::file_size(path) - start - at > largestEmpty;
        if (!file) return false;
        kept = end.size() + headerLength - 1;
        start += read.size() - kept;
        std::copy(read.end() - kept, read.end(), block.begin());
    }
}

/// Whether the last HDU's data end behind the file. Moving on would fill the one that is left.
bool isCutShort(fitsfile* file) {
    int start = 0, status = 0, ignored = 0;
    fits_get_hdu_num(file, &start);
    cfitsiostate::keepFromWriting(file);
    for (int hdu = start; moveTo(file, hdu, &status);) ++hdu;
    const bool isCut = !isWhole(file);
    fits_movabs_hdu(file, start, nullptr, &ignored);
    cfitsiostate::letWriteAgain(file);
    return isCut;
}

/// False, and at the first HDU, when none is wanted.
bool moveToFirst(fitsfile* file, bool (*isWanted)(fitsfile*), int* status) {
    for (int hdu = 1; moveTo(file, hdu, status); ++hdu)
        if (isWanted(file)) return true;
    fits_movabs_hdu(file, 1, nullptr, status);
    return false;
}

/// Makes the call for a name in its parts. None that CFITSIO can't understand is there.
template <typename Call>
int withParts(const std::string& name, int* status, Call call) {
    if (*status) return *status;
    try {
        return call(split(name));
    } catch (const std::runtime_error& error) {
        fits_write_errmsg(error.what());
        return *status = FILE_NOT_OPENED;
    }
}

/// Only names that CFITSIO may read as it likes become packed files, so this one has another until
/// the file is there.
int createPacked(const std::string& path, fitsfile** file, int* status) {
    const std::filesystem::path target = path;
    const std::string folder = target.has_parent_path() ? target.parent_path().string() : ".";
    const int descriptor = ::open(folder.c_str(), O_PATH | O_DIRECTORY | O_CLOEXEC);
    const std::string plain = "/proc/self/fd/" + std::to_string(descriptor) + "/new-" +
                              std::to_string(::getpid()) + ".fits.gz";
    if (descriptor < 0 || std::filesystem::exists(target)) *status = FILE_NOT_CREATED;
    fits_create_file(file, plain.c_str(), status);
    if (*status == 0 && std::rename(plain.c_str(), path.c_str()) != 0)
        close(file, FILE_NOT_CREATED, status);
    if (*status == 0) cfitsiostate::setFileName(*file, path);
    if (descriptor >= 0) ::close(descriptor);
    return *status;
}

/// Hands a file that call opens to a unit, which must be free.
template <typename Call>
int onUnit(int unit, int* status, Call call) {
    if (*status) return *status;
    if (!cfitsiostate::isFreeUnit(unit)) return *status = BAD_FILEPTR;
    fitsfile* file = nullptr;
    if (call(&file) == 0) cfitsiostate::setUnit(unit, file);
    return *status;
}

}  // namespace

NameParts parse(const std::string& name) {
    NameParts parts;
    int status = 0;
    if (name.size() >= FLEN_FILENAME)
        throw std::runtime_error("the file name is too long: " + name);
    fits_parse_input_url(const_cast<char*>(name.c_str()), parts.type, parts.path, parts.output,
                         parts.extension, parts.rows, parts.bins, parts.columns, &status);
    if (status) throw std::runtime_error("can't understand the file name " + name);
    return parts;
}

std::string statusText(int status) {
    char text[FLEN_STATUS];
    fits_get_errstatus(status, text);
    return errno == ENOSPC ? std::strerror(ENOSPC) : text;
}

bool isFile(const std::string& path) {
    std::error_code ignored;
    return std::filesystem::is_regular_file(path, ignored);
}

std::optional<Name> splitFile(const std::string& name,
                              const std::function<bool(const std::string&)>& isFileThere) {
    const auto isName = [&](const std::string& path) {
        return isFileThere(path) || isFileThere(path + ".gz");
    };
    for (size_t end = name.size(); end != name.npos && end > 0; end = name.rfind('[', end - 1))
        if (isName(name.substr(0, end))) return Name{name.substr(0, end), name.substr(end)};
    // An extension's number may also stand behind a "+".
    const size_t plus = name.find_last_not_of("0123456789");
    if (plus < name.size() - 1 && name[plus] == '+' && isName(name.substr(0, plus)))
        return Name{name.substr(0, plus), name.substr(plus)};
    const auto home = inHome(name);
    return home ? splitFile(*home, isFileThere) : std::nullopt;
}

Name split(const std::string& name, const std::function<bool(const std::string&)>& isFileThere) {
    if (name.starts_with(onDisk)) return split(name.substr(onDisk.size()), isFileThere);
    if (const auto parts = splitFile(name, isFileThere)) return *parts;
    if (const auto selection = selectionFromInput(name)) return {"-", *selection};
    const NameParts parts = parse(name);
    const std::string type = parts.type, path = parts.path;
    const size_t end = name.find(path, name.starts_with(type) ? type.size() : 0) + path.size();
    return {type == onDisk ? path : name.substr(0, end), name.substr(end)};
}

bool isFiltered(const std::string& selection) {
    const NameParts parts = parse("file" + selection);
    return *parts.output || *parts.rows || *parts.bins || *parts.columns;
}

bool exists(const std::string& name) {
    try {
        const PlainName plain(split(name).path);
        int found = 0, status = 0;
        fits_file_exists(plain.text().c_str(), &found, &status);
        return status == 0 && found != 0;
    } catch (const std::runtime_error&) {
        return false;
    }
}

PlainName::PlainName(const std::string& path, int mode) : text_(withPlainStart(path)) {
    if (!isMisread(text_)) return;
    descriptor_ =
        ::open(storedPath(text_).c_str(), (mode == READWRITE ? O_RDWR : O_RDONLY) | O_CLOEXEC);
    if (descriptor_ >= 0) text_ = "/proc/self/fd/" + std::to_string(descriptor_);
}

PlainName::~PlainName() {
    if (descriptor_ >= 0) ::close(descriptor_);
}

int openNamed(const Name& name, int mode, fitsfile** file, int* status) {
    if (*status) return *status;
    const std::string path = storedPath(name.path);
    const bool isOnDisk = isFile(path), isPart = isFiltered(name.selection);
    const bool isSelected = !name.selection.empty();
    if (isOnDisk &&
        (mode == READWRITE ? isSelected : isPart && isPacked(path) && hasMembersBehind(path))) {
        // What is opened may be a copy of a part. The whole tells whether it can be used.
        File whole;
        if (openNamed({name.path, ""}, mode, &whole.handle, status)) return *status;
    }
    openAsCalled(name, mode, file, status);
    if (isOnDisk && isSelected && (*status || isAtPrimary(*file)))
        if (const std::string numbered = selectionByNumber(name); !numbered.empty()) {
            close(file, 0, status);
            openAsCalled({name.path, numbered}, mode, file, status);
        }
    if (*status || !isOnDisk || isPart) return *status;
    if (isPacked(path) && hasMembersBehind(path, lastBytes(cfitsiostate::fileSize(*file)))) {
        fits_write_errmsg("it holds several packed files; unpack it, since only the first is read");
        return close(file, FILE_NOT_OPENED, status);
    }
    // Whoever has it open already may not have written all rows yet.
    if (mode == READWRITE && !isSelected && cfitsiostate::handleCount(*file) == 1 &&
        isCutShort(*file)) {
        cfitsiostate::keepFromWriting(*file);  // or closing fills it up
        return close(file, END_OF_FILE, status);
    }
    return *status;
}

int openNamed(const std::string& name, int mode, fitsfile** file, int* status) {
    return withParts(name, status,
                     [&](const Name& parts) { return openNamed(parts, mode, file, status); });
}

int openData(const std::string& name, int mode, fitsfile** file, int* status) {
    return withParts(name, status, [&](const Name& parts) {
        if (openNamed(parts, mode, file, status)) return *status;
        const bool isChosen = *parse("file" + parts.selection).extension;
        return isChosen || moveToData(*file, status) == 0 ? 0 : close(file, *status, status);
    });
}

int openImage(const std::string& name, int mode, fitsfile** file, int* status) {
    return withParts(name, status, [&](const Name& parts) {
        if (openNamed(parts, mode, file, status)) return *status;
        const bool isChosen = *parse("file" + parts.selection).extension;
        const bool isFound = isChosen ? hasPixels(*file) : moveToFirst(*file, hasPixels, status);
        return isFound ? *status : close(file, *status ? *status : NOT_IMAGE, status);
    });
}

int createNamed(const std::string& path, fitsfile** file, int* status) {
    if (*status) return *status;
    if (path == "-" || path == "stdout" || path.find("://") != path.npos)
        return fits_create_file(file, path.c_str(), status);
    if (path.starts_with('!')) {
        ::unlink(path.c_str() + 1);
        return createNamed(path.substr(1), file, status);
    }
    if (path.ends_with(".gz")) return createPacked(path, file, status);
    const std::string whole = path.starts_with(' ') ? "./" + path : path;
    return fits_create_diskfile(file, whole.c_str(), status);
}

int openUnit(int unit, const std::string& name, int mode, int* status) {
    return onUnit(unit, status,
                  [&](fitsfile** file) { return openNamed(name, mode, file, status); });
}

int createUnit(int unit, const std::string& path, int* status) {
    return onUnit(unit, status, [&](fitsfile** file) { return createNamed(path, file, status); });
}

int moveToData(fitsfile* file, int* status) {
    if (*status == 0 && !holdsData(file)) moveToFirst(file, holdsData, status);
    return *status;
}

}  // namespace fitscalls
