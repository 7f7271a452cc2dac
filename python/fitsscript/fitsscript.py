"""What the other programs here share: the packages that they need, tables and outputs."""
import contextlib
import os
import re
import secrets
import signal
import sys
import warnings

sys.tracebacklimit = 0  # the reason of a failure will do
try:
    import numpy
    from astropy.io import fits
except ModuleNotFoundError as missing:
    package = missing.name.partition('.')[0]
    sys.exit(f'{os.path.basename(sys.argv[0])} needs the package {package}, in Debian python3-'
             f'{package}, which {sys.executable} lacks')

# In s or keV
SIZES = {'ns': 1e-9, 'us': 1e-6, 'ms': 1e-3, 'ks': 1e3, 'Ms': 1e6, 'min': 60, 'h': 3600, 'd': 86400,
         'eV': 1e-3, 'MeV': 1e3}
# Times after screening are in GTI or STDGTI, and those before it in ALLGTI. Digits such as a chip's
# may follow, but then the table may have the times of one chip alone.
GOOD_TIMES = [name + digits for name in ('GTI', 'STDGTI', 'ALLGTI') for digits in ('', '[0-9]+')]
MOST_COLUMNS = 999  # that FITS allows
# Some bytes behind a file's end do no harm; more are the header of a table that is cut.
warnings.filterwarnings('error', r'(?s)Error validating header.*not multiple of 2880: \d{3}')


def output(name):
    """Takes an output's name. Old files are always replaced, without the "!" that tools want."""
    return name.removeprefix('!')


def picture(name):
    """Takes the name of a picture. It ends in .png, so that a second input never becomes one."""
    name = output(name)
    return name if name.lower().endswith('.png') else name + '.png'


def isCut(hdu):
    """Whether an HDU's data go on beyond the end of the file. A packed file doesn't tell."""
    place = hdu.fileinfo()
    file = place['file']
    return not file.compression and place['datLoc'] + hdu.size > file.size


def openFile(name):
    """Ends the program where the file is damaged."""
    try:
        file = fits.open(name)
        isWhole = not any(map(isCut, file))
    except fits.verify.VerifyWarning:  # a header is cut
        isWhole = False
    except OSError as error:
        sys.exit(f"{name} can't be read: {error.strerror or error}")
    if not isWhole:
        sys.exit(f'{name} is cut short')
    if any(hdu.header.get('TFIELDS', 0) > MOST_COLUMNS for hdu in file):
        sys.exit(f'{name} has a table of more than {MOST_COLUMNS} columns')
    return file


def tables(file):
    return [hdu for hdu in file if isinstance(hdu, (fits.BinTableHDU, fits.TableHDU))]


def isCalled(table, pattern, keys=('EXTNAME', 'HDUNAME')):
    return any(re.fullmatch(pattern, str(table.header.get(key, '')).strip(), re.IGNORECASE)
               for key in keys)


def findTable(file, pattern):
    """The first table whose name fits the pattern."""
    for table in tables(file):
        if isCalled(table, pattern):
            return table
    sys.exit(f'{file.filename()} has no table {pattern}')


def nameOf(table):
    """The name of the file that the table is in."""
    return table.fileinfo()['file'].name


def keyword(table, name):
    """The value of a keyword that the table must have."""
    if name not in table.header:
        sys.exit(f'{nameOf(table)} has no {name}')
    return table.header[name]


def findColumn(table, name):
    """Where a column stands, from 0, in whatever case of letters the file names it."""
    names = [column.upper() for column in table.columns.names]
    if name not in names:
        sys.exit(f'{nameOf(table)} has no column {name}')
    return names.index(name)


def numbers(table, name):
    """A column's numbers, in s or keV where it has another unit of time or energy."""
    column = table.columns[findColumn(table, name)]
    unit = column.unit or (name in ('TIME', 'START', 'STOP') and table.header.get('TIMEUNIT')) or ''
    return table.data[column.name] * SIZES.get(unit.strip(), 1)


def goodTimes(file):
    """The table that all programs of the suite take: by its name, its class or its columns."""
    for keys in (('EXTNAME', 'HDUNAME'), ('HDUCLAS1',)):
        for name in GOOD_TIMES:
            for table in tables(file):
                if isCalled(table, name, keys):
                    return table
    hasEvents = any(isCalled(table, 'EVENTS?', ('EXTNAME', 'HDUNAME', 'HDUCLAS1'))
                    for table in tables(file))
    for table in [] if hasEvents else tables(file):
        if {'START', 'STOP'} <= {name.upper() for name in table.columns.names}:
            return table
    sys.exit(f'{file.filename()} has no good times')


def merged(times):
    """The starts and stops of good times in order, without their overlaps. Rows that lack an end or
    stop before they start are none."""
    rows = numpy.column_stack([numbers(times, 'START'), numbers(times, 'STOP')])
    rows = rows[rows[:, 0] < rows[:, 1]]
    starts, stops = rows[numpy.argsort(rows[:, 0])].T
    stops = numpy.maximum.accumulate(stops)
    starts[1:] = numpy.maximum(starts[1:], stops[:-1])
    return starts, stops


def silences(moments, starts, stops, near=20):
    """From when to when, and for how many good seconds, no moment comes, though the nearest 20 on
    either side took less time. Where a source fades, or has bursts, they take more."""
    edges = numpy.concatenate([starts[:1], numpy.unique(moments), stops[-1:]])
    total = (stops - starts).cumsum()
    passed = numpy.interp(edges, numpy.column_stack([starts, stops]).ravel(),
                          numpy.column_stack([total - stops + starts, total]).ravel())
    around = numpy.pad(passed, near, 'edge')
    before, behind = passed[:-1] - around[:-2 * near - 1], around[2 * near + 1:] - passed[1:]
    seconds = numpy.diff(passed)
    silent = (seconds > numpy.maximum(before, behind)) & (len(edges) > 2 * near)
    return edges[:-1][silent], edges[1:][silent], seconds[silent]


@contextlib.contextmanager
def replacing(name, isMadeUp=False):
    """Where to write a file, which takes its name only once it is whole. A link is followed, unless
    the program has made up the name: then the user may not know of it."""
    target = name if isMadeUp else os.path.realpath(name)
    folder, file = os.path.split(target)
    draft = os.path.join(folder, f'{secrets.token_hex(8)}-{file}')
    for number in (signal.SIGTERM, signal.SIGHUP):
        if signal.getsignal(number) == signal.SIG_DFL:  # nohup ignores one
            signal.signal(number, lambda received, _: sys.exit(128 + received))
    try:
        yield draft
        os.replace(draft, target)
    finally:
        with contextlib.suppress(FileNotFoundError):
            os.remove(draft)
