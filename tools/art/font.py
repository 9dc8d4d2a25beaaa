"""Makes the game's fonts: from DejaVu Sans, which lacks only the search sign, and from the logo's
lettering (in the public domain), which lacks some Polish letters and high figures.

`python3 tools/art/font.py`
"""

import math
import shutil

from fontTools.fontBuilder import FontBuilder
from fontTools.pens.cu2quPen import Cu2QuPen
from fontTools.pens.reverseContourPen import ReverseContourPen
from fontTools.pens.transformPen import TransformPen
from fontTools.pens.ttGlyphPen import TTGlyphPen
from fontTools.ttLib import TTFont

import prints
from signs import LETTERING

SOURCE = "/usr/share/fonts/truetype/dejavu/DejaVuSans{}.ttf"
LICENCE = "/usr/share/doc/fonts-dejavu-core/copyright"
SEARCH = 0x2315


def looking_glass(stroke):
    """A ring with a handle at the lower left, 1500 units high."""
    pen = TTGlyphPen(None)
    for radius, way in ((430, -1), (430 - stroke, 1)):
        points = [(860 + radius * math.cos(a), 970 + radius * math.sin(a))
                  for a in (way * 2 * math.pi * i / 32 for i in range(32))]
        pen.moveTo(points[0])
        for point in points[1:]:
            pen.lineTo(point)
        pen.closePath()
    half = stroke * 0.5
    pen.moveTo((560 - half, 670 + half))
    for point in ((560 + half, 670 - half), (190 + half, 300 - half), (190 - half, 300 + half)):
        pen.lineTo(point)
    pen.closePath()
    return pen.glyph()


for style, target, stroke in (("", "fontkryesor", 150), ("-Bold", "fontkryesor-bold", 230)):
    font = TTFont(SOURCE.format(style))
    font.setGlyphOrder(font.getGlyphOrder() + ["search"])
    font["glyf"]["search"] = looking_glass(stroke)
    font["hmtx"]["search"] = (1450, 100)
    for table in font["cmap"].tables:
        if table.isUnicode():
            table.cmap[SEARCH] = "search"
    for record in font["name"].names:
        if record.nameID in (1, 3, 4, 6, 16):
            record.string = record.toUnicode().replace("DejaVu", "Tidewake")
    font.save(prints.path(target, ".ttf"))
shutil.copy(LICENCE, prints.path("fontkryesor-LICENCE", ".txt"))


def titles():
    """Larger than drawn, so that its letters are as high as the plain font's."""
    source = TTFont(LETTERING)
    letters, widths, names = source.getGlyphSet(), source["hmtx"], source.getBestCmap()
    glyphs, advances = {}, {}

    def add(name, letter, tail=False, stroke=()):
        outline = TTGlyphPen(None)
        pen = Cu2QuPen(outline, 1, reverse_direction=True)
        letters[letter].draw(pen)
        advances[name] = widths[letter][0]
        if tail:  # a cedilla that turns the other way
            turned = TransformPen(ReverseContourPen(pen), (-1, 0, 0, 1, advances[name] + 10, -6))
            letters["cedilla"].draw(turned)
        if stroke:
            outline.moveTo(stroke[0])
            for corner in stroke[1:]:
                outline.lineTo(corner)
            outline.closePath()
        glyphs[name] = outline.glyph()

    for name in dict.fromkeys([".notdef", *names.values()]):
        add(name, name)
    # The lettering's own figures are low, and its 1 reads like an I.
    plain = TTFont(SOURCE.replace("Sans", "Serif").format(""))
    figures, size = plain.getGlyphSet(), 0.92 * source["head"].unitsPerEm / plain["head"].unitsPerEm
    for code in map(ord, "0123456789"):
        outline, figure = TTGlyphPen(None), plain.getBestCmap()[code]
        figures[figure].draw(TransformPen(outline, (size, 0, 0, size, 0, 0)))
        glyphs[names[code]] = outline.glyph()
        advances[names[code]] = round(plain["hmtx"][figure][0] * size)
    for letter, base in zip("ąęĄĘ", "aeAE"):
        names[ord(letter)] = base + "ogonek"
        add(base + "ogonek", base, tail=True)
    for letter, base, right, low in (("ł", "l", 250, 310), ("Ł", "L", 350, 240)):
        names[ord(letter)] = base + "slash"
        add(base + "slash", base,
            stroke=((-15, low), (-15, low + 60), (right, low + 190), (right, low + 130)))

    font = FontBuilder(int(source["head"].unitsPerEm * 0.86), isTTF=True)
    font.setupGlyphOrder(list(glyphs))
    font.setupCharacterMap(names)
    font.setupGlyf(glyphs)
    font.setupHorizontalMetrics(
        {name: (width, glyphs[name].xMin) for name, width in advances.items()})
    font.setupHorizontalHeader(ascent=800, descent=-200)
    font.setupNameTable({"familyName": "Tidewake Title", "styleName": "Regular"})
    font.setupOS2()
    font.setupPost()
    font.save(prints.path("fontkryesor-title", ".ttf"))


titles()
