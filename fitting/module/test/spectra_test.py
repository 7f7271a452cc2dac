import locale
import os
import subprocess
import unittest

from enginetest import EDGES, MATRIX, EngineTest, capture, engine
from fitsfiles import table, write, write_area, write_response, write_spectrum


class Spectra(EngineTest):
    def test_read_spectrum_with_its_files(self):
        handle = engine.readSpectrum('a.pha')
        self.assertEqual(engine.getNSpectra(), 1)
        self.assertEqual(engine.getIndexFromHandle(handle), 1)
        name, rates, errors, is_poisson, exposure, area, back = engine.getSpectrumInvariants(1)
        self.assertEqual((name, is_poisson, exposure, area, back), ('a.pha', True, 10, 1, 1))
        self.assertNear(rates, [10, 20, 30, 40])
        self.assertNear(errors, [1, 2 ** 0.5, 3 ** 0.5, 2])
        self.assertNear(engine.getRate(1), [100, 10 ** 0.5, 100, 0])
        response = engine.getResponse(handle, 0)
        self.assertEqual((response[0], response[4]), ('a.rmf', 1))
        self.assertEqual(response[1:3], (tuple(EDGES), tuple(EDGES)))
        self.assertEqual(engine.getArf(response[3]), 'a.arf')
        self.assertEqual(engine.getChannelEnergies(1), tuple(EDGES))

    def test_groups_are_channels_and_bad_ones_begin_ignored(self):
        write_spectrum('g.pha', [1, 2, 4, 8, 0], 2.0,
                       columns=[('GROUPING', 'I', [1, -1, 1, -1, 1]),
                                ('QUALITY', 'I', [0, 0, 0, 2, 0]),
                                ('BACKSCAL', 'E', [1, 2, 3, 4, 5])])
        engine.readSpectrum('g.pha')
        invariants = engine.getSpectrumInvariants(1)
        self.assertNear(invariants[1], [1.5, 6, 0])
        self.assertNear(invariants[2], [3 ** 0.5 / 2, 12 ** 0.5 / 2, 0.5])
        self.assertEqual(invariants[6], (1, 3, 5))
        self.assertEqual(engine.getIgnoredChannels(1), [2])
        self.assertNear(engine.getRate(1)[:1], [1.5])
        engine.doZirvoCmd(['notice', '1:2-2'])
        engine.doZirvoCmd(['ignore', '1:3-99'])
        self.assertEqual(engine.getNoticedChannels(1), [1, 2])

    def test_rows_belong_to_the_channels_that_they_name(self):
        # Channel 1 is left out.
        write('part.pha', table('SPECTRUM', [('CHANNEL', 'J', [3, 2, 0]), ('COUNTS', 'J', [7, 5, 1])],
                                DETCHANS=4, EXPOSURE=1.0, POISSERR=True, TLMIN1=0))
        engine.readSpectrum('part.pha')
        self.assertNear(engine.getSpectrumInvariants(1)[1], [1, 0, 5, 7])
        self.assertEqual(engine.getIgnoredChannels(1), [2])
        for numbers in ([1, 1], [1, 9]):
            write('wrong.pha', table('SPECTRUM', [('CHANNEL', 'J', numbers), ('COUNTS', 'J', [1, 1])],
                                     DETCHANS=4, EXPOSURE=1.0))
            self.assertFails('Error while attempting to load data from wrong.pha',
                             engine.readSpectrum, 'wrong.pha')

    def test_errors_of_the_file(self):
        write_spectrum('e.pha', [4, 0, 9], 2.0, columns=[('STAT_ERR', 'E', [6, 0, 0])],
                       POISSERR=False)
        engine.readSpectrum('e.pha')
        self.assertFalse(engine.getSpectrumInvariants(1)[3])
        self.assertNear(engine.getSpectrumInvariants(1)[2], [3, 0.5, 1.5])

    def test_systematic_errors(self):
        shares = ('SYS_ERR', 'E', [0.5, 0.25, float('nan'), 0])
        for columns, keys, squares in (
                ([], {'SYS_ERR': 0.5}, [4 + 4, 16 + 64, 9 + 20.25, 1]),
                ([shares], {'SYS_ERR': 0}, [4 + 4, 16 + 16, 9, 1]),
                ([shares, ('GROUPING', 'I', [1, -1, 1, 1])], {}, [20 + 20, 9, 1]),
                ([shares, ('STAT_ERR', 'E', [1, 2, 3, 4])], {'POISSERR': False}, [5, 20, 9, 16])):
            write_spectrum('s.pha', [4, 16, 9, 0], 1.0, columns=columns, **keys)
            engine.dataCmd(['1', 's.pha'])
            self.assertNear([error ** 2 for error in engine.getSpectrumInvariants(1)[2]], squares)
        engine.readSpectrum('a.pha')
        engine.setBackgrnd(2, 's.pha', 0)
        self.assertNear([engine.getRate(2)[1] ** 2], [10 + (5 + 20 + 9 + 16)])

    def test_background_and_correction(self):
        write_spectrum('b.pha', [10, 20, 30, 40], 20.0, BACKSCAL=2.0)
        write_spectrum('c.pha', [10, 10, 10, 10], 10.0)
        engine.readSpectrum('a.pha')
        self.assertFails('Error: Spectrum has no background.', engine.getBackgrnd, 1, 0)
        self.assertEqual(engine.setBackgrnd(1, 'b.pha', 0)[0], 'b.pha')
        # A quarter of a count/s in the first channel.
        self.assertNear(engine.getRate(1), [97.5, (10 + 1 / 16) ** 0.5, 100, 0])
        self.assertEqual(engine.setBackgrnd(1, 'c.pha', 1)[4], 10)
        self.assertNear(engine.getRate(1)[:1], [93.5])
        self.assertEqual(engine.getBackgrnd(1, 5)[0], 'c.pha')
        self.assertIsNone(engine.setBackgrnd(1, None, 0))
        self.assertFails('Background file setting error', engine.setBackgrnd, 2, 'b.pha', 0)
        self.assertFails('Correction file setting error', engine.setBackgrnd, 1, 'none.pha', 1)

    def test_numbers_without_a_spectrum(self):
        engine.readSpectrum('a.pha')
        for function, rest in ((engine.getSpectrum, ()), (engine.getSpectrumInvariants, ()),
                               (engine.getRate, ()), (engine.getFluxLuminCalc, (1,)),
                               (engine.getNoticedChannels, ()), (engine.getIgnoredChannels, ()),
                               (engine.getChannelEnergies, ()), (engine.getBackgrnd, (0,))):
            for number in (0, 2):
                self.assertFails('Error: Spectrum index number is out of range: %d' % number,
                                 function, number, *rest)
        self.assertFails('Error: Spectrum index number is out of range: 4294967295',
                         engine.getSpectrum, -1)

    def test_a_handle_never_means_another_spectrum(self):
        old = engine.readSpectrum('a.pha')
        engine.dataCmd(['1', 'none'])
        engine.readSpectrum('a.pha')
        self.assertFails('Error: Unable to locate Spectrum object.', engine.getCornorm, old)
        self.assertFails('Error: Unable to locate Spectrum object.', engine.getCornorm, 'text')

    def test_files_that_cannot_be_loaded(self):
        write_spectrum('still.pha', [1], 0.0)
        write('several.pha', table('SPECTRUM', [('COUNTS', '2J', [(1, 2), (3, 4)])], DETCHANS=2,
                                   EXPOSURE=1.0))
        for name in ('missing.pha', 'a.rmf', 'still.pha', 'several.pha', '~nobody here/a.pha'):
            self.assertFails('Error while attempting to load data from ' + name,
                             engine.readSpectrum, name)
        self.assertFails('Error: Data file name is required.', engine.readSpectrum, ' ')
        self.assertFails('Error: Data file name is required.', engine.readSpectrum, None)
        self.assertFails('Filename parsing error', engine.readSpectrum, 1)
        self.assertFails('Data Command Error', engine.dataCmd, ['3', 'a.pha'])
        self.assertEqual(engine.getNSpectra(), 0)

    def test_errors_name_what_is_missing(self):
        counts, times = ('COUNTS', 'J', [1, 2]), table('GTI', [('START', 'D', [0.0])])
        whole = table('SPECTRUM', [counts], DETCHANS=2, EXPOSURE=1.0)
        for written, name, message in (
                ([table('SPECTRUM', [counts], EXPOSURE=1.0)], 'x.pha', 'no keyword DETCHANS'),
                ([table('SPECTRUM', [('SUM', 'J', [1])], DETCHANS=1, EXPOSURE=1.0)], 'x.pha',
                 'no column COUNTS or RATE'),
                ([table('SPECTRUM', [('COUNTS', '2J', [(1, 2), (3, 4)])], DETCHANS=2)], 'x.pha',
                 'a spectrum in each row'),
                ([times, whole], 'x.pha[1]', 'no spectrum'),
                ([whole[:-2880]], 'x.pha', 'cut short')):
            write('x.pha', *written)
            text = capture(self.assertFails, 'Error while attempting to load data from ' + name,
                           engine.readSpectrum, name, stream=2)
            self.assertIn(message, text)

    def test_what_a_spectrum_names_is_on_disk(self):
        write_spectrum('away.pha', [1] * 4, 10.0, BACKFILE='http://localhost/back.pha',
                       CORRFILE='-', RESPFILE='a.rmf',
                       ANCRFILE='a.arf[1][gtifilter("ftp:a.gti")]')
        text = capture(engine.readSpectrum, 'away.pha', stream=2)
        for name in ('http://localhost/back.pha', '-', 'a.arf[1][gtifilter("ftp:a.gti")]'):
            self.assertIn(f"The spectrum names {name}, which isn't a file on disk.", text)
        write_spectrum('near.pha', [1] * 4, 10.0, BACKFILE='file://a.pha', CORRFILE='http:a.pha',
                       RESPFILE='a.rmf[MATRIX]')
        os.link('a.pha', 'http:a.pha')
        self.assertEqual(capture(engine.readSpectrum, 'near.pha', stream=2), '')

    def test_decimal_commas_of_the_script(self):
        write_spectrum('e.pha', [1] * 4, 2.5, BACKSCAL=0.25)
        engine.readSpectrum('e.pha')
        with open('numbers', 'w') as file:
            file.write('LC_NUMERIC\ndecimal_point ","\nthousands_sep ""\ngrouping -1\n'
                       'END LC_NUMERIC\n')
        with open('letters', 'w') as file:
            file.write('CHARMAP\n<U0000>..<U007F> /x00 ASCII\nEND CHARMAP\n')
        subprocess.run(['localedef', '-c', '-i', './numbers', '-f', './letters', './comma'],
                       capture_output=True)
        os.environ['LOCPATH'] = os.getcwd()
        self.addCleanup(os.environ.pop, 'LOCPATH')
        locale.setlocale(locale.LC_NUMERIC, 'comma')
        self.addCleanup(locale.setlocale, locale.LC_NUMERIC, 'C')
        engine.readSpectrum('e.pha')
        self.assertEqual(engine.getSpectrumInvariants(2), engine.getSpectrumInvariants(1))
        self.assertEqual(locale.localeconv()['decimal_point'], ',')

    def test_chosen_extension(self):
        tables = [table('SPECTRUM', [('COUNTS', 'J', [n] * 4)], DETCHANS=4, EXPOSURE=1.0)
                  for n in (1, 2)]
        write('two.pha', *tables)
        engine.dataCmd(['1', 'two.pha', '2', 'two.pha[2]'])
        self.assertEqual([engine.getSpectrumInvariants(i)[1] for i in (1, 2)], [(1,) * 4, (2,) * 4])

    def test_background_scale_of_0_is_none(self):
        write_spectrum('b.pha', [10, 20, 30, 40], 10.0, BACKSCAL=0.0)
        engine.readSpectrum('a.pha')
        engine.setBackgrnd(1, 'b.pha', 0)
        self.assertNear(engine.getRate(1)[:1], [90])

    def test_gaps_in_a_detector_have_no_background(self):
        gap = ('AREASCAL', 'E', [1, 0, 0, 1])
        write_spectrum('b.pha', [10, 0, 0, 40], 10.0, [gap])
        write_spectrum('s.pha', [20, 0, 0, 90], 10.0, [gap], BACKFILE='b.pha')
        engine.readSpectrum('s.pha')
        self.assertNear(engine.getRate(1)[:1], [6])

    def test_show(self):
        handle = engine.readSpectrum('a.pha')
        self.assertIn('\n Spectral data counts: 1000\n', capture(engine.showData, handle))
        self.assertIn('4 channels, 4 noticed; exposure 10 s', capture(engine.showAllData))


