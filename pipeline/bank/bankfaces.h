/// The bank's functions for callers with blank-padded texts, as platform/cfaces describes them.
/// Names count up to 80 characters.
#pragma once

#pragma GCC visibility push(default)
extern "C" {

int bnkini_(const int* bufsize);
int bnkdef_(const char* name, const int* size, int nameLength);
int bnkkey_(const char* name, int* index, int nameLength);
int bnkisdef_(const char* name, int nameLength);
int bnkndf_();
int bnkeqv_(const char* newName, const int* size, const char* oldName, const int* start,
            int newLength, int oldLength);
int bnkput_(const char* name, const int* size, const void* data, int nameLength);
int bnkget_(const char* name, const int* size, int* used, void* data, int nameLength);
int bnkfput_(const char* name, int* cache, const int* size, const void* data, int nameLength);
int bnkfget_(const char* name, int* cache, const int* size, int* used, void* data, int nameLength);
}
#pragma GCC visibility pop
