/*
 * Writes or verifies the checksums of a file's HDUs through CFITSIO and reports failures as test
 * assertions. CFITSIO calls do nothing once the status is above 0, so one status runs through all
 * the calls and is looked at after closing.
 */
#pragma once

#include <fitsio.h>
#include <gmock/gmock.h>

#include <string>

/// Gives each HDU its checksums.
inline void addChecksums(const std::string& path) {
    fitsfile* file = nullptr;
    int status = 0, hdus = 0;
    fits_open_diskfile(&file, path.c_str(), READWRITE, &status);
    fits_get_num_hdus(file, &hdus, &status);
    for (int hdu = 1; hdu <= hdus; ++hdu) {
        fits_movabs_hdu(file, hdu, nullptr, &status);
        fits_write_chksum(file, &status);
    }
    fits_close_file(file, &status);
    ASSERT_EQ(status, 0);
}

/// Each HDU has the checksums that it tells, if any.
inline void expectValidChecksums(const std::string& path) {
    fitsfile* file = nullptr;
    int status = 0, hdus = 0;
    fits_open_diskfile(&file, path.c_str(), READONLY, &status);
    fits_get_num_hdus(file, &hdus, &status);
    for (int hdu = 1; hdu <= hdus; ++hdu) {
        int data = 0, whole = 0;
        fits_movabs_hdu(file, hdu, nullptr, &status);
        fits_verify_chksum(file, &data, &whole, &status);
        // CFITSIO gives 1 for a right sum, 0 for a missing one and -1 for a wrong one, so only -1
        // fails.
        EXPECT_GE(data, 0) << path << ", HDU " << hdu;
        EXPECT_GE(whole, 0) << path << ", HDU " << hdu;
    }
    fits_close_file(file, &status);
    EXPECT_EQ(status, 0);
}
