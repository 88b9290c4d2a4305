#!/usr/bin/env python3
"""Turns memory.schema into the C++ tables of the console memory.

generate.py SCHEMA OUTPUT_FOLDER writes parameters.h (the names as constants) and memorytables.cpp.
"""
import pathlib
import re
import sys

# name in the schema: (C++ name, bytes of one value or 0 for a bit, smallest and largest value)
KINDS = {
    'bit': ('kPackedBit', 0, 0, 1),
    'u8': ('kUInt8', 1, 0, 0xFF),
    's8': ('kSInt8', 1, -0x80, 0x7F),
    'u16': ('kUInt16', 2, 0, 0xFFFF),
    's16': ('kSInt16', 2, -0x8000, 0x7FFF),
    'u32': ('kUInt32', 4, 0, 0xFFFFFFFF),
    's32': ('kSInt32', 4, -0x80000000, 0x7FFFFFFF),
}
# first module of each storage area; the modules before 'none' hold values
AREAS = [(0, 'Scene'), (162, 'Setup'), (294, 'Backup'), (466, 'None')]


class Module:
    def __init__(self, number, name, instances, parameters):
        self.number, self.name, self.instances, self.parameters = number, name, instances, parameters
        self.area = [area for first, area in AREAS if number >= first][-1]
        self.values = [{} for _ in parameters]
        self.procedure, self.kinds = 0, 0

    def place(self, offset):
        """Gives every parameter its offset within the area: all instances side by side, aligned to their width."""
        for value in self.values:
            width = KINDS[value['kind']][1]
            offset = align(offset, width or 1)
            value['offset'] = offset
            offset += self.instances * width if width else (self.instances + 7) // 8
        return offset


def align(offset, width):
    return -(-offset // width) * width


def expand(names):
    """'kA (kB#On kB#Pos)1..2' -> kA kB1On kB1Pos kB2On kB2Pos"""
    def repeat(match):
        group, first, last = match.groups()
        return ' '.join(group.replace('#', str(i)) for i in range(int(first), int(last) + 1))
    return re.sub(r'\(([^)]*)\)(\d+)\.\.(\d+)', repeat, names).split()


def sections(text):
    """{section name: its lines}, without comments, continuation lines joined."""
    found, lines = {}, None
    for line in text.splitlines():
        line = re.sub(r'(^|\s)#(\s.*|$)', '', line).rstrip()
        if not line:
            continue
        if line[0] == '[':
            lines = found[line[1:-1]] = []
        elif line[0] == ' ':
            lines[-1] += ' ' + line.strip()
        else:
            lines.append(line)
    return found


def read_modules(lines):
    modules = []
    for line in lines:
        number, name, instances, names = re.fullmatch(r'(\d+) (\S+) (\d+): (.*)', line).groups()
        assert int(number) == len(modules), line
        modules.append(Module(int(number), name, int(instances), expand(names)))
    return modules


def read_attributes(words, line):
    """'u16 0..1023 = 5 filter 3' -> {'kind': 'u16', 'min': 0, 'max': 1023, 'default': 5, 'filter': 3}"""
    found, words = {}, words.split()
    while words:
        word = words.pop(0)
        if word in KINDS:
            found.update(kind=word, min=KINDS[word][2], max=KINDS[word][3], default=0)
        elif '..' in word:
            found['min'], found['max'] = (int(bound, 0) for bound in word.split('..'))
            found['default'] = max(found['min'], 0)
        elif word == '=':
            found['default'] = int(words.pop(0), 0)
        elif word in ('filter', 'range', 'defaults', 'redirect', 'pair', 'rule', 'fill', 'bit'):
            found[word] = int(words.pop(0), 0)
        else:
            sys.exit('%s: unknown word in "%s"' % (word, line))
    return found


def apply_values(lines, modules):
    """Later lines refine earlier ones."""
    for line in lines:
        pattern, words = re.fullmatch(r'(\S+)\s+(.*)', line).groups()
        module_pattern, _, parameter_pattern = pattern.rpartition('/')
        attributes, used = read_attributes(words, line), False
        for module in modules:
            if module_pattern and not re.fullmatch(module_pattern, module.name):
                continue
            for name, value in zip(module.parameters, module.values):
                if re.fullmatch(parameter_pattern, name):
                    value.update(attributes)
                    used = True
        if not used:
            sys.exit('no parameter matches "%s"' % line)


def signed(value):
    return value - (1 << 32) if value > 0x7FFFFFFF else value


def value_type(value):
    numbers = [signed(value[key]) for key in ('min', 'max', 'default')]
    hooks = [value.get(key, 0) for key in ('filter', 'range', 'defaults', 'redirect', 'pair', 'rule')]
    return '{%s, %s, %s, InitialFill::%s, %s}' % (
        ', '.join('-2147483647 - 1' if n == -0x80000000 else str(n) for n in numbers), KINDS[value['kind']][0],
        ', '.join(map(str, hooks)), value.get('fill', 'Zero'), str(value.get('mirror', False)).lower())


def constants(modules):
    """parameters.h: a name stands for the same parameter number in every module that has it."""
    numbers = {}
    for module in modules:
        for i, name in enumerate(module.parameters):
            if numbers.setdefault(name, i) != i:
                sys.exit('%s has two numbers' % name)
    return '\n'.join([
        '// Generated from memory.schema.', '#pragma once', '', '#include <cstdint>', '',
        'enum Module : std::uint16_t {', *('    %s = %d,' % (m.name, m.number) for m in modules if m.name != '-'), '};', '',
        'inline constexpr int kModuleCount = %d;' % len(modules), '',
        'enum Parameter : std::uint16_t {', *('    %s = %d,' % item for item in numbers.items() if item[0] != '-'), '};', ''])


def tables(modules):
    types, parameters, elements = {}, [], []
    sizes = {}
    for module in modules:
        sizes[module.area] = module.place(sizes.get(module.area, 0))
        bits, first = 1, len(parameters)
        for name, value in zip(module.parameters, module.values):
            number = types.setdefault(value_type(value), len(types))
            bit = value.get('bit', len(parameters) - first)
            bits = max(bits, bit + 1)
            parameters.append('    {"%s", %d, %d, %d},' % (name.strip('-'), value['offset'], number, bit))
        elements.append('    {"%s", StorageArea::%s, 0x%03X, %d, %d, %d, {parameters + %d, %d}},' % (
            module.name.strip('-'), module.area, module.kinds, module.instances, module.procedure, bits, first, len(module.parameters)))
    return '\n'.join([
        '// Generated from memory.schema.', '#include "console/SourceFiles/memorydescription.h"', '',
        'const std::size_t AreaSizes[3] = {%d, %d, %d};' % tuple(sizes[area] for _, area in AREAS[:3]), '',
        'static constexpr ValueTypeRecord types[] = {', *('    %s,' % t for t in types), '};',
        'const std::span<const ValueTypeRecord> ValueTypeTable = types;', '',
        'static constexpr ParameterDescription parameters[] = {', *parameters, '};', '',
        'const std::array<ElementDescription, %d> ElementDesc = {{' % len(modules), *elements, '}};', ''])


def main(schema, folder):
    found = sections(pathlib.Path(schema).read_text())
    modules = read_modules(found['modules'])
    apply_values(found['values'], modules)
    for name, text in (('parameters.h', constants(modules)), ('memorytables.cpp', tables(modules))):
        path = pathlib.Path(folder, name)
        if not path.exists() or path.read_text() != text:      # an unchanged header rebuilds nothing
            path.write_text(text)


if __name__ == '__main__':
    main(*sys.argv[1:])
