#!/usr/bin/python3 -EsB
"""Draws a light curve by velkramb."""
import argparse
import subprocess
import sys
import tempfile

from fitsscript import findTable, numbers, numpy, openFile, picture

parser = argparse.ArgumentParser(description=__doc__)
parser.add_argument('curve')
parser.add_argument('picture', type=picture, help='such as curve.png')
arguments = parser.parse_args()
with openFile(arguments.curve) as file:
    table = findTable(file, 'RATE')
    names = ('TIME', 'XAX_E', 'RATE1', 'ERROR1')
    bins = numpy.column_stack([numbers(table, name) for name in names])
bins = bins[numpy.isfinite(bins).all(axis=1)]
if not len(bins):
    sys.exit(f'{arguments.curve} has no bins with a rate')
bins[:, 0] -= bins[0, 0]
with tempfile.NamedTemporaryFile('w') as file:
    print('errors 1 3\npoints\nxlabel s after the first bin\nylabel counts/s', file=file)
    numpy.savetxt(file, bins, '%.9g')
    file.flush()
    # jqm asks for commands.
    commands = f'device "{arguments.picture}/png"\nplot\nexit\n'
    number = file.fileno()  # by which jqm finds it, whatever TMPDIR is called
    sys.exit(subprocess.run(['jqm', f'/dev/fd/{number}'], pass_fds=[number], input=commands,
                            text=True, stdout=subprocess.DEVNULL).returncode)
