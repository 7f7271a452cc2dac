#!/usr/bin/python3
"""drawcurve.py CURVE PICTURE: draws a light curve by velkramb, such as curve.png"""
import subprocess
import sys
import tempfile

from fitsscript import findTable, numbers, numpy, openFile

if len(sys.argv) != 3:
    sys.exit(__doc__)
curve, picture = sys.argv[1:]
with openFile(curve) as file:
    table = findTable(file, 'RATE')
    names = ('TIME', 'XAX_E', 'RATE1', 'ERROR1')
    bins = numpy.column_stack([numbers(table, name) for name in names])
bins = bins[numpy.isfinite(bins).all(axis=1)]
if not len(bins):
    sys.exit(f'{curve} has no bins with a rate')
bins[:, 0] -= bins[0, 0]
with tempfile.NamedTemporaryFile('w') as file:
    print('errors 1 3\npoints\nxlabel s after the first bin\nylabel counts/s', file=file)
    numpy.savetxt(file, bins, '%.9g')
    file.flush()
    # jqm asks for commands.
    commands = f'device "{picture}/png"\nplot\nexit\n'
    sys.exit(subprocess.run(['jqm', file.name], input=commands, text=True,
                            stdout=subprocess.DEVNULL).returncode)
