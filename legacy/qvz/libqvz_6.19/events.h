/// Events of the timing mission as its tables hold them: words of 16 bits, whose highest bit marks
/// a unit's number (3 bits) and a time tag (12 bits). Failures are reported and end the process.
#pragma once

#pragma GCC visibility push(default)
extern "C" {

/// Reads a list of events, which may take several rows with rowSize events each, and returns their
/// number. row counts the rows before the list; it becomes that of its last row less one. The
/// others describe the last row. events has room for all rows. Tables with fewer than 7 columns
/// know no lost events.
int Read_Line(int unit, int* row, double* time, int* lost, unsigned char* trigger,
              unsigned char* spillage, int* events, int rowSize, int columnCount, int* status);

/// An event's words stand in as many arrays. Where the words of the first event of a group belong
/// to another unit than its first word, they are exchanged with those of a later event of the same
/// time. Returns 1 when all belong together then. A group has at most 10 events of 10 words.
int Reorder_Events(unsigned short** words, unsigned short first, int count, int wordCount);
/// Whether two words may be of one moment.
int Check_Time(unsigned short a, unsigned short b);
/// -1 for a word without one.
int ZWU_ID(unsigned short word);

/// Writes a row with a time and 24 bits, the last one first.
void Add_Event_X(int unit, int row, int* bits, double time);
void int2log_(const int* unit, const int* column, const int* row, const int* count,
              const int* values, int* status);

/// Ends the process with a FITS status.
[[noreturn]] void printerror(int status);
void QVZ_Fcecho(const char* text);
}
#pragma GCC visibility pop
