#pragma once

#include <fitsio.h>

#include <string>
#include <vector>

namespace qorfits {

/// Throws when the file ends before the data of its current HDU do.
void checkComplete(fitsfile* fits, const std::string& where);

/// Where an HDU lies, bytes from the start of its file.
struct HduPlace {
    long long header = 0, data = 0, end = 0;
};

/// The places of all HDUs; throws when the file ends within one.
std::vector<HduPlace> findHdus(fitsfile* fits, const std::string& name);

/// Throws when one more header begins where the HDUs end: CFITSIO passes over what it can't read.
void checkNothingFollows(const std::string& path, const std::vector<HduPlace>& places);

/// Writes a new file of the HDUs at these places; each header gets room for so many more cards.
void copyHdus(const std::string& input, const std::vector<HduPlace>& places,
              const std::string& output, int spareCards);

/// The same for a file that isn't on disk as CFITSIO shows it, but compressed or filtered.
void copyHdus(fitsfile* source, const std::string& output, int spareCards);

/// The header, whole blocks from the first card to END, with at least so many blank cards before
/// END.
std::string makeRoom(std::string header, int spareCards);

}  // namespace qorfits
