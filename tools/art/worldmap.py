"""Draws the chart of the twenty seas from their islands: `python3 tools/art/worldmap.py`

Run it after tools/make_world. The markers of templates/screens/world_map.json lie on its squares.
"""

import json
import os

from PIL import Image, ImageDraw, ImageFilter, ImageFont

import prints
from relief import wood

SIZE = (1600, 1000)
FIRST, PITCH, SQUARE = (160, 60), (322, 178), (312, 168
                                              )  # the upper left sea; from one to the next; one sea
ROWS = (("9-1", "9-2", "10-1", "10-2"), ("7-1", "7-2", "8-1", "8-2"), ("5-1", "5-2", "6-1", "6-2"),
        ("3-1", "3-2", "4-1", "4-2"), ("1-1", "1-2", "2-1", "2-2"))
INK = (74, 44, 22)
LARGER = 1.5  # islands, than they are
FINE = 2  # drawn at twice the size


def picture(name):
    with open(prints.path(name, ".json")) as file:
        return Image.open(prints.path(name)).convert("RGBA"), json.load(file)["pivot"]


def sea(entry, size):
    """One sea as it looks from far above, on paper."""
    region = entry["name"].split("-")[0]
    water = Image.open(prints.path(f"World/sea_{region}")).convert("RGB").resize(
        size, Image.LANCZOS)
    square = Image.blend(water, Image.new("RGB", size, (226, 200, 148)), 0.16).convert("RGBA")
    shade = Image.new("L", size, 120)
    ImageDraw.Draw(shade).rectangle((12, 12, size[0] - 13, size[1] - 13), 0)
    square.paste((10, 22, 30), (0, 0), shade.filter(ImageFilter.GaussianBlur(14)))
    islands = [child for child in entry["children"] if child["name"].startswith("Island")]
    for island in sorted(islands,
                         key=lambda child: -child["position"][1]):  # the nearer ones in front
        sprite = next(part["sprite"] for part in island["components"] if "sprite" in part)
        land, pivot = picture(sprite)
        scale = island["scale"][0] * LARGER * size[0] / 60 / 100
        land = land.resize([max(1, int(side * scale)) for side in land.size], Image.LANCZOS)
        x, y = island["position"]
        place = (size[0] * (0.5 + x / 64) - land.width * pivot[0],
                 size[1] * (0.5 - y / 66) - land.height * (1 - pivot[1]))
        square.alpha_composite(land, tuple(max(0, int(side)) for side in place))
    return square


def rose(pen, middle, radius):
    """A compass rose with eight points."""
    x, y = middle
    pen.ellipse((x - radius * 0.7, y - radius * 0.7, x + radius * 0.7, y + radius * 0.7),
                outline=INK, width=2 * FINE)
    pen.ellipse((x - radius * 0.62, y - radius * 0.62, x + radius * 0.62, y + radius * 0.62),
                outline=INK, width=FINE)
    for reach, ways in ((0.62, ((1, 1), (1, -1), (-1, -1), (-1, 1))), (1.0, ((0, 1), (1, 0),
                                                                             (0, -1), (-1, 0)))):
        for a, b in ways:
            length = reach * radius / (a * a + b * b)**0.5
            tip, side = (x + a * length, y + b * length), (b * radius * 0.11, -a * radius * 0.11)
            pen.polygon([tip, (x + side[0], y + side[1]), (x, y)], fill=INK)
            pen.polygon([tip, (x - side[0], y - side[1]), (x, y)], fill=(236, 214, 168),
                        outline=INK)


def chart():
    with open(os.path.join(prints.RESOURCES, "../scenes/world/maps.json")) as file:
        seas = {entry["name"]: entry for entry in json.load(file)}
    size = tuple(side * FINE for side in SIZE)
    paper = wood((size[0], size[0]), (204, 172, 118), (234, 208, 158), seed=31).crop(
        (0, 0, *size)).convert("RGB")
    paper = paper.filter(ImageFilter.GaussianBlur(6))
    edge = Image.new("L", size, 150)
    ImageDraw.Draw(edge).rounded_rectangle((50, 50, size[0] - 51, size[1] - 51), 80, 0)
    paper.paste((104, 62, 28), (0, 0), edge.filter(ImageFilter.GaussianBlur(44)))
    pen = ImageDraw.Draw(paper)
    bold = ImageFont.truetype(os.path.join(prints.RESOURCES, "fontkryesor-bold.ttf"), 22 * FINE)

    for row, names in enumerate(ROWS):
        for column, name in enumerate(names):
            left, top = ((f + p * n) * FINE for f, p, n in zip(FIRST, PITCH, (column, row)))
            width, height = (side * FINE for side in SQUARE)
            corners = Image.new("L", (width, height))
            ImageDraw.Draw(corners).rounded_rectangle((0, 0, width - 1, height - 1), 8 * FINE, 255)
            paper.paste(sea(seas[name], (width, height)), (left, top), corners)
            pen.rounded_rectangle((left, top, left + width, top + height), 8 * FINE, outline=INK,
                                  width=3 * FINE)
            pen.text((left + 10 * FINE, top + 5 * FINE), name, (250, 236, 202), bold,
                     stroke_width=2 * FINE, stroke_fill=INK)
    rose(pen, (80 * FINE, 880 * FINE), 58 * FINE)
    return paper.resize(SIZE, Image.LANCZOS)


if __name__ == "__main__":
    prints.save("World/worldmap", chart(), 255)
