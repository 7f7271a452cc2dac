/// Quantities that a table tells for each row in a column, or for all in a keyword.
#pragma once

#pragma GCC visibility push(default)
extern "C" {

// Both return a value for each row. columns are the table's names, among which the quantity's is
// looked for letter by letter; if it is there, isColumn is 1 and the column is read from the first
// row on. Else the keyword's value stands for all rows. What can't be read has the standard value;
// isStandard then is 1 for a keyword. A missing keyword is reported from chatter 10 on, a column
// always.

void rdkeycole_(const int* unit, const char* columns, const int* columnCount, const int* rows,
                const char* name, const float* standard, float* values, int* isColumn,
                int* isStandard, const int* chatter, int columnLength, int nameLength);
void rdkeycols_(const int* unit, const char* columns, const int* columnCount, const int* rows,
                const char* name, const char* standard, char* values, int* isColumn,
                int* isStandard, const int* chatter, int columnLength, int nameLength,
                int standardLength, int valueLength);
}
#pragma GCC visibility pop
