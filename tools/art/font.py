"""Makes the game's font from DejaVu Sans, which lacks only the search sign.

`python3 tools/art/font.py`
"""

import math
import shutil

from fontTools.pens.ttGlyphPen import TTGlyphPen
from fontTools.ttLib import TTFont

import prints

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
