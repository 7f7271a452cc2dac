#!/usr/bin/python3 -EsB
"""Makes the spectrum NAME.pha of the events in NAME.evt."""
import argparse
import sys

from fitsscript import (findColumn, findTable, fits, goodTimes, keyword, merged, numbers, numpy,
                        openFile, output, replacing, silences)

ENOUGH = 10 ** 6  # events to see silences; with more of them this would take much memory


def warn(message):
    print(message, file=sys.stderr)


def checkTimes(name, events, starts, stops):
    """Tells where the events don't belong to all good times, and to these alone."""
    moments = numbers(events, 'TIME')
    moments.sort()
    first, behind = numpy.searchsorted(moments, starts), numpy.searchsorted(moments, stops, 'right')
    first[1:] = numpy.maximum(first[1:], behind[:-1])  # where one ends as the next one starts
    outside = len(moments) - (behind - first).sum()
    if outside > len(moments) / 100:
        warn(f'{name}: {outside} of {len(moments)} events lie outside its good times, and count '
             'all the same. goodtimes.py leaves them out.')
    step = len(moments) // ENOUGH + 1
    moments = numpy.concatenate([moments[i:j:step] for i, j in zip(first, behind)])
    since, until, seconds = silences(moments, starts, stops)
    if seconds.sum() > (stops - starts).sum() / 100:
        longest = seconds.argmax()
        warn(f'{name} has no events in {seconds.sum():.6g} s of its good times, as from '
             f'{since[longest]:.0f} to {until[longest]:.0f}. If they are missing there, fluxes are '
             'too low: goodtimes.py also takes the times away.')


def read(name):
    """The events, their table, and for how many seconds the instrument looked."""
    with openFile(name) as file:
        table, (starts, stops) = findTable(file, 'EVENTS'), merged(goodTimes(file))
        header, exposure = table.header, (stops - starts).sum()
        if keyword(table, 'INSTRUME') == 'ZRP':  # the CCD camera doesn't look while it is read
            keys = ('TIMEDEL', 'TIMTRANB', 'EXPDEADB', 'FLUSHIMB', 'TIMTRANA', 'EXPDEADA')
            frame, *dead = (float(keyword(table, key)) for key in keys)
            exposure *= frame / (frame + sum(dead))
        elif 'LIVETIME' in header and header.get('ONTIME', 0) > 0:  # by zqlivetime
            exposure *= header['LIVETIME'] / header['ONTIME']
        if not exposure > 0:
            sys.exit(f'{name} has an exposure of {exposure:.6g} s. Are its good times right?')
        if 'TIME' in map(str.upper, table.columns.names):
            checkTimes(name, table, starts, stops)
        return table.data, table, exposure


def areaIn(word):
    """The area, and what to tell of the file that stands for it."""
    try:
        area, told = float(word), ''
    except ValueError:
        events, _, exposure = read(word)
        area, told = len(events) / exposure, f'; {word} has {len(events)}'
    if not area > 0:
        sys.exit(f'{word} tells an area of {area:g}')
    return area, told


def setting(word):
    key, value = word.split('=', 1)
    return key, float(value) if key == 'AREASCAL' else value


parser = argparse.ArgumentParser(description=__doc__)
parser.add_argument('name', type=output, help='of both files, without .evt')
parser.add_argument('area', help="that of the events' region, in any unit that the background's "
                    'has, too; or a file of events, whose rate stands for it')
parser.add_argument('keywords', type=setting, nargs='*', default=[], metavar='KEYWORD=VALUE',
                    help='the files that a fit needs: RESPFILE, ANCRFILE, BACKFILE; and AREASCAL, '
                    'where NAME.evt has only a share of the events that the effective area stands '
                    'for, for the background as for the source')
arguments = parser.parse_args()
name = arguments.name
events, table, exposure = read(f'{name}.evt')
area, told = areaIn(arguments.area)


def limits(column):
    number = findColumn(table, column) + 1
    return keyword(table, f'TLMIN{number}'), keyword(table, f'TLMAX{number}')


low, high = limits('PI')
channels = events['PI'][(events['PI'] >= low) & (events['PI'] <= high)] - low
counts = numpy.bincount(channels, minlength=high - low + 1)
spectrum = fits.BinTableHDU.from_columns(name='SPECTRUM', columns=[
    fits.Column('CHANNEL', 'J', array=numpy.arange(low, high + 1)),
    fits.Column('COUNTS', 'J', array=counts)])
spectrum.header.update(
    TELESCOP=keyword(table, 'TELESCOP'), INSTRUME=keyword(table, 'INSTRUME'), HDUCLASS='OGIP',
    HDUCLAS1='SPECTRUM', CHANTYPE='PI', POISSERR=True, DETCHANS=counts.size, EXPOSURE=exposure,
    BACKSCAL=area)
spectrum.header.update(arguments.keywords)
hdus = fits.HDUList([fits.PrimaryHDU(), spectrum])

if keyword(table, 'INSTRUME') == 'ZRP':  # its response depends on the events' places
    binning = 8  # detector pixels to one of the image
    edges = [numpy.arange(1, limits(axis)[1] + binning + 1, binning) for axis in ('DETY', 'DETX')]
    places = numpy.histogram2d(events['DETY'], events['DETX'], edges)[0]
    hdus.append(fits.ImageHDU(places, name='WMAP'))
    for key in ('TELESCOP', 'INSTRUME', 'DATAMODE', 'CISTATUS', 'TSTART', 'TSTOP', 'DATE-OBS'):
        hdus['WMAP'].header[key] = keyword(table, key)
    hdus['WMAP'].header.update({'MTYPE1': 'DET', 'X-OFFSET': 1, 'Y-OFFSET': 1, 'WMREBIN': binning})
with replacing(f'{name}.pha', isMadeUp=True) as draft:
    hdus.writeto(draft)
print(f'{name}.pha: {counts.sum()} events in {exposure:.6g} s{told}', flush=True)
if keyword(table, 'INSTRUME').startswith(('JVD', 'WKZ')) and 'LIVETIME' not in table.header:
    warn(f'{name}.evt has no LIVETIME from zqlivetime, so dead time counts as exposure, and fluxes '
         'are too low.')
