#!/usr/bin/python3 -EsB
"""Lets a light curve by velkramb count its times as the events do. Until then they count from a day
of its own, so that nothing found in it can be compared."""
import argparse
import shutil
import sys

from fitsscript import findTable, fits, keyword, openFile, replacing

DAY = 86400
parser = argparse.ArgumentParser(description=__doc__)
parser.add_argument('curve', help='is changed in its place')
parser.add_argument('events', help='of which it was made')
arguments = parser.parse_args()
curve = arguments.curve
with openFile(arguments.events) as file:
    table = findTable(file, 'EVENTS?')
header = table.header
if 'MJDREFI' in header:
    reference = header['MJDREFI'] + header.get('MJDREFF', 0)
else:
    reference = keyword(table, 'MJDREF')
# velkramb's days begin at the modified Julian date 40000.
start = (40000 - reference) * DAY - header.get('TIMEZERO', 0)
with openFile(curve) as file:
    if findTable(file, 'RATE').header.get('TIMEUNIT') != 'd':
        sys.exit(f'{curve} counts its times as the events do already')
with replacing(curve) as draft:
    shutil.copy(curve, draft)
    with fits.open(draft, mode='update') as file:
        table = findTable(file, 'RATE')
        table.data['TIME'] += table.header['TIMEZERO'] * DAY + start
        for key in ('TSTART', 'TSTOP'):
            table.header[key] = table.header[key] * DAY + start
        if 'TIMEDEL' in table.header:  # bins of different widths have none
            table.header['TIMEDEL'] *= DAY
        table.header['TIMEUNIT'] = 's'
        table.header['TIMEZERO'] = 0
        for key in ('MJDREFI', 'MJDREFF', 'MJDREF', 'TIMEZERO', 'TIMESYS'):
            if key in header:
                table.header[key] = header[key]
