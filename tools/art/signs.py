"""Draws rings, markers, the cursor, the view's frame, flags and the lettering of the game.

`python3 tools/art/signs.py`
"""

import math

from PIL import Image, ImageChops, ImageDraw, ImageFilter, ImageFont

import prints
from relief import BRASS, cast, rounded, shadow, wood

LETTERING = "/usr/share/fonts/opentype/sortsmill/GoudyBookletter1911.otf"
FINE = 4  # drawn this many times larger


def ellipse(size, colour, thick, gaps=0, glow=0.0):
    """A ring lying on the water; with `gaps` it is broken, like a target."""
    width, height = size[0] * FINE, size[1] * FINE
    mask = Image.new("L", (width, height))
    pen, margin = ImageDraw.Draw(mask), 7 * FINE
    box = (margin, margin, width - margin, height - margin)
    for i in range(max(1, gaps)):
        start = 360 / max(1, gaps) * (i + 0.5) + (9 if gaps else 0)
        pen.arc(box, start, start + 360 / max(1, gaps) - (18 if gaps else 0), 255, thick * FINE)
    halo = mask.filter(ImageFilter.GaussianBlur(
        3 * FINE)).point(lambda a: int(min(255, a * glow * 1.6)))
    picture = Image.new("RGBA", mask.size, (*colour, 0))
    picture.putalpha(Image.composite(mask, halo, mask))
    return picture.resize(size, Image.LANCZOS)


def own_ring():
    """A fine line around a soft light in the water: it lies under the player's own ship."""
    size, fine = (280, 160), 4
    mask = Image.new("L", (size[0] * fine, size[1] * fine))
    pen = ImageDraw.Draw(mask)
    box = [24 * fine, 22 * fine, (size[0] - 24) * fine, (size[1] - 22) * fine]
    pen.ellipse(box, 255)
    pen.ellipse([box[0] + 14, box[1] + 11, box[2] - 14, box[3] - 11], 0)
    light = Image.new("L", mask.size)
    ImageDraw.Draw(light).ellipse(box, 34)
    glow = ImageChops.add(light.filter(ImageFilter.GaussianBlur(10 * fine)),
                          mask.filter(ImageFilter.GaussianBlur(4 * fine)))
    picture = Image.new("RGBA", mask.size, (255, 255, 255, 0))
    picture.putalpha(ImageChops.lighter(mask, glow))
    return picture.resize(size, Image.LANCZOS)


def cell():
    picture = Image.new("RGBA", (400, 200), (255, 255, 255, 0))
    pen = ImageDraw.Draw(picture)
    pen.polygon([(200, 4), (395, 100), (200, 195), (4, 100)], (255, 255, 255, 70))
    pen.line([(200, 6), (390, 100), (200, 193), (10, 100), (200, 6)], (255, 255, 255, 255), 10,
             "curve")
    return picture.resize((100, 50), Image.LANCZOS)


def cursor():
    """Cross hairs of brass around a free middle."""
    mask = Image.new("L", (256, 256))
    pen = ImageDraw.Draw(mask)
    pen.ellipse((36, 36, 220, 220), 255)
    pen.ellipse((58, 58, 198, 198), 0)
    for a, b in ((8, 92), (164, 248)):
        pen.rectangle((a, 118, b, 138), 255)
        pen.rectangle((118, a, 138, b), 255)
    pen.ellipse((118, 118, 138, 138), 255)
    picture = shadow(mask.filter(ImageFilter.MaxFilter(9)), 3, 0.9)
    picture.alpha_composite(cast(mask, BRASS, 8, flat=0.78))
    return picture.resize((40, 40), Image.LANCZOS)


def view_frame():
    """The beams around the view of the sea when the player makes it smaller."""
    size = (1920, 1080)
    left, right, top, bottom = 0.1588 * 1920, 1920 * (1 - 0.1678), 0.1956 * 1080, 1080 * (1 -
                                                                                          0.2002)
    hole = tuple(round(v) for v in (left, top, right, bottom))
    grow = lambda by: (hole[0] - by, hole[1] - by, hole[2] + by, hole[3] + by)
    opening = rounded(size, grow(0), 6)
    picture = shadow(rounded(size, grow(30), 20), 14, 0.9)
    beam = wood(size, (54, 31, 17), (104, 64, 35), seed=9)
    beam.putalpha(rounded(size, grow(24), 14))
    picture.alpha_composite(beam)
    picture.alpha_composite(cast(rounded(size, grow(26), 16, grow(20), 12), BRASS, 3))
    picture.alpha_composite(cast(rounded(size, grow(6), 10, grow(0), 6), BRASS, 3))
    picture.putalpha(ImageChops.subtract(picture.getchannel("A"), opening))
    return picture


