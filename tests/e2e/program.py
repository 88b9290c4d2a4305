"""The program around the editor: command line, set-up, sessions, and its end at any moment."""
import fcntl
import os
import signal
import subprocess
import termios
import time
import unittest

import stage
from stage import EQ_GAIN, SELECTED_CHANNEL, until

METERS = '3e 11 21'
MOVE = (60, 38), (360, 238)  # drags the dial's window by its title bar
DIAL, MOVED_DIAL = (40, 82, 110, 30), (340, 282)


class CommandLine(stage.Test):
    def test_refuses_what_it_cannot_do(self):
        cases = [
            (['--midi', 'socket:/no/console'], 1, "Can't reach a console at /no/console"),
            (['--midi', 'carrier-pigeon'], 2, '--midi takes'),
            (['--open', '{11111111-2222-3333-4444-555555555555};1'], 1, 'the editor has no window'),
            (['--open', 'window'], 2, '--open takes'),
            (['--screenshot', '/no/folder/picture.png', '--quit-after', '100'], 1, "can't write the picture"),
            (['--quit-after', 'soon'], 2, '--quit-after takes'),
        ]
        for args, code, message in cases:
            with self.subTest(args):
                got, error = self.editor(*args).wait()
                self.assertEqual(got, code)
                self.assertIn(message, error)

    def test_the_simulated_console_takes_the_place_of_no_file(self):
        show = self.home / 'show.KTD'
        show.write_text('all scenes')
        run = subprocess.run([stage.BIN / 'simconsole', show], capture_output=True, text=True, timeout=20)
        self.assertEqual(run.returncode, 1)
        self.assertIn(str(show), run.stderr)
        self.assertEqual(show.read_text(), 'all scenes')

    def test_the_simulated_console_says_what_it_lacks(self):
        desk = self.console()
        for command, answer in ('set 50 0 0 823', 'ok'), ('set 9999 0 0 0', '? there is no'), ('recall 99', '? there is no'):
            with self.subTest(command):
                self.assertTrue(desk.ask(command).startswith(answer))

    def test_says_that_it_has_no_screen(self):
        for display in {}, {'DISPLAY': 'nowhere'}:
            with self.subTest(display):
                run = subprocess.run([self.executable], env={'HOME': self.home, 'LANG': 'C.UTF-8'} | display,
                                     capture_output=True, text=True, timeout=20)
                self.assertEqual(run.returncode, 1)
                self.assertRegex(run.stderr, r'\Atalvo2: there is no screen.*\n\Z')

    def test_takes_a_picture_and_ends(self):
        picture = self.home / 'picture.png'
        self.assertEqual(self.editor('--screenshot', picture, '--quit-after', 500).wait(), (0, ''))
        self.assertEqual(picture.read_bytes()[:4], b'\x89PNG')


