"""A new parameter needs a storage: the generator doesn't guess one."""
import pathlib
import re
import subprocess
import sys
import tempfile
import unittest

FOLDER = pathlib.Path(__file__).parents[2] / 'schema'


def generate_with(module, storage):
    """With a parameter kNew at the end of a module."""
    text = (FOLDER / 'memory.schema').read_text()
    text = re.sub(rf'^\d+ {module} \d+:.*(\n .*)*', r'\g<0> kNew', text, flags=re.MULTILINE)
    if storage:
        text = text.replace('\n[records]\n', f'\nkNew {storage}\n[records]\n')
    with tempfile.TemporaryDirectory() as output:
        schema = pathlib.Path(output, 'memory.schema')
        schema.write_text(text)
        return subprocess.run([sys.executable, FOLDER / 'generate.py', schema, output], capture_output=True, text=True)


class NewParameter(unittest.TestCase):
    def test_passes_only_with_a_storage(self):
        # The storage of the first is given name by name, that of the others for the module as a whole.
        for module in 'kInputFader', 'kSetupCue', 'kSetupPGMChangeTable':
            with self.subTest(module):
                refused = generate_with(module, None)
                self.assertEqual(refused.returncode, 1)
                self.assertIn(module, refused.stderr)
                self.assertEqual(generate_with(module, 's16').returncode, 0)


if __name__ == '__main__':
    unittest.main()
