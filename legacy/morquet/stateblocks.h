/// What the library's routines share with each other and with the tools that call them: the data
/// that converting a file of events needs.
///
/// Tools read and set members by their place, so that order and widths are fixed. In arrays of
/// several dimensions the last index of C is the caller's first. Everything is 0 until it is set.
#pragma once

#pragma GCC visibility push(default)

/// What calibration files tell about both imagers.
struct CalibrationBlock {
    int seed;  ///< state of random_
    float ran_seed;
    float cal_kev, cal_adu, cal_norm, cal_ratio;  ///< the gas imager's calibration line
    int gain_map_ix, gain_map_iy;                 ///< the calibration source's place, 1 to 256
    /// A rise time times rt_bin_factor plus rt_lower_disc is in units of the rise-time map.
    float rti_offset, rt_lower_disc, rt_bin_factor;
    /// x = a + b u + c v and y = d + e u + f v, in mm, for the electronic position (u, v).
    float pos_coef[6];
    float pos_coef_inv[6];
    int spare_a;
    float gain_map[256][256], x_err_map[256][256], y_err_map[256][256], rt_map[256][256];
    float pi_gain_kev;  ///< of the CCDs, per channel
    int spare_b[8];
    float pi_offset;               ///< keV
    float pha_break1, pha_break2;  ///< where the CCDs' pulse heights are packed more densely
    int pi_break1, pi_break2;      ///< the same for PI
    int gain_corr_mode;            ///< -1 none, 0 linear, else the number of powered CCDs
};

/// What the event file is.
struct OperationModeBlock {
    int pos_det;  ///< 1 FLF, 2 POW2, -1 unknown
    int raw_bins, pha_channels, rise_bins, spread_bins;
    int detector_type;  ///< 1 gas imager, 2 CCD
    int instrument;     ///< 1 to 3 WQJ0 to WQJ2, 4 and 5 KZH2 and KZH3, -1 unknown
    int bit_rate, data_mode;
    int event_rows;
    int col_time, col_det_x, col_det_y, col_ele_x, col_ele_y, col_sky_x, col_sky_y, col_ccdid,
        col_pha, col_pi, col_spread, col_rise_time, col_rti;
    int n_columns;  ///< those whose scaling shall be reset; only tools set it
    int n_ccds_on;
};

/// How positions are transformed.
struct TransformBlock {
    float coe[4][6];  ///< as pos_coef, for each CCD, or in places 1 and 2 for each POS_DET
    float det_scale;
    float spare_t[3];
    float det_x_scl, det_x_siz, det_x_cen, det_x_pix1;  ///< mm a pixel, pixels
    float det_y_scl, det_y_siz, det_y_cen, det_y_pix1;
    float fov_x_mm, fov_y_mm;
    int rti_channels, pi_channels;
};

struct TelescopeBlock {
    /// In mm as calibration files tell it, in pixels after the events were converted.
    float opt_axis_det_x, opt_axis_det_y;
    float opt_axis_sky_x, opt_axis_sky_y;
    float fc_x_scl, fc_y_scl;  ///< arcmin per mm
    float focal_length;
    float det_rot;  ///< degrees
};

struct StartStopBlock {
    double tstart, tstop;
};

/// Settings on board, for each CCD or grade 1 if it is on.
struct CcdSettingsBlock {
    int ccd_on[4], grade_on[8], hk[44];
};

struct CcdGeometryBlock {
    float ccd_n_rows, ccd_n_cols, ccd_row_size, ccd_col_size, ccd_row_gap, ccd_col_gap, ccd_r_width,
        ccd_c_width, ccd_r_dead, ccd_c_dead;
};

struct MisalignmentBlock {
    double align[3][3];    ///< turns satellite axes into the telescope's
    double align_t[3][3];  ///< the other way round
    float gas_off_x, gas_off_y, ccd_off_x, ccd_off_y;  ///< radians
};

/// Attitude and pointing. Degrees, but for what says radians or arcmin.
struct AspectBlock {
    int sky_x_size, sky_y_size;
    int att_rows, att_col_quat, att_col_time, att_col_sensor;
    float sky_x_ref_pix, sky_y_ref_pix, sky_ref_ra, sky_ref_dec, sky_x_scale, sky_y_scale, equinox;
    float mean_euler[3], sun_lon, z_sun_angle;  ///< radians
    float fixed_euler[3];
    float nom_ra, nom_dec;
    int spare_asp_a;
    float bin_mean_ra, ra_sigma, bin_mean_dec, dec_sigma, bin_mean_roll, roll_sigma;
    float mean_ra, mean_dec, mean_roll;
    float mean_offset, offset_sigma;  ///< arcmin
    int spare_asp_b;
};

struct AspectTimeBlock {
    double att_tstart, att_tstop;
};

struct GainHistoryBlock {
    static constexpr int capacity = 5000;

    int n_entries;
    int hv_low[capacity], hv_high[capacity];
    float temperature[capacity], fe55_peak[capacity], rt_peak[capacity];
    float ccd_coef[4][8][capacity];
    float chip_orig_gain[4];
    float gain_scale, gain_offset_kev;  ///< only tools set them
    int gmap_dim;
    float gmap_coef[5];
};

/// The gas imager's entries last from entry_time to entry_stop.
struct GainHistoryTimeBlock {
    double entry_stop[GainHistoryBlock::capacity], entry_time[GainHistoryBlock::capacity];
};

extern "C" {
extern CalibrationBlock cal_;
extern OperationModeBlock operation_mode_;
extern TransformBlock transform_;
extern TelescopeBlock telescope_;
extern StartStopBlock start_stop_;
extern CcdSettingsBlock wqj_ob_params_;
extern CcdGeometryBlock wqj_ccd_;
extern MisalignmentBlock misalignment_;
extern AspectBlock aspect_;
extern AspectTimeBlock aspect_time_;
extern GainHistoryBlock gain_history_;
extern GainHistoryTimeBlock gain_history_time_;
}
#pragma GCC visibility pop

namespace morquet {

enum DetectorType { gasImager = 1, ccdCamera = 2 };

}  // namespace morquet