class SetUp(stage.Test):
    def test_everything_is_as_it_was(self):
        # JACK takes programs of the same name for one, also when each has a server of its own.
        only_one = self.stack.enter_context(open(f'/dev/shm/talvo-tests-{os.getuid()}', 'a'))
        fcntl.flock(only_one, fcntl.LOCK_EX)
        # Without sound hardware, JACK's dummy driver gives a real MIDI system.
        os.environ['JACK_DEFAULT_SERVER'] = server = f'talvo-e2e-{os.getpid()}'
        self.addCleanup(os.environ.pop, 'JACK_DEFAULT_SERVER')
        jack = stage.Process(['jackd', '-n', server, '-S', '-r', '-d', 'dummy', '-r', '48000', '-p', '256'],
                             stdout=subprocess.DEVNULL, stderr=subprocess.DEVNULL)
        self.stack.callback(jack.stop)
        lists = ['jack_lsp', '-s', server]
        try:
            until(lambda: subprocess.run(lists, capture_output=True, timeout=20).returncode == 0, what='the JACK server')
        except (AssertionError, subprocess.TimeoutExpired):
            self.skipTest("jackd can't run on this machine")
        desk = stage.Console('Desk', 'simconsole_jack')
        self.stack.callback(desk.stop)
        self.stack.callback(desk.ask, 'quit')  # a JACK program that is killed leaves locks behind

        self.with_trial()
        editor = self.editor('--open', stage.TRIAL)
        main = editor.window('Untitled')
        editor.drawn(main, *DIAL)
        editor.drag(main, *MOVE)
        editor.press('ctrl+comma', window=main)
        dialog = editor.window('MIDI Ports and Preferences')
        # Both lists begin with "None"; the device number with 1.
        editor.press('alt+i', 'Down', 'alt+o', 'Down', 'alt+d', 'Down', 'Down', 'Return', window=dialog)
        until(lambda: editor.gone(dialog), what='the end of the dialog')
        settings = self.settings()
        self.assertEqual(settings['host/midiinput'], 'Desk Out:port')
        self.assertEqual(settings['host/midioutput'], 'Desk In:port')
        self.assertEqual(settings['preferences/enum0'], '2')
        self.assertEqual(editor.end(), (0, ''))

        desk.ask('device 2')
        desk.ask('forget')
        again = self.editor()
        main = again.window('Untitled')
        self.assertTrue(until(desk.heard, what='the first message')[0].startswith('f0 id 32 3e 11 01'))
        desk.meet_editor()
        again.click(main, *MOVED_DIAL, button=4)
        until(lambda: desk.value(*stage.ECHO), what='the turn of the dial')
        self.assertEqual(again.end(), (0, ''))

    def test_a_console_that_is_not_there_yet_can_be_prepared_for(self):
        editor = self.editor()
        editor.press('ctrl+comma', window=editor.window('Untitled'))
        dialog = editor.window('MIDI Ports and Preferences')
        editor.press('alt+m', 'Up', 'alt+p', 's', 'e', 's', 'a', 'm', 'e', 'Return', window=dialog)
        until(lambda: self.settings().get('preferences/enum512', '0') != '0', what='the password in the settings')
        self.assertEqual((self.home / 'talvo-editor' / 'talvo2.conf').stat().st_mode & 0o777, 0o600)
        self.assertEqual(editor.end(), (0, ''))
        self.assertEqual(self.editor('--quit-after', 300).wait(), (0, ''))
        self.assertEqual(self.settings()['preferences/enum514'], '0', 'a console with 32 channels')

    def test_the_set_up_shows_what_is_in_force_here(self):
        editor = self.editor()
        main = editor.window('Untitled')
        # A second editor has met a console with 32 channels, under another device number.
        folder = self.home / 'talvo-editor'
        folder.mkdir(exist_ok=True)
        (folder / 'talvo2.conf').write_text('[preferences]\nenum0=2\nenum514=0\n')
        editor.press('ctrl+comma', window=main)
        dialog = editor.window('MIDI Ports and Preferences')
        editor.press('Return', window=dialog)
        until(lambda: editor.gone(dialog), what='the end of the dialog')
        settings = self.settings()
        self.assertEqual((settings['preferences/enum0'], settings['preferences/enum514']), ('0', '1'))

    def test_preferences_take_effect_at_once(self):
        console = self.console()
        editor = self.connected('--open', SELECTED_CHANNEL)
        main = editor.window('Untitled')
        until(lambda: any(METERS in m for m in console.heard()), what='the request for meters')
        console.ask('forget')
        editor.press('ctrl+comma', window=main)
        # From the password four boxes down, to "Show level meters".
        editor.press('alt+p', 'Tab', 'Tab', 'Tab', 'Tab', 'space', 'Return', window=editor.window('MIDI Ports and Preferences'))
        until(lambda: any(METERS + ' 7f' in m for m in console.heard()), what='the end of the meters')
        self.assertEqual(editor.end(), (0, ''))


class Sessions(stage.Test):
    def test_a_session_brings_back_its_values_and_windows(self):
        self.with_trial()
        console = self.console()
        editor = self.connected('--open', stage.TRIAL)
        main = editor.window('Untitled')
        console.meet_editor()
        console.ask(f'set {EQ_GAIN} 75')
        until(lambda: console.value(*stage.ECHO) == 75, what='the echo')
        changed = editor.window(r'Untitled 1\*')
        editor.drag(main, *MOVE)
        shown = editor.drawn(main, *MOVED_DIAL, 110, 30)

        editor.press('ctrl+s', window=changed)
        editor.choose_file('Choose a filename', self.home / 'show')
        editor.window('^show')
        self.assertTrue((self.home / 'show.KTD').exists())

        # A damaged file changes nothing but is told.
        (self.home / 'damaged.KTD').write_bytes((self.home / 'show.KTD').read_bytes()[:20000])
        editor.press('ctrl+o', window=main)
        editor.choose_file('Choose a document', self.home / 'damaged.KTD')
        editor.press('Return', window=editor.dialog_of(main))
        editor.press('ctrl+n', window=editor.window('^show'))
        editor.press('ctrl+q', window=editor.window('^Untitled'))
        console.ask('forget')
        self.assertEqual(editor.wait()[0], 0)

        again = self.connected(self.home / 'show.KTD')
        main = again.window('^show')
        until(lambda: again.look(main, *MOVED_DIAL, 110, 30) == shown, what='the old value in its old place')
        self.assertEqual(again.end(), (0, ''))

    def test_a_file_that_cannot_be_opened_is_told_in_a_window(self):
        (self.home / 'damaged.KTD').write_bytes(b'\0\0\0\3half')
        for file, reason in ('missing.KTD', 'No such file'), ('damaged.KTD', 'Different Kinds of Data!'):
            with self.subTest(file):
                editor = self.editor(self.home / file)
                editor.press('Return', window=editor.window('^TALVO V2 Editor$'))
                editor.window('Untitled')
                code, error = editor.end()
                self.assertEqual(code, 0)
                self.assertIn(f"Can't open {self.home / file}: {reason}", error)


