/*
 * Turns the bytes of a row's raw data into its columns per ASIC and per signal. decode refuses
 * data it can't lay out, loads the rest into the bit buffer and takes one block per ASIC from it:
 * header, signals, closing bits, filler. Nothing separates the fields, so every read must keep to
 * the order and widths of the layout, and bitCount_ is the position that the filler and length
 * checks rely on. A format fault is noted in verdict_ and reading goes on; a channel without
 * remapping ends the row.
 */
#include "blockdecoder.h"

#include <algorithm>
#include <bit>
#include <cstring>

#include "libqorlog_1.0/report.h"

using jvdwkzevtid::Bits, jvdwkzevtid::SFFRowData;
using jvdwkzsfflib::BlockDecoder;
using qorlog::logInfo;

namespace {

constexpr int levelBits = 10;  // of pulse heights, reference and common mode
constexpr int wordBytes = 4;
constexpr int largestRow = 208 * 94;  // bytes: every channel of the Compton camera

/// Cuts fields off a word, from its lowest bit on.
struct Fields {
    qorgen::ULongestType word;

    // The mask is a shifted unsigned int, so bits must stay below that type's width. From 0xB805,
    // take(8) gives 5 and leaves 0xB8, from which take(3) gives 0 and leaves 0x17.
    int take(int bits) {
        const int field = static_cast<int>(word & ((1U << bits) - 1));
        word >>= bits;
        return field;
    }
};

/// Gives the row that many ASICs, whose values are all 0.
void startAsics(SFFRowData& row, int count) {
    // Zeroing matters because the row object is reused: ASICs behind the one where decoding stops
    // would otherwise show numbers of an earlier row.
    const auto start = [count](auto&... lists) {
        ((lists.count = count, std::fill_n(lists.values.begin(), count, 0)), ...);
    };
    start(row.m_asic_id, row.m_asic_id_rmap, row.m_readout_flag, row.m_num_readout, row.m_asic_ref,
          row.m_asic_cmn);
    for (Bits* flags : {&row.m_asic_chip, &row.m_asic_trig, &row.m_asic_seu})
        std::ranges::fill(*flags, 0);
}

void setSignalCount(SFFRowData& row, long long count) {
    row.m_readout_asic_id.count = row.m_readout_id.count = row.m_readout_id_rmap.count =
        row.m_pha.count = count;
}

std::string indexed(const char* name, int index) {
    return std::string(name) + "[" + std::to_string(index) + "]";
}

}  // namespace

void jvdwkzsfflib::clearDecoded(SFFRowData& row) {
    startAsics(row, 0);
    setSignalCount(row, 0);
}

BlockDecoder::BlockDecoder(const RemapTable& channels)
    : channels_(channels), buffer_(largestRow, 8) {}

jvdwkzsfflib::Verdict BlockDecoder::decode(SFFRowData& row, long long number) {
    number_ = number;
    verdict_ = {};
    // Below, asic indexes lists of this size, so the count is checked before startAsics fills
    // them.
    if (row.m_num_asic > row.m_asic_id.values.size()) {
        clearDecoded(row);
        report("NUM_ASIC is " + std::to_string(row.m_num_asic) + ", more than the camera has");
        return verdict_;
    }
    const long long length = row.m_raw_asic_data.count;
    if (length % wordBytes != 0) {
        clearDecoded(row);
        report("RAW_ASIC_DATA has " + std::to_string(length) + " bytes");
        return verdict_;
    }
    load(row.m_raw_asic_data);
    startAsics(row, row.m_num_asic);
    // readSignals appends after the current count, which must therefore start at 0.
    setSignalCount(row, 0);
    for (int asic = 0; asic < row.m_num_asic; ++asic)
        if (!decodeBlock(row, asic)) {
            // hasGoodFormat keeps what earlier fields made of it, so a row can fail in both ways.
            // The length isn't checked, as the rest is unread.
            verdict_.isRemapped = false;
            logInfo(2) << "Row " << number << ": remapping info retrieval bad\n";
            return verdict_;
        }
    checkLength(length);
    return verdict_;
}

void BlockDecoder::load(const jvdwkzevtid::List<unsigned char>& data) {
    // What is missing at the end of the data reads as 0.
    buffer_.rewind(usedBytes_);
    // rewind gets the byte count of the row before, so the new one may replace it no earlier than
    // here.
    usedBytes_ = data.count;
    bitCount_ = 0;
    std::memcpy(buffer_.words.get(), data.values.data(), usedBytes_);
    // The first byte is the most significant: 00 04 B8 05 is the word 0x0004B805, whose lowest
    // byte, 5, is read first.
    buffer_.bufByteSwap32(data.count);
}

qorgen::ULongestType BlockDecoder::read(int bits) {
    qorgen::ULongestType field = 0;
    buffer_.io(field, bits, qorgen::BitBuf::UNPACK, qorgen::BitBuf::NORMAL);
    // Zeros read past the end count too, so checkLength notices data that are too short.
    bitCount_ += bits;
    return field;
}

