"""Editor and console together: the road of one change, in both directions."""
import random
import time
import unittest

import stage
from stage import EQ_GAIN, until

CHANGE = 'f0 id 10 3e 11 01 00 3c 00 16 00 05'  # of the dial's parameter, up to its value
DIAL = 40, 82  # in the main window
PARTED = bytes([255, 176, 46])  # the lamp when both hold other values


class Road(stage.WindowTest):
    def changes(self):
        """What the editor has said about the dial's parameter."""
        return [m for m in self.desk.heard() if m.startswith(CHANGE)]

    def test_one_notch_is_one_message(self):
        self.desk.ask(f'set {EQ_GAIN} 60')
        until(lambda: self.desk.value(*stage.ECHO) == 60, what='the console\'s change on the screen')
        self.assertEqual(self.changes(), [], 'the console\'s own change came back')

        self.program.click(self.main, *DIAL, button=4)
        change = until(self.changes, what='the turn of the dial')
        gain = self.desk.value(*map(int, EQ_GAIN.split()))
        self.assertGreater(gain, 60)
        until(lambda: self.desk.value(*stage.ECHO) == gain, what='its echo')
        self.assertEqual(self.changes(), change)
        self.assertEqual(len(change), 1)
        self.assertEqual(len(change[0].split()), 18)

        self.program.press('ctrl+z', 'ctrl+z', window=self.main)  # the echo is an act by itself
        until(lambda: len(self.changes()) == 2, what='undo')
        self.assertEqual(self.desk.value(*map(int, EQ_GAIN.split())), 60)

    def test_the_console_may_go_and_come_back(self):
        self.desk.stop()
        time.sleep(6)  # without a sign of life for 5 s, the console is gone
        self.desk = self.console()
        self.desk.meet_editor()
        self.program.click(self.main, *DIAL, button=4)
        until(self.changes, what='the turn of the dial')

    def test_the_set_up_never_makes_another_console_of_it(self):
        self.program.click(self.main, *DIAL, button=4)
        until(self.changes, what='the turn of the dial')
        self.program.press('ctrl+comma', window=self.main)
        dialog = self.program.window('MIDI Ports and Preferences')
        self.program.press('alt+m', 'Up', 'Return', window=dialog)
        until(lambda: self.program.gone(dialog), what='the end of the dialog')
        until(lambda: self.settings()['preferences/enum514'] == '1', what="the console's own model in the settings")
        self.program.in_step(self.main)
        self.desk.ask('forget')
        self.program.click(self.main, *DIAL, button=4)
        until(self.changes, what='another turn')

    def test_what_is_prepared_without_the_console_stays_away_from_it(self):
        self.program.in_step(self.main)
        self.desk.stop()
        time.sleep(12)  # before that it may be a knocked plug, and the turn would only be refused
        self.program.turn(self.main, *DIAL)
        self.desk = self.console()
        time.sleep(8)  # the lamp has the same colour until they have met
        until(lambda: self.program.look(self.main, *stage.LAMP) == PARTED, what='the parting of the two')
        self.program.turn(self.main, *DIAL)
        time.sleep(0.5)  # for whatever shouldn't come
        self.assertEqual(self.changes(), [])

    def test_single_messages_are_never_late(self):
        # From the console to the screen and back. The next sign of life would wake whoever missed a message, so it
        # comes as late as the editor bears it.
        self.desk.ask('alive 4000')
        self.desk.ask('watch')
        chance = random.Random(1)
        times = []
        for turn in range(10_000):
            time.sleep(chance.choice((0, 0, 0.0005, 0.002)))
            value = 50 + 5 * (turn % 2)  # gains are whole half decibels
            start = time.perf_counter()
            self.desk.process.stdin.write(f'set {EQ_GAIN} {value}\n')
            self.desk.process.stdin.flush()
            while not (line := self.desk.process.stdout.readline()).endswith(f'{value:02x} f7\n'):
                self.assertTrue(line)
            times.append(time.perf_counter() - start)
        times.sort()
        print(f'median {times[5000] * 1000:.2f} ms, slowest {times[-1] * 1000:.1f} ms')
        # A busy machine holds up single messages for a tenth of a second. One that nobody was woken for would mostly
        # take seconds.
        self.assertLess(times[5000], 0.02)
        self.assertLess(times[-1], 1)


if __name__ == '__main__':
    unittest.main()
