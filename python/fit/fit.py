#!/usr/bin/python3 -EsB
"""Fits a model to spectra, all together, and draws it. Errors are one standard deviation."""
import argparse
import contextlib
import os
import re
import sys
import tempfile

from fitsscript import findTable, fits, keyword, nameOf, numbers, numpy, openFile, picture

sys.path.append(os.path.dirname(os.path.realpath(__file__)) + '/../lib')
import _pyZirvo as engine


def interval(text):
    low, high = map(float, text.split('-'))
    return low, high


def start(text):
    name, value = text.split('=')
    float(value)
    return name, value


parser = argparse.ArgumentParser(description=__doc__)
parser.add_argument('spectra', nargs='+', help='as spectrum.py makes them')
parser.add_argument('energies', type=interval, help='range of the fit in keV, as in 0.5-10')
parser.add_argument('band', type=interval, help='of the flux, in keV, as in 2-10')
parser.add_argument('picture', type=picture, help='such as source.png')
parser.add_argument('--model', default='power',
                    help="such as 'absorption*(power+line)', of absorption, blackbody, "
                         'bremsstrahlung, constant, line, plasma and power')
parser.add_argument('--start', type=start, action='append', default=[], metavar='PARAMETER=VALUE',
                    help='where the fit begins, as in LineE=1.86, or 3=1.86 by its number')
parser.add_argument('--counts', type=int, help='in a group of channels; else as many as suit all')

FEWEST_GROUPS = 5
CERTAIN = 3  # standard deviations by which a source is more than its background
POINTS = 200  # about so many in the picture


def fileIn(header, key):
    """The file that a keyword names, or ''. A table's name may stand behind it in brackets."""
    name = re.sub(r'(\[[^][]*\]\s*)+$', '', str(header.get(key, ''))).strip()
    return '' if name.upper() == 'NONE' else name


def besides(spectrum, name):
    """Where a file lies that a spectrum names: on the disk, even if it looks like an address."""
    path = os.path.expanduser(name.removeprefix('file://'))
    return os.path.join(os.path.dirname(spectrum) or '.', path)


def spectrumIn(name):
    """The table of a spectrum. Its file stays open, as the table reads from there."""
    table = findTable(openFile(name), 'SPECTRUM')
    if any(numpy.size(cell) > 1 for column in table.columns.names
           if column.upper() in ('CHANNEL', 'COUNTS', 'RATE') for cell in table.data[column][:1]):
        sys.exit(f'{name} has a spectrum in each row; it must have a channel there')
    return table


def withBackground(name):
    """The table of a spectrum and, if it has one, that of its background."""
    tables = [spectrumIn(name)]
    if background := fileIn(tables[0].header, 'BACKFILE'):
        tables.append(spectrumIn(besides(name, background)))
    return tables


def valuesOf(table, key, usual):
    """What a keyword tells of all channels, or a column of each."""
    columns = {column.upper(): column for column in table.columns.names}
    return table.header.get(key, table.data[columns[key]] if key in columns else usual)


def hasOwnErrors(table):
    """Whether the counts don't tell all errors, such as those of a correction."""
    keys = ['SYS_ERR'] if table.header.get('POISSERR') else ['SYS_ERR', 'STAT_ERR']
    return fileIn(table.header, 'CORRFILE') or any(numpy.any(valuesOf(table, key, 0) > 0)
                                                   for key in keys)


def exposedArea(table):
    """What the counts of a background are in proportion to."""
    exposure = keyword(table, 'EXPOSURE')
    if not exposure > 0:
        sys.exit(f'{nameOf(table)} has an EXPOSURE of {exposure}')
    share, area = [numpy.mean(valuesOf(table, key, 1)) for key in ('AREASCAL', 'BACKSCAL')]
    return exposure * share * (area or 1)  # some files have a 0 for unknown


