"""Strikes the medals: `python3 tools/art/medals.py`

Beside a ship's name they are 40 pixels high. So each fills its picture, its outline and metal tell
the tier, its colour the place in it, and a large number or sign the rest."""

import math

from PIL import Image, ImageDraw, ImageFilter, ImageFont

import emblems
import prints
from relief import BRASS, BRONZE, IRON, RUBY, SILVER, cast, shadow

SIZE, MIDDLE = 384, 192  # drawn twice as large as stored
RED, BLUE, GREEN, VIOLET, WHITE, BLACK, ORANGE = ((158, 26, 30), (30, 72, 150), (28, 112, 62),
                                                  (98, 46, 138), (224, 220, 208), (36, 34, 40),
                                                  (214, 112, 28))
JADE = ((0, (4, 30, 22)), (0.35, (16, 84, 58)), (0.6, (36, 132, 92)), (0.8, (120, 206, 156)),
        (1, (236, 255, 236)))
AZURE = ((0, (6, 18, 48)), (0.35, (24, 68, 142)), (0.6, (52, 118, 196)), (0.8, (140, 198, 246)),
         (1, (246, 252, 255)))
AMETHYST = ((0, (26, 8, 40)), (0.35, (86, 36, 126)), (0.6, (136, 74, 178)), (0.8, (204, 156, 234)),
            (1, (252, 242, 255)))
ONYX = ((0, (4, 4, 8)), (0.35, (22, 22, 30)), (0.6, (48, 48, 60)), (0.8, (110, 110, 128)),
        (1, (220, 220, 236)))


def around(radius_at, centre=(MIDDLE, MIDDLE), steps=360):
    """The outline whose distance from the centre is `radius_at` each angle, clockwise from the
    top."""
    return [(centre[0] + radius_at(a) * math.sin(a), centre[1] - radius_at(a) * math.cos(a))
            for a in (i / steps * math.tau for i in range(steps))]


def disc(radius, centre=(MIDDLE, MIDDLE)):
    return around(lambda a: radius, centre)


def burst(points, outer, inner, centre=(MIDDLE, MIDDLE)):
    """A star or flower with so many tips."""
    tip = lambda a: abs((a * points / math.pi) % 2 - 1)  # 1 at a tip, 0 in a dip
    return around(lambda a: inner + (outer - inner) * tip(a)**1.3, centre)


def polygon(corners, radius, turn=0.0):
    """With slightly rounded corners."""
    step = math.tau / corners
    side = lambda a: math.cos(step / 2) / math.cos((a + turn) % step - step / 2)
    return around(lambda a: radius * min(side(a), 0.97))


SHIELD = [(40, 40), (192, 12), (344, 40), (350, 180), (316, 276), (254, 340), (192, 374),
          (130, 340), (68, 276), (34, 180)]


def shape(*outlines):
    mask = Image.new("L", (SIZE, SIZE))
    for outline in outlines:
        ImageDraw.Draw(mask).polygon(outline, fill=255)
    return mask


def wheel():
    """A ship's wheel: eight handles around its rim."""
    handle = lambda a: disc(24, (MIDDLE + 162 * math.sin(a), MIDDLE - 162 * math.cos(a)))
    return shape(disc(152), *(handle(i * math.tau / 8) for i in range(8)))


def inlaid(picture, body, metal, stone, inlay):
    """A body of metal with a coloured field in it."""
    picture.alpha_composite(shadow(body, 7, 0.9, (0, 6)))
    picture.alpha_composite(cast(body, metal, 18))
    rim = stone.filter(ImageFilter.MaxFilter(9))
    picture.alpha_composite(shadow(rim, 2, 0.7))
    picture.alpha_composite(cast(stone, inlay, 10, flat=0.42))


def stamp(picture, mark, tones=BRASS):
    """Bright, with a dark edge that keeps it apart from every colour."""
    edge = mark.filter(ImageFilter.MaxFilter(13)).filter(ImageFilter.GaussianBlur(2))
    picture.paste((10, 7, 6), (0, 0), edge)
    picture.alpha_composite(cast(mark, tones, 5, flat=0.96))


def number(value, high, centre):
    mark = Image.new("L", (SIZE, SIZE))
    font = ImageFont.truetype(prints.path("fontkryesor-bold", ".ttf"), high)
    ImageDraw.Draw(mark).text(centre, str(value), 255, font, "mm", stroke_width=3)
    return mark


