#!/usr/bin/python3
"""Fits a model to spectra, all together, and draws it. Errors are one standard deviation."""
import argparse
import contextlib
import os
import sys

import numpy
from astropy.io import fits

sys.path.append(os.path.dirname(os.path.realpath(__file__)) + '/../lib')
import _pyZirvo as engine

sys.tracebacklimit = 0  # the reason of a failure will do
parser = argparse.ArgumentParser(description=__doc__)
parser.add_argument('spectra', nargs='+', help='as spectrum.py makes them')
parser.add_argument('energies', help='from which to which to fit, in keV, as in 0.5-10')
parser.add_argument('band', help='of the flux, in keV, as in 2-10')
parser.add_argument('picture', help='such as source.png')
parser.add_argument('--model', default='power', help="such as 'absorption*power'")
parser.add_argument('--counts', type=int, default=300, help='in a group of channels')
parser.add_argument('--statistic', default='chi', help='chi, or cash where counts are few')

FEWEST_GROUPS = 5


def marks(counts, number):
    """1 where a group of channels begins, -1 where it goes on, for groups with alike counts."""
    groups = (counts.cumsum() - counts) * number // counts.sum()
    groups = numpy.minimum(groups, number - 1)  # empty channels at the end are none of their own
    return numpy.where(numpy.diff(groups, prepend=-1) > 0, 1, -1)


def group(name, low, high, size):
    """Writes into a spectrum which channels count between two energies, and in which groups."""
    with fits.open(name, mode='update') as file:
        table = file['SPECTRUM']
        response = os.path.join(os.path.dirname(name), table.header['RESPFILE'])
        bounds = fits.getdata(response, 'EBOUNDS')
        middle = (bounds['E_MIN'] + bounds['E_MAX']) / 2
        isCounted = (middle > low) & (middle < high)
        counts = table.data['COUNTS'][isCounted]
        number = counts.sum() // size
        if number < FEWEST_GROUPS:
            sys.exit(f'{name} has only {counts.sum()} counts from {low:g} to {high:g} keV. Give a '
                     'smaller size of groups, as in --counts 20.')
        grouping = numpy.ones(isCounted.size, int)
        grouping[isCounted] = marks(counts, number)
        columns = [column for column in table.columns if column.name in ('CHANNEL', 'COUNTS')]
        columns += [fits.Column('GROUPING', 'I', array=grouping),
                    fits.Column('QUALITY', 'I', array=~isCounted)]
        file['SPECTRUM'] = fits.BinTableHDU.from_columns(columns, table.header)
    print(f'{name}: {low:g} to {high:g} keV, in groups of {counts.sum() // number} counts',
          flush=True)


def read(name):
    """Also what the spectrum names, without which the engine would go on."""
    spectrum = engine.readSpectrum(name)
    header = fits.getheader(name, 'SPECTRUM')
    if header.get('BACKFILE', 'NONE') != 'NONE':
        engine.getBackgrnd(engine.getIndexFromHandle(spectrum), 0)
    if header.get('ANCRFILE', 'NONE') != 'NONE':
        engine.getArf(engine.getResponse(spectrum, 0)[3])


def fit(arguments):
    low, high = map(float, arguments.energies.split('-'))
    for spectrum in arguments.spectra:
        group(spectrum, low, high, arguments.counts)
        folder, name = os.path.split(spectrum)
        with contextlib.chdir(folder or '.'):  # where the files lie that it names
            read(name)
    engine.createModel(arguments.model, '', 1)
    engine.doZirvoCmd(['statistic', arguments.statistic])
    engine.doZirvoCmd(['fit'])
    engine.fluxCmd(1, arguments.band.split('-'))
    print('Errors are one standard deviation.')
    for setting in (['device', arguments.picture + '/png'], ['xaxis', 'keV'], ['xlog', 'on'],
                    ['ylog', 'on'], ['lastrebin', '5', '10000'],  # joins channels up to 5 sigma
                    ['command', 'title', ' '.join(arguments.spectra)]):
        engine.setplotCmd(setting)
    engine.doPlot(['data', 'deviations'])


fit(parser.parse_args())
