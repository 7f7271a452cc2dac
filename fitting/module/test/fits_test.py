import json
import os
import unittest
from math import exp
from statistics import mean, stdev

from enginetest import EDGES, MATRIX, EngineTest, capture, engine
from fitsfiles import read_rows, table, write, write_area, write_response, write_spectrum


class ScriptObject:
    def __init__(self, **attributes):
        self.__dict__.update(attributes)


class Fits(EngineTest):
    def setUp(self):
        super().setUp()
        write_spectrum('fit.pha', [520, 640, 610, 570], 10.0, RESPFILE='a.rmf', ANCRFILE='a.arf')
        write_spectrum('back.pha', [40] * 4, 20.0)
        engine.readSpectrum('fit.pha')
        self.model = engine.createModel('power', '', 1)[0]

    def assertBestFit(self, values, sigmas, statistic):
        """Expected ones were worked out with scipy; a hundredth of sigma is near enough."""
        engine.doZirvoCmd(['fit'])
        for number, (value, sigma) in enumerate(zip(values, sigmas), 1):
            found = engine.getParTuple(self.model, number, 0)
            self.assertAlmostEqual(found[0][0], value, delta=0.01 * sigma)
            self.assertAlmostEqual(found[1], sigma, delta=0.01 * sigma)
        self.assertAlmostEqual(engine.getStatistic(), statistic, 3)

    def test_chi(self):
        self.assertBestFit((1.485841, 8.307049), (0.053526, 0.433085), 4.920009)
        self.assertEqual(engine.getStatistic(), engine.getTestStatistic())
        found = engine.getParTuple(self.model, 1, 0)
        self.assertNear(found[6:8], (found[0][0] - found[1], found[0][0] + found[1]))
        self.assertEqual(found[8], 'ok')

    def test_chi_with_background(self):
        engine.setBackgrnd(1, 'back.pha', 0)
        self.assertBestFit((1.483578, 8.007358), (0.055923, 0.436486), 4.016955)

    def test_cash(self):
        engine.doZirvoCmd(['statistic', 'cash'])
        self.assertBestFit((1.489643, 8.352884), (0.052330, 0.426920), 4.882586)

    def test_cash_with_background(self):
        engine.doZirvoCmd(['statistic', 'cash'])
        grouping = ('GROUPING', 'I', [1, 1, -1, 1])
        for counts, background, columns, expected in (
                ([520, 640, 610, 570], [40] * 4, [],
                 ((1.486763, 8.044159), (0.055094, 0.432745), 3.989125)),
                ([5, 9, 2, 4], [0, 3, 8, 1], [],
                 ((2.561573, 0.129795), (0.797117, 0.070715), 5.438008)),
                ([520, 640, 610, 570], [40, 30, 80, 10],
                 [grouping, ('BACKSCAL', 'E', [1, 1, 0.5, 1])],
                 ((1.485713, 8.110272), (0.059394, 0.466701), 3.648143))):
            write_spectrum('back.pha', background, 20.0)
            write_spectrum('fit.pha', counts, 10.0, columns, RESPFILE='a.rmf', ANCRFILE='a.arf',
                           BACKFILE='back.pha')
            engine.dataCmd(['1', 'fit.pha'])
            with self.subTest(counts=counts, columns=len(columns)):
                self.assertBestFit(*expected)
        engine.setBackgrnd(1, 'back.pha', 1)  # as a correction
        self.assertFails('Error executing command: fit', engine.doZirvoCmd, ['fit'])

    def test_cash_with_few_counts(self):
        write_spectrum('few.pha', [0, 2, 0, 1], 10.0, RESPFILE='a.rmf', ANCRFILE='a.arf')
        engine.dataCmd(['1', 'few.pha'])
        engine.doZirvoCmd(['statistic', 'cash'])
        engine.setParFreeze(self.model, 1, 1, 1)
        engine.doZirvoCmd(['fit'])
        value, sigma = engine.getParTuple(self.model, 2, 0)[:2]
        self.assertAlmostEqual(sigma / value[0], 3 ** -0.5, 3)

        write_spectrum('none.pha', [0] * 4, 10.0, RESPFILE='a.rmf', ANCRFILE='a.arf')
        engine.dataCmd(['1', 'none.pha'])
        engine.doZirvoCmd(['fit'])
        found = engine.getParTuple(self.model, 2, 0)
        self.assertEqual((found[0][0], found[1], found[8]), (0, -1, 'at limit'))

    def test_fits_in_a_loop(self):
        """A spectrum without a source leaves parameters where others find no way back."""
        write_spectrum('none.pha', [3, 0, 0, 0], 10.0, RESPFILE='a.rmf', ANCRFILE='a.arf')
        engine.createModel('absorption*bremsstrahlung', '', 1)
        engine.doZirvoCmd(['fit'])
        first = engine.getStatistic()
        for loop in (('data 1 none.pha', 'fit', 'data 1 fit.pha', 'fit'),
                     ('data 1 none.pha', 'fit', 'data 1 fit.pha', 'freeze 1 3', 'fit', 'thaw 1 3',
                      'fit'),
                     ('data 2 none.pha', 'ignore 1:1-4', 'fit', 'notice 1:1-4', 'ignore 2:1-4',
                      'fit')):
            for command in loop:
                engine.doZirvoCmd(command.split())
            self.assertAlmostEqual(engine.getStatistic(), first, 3, loop)

    def test_start_from_a_norm_of_0(self):
        engine.doZirvoCmd(['statistic', 'cash'])
        engine.setPars(self.model, (2,), ('0',), 1)
        self.assertBestFit((1.489643, 8.352884), (0.052330, 0.426920), 4.882586)

    def test_faint_source(self):
        write_spectrum('faint.pha', [520, 640, 610, 570], 1e9, RESPFILE='a.rmf', ANCRFILE='a.arf')
        engine.dataCmd(['1', 'faint.pha'])
        engine.doZirvoCmd(['statistic', 'cash'])
        self.assertBestFit((1.489643, 8.352884e-8), (0.052330, 0.426920e-8), 4.882586)

    def test_prior(self):
        engine.setParBayes(self.model, 1, 'gauss', ['1.5', '0.05'], 1)
        engine.doZirvoCmd(['bayes', 'on'])
        self.addCleanup(engine.doZirvoCmd, ['bayes', 'off'])
        self.assertBestFit((1.493488, 8.363914), (0.036529, 0.322667), 4.956884)

    def test_limits_hold(self):
        engine.setPars(self.model, (1,), ('1,0.01,0,0,1.2,1.3',), 1)
        engine.doZirvoCmd(['fit'])
        value, sigma, _, _, _, _, _, _, state, _, _ = engine.getParTuple(self.model, 1, 0)
        self.assertEqual((value[0], sigma, state), (1.2, -1, 'at limit'))

    def test_asks_whether_to_go_on(self):
        engine.doZirvoCmd(['method', 'levenberg', '1', '1e-5'])
        self.addCleanup(engine.doZirvoCmd, ['method', 'levenberg', '100', '1e-5'])
        self.addCleanup(engine.setQuery, 'o')
        end = 'The fit was ended before its minimum.\n'
        # The input has ended, so the answer is no.
        text = capture(engine.doZirvoCmd, ['fit'])
        self.assertIn(' in 1 iterations. Continue? ' + end, text)
        for letter, ends in (('n', True), ('y', False)):
            engine.setQuery(letter)
            engine.setPars(self.model, (1,), ('0',), 1)
            self.assertEqual(capture(engine.doZirvoCmd, ['fit']).startswith(end), ends)

    def test_settings(self):
        engine.doZirvoCmd(['method', 'levenberg', '7', '0.1'])
        self.assertEqual(engine.getFitSettings(), ('chi', 'levenberg', 7, 0.1, False, 'chi'))
        engine.doZirvoCmd(['method', 'levenberg', '100', '1e-5'])
        self.assertIn('Statistic chi: ', capture(engine.showFit))
        self.assertEqual([engine.setQuery(letter) for letter in 'oxyn'], [0] * 4)
        self.assertFails('Programmer Error: Parsing query setting.', engine.setQuery, 'yes')
        self.assertFails('Error executing command: statistic', engine.doZirvoCmd,
                         ['statistic', 'sum'])

    def test_fluxes(self):
        engine.setPars(self.model, (1, 2), ('2', '3'), 1)
        self.assertEqual(engine.getFluxLuminCalc(1, 1), (0,) * 6)
        engine.fluxCmd(1, ['1', '10'])
        flux = engine.getModelFluxLuminCalc(self.model, 1)
        self.assertEqual(engine.getFluxLuminCalc(1, 1), flux)
        self.assertNear([value / wanted for value, wanted in zip(flux[::3], (1.106744410e-8, 2.7))],
                        [1, 1])
        engine.fluxCmd(0, ['1', '10', '0.5'])
        luminosity = engine.getModelFluxLuminCalc(self.model, 0)
        self.assertNear([value / wanted for value, wanted
                         in zip(luminosity[::3], (1.0627532953e49, 2.5926798191e57))], [1, 1])
        for words in (['10', '1'], ['1'], ['a', 'b']):
            self.assertFails('Flux Command Error', engine.fluxCmd, 1, words)

        # Alone, the norm's share of an error is the flux's.
        engine.setParFreeze(self.model, 1, 1, 1)
        engine.doZirvoCmd(['fit'])
        engine.fluxCmd(1, ['1', '10'])
        value, low, high = engine.getModelFluxLuminCalc(self.model, 1)[:3]
        norm = engine.getParTuple(self.model, 2, 0)
        self.assertNear([high / value - 1, 1 - low / value], [norm[1] / norm[0][0]] * 2)

    def test_flux_error_in_a_narrow_band(self):
        """There norm and index may change by far more than the flux, if both do."""
        edges = [500, 510, 520, 530, 540]
        write_response('narrow.rmf', edges, edges,
                       [[row == channel for channel in range(4)] for row in range(4)])
        write_spectrum('narrow.pha', [2500] * 4, RESPFILE='narrow.rmf')
        engine.dataCmd(['1', 'narrow.pha'])
        engine.doZirvoCmd(['fit'])
        engine.fluxCmd(1, ['500', '540'])
        value, low, high = engine.getModelFluxLuminCalc(self.model, 1)[:3]
        self.assertNear([high / value - 1, 1 - low / value], [0.01] * 2, 4)

    def test_spectra_without_response_are_refused(self):
        engine.dataCmd(['2', 'back.pha'])
        text = capture(lambda: self.assertFails('Error executing command: fit', engine.doZirvoCmd,
                                                ['fit']), stream=2)
        self.assertIn('Spectrum 2, back.pha, has no response to fit it with.', text)
        engine.doZirvoCmd(['ignore', '2:1-4'])
        engine.doZirvoCmd(['fit'])

    def test_missing_files_are_told_again(self):
        self.assertNotIn("loaded", capture(engine.doZirvoCmd, ['fit']))
        write_spectrum('bare.pha', [520, 640, 610, 570], 10.0, RESPFILE='a.rmf', ANCRFILE='no.arf',
                       BACKFILE='no.pha')
        engine.dataCmd(['1', 'bare.pha'])
        text = capture(engine.doZirvoCmd, ['fit'])
        self.assertIn("Spectrum 1 has no effective areas, as no.arf isn't loaded: fluxes", text)
        self.assertIn("The background of spectrum 1, no.pha, isn't loaded", text)

    def test_cash_tells_what_errors_it_leaves_out(self):
        plain, net = [40, 30, 80, 10], [3.5, 1, 0, 2]
        for statistic, counts, error, keys, isTold in (
                ('cash', plain, 7, {}, False), ('cash', net, 7, {}, True),
                ('cash', [-1, 3, 0, 2], 7, {}, True), ('chi', net, 7, {}, False),
                ('cash', net, 7, {'POISSERR': True}, False), ('cash', net, 0, {}, False),
                ('cash', plain, 0, {'SYS_ERR': 0.1}, True)):
            write('net.pha', table('SPECTRUM', [('COUNTS', 'E', counts),
                                                ('STAT_ERR', 'E', [error] * 4)], DETCHANS=4,
                                   EXPOSURE=0.3, RESPFILE='a.rmf', ANCRFILE='a.arf', **keys))
            engine.dataCmd(['1', 'net.pha'])
            engine.doZirvoCmd(['statistic', statistic])
            text = capture(engine.doZirvoCmd, ['fit'])
            self.assertEqual('net.pha has errors of its own' in text, isTold, (counts, error, keys))
        engine.dataCmd(['1', 'fit.pha'])
        engine.setBackgrnd(1, 'net.pha', 0)
        self.assertIn('net.pha has errors of its own', capture(engine.doZirvoCmd, ['fit']))

    def test_areas_count_once(self):
        write_response('whole.rsp', EDGES, EDGES, [[10 * cell for cell in row] for row in MATRIX])
        write_area('near1.arf', EDGES, [2.1, 1.1, 1.0, 0.9])
        spectrum = engine.getSpectrum(1)
        for name, refused, wants in (('whole.rsp', True, False), ('a.rmf', False, True)):
            engine.setResponse(spectrum, 0, name)
            text = capture(engine.doZirvoCmd, ['fit'])
            self.assertEqual("Spectrum 1 has no effective areas" in text, wants, text)
            response = engine.getResponse(spectrum, 0)[3]
            engine.setArf(response, 'near1.arf')
            text = capture(lambda: refused and self.assertFails(
                'Arf file setting error', engine.setArf, response, 'a.arf'), stream=2)
            self.assertEqual('must be NONE, not a.arf' in text, refused)
            self.assertEqual(engine.getArf(response), 'near1.arf')
            self.assertNotIn('effective areas', capture(engine.doZirvoCmd, ['fit']))

    def test_flux_errors_at_a_limit(self):
        def rooted(energies, parameters, flux):
            flux[:] = [(1 - parameters[0]) ** 0.5 + energy for energy in energies[:-1]]
        engine.addPyComp(rooted, ('share  0.5 0.01 0 0 1 1',), 'add', False, False, 'rooted')
        model = engine.createModel('rooted', '', 1)[0]
        engine.setPars(model, (1,), ('1',), 1)
        engine.setParFreeze(model, 2, 1, 1)
        engine.doZirvoCmd(['fit'])
        engine.fluxCmd(1, ['1', '10'])
        value, low, high = engine.getModelFluxLuminCalc(model, 1)[:3]
        self.assertTrue(low <= value <= high)

    def test_chain(self):
        chain = 'chain.fits'
        self.assertFails('Error executing command: chain', engine.doZirvoCmd,
                         ['chain', 'run', chain])
        engine.doZirvoCmd(['fit'])
        best = engine.getParTuple(self.model, 1, 0)[0]
        engine.doZirvoCmd(['chain', 'length', '50'])
        engine.doZirvoCmd(['chain', 'burn', '5'])
        engine.doZirvoCmd(['chain', 'run', chain])
        self.assertEqual(engine.getParTuple(self.model, 1, 0)[0], best)
        self.assertEqual(engine.getChainByIndex(1), (chain, 'fits', 50, 5))
        self.assertEqual(engine.getChainManagerInfo(), ([chain], ['PhoIndex__1', 'norm__2']))
        self.assertFails('Error: Chain index number: 2 is out  range.\n'
                         '  1 chains are currently loaded.', engine.getChainByIndex, 2)
        self.assertFails('Error executing command: chain', engine.doZirvoCmd,
                         ['chain', 'run', chain])
        defaults = ScriptObject(defAlgorithm='mh', defBurn=0, defFileType='fits', defLength=100,
                                defProposal='fit', defRand=True, defTemperature=1.5, defWalkers=0)
        text = capture(engine.showChainContainer, defaults)
        self.assertIn('     defRand      = True\n     defTemperature = 1.5\n', text)
        self.assertTrue(text.endswith('(Model parameters   PhoIndex__1   norm__2)\n'
                                      'Loaded chains:   length:\n    1.  chain.fits  50\n'))
        self.assertEqual([engine.removeChainByName(chain) for _ in range(2)], [0, -1])
        self.assertIn('No loaded chains\n', capture(engine.showChainContainer, defaults))
        shown = ScriptObject(fileName=chain, fileType='fits', proposal='fit', algorithm='mh',
                             totalLength=50, runLength=50, burn=5, walkers=0, temperature=1.0,
                             rand=None)
        self.assertIn('     rand        = False\n', capture(engine.showChain, shown))
        with self.assertRaises(Exception):
            engine.showChain(ScriptObject(fileName=chain))

    def test_chain_is_as_likely_as_its_parameters(self):
        engine.doZirvoCmd(['chain', 'length', '5000'])
        self.addCleanup(engine.doZirvoCmd, ['chain', 'length', '1000'])

        def indices(file):
            engine.doZirvoCmd(['fit'])
            engine.doZirvoCmd(['chain', 'run', file])
            return [index for index, _, _ in read_rows(file, '>3d', 5000)]
        free = indices('free.fits')
        self.assertAlmostEqual(mean(free), 1.486, delta=0.02)
        self.assertAlmostEqual(stdev(free), 0.054, delta=0.01)
        engine.setPars(self.model, (1,), ('1.486,0.01,1.45,1.45,9,10',), 1)
        self.assertGreaterEqual(min(indices('limited.fits')), 1.45)


