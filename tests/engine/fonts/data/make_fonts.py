#!/usr/bin/python3
"""Makes the small font programs of this folder (needs python3-fonttools): one glyph for each way to draw."""
import io

from fontTools.cffLib import SubrsIndex
from fontTools.feaLib.builder import addOpenTypeFeaturesFromString
from fontTools.fontBuilder import FontBuilder
from fontTools.misc.eexec import encrypt
from fontTools.misc.psCharStrings import T2CharString
from fontTools.pens.ttGlyphPen import TTGlyphPen
from fontTools.ttLib.tables.DefaultTable import DefaultTable
from fontTools.ttLib.tables.ttProgram import Program

SQUARE = [500, 'hlineto', 500, 'vlineto', -500, 'hlineto']

# A leading number beyond an operator's own operands is the width.
TYPE2 = {
    '.notdef': [60, 10, 20, 'rmoveto', *SQUARE, 'endchar'],
    'space': [-40, 'endchar'],
    'A': [100, 'hmoveto', 100, 200, 300, -100, 'rlineto', -50, 'vlineto', -200, -150, -60, 'hlineto', 'endchar'],
    'B': [30, 50, 'vmoveto', 10, 100, 50, 60, 80, -20, 90, -110, -70, -60, -60, -10, 'rrcurveto', 'endchar'],
    'C': [0, 50, 'rmoveto', 10, 100, 50, 60, 80, -20, 90, -110, 'rcurveline', -40, -30, 10, -80, -60, 20, -70, 30, 'rlinecurve',
          'endchar'],
    'D': [0, 50, 'rmoveto', 5, 100, 50, 60, 80, 90, 40, 30, 70, 'vvcurveto', 9, 100, -50, -60, 80, -70, 60, 20, 30, 'hhcurveto',
          'endchar'],
    'E': [0, 50, 'rmoveto', 100, 50, 60, 80, 90, 40, -30, 70, 15, 'vhcurveto', -100, 50, -60, -80, 'hvcurveto', 'endchar'],
    'F': [0, 50, 'rmoveto', 40, 0, 40, 15, 40, 5, 40, -5, 40, -10, 40, -5, 50, 'flex', 30, 200, 'rlineto', 'endchar'],
    'G': [0, 50, 'rmoveto', 40, 30, 15, 40, 50, 45, 35, 'hflex', 30, 200, 'rlineto', 'endchar'],
    'H': [0, 50, 'rmoveto', 40, 6, 30, 15, 40, 50, 45, -9, 35, 'hflex1', 30, 200, 'rlineto', 'endchar'],
    'I': [0, 50, 'rmoveto', 40, 6, 30, 15, 40, 3, 45, -9, 35, -4, 30, 'flex1', 30, 200, 'rlineto', 'endchar'],
    'J': [10, 20, 30, 40, 'hstemhm', 50, 60, 70, 80, 90, 20, 'hintmask', b'\xfc', 0, 50, 'rmoveto', *SQUARE, 'endchar'],
    'K': [0, 50, 'rmoveto', -107, 'callsubr', -106, 'callgsubr', 'endchar'],
    'L': [0, 50, 'rmoveto', 900, 3, 'div', 20, 30, 'add', 'rlineto', 0, 40, 'sub', 2, 100, 'mul', 'rlineto', 'endchar'],
    'e': [200, 'hmoveto', *SQUARE, 'endchar'],
    'acute': [50, 600, 'rmoveto', 100, 150, -40, 20, 'rlineto', 'endchar'],
    'eacute': [120, 30, 101, 194, 'endchar'],
}


def charstring(program):
    return T2CharString(program=list(program))


def name_keyed():
    builder = FontBuilder(1000, isTTF=False)
    builder.setupGlyphOrder(list(TYPE2))
    builder.setupCFF('Operators', {}, {name: charstring(p) for name, p in TYPE2.items()},
                     {'defaultWidthX': 600, 'nominalWidthX': 500})
    cff = builder.font['CFF '].cff
    top = cff.topDictIndex[0]
    top.Private.Subrs = SubrsIndex()
    top.Private.Subrs.append(charstring([*SQUARE, 'return']))
    cff.GlobalSubrs.append(charstring(['return']))
    cff.GlobalSubrs.append(charstring([60, 70, 'rmoveto', 80, 20, -90, 150, 'rlineto', 'return']))
    builder.font.recalcBBoxes = False  # it does not know every operator
    return builder.font.getTableData('CFF ')


