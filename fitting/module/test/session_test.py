import os
import subprocess
import sys
import unittest

from enginetest import EDGES, EngineTest, capture, engine
from fitsfiles import write_area, write_spectrum


class Logs(EngineTest):
    def test_log_gets_what_is_shown(self):
        self.addCleanup(engine.setChatter, 0, engine.getChatter(0))
        self.addCleanup(engine.setChatter, 1, engine.getChatter(1))
        self.assertIsNone(engine.getLog())
        text = capture(engine.setLog, 'first.log')
        self.assertEqual(text, 'Logging to file: first.log\n')
        log = engine.getLog()
        engine.setChatter(0, 0)
        self.assertEqual(capture(engine.showAllData), '')
        engine.setChatter(0, 10)
        self.assertEqual(engine.setChatter(1, 9), 9)
        self.assertIn('No spectra', capture(engine.showAllData))
        self.assertEqual(capture(engine.setLog, 'second.log'),
                         'Will no longer write to previously opened log file.\n'
                         'Logging to file: second.log\n')
        with open('first.log') as file:
            self.assertEqual(file.read(), 'No spectra are loaded.\n')
        log.write('the script has it still')
        self.assertEqual(capture(engine.closeLog), 'Log file closed.\n')
        self.assertEqual(capture(engine.closeLog), 'No log file is currently open.\n')

    def test_log_that_cannot_be_opened_or_written(self):
        engine.setLog('good.log')
        self.assertFails('Error: Unable to set log file: no/such.log', engine.setLog, 'no/such.log')
        self.assertIsNone(engine.getLog())
        engine.readSpectrum('a.pha')
        for name in ('a.pha', 'a.arf'):
            size = os.path.getsize(name)
            self.assertFails('Error: Unable to set log file: ' + name, engine.setLog, name)
            self.assertEqual(os.path.getsize(name), size)
        engine.setLog('closed.log').close()
        self.assertIn('***Failed attempt to write to log file.\n***  Log file will be closed.\n',
                      capture(engine.showAllData))
        self.assertIsNone(engine.getLog())

    def test_errors_reach_the_log_whatever_their_bytes(self):
        engine.setLog('errors.log')
        name = os.fsdecode(b'\xff.pha')
        self.assertFails('Data Command Error', engine.dataCmd, ['1', name])
        engine.closeLog()
        with open('errors.log', 'rb') as file:
            self.assertIn(b'The file \xff.pha can', file.read())


