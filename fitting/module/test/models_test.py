import os
import signal
import unittest

from enginetest import EngineTest, capture, engine
from fitsfiles import write_spectrum


def values(model, count):
    return [engine.getParTuple(model, i + 1, 0)[0][0] for i in range(count)]


class Models(EngineTest):
    def test_create_and_look_up(self):
        model = engine.createModel('absorption*(power+line)', '', 1)
        self.assertEqual(model[1:], (['absorption', 'power', 'line'], 1, 1, 1, 7,
                                     'absorption*(power+line)'))
        self.assertEqual(engine.getComponentPars('', 2), ['PhoIndex', 'norm'])
        second = engine.createModel('blackbody', 'soft', 3)
        self.assertEqual(second[1:], (['blackbody'], 1, 3, 1, 2, 'blackbody'))
        handle = engine.getModelFromNameAndGroup('soft', 1)
        self.assertEqual(engine.getModelTuple(handle)[1:], second[1:])
        self.assertIn('_' * 72 + '\n\n', capture(engine.showModel, handle))

        for number in (0, 4):
            self.assertFails('Programmer Error: Failed to locate parameters for model in '
                             'getComponentPars.', engine.getComponentPars, '', number)
        self.assertFails('Error: Model with name: hard is not currently loaded in ZIRVO.',
                         engine.getModelFromNameAndGroup, 'hard', 1)
        for group in (2, 4294967295):
            self.assertFails('Error: No model object exists for unnamed model, data group %d'
                             % group, engine.getModelFromNameAndGroup, '', group)

    def test_refused_models(self):
        self.assertFails('Error: Model definition string is required.', engine.createModel, ' ',
                         '', 2)
        self.assertFails('Error: When assigning to source > 1, model must be given a name.',
                         engine.createModel, 'power', '', 2)
        engine.createModel('power', '', 1)
        for expression in ('power*line', 'absorption', 'power+constant', 'power+', '(power', 'foo',
                           'power line', 200000 * '(' + 'power' + 200000 * ')'):
            self.assertFails('Model Command Error', engine.createModel, expression, '', 1)
        self.assertFails('Model Command Error', engine.createModel, 'power', 'two words', 1)
        self.assertEqual(engine.getModelTuple(engine.getModelFromNameAndGroup('', 1))[6], 'power')

    def test_flux_of_the_expression(self):
        engine.readSpectrum('a.pha')
        model = engine.createModel('constant*(power+constant*power)', '', 1)[0]
        engine.setPars(model, (1, 2, 4, 5), ('2', '0', '3', '0'), 1)
        # 2 * (1 + 3) photons in each keV; half of a channel's photons also reach the next.
        self.assertNear(engine.getArray(model, 1, 0), [8, 8, 8, 8])
        self.assertNear(engine.getArray(model, 1, 1), [80, 200, 320, 440])
        self.assertNear(engine.getRate(1)[3:], [1040])
        self.assertFails("Programmer Error: Can't find spectrum in _getArray.", engine.getArray,
                         model, 2, 1)
        self.assertFails('Error: Cannot retrieve array for this model and spectrum number.',
                         engine.getArray, model, 2, 0)
        engine.doZirvoCmd(['ignore', '1:1-4'])
        self.assertEqual(engine.getArray(model, 1, 1), [])

    def test_sources(self):
        spectrum = engine.readSpectrum('a.pha')
        engine.setResponse(spectrum, 1, 'a.rmf')
        first = engine.createModel('power', '', 1)[0]
        engine.createModel('power', 'second', 2)
        self.assertEqual(engine.getModelSourceAssignments(), {1: '', 2: 'second'})
        other = engine.createModel('power', 'other', 1)[0]
        self.assertEqual(engine.getModelSourceAssignments(), {1: 'other', 2: 'second'})
        self.assertEqual(engine.getSpectraForModel(first), ())
        self.assertEqual(engine.getSpectraForModel(other), (1,))
        engine.removeModels('other')
        self.assertEqual(engine.getSpectraForModel(first), (1,))

    def test_each_data_group_has_a_linked_copy(self):
        engine.createModel('power', 'm', 1)
        engine.dataCmd(['1:1', 'a.pha', '2:2', 'a.pha'])
        copy = engine.getModelFromNameAndGroup('m', 2)
        self.assertEqual(engine.getModelTuple(copy)[2:6], (2, 1, 3, 2))
        self.assertEqual(engine.getSpectraForModel(copy), (2,))
        self.assertEqual(engine.getParTuple(copy, 1, 0)[3], '= m:p1')
        engine.setPars(engine.getModelFromNameAndGroup('m', 1), (1,), ('2.5',), 1)
        self.assertEqual(values(copy, 1), [2.5])
        engine.setPars(copy, (1,), ('3',), 1)
        self.assertEqual(values(copy, 1), [3])
        self.assertEqual(values(engine.getModelFromNameAndGroup('m', 1), 1), [2.5])

        # A number beyond the model's isn't the next copy's.
        first = engine.getModelFromNameAndGroup('m', 1)
        self.assertFails('Error: Unable to find parameter: m:3', engine.setPars, first, (3,),
                         ('9',), 1)
        self.assertFails('Error: Parameter object is no longer valid', engine.setParFreeze, first,
                         3, 1, 1)
        self.assertFails('Programmer Error: Cannot retrieve parameter 3 from Model object.\n',
                         engine.getParTuple, first, 3, 0)
        engine.dataCmd(['2', 'none'])
        self.assertFails('Error: No model object exists for model name: m, data group 2',
                         engine.getModelFromNameAndGroup, 'm', 2)

    def test_removed_models(self):
        old = engine.createModel('power', '', 1)[0]
        engine.createModel('power', 'm', 2)
        engine.removeModels('m')
        self.assertFails('Model removal error.', engine.removeModels, 'm')
        engine.removeModels('')
        engine.createModel('power', '', 1)
        self.assertFails('Error: Python Model object reference no longer corresponds to\n'
                         '          an actual ZIRVO model.', engine.setPars, old, (1,), ('2',), 1)


