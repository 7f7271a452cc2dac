#!/usr/bin/python3
"""Fits a model to spectra, all together, and draws it. Errors are one standard deviation."""
import argparse
import contextlib
import os
import sys
import tempfile

from fitsscript import findTable, fits, numbers, numpy, openFile

sys.path.append(os.path.dirname(os.path.realpath(__file__)) + '/../lib')
import _pyZirvo as engine


def interval(text):
    low, high = map(float, text.split('-'))
    return low, high


parser = argparse.ArgumentParser(description=__doc__)
parser.add_argument('spectra', nargs='+', help='as spectrum.py makes them')
parser.add_argument('energies', type=interval,
                    help='from which to which to fit, in keV, as in 0.5-10')
parser.add_argument('band', type=interval, help='of the flux, in keV, as in 2-10')
parser.add_argument('picture', help='such as source.png')
parser.add_argument('--model', default='power', help="such as 'absorption*power'")
parser.add_argument('--counts', type=int, help='in a group of channels; else as many as suit all')
parser.add_argument('--statistic', default='chi', help='chi, or cash where counts are few')

FEWEST_GROUPS = 5
CERTAIN = 3  # standard deviations by which a source is more than its background


def usualSize(counts):
    """Of a group. chi takes away about one count of each, so groups grow with the counts: then that
    stays small beside the flux's error. Groups of less than 20 would lose too much."""
    return max(20, min(counts // FEWEST_GROUPS, max(300, int(4 * counts ** 0.5))))


def marks(counts, size):
    """1 where a group of channels begins, -1 where it goes on, for groups with alike counts."""
    total = max(counts.sum(), 1)
    before = counts.cumsum() - counts
    # Empty channels at the end are no group of their own.
    before = numpy.minimum(before, before[counts > 0].max(initial=0))
    groups = before * max(total // size, 1) // total
    return numpy.where(numpy.diff(groups, prepend=-1) > 0, 1, -1)


def fileIn(header, key):
    """The file that a keyword names, or ''."""
    name = str(header.get(key, '')).strip()
    return '' if name.upper() == 'NONE' else name


def channelEnergies(spectrum, header):
    """In the middle of each channel (keV), and the first one's number."""
    response = fileIn(header, 'RESPFILE')
    if not response:
        sys.exit(f'{spectrum} names no response (RESPFILE)')
    with openFile(os.path.join(os.path.dirname(spectrum), response)) as file:
        bounds = findTable(file, 'EBOUNDS')
        energies = (numbers(bounds, 'E_MIN') + numbers(bounds, 'E_MAX')) / 2
        return energies, int(numbers(bounds, 'CHANNEL').min())


def countsAndQuality(table):
    names = [name.upper() for name in table.columns.names]
    if 'COUNTS' in names:
        counts = numbers(table, 'COUNTS')
    else:
        counts = numbers(table, 'RATE') * table.header['EXPOSURE']
    quality = numbers(table, 'QUALITY') if 'QUALITY' in names else 0
    # Rates without their background may be negative.
    return numpy.rint(counts).clip(0).astype(int), table.header.get('QUALITY', quality)


def writeGrouped(name, grouping, first, copy):
    """Of a spectrum, with other groups. first is the number of the response's first channel."""
    # Opened anew: astropy would write scaled columns wrongly once their values have been read.
    with openFile(name) as file:
        table = findTable(file, 'SPECTRUM')
        columns = [column for column in table.columns if column.name.upper() != 'GROUPING']
        columns.append(fits.Column('GROUPING', 'I', array=grouping))
        grouped = fits.BinTableHDU.from_columns(columns, table.header)
        grouped.header.remove('GROUPING', ignore_missing=True)  # it would count for all channels
        # Where a spectrum leaves out channels, the engine finds the others' places by this.
        channel = [name.upper() for name in grouped.columns.names].index('CHANNEL') + 1
        grouped.header[f'TLMIN{channel}'] = first
        fits.HDUList([fits.PrimaryHDU(), grouped]).writeto(copy)


def group(name, low, high, size, copy):
    """Writes a copy of a spectrum with groups of good channels between two energies. Returns what
    lies outside, as the engine counts it."""
    with openFile(name) as file:
        table = findTable(file, 'SPECTRUM')
        energies, first = channelEnergies(name, table.header)
        channels = numbers(table, 'CHANNEL').astype(int)
        # Some files leave out channels; others count from 0 what their response counts from 1.
        if channels.size == energies.size:
            first = int(channels.min())
        places = channels - first
        if places.min() < 0 or places.max() >= energies.size:
            sys.exit(f'{name} has other channels than its response')
        counts, isGood = numpy.zeros(energies.size, int), numpy.zeros(energies.size, bool)
        counts[places], quality = countsAndQuality(table)
        isGood[places] = quality == 0
    isInside = (energies > low) & (energies < high)
    fitted = numpy.flatnonzero(isGood & isInside)
    total = counts[fitted].sum()
    size = size or usualSize(total)
    grouping = numpy.ones(energies.size, int)
    for part in numpy.split(fitted, numpy.flatnonzero(numpy.diff(fitted) > 1) + 1):
        grouping[part] = marks(counts[part], size)
    if (grouping[fitted] == 1).sum() < FEWEST_GROUPS:
        sys.exit(f'{name} has only {total} counts from {low:g} to {high:g} keV, too few for '
                 f'{FEWEST_GROUPS} groups of {size}. Spectra without a background can be '
                 'fitted with --counts 1 --statistic cash.')
    writeGrouped(name, grouping[places], first, copy)
    print(f'{name}: {low:g} to {high:g} keV, {total} counts in groups of {size}', flush=True)
    return numpy.cumsum(grouping == 1)[~isInside]


def read(name, low, high, size):
    """Also what the spectrum names, without which the engine would go on."""
    folder, file = os.path.split(name)
    with tempfile.TemporaryDirectory() as place:
        copy = os.path.join(place, file)
        outside = group(name, low, high, size, copy)
        header = fits.getheader(copy, 'SPECTRUM')
        with contextlib.chdir(folder or '.'):  # where the files lie that it names
            spectrum = engine.readSpectrum(copy)
    number = engine.getIndexFromHandle(spectrum)
    if fileIn(header, 'BACKFILE'):
        engine.getBackgrnd(number, 0)
    if fileIn(header, 'ANCRFILE'):
        engine.getArf(engine.getResponse(spectrum, 0)[3])
    if outside.size:
        engine.doZirvoCmd(['ignore', *(f'{number}:{point}' for point in outside)])
    return number


def tellLimits(model, count):
    for number in range(1, count + 1):
        (value, *_), sigma, isFrozen, link, _, name, _, _, state, *_ = engine.getParTuple(
            model, number, 0)
        if isFrozen or link or sigma >= 0:
            continue
        if state == 'at limit':
            print(f'{name} lies at its limit, {value:g}, so it has no error. Those of the others '
                  'hold for this value.')
        else:
            print(f'{name} has no effect, so it has no error.')


def tellDoubt(numbers):
    """Whatever is left of a background looks like a source to a fit."""
    excesses = [net / error for net, error, *_ in map(engine.getRate, numbers)]
    excess = sum(excesses) / len(excesses) ** 0.5
    if excess < CERTAIN:
        print('This is no detection: all counts together exceed the background by '
              f'{excess:.1f} standard deviations.')


def fit(arguments):
    spectra = [read(name, *arguments.energies, arguments.counts) for name in arguments.spectra]
    model, *_, count, _ = engine.createModel(arguments.model, '', 1)
    engine.doZirvoCmd(['statistic', arguments.statistic])
    engine.doZirvoCmd(['fit'])
    engine.fluxCmd(1, [str(energy) for energy in arguments.band])
    print('Errors are one standard deviation.')
    tellLimits(model, count)
    tellDoubt(spectra)
    for setting in (['device', arguments.picture + '/png'], ['xaxis', 'keV'], ['xlog', 'on'],
                    ['ylog', 'on'], ['lastrebin', '5', '10000'],  # joins channels up to 5 sigma
                    ['command', 'title', ' '.join(arguments.spectra)]):
        engine.setplotCmd(setting)
    engine.doPlot(['data', 'deviations'])


fit(parser.parse_args())
