"""Shows a sheet at game sizes on dark and bright sea.

`python3 tools/art/contact.py SHEET.png OUT.png [FRAME ...]`
"""

import json
import sys

from PIL import Image

SEAS = ((10, 34, 52), (64, 168, 190))


def contact(sheet, frames, wanted, sizes=(192, 64)):
    names = wanted or list(frames)
    wide = min(12, len(names))
    strips = []
    for size in sizes:
        for sea in SEAS:
            strip = Image.new("RGBA", (size * wide, size * -(-len(names) // wide)), (*sea, 255))
            for i, name in enumerate(names):
                x, y, w, h = frames[name]["rect"]
                strip.alpha_composite(
                    sheet.crop((x, y, x + w, y + h)).resize((size, size), Image.LANCZOS),
                    (i % wide * size, i // wide * size))
            strips.append(strip)
    page = Image.new("RGB", (max(s.width for s in strips), sum(s.height for s in strips)))
    top = 0
    for strip in strips:
        page.paste(strip.convert("RGB"), (0, top))
        top += strip.height
    return page


if __name__ == "__main__":
    with open(sys.argv[1].replace(".png", ".json")) as numbers:
        contact(
            Image.open(sys.argv[1]).convert("RGBA"),
            json.load(numbers)["frames"], sys.argv[3:]).save(sys.argv[2])