def sizeForCash(tables):
    """How many counts suit a group. In smaller ones, chance looks like a background of which none
    was seen; larger ones swallow faint lines."""
    source, *background = map(exposedArea, tables)
    return round(5 * (1 + sum(source / area for area in background)) ** 2)


def sizeForChi(counts):
    """How many counts suit a group. chi takes away about one count of each, so groups grow with the
    counts: then that stays small beside the flux's error."""
    return max(300, int(4 * counts ** 0.5))


def marks(counts, size):
    """1 where a group of channels begins, -1 where it goes on, for groups with alike counts."""
    total = max(counts.sum(), 1)
    before = counts.cumsum() - counts
    # Empty channels at the end are no group of their own.
    before = numpy.minimum(before, before[counts > 0].max(initial=0))
    groups = before * max(total // size, 1) // total
    return numpy.where(numpy.diff(groups, prepend=-1) > 0, 1, -1)


def channelEnergies(spectrum, header):
    """The energies in the middle of the channels (keV), and the first one's number."""
    response = fileIn(header, 'RESPFILE')
    if not response:
        sys.exit(f'{spectrum} names no response (RESPFILE)')
    with openFile(besides(spectrum, response)) as file:
        bounds = findTable(file, 'EBOUNDS')
        energies = (numbers(bounds, 'E_MIN') + numbers(bounds, 'E_MAX')) / 2
        return energies, numbers(bounds, 'CHANNEL').min()


def channelsOf(name, table):
    """The energies of the response's channels, and columns with what the spectrum has there. Bad
    channels, and those that it leaves out, get no counts and no area, so that groups may go on
    across them: the model expects nothing there."""
    energies, first = channelEnergies(name, table.header)
    channels = numbers(table, 'CHANNEL').astype(int)
    # Some files leave out channels; others count from 0 what their response counts from 1.
    places = channels - int(channels.min() if channels.size == energies.size else first)
    if places.min() < 0 or places.max() >= energies.size:
        sys.exit(f'{name} has other channels than its response')
    found = {column.upper(): table.data[column] for column in table.columns.names}
    for key, usual in (('QUALITY', 0), ('AREASCAL', 1)):
        found[key] = valuesOf(table, key, usual)
    columns = {'CHANNEL': numpy.arange(energies.size)}
    for key in ('COUNTS', 'RATE', 'STAT_ERR', 'SYS_ERR', 'AREASCAL', 'BACKSCAL'):
        if key in found:
            columns[key] = numpy.zeros(energies.size)
            columns[key][places] = numpy.where(found['QUALITY'] == 0, found[key], 0)
    return energies, columns


def group(name, low, high, wanted, suitable, copy):
    """Writes a copy of a spectrum with groups of channels between two energies, of as many counts
    as are wanted, or else suit it. Returns what lies outside, as the engine counts it."""
    table = spectrumIn(name)
    header = table.header
    energies, columns = channelsOf(name, table)
    if 'COUNTS' in columns:
        counts = columns['COUNTS']
    else:
        counts = columns['RATE'] * keyword(table, 'EXPOSURE')
    counts = numpy.rint(counts).clip(0).astype(int)  # net rates may be negative
    isInside = (energies > low) & (energies < high)
    total = counts[isInside].sum()
    # Groups of less than 20 would lose too much.
    size = wanted or min(suitable or sizeForChi(total), max(20, total // FEWEST_GROUPS))
    columns['GROUPING'] = numpy.ones(energies.size)
    columns['GROUPING'][isInside] = marks(counts[isInside], size)
    begins = columns['GROUPING'] == 1
    if begins[isInside].sum() < FEWEST_GROUPS:
        sys.exit(f'{name} has only {total} counts from {low:g} to {high:g} keV, too few for '
                 f'{FEWEST_GROUPS} groups of {size}')
    grouped = fits.BinTableHDU.from_columns(
        [fits.Column(key, 'D', array=values) for key, values in columns.items()], header)
    # The first three would count for all channels, the last one tells of the old table's size.
    for key in ('QUALITY', 'AREASCAL', 'GROUPING', 'THEAP'):
        grouped.header.remove(key, ignore_missing=True)
    grouped.header['DETCHANS'] = energies.size
    fits.HDUList([fits.PrimaryHDU(), grouped]).writeto(copy)
    print(f'{name}: {low:g} to {high:g} keV, {total} counts in groups of {size}', flush=True)
    return begins.cumsum()[~isInside]


def read(name, low, high, wanted, suitable):
    """Reads a spectrum and the files that it names, without which the engine would go on."""
    folder, file = os.path.split(name)
    with tempfile.TemporaryDirectory() as place:
        copy = os.path.join(place, file)
        outside = group(name, low, high, wanted, suitable, copy)
        header = fits.getheader(copy, 1)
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


def fitted(model, count):
    """The name, value and state of each parameter that was fitted."""
    for number in range(1, count + 1):
        (value, *_), _, isFrozen, link, _, name, _, _, state, *_ = engine.getParTuple(
            model, number, 0)
        if not (isFrozen or link):
            yield name, value, state


def tellLimits(parameters):
    reasons = {'at limit': 'lies at its limit, {:g}', 'undetermined': "isn't determined by itself"}
    for name, value, state in parameters:
        if state in reasons:
            print(name, reasons[state].format(value) + ', so it has no error. Those of the others '
                  'hold for this value.')


def tellDoubt(excesses):
    """Whatever is left of a background looks like a source to a fit."""
    excess = sum(excesses) / len(excesses) ** 0.5
    if excess < -CERTAIN:
        sys.exit(f'The background is brighter than the source, by {-excess:.1f} standard '
                 'deviations. Is there another source in it?')
    if excess < CERTAIN:
        print('This is no detection: all counts together exceed the background by '
              f'{excess:.1f} standard deviations.', flush=True)


def setStart(model, count, wanted, value):
    for number in range(1, count + 1):
        if wanted in (str(number), engine.getParTuple(model, number, 0)[5]):
            return engine.setPars(model, (number,), (value,), 1)
    sys.exit(f'The model has no parameter {wanted}')


def fit(arguments):
    tables = [withBackground(name) for name in arguments.spectra]
    isPoisson = not any(hasOwnErrors(table) for each in tables for table in each)
    sizes = [sizeForCash(each) if isPoisson else None for each in tables]
    spectra = [read(name, *arguments.energies, arguments.counts, size)
               for name, size in zip(arguments.spectra, sizes)]
    model, *_, count, _ = engine.createModel(arguments.model, '', 1)
    for name, value in arguments.start:
        setStart(model, count, name, value)
    engine.doZirvoCmd(['statistic', 'cash' if isPoisson else 'chi'])
    engine.doZirvoCmd(['fit'])
    excesses = [net / error for net, error, *_ in map(engine.getRate, spectra)]
    tellDoubt(excesses)
    parameters = list(fitted(model, count))
    if all(state == 'undetermined' for *_, state in parameters):
        sys.exit('The fit determines no parameter. Has the response an area from {:g} to {:g} keV?'
                 .format(*arguments.energies))
    print('Flux from {:g} to {:g} keV:'.format(*arguments.band), flush=True)
    engine.fluxCmd(1, [str(energy) for energy in arguments.band])
    print('Errors are one standard deviation.')
    tellLimits(parameters)
    significance = max(5, max(excesses) / POINTS ** 0.5)  # to which channels are joined
    for setting in (['device', arguments.picture + '/png'], ['xaxis', 'keV'], ['xlog', 'on'],
                    ['ylog', 'on'], ['lastrebin', str(significance), '10000'],
                    ['command', 'title', ' '.join(arguments.spectra)]):
        engine.setplotCmd(setting)
    engine.doPlot(['data', 'deviations'])


fit(parser.parse_args())
