#!/usr/bin/python3
"""fit.py SPECTRUM LOW-HIGH BAND [MODEL]: fits a model between two energies in keV

Tells its parameters, and the flux in a band, such as 2-10. The model is a power law, unless another
is named, such as 'absorption*power'."""
import sys
from bisect import bisect_left

import _pyZirvo as engine

if len(sys.argv) not in (4, 5):
    sys.exit(__doc__)
name, *ranges = sys.argv[1:4]
(low, high), band = (text.split('-') for text in ranges)
engine.readSpectrum(name)
engine.createModel(sys.argv[4] if len(sys.argv) > 4 else 'power', '', 1)
edges = engine.getChannelEnergies(1)
first, end = (bisect_left(edges, float(energy)) for energy in (low, high))
engine.doZirvoCmd(['ignore', f'1:1-{first}', f'1:{end}-{len(edges) - 1}'])
engine.doZirvoCmd(['fit'])
engine.fluxCmd(1, band)
