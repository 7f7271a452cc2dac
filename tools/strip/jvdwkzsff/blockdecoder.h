/// Unpacks the read-out of an occurrence.
///
/// RAW_ASIC_DATA is a string of bits: that of 32-bit words, the first byte of each its most
/// significant, read from their least significant bit on. NUM_ASIC blocks follow one another in it,
/// each filled up with zeros to a multiple of 16 bits. Numbers begin with their lowest bit.
///
///     JVD   WKZ   bits of the field
///     8     12    number of the ASIC; JVD: signed
///     3     0     filler, 0
///     1     1     start, 1
///     1     1     ASIC_CHIP, 1
///     1     1     ASIC_TRIG
///     1     1     ASIC_SEU; if 1, the layer's flag in FLAG_SEU is 1
///     1     1     DM, 1
///     32    64    READOUT_FLAG, which has a 1 for each channel that was read out
///     1     1     CM, 1
///     10    10    ASIC_REF
///     10    10    PHA of each of these channels
///     10    10    ASIC_CMN
///     1     1     stop, 1
#pragma once

#include <string>

#include "jvdwkzevtid.h"
#include "libqorgen_1.0/bitbuf.h"
#include "remaptable.h"

namespace jvdwkzsfflib {

struct Verdict {
    bool hasGoodFormat = true;
    bool isRemapped = true;  ///< every channel was found in the remapping table
    bool isGood() const { return hasGoodFormat && isRemapped; }
};

class BlockDecoder {
public:
    /// channels must outlive the decoder.
    explicit BlockDecoder(const RemapTable& channels);

    /// Fills the decoded columns of a row from its NUM_ASIC, RAW_ASIC_DATA and FLAG_SEU, and logs
    /// what is wrong with them. It stops at a channel that can't be remapped: the signals are then
    /// those of the ASICs before. A row with more ASICs than the camera has, or with data that
    /// aren't made of 32-bit words, gets none. number is the row's, for messages.
    Verdict decode(jvdwkzevtid::SFFRowData& row, long long number);

private:
    qorgen::ULongestType read(int bits);
    void load(const jvdwkzevtid::List<unsigned char>& data);
    bool decodeBlock(jvdwkzevtid::SFFRowData& row, int asic);
    void readHeader(jvdwkzevtid::SFFRowData& row, int asic);
    void checkUpset(const jvdwkzevtid::SFFRowData& row, int asic);
    bool readSignals(jvdwkzevtid::SFFRowData& row, int asic);
    void checkFiller(long long blockBits, int asic);
    void checkLength(long long length);
    void require(bool isGood, const char* problem);
    void report(const std::string& problem);

    const RemapTable& channels_;
    qorgen::BitBuf buffer_;
    qorgen::SizeType usedBytes_ = 0;
    long long bitCount_ = 0;  ///< read from the row so far
    long long number_ = 0;
    Verdict verdict_;
};

/// Leaves the row without ASICs and signals.
void clearDecoded(jvdwkzevtid::SFFRowData& row);

}  // namespace jvdwkzsfflib