class Parameters(EngineTest):
    def setUp(self):
        super().setUp()
        self.model = engine.createModel('power', '', 1)[0]

    def test_tuple(self):
        self.assertEqual(engine.getParTuple(self.model, 1, 0),
                         ([1, 0.01, -3, -2, 9, 10], -1, False, '', '', 'PhoIndex', 0, 0, '', 'CONS',
                          []))
        engine.setParFreeze(self.model, 1, 1, 1)
        self.assertEqual(engine.getParTuple(self.model, 1, 0)[:3],
                         ([1, -0.01, -3, -2, 9, 10], -1, True))
        engine.setParFreeze(self.model, 1, 0, 1)
        self.assertFalse(engine.getParTuple(self.model, 1, 0)[2])

    def test_settings_change_together_or_not_at_all(self):
        engine.setParsGlobal(('', ''), (1, 2), ('1.5,-0.02,0,0,3,4', '2'))
        self.assertEqual(engine.doTclout(['param', '1']), '1.5 -0.02 0 0 3 4')
        engine.setParLink(self.model, 2, '= 2 * p1 + 0.1', 1)
        self.assertNear(values(self.model, 2), [1.5, 3.1])
        # The first one becomes a number and the second a link, before the third fails.
        self.assertFails('Error: Cannot apply new parameter settings.', engine.setPars, self.model,
                         (2, 1, 1), ('7', '= p2', '99'), 0)
        self.assertEqual(engine.doTclout(['param', '1']), '1.5 -0.02 0 0 3 4')
        self.assertEqual(engine.getParTuple(self.model, 2, 0)[3], '= 2 * p1 + 0.1')
        # What was refused for the linked one doesn't appear later either.
        self.assertFails('Error: Cannot apply new parameter settings.', engine.setPars, self.model,
                         (2, 1), ('3,-0.5,0,0,5,5', '99'), 0)
        engine.setParLink(self.model, 2, '', 1)
        self.assertEqual(engine.doTclout(['param', '2']), '3.1 0.01 0 0 1e+20 1e+24')
        self.assertFails('Error: Unable to find parameter: m2:5', engine.setParsGlobal, ('', 'm2'),
                         (1, 5), ('2', '2'))
        self.assertNear(values(self.model, 1), [1.5])
        self.assertEqual(engine.setPars(self.model, (), (), 1), 1)

    def test_links(self):
        other = engine.createModel('power', 'm2', 2)[0]
        engine.setParLink(other, 1, '= (p1 - 3) / -4', 1)
        self.assertNear(values(other, 1), [0.5])
        self.assertFails('Error: Cannot set parameter 1 with string: = m2:p1', engine.setParLink,
                         self.model, 1, '= m2:p1', 1)
        for link in ('= p9', '= 2 *', '= q1', 'x', '= ' + 50000 * '(' + 'p1' + 50000 * ')',
                     '= ' + 50000 * '-' + 'p1'):
            self.assertFails('Error: Cannot set parameter m2:2 with string: ' + link,
                             engine.setParLink, other, 2, link, 1)
        self.assertIn('= (p1 - 3) / -4', capture(engine.showPar, ['m2:1']))
        engine.setParLink(other, 1, '', 1)
        self.assertEqual(engine.getParTuple(other, 1, 0)[3], '')
        engine.setParLink(other, 1, '= 2 * p1', 1)
        # What it was linked to is replaced.
        engine.createModel('line', '', 1)
        self.assertEqual((values(other, 1), engine.getParTuple(other, 1, 0)[3]), ([2], ''))

    def test_priors(self):
        for kind, texts, name, numbers in (('exp', ['2'], 'EXP', [2]),
                                           ('jeffreys', [], 'JEFFREYS', []),
                                           ('gauss', ['1', '0.5'], 'GAUSS', [1, 0.5])):
            engine.setParBayes(self.model, 1, kind, texts, 1)
            self.assertEqual(engine.getParTuple(self.model, 1, 0)[9:], (name, numbers))
        for kind, texts in (('gauss', ['1']), ('exp', ['0']), ('flat', [])):
            self.assertFails('Error executing bayes command', engine.setParBayes, self.model, 1,
                             kind, texts, 1)


