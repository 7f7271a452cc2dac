/// FITS headers in memory: lists of typed cards, read from an HDU or made for a new one.
///
/// Functions that return an int return 0, or 1 for a failure, unless they tell otherwise. Keywords
/// are compared letter by letter; the first card of a name is the one that counts.
#pragma once

#include <fitsio.h>

#include <cstdint>

#include "bintable.h"
#include "valuetype.h"

#pragma GCC visibility push(default)
extern "C" {

struct FitsCard {
    char keyword[76];  ///< " " for COMMENT and HISTORY
    ValueType type;    ///< tells which member of value is valid
    union {
        float real;
        double number;
        std::int64_t whole;
        unsigned char logical;
        char text[72];
    } value;
    char comment[72];  ///< the text of COMMENT and HISTORY
    FitsCard* next;
};

/// It owns its cards: release it with ReleaseBintable.
struct FitsHeader {
    std::int32_t type;  ///< as CFITSIO numbers HDU types
    std::int32_t naxis;
    std::int64_t* naxes;  ///< only after NewPrimaryHeader
    std::int32_t nCards;
    std::int32_t nKeywords;  ///< cards but for COMMENT and HISTORY
    FitsCard *first, *last;
};

// --- New headers ---

FitsHeader EmptyHeader();
/// naxisComments holds one for each axis.
FitsHeader NewPrimaryHeader(ValueType type, int naxis, const std::int64_t* naxes,
                            const char* const* naxisComments, int extend);
void EndPrimaryHeader();
/// Also empties the column table, whose buffers will hold that many rows.
FitsHeader NewBintableHeader(unsigned rowsPerBuffer, BintableInfo* table);
/// Sets NAXIS1 and TFIELDS once all columns are there.
void EndBintableHeader(FitsHeader* header, const BintableInfo* table);

// --- Single keywords ---

/// Returns 1 when there is such a card. card may be null.
int ExistsKeyWord(const FitsHeader* header, const char* keyword, FitsCard** card);

// A missing keyword, or one of another type, gives 0 or null after a message.
int GetLVal(const FitsHeader* header, const char* keyword);
const char* GetSVal(const FitsHeader* header, const char* keyword);
std::int64_t GetJVal(const FitsHeader* header, const char* keyword);
double GetDVal(const FitsHeader* header, const char* keyword);
const char* GetComment(const FitsHeader* header, const char* keyword);

// They change value and type of a card that is there.
void SetLVal(FitsHeader* header, const char* keyword, int value);
void SetSVal(FitsHeader* header, const char* keyword, const char* value);
void SetJVal(FitsHeader* header, const char* keyword, std::int64_t value);
void SetDVal(FitsHeader* header, const char* keyword, double value);
void SetComment(FitsHeader* header, const char* keyword, const char* comment);

// --- The list of cards ---

/// Puts a card behind the one named, or at the end. value points to a float, double, 64-bit
/// integer, byte or text, as the type asks; null stands for 0, true or a blank.
void InsertCard(FitsHeader* header, const char* afterKeyword, const char* keyword, ValueType type,
                const void* value, const char* comment);
/// Puts it at the end and removes an old card of that name.
void AddCard(FitsHeader* header, const char* keyword, ValueType type, const void* value,
             const char* comment);
void DeleteCard(FitsHeader* header, const char* keyword);
/// Appends one COMMENT or HISTORY card.
void AddComHis(FitsHeader* header, const char* text, ValueType type);
// As many cards as the text needs.
void AddComment(FitsHeader* header, const char* text);
void AddHistory(FitsHeader* header, const char* text);
/// Removes the COMMENT cards right behind a keyword.
void DeleteComment(FitsHeader* header, const char* keyword);
/// Null stands for the last card, as the end of the block or the place that it moves behind.
void MoveCards(FitsHeader* header, const char* firstKeyword, const char* lastKeyword,
               const char* afterKeyword);

// --- Headers of files: always the current HDU's ---

/// Appends every card. Stops at one that can't be written.
int WriteHeader(fitsfile* file, const FitsHeader* header);
/// Updates the keywords whose cards differ; COMMENT and HISTORY are left out.
int WriteUpdatedHeader(fitsfile* file, const FitsHeader* header);
int FinishPrimaryHeader(fitsfile* file, const FitsHeader* header);
/// Writes it into a new HDU at the file's end.
int FinishBintableHeader(fitsfile* file, const FitsHeader* header, const BintableInfo* table);
FitsHeader RetrieveFitsHeader(fitsfile* file);
void WriteComment(fitsfile* file, const char* text);
void WriteHistory(fitsfile* file, const char* text);
/// Returns 1 when the keyword has that value. Types are 3, 5, 8, 11 (as an int) and 12. valueOut
/// receives what was read and may be null; a text needs 71 bytes.
int KeyWordMatch(fitsfile* file, const char* keyword, ValueType type, const void* value,
                 void* valueOut);
}
#pragma GCC visibility pop
