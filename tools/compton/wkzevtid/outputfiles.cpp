/*
 * Defines the columns of the event table and the trace table, creates both tables and binds their
 * columns to the members of the row structures. A column's description and the function that binds
 * it sit together in one entry, so creation and binding walk the same list and cannot disagree on
 * names. Small helper functions turn a pointer to member into such a binding function, chosen by
 * the kind of value. A table must be created before its columns are connected, and the connected
 * rows must stay in place while rows are written, since binding happens once and not per row.
 */
#include "outputfiles.h"

#include <functional>

#include "jvdwkzevtid.h"
#include "jvdwkzevtid/outputtable.h"

using outputcolumns::OutputColumn;

namespace wkzevtidlib {
namespace {

using jvdwkzevtid::getColumnFormat;

/// A column, and how it is bound to its member of the row.
template <typename Row>
struct RowColumn {
    // Used when the table is created; its name is used again when the column is bound.
    OutputColumn column;
    std::function<void(qorfits::Router&, const std::string& column, Row&)> connect;
};
template <typename Row>
using RowColumns = std::vector<RowColumn<Row>>;

// Binds a nullable number together with its null flag, so that setting the flag in the row is
// enough to write a null cell. The row type is deduced from the pointer to member, which lets one
// helper serve both tables.
template <typename Row, typename T>
auto value(Nullable<T> Row::* member) {
    return [member](qorfits::Router& router, const std::string& column, Row& row) {
        router.connectScalar(qorfits::writeOnly, column, (row.*member).value, &(row.*member).null);
    };
}

// Chosen for plain int members, which have no null flag and so cannot be written as null.
template <typename Row>
auto value(int Row::* member) {
    return [member](qorfits::Router& router, const std::string& column, Row& row) {
        router.connectScalar(qorfits::writeOnly, column, row.*member);
    };
}

// Treats a single char as a bit array of length 1, which matches the 1X columns.
template <typename Row>
auto flag(char Row::* member) {
    return [member](qorfits::Router& router, const std::string& column, Row& row) {
        router.connectBits(qorfits::writeOnly, column, {&(row.*member), 1});
    };
}

// Binds an array that holds one char per bit. Its length has to agree with the number before the X
// in the column format; RECO_STATUS builds its format from recoStatusBits for this reason.
template <typename Row, std::size_t count>
auto flags(std::array<char, count> Row::* member) {
    return [member](qorfits::Router& router, const std::string& column, Row& row) {
        router.connectBits(qorfits::writeOnly, column, row.*member);
    };
}

// Passes the number of values in use (count) and the room there is (values.size()) separately.
// Binding happens before an occurrence is reconstructed, so it is the list member itself that is
// bound and not its contents at that time. There are no null flags for the elements.
template <typename List>
void connectList(qorfits::Router& router, const std::string& column, List& list) {
    router.connectVariableLengthArray(qorfits::writeOnly, column, list.values.data(), list.count,
                                      nullptr, static_cast<long long>(list.values.size()));
}

auto mergedSignals(SignalList ExtraOutputRowData::* member) {
    return [member](qorfits::Router& router, const std::string& column, ExtraOutputRowData& row) {
        connectList(router, column, row.*member);
    };
}

// Reaches through row.tests, since the test results sit one level below the trace row, where the
// other helpers cannot point.
template <typename List>
auto tests(List TestColumns::* member) {
    return [member](qorfits::Router& router, const std::string& column, ExtraOutputRowData& row) {
        // The member's type decides the binding: a list with a count, such as e, becomes a
        // variable-length array, while a plain array of flags, such as check_f, becomes a bit
        // column. As the choice is made at compile time, a member that fits neither form does not
        // compile.
        if constexpr (requires { (row.tests.*member).count; })
            connectList(router, column, row.tests.*member);
        else
            flags(member)(router, column, row.tests);
    };
}

// Binds a fixed array with one slot per possible hit. The three hit columns share the flags in
// hits.null, so a slot is null in all of them or in none. With two hits, collectHits clears the
// flags of slots 0 and 1 only. The 4 in the formats 4I and 4E must stay equal to maxHits.
template <typename T>
auto hits(std::array<T, maxHits> HitColumns::* member) {
    return [member](qorfits::Router& router, const std::string& column, ExtraOutputRowData& row) {
        router.connectFixedLengthArray(qorfits::writeOnly, column, (row.hits.*member).data(),
                                       row.hits.null.data(), maxHits);
    };
}

/// What the event table repeats of the occurrence.
std::vector<OutputColumn> occurrenceColumns() {
    // The first two entries must remain TIME and OCCURRENCE_ID, because createTraceFile keeps just
    // those by position. These entries have no binding function: the occurrence row connects
    // itself in connectEventColumns, so a column added here also needs a binding there.
    return {
        {"TIME", "1D", "Seconds from 01 Jan 2014 00:00:00", "s"},
        {"OCCURRENCE_ID", "1J", "Sequential number for occurrence"},
        {"CATEGORY", "1B", "Data recorder priority"},
        {"FLAG_LCHKQXO", getColumnFormat(1, "X"), "0=ok 1=error QXO received data"},
        {"FLAG_CCBUSY", getColumnFormat(3, "X"), "1=CC busy 0=CC not busy"},
        {"FLAG_HITPAT_CC", getColumnFormat(3, "X"), "CC hit pattern"},
        {"FLAG_HITPAT", getColumnFormat(4, "X"), "BGO shield hit pattern"},
        {"FLAG_FASTBGO", getColumnFormat(4, "X"), "Fast BGO shield hit pattern"},
        {"FLAG_SEU", getColumnFormat(1, "X"), "0=ok 1=single event upset"},
        {"FLAG_LCHK", getColumnFormat(1, "X"), "0=ok 1=length check error"},
        {"FLAG_CALMODE", getColumnFormat(1, "X"), "1=calibration mode 0=other"},
        {"FLAG_TRIGPAT", getColumnFormat(31, "X"), "Trigger pattern"},
        {"FLAG_TRIG", getColumnFormat(1, "B"), "Trigger origin"},
        {"LIVETIME", "1V", "Time since previous occurrence"},
        {"PROC_STATUS", getColumnFormat(32, "X"), "Record bad telemetry or bad values"},
        {"STATUS", getColumnFormat(8, "X"), "Occurrence status flags"},
    };
}

// A pointer to member can name the camera array but not one of its elements, so value() does not
// fit here. The axis is a template argument instead, which gives each of the three columns a
// function with the signature that RowColumn expects: 0 for CAMERAX, 1 for CAMERAY and 2 for
// CAMERAZ.
template <int axis>
void connectCamera(qorfits::Router& router, const std::string& column, OutputRowData& row) {
    router.connectScalar(qorfits::writeOnly, column, row.camera[axis].value,
                         &row.camera[axis].null);
}

// Lists the event columns that come from the reconstruction, in the order in which they follow the
// occurrence columns in the table. The list is built on the first call and shared afterwards by
// creation and binding. To add a column, add one entry here with a format that fits its member.
const RowColumns<OutputRowData>& eventColumns() {
    using Row = OutputRowData;
    static const RowColumns<Row> columns{
        {{"PI", "I", "Pulse Invariant", "", -999, 0, 2047}, value(&Row::pi)},
        {{"ENE_TOTAL", "E", "Sum of EPI for occurrence"}, value(&Row::ene_total)},
        {{"NUMSIGNAL", "I", "Number of signals in occurrence"}, value(&Row::numsignal)},
        {{"NUMHITS", "5X", "Hit distribution"}, flags(&Row::numhits)},
        {{"SEQ_HITS", "I", "Sequence of hits from QUIRN", "", -999}, value(&Row::seq_hits)},
        {{"DELCOMPTON", "2E", "Value of DeltaG (M>2)"},
         [](qorfits::Router& router, const std::string& column, Row& row) {
             // Needs a binding of its own because it is a plain pair of values without null flags;
             // the 2 must match the 2E of the format.
             router.connectFixedLengthArray(qorfits::writeOnly, column, row.delcompton.data(),
                                            nullptr, 2);
         }},
        {{"COMPTON_TH", "E", "Value of Compton ThetaK(0)"}, value(&Row::compton_th)},
        {{"COMPTON_PH", "E", "Value of Compton Phi"}, value(&Row::compton_ph)},
        {{"DISTANCE0", "E", "(mm) Distance, 1st two hits"}, value(&Row::distance0)},
        {{"OFFAXIS", "E", "Offaxis angle"}, value(&Row::offaxis)},
        {{"CAMERAX", "E", "1st hit coord camerax", "", {}, -39, 39}, connectCamera<0>},
        {{"CAMERAY", "E", "1st hit coord cameray", "", {}, -39, 39}, connectCamera<1>},
        {{"CAMERAZ", "E", "1st hit coord cameraz", "", {}, -77, 3}, connectCamera<2>},
        {{"LIKELIHOOD", "E", "Likelihood of event"}, value(&Row::likelihood)},
        {{"RECO_STATUS", getColumnFormat(recoStatusBits, "X"), "Reconstruction status"},
         flags(&Row::reco_status)},
        {{"MATTYPE", "I", "Material type", "", -999, 1, 3}, value(&Row::mattype)},
    };
    return columns;
}

// Lists the trace columns after TIME and OCCURRENCE_ID. Signal lists, hit arrays and test results
// need different helpers, and the format given in an entry has to suit the helper beside it: X for
// flag and bit arrays, P for lists of varying length, a plain count for the hit arrays.
const RowColumns<ExtraOutputRowData>& traceColumns() {
    using Row = ExtraOutputRowData;
    using Test = TestColumns;
    // Four hits can be put in 4! = 24 orders, which gives 24 flags per order and 24 * 4 = 96
    // values or flags per hit and order.
    const std::string signalList = "1PI(24)", list = "1PE(96)", perOrder = "24X", perHit = "96X";
    static const RowColumns<Row> columns{
        {{"NUMSIGNAL", "1I", "Number of signals in occurrence"}, value(&Row::numsignal)},
        {{"M", "1I", "Number of hits in occurrence"}, value(&Row::m)},
        {{"NUMPERM", "1I", "Number of permutations"}, value(&Row::numperm)},
        {{"ESCAPE_FLAG", "1X", "Esc energy computed 1=yes 0=no"}, flag(&Row::escape_flag)},
        {{"SIGARRAY0", signalList, "Signal IDs before merging", "", -1},
         mergedSignals(&Row::sigarray0)},
        {{"SIGARRAY1_0", signalList, "Merged signals step 1_0", "", -1},
         mergedSignals(&Row::sigarray1_0)},
        {{"SIGARRAY1A_1A", signalList, "Merged signals step 1A_1A", "", -1},
         mergedSignals(&Row::sigarray1a_1a)},
        {{"SIGARRAY1A_1B", signalList, "Merged signals step 1A_1B", "", -1},
         mergedSignals(&Row::sigarray1a_1b)},
        {{"SIGARRAY1A_2", signalList, "Merged signals step 1A_2", "", -1},
         mergedSignals(&Row::sigarray1a_2)},
        {{"SIGARRAY1A_3", signalList, "Merged signals step 1A_3", "", -1},
         mergedSignals(&Row::sigarray1a_3)},
        {{"HITARRAY", "4I", "Hit IDs", "", -1}, hits(&HitColumns::signal)},
        {{"EPIARRAY", "4E", "Hit energies"}, hits(&HitColumns::epi)},
        {{"DELTAEPIARRAY", "4E", "Hit energy errors"}, hits(&HitColumns::deltaepi)},
        {{"E", list, "Cumulative hit energies"}, tests(&Test::e)},
        {{"DELTA_E", list, "Error in cumulative hit energies"}, tests(&Test::delta_e)},
        {{"F", list, "F for Compton energy test"}, tests(&Test::f)},
        {{"DELTA_F", list, "Error in F"}, tests(&Test::delta_f)},
        {{"CHECK_F", perHit, "F test per hit 1=pass 0=fail"}, tests(&Test::check_f)},
        {{"TEST_F", perOrder, "F test 1=pass 0=fail"}, tests(&Test::test_f)},
        {{"C_THETA_G", list, "Cos theta_G for kinematic test"}, tests(&Test::cos_theta_g)},
        {{"D_C_THETA_G", list, "Error in cos theta_G"}, tests(&Test::delta_cos_theta_g)},
        {{"C_THETA_K", list, "Cos theta_K for kinematic test"}, tests(&Test::cos_theta_k)},
        {{"D_C_THETA_K", list, "Error in cos theta_K"}, tests(&Test::delta_cos_theta_k)},
        {{"G", list, "G for kinematic test"}, tests(&Test::g)},
        {{"DELTA_G", list, "Error in G"}, tests(&Test::delta_g)},
        {{"CHECK_G", perHit, "G test per hit 1=pass 0=fail"}, tests(&Test::check_g)},
        {{"TEST_G", perOrder, "G test 1=pass 0=fail"}, tests(&Test::test_g)},
        {{"PROB", list, "Seq prob per permutation"}, tests(&Test::prob)},
        {{"TEST_PROB", perOrder, "Seq prob test 1=pass 0=fail"}, tests(&Test::test_prob)},
        {{"FOM", list, "Tie-breaking FOM per permutation"}, tests(&Test::fom)},
        {{"C_THETA_G_0", list, "Cos theta_g(0) per perm"}, tests(&Test::cos_theta_g_0)},
        {{"D_C_THETA_G_0", list, "Error in cos theta_g(0)"}, tests(&Test::delta_cos_theta_g_0)},
        {{"C_THETA_K_0", list, "Cos theta_k(0) per perm"}, tests(&Test::cos_theta_k_0)},
        {{"D_C_THETA_K_0", list, "Error in cos theta_k(0)"}, tests(&Test::delta_cos_theta_k_0)},
        {{"G_0", list, "Cos theta_g(0) - cos theta_k(0)"}, tests(&Test::g_0)},
        {{"DELTA_G_0", list, "Error in G_0"}, tests(&Test::delta_g_0)},
        {{"CLSTRSHAPE", "1I", "Cluster shape code in step 1_0"}, value(&Row::clstrshape)},
        {{"MERGE1_0", "1X", "Merging in step 1_0 1=yes 0=no"}, flag(&Row::merge1_0)},
        {{"MERGE1A_1A", "1X", "Merging in step 1a_1a 1=yes 0=no"}, flag(&Row::merge1a_1a)},
        {{"MERGE1A_1B", "1X", "Merging in step 1a_1b 1=yes 0=no"}, flag(&Row::merge1a_1b)},
        {{"MERGE1A_2", "1X", "Merging in step 1a_2 1=yes 0=no"}, flag(&Row::merge1a_2)},
        {{"MERGE1A_3", "1X", "Merging in step 1a_3 1=yes 0=no"}, flag(&Row::merge1a_3)},
        {{"RAND1_0", "1X", "Max signal chosen randomly 1=yes 0=no"}, flag(&Row::rand1_0)},
        {{"RAND1A_3", "1X", "Max signal chosen randomly 1=yes 0=no"}, flag(&Row::rand1a_3)},
        {{"RAND_FOM", "1X", "Max FOM chosen randomly 1=yes 0=no"}, flag(&Row::rand_fom)},
    };
    return columns;
}

// Takes the leading columns by value, so that the table's own columns can be appended without
// changing the caller's list. The order of the two lists is the order of the columns in the file.
template <typename Row>
void createFile(qorfits::FilePtr input, const std::string& name, std::vector<OutputColumn> columns,
                const RowColumns<Row>& more, qorfits::FilePtr& output) {
    for (const RowColumn<Row>& column : more) columns.push_back(column.column);
    jvdwkzevtid::createEventTable(input, name, columns, output);
}

}  // namespace

void createEventFile(qorfits::FilePtr input, const std::string& name, qorfits::FilePtr& output) {
    createFile(input, name, occurrenceColumns(), eventColumns(), output);
}

void createTraceFile(qorfits::FilePtr input, const std::string& name, qorfits::FilePtr& output) {
    std::vector<OutputColumn> identity = occurrenceColumns();
    // Cuts by position, so it depends on the order in occurrenceColumns.
    identity.resize(2);  // TIME and OCCURRENCE_ID
    createFile(input, name, identity, traceColumns(), output);
}

// The occurrence row binds the columns of occurrenceColumns, and the loop binds the rest by name.
// Both rows are held by address from here on.
void connectEventColumns(jvdwkzevtid::SFFRowData& occurrence, OutputRowData& event,
                         qorfits::Router& router) {
    occurrence.connectOccurrence(router, qorfits::writeOnly);
    for (const auto& [column, connect] : eventColumns()) connect(router, column.name, event);
}

void connectTraceColumns(jvdwkzevtid::SFFRowData& occurrence, ExtraOutputRowData& trace,
                         qorfits::Router& router) {
    // Only these two occurrence columns exist in the trace table, so they are bound one by one
    // instead of through connectOccurrence. They refer to the same row buffer as the event table,
    // which gives trace rows the time and number of their event.
    router.connectScalar(qorfits::writeOnly, "TIME", occurrence.m_time, &occurrence.m_time_null);
    router.connectScalar(qorfits::writeOnly, "OCCURRENCE_ID", occurrence.m_occurrence_id);
    for (const auto& [column, connect] : traceColumns()) connect(router, column.name, trace);
}

}  // namespace wkzevtidlib
