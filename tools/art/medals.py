"""Strikes the medals from a table of tier, ribbon and number: `python3 tools/art/medals.py`"""

import math

from PIL import Image, ImageDraw, ImageFont

import emblems
import prints
from relief import BRASS, BRONZE, IRON, RUBY, SILVER, cast, shadow

SIZE = 384  # drawn three times larger than shown
RED, BLUE, GREEN, VIOLET, WHITE, BLACK, ORANGE = ((158, 26, 30), (30, 72, 150), (28, 112,
                                                                                 62), (98, 46, 138),
                                                  (224, 220, 208), (36, 34, 40), (214, 112, 28))
JADE = ((0, (4, 30, 22)), (0.35, (20, 96, 70)), (0.6, (52, 156, 112)), (0.8, (136, 216, 168)),
        (1, (236, 255, 236)))
AZURE = ((0, (6, 18, 48)), (0.35, (28, 76, 150)), (0.6, (66, 134, 208)), (0.8, (150, 206, 250)),
         (1, (246, 252, 255)))


def ribbon(colour, stripe):
    picture, width = Image.new("RGBA", (SIZE, SIZE)), 92
    pen = ImageDraw.Draw(picture)
    for side in (-1, 1):
        band = lambda a, b, tone: pen.polygon([(192 + side * (18 + a), 0), (192 + side *
                                                                            (18 + b), 0),
                                               (192 + side * (b - 44), 178),
                                               (192 + side * (a - 44), 178)], fill=tone)
        band(0, width, colour)
        band(width * 0.36, width * 0.64, stripe)
        band(0, 7, tuple(c // 2 for c in colour))
        band(width - 7, width, tuple(c // 2 for c in colour))
    return picture


def outline(kind, radius, centre=(192, 236)):
    """The medal's rim: a disc, or a star or flower with as many points as `kind` says."""
    if not kind:
        return [(centre[0] + radius * math.sin(a / 60 * math.pi),
                 centre[1] - radius * math.cos(a / 60 * math.pi)) for a in range(120)]
    points = []
    for i in range(240):
        a = i / 120 * math.pi
        wave = abs(((a * kind / math.pi) % 2) - 1)  # 1 at a tip, 0 in a dip
        r = radius * (0.74 + 0.26 * wave**1.3)
        points.append((centre[0] + r * math.sin(a), centre[1] - r * math.cos(a)))
    return points


def shape(points):
    mask = Image.new("L", (SIZE, SIZE))
    ImageDraw.Draw(mask).polygon(points, fill=255)
    return mask


def medal(metal, points, colours, inlay, sign="", number="", laurels=0):
    picture = ribbon(*colours)
    body = shape(outline(points, 140))
    picture.alpha_composite(shadow(body, 7, 0.8, (0, 8)))
    if laurels:
        leaves = Image.new("L", (SIZE, SIZE))
        pen = ImageDraw.Draw(leaves)
        for i in range(11):
            for side in (-1, 1):
                a = math.pi - side * (0.18 + 0.23 * i)
                x, y = 192 + 136 * math.sin(a), 234 - 136 * math.cos(a)
                tip = a + side * -0.5
                pen.polygon([(x, y), (x + 15 * math.sin(tip + 1.2), y - 15 * math.cos(tip + 1.2)),
                             (x + 40 * math.sin(tip), y - 40 * math.cos(tip)),
                             (x + 15 * math.sin(tip - 1.2), y - 15 * math.cos(tip - 1.2))],
                            fill=255)
        picture.alpha_composite(cast(leaves, BRASS, 6))
    picture.alpha_composite(cast(body, metal, 16))
    picture.alpha_composite(cast(shape(outline(0, 92)), inlay, 10, flat=0.44))
    ring = shape(outline(0, 97))
    ImageDraw.Draw(ring).polygon(outline(0, 86), fill=0)
    picture.alpha_composite(cast(ring, metal, 5))
    stamp = Image.new("L", (SIZE, SIZE))
    if number:
        high = 118 if len(number) < 3 else 84
        font = ImageFont.truetype(prints.path("fontkryesor-bold", ".ttf"), high)
        ImageDraw.Draw(stamp).text((192, 236), number, 255, font, "mm")
    else:
        mark = emblems.sign(sign, 116)
        stamp.paste(mark, (134, 178))
    picture.alpha_composite(shadow(stamp, 3, 0.9, (2, 4)))
    picture.alpha_composite(
        cast(stamp, BRASS if inlay is not BRASS else IRON, 6,
             flat=0.86 if inlay is not BRASS else 0.3))
    return picture.resize((128, 128), Image.LANCZOS)


METALS = (IRON, BRONZE, SILVER, BRASS)
SIGNS = ("anchor", "compass", "swords", "trident", "star", "crown")


def hall_of_fame():
    """18 medals, 18 the best: three grades of each sign, from bronze to gold with laurels."""
    for rank in range(1, 19):
        step, grade = divmod(rank - 1, 3)
        metal = (BRONZE, SILVER, BRASS)[grade]
        colours = ((BLUE, WHITE), (GREEN, WHITE), (VIOLET, WHITE), (BLACK, ORANGE), (RED, WHITE),
                   (RED, ORANGE))[step]
        inlay = (AZURE, JADE, AZURE, IRON, RUBY, RUBY)[step]
        yield f"medal/{rank}", medal(metal, (0, 6, 8, 10, 12, 16)[step], colours, inlay,
                                     SIGNS[step], laurels=grade == 2)


def battle_points():
    """61 ranks: the metal changes every 16, the ribbon every 4, and the number says the rest."""
    for rank in range(1, 62):
        tier, place = divmod(rank - 1, 16)
        colours = ((GREEN, WHITE), (BLUE, WHITE), (VIOLET, ORANGE), (RED, WHITE))[place // 4]
        inlay = (JADE, AZURE, IRON, RUBY)[place // 4]
        yield f"BattlePointsMedal/{100 + rank}", medal(METALS[tier], (0, 8, 12, 16)[tier], colours,
                                                       inlay, number=str(rank), laurels=rank > 56)


if __name__ == "__main__":
    for name, picture in (*hall_of_fame(), *battle_points()):
        prints.save(name, picture, 256)
    prints.save("specialmedal/1of100players",
                medal(BRASS, 10, (ORANGE, WHITE), AZURE, number="100", laurels=1), 256)
