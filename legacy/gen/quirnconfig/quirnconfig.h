/// The configuration file of the calibration database, which the environment variable QUIRNCONFIG
/// names: one instrument a line, in seven words. They are telescope, instrument, device, folder and
/// name of the index, then device and folder of the files. Our own programs search with
/// calibration::find.
#pragma once

#pragma GCC visibility push(default)
extern "C" {

/// Gives the path of an instrument's index and the folder of its files. Both names become upper
/// case. status is 10 without QUIRNCONFIG, 20 for a file that can't be opened, 30 for a line with
/// too few words, 40 for an index path that doesn't fit, and 50 for an unknown instrument or a
/// folder that doesn't fit.
void rcnfig_(char* telescope, char* instrument, const int* chatter, char* index, char* folder,
             int* status, int telescopeLength, int instrumentLength, int indexLength,
             int folderLength);
/// The same without progress messages where quiet is true.
void rdcnfg_(char* telescope, char* instrument, const int* quiet, char* index, char* folder,
             int* status, int telescopeLength, int instrumentLength, int indexLength,
             int folderLength);

/// Opens the file; status as above.
void ocnfg_(const int* unit, const int* chatter, char* path, int* status, int length);
void ccnfg_(const int* unit);
/// The words of the next line that isn't a comment or blank; lines counts those read. status is -1
/// at the end, and 35 for too few words.
void rcnfgl_(const int* unit, const int* chatter, int* lines, char* telescope, char* instrument,
             char* indexDevice, char* indexFolder, char* index, char* device, char* folder,
             int* status, int telescopeLength, int instrumentLength, int indexDeviceLength,
             int indexFolderLength, int indexLength, int deviceLength, int folderLength);
/// status is the number of the first word that is missing or has no blank behind it.
void pcnfgl_(const char* line, char* telescope, char* instrument, char* indexDevice,
             char* indexFolder, char* index, char* device, char* folder, int* status, int length,
             int telescopeLength, int instrumentLength, int indexDeviceLength,
             int indexFolderLength, int indexLength, int deviceLength, int folderLength);

// nxtwrd_ and endwrd_ look at the first length characters of the text.

/// Moves position, from 1 on, to the next character that is no blank or tab, if there is one.
void nxtwrd_(const char* text, int* position, const int* length, int room);
/// Where the word at position ends; 0 when no blank or tab follows.
void endwrd_(const char* text, const int* position, int* end, const int* length, int room);
}
#pragma GCC visibility pop
