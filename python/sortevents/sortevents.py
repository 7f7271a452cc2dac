#!/usr/bin/python3 -EsB
"""Sorts the table EVENTS by TIME."""
import argparse
import shutil
import sys

from fitsscript import findTable, fits, numpy, openFile, replacing

parser = argparse.ArgumentParser(description=__doc__)
parser.add_argument('file', help='is changed in its place')
name = parser.parse_args().file
with openFile(name) as file:
    table = findTable(file, 'EVENTS')
    order = table.data['TIME'].argsort(kind='stable')
    # A packed file is written anew, in which astropy would mix up the lists.
    if name.endswith('.gz') and table.header['PCOUNT']:
        sys.exit(f'{name} has lists in its events; unpack it before')
if (numpy.diff(order) == 1).all():
    sys.exit()
with replacing(name) as draft:
    shutil.copy(name, draft)
    with fits.open(draft, mode='update') as file:
        rows = findTable(file, 'EVENTS').data.view(numpy.ndarray)
        rows[:] = rows[order]
