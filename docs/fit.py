#!/usr/bin/python3
"""fit.py SPECTRUM LOW-HIGH BAND: fits a power law between two energies in keV

Tells the photon index, and the flux in a band, such as 2-10."""
import sys
from bisect import bisect_left

import _pyZirvo as engine

name, *ranges = sys.argv[1:]
(low, high), band = (text.split('-') for text in ranges)
engine.readSpectrum(name)
engine.createModel('power', '', 1)
edges = engine.getChannelEnergies(1)
first, end = (bisect_left(edges, float(energy)) for energy in (low, high))
engine.doZirvoCmd(['ignore', f'1:1-{first}', f'1:{end}-{len(edges) - 1}'])
engine.doZirvoCmd(['fit'])
engine.fluxCmd(1, band)