class Arguments(EngineTest):
    def test_wrong_arguments(self):
        list_message = 'Programmer Error: converting Python list to Zirvo args.'
        messages = {
            'addPyComp': 'Programmer Error: Parsing addPyComp command',
            'createModel': 'Programmer Error: Invalid args in createModel function.',
            'dataCmd': list_message,
            'doFakeit': 'Programmer Error: Parsing fakeit command.',
            'doPlot': list_message,
            'doTclout': list_message,
            'doZirvoCmd': list_message,
            'fluxCmd': 'Programmer Error: Parsing flux command',
            'getArf': 'Programmer Error: Response handle conversion in getArf.',
            'getArray': 'Programmer Error: Cannot parse getFlux arguments.',
            'getBackgrnd': 'Error: Cannot parse getBackgrnd arguments.',
            'getChainByIndex': 'Programmer Error:  Chain index must be a positive int',
            'getChannelEnergies': 'Programmer Error: Parsing getChannelEnergies arg.',
            'getChatter': 'Programmer Error: Parsing getChatter',
            'getComponentPars': 'Programmer Error: Failed to locate parameters for model in '
                                'getComponentPars.',
            'getCornorm': 'Programmer Error: Spectrum handle conversion in getCornorm.',
            'getFluxLuminCalc': 'Programmer Error: Parsing getFluxLuminCalc arg.',
            'getIgnoredChannels': 'Programmer Error: Parsing getIgnoredChannels arg.',
            'getIndexFromHandle': 'Programmer Error: Cannot get spectrum object handle.',
            'getModelFluxLuminCalc': 'Programmer Error: Cannot parse getModelFluxLuminCalc '
                                     'arguments.',
            'getModelFromNameAndGroup': 'Programmer Error: Parsing getModel args.',
            'getModelTuple': 'Programmer Error: Cannot convert model handle.',
            'getNoticedChannels': 'Programmer Error: Parsing getNoticedChannels arg.',
            'getParTuple': 'Programmer Error: Cannot parse getParTuple.',
            'getParallel': 'Programmer Error: Parsing getParallel.',
            'getRate': 'Programmer Error: Parsing getRate arg.',
            'getResponse': 'Programmer Error: Spectrum handle conversion in getResponses.',
            'getSpectraForModel': 'Programmer Error: Cannot convert model handle.',
            'getSpectrum': 'Error: Spectrum index must be a positive integer.',
            'getSpectrumInvariants': 'Error: Spectrum index must be a positive integer.',
            'getplotSettings': 'Programmer Error: Parsing getplotSettings',
            'getplotValues': 'Programmer Error: Invalid args in getplotValues.',
            'hasGainPars': 'Programmer Error: Cannot get response object handle.',
            'identifyUnits': 'Programmer Error: Parsing identifyUnits',
            'localModel': 'Programmer Error: Parsing localModel',
            'readSpectrum': 'Filename parsing error',
            'removeChainByName': 'Programmer Error: Parsing getChainIndex.',
            'removeModels': 'Programmer Error: Cannot parse removeModel',
            'setArf': 'Programmer Error: Response handle conversion in setArf.',
            'setBackgrnd': 'Back/corr filename parsing error',
            'setChatter': 'Programmer Error: Parsing setChatter',
            'setLog': 'Programmer Error: Parsing setLog arguments.',
            'setModelStringValues': 'Programmer Error: parsing setModelStringValues',
            'setParBayes': 'Programmer Error: Cannot parse setParBayes input.',
            'setParFreeze': 'Programmer Error: Cannot parse setParFreeze input',
            'setParLink': 'Programmer Error: Cannot parse setParLink input',
            'setPars': 'Programmer Error: Cannot parse setPars input',
            'setParsGlobal': 'Programmer Error: Cannot parse setParsGlobal input',
            'setPerHz': 'Programmer Error: Parsing setPerHz command',
            'setQuery': 'Programmer Error: Parsing query setting.',
            'setRespPars': 'Programmer Error: Cannot parse setRespPars input',
            'setResponse': 'Programmer Error: Spectrum handle conversion in setResponse.',
            'setplotCmd': list_message,
            'showChain': 'Programmer Error: Chain object conversion error.',
            'showChainContainer': 'Programmer Error: ChainContainer object conversion error.',
            'showData': 'Programmer Error: Cannot get spectrum object handle.',
            'showModel': 'Programmer Error: Cannot get model object handle.',
            'showPar': list_message,
            'showResponse': 'Programmer Error: Cannot get response object handle.',
        }
        for name, message in messages.items():
            self.assertFails(message, getattr(engine, name))
        # All others take none, and ignore those that they are given.
        for name in set(dir(engine)) - set(messages):
            if not name.startswith('_'):
                getattr(engine, name)(1, 2)


class Settings(EngineTest):
    def test_settings(self):
        engine.setModelStringValues({'b': '2', 'a': '1'})
        self.assertEqual(engine.getModelStringValues(), {'a': '1', 'b': '2'})
        self.assertIn('a = 1\nb = 2\n', capture(engine.showXset))
        with self.assertRaises(Exception):
            engine.setModelStringValues({'a': 1})
        self.assertEqual(len(engine.getModelStringValues()), 2)
        self.assertEqual(engine.setModelStringValues(None), 0)
        self.assertEqual(engine.getModelStringValues(), {})
        self.assertEqual(engine.getParallel('fit'), 1)
        self.assertFails('Programmer Error: Accessing process map.', engine.getParallel, 'Fit')
        for delta, reported in (('-0.01', 0), ('0.01', 0.01), ('0', 0)):
            engine.doZirvoCmd(['xset', 'delta', delta])
            self.assertEqual(engine.getPropDelta(), reported)
        self.assertTrue(engine.getAbund() and engine.getXsect())
        self.assertFails('Error executing xset/tclout command.', engine.doTclout, [])

    def test_commands(self):
        for words, name in ((['Fit'], 'Fit'), (['fi'], 'fi'), ([], '')):
            self.assertFails('Programmer Error: Unable to make function call for ' + name,
                             engine.doZirvoCmd, words)
        for wrong in ('fit', [1], None):
            self.assertFails('Programmer Error: converting Python list to Zirvo args.',
                             engine.doZirvoCmd, wrong)

    def test_start(self):
        """ZOVTAQ must be there at the first import, and children see where the program is."""
        run = lambda code, **changes: subprocess.run(
            [sys.executable, '-c', 'import sys; sys.path.insert(0, %r); ' % sys.path[0] + code],
            env={**os.environ, **changes}, capture_output=True, text=True)
        code = 'import _pyZirvo, os; print(os.popen("echo $ZIRVO_CURRENT").read())'
        self.assertIn(os.environ['ZOVTAQ'] + '/bin/zirvo', run(code).stdout)
        # The module needs nothing else of an installation.
        os.symlink(os.path.join(os.environ['ZOVTAQ'], 'refdata'), 'refdata')
        self.assertIn(os.getcwd() + '/bin/zirvo', run(code, ZOVTAQ=os.getcwd()).stdout)
        code = 'try: import _pyZirvo\nexcept ImportError as error: print(error)'
        self.assertIn("ZOVTAQ isn't set", run('\n' + code, ZOVTAQ='').stdout)


