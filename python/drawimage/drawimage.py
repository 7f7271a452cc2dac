#!/usr/bin/python3 -EsB
"""Draws a FITS image on a logarithmic scale."""
import argparse
import struct
import sys
import zlib

from fitsscript import numpy, openFile, picture, replacing

SMALLEST_SIDE = 500  # pixels of the picture


def chunk(kind, content):
    check = zlib.crc32(kind + content)
    return struct.pack('>I', len(content)) + kind + content + struct.pack('>I', check)


parser = argparse.ArgumentParser(description=__doc__)
parser.add_argument('image')
parser.add_argument('picture', type=picture, help='such as image.png')
arguments = parser.parse_args()
with openFile(arguments.image) as file:
    image = next((hdu.data for hdu in file if hdu.is_image and hdu.header['NAXIS'] == 2), None)
if image is None:
    sys.exit(f'{arguments.image} has no image')
levels = numpy.log1p(numpy.nan_to_num(image, posinf=0).clip(0).astype(float))
levels *= 255 / (levels.max() or 1)
scale = -(-SMALLEST_SIDE // max(levels.shape))
# The first row of an image is the lowest one, that of a picture the highest.
pixels = levels[::-1].astype('u1').repeat(scale, 0).repeat(scale, 1)
height, width = pixels.shape
rows = numpy.insert(pixels, 0, 0, axis=1)  # each begins with its filter, which is none
form = struct.pack('>2I5B', width, height, 8, 0, 0, 0, 0)  # grey levels of 8 bits
with replacing(arguments.picture) as draft, open(draft, 'wb') as file:
    file.write(b'\x89PNG\r\n\x1a\n' + chunk(b'IHDR', form) +
               chunk(b'IDAT', zlib.compress(rows.tobytes())) + chunk(b'IEND', b''))
