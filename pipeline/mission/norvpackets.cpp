/*
 * Reads telemetry packets row by row from a FITS binary table, passing over rows that match no
 * selection. Opening finds the table and its columns once and keeps their numbers in the record;
 * each read moves the record's row on to the next match and fetches its cells. The helpers report
 * CFITSIO errors through fail, and opening and reading turn a Failed into their return status. A
 * record comes from norv_rpt_open and has to go to norv_rpt_close.
 */
#include "norvpackets.h"

#include <algorithm>
#include <cstdio>
#include <memory>
#include <string>
#include <vector>

#include "failure.h"
#include "fitscalls/fitscalls.h"
#include "fitstables.h"

using pranzel::fail;

namespace {

/// The record with what its pointers lead to.
struct OpenPacketFile : packet_file {
    // filename and the four list pointers of the base lead into these two members, so neither may
    // change size after construction and the object isn't copied.
    std::string name;
    std::vector<int> values;

    OpenPacketFile(const char* path, int n, const int* vcidMask, const int* vcidValue,
                   const int* apidMask, const int* apidValue)
        : packet_file{}, name(path) {
        filename = name.data();
        selections = n;
        // Without selections the lists aren't touched, so the caller may pass null for them, and
        // the four pointers stay null.
        if (n <= 0) return;
        // The lists lie end to end: for n = 2 they start at 0, 2, 4 and 6.
        for (const int* list : {vcidMask, vcidValue, apidMask, apidValue})
            values.insert(values.end(), list, list + n);
        vcid_mask = values.data();
        vcid_value = vcid_mask + n;
        apid_mask = vcid_value + n;
        apid_value = apid_mask + n;
    }
    OpenPacketFile(const OpenPacketFile&) = delete;
    ~OpenPacketFile() {
        int status = 0;
        if (fits != nullptr) fits_close_file(fits, &status);
    }
};

void failOn(int status, const char* call) {
    if (status != 0) fail(status, "norv_rpt: open: %s failed (%d)\n", call, status);
}

void moveToPackets(packet_file& file) {
    int status = 0, type = 0;
    // CFITSIO counts the primary HDU as 1, so this is the first extension.
    fits_movabs_hdu(file.fits, 2, &type, &status);
    failOn(status, "fits_movabs_hdu()");
    if (type != BINARY_TBL)
        fail(-1, "norv_rpt: open: hdutype is not BINARY_TBL (hdutype=%d)\n", type);
    file.rows = static_cast<long>(fitscalls::countRows(file.fits, &status));
    failOn(status, "fits_read_key_lng()");
    // An empty table is an error at opening, not an end of file at the first read.
    if (file.rows < 1) fail(-1, "norv_rpt: open: invalid NAXIS2 = %ld\n", file.rows);
}

int columnNumber(fitsfile* fits, const char* name) {
    int status = 0;
    const int number = pranzel::findColumn(fits, name, 0, &status);
    failOn(status, (std::string("fits_get_colnum('") + name + "')").c_str());
    return number;
}

void openFile(OpenPacketFile& file) {
    int status = 0;
    fitscalls::openNamed(file.filename, READONLY, &file.fits, &status);
    if (status != 0)
        fail(status, "norv_rpt: open: fits_open_file('%s') failed (%d)\n", file.filename, status);
    moveToPackets(file);
    file.s_time_column = columnNumber(file.fits, "S_TIME");
    file.r_time_column = columnNumber(file.fits, "R_TIME");
    file.ti_column = columnNumber(file.fits, "TI");
    file.vcid_column = columnNumber(file.fits, "VCID");
    file.apid_column = columnNumber(file.fits, "APID");
    file.packet_column = columnNumber(file.fits, "CCSDS_PACKET");
}

void failOnRead(int status, const char* call, const char* column, long row) {
    if (status != 0)
        fail(status, "norv_rpt: read: %s('%s') failed at irow=%ld\n", call, column, row);
}

/// The current row's cell.
template <typename Number>
Number cell(const packet_file& file, int column, int type, const char* call, const char* name) {
    Number value = 0;
    int status = 0;
    fits_read_col(file.fits, type, column, file.row, 1, 1, nullptr, &value, nullptr, &status);
    failOnRead(status, call, name, file.row);
    return value;
}

bool isSelected(const packet_file& file, int vcid, int apid) {
    // One matching pair is enough. With mask 0x3f and value 0x05 a VCID of 0x45 matches, as 0x45 &
    // 0x3f is 0x05; a value with bits outside its mask matches nothing.
    for (int i = 0; i < file.selections; ++i)
        if ((vcid & file.vcid_mask[i]) == file.vcid_value[i] &&
            (apid & file.apid_mask[i]) == file.apid_value[i])
            return true;
    return file.selections == 0;
}

/// Moves on to the next row that is selected; false at the end.
bool findNext(packet_file& file, int& vcid, int& apid) {
    while (file.row < file.rows) {
        // The row moves before it is read, so it starts at 0, and a call after a failed read goes
        // on behind that row. At the end it stays at the last one, and further calls return false
        // again.
        ++file.row;
        vcid = cell<int>(file, file.vcid_column, TINT, "fits_read_col_int", "VCID");
        apid = cell<int>(file, file.apid_column, TINT, "fits_read_col_int", "APID");
        if (isSelected(file, vcid, apid)) return true;
    }
    return false;
}

/// Returns the packet's whole length.
int readPacket(const packet_file& file, unsigned char* packet, int maximum) {
    long length = 0, offset = 0;
    int status = 0;
    fits_read_descript(file.fits, file.packet_column, file.row, &length, &offset, &status);
    failOnRead(status, "fits_read_descript", "CCSDS_PACKET", file.row);
    // The length comes from the row's descriptor and isn't cut: with 300 bytes and a maximum of
    // 256 the buffer gets 256 and the caller is told 300.
    const long wanted = std::min<long>(length, maximum);
    if (packet != nullptr && wanted > 0)
        fits_read_col(file.fits, TBYTE, file.packet_column, file.row, 1, wanted, nullptr, packet,
                      nullptr, &status);
    failOnRead(status, "fits_read_col_byt", "CCSDS_PACKET", file.row);
    return static_cast<int>(length);
}

}  // namespace

