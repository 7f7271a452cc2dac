/*
 * Keeps named values of fixed size in one block of memory, where a record for each key holds its
 * place, its sizes and its counts of puts and gets. BnkIni() has to come first, then BnkDef() and
 * BnkEqv() make keys, BnkPut() and BnkGet() copy values, and BnkEnd() gives the block up. The
 * public functions turn a name into a record number and leave the copying to put() and get(). Keys
 * that are exported here also send their changes on, and take over changes before they are read.
 */
#include "bank.h"

#include <algorithm>
#include <cstdarg>
#include <limits>

#include "bankkey.h"
#include "exportedkeys.h"
#include "qwt.h"

using namespace brekton;

namespace {

constexpr int succeeded = 0, failed = -1;

/// A rounded size may be just beyond what an int holds.
int shown(std::int64_t size) {
    return static_cast<int>(std::min<std::int64_t>(size, std::numeric_limits<int>::max()));
}

/// The checks that keys and aliases share; the place in the index for the new one, or -1.
int placeForNewKey(const Block& block, const char* name, int size) {
    // Nothing in the block is changed here, so a refused definition leaves the bank as it was.
    if (size <= 0) {
        say(0, stderr, "BNK: data size must be grater than 1: %s\n", name);
        return -1;
    }
    if (block.keys == maxKeys) {
        say(0, stderr, "BNK: too many definition in BNKdef: %d\n", block.keys);
        return -1;
    }
    if (findKey(block, name) >= 0) {
        say(0, stderr, "BNK: double definition occur in BNKdef: %s\n", name);
        return -1;
    }
    // Unlike the checks around it, this one only tells and lets the definition go on.
    if (std::strlen(name) > maxName)
        say(0, stderr, "BNK: keyword length exceed BNK_MAXNAM for %s\n", name);
    const std::int64_t needed = block.dataUsed + slotSize(size);
    if (needed > block.dataSize) {
        say(0, stderr, "BNK: you must expand bufsize in BNKINI (now size = %d)\n", shown(needed));
        return -1;
    }
    return placeOf(block, name);
}

bool aliasFits(const KeyRecord& old, const char* newName, int size, const char* oldName,
               int start) {
    if (size <= 0) {
        say(0, stderr, "BNK: data size must be grater than 1: %s\n", newName);
        return false;
    }
    // start counts bytes from 1. In a key of 16 bytes, 8 bytes from start 9 end at 8 + 9 - 1 = 16
    // and fit, while start 10 would end at 17. The sum is formed in 64 bits because two large ints
    // could overflow.
    if (start < 1 || std::int64_t{size} + start - 1 > old.definedSize) {
        say(0, stderr, "BNK: data size exceeds for %s in BNKEQV: %s\n", oldName, newName);
        return false;
    }
    // From here on there are only warnings: an alias for a part of a key is allowed.
    if (start != 1)
        say(1, stderr, "BNK: WARNING: start=%d is not recommended for BNKEQV: %s\n", start,
            newName);
    else if (size != old.definedSize)
        say(1, stderr,
            "BNK: WARNING: DATA size mismatch in BNKEQV: %s\n"
            "       define -> %d\n       now    -> %d\n",
            newName, old.definedSize, size);
    return true;
}

/// The key's number by the caller's cache, which is filled on first use; -1 after a message.
int cachedKey(const char* name, int* cache) {
    const Block* block = bank().block;
    // The cache holds the record number plus 1, so that 0 can mean empty. Only its range is
    // checked and not the name, so a caller needs a separate cache for each name, and has to set
    // it back to 0 when the keys are defined anew.
    if (block != nullptr && *cache > 0 && *cache <= block->keys) return *cache - 1;
    const int record = requireKey(name);
    if (record >= 0) *cache = record + 1;
    return record;
}

/// Most values are numbers, for which a call of the general copy would take longer than the rest.
void copyValue(const char* from, int size, char* to) {
    if (size == 8)
        std::memcpy(to, from, 8);
    else if (size == 4)
        std::memcpy(to, from, 4);
    else
        std::copy_n(from, size, to);
}

// Needs a valid record in an existing bank, which cachedKey() has made sure of.
int put(int record, const char* name, int size, const void* data) {
    Block& block = *bank().block;
    KeyRecord& key = block.records[record];
    if (size > key.definedSize)
        warnOverflow(key, name, size);
    else if (size < key.definedSize)
        say(5, stdout,
            "BNK: DEBUG: DATA size mismatch in BNKPUT: %s\n"
            "       define -> %d\n       now    -> %d\n",
            name, key.definedSize, size);
    // A value that is too long is cut: 12 bytes for a key of 8 store the first 8. A shorter one
    // replaces only the beginning of the slot, and usedSize remembers how much. A negative size
    // stores nothing.
    key.usedSize = std::clamp(size, 0, key.definedSize);
    copyValue(static_cast<const char*>(data), key.usedSize, block.slot(key));
    ++key.puts;
    // The value is stored and counted here before it is sent, so a failure to send doesn't take it
    // back.
    return isExportedHere(record) && !sendPut(record, name, size, data) ? failed : succeeded;
}

void tellOddGet(const KeyRecord& key, const char* name, int size, int used) {
    // A key without flags is filled by its own puts alone. With flags, the value may have come in
    // under another name of the family or through the export, so a count of 0 is only worth a
    // debug message.
    if (key.puts == 0 && key.flags == 0)
        say(1, stderr, "BNK: WARNING: BNKGET without BNKPUT: %s\n", name);
    else if (key.puts == 0)
        say(5, stdout, "BNK: DEBUG: BNKGET without BNKPUT: %s\n", name);
    else if (size != used)
        say(5, stdout,
            "BNK: DEBUG: DATA size mismatch in BNKGET: %s\n"
            "       used   -> %d\n       now    -> %d\n",
            name, used, size);
}

int get(int record, const char* name, int size, int* used, void* data) {
    // Must come before the record is read, so that the size, the counts and the value are the
    // current ones.
    if (isExportedHere(record)) takeOverChanges(record);
    Block& block = *bank().block;
    KeyRecord& key = block.records[record];
    *used = key.valueSize();
    tellOddGet(key, name, size, *used);
    // Copies no more than the caller asks for and no more than there is; the rest of the caller's
    // buffer stays untouched. used still tells the full size: asking for 4 bytes of 8 copies 4 and
    // reports 8.
    copyValue(block.slot(key), std::clamp(size, 0, *used), static_cast<char*>(data));
    ++key.gets;
    return succeeded;
}

void listKey(const KeyRecord& key) {
    // Longer names are cut to 32 characters to keep the columns aligned.
    std::printf("%-32.32s %8d %8d%10.0f%10.0f  %s%s\n", key.name, key.definedSize, key.usedSize,
                key.puts, key.gets, (key.flags & family) != 0 ? "FAMILY" : "SINGLE",
                (key.flags & exported) != 0 ? ",EXPORT" : "");
}

}  // namespace

