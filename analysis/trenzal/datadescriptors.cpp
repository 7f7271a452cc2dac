/*
 * Adds numbered groups of text cards to a header, and reads the attitude flag from a file. For a
 * group, numbers are tried from 1 until one fits, and all its cards then get that number, which is
 * what ties them together.
 */
#include "datadescriptors.h"

#include <cstring>
#include <string>

#include "highfits/cards.h"
#include "highfits/checkedfile.h"
#include "reports/reports.h"

using highfits::findCard;
using highfits::textOf;
using reports::tell;

namespace {

void addText(FitsHeader* header, const std::string& keyword, const char* text,
             const char* comment) {
    AddCard(header, keyword.c_str(), valueText, text, comment);
}

// Takes the flag as an integer or as text, so 100 and "100" give the same result. A card of
// another type is treated like a missing one: two warnings and "100".
std::string attitudeFlag(const FitsHeader& header, const char* fileName) {
    const FitsCard* card = findCard(header, "ATTFLAG");
    if (card && card->type == valueInteger) return std::to_string(card->value.whole);
    if (card && card->type == valueText) return card->value.text;
    constexpr const char* ordinary = "100";
    tell(2, "Warning: GetAttitudeATTFLAG: 'ATTFLAG' keyword not found in %s\n", fileName);
    tell(2, "Warning: GetAttitudeATTFLAG:  using default value %s\n", ordinary);
    return ordinary;
}

}  // namespace

void ManageDSKeywords(FitsHeader* header, const char* name, const char* form, const char* value) {
    // Ends at the first number whose DSTYP is absent or already has this name. With DSTYP1 "TIME"
    // and DSTYP2 "GRADE", the name "GRADE" gets 2 and a new name gets 3.
    int number = 1;
    const auto numbered = [&](const char* keyword) { return keyword + std::to_string(number); };
    const auto isTaken = [&] {
        // If textOf gives null for a card that exists, its number counts as taken.
        const char* holder = textOf(*header, numbered("DSTYP").c_str());
        return findCard(*header, numbered("DSTYP").c_str()) &&
               !(holder && std::strcmp(holder, name) == 0);
    };
    while (isTaken()) ++number;
    addText(header, numbered("DSTYP"), name, "Data subspace descriptor: name");
    addText(header, numbered("DSFORM"), form, "Data subspace descriptor: datatype");
    addText(header, numbered("DSVAL"), value, "Data subspace descriptor: value");
}

void ManageDMKeywords(FitsHeader* header, const char* mtype, const char* mform,
                      const char* comment) {
    // Takes the first number without an MTYPE, whatever the others hold, so the same type added
    // twice gets two numbers.
    int number = 1;
    while (findCard(*header, ("MTYPE" + std::to_string(number)).c_str())) ++number;
    // The caller's comment goes to the MFORM card only.
    addText(header, "MTYPE" + std::to_string(number), mtype, "Data type");
    addText(header, "MFORM" + std::to_string(number), mform, comment);
}

int GetAttitudeATTFLAG(const char* attName, char* flagOut) {
    return reports::statusOf("GetAttitudeATTFLAG", [&] {
        highfits::ReportedFile file(attName);
        highfits::checkOpened(file, attName);
        highfits::moveToExtension(file, "ATTITUDE", attName);
        FitsHeader header = RetrieveFitsHeader(file);
        // flagOut needs room for the flag and its final zero, as its size isn't known here. The
        // copy is made before the header is released.
        std::strcpy(flagOut, attitudeFlag(header, attName).c_str());
        ReleaseBintable(&header, nullptr);
    });
}
