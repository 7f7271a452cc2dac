#!/usr/bin/python3
"""drawcurve.py CURVE PICTURE: draws a light curve by velkramb, such as curve.png"""
import subprocess
import sys
import tempfile

from astropy.io import fits

sys.tracebacklimit = 0  # the reason of a failure will do
if len(sys.argv) != 3:
    sys.exit(__doc__)
curve, picture = sys.argv[1:]
bins = fits.getdata(curve, 'RATE')
with tempfile.NamedTemporaryFile('w') as file:
    print('errors 1 3\npoints\nxlabel s after the first bin\nylabel counts/s', file=file)
    for bin in bins:
        print(bin['TIME'] - bins['TIME'][0], bin['XAX_E'], bin['RATE1'], bin['ERROR1'], file=file)
    file.flush()
    # jqm asks for commands.
    commands = f'device {picture}/png\nplot\nexit\n'
    sys.exit(subprocess.run(['jqm', file.name], input=commands, text=True,
                            stdout=subprocess.DEVNULL).returncode)
