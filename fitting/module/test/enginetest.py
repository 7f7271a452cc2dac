"""What the tests of the module share: a folder of their own and an empty engine for each."""
import os
import signal
import sys
import tempfile
import unittest

sys.path.insert(0, os.path.join(os.environ['ZOVTAQ'], 'lib'))
import _pyZirvo as engine

from fitsfiles import write_area, write_response, write_spectrum

# Whoever runs the tests isn't asked.
os.dup2(os.open(os.devnull, os.O_RDONLY), 0)
# Background jobs of a shell ignore Ctrl-C, and so would the tests that it starts there.
signal.signal(signal.SIGINT, signal.default_int_handler)

# Energies in steps of 1 keV that all reach the channel of their own, and half of them the next.
EDGES = [1.0, 2.0, 3.0, 4.0, 5.0]
MATRIX = [(1.0, 0.5, 0.0, 0.0), (0.0, 1.0, 0.5, 0.0), (0.0, 0.0, 1.0, 0.5), (0.0, 0.0, 0.0, 1.0)]


class EngineTest(unittest.TestCase):
    def setUp(self):
        folder = tempfile.TemporaryDirectory()
        self.addCleanup(folder.cleanup)
        self.addCleanup(os.chdir, os.getcwd())
        os.chdir(folder.name)
        engine.dataCmd(['none'])
        engine.removeModels('')
        engine.doZirvoCmd(['statistic', 'chi'])
        write_response('a.rmf', EDGES, EDGES, MATRIX)
        write_area('a.arf', EDGES, [10.0, 20.0, 30.0, 40.0])
        write_spectrum('a.pha', [100, 200, 300, 400], 10.0, RESPFILE='a.rmf', ANCRFILE='a.arf')

    def assertFails(self, message, function, *arguments):
        """All errors are plain Exceptions."""
        with self.assertRaises(Exception) as raised:
            function(*arguments)
        self.assertIs(type(raised.exception), Exception)
        self.assertEqual(str(raised.exception), message)

    def assertNear(self, values, expected, places=6):
        self.assertEqual(len(values), len(expected))
        for value, wanted in zip(values, expected):
            self.assertAlmostEqual(value, wanted, places)


def capture(function, *arguments, stream=1):
    """What a call writes to the terminal; with stream 2, the messages of its errors."""
    sys.stdout.flush()
    with tempfile.TemporaryFile() as file:
        usual = os.dup(stream)
        os.dup2(file.fileno(), stream)
        try:
            function(*arguments)
        finally:
            os.dup2(usual, stream)
            os.close(usual)
        file.seek(0)
        return file.read().decode()
