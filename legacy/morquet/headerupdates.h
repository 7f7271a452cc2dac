/// Records in the headers of converted event files: what was done, and how to read the columns.
///
/// All change the current header, but for update_coordpro_, which goes to the primary one. Keywords
/// that are there are changed in their place, others are added. Dates are those of the files that
/// are named with them. A status other than 0 before a call keeps the FITS library from writing.
#pragma once

#pragma GCC visibility push(default)
extern "C" {

/// A keyword's root with its column's number, filled with blanks.
void catnum_(char* out, const char* root, const int* n, int out_length, int root_length);
/// The number's digits, from the left, and how many letters they are.
void int2str_(const int* num, int* nchar, char* text, int text_length);

void modify_f_kw_(const int* unit, const char* keyname, const float* value, const int* decimals,
                  const char* comment, int* status, int keyname_length, int comment_length);
void modify_j_kw_(const int* unit, const char* keyname, const int* value, const char* comment,
                  int* status, int keyname_length, int comment_length);
void modifyn_f_kw_(const int* unit, const char* root, const int* n, const float* value,
                   const int* decimals, const char* comment, int* status, int root_length,
                   int comment_length);
void modifyn_j_kw_(const int* unit, const char* root, const int* n, const int* value,
                   const char* comment, int* status, int root_length, int comment_length);

/// Sets COORDPRO, where the file has it, to the task's name, "SUSPECT1" or the value kept last, for
/// a mode above, equal to or below 0. When status isn't 0 it becomes "FILE_ERROR" or "CAL_ERROR",
/// or its value is kept.
void update_coordpro_(const int* unit, const int* coordpro_mode, int* status);

/// The detector's coordinates. With fill_reserve the files' names take the places that RESERVEn
/// hold for them, and the detector's geometry is written, too.
void update_kzh_axis_key_(const int* unit, const char* cal_file, const char* cal_date,
                          const char* gain_file, const char* gain_date, const int* fill_reserve,
                          int* status, int cal_file_length, int cal_date_length,
                          int gain_file_length, int gain_date_length);
void update_wqj_axis_key_(const int* unit, const char* cal_file, const char* cal_date,
                          const char* gain_file, const char* gain_date, const int* fill_reserve,
                          int* status, int cal_file_length, int cal_date_length,
                          int gain_file_length, int gain_date_length);
/// The PI column. to_launch tells that the CCDs' gain was brought to that of the launch.
void update_pi_axis_key_(const int* unit, const char* cal_file, const char* cal_date,
                         const char* gain_file, const char* gain_date, const int* to_launch,
                         int* status, int cal_file_length, int cal_date_length,
                         int gain_file_length, int gain_date_length);
/// The sky coordinates. With fixed_columns, only those of columns 1 and 2.
void update_sky_keywords_(const int* unit, const char* cal_file, const char* cal_date,
                          const char* att_file, const char* att_date, const int* fixed_aspect,
                          const int* fixed_columns, int* status, int cal_file_length,
                          int cal_date_length, int att_file_length, int att_date_length);
}
#pragma GCC visibility pop
