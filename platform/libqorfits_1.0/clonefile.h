#pragma once

#include <fitsio.h>

#include <string>
#include <vector>

namespace qorfits {

/// Throws when the rows, the gap and the heap of the current HDU don't fit each other or the file.
void checkComplete(fitsfile* fits, const std::string& where);

/// Where an HDU lies, bytes from the start of its file.
struct HduPlace {
    long long header = 0, data = 0, end = 0;
};

/// The places of all HDUs. Throws when the file ends within one, or when there is more in it than
/// these and what fills a last block. Messages call it by its name; where it is a plain file as
/// stored, its location allows to look closer.
std::vector<HduPlace> findHdus(fitsfile* fits, const std::string& name,
                               const std::string& location);
/// Throws when parts of a file are missing or can't be read. Afterwards another HDU may be current.
void checkWhole(fitsfile* fits, const std::string& name);

/// Where a file lies, which CFITSIO also finds packed under its name and ".gz".
std::string storedPath(const std::string& name);
/// True for a FITS file that is stored as it is.
bool isPlain(const std::string& location);

/// Writes a new file of the HDUs at these places; each header gets room for so many more cards.
void copyHdus(const std::string& input, const std::vector<HduPlace>& places,
              const std::string& output, int newCards);

/// The same for a file that isn't on disk as CFITSIO shows it, but compressed or filtered.
void copyHdus(fitsfile* source, const std::string& output, int newCards);

/// The header, whole blocks from the first card to END, with at least so many blank cards before
/// END.
std::string makeRoom(std::string header, int newCards);

}  // namespace qorfits
