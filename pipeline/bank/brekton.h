/// The data bank: values of fixed size under names of up to 32 characters, through which the
/// pipeline's modules hand on what belongs to the current event.
///
/// A process has one bank, in memory of its own or in a file that other processes map too. Keys are
/// only added; they go with the bank. Sizes are bytes. All functions return 0, or -1 after a
/// message, and leave the bank as it was then, where nothing else is said. Nothing is locked: one
/// thread, and one writer of a shared bank, at a time.
#pragma once

#pragma GCC visibility push(default)
extern "C" {

/// Starts an empty bank with room for bufsize bytes, where each key takes a multiple of 16. A bank
/// that stands is ended first.
int BnkIni(int bufsize);
int BnkEnd();

int BnkDef(const char* name, int size);
/// Makes newName stand for size bytes of oldName's value, from byte start on, which counts from 1.
int BnkEqv(const char* newName, int size, const char* oldName, int start);
/// Stores the key's number, in the order of definition from 0, or -1 for an unknown key.
int BnkKey(const char* name, int* index);
/// 0 for a key that is defined, else -1, without a message.
int BnkIsDef(const char* name);
/// The number of keys.
int BnkNdf();

/// Stores at most the size that the key was defined with.
int BnkPut(const char* name, int size, const void* data);
/// Copies at most size bytes; used becomes the value's whole size, 0 before the first put. An alias
/// and what it belongs to always have their defined size. An unknown key leaves both alone.
int BnkGet(const char* name, int size, int* used, void* data);

// The same without a search by name in each call: cache is the caller's, one for each key and bank,
// and 0 at first.
int BnkfPut(const char* name, int* cache, int size, const void* data);
int BnkfGet(const char* name, int* cache, int size, int* used, void* data);

/// Prints all keys on standard output.
void BnkLst();

// --- A bank in a file, shared by processes ---

/// Creates the file and moves the process's bank into it, if there is one. An old file is only
/// replaced if it holds a bank or nothing. The file is removed when the process that created it
/// ends or closes the bank.
int BnkShmCreate(int bufsize, const char* path);
/// Ends the process's bank and takes the one in the file.
int BnkShmOpen(const char* path);
int BnkShmClose();

// --- Keys shared over the network ---

/// Connects to the server on a host, "name" or "name:port"; the port is 5000 unless given, the host
/// this one when the name is empty. Keys that were exported before keep their connection.
int BnkConnect(const char* server);
/// Defines the key at the server. From then on each put is sent there, and each get first takes
/// over what changed there; after a failed transfer the key is the process's own again.
int BnkExport(const char* name);
int BnkExportAll();
/// Serves the process's bank on a port, 0 for 5000. Returns only when it can't begin, with -1. It
/// serves other machines, too, and asks nobody who he is: whoever reaches the port can read and
/// change all values. A client that names an unknown key, or takes more than five seconds for a
/// message, loses its connection.
int BnkServer(int port);
}
#pragma GCC visibility pop