int norv_rpt_open(packet_file** file, const char* filename, int n, const int* vcid_mask,
                  const int* vcid_value, const int* apid_mask, const int* apid_value) {
    *file = nullptr;
    if (filename == nullptr || *filename == '\0') {
        std::fprintf(stderr, "norv_rpt: open: filename == %s\n",
                     filename == nullptr ? "NULL" : "''");
        return -1;
    }
    auto opened =
        std::make_unique<OpenPacketFile>(filename, n, vcid_mask, vcid_value, apid_mask, apid_value);
    // If this fails, the destructor of opened closes the file where it was open already, and *file
    // stays null.
    try {
        openFile(*opened);
    } catch (const pranzel::Failed& failed) {
        return failed.status;
    }
    *file = opened.release();
    return 0;
}

int norv_rpt_read(packet_file* file, int maximum, double* s_time, double* r_time, unsigned* ti,
                  int* vcid, int* apid, unsigned char* packet, int* length) {
    if (file == nullptr) return -1;
    try {
        int channel = 0, process = 0;
        if (!findNext(*file, channel, process)) return -2;
        *s_time = cell<double>(*file, file->s_time_column, TDOUBLE, "fits_read_col_dbl", "S_TIME");
        *r_time = cell<double>(*file, file->r_time_column, TDOUBLE, "fits_read_col_dbl", "R_TIME");
        *ti = cell<unsigned>(*file, file->ti_column, TUINT, "fits_read_col_uint", "TI");
        if (vcid != nullptr) *vcid = channel;
        if (apid != nullptr) *apid = process;
        const int whole = readPacket(*file, packet, maximum);
        if (length != nullptr) *length = whole;
        return 0;
    } catch (const pranzel::Failed& failed) {
        return failed.status;
    }
}

int norv_rpt_close(packet_file* file) {
    if (file == nullptr) {
        std::fprintf(stderr, "norv_rpt: close: rpt == NULL\n");
        return -1;
    }
    int status = 0;
    fits_close_file(file->fits, &status);
    // The file is closed above to get the status; the null pointer keeps the destructor from
    // closing it again.
    file->fits = nullptr;
    // The cast is needed because packet_file has no virtual destructor; it holds only for records
    // from norv_rpt_open.
    delete static_cast<OpenPacketFile*>(file);
    return status;
}
