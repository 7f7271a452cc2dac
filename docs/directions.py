#!/usr/bin/python3
"""directions.py [INSTRUMENT REGION]: what an area needs of the exposure map, map.fits

Prints the directions from which the source shone, as offaxis and roll for vmqraytrace, and regions,
the files with the region on the detector for each of them: eval "$(directions.py ZRP source.reg)"
makes variables of the shell of them."""
import subprocess
import sys

from astropy.io import fits

if len(sys.argv) not in (1, 3):
    sys.exit(__doc__)
directions = fits.getdata('map.fits', 'OFFAXISHIST')
regions = []
for direction in directions if len(sys.argv) > 1 else []:
    instrument, region = sys.argv[1:]
    regions.append(f'{region}.{len(regions) + 1}')
    tool = subprocess.run(['plinvar', f'input={region}', f'outfile={regions[-1]}',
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
print(f'regions={",".join(regions)}')
