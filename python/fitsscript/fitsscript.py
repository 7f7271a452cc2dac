"""What the other programs here share: the packages that they need, tables and outputs."""
import contextlib
import os
import re
import sys

sys.tracebacklimit = 0  # the reason of a failure will do
try:
    import numpy
    from astropy.io import fits
except ModuleNotFoundError as missing:
    package = missing.name.partition('.')[0]
    sys.exit(f'{os.path.basename(sys.argv[0])} needs the package {package}, in Debian python3-'
             f'{package}, which {sys.executable} lacks')

SIZES = {'min': 60, 'h': 3600, 'd': 86400, 'eV': 1e-3, 'MeV': 1e3}  # in s or keV


def openFile(name):
    try:
        return fits.open(name)
    except OSError as error:
        sys.exit(f"{name} can't be read: {error.strerror or error}")


def tables(file):
    return [hdu for hdu in file if isinstance(hdu, (fits.BinTableHDU, fits.TableHDU))]


def isCalled(table, pattern, keys=('EXTNAME', 'HDUNAME')):
    return any(re.fullmatch(pattern, str(table.header.get(key, '')).strip(), re.IGNORECASE)
               for key in keys)


def findTable(file, pattern):
    """The first that is called so."""
    for table in tables(file):
        if isCalled(table, pattern):
            return table
    sys.exit(f'{file.filename()} has no table {pattern}')


def numbers(table, name):
    """A column's, in s or keV where it has another unit of time or energy."""
    columns = {column.name.upper(): column for column in table.columns}
    if name not in columns:
        sys.exit(f'the table {table.name} has no column {name}')
    column = columns[name]
    return table.data[column.name] * SIZES.get((column.unit or '').strip(), 1)


def goodTimes(file):
    """The table that all programs of the suite take: by its name, its class or its columns."""
    for keys in (('EXTNAME', 'HDUNAME'), ('HDUCLAS1',)):
        # Times after screening are in GTI or STDGTI, and those before it in ALLGTI.
        for name in ('GTI', 'STDGTI', 'ALLGTI'):
            for table in tables(file):
                if isCalled(table, name + '[0-9]*', keys):  # digits such as a chip's
                    return table
    hasEvents = any(isCalled(table, 'EVENTS?', ('EXTNAME', 'HDUNAME', 'HDUCLAS1'))
                    for table in tables(file))
    for table in [] if hasEvents else tables(file):
        if {'START', 'STOP'} <= {name.upper() for name in table.columns.names}:
            return table
    sys.exit(f'{file.filename()} has no good times')


@contextlib.contextmanager
def replacing(name):
    """Where to write a file, which takes its name only once it is whole."""
    target = os.path.realpath(name)
    folder, file = os.path.split(target)
    draft = os.path.join(folder, f'{os.getpid()}-{file}')
    try:
        yield draft
        os.replace(draft, target)
    finally:
        with contextlib.suppress(FileNotFoundError):
            os.remove(draft)
