#!/usr/bin/python3
"""spectrum.py NAME AREA [KEYWORD=VALUE ...]: the spectrum NAME.pha of the events in NAME.evt

AREA is that of their region, in any unit that the background's has, too, or a file of events: then
their rate stands for it. The keywords name the files that a fit needs: RESPFILE, ANCRFILE,
BACKFILE."""
import sys

import numpy
from astropy.io import fits

sys.tracebacklimit = 0  # the reason of a failure will do


def read(name):
    """The events, their header, and for how many seconds the instrument looked."""
    with fits.open(name) as file:
        events, header, times = file['EVENTS'].data, file['EVENTS'].header, file['GTI'].data
    exposure = (times['STOP'] - times['START']).sum()
    if 'LIVETIME' in header and 'ONTIME' in header:  # by zqlivetime
        exposure *= header['LIVETIME'] / header['ONTIME']
    if header['INSTRUME'] == 'ZRP':  # the CCD camera doesn't look while it is read
        dead = ('TIMTRANB', 'EXPDEADB', 'FLUSHIMB', 'TIMTRANA', 'EXPDEADA')
        exposure *= header['TIMEDEL'] / (header['TIMEDEL'] + sum(header[key] for key in dead))
    if not len(events) or not exposure > 0:
        sys.exit(f'{name} has {len(events)} events in {exposure:.6g} s. Are its region and its '
                 'good times right?')
    return events, header, exposure


def areaIn(word):
    try:
        return float(word)
    except ValueError:
        events, _, exposure = read(word)
        return len(events) / exposure


if len(sys.argv) < 3 or not all('=' in word for word in sys.argv[3:]):
    sys.exit(__doc__)
name, area, *words = sys.argv[1:]
events, header, exposure = read(f'{name}.evt')


def limits(column):
    number = events.names.index(column) + 1
    return header[f'TLMIN{number}'], header[f'TLMAX{number}']


low, high = limits('PI')
channels = events['PI'][(events['PI'] >= low) & (events['PI'] <= high)] - low
counts = numpy.bincount(channels, minlength=high - low + 1)
spectrum = fits.BinTableHDU.from_columns(name='SPECTRUM', columns=[
    fits.Column('CHANNEL', 'J', array=numpy.arange(low, high + 1)),
    fits.Column('COUNTS', 'J', array=counts)])
spectrum.header.update(EXPOSURE=exposure, BACKSCAL=areaIn(area), DETCHANS=counts.size)
spectrum.header.update(dict(word.split('=') for word in words))
hdus = fits.HDUList([fits.PrimaryHDU(), spectrum])

if header['INSTRUME'] == 'ZRP':  # its response depends on the events' places
    binning = 8  # detector pixels to one of the image
    edges = [numpy.arange(1, limits(axis)[1] + binning + 1, binning) for axis in ('DETY', 'DETX')]
    places = numpy.histogram2d(events['DETY'], events['DETX'], edges)[0]
    hdus.append(fits.ImageHDU(places, name='WMAP'))
    for key in ('TELESCOP', 'INSTRUME', 'DATAMODE', 'CISTATUS', 'TSTART', 'TSTOP', 'DATE-OBS'):
        hdus['WMAP'].header[key] = header[key]
    hdus['WMAP'].header.update({'MTYPE1': 'DET', 'X-OFFSET': 1, 'Y-OFFSET': 1, 'WMREBIN': binning})
hdus.writeto(f'{name}.pha', overwrite=True)
print(f'{name}.pha: {counts.sum()} events in {exposure:.6g} s')