class Responses(EngineTest):
    def response(self):
        return engine.getResponse(engine.getSpectrum(1), 0)

    def test_falling_channel_energies(self):
        write_response('falling.rmf', EDGES, EDGES, MATRIX, reverse=True)
        engine.readSpectrum('a.pha')
        engine.setResponse(engine.getSpectrum(1), 0, 'falling.rmf')
        self.assertEqual(engine.getChannelEnergies(1), (5, 4, 3, 2, 1))

    def test_replace_and_remove(self):
        spectrum = engine.readSpectrum('a.pha')
        old = self.response()[3]
        write_response('second.rmf', EDGES, [2 * edge for edge in EDGES], MATRIX)
        engine.setResponse(spectrum, 1, 'second.rmf')
        _, channels, _, second, _ = engine.getResponse(spectrum, 1)
        self.assertEqual(channels, (2, 4, 6, 8, 10))
        self.assertFails('Error: Response has no Arf.', engine.getArf, second)
        engine.setArf(second, 'a.arf')
        self.assertEqual(engine.getArf(second), 'a.arf')
        engine.setResponse(spectrum, 0, None)
        self.assertFails('Error: Python Response object reference no longer corresponds to\n'
                         '          an actual ZIRVO response.', engine.getArf, old)
        self.assertEqual(capture(engine.getResponse, spectrum, 0),
                         'Spectrum 1 has no response for source 1\n')
        self.assertFails("Error: Response array element '2' is out of bounds.",
                         engine.getResponse, spectrum, 2)
        engine.setResponse(spectrum, 1, None)
        self.assertFails('No energies are currently assigned to the spectrum.',
                         engine.getChannelEnergies, 1)

    def test_refused_files(self):
        write_response('small.rmf', [1.0, 2.0], [1.0, 2.0], [(1.0,)])
        write_area('other.arf', [1.0, 2.0, 3.0, 4.0, 9.0], [1.0] * 4)
        write_area('holes.arf', EDGES, [1.0, float('nan'), 1.0, 1.0])
        spectrum = engine.readSpectrum('a.pha')
        self.assertFails('Response file setting error', engine.setResponse, spectrum, 0,
                         'small.rmf')
        for area in ('other.arf', 'holes.arf'):
            self.assertFails('Arf file setting error', engine.setArf, self.response()[3], area)
        self.assertEqual(engine.getArf(self.response()[3]), 'a.arf')

    def test_dummy(self):
        spectrum = engine.readSpectrum('a.pha')
        engine.doZirvoCmd(['dummy', '1:1'])
        name, channels, energies, handle, _ = engine.getResponse(spectrum, 0)
        self.assertEqual(name, 'dummy')
        self.assertNear(channels, [0.1 * 500 ** (i / 4) for i in range(5)])
        self.assertEqual(channels, energies)
        self.assertFails('Error: Dummy response has no Arf.', engine.getArf, handle)
        self.assertIn('\nDummy response associated with spectrum 1 source 1\n',
                      capture(engine.showResponse, handle))

    def test_gain(self):
        engine.readSpectrum('a.pha')
        model = engine.createModel('power', '', 1)[0]
        engine.setPars(model, (1,), ('0',), 1)
        handle = self.response()[3]
        self.assertFalse(engine.hasGainPars(handle))
        self.assertFails('Error executing command: gain', engine.doZirvoCmd,
                         ['gain', '1:1', '1', '500'])
        self.assertFalse(engine.hasGainPars(handle))
        self.assertFails('Error: Response currently has no gain parameters', engine.getParTuple,
                         handle, 1, 1)
        engine.doZirvoCmd(['gain', '1:1', '2', '0.5'])
        self.assertTrue(engine.hasGainPars(handle))
        # 10 photons/s from 1 to 2 keV are measured from 2.5 to 4.5 keV, and 5 of 20 below 5 keV.
        self.assertNear(engine.getArray(model, 1, 1), [0, 2.5, 6.25, 10])
        self.assertEqual(engine.getParTuple(handle, 2, 1),
                         ([0.5], -1, True, '', '', 'offset', 0, 0, '', '', []))
        self.assertIn('Rpar Spectrum Rmodel', capture(engine.showResponse, handle))

        engine.setRespPars(handle, (2, 1), ('0.25', '1.5'))
        self.assertEqual([engine.getParTuple(handle, i, 1)[0] for i in (1, 2)], [[1.5], [0.25]])
        self.assertFails('Programmer Error: Only 1 or 2 pars allowed in setRespPars',
                         engine.setRespPars, handle, (), ())
        for numbers, texts in (((3,), ('9',)), ((1, 2), ('1.1', 'x'))):
            with self.assertRaises(Exception):
                engine.setRespPars(handle, numbers, texts)
        self.assertEqual(engine.getParTuple(handle, 1, 1)[0], [1.5])
        engine.setParFreeze(handle, 1, 0, 0)
        self.assertFalse(engine.getParTuple(handle, 1, 1)[2])
        engine.setParLink(handle, 2, '= p1 / 3', 0)
        self.assertEqual(engine.getParTuple(handle, 2, 1)[0], [0.5])


if __name__ == '__main__':
    unittest.main()
