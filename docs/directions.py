#!/usr/bin/python3
"""directions.py [INSTRUMENT REGION]: what an area needs of the exposure map, map.fits

Prints the directions from which the source shone, as offaxis and roll for vmqraytrace, and regions,
the files with the region on the detector for each of them: eval "$(directions.py ZRP source.reg)"
makes variables of the shell of them."""
import subprocess
import sys

from astropy.io import fits

directions = fits.getdata('map.fits', 'OFFAXISHIST')
regions = []
for direction in directions if len(sys.argv) > 1 else []:
    instrument, region = sys.argv[1:]
    regions.append(f'{region}.{len(regions) + 1}')
    subprocess.run(['plinvar', f'input={region}', f'outfile={regions[-1]}', f'instrume={instrument}',
                    f'ra={direction["RA_PNT"]}', f'dec={direction["DEC_PNT"]}',
                    f'roll={direction["PA_NOMXP"]}', 'startsys=RADEC', 'stopsys=DET', 'clobber=yes',
                    'chatter=0'], check=True)
angles, azimuths = ([f'{value:.6g}' for value in directions[name]]
                    for name in ('OFFAXISVAL', 'AZIMUTH'))
# A negative first azimuth says that each angle goes with one azimuth only. It is traced for nothing.
print(f'offaxis="{angles[0]} {" ".join(angles)}" roll="-{azimuths[0]} {" ".join(azimuths)}"')
print(f'regions={",".join(regions)}')