bool BlockDecoder::decodeBlock(SFFRowData& row, int asic) {
    const long long start = bitCount_;
    readHeader(row, asic);
    if (!readSignals(row, asic)) return false;
    Fields end{read(levelBits + 1)};
    row.m_asic_cmn.values[asic] = end.take(levelBits);
    if (!end.take(1)) report(indexed("stop bit", asic) + " bad");
    checkFiller(bitCount_ - start, asic);
    return true;
}

void BlockDecoder::readHeader(SFFRowData& row, int asic) {
    // 8 + 3 + 5 bits for JVD, 12 + 5 for WKZ.
    Fields start{read(row.isWKZ ? 17 : 16)};
    if (row.isWKZ) {
        row.m_asic_id.values[asic] = static_cast<short>(start.take(12));
    } else {
        // A byte of 200 becomes -56, the number under which the table is searched.
        row.m_asic_id.values[asic] = static_cast<signed char>(start.take(8));
        require(start.take(3) == 0, "filler bit bad");
    }
    require(start.take(1), "start bit bad");
    row.m_asic_chip[asic] = static_cast<char>(start.take(1));
    if (!row.m_asic_chip[asic]) report(indexed("asic_chip", asic) + " bit bad");
    row.m_asic_trig[asic] = static_cast<char>(start.take(1));
    row.m_asic_seu[asic] = static_cast<char>(start.take(1));
    if (row.m_asic_seu[asic]) checkUpset(row, asic);
    require(start.take(1), "DM bit bad");
    row.m_readout_flag.values[asic] = static_cast<long long>(read(row.isWKZ ? 64 : 32));
    Fields level{read(1 + levelBits)};
    require(level.take(1), "CM bit bad");
    row.m_asic_ref.values[asic] = level.take(levelBits);
}

void BlockDecoder::checkUpset(const SFFRowData& row, int asic) {
    int layer = 0;
    if (!row.isWKZ) {
        int asicIdRmap = 0, readoutIdRmap = 0;
        // Channel 0 speaks for the whole ASIC. If the table lacks it, layer becomes -999 and the
        // upset is reported.
        lookupRemapping(channels_, row.m_asic_id.values[asic], 0, asicIdRmap, readoutIdRmap, layer);
    }
    const bool isLayer = layer >= 0 && layer < static_cast<int>(row.m_flag_seu.size());
    if (isLayer && row.m_flag_seu[layer]) return;
    report(std::string(row.isWKZ ? "(WKZ) " : "(JVD) ") + indexed("asic_seu", asic) +
           " bit is set");
    logInfo(2) << "but " << (row.isWKZ ? "flag_seu" : indexed("flag_seu", layer))
               << " is not set\n";
}

bool BlockDecoder::readSignals(SFFRowData& row, int asic) {
    const short asicId = row.m_asic_id.values[asic];
    auto channels = static_cast<qorgen::ULongestType>(row.m_readout_flag.values[asic]);
    row.m_num_readout.values[asic] = std::popcount(channels);
    long long signal = row.signalCount();
    // Clearing the lowest 1 each time visits the channels in ascending order, which is that of the
    // pulse heights: 0b10000010 gives 1, then 7.
    for (; channels != 0; channels &= channels - 1, ++signal) {
        const int channel = std::countr_zero(channels);
        int asicIdRmap = 0, readoutIdRmap = 0, layer = 0;
        if (!lookupRemapping(channels_, asicId, channel, asicIdRmap, readoutIdRmap, layer))
            return false;
        row.m_asic_id_rmap.values[asic] = static_cast<unsigned char>(asicIdRmap);
        row.m_readout_asic_id.values[signal] = asicId;
        row.m_readout_id.values[signal] = static_cast<unsigned char>(channel);
        row.m_readout_id_rmap.values[signal] = readoutIdRmap;
        row.m_pha.values[signal] = static_cast<int>(read(levelBits));
    }
    // Set after the loop, so that the signals of an ASIC with an unknown channel stay uncounted.
    setSignalCount(row, signal);
    return true;
}

void BlockDecoder::checkFiller(long long blockBits, int asic) {
    constexpr int unit = 16;
    // 90 bits leave 10 over and need 6 more; the outer % turns 16 into 0 when none are left over.
    const int fillerBits = static_cast<int>((unit - blockBits % unit) % unit);
    if (fillerBits != 0 && read(fillerBits) != 0) report(indexed("end filler", asic) + " bad");
}

void BlockDecoder::checkLength(long long length) {
    constexpr int wordBits = 8 * wordBytes;
    // Rounded up to whole words: 80 bits are 3 words, 12 bytes.
    const long long processed = (bitCount_ + wordBits - 1) / wordBits * wordBytes;
    if (processed == length) return;
    verdict_.hasGoodFormat = false;
    logInfo(2) << "Number of processed bytes for this row is wrong:\n";
    logInfo(2) << "Row # " << number_ << ":   Processed = " << processed
               << "   Expected = " << length << '\n';
}

void BlockDecoder::require(bool isGood, const char* problem) {
    if (!isGood) report(problem);
}

void BlockDecoder::report(const std::string& problem) {
    verdict_.hasGoodFormat = false;
    logInfo(2) << "Row " << number_ << ": " << problem << '\n';
}
