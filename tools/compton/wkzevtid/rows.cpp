/*
 * Prepares the trace row for the next occurrence and logs how long its lists are. The lengths of
 * the signal lists outlast a reset, while the lists of the tests fall back to one element.
 */
#include "rows.h"

#include "libqorlog_1.0/report.h"

using qorlog::debugLine;

// The counts must be copied before the assignment at the end overwrites them. If sigarray0 had 5
// elements, it has five times -1 afterwards, until record() sets new values and a new count.
void wkzevtidlib::ExtraOutputRowData::reset() {
    ExtraOutputRowData fresh;
    for (const auto list : {&ExtraOutputRowData::sigarray0, &ExtraOutputRowData::sigarray1_0,
                            &ExtraOutputRowData::sigarray1a_1a, &ExtraOutputRowData::sigarray1a_1b,
                            &ExtraOutputRowData::sigarray1a_2, &ExtraOutputRowData::sigarray1a_3})
        (fresh.*list).count = (this->*list).count;
    *this = fresh;
}

// The check and test flags are plain arrays without a count, so their full size is logged,
// whatever the number of hits. The other lists give the count of their last record(), or what
// reset() left.
void wkzevtidlib::ExtraOutputRowData::logLengths() const {
    const std::pair<const char*, long long> lengths[] = {
        {"escape_flag", 1},
        {"sigarray0", sigarray0.count},
        {"sigarray1_0", sigarray1_0.count},
        {"sigarray1a_1a", sigarray1a_1a.count},
        {"sigarray1a_1b", sigarray1a_1b.count},
        {"sigarray1a_2", sigarray1a_2.count},
        {"sigarray1a_3", sigarray1a_3.count},
        {"e", tests.e.count},
        {"delta_e", tests.delta_e.count},
        {"f", tests.f.count},
        {"delta_f", tests.delta_f.count},
        {"check_f", tests.check_f.size()},
        {"test_f", tests.test_f.size()},
        {"cos_theta_g", tests.cos_theta_g.count},
        {"delta_cos_theta_g", tests.delta_cos_theta_g.count},
        {"cos_theta_k", tests.cos_theta_k.count},
        {"delta_cos_theta_k", tests.delta_cos_theta_k.count},
        {"g", tests.g.count},
        {"delta_g", tests.delta_g.count},
        {"check_g", tests.check_g.size()},
        {"test_g", tests.test_g.size()},
        {"prob", tests.prob.count},
        {"test_prob", tests.test_prob.size()},
        {"fom", tests.fom.count},
        {"cos_theta_g_0", tests.cos_theta_g_0.count},
        {"delta_cos_theta_g_0", tests.delta_cos_theta_g_0.count},
        {"cos_theta_k_0", tests.cos_theta_k_0.count},
        {"delta_cos_theta_k_0", tests.delta_cos_theta_k_0.count},
        {"g_0", tests.g_0.count},
        {"delta_g_0", tests.delta_g_0.count},
    };
    for (const auto& [name, length] : lengths) debugLine("extraoutrow.num_", name, " = ", length);
}
