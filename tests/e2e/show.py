"""A whole show: prepared without the console, taken to it, run from both sides, and found again the next day."""
import time
import unittest

import stage
from stage import until

# Keys of the master window, which opens by itself, in the main window
STORE, RECALL, NEXT_SCENE = (35, 339), (116, 339), (76, 318)
RE_SYNCHRONIZE = 73, 207
TO_CONSOLE, OK = (238, 53), (-137, -22)  # in the question about the direction
FADER = 50, 0  # element and parameter
FADER_OF_FIRST_CHANNEL = 182, 577  # on the screen
CURRENT_SCENE = 335, 1, 0
SCENE_LIST = '{8FF5A98A-6E8D-4BBD-B919-CEF6DB362535};1'
ROW_OF_SCENE_2, STORE_IN_LIST = 220, (530, 77)  # when the list is the only window
SCENE_2, SCENE_5, FIRST_IN_FILE = (176, 220), (176, 292), (176, 488)  # when it stands beside the master window
TITLE, COMMENT, FOCUS_ON_INPUTS = 121, 295, 555  # in a row
SHOWN_IN_ROW = (323, 0, 0), (1, 0, 0), (4, 1, 0)  # title and comment, of each the first letters, and FOCUS
STORE_COMMAND = b'LibStr'.hex(' ')
SYNCHRONIZATION = 'TALVO V2 - Synchronization'


