"""Writes small spectra and responses, and reads tables, without any package."""
import struct

CODES = {'I': 'h', 'J': 'i', 'E': 'f', 'D': 'd'}


def card(key, value):
    if isinstance(value, bool):
        value = 'T' if value else 'F'
    elif isinstance(value, str):
        text = "'%-8s'" % value
        return ('%-8s= %-20s' % (key, text)).ljust(80)
    return ('%-8s= %20s' % (key, value)).ljust(80)


def block(data, filler):
    return data + filler * (-len(data) % 2880)


def table(name, columns, **keys):
    """Columns are (name, format, values); a value of several numbers is a tuple."""
    formats = [form for _, form, _ in columns]
    layout = '>' + ''.join((form[:-1] or '1') + CODES[form[-1]] for form in formats)
    rows = list(zip(*(values for _, _, values in columns)))
    cards = ["XTENSION= 'BINTABLE'".ljust(80), card('BITPIX', 8), card('NAXIS', 2),
             card('NAXIS1', struct.calcsize(layout)), card('NAXIS2', len(rows)),
             card('PCOUNT', 0), card('GCOUNT', 1), card('TFIELDS', len(columns))]
    for i, (column, form, _) in enumerate(columns, 1):
        cards += [card('TTYPE%d' % i, column), card('TFORM%d' % i, form)]
    cards += [card(key, value) for key, value in keys.items()] + [card('EXTNAME', name)]
    data = b''
    for row in rows:
        flat = []
        for cell in row:
            flat += cell if isinstance(cell, (tuple, list)) else [cell]
        data += struct.pack(layout, *flat)
    return block((''.join(cards) + 'END'.ljust(80)).encode(), b' ') + block(data, b'\0')


def write(path, *tables):
    primary = card('SIMPLE', True) + card('BITPIX', 8) + card('NAXIS', 0) + card('EXTEND', True)
    with open(path, 'wb') as file:
        file.write(block((primary + 'END'.ljust(80)).encode(), b' '))
        for each in tables:
            file.write(each)


def write_spectrum(path, counts, exposure=1.0, columns=(), **keys):
    keys = {'DETCHANS': len(counts), 'EXPOSURE': exposure, 'POISSERR': True, **keys}
    numbers = range(1, len(counts) + 1)
    write(path, table('SPECTRUM', [('CHANNEL', 'J', numbers), ('COUNTS', 'J', counts), *columns],
                      **keys))


def write_response(path, energies, channels, matrix, reverse=False):
    """energies and channels are edges; matrix has a row for each energy bin."""
    count = len(channels) - 1
    low, high = channels[:-1], channels[1:]
    if reverse:
        low, high = low[::-1], high[::-1]
    ones = [1] * len(matrix)
    write(path,
          table('MATRIX', [('ENERG_LO', 'E', energies[:-1]), ('ENERG_HI', 'E', energies[1:]),
                           ('N_GRP', 'I', ones), ('F_CHAN', 'J', ones),
                           ('N_CHAN', 'J', [count] * len(matrix)),
                           ('MATRIX', '%dE' % count, matrix)], DETCHANS=count, TLMIN4=1),
          table('EBOUNDS', [('CHANNEL', 'J', range(1, count + 1)), ('E_MIN', 'E', low),
                            ('E_MAX', 'E', high)], DETCHANS=count))


def write_area(path, energies, areas):
    write(path, table('SPECRESP', [('ENERG_LO', 'E', energies[:-1]), ('ENERG_HI', 'E', energies[1:]),
                                   ('SPECRESP', 'E', areas)]))


def read_rows(path, layout, count):
    """The first table's rows, in a layout of struct."""
    with open(path, 'rb') as file:
        data = file.read()
    header = data.index(b'XTENSION')
    blocks = data.index(b'END'.ljust(80), header) // 2880 + 1
    rows = data[blocks * 2880:blocks * 2880 + count * struct.calcsize(layout)]
    return struct.iter_unpack(layout, rows)
