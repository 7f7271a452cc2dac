#!/usr/bin/python3
"""directions.py MAP [INSTRUMENT REGION]: what an area needs of an exposure map

Prints the directions from which the source shone, as offaxis and roll for vmqraytrace, and regions,
the files with the region on the detector for each of them: eval "$(directions.py ...)" makes
variables of the shell of them."""
import subprocess
import sys

from fitsscript import findTable, openFile

if len(sys.argv) not in (2, 4) or sys.argv[1] == '--help':
    sys.exit(__doc__)
name, *region = sys.argv[1:]
# After a failure the shell must not go on with the directions of an earlier source.
print('offaxis=failed roll=failed regions=failed', flush=True)
with openFile(name) as file:
    directions = findTable(file, 'OFFAXISHIST').data
if not len(directions):
    sys.exit(f'{name} has no exposure')
regions = []
for direction in directions if region else []:
    instrument, file = region
    regions.append(f'{file}.{len(regions) + 1}')
    tool = subprocess.run(['plinvar', f'input={file}', f'outfile={regions[-1]}',
                           f'instrume={instrument}', f'ra={direction["RA_PNT"]}',
                           f'dec={direction["DEC_PNT"]}', f'roll={direction["PA_NOMXP"]}',
                           'startsys=RADEC', 'stopsys=DET', 'clobber=yes', 'chatter=1'])
    if tool.returncode:  # it has said why
        sys.exit(1)

angles, azimuths = [], []
for direction in directions:
    # The longer the source shone from there, the more photons come from there, too.
    for _ in range(max(1, int(direction['FRACTION'] * len(directions) + 0.5))):
        angles.append(f'{direction["OFFAXISVAL"]:.6g}')
        azimuths.append(f'{direction["AZIMUTH"] or 360:.6g}')
# That the first azimuth is negative pairs them with the angles.
print(f'offaxis="{" ".join(angles)}" roll="-{" ".join(azimuths)}"')
print(f'regions="{",".join(regions)}"')