def formula_signs():
    """A minus, "C0", and what is none: a bracket, a hyphen, an underscore, a macron, a long rule, a box and a wedge."""
    def bar(x, y, width, height):
        return [x, y, 'rmoveto', width, 'hlineto', height, 'vlineto', -width, 'hlineto', 'endchar']

    wedge = [50, 200, 'rmoveto', 500, 50, -500, 50, 'rlineto', 'endchar']
    glyphs = {'.notdef': ['endchar'], 'C0': bar(80, 230, 600, 40), 'C1': bar(80, -250, 40, 1000), 'C2': bar(40, 210, 280, 70),
              'C3': bar(0, -120, 500, 50), 'C4': bar(0, 600, 500, 50), 'C5': bar(0, 230, 1000, 40), 'C6': bar(50, 0, 500, 500),
              'C7': wedge}
    builder = FontBuilder(1000, isTTF=False)
    builder.setupGlyphOrder(list(glyphs))
    builder.setupCFF('FormulaSigns', {}, {name: charstring(p) for name, p in glyphs.items()}, {})
    return builder.font.getTableData('CFF ')


def cid_keyed():
    """Four glyphs with the CIDs 0, 5, 6 and 300; the last two belong to a second Font DICT, drawn half as large."""
    def index(items):
        if not items:
            return b'\0\0'
        offsets = [1 + sum(map(len, items[:i])) for i in range(len(items) + 1)]
        return len(items).to_bytes(2, 'big') + b'\2' + b''.join(o.to_bytes(2, 'big') for o in offsets) + b''.join(items)

    def entry(operator, *values):
        return b''.join(b'\x1d' + v.to_bytes(4, 'big', signed=True) for v in values) + bytes(operator)

    def compiled(program):
        string = charstring(program)
        string.compile()
        return string.bytecode

    glyphs = [compiled(p) for p in ([0, 'hmoveto', 'endchar'], [0, 'hmoveto', *SQUARE, 'endchar'],
                                    [7, 10, 'hmoveto', -107, 'callsubr', 'endchar'], [20, 'vmoveto', *SQUARE, 'endchar'])]
    half = b'\x1e\x0a\x00\x05\xff\x8b\x8b\x1e\x0a\x00\x05\xff\x8b\x8b' + bytes([12, 7])  # 0.0005 0 0 0.0005 0 0
    private = [entry([20], 700), entry([20], 400) + entry([21], 900) + entry([19], 18)]
    subrs = index([compiled([*SQUARE, 'return'])])
    charset = bytes([1, 0, 5, 1, 1, 44, 0])
    select = bytes([3, 0, 2, 0, 0, 0, 0, 2, 1, 0, 4])

    places = dict.fromkeys(['charset', 'select', 'glyphs', 'fonts', 'first', 'second'], 0)
    for _ in range(2):  # every number takes the same room, so the second round has the right offsets
        top = (entry([12, 30], 391, 392, 0) + entry([15], places['charset']) + entry([12, 37], places['select']) +
               entry([17], places['glyphs']) + entry([12, 36], places['fonts']))
        fonts = index([entry([18], len(private[0]), places['first']), half + entry([18], len(private[1]), places['second'])])
        data = b'\1\0\4\2' + index([b'Cids']) + index([top]) + index([b'Adobe', b'Identity']) + index([])
        for name, part in [('charset', charset), ('select', select), ('glyphs', index(glyphs)), ('fonts', fonts),
                           ('first', private[0]), ('second', private[1] + subrs)]:
            places[name] = len(data)
            data += part
    return data


def cid_keyed_file():
    """The same as a font file, in which the glyphs show "abc"."""
    builder = FontBuilder(1000, isTTF=False)
    names = ['.notdef', 'a', 'b', 'c']
    builder.setupGlyphOrder(names)
    builder.setupCharacterMap({ord(name): name for name in names[1:]})
    builder.setupHorizontalMetrics(dict(zip(names, [(700, 0), (700, 0), (454, 0), (200, 0)])))
    builder.setupHorizontalHeader()
    builder.setupMaxp()
    builder.font.recalcBBoxes = False
    builder.font['CFF '] = DefaultTable('CFF ')
    builder.font['CFF '].data = cid_keyed()
    builder.font['maxp'].numGlyphs = len(names)
    return saved(builder)


