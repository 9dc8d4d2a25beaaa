"""Makes the kit every window is built from: dark wood, brass edges. `python3 tools/art/ui.py`

All pieces are drawn at twice their size and stretch between their borders.
"""

from PIL import Image, ImageChops, ImageDraw, ImageFilter

import prints
from relief import BRASS, IRON, RUBY, cast, rounded, shadow, sunken, wood


def finish(name, picture, border=None, colours=0):
    half = picture.resize((picture.width // 2, picture.height // 2), Image.LANCZOS)
    if border:
        left, bottom, right, top = (border,) * 4 if isinstance(border, int) else border
        prints.save("UI/" + name, half, colours, pixelsPerUnit=100, pivot=[0.5, 0.5],
                    border=[left, bottom, right, top])
    else:
        prints.save("UI/" + name, half, colours)


def framed(size, rim, radius, surface, depth, metal=BRASS, tone=(9, 5, 3)):
    """A surface let into a metal frame."""
    box = (0, 0, size[0] - 1, size[1] - 1)
    inner = (box[0] + rim, box[1] + rim, box[2] - rim, box[3] - rim)
    whole = rounded(size, box, radius)
    hole = rounded(size, tuple(v + d for v, d in zip(inner, (-2, -2, 2, 2))), max(2, radius - rim))
    picture = sunken(surface.resize(size), hole, depth, 0.8, tone)
    ring = rounded(size, box, radius, inner, max(1, radius - rim))
    picture.alpha_composite(cast(ring, metal, max(2, rim // 2)))
    picture.putalpha(Image.composite(picture.getchannel("A"), Image.new("L", size), whole))
    return picture


def window():
    size = (768, 768)
    picture = Image.new("RGBA", size)
    body = rounded(size, (14, 14, 753, 753), 26)
    picture.alpha_composite(shadow(body, 7, 0.8))
    boards = wood(size, (27, 16, 11), (50, 31, 20), plank=96)
    beam = sunken(wood(size, (52, 29, 16), (98, 60, 33), seed=9), body, 5, 0.6)
    picture.alpha_composite(beam)
    inner = rounded(size, (56, 56, 711, 711), 10)
    picture.alpha_composite(sunken(boards, inner, 16, 0.55))
    picture.alpha_composite(
        cast(rounded(size, (14, 14, 753, 753), 26, (22, 22, 745, 745), 20), BRASS, 4))
    picture.alpha_composite(
        cast(rounded(size, (50, 50, 717, 717), 14, (57, 57, 710, 710), 9), BRASS, 3))
    corners = Image.new("L", size)
    pen = ImageDraw.Draw(corners)
    for x in (0, 1):
        for y in (0, 1):
            place = lambda a, b: (767 - a if x else a, 767 - b if y else b)
            pen.polygon([
                place(*p) for p in ((10, 22), (22, 10), (122, 10), (104, 34), (76, 44), (62, 62),
                                    (44, 76), (34, 104), (10, 122))
            ], 255)
    picture.alpha_composite(shadow(corners, 4, 0.7, (2, 4)))
    picture.alpha_composite(cast(corners, BRASS, 7, seed=4))
    rivets = Image.new("L", size)
    pen = ImageDraw.Draw(rivets)
    for cx in (32, 735):
        for cy in (32, 735):
            pen.ellipse((cx - 9, cy - 9, cx + 9, cy + 9), 255)
    picture.alpha_composite(shadow(rivets, 2, 0.8, (1, 2)))
    picture.alpha_composite(cast(rivets, BRASS, 8, seed=6))
    finish("window", picture, 64)


def button(name, dark, light, metal=BRASS):
    size = (320, 112)
    picture = Image.new("RGBA", size)
    body = rounded(size, (8, 6, 311, 101), 20)
    picture.alpha_composite(shadow(body, 4, 0.75, (0, 4)))
    surface = wood(size, dark, light, seed=12)
    gloss = Image.linear_gradient("L").resize(size).point(lambda v: max(0, int(70 - v * 0.6)))
    surface.paste((255, 226, 170), (0, 0), gloss)
    piece = sunken(surface, body, 5, 0.5)
    picture.alpha_composite(piece)
    picture.alpha_composite(
        cast(rounded(size, (8, 6, 311, 101), 20, (17, 15, 302, 92), 12), metal, 4))
    finish(name, picture, (18, 18, 18, 16))


def round_button(name, surface, draw_sign):
    """A coloured stone in a brass ring, with a brass sign on it."""
    size = (96, 96)
    picture = Image.new("RGBA", size)
    disc, ring, sign = (Image.new("L", size) for _ in range(3))
    ImageDraw.Draw(disc).ellipse((6, 4, 89, 87), 255)
    ImageDraw.Draw(ring).ellipse((6, 4, 89, 87), 255)
    ImageDraw.Draw(ring).ellipse((16, 14, 79, 77), 0)
    draw_sign(ImageDraw.Draw(sign))
    picture.alpha_composite(shadow(disc, 3, 0.8, (0, 4)))
    picture.alpha_composite(cast(disc, surface, 22, flat=0.5))
    picture.alpha_composite(cast(ring, BRASS, 5))
    picture.alpha_composite(shadow(sign, 2, 0.8, (0, 2)))
    picture.alpha_composite(cast(sign, BRASS, 4, flat=0.85))
    finish(name, picture)


def cross(pen):
    for line in ((33, 31, 62, 60), (62, 31, 33, 60)):
        pen.line(line, 255, 10)


def turning_arrow(pen):
    pen.arc((28, 26, 67, 65), 0, 270, 255, 8)
    pen.polygon((46, 18, 46, 42, 64, 30), 255)


def frame():
    """Brass around something that is chosen."""
    size = (160, 160)
    ring = rounded(size, (8, 8, 151, 151), 24, (20, 20, 139, 139), 14)
    picture = shadow(ring, 4, 0.8, (0, 3))
    picture.alpha_composite(cast(ring, BRASS, 6, flat=0.8))
    finish("frame", picture, 20)


def dot():
    """White, so that it can have any colour on the minimap."""
    picture = Image.new("RGBA", (64, 64))
    pen = ImageDraw.Draw(picture)
    pen.ellipse((2, 2, 61, 61), (20, 14, 10, 235))
    pen.ellipse((10, 10, 53, 53), (255, 255, 255, 255))
    finish("dot", picture)


def small_pieces():
    finish("panel", framed((384, 384), 6, 14, wood((384, 384), (26, 16, 11), (47, 30, 20)), 14), 20)
    finish("input", framed((256, 80), 5, 12, Image.new("RGBA", (256, 80), (30, 21, 17, 255)), 8),
           14)
    finish("slot", framed((160, 160), 7, 16, Image.new("RGBA", (160, 160), (38, 27, 21, 255)), 20),
           14)
    finish("bar", framed((256, 56), 7, 27, Image.new("RGBA", (256, 56), (22, 15, 13, 255)), 6), 13)
    finish("checkbox", framed((64, 64), 6, 12, Image.new("RGBA", (64, 64), (32, 22, 17, 255)), 8))

    paper = wood((384, 384), (196, 164, 112), (232, 206, 156),
                 seed=31).filter(ImageFilter.GaussianBlur(5))
    finish(
        "parchment",
        framed((384, 384), 3, 10, paper, 26, ((0, (92, 58, 28)), (1, (150, 104, 56))),
               (148, 104, 58)), 24)

    fill = Image.linear_gradient("L").resize(
        (192, 40)).point(lambda v: 255 - abs(v - 70) // 2 if v > 30 else 205 + v)
    white = Image.merge("RGBA", (fill, fill, fill, rounded((192, 40), (0, 0, 191, 39), 18)))
    finish("bar_fill", white, 9)  # white, so that a bar can have any colour

    glass = Image.new("RGBA", (64, 64))
    glass.paste((255, 255, 255, 255), (0, 0), rounded((64, 64), (0, 0, 63, 63), 14))
    finish("glass", glass, 8)  # white, so that it can have any colour

    tab = framed((256, 96 + 40), 6, 22, wood((256, 136), (40, 24, 15), (76, 47, 28), seed=21),
                 10).crop((0, 0, 256, 96))
    finish("tab", tab, (16, 4, 16, 16))

    chosen = framed((256, 136), 6, 22, wood((256, 136), (108, 66, 34), (168, 112, 60), seed=21),
                    8).crop((0, 0, 256, 96))
    light = Image.linear_gradient("L").resize(chosen.size).point(lambda v: max(0, v - 120))
    glow = Image.new("RGBA", chosen.size, (255, 204, 110, 0))
    glow.putalpha(ImageChops.multiply(light, chosen.getchannel("A")))
    chosen.alpha_composite(glow)
    finish("tab_selected", chosen, (16, 4, 16, 16))

    body = rounded((256, 96), (2, 2, 253, 93), 10)
    row = Image.new("RGBA", (256, 96))
    row.paste((120, 82, 44, 255), (0, 0), body)
    row.paste((206, 176, 126, 255), (0, 0), rounded((256, 96), (4, 3, 251, 90), 9))
    finish("row", row, 8)
    row = Image.new("RGBA", (256, 96))
    row.paste((255, 226, 150, 150), (0, 0), body)
    row.alpha_composite(cast(rounded((256, 96), (2, 2, 253, 93), 10, (9, 9, 246, 86), 6), BRASS, 3))
    finish("row_selected", row, 8)

    knob = Image.new("L", (72, 72))
    ImageDraw.Draw(knob).ellipse((6, 5, 65, 64), 255)
    hub = Image.new("L", (72, 72))
    ImageDraw.Draw(hub).ellipse((24, 23, 47, 46), 255)
    picture = shadow(knob, 3, 0.8, (0, 4))
    picture.alpha_composite(cast(knob, BRASS, 12))
    picture.alpha_composite(cast(hub, IRON, 6))
    finish("slider_knob", picture)

    tick = Image.new("L", (64, 64))
    ImageDraw.Draw(tick).line([(12, 33), (26, 48), (52, 14)], 255, 11, "curve")
    picture = shadow(tick, 2, 0.8, (0, 2))
    picture.alpha_composite(cast(tick, BRASS, 5, flat=0.8))
    finish("tick", picture)

    finish("scroll",
           framed((40, 128), 6, 18, wood((40, 128), (84, 50, 26), (130, 82, 44), seed=8), 3), 10)


def upgrade():
    """Two chevrons that point upwards: something grows."""
    shape = Image.new("L", (96, 96))
    for y in (14, 46):
        ImageDraw.Draw(shape).polygon([(48, y), (84, y + 30), (84, y + 44), (48, y + 16),
                                       (12, y + 44), (12, y + 30)], 255)
    picture = shadow(shape, 3, 0.9, (0, 3))
    picture.alpha_composite(cast(shape, BRASS, 6, flat=0.8))
    finish("upgrade", picture)


if __name__ == "__main__":
    window()
    button("button", (84, 42, 20), (140, 78, 38))
    button("button_green", (30, 62, 26), (62, 108, 46))
    button("button_red", (92, 20, 14), (146, 44, 30))
    round_button("close", RUBY, cross)
    round_button("turn", IRON, turning_arrow)
    dot()
    frame()
    small_pieces()
    upgrade()