class Ending(stage.Test):
    def test_at_any_moment(self):
        def during_traffic(editor, main):
            for channel in range(48):
                for value in range(40):
                    console.process.stdin.write(f'set 60 22 {channel} {value}\n')
            console.process.stdin.flush()

        def with_a_dialog(editor, main):
            editor.press('ctrl+comma', window=main)
            editor.window('MIDI Ports and Preferences')

        def with_a_menu(editor, main):
            editor.press('alt+f', window=main)

        def with_a_question(editor, main):
            console.meet_editor()
            console.ask(f'set {EQ_GAIN} 75')
            editor.press('ctrl+q', window=editor.window(r'Untitled 1\*'))
            editor.dialog_of(main)

        def with_a_dialog_of_the_editor(editor, main):
            editor.press('alt+h', 'a', window=main)
            editor.window('About')

        for moment in (during_traffic, with_a_dialog, with_a_menu, with_a_question, with_a_dialog_of_the_editor):
            with self.subTest(moment.__name__):
                console = self.console()
                editor = self.connected()
                moment(editor, editor.window('Untitled'))
                self.assertEqual(editor.end(), (0, ''))
                console.stop()

    def test_while_starting(self):
        for delay in range(0, 600, 50):
            editor = self.editor()
            time.sleep(delay / 1000)
            code, error = editor.end()
            # Before the program has begun to listen to the system, it is simply ended.
            self.assertIn(code, (0, -15))
            self.assertEqual(error, '')

    def test_a_terminal_takes_no_work_along(self):
        """Whoever closes it, or presses Ctrl+C there, is asked first. The editor lives on without it."""
        def close(terminal, editor):
            os.close(terminal)
            question = editor.dialog_of(main)
            editor.press('Escape', window=question)
            until(lambda: editor.gone(question), what='the end of the question')
            console.ask(f'set {EQ_GAIN} 76')
            editor.process.send_signal(signal.SIGHUP)
            editor.press('alt+n', window=editor.dialog_of(main))

        def interrupt_twice(terminal, editor):
            os.write(terminal, b'\x03')
            editor.dialog_of(main)
            os.write(terminal, b'\x03')

        for how in close, interrupt_twice:
            with self.subTest(how.__name__):
                console = self.console()
                terminal, inside = os.openpty()
                editor = self.connected(stdin=inside, stdout=inside, stderr=inside, start_new_session=True,
                                        preexec_fn=lambda: fcntl.ioctl(0, termios.TIOCSCTTY, 0))
                os.close(inside)
                editor.window('Untitled')
                console.meet_editor()
                console.ask(f'set {EQ_GAIN} 75')
                main = editor.window(r'Untitled 1\*')
                how(terminal, editor)
                self.assertEqual(editor.process.wait(10), 0)
                console.stop()

    def test_a_midi_server_that_ends_or_a_file_that_may_not_grow_ends_nobody_else(self):
        editor = self.editor()
        editor.window('Untitled')
        editor.process.send_signal(signal.SIGPIPE)
        editor.process.send_signal(signal.SIGXFSZ)
        self.assertEqual(editor.end(), (0, ''))

    def test_damaged_settings_are_told_and_set_aside(self):
        folder = self.home / 'talvo-editor'
        folder.mkdir()
        for name in ('talvo2.conf', 'registry.ini'):
            (folder / name).write_bytes(b'\x00\x01garbage\n' * 100)
        editor = self.editor()
        editor.press('Return', window=editor.window('^TALVO V2 Editor$'))
        code, error = editor.end()
        self.assertEqual(code, 0)
        self.assertIn('were damaged', error)
        self.assertTrue((folder / 'talvo2.conf.damaged').exists())
        self.assertEqual(self.editor('--quit-after', 300).wait(), (0, ''))


if __name__ == '__main__':
    unittest.main()
