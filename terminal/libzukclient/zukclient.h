/// Named arrays that the plot widget shows, and the Tcl commands that make them.
#pragma once

#include <tcl.h>

#include <cstddef>

#pragma GCC visibility push(default)

struct ZUKData {
    char* name;
    void* data;
    int type;    ///< 0 to 4: integers of 8, 16 and 32 bits, reals of 32 and 64; 5: texts
    int copy;    ///< above 0: the data are a copy; other than 0: they go with the object
    int length;  ///< in elements
};

extern "C" {

/// All objects by name.
extern Tcl_HashTable ZukDataTable;
/// Gets the messages of ZukDestroyData.
extern Tcl_Interp* interp;
/// Bytes of an element, for types 0 to 4.
extern int pixelSizes[5];
extern int Zuk_Done, tty;

/// Makes the interpreter load the widget's Tcl library from the folder ZUK_LIBRARY, start its
/// messaging, and know the commands that create data.
int Zukclient_Init(Tcl_Interp* interpreter);

/// Makes an object, in place of one of the same name. The type may also be 8, 16, 32, -32 or -64. A
/// positive copy flag copies the data; with a negative one the object takes them over, which Tcl
/// has allocated. status becomes 1 after an error.
void ZukCreateData(const char* name, void* data, const int* type, const int* length,
                   const int* copy, int* status);
void ZukDestroyData(const char* name, int* status);
void ZukRegisterData(ZUKData* object);
/// Null where there is none, and for names with "NULL" in them.
ZUKData* ZukFindData(const char* name);
}

namespace zukclient {

/// Turns round the bytes of each whole element.
void reverseElements(char* bytes, std::size_t size, std::size_t elementSize);

}  // namespace zukclient
#pragma GCC visibility pop

namespace zukclient {

void createCommands(Tcl_Interp* interpreter);

}  // namespace zukclient
