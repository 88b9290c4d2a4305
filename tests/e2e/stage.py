"""What the end-to-end tests work with: a screen, a simulated console, and the editor as its users start it."""
import configparser
import contextlib
import os
import pathlib
import re
import shutil
import signal
import subprocess
import tempfile
import time
import unittest

BIN = pathlib.Path(os.environ['TALVO_BIN'])
WIRE = pathlib.Path(__file__).parents[1] / 'console' / 'wire.h'
MAKER = re.search('Maker = 0x(..);', WIRE.read_text())[1].lower()  # the byte that its messages begin with
TRIAL = '{7E57AB1E-0001-4000-8000-000000000001};1'  # the window of the plug-in for tests
SELECTED_CHANNEL = '{95304B36-33F5-4803-B8D7-8DFFC9E2C22B};1'
EQ_GAIN = '60 22 5'  # what its dial shows: the band-4 gain of input channel 6
ECHO = 60, 10, 5  # where it sends what it shows
EYE = 0.5  # seconds until a user has seen that another channel has come; before, his hand doesn't mean that one
LAMP, GREEN = (15, 967), bytes([86, 200, 92])  # of the status line
BAD_ENDS = signal.SIGABRT, signal.SIGBUS, signal.SIGFPE, signal.SIGILL, signal.SIGSEGV, signal.SIGKILL


def until(test, seconds=10, what='it'):
    """Waits for a true answer and returns it."""
    end = time.monotonic() + seconds
    while not (answer := test()):
        if time.monotonic() > end:
            raise AssertionError(f'{what} did not happen within {seconds} s')
        time.sleep(0.02)
    return answer


class Process:
    def __init__(self, args, **options):
        self.process = subprocess.Popen([str(a) for a in args], text=True, **options)

    def stop(self):
        # Politely first: a JACK program that is killed can leave a lock behind that stops all others.
        self.process.terminate()
        try:
            self.process.wait(30)
        except subprocess.TimeoutExpired:
            self.process.kill()
            self.process.wait()
        for stream in (self.process.stdin, self.process.stdout, self.process.stderr):
            if stream:
                stream.close()
        if -self.process.returncode in BAD_ENDS:  # tools/repeated knows these words
            reason = signal.strsignal(-self.process.returncode)
            raise AssertionError(f'{self.process.args[0]} crashed or hung: {reason}')


class Screen(Process):
    """An X server with a window manager; without one, shortcuts would not reach the window."""

    def __init__(self):
        reader, writer = os.pipe()
        super().__init__(['Xvfb', '-displayfd', writer, '-screen', '0', '1400x1000x24', '-nolisten', 'tcp', '-noreset'],
                         pass_fds=[writer], stderr=subprocess.DEVNULL)
        os.close(writer)
        with os.fdopen(reader) as pipe:
            self.name = ':' + pipe.readline().strip()
        env = os.environ | {'DISPLAY': self.name}
        self.manager = Process(['openbox'], env=env, stdout=subprocess.DEVNULL, stderr=subprocess.DEVNULL)
        query = ['xprop', '-root', '_NET_SUPPORTING_WM_CHECK']
        until(lambda: '#' in subprocess.run(query, env=env, capture_output=True, text=True).stdout,
              what='the window manager')

    def stop(self):
        super().stop()
        self.manager.stop()


class Console(Process):
    def __init__(self, name, program='simconsole'):
        super().__init__([BIN / program, name], stdin=subprocess.PIPE, stdout=subprocess.PIPE)
        if self.process.stdout.readline() != 'listening\n':
            self.stop()
            raise AssertionError(f'{program} does not start')

    def ask(self, command):
        self.process.stdin.write(command + '\n')
        self.process.stdin.flush()
        return self.process.stdout.readline().rstrip()

    def heard(self):
        """Every message since the last "forget", as text like "f0 id 10 3e ...". The maker's byte is called "id"."""
        count = int(self.ask('log').split()[0])
        messages = [self.process.stdout.readline().split(': ')[1].rstrip() for _ in range(count)]
        return [re.sub(f'^f0 {MAKER}', 'f0 id', message) for message in messages]

    def meet_editor(self):
        """Waits until an editor without work of its own has the console's mix. If something is changed there before,
        the two stay apart."""
        # The editor asks for the next part of the memory once it has taken the mix, the first.
        until(lambda: sum(message.startswith('f0 id 2') for message in self.heard()) > 1, what="the console's mix")

    def value(self, element, parameter, channel):
        return int(self.ask(f'get {element} {parameter} {channel}'))


