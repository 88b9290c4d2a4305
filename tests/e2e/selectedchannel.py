"""The selected-channel window between its user and the console."""
import time
import unittest

import stage
from stage import EYE, SELECTED_CHANNEL, until

FORM = (4, 50)  # where the window's form begins in the program's window

# Places in the form
CHANNEL_ON = (770, 418)
GAIN_4 = (446, 387)
GAIN_4_DIAL = (434, 375, 25, 25)
NEXT = (144, 76)
NAME = (50, 66, 70, 20)
NAME_FIELD = (80, 93)
SELECT = (90, 38)
MIX_1 = (62, 176)  # among the channels to select
PATCH = (205, 56)
OMNI_3 = (346, 90)  # among the ports
CURVE = (272, 246, 191, 89)
BAND_2 = (362, 290)  # its handle at 530 Hz and 0 dB
MATRIX_1 = (180, 128, 60, 40)
WHOLE = (825, 615)

# Parameters, as the console numbers them
EQ_GAIN = '60 22 5'  # band 4 of input channel 6
SELECTED = '305 18 0'
BAND_2_GAIN = 60, 14, 5
BAND_2_FREQUENCY = 60, 13, 5
NAME_OF_1 = 147, 0, 0
SOURCE_OF_OMNI_1 = 149, 0, 0
SOURCE_OF_OMNI_3 = 149, 0, 2
MATRIX_PAIR = 36, 0

HIGHEST_GAIN = 180


class SelectedChannel(stage.WindowTest):
    WINDOW = SELECTED_CHANNEL

    def setUp(self):
        super().setUp()
        until(lambda: self.look(*CHANNEL_ON)[1] > 180, what='the window')

    def place(self, point):
        return FORM[0] + point[0], FORM[1] + point[1]

    def look(self, x, y, *size):
        return self.program.look(self.main, *self.place((x, y)), *size)

    def click(self, point, button=1):
        self.program.click(self.main, *self.place(point), button)

    def sees_a_change(self, place, command):
        """Lets the console do something that shows in the window."""
        before = self.look(*place)
        self.desk.ask(command)
        until(lambda: self.look(*place) != before, what=f'the effect of "{command}"')
        time.sleep(EYE)

    def open(self, point, place):
        """Clicks on what opens something that covers a place."""
        before = self.look(*place)
        self.click(point)
        until(lambda: self.look(*place) != before, what='what opens')

    def settled(self):
        """The window once nothing moves in it any more."""
        return self.program.drawn(self.main, *self.place((0, 0)), *WHOLE)

    def changes(self):
        """The parameter changes that the console heard since the last "forget"."""
        return [message for message in self.desk.heard() if message.startswith('f0 id 1')]

    def test_a_dial_and_the_console_move_each_other(self):
        self.desk.ask(f'set {EQ_GAIN} 60')
        self.sees_a_change(GAIN_4_DIAL, f'set {SELECTED} 5')
        self.desk.ask('forget')
        self.click(GAIN_4, 4)
        self.assertEqual(until(self.changes, what='the message'),
                         ['f0 id 10 3e 11 01 00 3c 00 16 00 05 00 00 00 00 41 f7'])

        # Nothing is told back to the console, nor what it knows already.
        self.sees_a_change(GAIN_4_DIAL, f'set {EQ_GAIN} {HIGHEST_GAIN}')
        self.click(GAIN_4, 4)
        self.click(GAIN_4, 5)
        until(lambda: len(self.changes()) > 1, what='the message')
        self.assertEqual(self.changes()[1:], ['f0 id 10 3e 11 01 00 3c 00 16 00 05 00 00 00 01 2f f7'])

    def test_a_name_is_typed_in_its_place(self):
        self.open(NAME_FIELD, (*NAME_FIELD, 30, 5))
        self.program.press('ctrl+a', 'S', 'o', 'l', 'o', 'Return')
        until(lambda: self.desk.value(*NAME_OF_1).to_bytes(4) == b'Solo', what='the name on the console')

    def test_an_hour_at_the_desk_and_back(self):
        self.sees_a_change(NAME, f'set {SELECTED} 5')
        for parameter, value in ((BAND_2_GAIN, 0), (BAND_2_FREQUENCY, 61), (SOURCE_OF_OMNI_1, 0),
                                 (SOURCE_OF_OMNI_3, 0)):
            self.desk.ask('set ' + ' '.join(map(str, (*parameter, value))))
        self.click(NEXT)
        until(lambda: self.desk.value(*map(int, SELECTED.split())) == 6, what='the next channel')
        self.sees_a_change(NAME, f'set {SELECTED} 5')
        self.program.xdotool('mousemove', 1390, 990)
        before = self.settled()

        left, top = self.place(BAND_2)
        self.program.drag(self.main, (left, top), (left + 20, top - 25))
        until(lambda: self.desk.value(*BAND_2_GAIN) > 50, what='the equalizer on the console')
        self.assertGreater(self.desk.value(*BAND_2_FREQUENCY), 61)

        self.open(SELECT, (*MIX_1, 20, 5))
        self.click(MIX_1)
        until(lambda: self.desk.value(*map(int, SELECTED.split())) == 56, what='the selection of MIX 1')
        self.settled()
        self.open(PATCH, (*OMNI_3, 20, 5))
        self.click(OMNI_3)
        until(lambda: self.desk.value(*SOURCE_OF_OMNI_3) == 1, what='the patch on the console')

        def pair(on):
            # The editor has no key for pairs: they are made at the console.
            self.sees_a_change(MATRIX_1, f'set {MATRIX_PAIR[0]} {MATRIX_PAIR[1]} 0 {on}')
            self.desk.ask(f'set {MATRIX_PAIR[0]} {MATRIX_PAIR[1]} 1 {on}')
        self.program.xdotool('mousemove', 1390, 990)
        pair(1)
        pair(0)

        self.program.press('ctrl+z', window=self.main)
        until(lambda: self.desk.value(*SOURCE_OF_OMNI_3) == 0, what='undo of the patch')
        self.program.press('ctrl+z', window=self.main)
        until(lambda: self.desk.value(*BAND_2_GAIN) == 0, what='undo of the equalizer')
        self.assertEqual(self.desk.value(*BAND_2_FREQUENCY), 61)
        self.sees_a_change(NAME, f'set {SELECTED} 5')
        until(lambda: self.look(0, 0, *WHOLE) == before, what='the window as it was')


if __name__ == '__main__':
    unittest.main()
