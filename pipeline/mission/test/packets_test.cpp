/*
 * Writes small FITS files of packets into a scratch folder, reads them back through the norv_rpt
 * functions, and checks the byte order helpers on plain values. PacketFile keeps the path and the
 * handle: a test writes the file first, then open sets the handle that the reads and the close
 * use. Reads move forward through the table, so packets come in the order of its rows.
 */
#include "norvpackets.h"

#include <gmock/gmock.h>

#include <bit>
#include <cstdint>

#include "norvbytes.h"
#include "testing/captured.h"
#include "testing/fitstable.h"
#include "testing/scratchfolder.h"

using testing::ElementsAre;
using testing::HasSubstr;

namespace {

FitsTable packets() {
    FitsTable table("PACKETS", {{"S_TIME", "1D"},
                                {"R_TIME", "1D"},
                                {"TI", "1V"},
                                {"VCID", "1I"},
                                {"APID", "1I"},
                                {"CCSDS_PACKET", "1PB"}});
    // 4e9 is above the largest 32-bit signed int, so TI must be read as unsigned. The third VCID,
    // 0x45, is 5 with bit 6 set, which a mask of 0x3f removes.
    table.row({100.5, 200.5, 4e9, 5, 0x11, std::vector<double>{1, 2, 3, 4}});
    table.row({101.5, 201.5, 7, 6, 0x12, std::vector<double>{5}});
    table.row({102.5, 202.5, 8, 0x45, 0x13, std::vector<double>{}});
    return table;
}

class PacketFile : public testing::Test {
protected:
    const ScratchFolder folder;
    const std::string path = folder / "packets.fits";
    packet_file* file = nullptr;

    // The selection is four runs of equal length laid end to end, so its size must be a multiple
    // of 4: {0x3f, 5, 0, 0} gives n = 1 and one value to each pointer.
    int open(const std::vector<int>& selection) {
        const int n = static_cast<int>(selection.size()) / 4;
        const int* s = selection.data();
        return norv_rpt_open(&file, path.c_str(), n, s, s + n, s + 2 * n, s + 3 * n);
    }
};

TEST_F(PacketFile, GivesPacketsInFullOrCut) {
    writeFits(path, {FitsTable(), packets()});
    ASSERT_EQ(open({}), 0);
    double sTime = 0, rTime = 0;
    unsigned ti = 0;
    int vcid = 0, apid = 0, length = 0;
    unsigned char packet[4] = {};
    // There is room for 3 of the packet's 4 bytes: length still reports 4, and the last byte of
    // the buffer stays 0.
    EXPECT_EQ(norv_rpt_read(file, 3, &sTime, &rTime, &ti, &vcid, &apid, packet, &length), 0);
    EXPECT_EQ(sTime, 100.5);
    EXPECT_EQ(rTime, 200.5);
    EXPECT_EQ(ti, 4000000000U);
    EXPECT_EQ(apid, 0x11);
    EXPECT_EQ(length, 4);
    EXPECT_THAT(packet, ElementsAre(1, 2, 3, 0));
    EXPECT_EQ(norv_rpt_close(file), 0);
    EXPECT_EQ(norv_rpt_close(nullptr), -1);
}

TEST_F(PacketFile, SelectsChannelsAndProcesses) {
    writeFits(path, {FitsTable(), packets()});
    // Virtual channel 5 whatever its upper bits, any process.
    ASSERT_EQ(open({0x3f, 5, 0, 0}), 0);
    double time = 0, ignored = 0;
    unsigned ti = 0;
    std::vector<double> times;
    int status = 0;
    // Outputs that aren't wanted may be null, and so may the packet when its room is 0.
    while ((status = norv_rpt_read(file, 0, &time, &ignored, &ti, nullptr, nullptr, nullptr,
                                   nullptr)) == 0)
        times.push_back(time);
    EXPECT_EQ(status, -2);
    EXPECT_THAT(times, ElementsAre(100.5, 102.5));
    norv_rpt_close(file);
}

TEST_F(PacketFile, WithAFaultIsRefused) {
    const struct {
        FitsTable table;
        const char* message;
    } cases[] = {{FitsTable::image("IMAGE", {{1, 2}}), "hdutype is not BINARY_TBL"},
                 {FitsTable("PACKETS", {{"S_TIME", "1D"}}), "invalid NAXIS2 = 0"},
                 {FitsTable("PACKETS", {{"S_TIME", "1D"}}).row({1}),
                  "fits_get_colnum('R_TIME') failed (219)"}};
    for (const auto& [table, message] : cases) {
        writeFits(path, {FitsTable(), table});
        EXPECT_THAT(errorsOf([&] { EXPECT_NE(open({}), 0); }), HasSubstr(message));
        EXPECT_EQ(file, nullptr);
    }
}

TEST(NetworkOrder, HasTheMostSignificantByteFirst) {
    // On a little-endian host 0xf03f lies in memory as 3f f0 and six zeros, which is 1.0 in
    // network order.
    EXPECT_EQ(std::bit_cast<std::uint64_t>(norv_hostdouble(std::bit_cast<double>(0xf03fULL))),
              0x3ff0ULL << 48);
    EXPECT_EQ(norv_netfloat(norv_hostfloat(1.5F)), 1.5F);
    double values[] = {1, 2, 3};
    // A count of 2 leaves the third value alone, and a negative count changes nothing.
    norv_netdouble_array(values, 2);
    norv_hostdouble_array(values, 2);
    norv_hostdouble_array(values, -1);
    EXPECT_THAT(values, ElementsAre(1, 2, 3));
}

}  // namespace
