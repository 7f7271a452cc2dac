#include "rows.h"

void wkzevtidlib::ExtraOutputRowData::reset() {
    ExtraOutputRowData fresh;
    for (const auto list : {&ExtraOutputRowData::sigarray0, &ExtraOutputRowData::sigarray1_0,
                            &ExtraOutputRowData::sigarray1a_1a, &ExtraOutputRowData::sigarray1a_1b,
                            &ExtraOutputRowData::sigarray1a_2, &ExtraOutputRowData::sigarray1a_3})
        (fresh.*list).count = (this->*list).count;
    *this = fresh;
}
