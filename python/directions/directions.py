#!/usr/bin/python3 -EsB
"""Tells vmqraytrace from where the source shone. eval "$(directions.py ...)" sets these variables
of the shell: offaxis and roll, the directions; photons, how many to trace from each; and regions,
the files with the region on the detector for each direction."""
import argparse
import pathlib
import shlex
import subprocess
import sys

from fitsscript import findTable, keyword, openFile

PHOTONS = 100000  # of an energy, from all directions together
FARTHEST = 60  # arcmin off the axis; no telescope images a source there

parser = argparse.ArgumentParser(description=__doc__)
parser.add_argument('map', help='exposure map of the source')
parser.add_argument('instrument', nargs='?', help='such as ZRP')
parser.add_argument('region', nargs='?', help='file with the region on the sky')
arguments = parser.parse_args()
if arguments.instrument and not arguments.region:
    parser.error('an instrument needs a region')
# After a failure the shell must not go on with the directions of an earlier source.
print('offaxis=failed roll=failed photons=failed regions=failed', flush=True)
with openFile(arguments.map) as file:
    table = findTable(file, 'OFFAXISHIST')
    directions, unit = table.data, keyword(table, 'INSTRUME')
if not len(directions):
    sys.exit(f'{arguments.map} has no exposure')
if (nearest := directions['OFFAXISVAL'].min()) >= FARTHEST:
    sys.exit(f"the source was {nearest:.0f}' off the axis. Are ra and dec right?")
regions, told = [], b''
for direction in directions if arguments.region else []:
    regions.append(f'{arguments.region}.{len(regions) + 1}')
    # What a link of that name leads to is somebody else's.
    pathlib.Path(regions[-1]).unlink(missing_ok=True)
    tool = subprocess.run(['plinvar', f'input={arguments.region}', f'outfile={regions[-1]}',
                           f'instrume={arguments.instrument}', f'ra={direction["RA_PNT"]}',
                           f'dec={direction["DEC_PNT"]}', f'roll={direction["PA_NOMXP"]}',
                           'startsys=RADEC', 'stopsys=DET', 'chatter=1'],
                          stderr=subprocess.PIPE)
    if tool.stderr != told:  # a warning of the region comes with each direction
        sys.stderr.buffer.write(tool.stderr)
    told = tool.stderr
    if tool.returncode:  # it has said why
        sys.exit(1)

angles, azimuths = [], []
for direction in directions:
    # The longer the source shone from there, the more photons come from there, too.
    for _ in range(max(1, int(direction['FRACTION'] * len(directions) + 0.5))):
        angles.append(f'{direction["OFFAXISVAL"]:.6g}')
        azimuths.append(f'{direction["AZIMUTH"] or 360:.6g}')
# A negative first azimuth pairs all with the angles.
print(f'offaxis="{" ".join(angles)}" roll="-{" ".join(azimuths)}"')
fewest = 40000 if unit.startswith('JVD') else 20000  # most of 80 keV are lost off the axis
if unit != 'QMV':  # whose response needs a hundred that arrive from each
    fewest = min(fewest, 240000 // len(angles))
print(f'photons={max(PHOTONS // len(angles), fewest)}')
print(f'regions={shlex.quote(",".join(regions))}')
