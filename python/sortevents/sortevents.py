#!/usr/bin/python3
"""sortevents.py FILE: sorts the table EVENTS by TIME, in place"""
import sys

import numpy
from astropy.io import fits

sys.tracebacklimit = 0  # the reason of a failure will do
if len(sys.argv) != 2:
    sys.exit(__doc__)
with fits.open(sys.argv[1], mode='update') as file:
    rows = file['EVENTS'].data.view(numpy.ndarray)
    rows[:] = rows[rows['TIME'].argsort()]
