"""Where finished pictures go: single files, sheets of frames, and the numbers that belong to
them."""

import json
import math
import os
import subprocess

from PIL import Image

RESOURCES = os.path.normpath(os.path.join(os.path.dirname(__file__), "../../assets/resources"))


def path(name, ending=".png"):
    """The file of a resource; its folder exists afterwards."""
    file = os.path.join(RESOURCES, name + ending)
    os.makedirs(os.path.dirname(file), exist_ok=True)
    return file


def save(name, picture, colours=0, **numbers):
    """Writes a picture, reduced to a palette of `colours` if that is given, and its numbers if it
    has any."""
    file = path(name)
    picture.save(file, optimize=True)
    if colours:
        subprocess.run([
            "pngquant", "--force", "--skip-if-larger", "--speed", "1", "--output", file,
            str(colours), file
        ], check=False)
    if numbers:
        with open(path(name, ".json"), "w") as out:
            json.dump(numbers, out, separators=(",", ":"))
            out.write("\n")


def save_frames(name, frames, pivot=(0.5, 0.5), colours=256, columns=6, size=1):
    """Packs equally large frames {frame name: picture} into one sheet, shown in this size."""
    width, height = next(iter(frames.values())).size
    columns = min(columns, len(frames))
    sheet = Image.new("RGBA", (width * columns, height * math.ceil(len(frames) / columns)))
    places = {}
    for i, (frame, picture) in enumerate(frames.items()):
        corner = (i % columns * width, i // columns * height)
        sheet.paste(picture, corner)
        places[frame] = {"rect": [*corner, width, height], "pivot": list(pivot)}
    save(name, sheet, colours, pixelsPerUnit=round(100 / size, 1), frames=places)