class Editor(Process):
    def __init__(self, screen, home, program, *args, **options):
        self.env = os.environ | {'DISPLAY': screen.name, 'XDG_CONFIG_HOME': str(home), 'XDG_RUNTIME_DIR': str(home),
                                 'QT_LOGGING_RULES': 'qt.qpa.*=false'}
        self.env.pop('QT_QPA_PLATFORM', None)
        super().__init__([program, *args], env=self.env, **{'stderr': subprocess.PIPE} | options)

    def xdotool(self, *args):
        run = subprocess.run(['timeout', '10', 'xdotool', *map(str, args)], env=self.env, capture_output=True, text=True)
        return run.stdout.split()

    def window(self, title):
        """The id of the window whose title matches, once it is there."""
        return until(lambda: self.xdotool('search', '--onlyvisible', '--name', title), what=f'window "{title}"')[-1]

    def dialog_of(self, main):
        """The window in front of the main window; a message has no title of its own."""
        return until(lambda: [w for w in self.xdotool('getactivewindow') if w != main], what='a dialog')[0]

    def gone(self, window):
        return window not in self.xdotool('search', '--onlyvisible', '--name', '.')

    def place(self, window):
        """Where the window's own contents begin on the screen, and their size."""
        told = subprocess.run(['xwininfo', '-id', window], env=self.env, capture_output=True, text=True).stdout
        return tuple(int(number) for number in re.findall(r'(?:Absolute upper-left .|Width|Height): +(-?\d+)', told))

    def press(self, *keys, window=None):
        if window:
            self.xdotool('windowactivate', '--sync', window)
        self.xdotool('key', '--delay', 40, *keys)

    def agree(self):
        question = self.window('Confirmation')
        self.press('alt+y', window=question)
        until(lambda: self.gone(question), what='the answer')

    def choose_file(self, title, path):
        dialog = self.window(title)
        self.xdotool('windowactivate', '--sync', dialog, 'key', 'ctrl+a')
        self.xdotool('type', '--delay', 10, str(path))
        # The first Return may only close the list of files that begin like this.
        for _ in range(2):
            self.press('Return')
            with contextlib.suppress(AssertionError):
                return until(lambda: self.gone(dialog), seconds=5)
        raise AssertionError(f'"{title}" stays')

    def click(self, window, x, y, button=1, modifier=None):
        """Counted from the right or the lower edge when negative."""
        held = [['keydown', modifier], ['keyup', modifier]] if modifier else [[], []]
        left, top, width, height = self.place(window)
        x, y = left + x % width, top + y % height
        self.xdotool('mousemove', x, y, 'sleep', 0.05, *held[0], 'click', button, *held[1])

    def drag(self, window, start, end):
        middle = [(a + b) // 2 for a, b in zip(start, end)]
        steps = [['mousemove', '--window', window, *at, 'sleep', 0.05] for at in (start, middle, end)]
        self.xdotool(*steps[0], 'mousedown', 1, *steps[1], *steps[2], 'mouseup', 1)

    def drop(self, window, start, end):
        """Drags an entry of a list by its number onto that of another row, and agrees to store it there."""
        def number():
            return self.look(window, end[0] - 20, end[1] - 8, 40, 16)

        def marked():
            for aside in 2, 0:
                self.xdotool('mousemove', '--window', window, end[0] + aside, end[1], 'sleep', 0.05)
            return number() != unmarked
        unmarked = number()
        self.xdotool('mousemove', '--window', window, *start, 'click', 1, 'sleep', 0.5, 'mousedown', 1)
        try:
            until(marked, what='the mark of the drop')
        finally:
            self.xdotool('mouseup', 1)
        self.agree()

    def in_step(self, main):
        until(lambda: self.look(main, *LAMP) == GREEN, 60, 'the green lamp')

    def look(self, window, x, y, width=1, height=1):
        """The colours of a part of a window: red, green, blue for each point."""
        left, top, *_ = self.place(window)
        part = f'{width}x{height}+{left + x}+{top + y}'
        return subprocess.run(['import', '-window', 'root', '-crop', part, '-depth', '8', 'rgb:-'], env=self.env,
                              check=True, capture_output=True).stdout

    def turn(self, window, *dial):
        """A notch upwards, until it shows."""
        left, top = dial[0] - 15, dial[1] - 15
        before = self.look(window, left, top, 30, 30)
        self.click(window, *dial, button=4)
        until(lambda: self.look(window, left, top, 30, 30) != before, what='the turn of the dial')

    def drawn(self, window, *place):
        """A part of a window, once something is drawn there and nothing moves in it any more."""
        def twice_the_same():
            first = self.look(window, *place)
            time.sleep(0.2)
            return first if len(set(first)) > 3 and self.look(window, *place) == first else None
        return until(twice_the_same, what='rest')

    def picture(self, path):
        subprocess.run(['import', '-window', 'root', path], env=self.env, check=True)

    def wait(self, seconds=20):
        """Exit code and what was said on standard error."""
        _, error = self.process.communicate(timeout=seconds)
        return self.process.returncode, error

    def end(self):
        """Ends it as the system would; it has four seconds."""
        self.process.send_signal(signal.SIGTERM)
        return self.wait(4)


class Test(unittest.TestCase):
    """Each test has a home of its own: settings, sessions, the console's socket."""

    @classmethod
    def setUpClass(cls):
        cls.screen = Screen()
        cls.addClassCleanup(cls.screen.stop)

    def setUp(self):
        self.stack = contextlib.ExitStack()
        self.addCleanup(self.stack.close)
        self.home = pathlib.Path(self.stack.enter_context(tempfile.TemporaryDirectory(ignore_cleanup_errors=True)))
        self.home.chmod(0o700)
        self.socket = self.home / 'console'
        self.executable = BIN / 'talvo2'

    def console(self):
        console = Console(self.socket)
        self.stack.callback(console.stop)
        return console

    def editor(self, *args, **options):
        editor = Editor(self.screen, self.home, self.executable, *args, **options)
        self.stack.callback(editor.stop)
        return editor

    def settings(self):
        parser = configparser.ConfigParser(interpolation=None, strict=False)
        parser.read(self.home / 'talvo-editor' / 'talvo2.conf')
        return {f'{section}/{key}': value for section in parser for key, value in parser[section].items()}

    def with_trial(self, *others):
        """Lets this test's editors find the plug-in for tests, and of the others only some that open no window by
        themselves, so that windows are where the test expects them."""
        folder = self.home / 'bin'
        (folder / 'Plugins').mkdir(parents=True)
        for name in ('talvo2', 'talvo2_midi', 'libtalvo2_genericeditor.so'):
            shutil.copy(BIN / name, folder)
        for file in [*(BIN / 'Plugins').iterdir(), *(BIN / 'Trial').iterdir()]:
            if any(name in file.name for name in ('trial', 'saveload', 'about', 'selectedChannel', *others)):
                (folder / 'Plugins' / file.name).symlink_to(file)
        self.executable = folder / 'talvo2'

    def connected(self, *args, **options):
        return self.editor('--midi', f'socket:{self.socket}', *args, **options)


class WindowTest(Test):
    """One window of an editor that has met its console."""
    WINDOW = TRIAL

    def setUp(self):
        super().setUp()
        self.with_trial()
        self.desk = self.console()
        self.program = self.connected('--open', self.WINDOW)
        self.main = self.program.window('Untitled')
        self.desk.meet_editor()