class Components(EngineTest):
    def add(self, function, kind='add', parameters=('slope keV 2 0.1 0 0 9 10',), name='mine'):
        return engine.addPyComp(function, parameters, kind, False, False, name)

    def flux(self, expression='mine'):
        engine.readSpectrum('a.pha')
        return engine.getArray(engine.createModel(expression, '', 1)[0], 1, 0)

    def test_additive(self):
        def mine(energies, parameters, flux, errors, spectrum):
            flux[:] = [parameters[0] * energy * spectrum for energy in energies[:-1]]
        self.add(mine)
        del mine  # the engine keeps it
        self.assertEqual(self.flux(), [2, 4, 6, 8])
        self.assertEqual(engine.getComponentPars('', 1), ['slope', 'norm'])

    def test_convolution_gets_the_flux(self):
        def shift(energies, parameters, flux):
            flux[:] = flux[1:] + [0.0]
        self.add(shift, 'con', (), 'shift')
        self.assertEqual(self.flux('shift*power')[3], 0)
        for expression in ('power*shift', '(constant*shift)*power'):
            self.assertFails('Model Command Error', engine.createModel, expression, '', 1)

    def test_wrong_functions_give_nan(self):
        def too_many(energies, parameters, flux):
            flux.append(1.0)

        def wrong_errors(energies, parameters, flux, errors):
            errors.append(1.0)

        def raising(energies, parameters, flux):
            raise ValueError('no such thing')
        for function in (too_many, wrong_errors, raising):
            self.add(function)
            self.assertTrue(all(value != value for value in self.flux()))
            self.assertFails('Error executing command: fit', engine.doZirvoCmd, ['fit'])

    def test_interrupted_component_ends_the_script(self):
        self.add(lambda energies, parameters, flux: signal.raise_signal(signal.SIGINT))
        engine.readSpectrum('a.pha')
        model = engine.createModel('mine', '', 1)[0]
        for function, arguments in ((engine.doZirvoCmd, (['fit'],)),
                                    (engine.getArray, (model, 1, 0)), (engine.getStatistic, ())):
            with self.assertRaises(KeyboardInterrupt):
                function(*arguments)
        self.add(lambda energies, parameters, flux: flux.__setitem__(0, 5.0))
        self.assertEqual(engine.getArray(model, 1, 0), [5, 0, 0, 0])

    def test_component_cannot_pull_the_engine_away(self):
        errors = []

        def selfish(energies, parameters, flux):
            for function, arguments in ((engine.removeModels, ('',)), (engine.getStatistic, ())):
                try:
                    function(*arguments)
                except Exception as error:
                    errors.append(str(error))
        self.add(selfish)
        self.assertEqual(self.flux(), [0] * 4)
        self.assertEqual(errors, ['Model removal error.',
                                  "A component can't ask for what it has to calculate itself."])

    def test_replaced_component(self):
        self.add(lambda energies, parameters, flux: None)
        model = engine.createModel('mine', '', 1)[0]
        engine.readSpectrum('a.pha')
        text = capture(self.add, lambda energies, parameters, flux: flux.__setitem__(0, 5.0))
        self.assertEqual(text, '\n...Replacing previous model component which had name: mine\n\n')
        self.assertEqual(engine.getArray(model, 1, 0), [5, 0, 0, 0])
        self.add(lambda energies, parameters, flux: None, parameters=())
        self.assertFails('Error: Cannot retrieve array for this model and spectrum number.',
                         engine.getArray, model, 1, 0)
        # Copies are like the model, not like the new component.
        engine.dataCmd(['2:2', 'a.pha'])
        copy = engine.getModelFromNameAndGroup('', 2)
        self.assertEqual([engine.getParTuple(copy, i, 0)[3:6:2] for i in (1, 2)],
                         [('= p1', 'slope'), ('= p2', 'norm')])

    def test_refused_components(self):
        good = lambda energies, parameters, flux: None
        for function, kind, parameters in ((lambda a, b: None, 'add', ()), (len, 'add', ()),
                                           (good, 'any', ()), (good, 'add', ('kT keV',)),
                                           (good, 'add', (1,))):
            with self.assertRaises(Exception):
                self.add(function, kind, parameters, 'refused')
        self.assertFails('Model Command Error', engine.createModel, 'refused', '', 1)
        self.add(good, 'mix', (), 'mixing')
        self.assertFails('Model function is missing due to specialized template build error (2).',
                         engine.createModel, 'mixing', '', 1)

    def test_package(self):
        folder = os.path.join(os.environ['ZOVTAQ'], 'test', 'package')
        for package, path in (('none', folder), ('', 'mine.so'), ('', '')):
            self.assertFails('Error attempting to load local model library.', engine.localModel,
                             package, path)
        self.assertEqual(engine.localModel('mine', folder), 0)
        self.assertEqual(engine.localModel('', os.path.join(folder, 'libmine.so')), 0)
        self.assertEqual(self.flux('steady+plain+twice*single'), [211] * 4)


if __name__ == '__main__':
    unittest.main()
