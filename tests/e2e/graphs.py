"""Curves and meters of the selected channel, between their user and the console."""
import time
import unittest

import stage
from stage import EYE, SELECTED_CHANNEL, until

# Places in the program's window
CURVE = 276, 289, 191, 89
METER_FOOT = 811, 609

# Parameters, as the console numbers them
SELECTED = '305 18 0'
FREQUENCY = 60, 13, 5  # band 2 of input channel 6
GAIN = 60, 14, 5


class Graphs(stage.WindowTest):
    WINDOW = SELECTED_CHANNEL

    def setUp(self):
        super().setUp()
        self.desk.ask(f'set {SELECTED} 5')

    def set(self, parameter, value):
        self.desk.ask('set ' + ' '.join(map(str, (*parameter, value))))

    def look(self, place):
        return self.program.look(self.main, *place)

    def test_a_curve_is_drawn_by_hand_and_follows_the_console(self):
        flat = until(lambda: any(self.look(CURVE)) and self.look(CURVE), what='the curve')
        self.set(FREQUENCY, 61)
        self.set(GAIN, 5)
        until(lambda: self.look(CURVE) != flat, what='the change of the curve')
        time.sleep(EYE)
        left, top = CURVE[:2]
        self.program.drag(self.main, (left + 91, top + 43), (left + 60, top + 20))
        until(lambda: self.desk.value(*GAIN) > 100, what='the change on the console')
        self.assertAlmostEqual(self.desk.value(*FREQUENCY), 39, delta=2)

    def test_meters_show_the_levels_of_the_console(self):
        until(lambda: any(self.look(METER_FOOT)), what='the meter')
        self.desk.ask('meter 105')
        until(lambda: self.look(METER_FOOT)[1] > 150, what='the level')
        self.desk.ask('meter 0')
        until(lambda: self.look(METER_FOOT)[1] < 50, what='silence')


if __name__ == '__main__':
    unittest.main()