def instructed():
    """A square for "A" whose instructions pull its right side out by 200 units, in a family that is known to need them."""
    builder = FontBuilder(1000)
    builder.setupGlyphOrder(['.notdef', 'A'])
    builder.setupCharacterMap({65: 'A'})
    pen = TTGlyphPen(None)
    pen.moveTo((0, 0))
    for point in [(0, 500), (500, 500), (500, 0)]:
        pen.lineTo(point)
    pen.closePath()
    square = pen.glyph()
    square.program = Program()
    square.program.fromAssembly(['SVTCA[1]'] + [word for n in (2, 3) for word in ('PUSHW[]', f'{n} {200 * 64}', 'SHPIX[]')])
    builder.setupGlyf({'.notdef': TTGlyphPen(None).glyph(), 'A': square})
    builder.setupHorizontalMetrics({'.notdef': (1000, 0), 'A': (1000, 0)})
    builder.setupHorizontalHeader()
    builder.setupNameTable({'familyName': 'MingLiU', 'styleName': 'Regular'})
    builder.font['maxp'].maxStackElements = builder.font['maxp'].maxSizeOfInstructions = 32
    return saved(builder)


def saved(builder):
    builder.font.recalcTimestamp = False
    builder.font['head'].created = builder.font['head'].modified = 3000000000
    file = io.BytesIO()
    builder.font.save(file)
    return file.getvalue()


def type1():
    """Encrypted text with the private part in binary, as PDF files hold it."""
    def number(n):
        if -107 <= n <= 107:
            return bytes([n + 139])
        if 108 <= n <= 1131:
            return bytes([(n - 108 >> 8) + 247, n - 108 & 255])
        if -1131 <= n <= -108:
            return bytes([(-n - 108 >> 8) + 251, -n - 108 & 255])
        return b'\xff' + n.to_bytes(4, 'big', signed=True)

    operators = {'hstem': 1, 'vstem': 3, 'vmoveto': 4, 'rlineto': 5, 'hlineto': 6, 'vlineto': 7, 'rrcurveto': 8, 'closepath': 9,
                 'callsubr': 10, 'return': 11, 'hsbw': 13, 'endchar': 14, 'rmoveto': 21, 'hmoveto': 22, 'vhcurveto': 30,
                 'hvcurveto': 31, 'seac': 262, 'sbw': 263, 'div': 268, 'callothersubr': 272, 'pop': 273, 'setcurrentpoint': 289}

    def code(text):
        out = b''
        for word in text.split():
            op = operators.get(word)
            out += number(int(word)) if op is None else bytes([op]) if op < 256 else bytes([12, op - 256])
        return encrypt(b'\0\0\0\0' + out, 4330)[0]

    subrs = ['3 0 callothersubr pop pop setcurrentpoint return', '0 1 callothersubr return', '0 2 callothersubr return', 'return',
             '1 3 callothersubr pop callsubr', '300 hlineto return']
    flex = '1 callsubr ' + ' '.join(f'{x} {y} rmoveto 2 callsubr' for x, y in
                                    [(100, 0), (-60, 5), (30, 5), (30, 0), (30, 0), (30, -5), (40, -5)]) + ' 50 310 50 0 callsubr'
    glyphs = {
        '.notdef': '0 500 hsbw endchar',
        'A': '40 600 hsbw 10 20 hstem 50 vmoveto 5 callsubr 200 vlineto -150 20 rlineto closepath endchar',
        'B': '10 650 hsbw 3 4 callsubr 20 30 rmoveto 100 50 60 20 -30 80 rrcurveto 40 50 60 70 vhcurveto -40 50 60 -70 hvcurveto '
             'closepath endchar',
        'C': f'10 700 hsbw 50 hmoveto {flex} 200 vlineto closepath endchar',
        'D': '20 10 1300 2 div 0 sbw 30 40 rmoveto 2000 10 div hlineto 300 vlineto closepath endchar',
        'e': '25 444 hsbw 10 hmoveto 300 hlineto 300 vlineto closepath endchar',
        'acute': '93 333 hsbw 500 vmoveto 100 150 rlineto -40 hlineto closepath endchar',
        'eacute': '25 444 hsbw 93 120 30 101 194 seac',
    }
    private = b'dup /Private 8 dict dup begin /RD {string currentfile exch readstring pop} def /ND {def} def /NP {put} def\n'
    private += b'/BlueValues [] def /MinFeature {16 16} def /password 5839 def\n/Subrs %d array\n' % len(subrs)
    for i, text in enumerate(subrs):
        private += b'dup %d %d RD %s NP\n' % (i, len(code(text)), code(text))
    private += b'ND\n2 index /CharStrings %d dict dup begin\n' % len(glyphs)
    for name, text in glyphs.items():
        private += b'/%s %d RD %s ND\n' % (name.encode(), len(code(text)), code(text))
    private += b'end end readonly put noaccess put dup /FontName get exch definefont pop mark currentfile closefile\n'
    clear = (b'%!PS-AdobeFont-1.0: Steps 1.0\n11 dict begin\n/FontInfo 1 dict dup begin end readonly def\n/FontName /Steps def\n'
             b'/PaintType 0 def /FontType 1 def /FontMatrix [0.001 0 0 0.001 0 0] readonly def\n'
             b'/Encoding 256 array 0 1 255 {1 index exch /.notdef put} for\ndup 65 /A put\ndup 8#102 /B put\ndup 233 /eacute put\n'
             b'readonly def\n/FontBBox {0 0 1000 1000} readonly def\ncurrentdict end\ncurrentfile eexec\n')
    return clear + encrypt(b'\0\0\0\0' + private, 55665)[0] + b'\n' + (b'0' * 64 + b'\n') * 8 + b'cleartomark\n'