def sign(name, size, centre):
    mark = Image.new("L", (SIZE, SIZE))
    mark.paste(emblems.sign(name, size), (centre[0] - size // 2, centre[1] - size // 2))
    return mark


def ribbon(colour, stripe):
    picture = Image.new("RGBA", (SIZE, SIZE))
    pen = ImageDraw.Draw(picture)
    for side in (-1, 1):
        band = lambda a, b, tone: pen.polygon([(MIDDLE + side * (24 + a), 0),
                                               (MIDDLE + side * (24 + b), 0),
                                               (MIDDLE + side * (b - 20), 150),
                                               (MIDDLE + side * (a - 20), 150)], fill=tone)
        band(0, 110, colour)
        band(38, 72, stripe)
        band(0, 8, tuple(c // 2 for c in colour))
        band(102, 110, tuple(c // 2 for c in colour))
    return picture


def finish(picture):
    return picture.resize((192, 192), Image.LANCZOS)


def battle_points():
    """61 ranks without a ribbon: six outlines for ten ranks each, a colour for every two, and the
    last one."""
    tiers = ((IRON, shape(disc(178)), shape(disc(134))),
             (BRONZE, shape(SHIELD), shape([(MIDDLE + (x - MIDDLE) * 0.78, MIDDLE + (y - 196) * 0.78)
                                            for x, y in SHIELD])),
             (SILVER, shape(polygon(6, 190)), shape(polygon(6, 146))),
             (SILVER, wheel(), shape(disc(122))),
             (BRASS, shape(burst(8, 190, 142)), shape(disc(122))),
             (BRASS, shape(burst(12, 190, 148)), shape(disc(126))))
    stones = (JADE, AZURE, AMETHYST, RUBY, ONYX)
    for rank in range(1, 61):
        metal, body, stone = tiers[(rank - 1) // 10]
        picture = Image.new("RGBA", (SIZE, SIZE))
        inlaid(picture, body, metal, stone, stones[(rank - 1) % 10 // 2])
        stamp(picture, number(rank, 190 if rank < 10 else 164, (MIDDLE, MIDDLE)))
        yield f"BattlePointsMedal/{100 + rank}", finish(picture)
    legend = Image.new("RGBA", (SIZE, SIZE))
    inlaid(legend, shape(burst(16, 192, 150)), BRASS, shape(disc(132)), RUBY)
    stamp(legend, sign("skull", 190, (MIDDLE, MIDDLE)))
    yield "BattlePointsMedal/161", finish(legend)


def hall_of_fame():
    """18 medals on ribbons, 18 the best: six signs, each in bronze, silver and gold."""
    centre = (MIDDLE, 236)
    steps = (("anchor", BLUE, WHITE, AZURE, disc(142, centre)),
             ("compass", GREEN, WHITE, JADE, burst(6, 148, 126, centre)),
             ("swords", VIOLET, WHITE, AMETHYST, burst(8, 148, 122, centre)),
             ("trident", BLACK, ORANGE, ONYX, burst(10, 148, 122, centre)),
             ("star", RED, WHITE, RUBY, burst(12, 148, 122, centre)),
             ("crown", RED, ORANGE, RUBY, burst(16, 148, 118, centre)))
    for medal in range(1, 19):
        mark, colour, stripe, inlay, outline = steps[(medal - 1) // 3]
        metal = (BRONZE, SILVER, BRASS)[(medal - 1) % 3]
        picture = ribbon(colour, stripe)
        inlaid(picture, shape(outline), metal, shape(disc(104, centre)), inlay)
        stamp(picture, sign(mark, 160, centre), metal)
        yield f"medal/{medal}", finish(picture)


def early_player():
    picture = ribbon(ORANGE, WHITE)
    centre = (MIDDLE, 236)
    inlaid(picture, shape(burst(10, 148, 122, centre)), BRASS, shape(disc(106, centre)), AZURE)
    stamp(picture, number(100, 100, centre))
    yield "specialmedal/1of100players", finish(picture)


if __name__ == "__main__":
    for name, picture in (*hall_of_fame(), *battle_points(), *early_player()):
        prints.save(name, picture, 256)
