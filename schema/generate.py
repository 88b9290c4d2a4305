#!/usr/bin/env python3
"""Turns memory.schema into the C++ tables of the console memory.

generate.py SCHEMA OUTPUT_FOLDER writes schema/parameters.h (the names as constants), schema/names.h (the same as texts),
schema/hooks.h, which lists the functions that the schema names, memapi/modulechannels.h and console/memorytables.cpp.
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

KIND_NUMBERS = ('layout', 'predicate', 'preset', 'store', 'store2', 'before', 'after', 'options')
VALUE_HOOKS = ('filter', 'range', 'defaults', 'redirect')
# name in the schema: (C++ type, what holds without it)
VALUE_WORDS = {'pair': ('PairGroup', 'None'), 'reset': ('PairReset', 'None'), 'owner': ('Owner', 'Both')}
# in the order of ValueTypeRecord
FLAGS = ('filled', 'mirror', 'house', 'trigger', 'byProduct', 'changesOthers', 'oneForAll', 'ofCues', 'selection',
         'channelSelection')
USER_KEYS = ('key', 'and')
# the kinds of channels by what modules are called
CHANNEL_KINDS = {'Input|In$': 'kInputs', 'Mix': 'kMixes', 'Matrix': 'kMatrices', 'Stereo|St_Mono': 'kStereoOuts',
                 'DCA': 'kDCAs'}
CHANNELS = {'kInputs': 56, 'kMixes': 16, 'kMatrices': 8, 'kStereoOuts': 3, 'kDCAs': 8}
CUES_BEYOND = 4  # that belong to no channel
HEAD_AMPS = 'kInputHA'  # one for each socket, whichever channel is patched to it
# how C++ makes a table's entry of a name
HOOKS = {'filter': 'run<%s>', 'range': '%s', 'defaults': '%s', 'redirect': '%s', 'procedure': 'run<rules::%s>',
         'predicate': '%s', 'store': '%s', 'store2': '%s', 'before': '%s', 'after': '%s'}
hooks = {kind: ['nullptr'] for kind in HOOKS}


def hook(kind, name):
    """The number of a hook in its table."""
    entry, table = HOOKS[kind] % name, hooks[kind]
    if entry not in table:
        table.append(entry)
    return table.index(entry)


class Module:
    def __init__(self, number, name, instances, parameters):
        self.number, self.name, self.instances, self.parameters = number, name, instances, parameters
        self.area = [area for first, area in AREAS if number >= first][-1]
        self.values = [{} for _ in parameters]
        self.procedure, self.kinds = 0, 0
        named = [(found.start(), kind) for words, kind in CHANNEL_KINDS.items() if (found := re.search(words, name))]
        self.channels = min(named)[1] if named else None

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
    """'u16 0..1023 = 5 pair Shared' -> {'kind': 'u16', 'min': 0, 'max': 1023, 'default': 5, 'pair': 'Shared'}"""
    found, words = {}, re.findall(r'"[^"]*"|\S+', words)
    while words:
        word = words.pop(0)
        if word in KINDS:
            found.update(kind=word, min=KINDS[word][2], max=KINDS[word][3], default=0)
        elif '..' in word:
            found['min'], found['max'] = (int(bound, 0) for bound in word.split('..'))
            found['default'] = max(found['min'], 0)
        elif word[0] == '"':
            found['default'] = int.from_bytes(word.strip('"').encode(), 'big')
        elif word == '=':
            found['default'] = int(words.pop(0), 0)
        elif word == 'covers':
            found[word] = int(words.pop(0))
        elif word in HOOKS:
            found[word] = hook(word, words.pop(0))
        elif word in VALUE_WORDS or word in USER_KEYS:
            found[word] = words.pop(0)
        elif word in FLAGS or word == 'together':
            found[word] = True
            if word == 'trigger':
                found['redirect'] = hook('redirect', 'readTrigger')
        else:
            sys.exit('%s: unknown word in "%s"' % (word, line))
    return found


def alternatives(pattern):
    """What stands between the outermost "|"."""
    parts, depth = [''], 0
    for letter in pattern:
        depth += (letter == '(') - (letter == ')')
        if letter == '|' and not depth:
            parts.append('')
        else:
            parts[-1] += letter
    return parts


def matching(pattern, modules, line):
    """All modules of that name. A name without any would do nothing unseen."""
    for part in alternatives(pattern):
        if not any(re.fullmatch(part, module.name) for module in modules):
            sys.exit('no module matches %s in "%s"' % (part, line))
    return [module for module in modules if re.fullmatch(pattern, module.name)]


def apply_values(lines, modules):
    """Later lines refine earlier ones."""
    covers = {}  # of the lines that give a storage to whole modules
    for line in lines:
        pattern, words = line.split(None, 1)
        module_pattern, _, parameter_pattern = pattern.rpartition('/')
        attributes, unused = read_attributes(words, line), set(alternatives(parameter_pattern))
        if 'kind' in attributes:
            attributes['stored by'] = line
            if parameter_pattern == '.*':
                covers[line] = attributes.get('covers', 0)
        for key in attributes.keys() & USER_KEYS:
            (module,) = matching(attributes[key], modules, line)
            attributes[key] = module.number
        for module in matching(module_pattern or '.*', modules, line):
            for name, value in zip(module.parameters, module.values):
                if match := re.fullmatch(parameter_pattern, name):
                    value.update(attributes)
                    if 'together' in attributes:
                        value['group'] = module.name, match[1]
                    unused -= {part for part in unused if re.fullmatch(part, name)}
        if unused:
            sys.exit('no parameter matches %s in "%s"' % (' or '.join(unused), line))
    check_storage(modules, covers)


def check_storage(modules, covers):
    """No parameter is without a storage, or has got one that nobody chose for it."""
    if bare := ['%s/%s' % (module.name, name) for module in modules
                for name, value in zip(module.parameters, module.values) if 'kind' not in value]:
        sys.exit('[values] gives no storage (u8 ...) for ' + ' '.join(bare))
    for line, stated in covers.items():
        covered = [module.name for module in modules for value in module.values if value['stored by'] == line]
        if len(covered) != stated:
            sys.exit('"%s" covers %d parameters, in %s. Give a new one a storage of its own, or count it in.' % (
                ' '.join(line.split()), len(covered), ' '.join(dict.fromkeys(covered))))


def apply_modules(found, modules):
    """The related procedure and the tracked kinds of each module."""
    for line in found['procedures']:
        procedure, *names = line.split()
        for name in names:
            (module,) = matching(name, modules, line)
            assert module.procedure == 0, line
            details = ',' + module.channels if module.channels and ',' not in procedure else ''
            module.procedure = hook('procedure', procedure + details)
    for line in found['kinds']:
        pattern, mask = line.split()
        for module in matching(pattern, modules, line):
            module.kinds = int(mask, 0)


def numbers(text):
    """'0,3-5' -> (0, 0), (3, 5)"""
    return [tuple(map(int, (run.split('-') * 2)[:2])) for run in text.split(',')]


def between(run, modules):
    """'A..B' -> the modules from A to B"""
    names = [module.name for module in modules]
    first, last = (run.split('..') * 2)[:2]
    return modules[names.index(first):names.index(last) + 1]


def record_fields(words, modules, records):
    """The fields of one record, in the order of the modules, as RecordField initialisers."""
    index, mode, fields = {module.name: module.number for module in modules}, 'All', []
    if words[0] == 'channel':
        mode, words = 'Record', words[1:]
    elif records > 1:
        mode = 'Share'
    for word in words:
        run, parameters, instances, since, kept = re.fullmatch(
            r'([\w.]+)(?::([\d,-]+))?(?:\*(\d+))?(?:@(\d))?(~?)', word).groups()
        for module in between(run, modules):
            whole = [(0, len(module.parameters) - 1)]
            for start, end in numbers(parameters) if parameters else whole:
                count = int(instances) if instances else 1 if mode == 'Record' else module.instances
                fields.append((module.name, start, end, count, 'All' if instances or kept else mode,
                               'false' if kept else 'true', since or 0))
    fields.sort(key=lambda field: index[field[0]])

    def header(name, last, recalled):
        return 'kBackupLibrary' + name, 0, last, 1, 'Context', recalled, 0
    return [header('Title', 3, 'true'), header('Version', 0, 'false'), header('Attribute', 0, 'false'),
            header('Extra', 2, 'true'), *fields, header('CheckSum', 0, 'false')]


def record_tables(found, modules):
    """The fields of all records, the collections and the libraries."""
    fields, collections, kinds = [], [], {}
    for line in found['records']:
        head, words = line.split(':', 1)
        key, *attributes = head.split()
        given = dict(zip(attributes[::2], attributes[1::2]))
        library, _, kind = key.partition('.')
        context = int(library) if kind else 11 + int(library)
        record = record_fields(words.split(), modules, int(given.get('records', 1)))
        numbers = [hook(name, given[name]) if name in HOOKS and name in given else given.get(name, 0)
                   for name in KIND_NUMBERS]
        row = '    {{fields + %d, %d}, %d, %d, %s},' % (
            len(fields), len(record), context, int(given.get('records', 1)), ', '.join(map(str, numbers)))
        fields += ['    {%s, %s, %s, %s, InstanceMode::%s, %s, %s},' % field for field in record]
        kinds.setdefault(int(library), []).append(row) if kind else collections.append(row)
    libraries, rows = [], []
    for line in found['libraries']:
        number, first, last, preset = map(int, re.findall(r'\d+', line))
        libraries.append('    {%d, %d, %d, {kinds + %d, %d}},' % (first, last, preset, len(rows), len(kinds[number])))
        rows += kinds[number]
    return ['static constexpr RecordField fields[] = {', *fields, '};', '',
            'const std::array<RecordKind, %d> CollectionDesc = {{' % len(collections), *collections, '}};', '',
            'static constexpr RecordKind kinds[] = {', *rows, '};',
            'const std::array<LibraryDescription, %d> LibraryDesc = {{' % len(libraries), *libraries, '}};']


def single_tables(lines, modules):
    """What travels value by value."""
    rows = []
    for line in lines:
        name, *words = line.replace(':', '').split()
        rows += ['', 'static constexpr ParameterRun %s[] = {' % name.lower()]
        for run, _, wanted in (word.partition('/') for word in words):
            for module in between(run, modules):
                first, last = (wanted.split('..') * 2)[:2] if wanted else (module.parameters[0], module.parameters[-1])
                rows.append('    {%s, %s, %s},' % (module.name, first, last))
        rows += ['};', 'const std::span<const ParameterRun> %s = %s;' % (name, name.lower())]
    return rows


def signed(value):
    return value - (1 << 32) if value > 0x7FFFFFFF else value


def value_type(value):
    numbers = [signed(value[key]) for key in ('min', 'max', 'default')]
    limits = ('-2147483647 - 1' if n == -0x80000000 else str(n) for n in numbers)
    rules = (*(str(value.get(key, 0)) for key in VALUE_HOOKS),
             *('%s::%s' % (kind, value.get(key, default)) for key, (kind, default) in VALUE_WORDS.items()))
    flags = (str(key in value).lower() for key in FLAGS)
    keys = (str(value.get(key, 0)) for key in USER_KEYS)
    return '{%s, %s, %s, %s, %s}' % (
        ', '.join(limits), KINDS[value['kind']][0], ', '.join(rules), ', '.join(flags), ', '.join(keys))


def constants(modules):
    """parameters.h: a name stands for the same parameter number in every module that has it."""
    numbers = {}
    for module in modules:
        for i, name in enumerate(module.parameters):
            if numbers.setdefault(name, i) != i:
                sys.exit('%s has two numbers' % name)
    numbers.pop('-')
    return ['// Generated from memory.schema.', '#pragma once', '', '#include <cstdint>', '',
            'enum Module : std::uint16_t {',
            *('    %s = %d,' % (module.name, module.number) for module in modules if module.name != '-'), '};', '',
            'inline constexpr int kModuleCount = %d;' % len(modules), '',
            'enum Parameter : std::uint16_t {', *('    %s = %d,' % item for item in numbers.items()), '};']


def names(modules):
    """names.h: every parameter as addresses call it."""
    return ['// Generated from memory.schema.', '#pragma once', '', '#include <string_view>', '',
            'inline constexpr struct {', '    std::string_view name;', '    short module, parameter;',
            '} ParameterNames[] = {', *('    {{"%s/%s", %d}, %d, %d},' % (
                module.name, name, len(module.name) + 1 + len(name), module.number, i)
                for module in modules for i, name in enumerate(module.parameters)), '};']


def channel_kinds(modules):
    """modulechannels.h: whose values a module holds."""
    def owner(module):
        beyond = module.instances - CHANNELS[module.channels] if module.channels else -1
        return module.channels if beyond in (0, CUES_BEYOND) and module.name != HEAD_AMPS else -1
    return ['// Generated from memory.schema.', '#pragma once', '', '#include "memapi/channelkinds.h"', '',
            '// The ChannelKind that each module belongs to, or -1.', 'inline constexpr signed char kChannelsOfModule[] = {',
            *('    %s,' % owner(module) for module in modules), '};']


def tables(found, modules):
    """memorytables.cpp: what memorydescription.h declares."""
    types, parameters, elements, sizes = {}, [], [], {}
    for module in modules:
        sizes[module.area] = module.place(sizes.get(module.area, 0))
        bits, first = {}, len(parameters)
        for name, value in zip(module.parameters, module.values):
            number = types.setdefault(value_type(value), len(types))
            bit = bits.setdefault(value.get('group', name), len(bits))
            parameters.append('    {"%s", %d, %d, %d},' % (name.strip('-'), value['offset'], number, bit))
        elements.append('    {"%s", StorageArea::%s, 0x%03X, %d, %d, %d, {parameters + %d, %d}},' % (
            module.name.strip('-'), module.area, module.kinds, module.instances, module.procedure, len(bits), first,
            len(module.parameters)))
    return ['// Generated from memory.schema.', '#include "console/SourceFiles/memorydescription.h"', '',
            'const std::size_t AreaSizes[3] = {%d, %d, %d};' % tuple(sizes[area] for _, area in AREAS[:3]), '',
            'static constexpr ValueTypeRecord types[] = {', *('    %s,' % record for record in types), '};',
            'const std::span<const ValueTypeRecord> ValueTypeTable = types;', '',
            'static constexpr ParameterDescription parameters[] = {', *parameters, '};', '',
            'const std::array<ElementDescription, %d> ElementDesc = {{' % len(modules), *elements, '}};', '',
            *record_tables(found, modules), *single_tables(found['singles'], modules)]


def hook_lists():
    """hooks.h: what stands in each table of hooks."""
    return ['// Generated from memory.schema.', '#pragma once',
            *('\n#define %s_HOOKS \\\n    %s' % (kind.upper(), ', \\\n    '.join(table)) for kind, table in hooks.items())]


def main(schema, folder):
    found = sections(pathlib.Path(schema).read_text())
    modules = read_modules(found['modules'])
    apply_values(found['values'], modules)
    apply_modules(found, modules)
    for name, lines in (('schema/parameters.h', constants(modules)), ('schema/names.h', names(modules)),
                        ('memapi/modulechannels.h', channel_kinds(modules)),
                        ('console/memorytables.cpp', tables(found, modules)),
                        ('schema/hooks.h', hook_lists())):  # last: the tables find the hooks
        path, text = pathlib.Path(folder, name), '\n'.join(lines) + '\n'
        path.parent.mkdir(parents=True, exist_ok=True)
        if not path.exists() or path.read_text() != text:      # an unchanged header rebuilds nothing
            path.write_text(text)


if __name__ == '__main__':
    main(*sys.argv[1:])