class Simulations(EngineTest):
    def settings(self, **given):
        texts = dict.fromkeys(('response', 'arf', 'background', 'fileName', 'exposure',
                               'correction', 'backExposure'), '')
        return ScriptObject(**{**texts, **given})

    def setUp(self):
        super().setUp()
        write_spectrum('back.pha', [40] * 4, 20.0, BACKSCAL=2.0)
        self.model = engine.createModel('power', '', 1)[0]
        engine.setPars(self.model, (1,), ('0',), 1)

    def test_new_spectra(self):
        new = self.settings(response='a.rmf', arf='a.arf', background='back.pha',
                            fileName='!new.pha', exposure='100', correction='0.5',
                            backExposure='50')
        os.symlink('notes.txt', 'new_bkg.pha')  # which an archive may have brought
        engine.doFakeit([new, self.settings()], 0, 'my_', 0)
        self.assertEqual(sorted(name for name in os.listdir() if name.endswith('.pha')),
                         ['a.pha', 'back.pha', 'my_simulated_2.pha', 'new.pha', 'new_bkg.pha'])
        self.assertFalse(os.path.exists('notes.txt'))
        # Loaded again, it is what is in memory. A photon in each keV, and 2 background counts/s.
        engine.readSpectrum('new.pha')
        for number in (1, 3):
            name, rates, _, _, exposure, _, _ = engine.getSpectrumInvariants(number)
            self.assertEqual((name, exposure), ('new.pha', 100))
            self.assertNear(rates, [12, 27, 42, 57])
            self.assertNear(engine.getBackgrnd(number, 0)[1], [2] * 4)
            self.assertEqual(engine.getBackgrnd(number, 0)[4], 50)
            self.assertNear(engine.getRate(number)[:1], [130])
            self.assertEqual(engine.getCornorm(engine.getSpectrum(number)), 0.5)
        self.assertEqual(engine.getResponse(engine.getSpectrum(2), 0)[0], 'dummy')

    def test_loaded_spectra(self):
        engine.readSpectrum('a.pha')
        spectrum = engine.getSpectrum(1)
        engine.setResponse(spectrum, 0, None)
        self.assertFails('A response is needed for spectrum 1', engine.doFakeit,
                         [self.settings(response='/')], 1, '', 0)
        engine.doFakeit([self.settings(response='a.rmf', correction='2')], 1, '', 1)
        self.assertEqual(engine.getCornorm(spectrum), 2)
        rates = engine.getSpectrumInvariants(1)[1]
        self.assertTrue(all(abs(rate * 10 - round(rate * 10)) < 1e-9 for rate in rates))
        self.assertNotIn('simulated_1.pha', os.listdir())

    def test_components_know_their_spectrum(self):
        def numbered(energies, parameters, flux, errors, spectrum):
            flux[:] = [spectrum] * len(flux)
        engine.addPyComp(numbered, (), 'add', False, True, 'numbered')
        engine.createModel('numbered', '', 1)
        engine.doFakeit([self.settings(response='a.rmf')] * 2, 0, '', 1)
        self.assertNear([engine.getRate(number)[3] for number in (1, 2)], [5.5, 11])
        self.assertNear([engine.getRate(number)[0] for number in (1, 2)], [5.5, 11])
        engine.fluxCmd(1, ['1', '2'])
        first, second = (engine.getFluxLuminCalc(number, 1)[3] for number in (1, 2))
        self.assertAlmostEqual(second / first, 2)

    def test_failures_change_no_loaded_spectrum(self):
        engine.readSpectrum('a.pha')
        spectrum = engine.getSpectrum(1)
        engine.setResponse(spectrum, 0, None)
        self.assertFails('Fakeit error', engine.doFakeit,
                         [self.settings(response='a.rmf', background='back.pha', exposure='-1')], 1,
                         '', 1)
        self.assertEqual(capture(engine.getResponse, spectrum, 0),
                         'Spectrum 1 has no response for source 1\n')
        self.assertNear(engine.getRate(1)[:1], [100])

    def test_gain_is_fitted(self):
        handle = engine.getResponse(engine.readSpectrum('a.pha'), 0)[3]
        engine.doZirvoCmd(['freeze', '1-2'])
        engine.doZirvoCmd(['gain', '1:1', '1', '0.1'])
        engine.doFakeit([self.settings(exposure='1000')], 0, '', 1)
        engine.setRespPars(handle, (2,), ('0',))
        engine.setParFreeze(handle, 2, 0, 0)
        engine.doZirvoCmd(['fit'])
        self.assertNear(engine.getParTuple(handle, 2, 1)[0], [0.1])

    def test_minimum_is_found_from_usual_values(self):
        for statistic, expression, values in (
                ('cash', 'absorption*(power+line)', (0.1, 0, 1.8, 1, 6.7, 0.05, 0.05)),
                ('cash', 'power+blackbody', (1.8, 1, 0.5, 0.5)),
                ('cash', 'power+blackbody', (1.7, 1, 0.1, 0.3)),
                ('chi', 'power+blackbody', (1.8, 1, 2, 0.5)),
                ('chi', 'power+blackbody', (1.9, 1, 20, 0.03)),
                ('chi', 'bremsstrahlung+power', (0.6, 1, 1.5, 0.3)),
                ('chi', 'absorption*(plasma+plasma)', (0.1, 0, 0.3, 1, 0, 1, 5, 1, 0, 1)),
                ('cash', 'power+line+line', (1.8, 1, 6.4, 0.05, 0.05, 6.9, 0.05, 0.05)),
                ('chi', 'power+line+line', (1.8, 1, 6.4, 0.05, 0.05, 6.9, 0.05, 0.05))):
            engine.dataCmd(['none'])
            engine.doZirvoCmd(['statistic', statistic])
            model = engine.createModel(expression, '', 1)[0]
            engine.setPars(model, tuple(range(1, len(values) + 1)),
                           tuple(str(value) for value in values), 1)
            engine.doFakeit([self.settings(exposure='1e5')], 0, '', 1)
            engine.createModel(expression, '', 1)
            engine.doZirvoCmd(['fit'])
            self.assertAlmostEqual(engine.getStatistic(), 0, 3, (statistic, expression))

    def test_lines_within_a_bin_are_found(self):
        """Each moves by about a bin of the dummy response, 0.04 keV."""
        for expression, frozen, truth, begin in (
                ('power+line', (4,), {3: 6.41, 4: 0}, {3: 6.36}),
                ('power+line', (), {3: 6.41, 4: 0.03}, {3: 6.45, 4: 0}),
                ('plasma', (2,), {1: 4, 3: 0.05}, {1: 4.2, 3: 0.056})):
            engine.dataCmd(['none'])
            model = engine.createModel(expression, '', 1)[0]
            for values in (truth, begin):
                engine.setPars(model, tuple(values), tuple(map(str, values.values())), 1)
                if values is truth:
                    engine.doFakeit([self.settings(exposure='1e5')], 0, '', 1)
            for number in (3, 4):
                engine.setParFreeze(model, number, number in frozen, 1)
            engine.doZirvoCmd(['fit'])
            value, sigma = engine.getParTuple(model, 3, 0)[:2]
            self.assertAlmostEqual(value[0], truth[3], 5, expression)
            self.assertTrue(0 < sigma < 0.01, (expression, sigma))

    def test_lines_are_found_from_width_0(self):
        """A width acts by its square, so at 0 its slope says nothing of the way to go."""
        edges, resolution = [2 + i / 10 for i in range(101)], 0.2
        middles = [edge + 0.05 for edge in edges[:-1]]
        write_response('wide.rmf', edges, edges, [
            [exp(-((channel - energy) / resolution) ** 2 / 2) for channel in middles]
            for energy in middles])
        engine.doZirvoCmd(['statistic', 'cash'])
        for offset in (-0.04, 0.04):
            engine.dataCmd(['none'])
            model = engine.createModel('power+line', '', 1)[0]
            engine.setPars(model, (1, 3, 4, 5), ('1.8', '6.4', '0.2', '0.01'), 1)
            engine.doFakeit([self.settings(response='wide.rmf', exposure='2e3')], 0, '', 1)
            engine.setPars(model, (1, 3, 4, 5), ('1', str(6.4 + offset), '0', '1'), 1)
            engine.doZirvoCmd(['fit'])
            self.assertAlmostEqual(engine.getStatistic(), 0, 3, offset)

    def test_start_where_small_steps_change_nothing(self):
        def flat(energies, parameters, flux):
            flux[:] = [1 + parameters[0] ** 4 * energy for energy in energies[:-1]]
        engine.addPyComp(flat, ('rise  0.5 0.01 0 0 1 1',), 'add', False, False, 'flat')
        model = engine.createModel('flat', '', 1)[0]
        engine.doFakeit([self.settings(response='a.rmf', exposure='1e5')], 0, '', 1)
        engine.setPars(model, (1,), ('0',), 1)
        engine.doZirvoCmd(['fit'])
        self.assertAlmostEqual(engine.getParTuple(model, 1, 0)[0][0], 0.5, 4)

    def test_component_that_overflows_at_a_tenth_of_its_temperature(self):
        def planck(energies, parameters, flux):
            flux[:] = [energy ** 2 / (exp(energy / parameters[0]) - 1) for energy in energies[1:]]
        engine.addPyComp(planck, ('kT keV 0.5 0.01 0.001 0.001 9 9',), 'add', False, False,
                         'planck')
        model = engine.createModel('planck', '', 1)[0]
        engine.doFakeit([self.settings(response='a.rmf', exposure='1e5')], 0, '', 1)
        engine.setPars(model, (1,), ('0.06',), 1)
        engine.doZirvoCmd(['fit'])
        self.assertAlmostEqual(engine.getParTuple(model, 1, 0)[0][0], 0.5, 4)

    def test_minimum_beyond_a_limit(self):
        engine.doFakeit([self.settings(response='a.rmf', exposure='0.3')], 0, '', 1)
        model = engine.createModel('bremsstrahlung', '', 1)[0]  # softer at any temperature
        engine.doZirvoCmd(['fit'])
        value, sigma, _, _, _, _, _, _, state, _, _ = engine.getParTuple(model, 1, 0)
        self.assertEqual((value[0], sigma, state), (100, -1, 'at limit'))

    def test_noise_of_simulated_backgrounds_does_not_add_up(self):
        engine.readSpectrum('a.pha')
        engine.setPars(self.model, (2,), ('0',), 1)
        engine.setBackgrnd(1, 'back.pha', 0)
        before = engine.getBackgrnd(1, 0)[1]
        for _ in range(50):
            engine.doFakeit([self.settings(backExposure='1')], 1, '', 1)
        self.assertNotEqual(engine.getBackgrnd(1, 0)[1], before)
        engine.doFakeit([self.settings(backExposure='1')], 0, '', 1)
        self.assertNear(engine.getBackgrnd(1, 0)[1], before)
        self.assertNear(engine.getRate(1)[:1], [0])

    def test_processes_draw_numbers_of_their_own(self):
        def simulated():
            engine.dataCmd(['none'])
            engine.doFakeit([self.settings(response='a.rmf', exposure='1e5')], 1, '', 1)
            return list(engine.getSpectrumInvariants(1)[1])
        reading, writing = os.pipe()
        if os.fork() == 0:
            try:
                os.write(writing, json.dumps(simulated()).encode())
            finally:
                os._exit(0)
        os.close(writing)
        with open(reading) as file:
            self.assertNotEqual(json.load(file), simulated())
        os.wait()

    def test_correction_is_simulated_too(self):
        engine.readSpectrum('a.pha')
        engine.setBackgrnd(1, 'back.pha', 1)
        engine.doFakeit([self.settings(correction='3')], 0, '', 1)
        net, _, total, model = engine.getRate(1)
        self.assertNear([net, total - net], [model, 24])

    def test_files_are_safe(self):
        engine.readSpectrum('a.pha')
        before = engine.getSpectrumInvariants(1)
        with open('other.pha', 'w') as file:
            file.write('mine')
        for name in ('a.pha', '!a.pha', '!a.rmf', 'other.pha'):
            self.assertFails('Fakeit error', engine.doFakeit, [self.settings(fileName=name)], 1,
                             '', 0)
        self.assertFails('Fakeit error', engine.doFakeit,
                         [self.settings(fileName='x.pha'), self.settings(fileName='x.pha')], 1, '',
                         0)
        self.assertEqual(engine.getSpectrumInvariants(1), before)
        with open('other.pha') as file:
            self.assertEqual(file.read(), 'mine')
        for _ in range(2):
            engine.doFakeit([self.settings(fileName='!other.pha')], 1, '', 0)
        self.assertEqual(engine.getSpectrumInvariants(1)[0], 'other.pha')
        for settings in ([], [ScriptObject(response='a.rmf')], [None]):
            with self.assertRaises(Exception):
                engine.doFakeit(settings, 1, '', 0)


if __name__ == '__main__':
    unittest.main()
