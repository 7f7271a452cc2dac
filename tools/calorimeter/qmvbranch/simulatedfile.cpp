/*
 * Turns the rows of a simulated event file into events that each have a pixel, and writes such
 * events to a copy of that file. The reader and the writer share no state; what links them is the
 * order of the events. Without merging, the n-th event fills in the n-th row of the copy, so a
 * caller that sorts events in between has to restore the file's order first.
 */
#include "simulatedfile.h"

#include "libqorfits_1.0/readtable.h"
#include "libqorlog_1.0/report.h"
#include "libzwutils_2.7/outputs.h"
#include "outputcolumns/outputcolumns.h"
#include "skypixel.h"

using outputcolumns::addColumn;
using qorlog::fail;
using qorlog::logInfo;
using qorlog::logOut;

namespace branchlib {

simevents readSimulated(qorfits::FilePtr file, infileData& input) {
    logInfo(2) << "Assigning pixel number to " << input.m_nrows << " events" << std::endl;
    simevents events;
    events.reserve(input.m_nrows);
    // The loop only reads the fields of input, so these must be connected to the file's columns
    // before.
    qorfits::forEachRow(file, [&] {
        const long long row = qorfits::currentRow(file);
        if (row % 1000 == 0)
            logInfo(2) << "Assigned pixel number to " << row << " events out of " << input.m_nrows
                       << std::endl;
        if (input.m_timeNull)
            fail("row " + std::to_string(row) + " of " + qorfits::fileName(file) + " has no TIME");
        SimulatedEvent event{.m_time = input.m_time,
                             .m_x = input.m_x,
                             .m_y = input.m_y,
                             .m_pi = input.m_pi,
                             .m_pileup = input.m_pileup};
        // This draws random numbers: near a border the pixel depends on the seed and on the order
        // of the rows.
        event.m_pixel =
            convertSkyXYtoPIXEL(input.m_x, input.m_y, input.m_paNom, input.m_refX, input.m_refY);
        events.push_back(event);
    });
    return events;
}

std::string copyName(qorfits::FilePtr input) {
    return zwutils::madeUpName(qorfits::fileName(input) + ".out");
}

void writeSim(const Par& par, qorfits::FilePtr input, const simevents& events,
              qorfits::FilePtr& output) {
    logOut() << "Write new simulated event fits file" << std::endl;
    qorfits::clone(par.infile, copyName(input), &output, true);
    qorfits::move(output, "EVENTS");
    for (const char* column : {"PIXEL", "ITYPE", "PILEUP"})
        addColumn(output, {column, "B", "qmvbranch"});
    logInfo(2) << "Adding ITYPE to simulated event file." << std::endl;
    // The router is connected to the fields of this one row, hence each event is copied into it
    // before it is written.
    SimulatedEvent row;
    qorfits::Router router(output);
    router.connectScalar(qorfits::writeOnly, "PIXEL", row.m_pixel);
    router.connectScalar(qorfits::writeOnly, "PILEUP", row.m_pileup);
    router.connectScalar(qorfits::writeOnly, "ITYPE", row.m_itype);
    // Unmerged events are still the file's rows, with all that these say.
    if (par.flagmerge) {
        // Merging can leave fewer events than rows and changes times, positions and energies, so
        // the rows are built anew.
        qorfits::removeAllRows(output);
        router.connectScalar(qorfits::writeOnly, "TIME", row.m_time);
        router.connectScalar(qorfits::writeOnly, "X", row.m_x);
        router.connectScalar(qorfits::writeOnly, "Y", row.m_y);
        router.connectScalar(qorfits::writeOnly, "PI", row.m_pi);
    }
    for (const SimulatedEvent& event : events) {
        row = event;
        qorfits::writeRow(output);
        qorfits::nextRow(output);
    }
}

}  // namespace branchlib
