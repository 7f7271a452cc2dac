#!/usr/bin/python3
"""curvetimes.py CURVE EVENTS: lets a light curve by velkramb count its times as the events do

Until then they count from a day of its own, so that nothing found in it can be compared."""
import sys

from astropy.io import fits

sys.tracebacklimit = 0  # the reason of a failure will do
DAY = 86400
if len(sys.argv) != 3:
    sys.exit(__doc__)
curve, events = sys.argv[1:]
header = fits.getheader(events, 'EVENTS')
# velkramb's days begin at the modified Julian date 40000.
start = (40000 - header['MJDREFI'] - header['MJDREFF']) * DAY - header.get('TIMEZERO', 0)
with fits.open(curve, mode='update') as file:
    table = file['RATE']
    if table.header['TIMEUNIT'] == 's':
        sys.exit(f'{curve} counts its times as the events do already')
    table.data['TIME'] += table.header['TIMEZERO'] * DAY + start
    for key in ('TSTART', 'TSTOP'):
        table.header[key] = table.header[key] * DAY + start
    table.header['TIMEDEL'] *= DAY
    table.header['TIMEUNIT'] = 's'
    table.header['TIMEZERO'] = 0
    for key in ('MJDREFI', 'MJDREFF', 'TIMEZERO', 'TIMESYS'):
        if key in header:
            table.header[key] = header[key]