def arabic():
    """Blank glyphs with one rule of each kind that replaces them."""
    builder = FontBuilder(1000)
    builder.setupGlyphOrder(['.notdef', 'beh', 'beh.init', 'beh.medi', 'beh.fina', 'beh.isol', 'beh.tall', 'alef', 'alef.fina',
                             'lam', 'lam.init', 'lam_alef', 'dot', 'fatha', 'shadda', 'tatweel'])
    builder.setupCharacterMap({0x628: 'beh', 0x627: 'alef', 0x644: 'lam', 0x64E: 'fatha', 0x651: 'shadda', 0x640: 'tatweel'})
    builder.setupGlyf({name: TTGlyphPen(None).glyph() for name in builder.font.getGlyphOrder()})
    builder.setupHorizontalMetrics({name: (500, 0) for name in builder.font.getGlyphOrder()})
    builder.setupHorizontalHeader()
    builder.setupPost()
    builder.font['post'].formatType = 3.0
    addOpenTypeFeaturesFromString(builder.font, """
        languagesystem DFLT dflt;
        languagesystem arab dflt;
        table GDEF { GlyphClassDef [beh alef lam], [lam_alef], [dot fatha shadda], ; } GDEF;
        feature isol { sub beh by beh.isol; } isol;
        feature init { sub [beh lam] by [beh.init lam.init]; } init;
        feature medi { sub beh by beh.medi; } medi;
        feature fina { sub beh by beh.fina dot; } fina;
        feature fina { sub alef by alef.fina; } fina;
        lookup ligature useExtension { lookupflag IgnoreMarks; sub lam.init alef.fina by lam_alef; } ligature;
        feature rlig { lookup ligature; } rlig;
        feature calt { sub beh.init' beh.medi beh.medi by beh.tall; } calt;
        feature calt { rsub beh.medi' beh.fina by beh.tall; } calt;
    """)
    return saved(builder)


open('../../generate/data/cids.otf', 'wb').write(cid_keyed_file())
open('instructed.ttf', 'wb').write(instructed())
open('arabic.ttf', 'wb').write(arabic())
open('operators.cff', 'wb').write(name_keyed())
open('formula_signs.cff', 'wb').write(formula_signs())
open('cids.cff', 'wb').write(cid_keyed())
open('steps.pfa', 'wb').write(type1())