class Documentation(EngineTest):
    def test_script(self):
        with open(os.path.join(os.path.dirname(__file__), '../../../docs/spectra.md')) as file:
            blocks = file.read().split('```python')[1:]
            script = ''.join(block.partition('```')[0] for block in blocks)
        results = {}
        exec(script, results)
        self.assertLess(abs(results['values'][0] - 1.8), 5 * results['sigma'])
        self.assertTrue(os.path.exists('simulated.png'))
        self.assertEqual(engine.getComponentPars('', 1), ['Edge', 'Depth'])


class Plots(EngineTest):
    def setUp(self):
        super().setUp()
        engine.readSpectrum('a.pha')
        engine.setPars(engine.createModel('power', '', 1)[0], (1,), ('0',), 1)
        engine.setplotCmd(['device', 'plot.png/png'])
        engine.setplotCmd(['xaxis', 'channel'])
        engine.clearCommands()

    def plotted(self, *names, panel=1):
        return [engine.getplotValues(1, panel, name) for name in names]

    def test_plotted_values(self):
        engine.doPlot(['data', 'counts', 'residuals', 'model'])
        with open('plot.png', 'rb') as file:
            self.assertEqual(file.read(4), b'\x89PNG')
        self.assertEqual(self.plotted('x', 'xerr', 'y', 'background'),
                         [[1, 2, 3, 4], [0.5] * 4, [10, 20, 30, 40], [0] * 4])
        self.assertNear(*self.plotted('model'), [10, 25, 40, 55])
        self.assertEqual(self.plotted('y', 'yerr', panel=2),
                         [[100, 200, 300, 400], [n ** 0.5 * 10 for n in (1, 2, 3, 4)]])
        self.assertNear(*self.plotted('y', panel=3), [0, -5, -10, -15])
        self.assertEqual(self.plotted('x', panel=4), [[1.5, 2.5, 3.5, 4.5]])
        self.assertNear(*self.plotted('y', panel=4), [1] * 4)
        self.assertFails('Error: Unable to retrieve requested plot array', engine.getplotValues, 1,
                         5, 'x')
        self.assertFails('Programmer Error: Invalid plot array string.', engine.getplotValues, 1, 1,
                         'X')

    def test_axes(self):
        engine.setplotCmd(['xaxis', 'ANG'])
        self.assertEqual(engine.getplotSettings('xaxis'), 'angstrom')
        engine.doPlot([])
        self.assertNear([x + e for x, e in zip(*self.plotted('x', 'xerr'))],
                        [12.398420 / energy for energy in (1, 2, 3, 4)], 5)
        engine.setplotCmd(['xaxis', 'eV'])
        engine.setplotCmd(['redshift', '1'])
        self.addCleanup(engine.setplotCmd, ['redshift', '0'])
        engine.doPlot(['data'])
        self.assertEqual(self.plotted('x'), [[3000, 5000, 7000, 9000]])

    def test_joined_channels(self):
        self.addCleanup(engine.setplotCmd, ['lastrebin', '0', '1', '-1', 'quad'])
        engine.setplotCmd(['lastrebin', '15', '3', '-1', 'poiss-2'])
        self.assertEqual(engine.getplotSettings('lastrebin'), (15, 3, -1, 'poiss-2'))
        engine.doPlot(['data', 'residuals', 'deviations'])
        # 100 counts aren't 15 times their error; with the next 200 they are.
        self.assertEqual(self.plotted('x', 'y'), [[1.5, 3, 4], [15, 30, 40]])
        self.assertAlmostEqual(self.plotted('yerr')[0][0], 299.75 ** 0.5 / 20)
        self.assertEqual(self.plotted('x', 'yerr', panel=2), self.plotted('x', 'yerr'))
        self.assertNear(*self.plotted('y', panel=2), [-2.5, -10, -15])
        self.assertNear(*self.plotted('y', panel=3),
                        [-2.5 / (299.75 ** 0.5 / 20), -10 / (299.75 ** 0.5 / 10),
                         -15 / (399.75 ** 0.5 / 10)])
        self.assertEqual(self.plotted('yerr', 'model', panel=3), [[1] * 3, [0] * 3])

        engine.setplotCmd(['area', 'on'])
        self.addCleanup(engine.setplotCmd, ['area', 'off'])
        engine.setplotCmd(['xaxis', 'ang'])
        engine.doPlot(['data'])
        # With 10 and 20 cm2, each count/s/cm2 stands for fewer counts.
        self.assertNear(*self.plotted('y'), [1, 1, 1])
        self.assertNear(*self.plotted('yerr'),
                        [(299.75 / 300) ** 0.5 * (100 / 10 ** 2 + 200 / 20 ** 2) ** 0.5 / 20,
                         299.75 ** 0.5 / 300, 399.75 ** 0.5 / 400])
        # From 3 to 1 keV.
        self.assertAlmostEqual(self.plotted('xerr')[0][0], 12.398420 / 3, 5)

    def test_channels_without_counts_are_joined(self):
        write_spectrum('faint.pha', [0, 0, 300, 0], 10.0, RESPFILE='a.rmf', ANCRFILE='a.arf')
        engine.dataCmd(['1', 'faint.pha'])
        self.addCleanup(engine.setplotCmd, ['lastrebin', '0', '1', '-1', 'quad'])
        for kind in ('sqrt', 'poiss-2'):
            engine.setplotCmd(['lastrebin', '3', '9', '-1', kind])
            engine.doPlot(['data'])
            self.assertNear(*self.plotted('y'), [10, 0])

    def test_groups_show_the_mean_of_their_channels(self):
        write_spectrum('g.pha', [100, 200, 300, 400], 10.0, [('GROUPING', 'I', [1, -1, -1, 1])],
                       RESPFILE='a.rmf', ANCRFILE='a.arf')
        engine.dataCmd(['1', 'g.pha'])
        engine.doPlot(['data'])
        self.assertNear(*self.plotted('y'), [20, 40])
        self.assertNear(*self.plotted('yerr'), [600 ** 0.5 / 30, 2])
        self.assertNear(*self.plotted('model'), [25, 55])

    def test_channels_without_area_have_no_flux(self):
        write_area('a.arf', EDGES, [0.0, 20.0, 30.0, 40.0])
        engine.dataCmd(['1', 'a.pha'])
        for key, usual in (('area', ['off']), ('lastrebin', ['0', '1', '-1', 'quad'])):
            self.addCleanup(engine.setplotCmd, [key, *usual])
        engine.setplotCmd(['area', 'on'])
        engine.setplotCmd(['lastrebin', '15', '2', '-1', 'quad'])
        engine.doPlot(['data'])
        self.assertNear(*self.plotted('y'), [1, 1])

    def test_settings(self):
        for key in ('add', 'area', 'background', 'perhz', 'splashpage', 'xlog', 'ylog'):
            for word, value in (('on', True), ('off', False)):
                engine.setplotCmd([key, word])
                self.assertIs(engine.getplotSettings(key), value)
        self.assertEqual(engine.getplotSettings('id'), (0, 0, 0))
        engine.setPerHz(1)
        self.assertFalse(engine.getplotSettings('perhz'))
        self.assertFails('Non-implemented get settings option.', engine.getplotSettings, 'XLOG')
        for words in (['xlog'], ['xlog', 'yes'], ['xaxis', 'miles'], ['zaxis', '1'],
                      ['lastrebin', '1']):
            self.assertFails('Setplot Command Error', engine.setplotCmd, words)
        for unit, kind in (('KeV', 0), ('', 0), ('ang', 1), ('nm', 1), ('mile', -1)):
            self.assertEqual(engine.identifyUnits(unit), kind)

    def test_commands_for_the_plotter(self):
        engine.setplotCmd(['command', 'title', 'My plot'])
        self.assertIn('  1: title My plot\n', capture(engine.showPlot))
        engine.doPlot(['data', 'h49U^#iplot'])  # at the end of input nothing more is asked
        for command in ('fly', 'range x 5 5', 'log z'):
            self.assertFails('Setplot Command Error', engine.setplotCmd, ['command', command])
        engine.doPlot(['data'])
        self.assertFails('', engine.doPlot, ['h49U^#iplot', 'data'])


if __name__ == '__main__':
    unittest.main()