class Show(stage.Test):
    def question(self, editor, main):
        """About the direction; there is none before the console has been heard."""
        def asked():
            editor.press('ctrl+0', window=main)
            return editor.xdotool('search', '--onlyvisible', '--name', '^Re-Synchronize')
        return until(asked, what='the question')[-1]

    def synchronise(self, editor, main, to_console):
        dialog = self.question(editor, main)
        if to_console:
            editor.click(dialog, *TO_CONSOLE)
            editor.click(dialog, *OK)  # Return wouldn't replace scenes that are on the console
        else:
            editor.press('Return', window=dialog)
        until(lambda: editor.gone(dialog), what='the question\'s end')
        until(lambda: not editor.xdotool('search', '--onlyvisible', '--name', SYNCHRONIZATION), 60,
              'the end of the synchronisation')

    def answer_with_return(self, editor, main):
        """Whatever is asked, until the main window has been in front for a while."""
        end, asked = time.monotonic() + 120, time.monotonic()
        while time.monotonic() < asked + 2:
            self.assertLess(time.monotonic(), end, 'a question stays')
            if editor.xdotool('getactivewindow') != [main]:
                editor.press('Return')
                asked = time.monotonic()
            time.sleep(0.1)

    def store_scene(self, editor, main, steps):
        for _ in range(steps):
            editor.click(main, *NEXT_SCENE)
        editor.click(main, *STORE)
        editor.agree()

    def save(self, editor, main, path):
        editor.press('ctrl+s', window=main)
        editor.choose_file('Choose a filename', path)
        until(path.exists, what='the session\'s file')

    def test_from_the_train_to_the_next_day(self):
        console = self.console()
        for channel in range(4):
            console.ask(f'set {FADER[0]} {FADER[1]} {channel} {500 + channel}')
        editor = self.connected()
        main = editor.window('Untitled')
        console.meet_editor()

        # The console's memory comes to the editor, which stores it as a scene on both sides.
        self.synchronise(editor, main, to_console=False)
        self.store_scene(editor, main, 2)
        until(lambda: console.value(*CURRENT_SCENE) == 2, what='the scene on the console')

        # Run from both sides: the console's user moves a fader, the editor's recalls the scene.
        console.ask(f'set {FADER[0]} {FADER[1]} 3 100')
        console.ask('store 3')
        console.ask('meter move')
        until(lambda: console.value(*CURRENT_SCENE) == 3, what='the console\'s own scene')
        console.ask('recall 2')
        until(lambda: console.value(*FADER, 3) == 503, what='the scene\'s fader on the console')
        self.save(editor, main, self.home / 'show.KTD')
        self.assertEqual(editor.end(), (0, ''))
        console.stop()

        # Another console the next day knows nothing yet; the session brings both scenes.
        console = self.console()
        again = self.connected(self.home / 'show.KTD')
        main = again.window('^show')
        self.synchronise(again, main, to_console=True)
        self.assertEqual([console.value(*FADER, channel) for channel in range(4)], [500, 501, 502, 503])
        console.ask('recall 3')
        until(lambda: console.value(*FADER, 3) == 100, what='the other scene')
        again.click(main, *NEXT_SCENE)
        self.assertEqual(again.end(), (0, ''))

    def test_a_scene_stored_again_keeps_its_row(self):
        self.with_trial('libtemplate')
        console = self.console()
        editor = self.connected('--open', SCENE_LIST)
        main = editor.window('Untitled')
        console.meet_editor()

        def store():
            editor.click(main, *STORE_IN_LIST)
            editor.agree()

        def recalled(scene):
            """What the console has stored."""
            console.ask(f'recall {scene}')
            return [console.value(*item) for item in SHOWN_IN_ROW], console.value(*FADER, 0)

        editor.click(main, TITLE, ROW_OF_SCENE_2)
        store()
        editor.xdotool('type', 'Song')  # an empty entry asks for its title
        editor.press('Return')
        until(lambda: recalled(2)[0][0] == int.from_bytes(b'Song', 'big'), what='the title on the console')

        editor.click(main, COMMENT, ROW_OF_SCENE_2)
        editor.xdotool('click', '--repeat', 2, '--delay', 40, 1, 'key', 'ctrl+a', 'type', 'dark')
        editor.press('Return')
        editor.click(main, FOCUS_ON_INPUTS, ROW_OF_SCENE_2)
        row = [int.from_bytes(b'Song', 'big'), int.from_bytes(b'dark', 'big'), 0x10]
        until(lambda: recalled(2)[0] == row, what='the row on the console')

        def store_here():
            console.ask('forget')
            store()
            until(lambda: any(STORE_COMMAND in message for message in console.heard()), what='the store')

        for level, store_again in (600, store_here), (700, lambda: console.ask('store 2')):
            console.ask(f'set {FADER[0]} {FADER[1]} 0 {level}')
            store_again()
            time.sleep(0.5)  # for whatever else the editor might send
            recalled(0)
            self.assertEqual(recalled(2), (row, level))
        self.assertEqual(editor.end(), (0, ''))

    def test_a_scene_from_the_file_list_reaches_the_console(self):
        self.with_trial('libtemplate', 'master_')
        console = self.console()
        console.ask(f'set {FADER[0]} {FADER[1]} 0 600')
        console.ask('store 2')
        console.ask('recall 0')  # the list opens at the current scene
        console.ask(f'set {FADER[0]} {FADER[1]} 0 100')
        editor = self.connected('--open', SCENE_LIST)
        main = editor.window('Untitled')
        editor.in_step(main)

        editor.drop(main, SCENE_2, FIRST_IN_FILE)
        console.ask('forget')
        editor.drop(main, FIRST_IN_FILE, SCENE_5)
        until(lambda: any(message.startswith('f0 id 0') for message in console.heard()), what='the scene\'s block')
        until(lambda: not editor.xdotool('search', '--onlyvisible', '--name', SYNCHRONIZATION), 60, 'the transfer\'s end')
        editor.in_step(main)
        self.assertEqual(console.value(*FADER, 0), 100, 'the mix stays')
        console.ask('recall 5')
        until(lambda: console.value(*FADER, 0) == 600, what='the scene\'s fader on the console')
        self.assertEqual(editor.end(), (0, ''))

    def test_a_version_made_in_offline_edit_goes_out_when_asked(self):
        console = self.console()
        live = console.value(*FADER, 0)
        editor = self.connected()
        main = editor.window('Untitled')
        editor.in_step(main)
        show = self.home / 'show.KTD'
        self.save(editor, main, show)
        editor.window('^show')
        saved = show.read_bytes()

        editor.press('alt+s', 'Down', 'Return', window=main)  # Offline Edit
        until(lambda: editor.look(main, *stage.LAMP) != stage.GREEN, what='Offline Edit')
        editor.click(main, *FADER_OF_FIRST_CHANNEL, button=4)
        editor.window(r'^show.*\*')
        editor.press('alt+f', 'Up', 'Up', 'Up', 'Return', window=main)  # Save Session As
        editor.choose_file('Choose a filename', self.home / 'version.KTD')
        editor.window('^version')
        self.assertEqual(show.read_bytes(), saved)
        self.assertNotEqual((self.home / 'version.KTD').read_bytes(), saved)
        self.assertEqual(console.value(*FADER, 0), live)

        editor.click(main, *RE_SYNCHRONIZE)
        dialog = editor.window('^Re-Synchronize')
        editor.click(dialog, *TO_CONSOLE)
        editor.click(dialog, *OK)
        editor.in_step(main)
        self.assertGreater(console.value(*FADER, 0), live)
        self.assertEqual(editor.end(), (0, ''))

    def test_return_loses_nothing(self):
        # Prepared without the console: one scene in the file, and one after it that isn't.
        editor = self.editor()
        main = editor.window('Untitled')
        editor.click(main, *FADER_OF_FIRST_CHANNEL, button=4)
        self.store_scene(editor, main, 2)
        show = self.home / 'show.KTD'
        self.save(editor, main, show)
        self.assertEqual(editor.end(), (0, ''))

        console = self.console()
        blank = console.value(*FADER, 0)
        editor = self.connected(show)
        main = editor.window('^show')
        self.store_scene(editor, main, 1)
        self.assertEqual(console.heard(), [], 'a show for later')

        # Return fetches no blank mix. Where the user insists, it takes the show's place, and the file as it was is
        # kept beside the new one.
        self.question(editor, main)
        self.answer_with_return(editor, main)
        editor.click(self.question(editor, main), *OK)
        self.answer_with_return(editor, main)
        prepared = show.read_bytes()
        for keys in ('ctrl+s', 'ctrl+0', 'ctrl+n'):
            editor.press(keys, window=main)
            self.answer_with_return(editor, main)
        kept = self.home / 'show (before the break).KTD'
        self.assertEqual(kept.read_bytes(), prepared)

        editor.press('ctrl+o', window=main)
        editor.choose_file('Choose a document', kept)
        editor.window('^show .before')
        self.synchronise(editor, main, to_console=True)
        for scene in 2, 3:
            console.ask(f'set {FADER[0]} {FADER[1]} 0 {blank}')
            console.ask(f'recall {scene}')
            until(lambda: console.value(*FADER, 0) != blank, what=f'the fader of scene {scene}')

        # Now the show is live. Return sends nothing over it, neither from a new session nor from an editor that is
        # started anew.
        live = console.value(*FADER, 0)
        editor.press('ctrl+n', window=main)
        self.answer_with_return(editor, main)
        self.question(editor, editor.window('^Untitled'))
        self.answer_with_return(editor, main)
        self.assertEqual(console.value(*FADER, 0), live)
        self.assertEqual(editor.end(), (0, ''))
        editor = self.connected()
        main = editor.window('^Untitled')
        self.question(editor, main)
        self.answer_with_return(editor, main)
        self.assertEqual(console.value(*FADER, 0), live)
        self.assertEqual(editor.end(), (0, ''))


if __name__ == '__main__':
    unittest.main()