def logo():
    size = (1800, 620)
    mask = Image.new("L", size)
    pen = ImageDraw.Draw(mask)
    font = ImageFont.truetype(LETTERING, 430)
    pen.text((900, 250), "Tidewake", 255, font, "mm", stroke_width=5)
    for row, (amplitude, thick) in enumerate(((16, 15), (12, 9))):
        reach = 620 - 190 * row
        points = [(900 + x, 470 + 46 * row + amplitude * math.sin(x / 42))
                  for x in range(-reach, reach + 1, 4)]
        for x, y in points:
            r = thick * max(0.12, 1 - (abs(x - 900) / reach)**2)
            pen.ellipse((x - r, y - r, x + r, y + r), 255)
    rim = mask.filter(ImageFilter.MaxFilter(19))
    picture = shadow(rim, 16, 0.95, (0, 12))
    picture.alpha_composite(cast(rim, ((0, (12, 7, 4)), (0.5, (52, 28, 13)), (1, (122, 74, 34))),
                                 8))
    picture.alpha_composite(cast(mask, BRASS, 15, flat=0.70))
    return picture.resize((900, 310), Image.LANCZOS)


def letter(text):
    mask = Image.new("L", (256, 256))
    font = ImageFont.truetype(prints.path("fontkryesor-bold", ".ttf"), 210)
    ImageDraw.Draw(mask).text((128, 128), text, 255, font, "mm")
    return mask


def scroll():
    """A written sheet between its two rolls."""
    mask = Image.new("L", (256, 256))
    pen = ImageDraw.Draw(mask)
    pen.rectangle((72, 60, 184, 196), 255)
    for y, end in ((96, 164), (121, 164), (146, 138)):
        pen.rounded_rectangle((92, y, end, y + 10), 5, 0)
    for y in (40, 180):
        pen.rounded_rectangle((52, y, 204, y + 36), 18, 255)
    return mask


def quest_sign(mask, colour):
    tones = ((0, tuple(c // 5 for c in colour)), (0.55, colour), (1, (255, 252, 226)))
    picture = shadow(mask.filter(ImageFilter.MaxFilter(17)), 3, 1.0)
    picture.alpha_composite(cast(mask, tones, 12, flat=0.66))
    return picture.resize((128, 128), Image.LANCZOS)


def flag(stripes):
    """Stripes lie across, or upright with a disc for the green and gold one."""
    picture = Image.new("RGBA", (144, 96), stripes[0])
    pen = ImageDraw.Draw(picture)
    if len(stripes) == 2:
        pen.rectangle((0, 48, 144, 96), stripes[1])
    else:
        pen.polygon([(72, 8), (134, 48), (72, 88), (10, 48)], stripes[1])
        pen.ellipse((50, 26, 94, 70), stripes[2])
    pen.rectangle((0, 0, 143, 95), outline=(20, 14, 10), width=4)
    return picture.resize((36, 24), Image.LANCZOS)


def admiral_frame():
    """Brass around an admiral's bar, drawn out to a point on both sides."""
    size = (800, 200)
    mask = rounded(size, (70, 32, 729, 167), 30, (100, 61, 699, 138), 6)
    pen = ImageDraw.Draw(mask)
    pen.polygon([(74, 40), (8, 100), (74, 159)], 255)
    pen.polygon([(725, 40), (791, 100), (725, 159)], 255)
    picture = shadow(mask, 6, 0.8, (0, 6))
    picture.alpha_composite(cast(mask, BRASS, 12))
    return picture.resize((200, 50), Image.LANCZOS)


if __name__ == "__main__":
    ring = (160, 96)
    prints.save("World/ring", own_ring(), pixelsPerUnit=200)
    prints.save("World/cell", cell())
    prints.save("51_marker3_1", ellipse(ring, (255, 206, 92), 4, 4, 0.8))
    prints.save("53_marker1_1", ellipse(ring, (255, 62, 40), 4, 4, 0.9))
    prints.save("mausisiper", cursor())
    prints.save("frameui", view_frame(), 256)
    planks = wood((512, 512), (22, 14, 10), (48, 30, 20), plank=64)
    prints.save("UI/planks", planks.convert("RGB"), 64)
    prints.save("UI/logo", logo(), 256)
    prints.save("admiralhp", admiral_frame(), pixelsPerUnit=179)
    for number, look in {
            1: (scroll(), (150, 150, 158)),
            2: (letter("?"), (150, 150, 158)),
            3: (letter("!"), (246, 186, 50)),
            4: (letter("?"), (246, 186, 50))
    }.items():
        prints.save(f"questreadyorno/{number}", quest_sign(*look))
    prints.save("questreadyorno/5", Image.new("RGBA", (128, 128)))
    prints.save("Flags/flag_br", flag(((0, 146, 70), (252, 212, 30), (20, 52, 130))))
    prints.save("Flags/flag_pl", flag(((244, 244, 244), (214, 24, 56))))