Bank brekton::currentBank;

// The memory is all zeros. The result is null when there isn't enough memory, which the caller has
// to check.
PrivateBlock brekton::newPrivateBlock(std::size_t size) {
    return PrivateBlock(static_cast<Block*>(std::calloc(size, 1)));
}

// Takes over the block and frees the one owned before, so pointers to records of the former block
// end here. With null the bank counts as not initialized.
void brekton::useOwn(PrivateBlock block) {
    bank().own = std::move(block);
    bank().block = bank().own.get();
}

void brekton::endFormerBank() {
    if (bank().block == nullptr) return;
    say(1, stderr, "BNK: WARNING: already initialized, clear all BNK keys\n");
    BnkEnd();
}

void brekton::say(int level, std::FILE* stream, const char* format, ...) {
    // A message of level 0 appears from chatter 0 on, a warning of level 1 from chatter 1 on.
    if (qwt_msg_chatter() < level) return;
    // Flushing before and after keeps the message in order with the output that goes through qwt.
    qwt_flush();
    va_list values;
    va_start(values, format);
    std::vfprintf(stream, format, values);
    va_end(values);
    qwt_flush();
}

void brekton::warnOverflow(const KeyRecord& key, const char* name, int size) {
    say(1, stderr,
        "BNK: WARNIG: DATA Overflow in BNKPUT: %s\n       define -> %d\n       now    -> %d\n",
        name, key.definedSize, size);
}

Block* brekton::requireBlock() {
    if (bank().block == nullptr) say(0, stderr, "BNK: BnkIni required before any key is used\n");
    return bank().block;
}

// Gives -1 both without a bank and for an unknown name; the message tells which it was.
int brekton::requireKey(const char* name) {
    const Block* block = requireBlock();
    if (block == nullptr) return -1;
    const int record = findKey(*block, name);
    if (record < 0) say(0, stderr, "BNK: illegal keyword detected ---> %s\n", name);
    return record;
}

bool brekton::defineKey(const char* name, int size) {
    Block* block = requireBlock();
    if (block == nullptr) return false;
    const int place = placeForNewKey(*block, name, size);
    if (place < 0) return false;
    addKey(*block, place, name, size);
    // The cast loses nothing, as placeForNewKey() has checked that the sum fits into the buffer.
    block->dataUsed += static_cast<int>(slotSize(size));
    return true;
}

