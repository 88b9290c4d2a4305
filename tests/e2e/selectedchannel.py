"""The selected-channel window between its user and the console."""
import unittest

import stage
from stage import until

WINDOW = '{95304B36-33F5-4803-B8D7-8DFFC9E2C22B};1'
FORM = (4, 76)  # where the window's form begins in the program's window

# Places in the form
CHANNEL_ON = (770, 418)
GAIN_4 = (446, 387)
GAIN_4_DIAL = (434, 375, 25, 25)

# Parameters, as the console numbers them
EQ_GAIN = '60 22 5'  # band 4 of input channel 6
SELECTED = '305 18 0'

HIGHEST_GAIN = 180


class SelectedChannel(stage.Test):
    def setUp(self):
        super().setUp()
        self.desk = self.console()
        self.program = self.connected('--open', WINDOW)
        self.main = self.program.window('New Project')
        until(lambda: self.look(*CHANNEL_ON)[1] > 180, what='the window')
        self.desk.ask('alive on')
        until(self.desk.heard, what='the first message')

    def look(self, x, y, *size):
        return self.program.look(self.main, FORM[0] + x, FORM[1] + y, *size)

    def click(self, point, button=1):
        self.program.click(self.main, FORM[0] + point[0], FORM[1] + point[1], button)

    def sees_a_change(self, place, command):
        """Lets the console do something that shows in the window."""
        before = self.look(*place)
        self.desk.ask(command)
        until(lambda: self.look(*place) != before, what=f'the effect of "{command}"')

    def changes(self):
        """The parameter changes that the console heard since the last "forget"."""
        return [message for message in self.desk.heard() if message.startswith('f0 7d 1')]

    def test_a_dial_and_the_console_move_each_other(self):
        self.desk.ask(f'set {EQ_GAIN} 60')
        self.sees_a_change(GAIN_4_DIAL, f'set {SELECTED} 5')
        self.desk.ask('forget')
        self.click(GAIN_4, 4)
        self.assertEqual(until(self.changes, what='the message'),
                         ['f0 7d 10 3e 11 01 00 3c 00 16 00 05 00 00 00 00 41 f7'])

        # Nothing is told back to the console, nor what it knows already.
        self.sees_a_change(GAIN_4_DIAL, f'set {EQ_GAIN} {HIGHEST_GAIN}')
        self.click(GAIN_4, 4)
        self.click(GAIN_4, 5)
        until(lambda: len(self.changes()) > 1, what='the message')
        self.assertEqual(self.changes()[1:], ['f0 7d 10 3e 11 01 00 3c 00 16 00 05 00 00 00 01 2f f7'])


if __name__ == '__main__':
    unittest.main()
