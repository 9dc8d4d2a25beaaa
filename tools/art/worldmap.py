"""Draws the chart of the twenty seas from the scene, where every island lies.

`python3 tools/art/worldmap.py`
"""

import json
import os

import numpy as np
from PIL import Image, ImageChops, ImageDraw, ImageFilter, ImageFont

import prints
import relief
import seas

COLUMNS, ROWS, CELL = 4, 5, (400, 200)
SEA = 60  # world units from edge to edge
PITCH = 150
INK = (74, 42, 20)


def chart():
    with open(os.path.join(prints.RESOURCES, "../scenes/world.json")) as scene:
        maps = [
            thing for thing in json.load(scene)["objects"]
            if any(part["name"] == "sea" for part in thing.get("children", ()))
        ]
    size = (COLUMNS * CELL[0], ROWS * CELL[1])
    page = Image.new("RGBA", size)
    for sea in maps:
        column, row = (round(axis / PITCH) for axis in sea["position"][:2])
        if sea["name"].count("-") == 1 and 0 <= column < COLUMNS and 0 <= row < ROWS:
            page.paste(cell(sea), (column * CELL[0], (ROWS - 1 - row) * CELL[1]))

    # The whole chart shares one sheet of old paper: darker at its folds, edges and stains.
    stains = seas.noise(1600, 90, 1, 60, 1.5, 1)[:size[1], :size[0]]
    paper = Image.fromarray(
        np.clip(seas.blend((-2.5, (226, 198, 150)), (1.5, (255, 246, 220)))(stains), 0,
                255).astype(np.uint8)).convert("RGBA")
    page = ImageChops.multiply(page, paper)
    pen = ImageDraw.Draw(page)
    for i in range(1, COLUMNS):
        pen.line((i * CELL[0], 0, i * CELL[0], size[1]), fill=INK, width=1 + 2 * (i == 2))
    for i in range(1, ROWS):
        pen.line((0, i * CELL[1], size[0], i * CELL[1]), fill=INK, width=3)
    edge = relief.rounded(size, (10, 10, size[0] - 11, size[1] - 11), 12)
    page = relief.sunken(page, edge, 10, 0.5, (92, 58, 30))
    frame = relief.cast(
        relief.rounded(size, (0, 0, size[0] - 1, size[1] - 1), 18,
                       (11, 11, size[0] - 12, size[1] - 12), 8), relief.BRASS, 6)
    page.alpha_composite(frame)
    return page


def cell(sea):
    """One sea with its islands, a little larger than life, and its name."""
    parts = {part["name"]: part for part in sea["children"]}
    picture = lambda part: part["components"][0]["sprite"]
    water = Image.open(prints.path(picture(parts["sea"]))).convert("RGBA").resize(
        CELL, Image.LANCZOS)
    water = Image.blend(water, Image.new("RGBA", CELL, (222, 206, 168, 255)), 0.38)
    islands = [part for part in sea["children"] if part["name"].startswith("Island")]
    for island in sorted(islands, key=lambda part: -part["position"][1]):
        land = Image.open(prints.path(picture(island))).convert("RGBA")
        with open(prints.path(picture(island), ".json")) as numbers:
            scale = 7 * island.get("scale", [1])[0] / json.load(numbers)["pixelsPerUnit"]
        land = land.resize((int(land.width * scale), int(land.height * scale)), Image.LANCZOS)
        x = CELL[0] * (0.5 + island["position"][0] / SEA) - land.width / 2
        y = CELL[1] * (0.5 - island["position"][1] / SEA) - land.height / 2
        layer = Image.new("RGBA", CELL)
        layer.paste(land, (int(x), int(y)))
        water.alpha_composite(layer)
    label = Image.new("L", CELL)
    ImageDraw.Draw(label).text((20, 14), sea["name"], 255,
                               ImageFont.truetype(prints.path("fontkryesor-bold", ".ttf"), 24))
    water.paste((250, 234, 196), (0, 0),
                label.filter(ImageFilter.GaussianBlur(4)).point(lambda a: min(210, a * 3)))
    water.paste(INK, (0, 0), label)
    return water


if __name__ == "__main__":
    prints.save("World/worldmap", chart(), 256)
