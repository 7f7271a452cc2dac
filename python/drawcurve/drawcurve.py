#!/usr/bin/python3 -EsB
"""Draws a light curve by velkramb."""
import argparse
import shutil
import subprocess
import sys
import tempfile

from fitsscript import SIZES, findTable, numbers, numpy, openFile, picture, replacing

parser = argparse.ArgumentParser(description=__doc__)
parser.add_argument('curve')
parser.add_argument('picture', type=picture, help='such as curve.png')
parser.add_argument('--background', metavar='CURVE', help='with the same bins; it is subtracted')
arguments = parser.parse_args()


def read(name):
    """A row for each bin: its middle, half its width, its rate and the rate's error."""
    with openFile(name) as file:
        table = findTable(file, 'RATE')
        names = ('TIME', 'XAX_E', 'RATE1', 'ERROR1')
        bins = numpy.column_stack([numbers(table, name) for name in names])
    header = table.header
    bins[:, 0] += header.get('TIMEZERO', 0) * SIZES.get(header.get('TIMEUNIT'), 1)
    return bins


bins = read(arguments.curve)
if arguments.background:
    background = read(arguments.background)
    if len(background) != len(bins) or (abs(background - bins)[:, :2] > 1e-5).any():
        sys.exit(f'{arguments.background} has other bins than {arguments.curve}')
    bins[:, 2] -= background[:, 2]
    bins[:, 3] = numpy.hypot(bins[:, 3], background[:, 3])
bins = bins[numpy.isfinite(bins).all(axis=1)]
if not len(bins):
    sys.exit(f'{arguments.curve} has no bins with a rate')
bins[:, 0] -= bins[0, 0]
# jqm would take some names for commands, so it gets others in a folder of its own.
with tempfile.TemporaryDirectory() as folder:
    numpy.savetxt(f'{folder}/curve', bins, '%.9g', comments='',
                  header='errors 1 3\npoints\nxlabel s after the first bin\nylabel counts/s')
    commands = 'device picture.png/png\nplot\nexit\n'  # for which it asks
    tool = subprocess.run(['jqm', 'curve'], cwd=folder, input=commands, text=True,
                          stdout=subprocess.DEVNULL)
    if tool.returncode:  # it has said why
        sys.exit(tool.returncode)
    with replacing(arguments.picture) as draft:
        shutil.copyfile(f'{folder}/picture.png', draft)
