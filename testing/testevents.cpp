/*
 * Builds an EVENTS table for tests, row by row from sparse events whose missing cells come from
 * the column's ordinary value, and makes the cells for bit columns.
 */
#include "testevents.h"

#include <stdexcept>

FitsTable eventTable(const std::vector<EventColumn>& columns,
                     const std::vector<EventValues>& events) {
    std::vector<Column> shapes;
    for (const EventColumn& column : columns) shapes.push_back(column.column);
    FitsTable table("EVENTS", shapes);
    for (size_t i = 0; i < columns.size(); ++i) {
        if (!columns[i].legal) continue;
        table.key("TLMIN" + std::to_string(i + 1), columns[i].legal->lowest);
        table.key("TLMAX" + std::to_string(i + 1), columns[i].legal->highest);
    }
    for (EventValues event : events) {
        std::vector<Cell> cells;
        for (const EventColumn& column : columns) {
            const auto given = event.extract(column.column.name);
            cells.push_back(given ? given.mapped() : column.ordinary);
        }
        // Extraction has taken each known column out of the copy, so what remains names a column
        // the table lacks.
        if (!event.empty()) throw std::runtime_error("no column " + event.begin()->first);
        table.row(cells);
    }
    return table;
}

std::vector<double> bitCell(int count, const std::vector<int>& set) {
    std::vector<double> cell(count);
    // Bit 1 is element 0; at() throws for 0 or beyond count.
    for (const int bit : set) cell.at(bit - 1) = 1;
    return cell;
}