// Makes a second name for bytes of an existing key. All checks come before the first change, so a
// refused alias leaves both the block and the old key alone.
bool brekton::defineAlias(const char* newName, int size, const char* oldName, int start) {
    const int record = requireKey(oldName);
    if (record < 0) return false;
    Block& block = *bank().block;
    KeyRecord& old = block.records[record];
    if (!aliasFits(old, newName, size, oldName, start)) return false;
    const int place = placeForNewKey(block, newName, size);
    if (place < 0) return false;
    KeyRecord& alias = addKey(block, place, newName, size);
    // The alias points into the old key's slot, and dataUsed doesn't grow. With start 1 both begin
    // at the same byte, with start 9 the alias begins 8 bytes later. As the old key's own offset
    // is the base, an alias of an alias works as well.
    alias.offset = old.offset + start - 1;
    alias.flags |= family;
    // The old key is marked too, since its value can now change without a put of its own.
    old.flags |= family;
    return true;
}

// An unknown key gives 0 after a message, just like one that was never put.
double brekton::countPuts(const char* name, int* cache) {
    const int record = cachedKey(name, cache);
    return record < 0 ? 0 : bank().block->records[record].puts;
}

int BnkIni(int bufsize) {
    // The former bank ends before the new size is looked at, so even a call that fails leaves no
    // old keys behind.
    endFormerBank();
    if (bufsize < 0) return failed;
    PrivateBlock block = newPrivateBlock(blockSize(bufsize));
    if (block == nullptr) return failed;
    // The block is set up before it becomes the current one, so no other function meets it half
    // ready.
    clear(*block, bufsize);
    useOwn(std::move(block));
    return succeeded;
}

int BnkEnd() {
    // A mapped bank has its own way to close. Otherwise the connections are reset and the owned
    // block is freed, which also succeeds without a bank.
    if (bank().mappedLength > 0) return BnkShmClose();
    bank().connections.fill(noConnection);
    useOwn(nullptr);
    return succeeded;
}

int BnkDef(const char* name, int size) { return defineKey(name, size) ? succeeded : failed; }

int BnkEqv(const char* newName, int size, const char* oldName, int start) {
    if (!defineAlias(newName, size, oldName, start)) return failed;
    // This can't fail, as defineAlias() has just found the same name.
    const int old = findKey(*bank().block, oldName);
    // If sending fails the call reports it, but the alias remains defined here.
    return isExportedHere(old) && !sendAlias(old, newName, size, oldName, start) ? failed
                                                                                 : succeeded;
}

// The index counts from 0 and is -1 on failure. It can't serve as a cache for BnkfPut() or
// BnkfGet(), whose numbers count from 1.
int BnkKey(const char* name, int* index) {
    *index = requireKey(name);
    return *index < 0 ? failed : succeeded;
}

// Asks without a message, even when there is no bank. A defined key gives 0, so the result must
// not be used as a truth value.
int BnkIsDef(const char* name) {
    const Block* block = bank().block;
    return block != nullptr && findKey(*block, name) >= 0 ? succeeded : failed;
}

int BnkNdf() { return bank().block == nullptr ? 0 : bank().block->keys; }

int BnkPut(const char* name, int size, const void* data) {
    // An empty cache means a search by name in every call. Callers that put the same key often
    // save it by keeping a cache and calling BnkfPut().
    int cache = 0;
    return BnkfPut(name, &cache, size, data);
}

int BnkGet(const char* name, int size, int* used, void* data) {
    int cache = 0;
    return BnkfGet(name, &cache, size, used, data);
}

int BnkfPut(const char* name, int* cache, int size, const void* data) {
    const int record = cachedKey(name, cache);
    return record < 0 ? failed : put(record, name, size, data);
}

int BnkfGet(const char* name, int* cache, int size, int* used, void* data) {
    const int record = cachedKey(name, cache);
    return record < 0 ? failed : get(record, name, size, used, data);
}

void BnkLst() {
    const Block* block = requireBlock();
    if (block == nullptr) return;
    const std::string line(78, '-');
    // What qwt still holds must come out before the table, which is printed past it.
    qwt_flush();
    std::printf("\nBNK: (data storge system) Ver.3.4\n");
    std::printf("    # of key    : %d/%d\n    buffer size : %d\n    buffer used : %d\n",
                block->keys, block->capacity, block->dataSize, block->dataUsed);
    std::printf(
        "%s\nName                            Allocated     Used      #Put      #Get  Attrib\n"
        "%s\n",
        line.c_str(), line.c_str());
    std::for_each(block->records, block->records + block->keys, listKey);
    std::printf("%s\n", line.c_str());
    qwt_flush();
}
