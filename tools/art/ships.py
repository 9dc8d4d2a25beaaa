"""Renders the ships: `blender -b -P tools/art/ships.py -- [set ...]`, all sets without a name.

A ship is a row of FLEET. Its model is built anew for each heading, because the yards are braced so
that the sails show well from there.
"""

import math
import os
import sys
from dataclasses import dataclass, replace

sys.path.insert(0, os.path.dirname(os.path.abspath(__file__)))

import numpy as np
from mathutils import Matrix
from PIL import Image, ImageDraw, ImageFilter

import emblems
import prints
import studio
from studio import Shape, cloth, paint

FRAME = 192
PIVOT = (0.5, 0.35)
HEADINGS = {
    "up": 90,
    "down": 270,
    "left": 180,
    "right": 0,
    "upLeft": 135,
    "upRight": 45,
    "downLeft": 225,
    "downRight": 315
}
# Degrees the yards are turned, so that no sail is seen from its edge.
BRACES = {"left": 38, "right": -38, "upLeft": -24, "upRight": 24, "downLeft": 27, "downRight": -27}

WOOD, DARK_WOOD, PALE_WOOD = (0.20, 0.075, 0.024), (0.055, 0.024, 0.012), (0.42, 0.22, 0.085)
GOLD, IRON, CREAM = (1.0, 0.50, 0.085), (0.05, 0.05, 0.06), (0.86, 0.73, 0.50)


@dataclass
class Ship:
    """What tells one ship from another. Lengths in world units, colours in linear light."""
    length: float = 1.30
    beam: float = 0.42
    side: float = 0.17  # height of the hull amidships
    stern: float = 0.065  # height of the quarterdeck above that
    masts: tuple = ((0.56, 1.22, 2),
                   )  # place from stern (0) to bow (1), height, number of square sails
    sail_width: float = 0.74
    sail: tuple = CREAM
    emblem: str = "compass"
    ink: tuple = (0.02, 0.22, 0.27)
    pattern: str = ""  # "stripes", "patches" or "chart"
    hull: tuple = WOOD
    band: tuple = (0.03, 0.27, 0.31)
    trim: tuple = PALE_WOOD
    gold: int = 0  # 0 none, 1 figurehead and lantern, 2 rails, 3 everything that can shine
    guns: int = 3
    gun_rows: int = 1
    tatters: float = 0.0
    clear: float = 1.0  # below 1 the ship is a see-through ghost
    glow: float = 0.0
    spirit: tuple = ()  # colour that a ghost's hull shines in
    horns: bool = False  # a monster of a ship


def printed_sail(ship, torn, seed=3):
    """The cloth of a square sail: seams, reef points, its emblem, and the marks of its life."""
    size = 384
    to_screen = lambda colour: tuple(int(255 * min(1, c)**(1 / 2.2)) for c in colour)
    picture = Image.new("RGB", (size, size), to_screen(ship.sail))
    pen = ImageDraw.Draw(picture)
    shade = to_screen([c * 0.62 for c in ship.sail])
    dice = np.random.default_rng(seed)
    if ship.pattern == "stripes":
        for left in (0.06, 0.80):
            pen.rectangle((size * left, 0, size * (left + 0.14), size), fill=to_screen(ship.ink))
    if ship.pattern == "patches":
        for _ in range(13):
            x, y, w, h = dice.integers([0, 0, 45, 45], [size - 60, size - 60, 110, 110])
            tone = dice.choice([0.35, 0.55, 1.5])
            tint = dice.choice([[1, 1, 1], [1.3, 0.9, 0.6], [0.7, 0.9, 1.1]])
            pen.rectangle((x, y, x + w, y + h), fill=to_screen(np.array(ship.sail) * tone * tint),
                          outline=shade, width=4)
    if ship.pattern == "chart":
        for i in range(1, 7):
            pen.line((0, size * i / 7, size, size * i / 7), fill=to_screen((0.25, 0.13, 0.05)),
                     width=3)
            pen.line((size * i / 7, 0, size * i / 7, size), fill=to_screen((0.25, 0.13, 0.05)),
                     width=3)
        for x, y, r in ((70, 80, 60), (300, 300, 75), (330, 60, 45), (60, 320, 50)):
            coast = [(x + r * (1 + 0.3 * dice.standard_normal()) * math.cos(a), y + r * math.sin(a))
                     for a in np.linspace(0, 6.3, 14)]
            pen.polygon(coast, fill=to_screen((0.22, 0.36, 0.13)), outline=to_screen(
                (0.2, 0.1, 0.04)))
    for i in range(1, 7):
        pen.line((size * i / 7, 0, size * i / 7, size), fill=shade, width=2)
    pen.line((0, size * 0.16, size, size * 0.16), fill=shade, width=4)
    if ship.emblem:
        side = int(size * 0.62)
        mark = emblems.sign(ship.emblem, side)
        picture.paste(to_screen(ship.ink), ((size - side) // 2, int(size * 0.22)), mark)
    edge = Image.new("L", (size, size), 255)
    ImageDraw.Draw(edge).rectangle((5, 5, size - 6, size - 6), fill=0)
    picture.paste(shade, (0, 0), edge)

    noise = Image.fromarray(dice.integers(0, 255, (7, 7), np.uint8)).resize((size, size),
                                                                            Image.BICUBIC)
    grime = np.asarray(noise, np.float32)[..., None] / 255
    pixels = np.asarray(picture, np.float32) * (0.90 + 0.12 * grime)
    alpha = np.full((size, size), 255.0)
    if torn:
        fine = Image.fromarray(dice.integers(0, 255, (14, 14), np.uint8)).resize((size, size),
                                                                                 Image.BICUBIC)
        height = np.linspace(-0.55, 0.35, size)[:, None]  # most damage at the foot
        holes = np.asarray(fine, np.float32) / 255 + height * 0.7 > 1.12 - torn
        pixels[np.asarray(Image.fromarray(holes).filter(ImageFilter.MaxFilter(13)))] *= 0.35
        alpha[holes] = 0
    return Image.fromarray(np.dstack([np.clip(pixels, 0, 255), alpha]).astype(np.uint8), "RGBA")


def foam_print():
    """Foam along the hull: dense at the planks (bottom), broken and gone further out."""
    dice = np.random.default_rng(8)
    noise = Image.fromarray(dice.integers(0, 255, (8, 64), np.uint8)).resize((512, 64),
                                                                             Image.BICUBIC)
    out = np.linspace(1, 0, 64)[:, None]
    alpha = np.clip(
        (np.asarray(noise, np.float32) / 255 + 0.50 - out * 1.2) * 2.0, 0, 0.8) * (1 - out)**0.5
    white = np.full((64, 512, 3), (224, 243, 247), np.float32)
    return Image.fromarray(np.dstack([white, alpha * 255]).astype(np.uint8), "RGBA")


class Shipyard:
    """Builds one ship, bow to the right, in one state: sails "set", "lowered" or "damaged"."""

    def __init__(self, ship, state, brace, flutter):
        self.ship, self.state, self.flutter = ship, state, flutter
        self.brace = math.radians(brace)
        self.model = Shape("ship")
        tint = lambda colour: tuple(np.array(colour) * 0.35 + np.array(ship.spirit) * 0.65
                                   ) if ship.spirit else colour
        if state == "damaged":
            tint = lambda colour: tuple(c * 0.55 for c in colour)
        ghost = dict(glow=ship.glow)
        self.wood = paint("hull", tint(ship.hull), **ghost)
        self.dark = paint("dark", tint(DARK_WOOD), **ghost)
        self.deck = paint("deck", tint(PALE_WOOD), grain_size=(2, 60, 2), **ghost)
        self.band = paint("band", tint(ship.band), **ghost)
        self.spar = paint("spar", tint((0.33, 0.17, 0.07)), **ghost)
        self.iron = paint("iron", IRON, rough=0.4, metal=0.5)
        shine = dict(rough=0.32, metal=0.6, grain=0.1, glow=0.14, occlusion=0.3)
        trim = paint("trim", tint(ship.trim), **ghost)
        self.gold = paint("gold", GOLD, **shine) if ship.gold else trim
        self.rail = self.gold if ship.gold >= 2 else trim
        self.lamp = paint("lamp", (1.0, 0.62, 0.20), glow=0.9)
        torn = {"damaged": 0.46, "set": ship.tatters}.get(state, 0)
        self.sail = cloth("sail", printed_sail(ship, torn), ship.glow)
        self.plain = cloth("plain", printed_sail(replace(ship, emblem=""), torn, 5), ship.glow)

    def build(self):
        self._hull()
        self._deck_things()
        for number, mast in enumerate(self.ship.masts):
            self._mast(number, *mast)
        self._bow_and_stern()
        if self.ship.horns:
            self._horns()
        if self.state == "damaged":
            self._fire()
        return self.model.build()

    def _half_width(self, s):
        """Half the beam at the rail; s runs from the stern (0) to the bow (1)."""
        b = self.ship.beam / 2
        if s > 0.42:
            return b * max(0, 1 - ((s - 0.42) / 0.58)**2.5)**0.8
        return b * (1 - 0.38 * ((0.42 - s) / 0.42)**2)

    def _rail_height(self, s):
        sheer = 0.62 * max(0, (s - 0.40) / 0.60)**2 + 0.48 * max(0, (0.45 - s) / 0.45)**2
        step = self.ship.stern if s < 0.29 else 0.25 * self.ship.stern if s > 0.80 else 0
        return self.ship.side * (1 + sheer) + step

    def _point(self, s, v, side):
        """A point of the planking; v runs from the water (0) to the rail (1)."""
        length = self.ship.length
        overhang = 0.80 + 0.20 * v if s > 0.5 else 0.84 + 0.16 * v
        x = (s - 0.5) * length * overhang
        bulge = 0.80 + 0.42 * v - 0.24 * v * v if s < 0.75 else 0.80 + 0.20 * v
        return (x, side * self._half_width(s) * bulge, v * self._rail_height(s))

    def _hull(self):
        stations = sorted([i / 22 for i in range(23)] + [0.289, 0.291, 0.799, 0.801])
        levels = [0, 0.14, 0.30, 0.44, 0.50, 0.74, 0.80, 0.93, 1.0]
        planks = [
            self.dark, self.wood, self.wood, self.rail, self.band, self.rail, self.wood, self.rail
        ]
        for side in (-1, 1):
            rows = [[self._point(s, v, side) for s in stations] for v in levels]
            self.model.sheet(rows, lambda r, c: planks[r], smooth=False)
            inner = [[(x, y * 0.88, z) for x, y, z in rows[-1]],
                     [(x, y * 0.88, z * 0.80) for x, y, z in rows[-1]]]
            self.model.sheet([rows[-1], inner[0]], self.rail, smooth=False)
            self.model.sheet(inner, self.wood, smooth=False)
        floor = [[(x, side * y * 0.88, z * 0.80) for x, y, z in rows[-1]] for side in (-1, 1)]
        self.model.sheet(floor, self.deck, smooth=False)
        transom = [[self._point(0, v, side) for side in (-1, -0.4, 0.4, 1)] for v in levels]
        self.model.sheet(transom, lambda r, c: planks[r], smooth=False)

        ship, s0 = self.ship, 0.22
        for row in range(ship.gun_rows):
            v = 0.62 - 0.34 * row
            for i in range(ship.guns):
                s = s0 + (0.80 - s0) * (i + 0.5) / ship.guns
                for side in (-1, 1):
                    x, y, z = self._point(s, v, side)
                    self.model.box((x, y, z), (0.042, 0.020, 0.038), self.dark)
                    self.model.tube((x, y, z), (x, y + side * 0.045, z), 0.012, self.iron)
        x, y, z = self._point(0, 0.70, 1)
        for i in (-1, 0, 1):
            self.model.box((x - 0.004, i * y * 0.55, z), (0.016, y * 0.38, 0.040), self.lamp)
        if ship.gold >= 2:
            self.model.box((x - 0.01, 0, z + 0.035), (0.03, y * 1.9, 0.014), self.gold)
            self.model.box((x - 0.01, 0, z - 0.035), (0.03, y * 1.9, 0.014), self.gold)

    def _deck_things(self):
        floor = self.ship.side * 0.82
        length = self.ship.length
        self.model.box((0.16 * length, 0, floor + 0.015), (0.10, 0.10, 0.03), self.dark)
        self.model.box((-0.08 * length, 0, floor + 0.02), (0.12, 0.13, 0.04), self.wood)
        self.model.box((-0.08 * length, 0, floor + 0.043), (0.09, 0.10, 0.01), self.iron)
        top = self._rail_height(0.1) * 0.82
        self.model.tube((-0.30 * length, 0, top), (-0.30 * length, 0, top + 0.07), 0.012, self.wood)
        self.model.tube((-0.31 * length, 0, top + 0.07), (-0.29 * length, 0, top + 0.07), 0.045,
                        self.rail, sides=10)

    def _mast(self, number, place, height, sails):
        x, model = (place - 0.5) * self.ship.length, self.model
        if self.state == "damaged" and number == len(self.ship.masts) - 1:
            height, sails = height * 0.72, max(1, sails - 1)
        model.tube((x, 0, 0.08), (x, 0, height), 0.022, self.spar, 0.011)
        for side in (-1, 1):
            for step in (-0.07, 0.0, 0.07):
                rail = self._point(min(0.95, place + step - 0.03), 1, side)
                model.tube(rail, (x, 0, height * 0.74), 0.0045, self.dark, sides=4)
        model.turned([(0.02, -0.02), (0.045, 0.015), (0.045, 0.03), (0.0, 0.03)], self.wood, 10,
                     (x, 0, height * 0.72))
        self._pennant(x, height)

        foot = self.ship.side + 0.13
        room = height - 0.06 - foot
        shares = {1: (1,), 2: (0.60, 0.40), 3: (0.44, 0.33, 0.23)}[sails]
        widths = (1.0, 0.80, 0.58)
        scale = self.ship.sail_width * min(
            1, 0.35 + 0.65 * height / max(m[1] for m in self.ship.masts))
        turn = Matrix.Translation((x, 0, 0)) @ Matrix.Rotation(self.brace, 4, "Z")
        for i, share in enumerate(shares):
            low, high = foot, foot + room * share
            foot = high + 0.012
            model.at = turn
            self._square_sail(i, low, high, scale * widths[i] * 1.08,
                              scale * widths[i] * (0.92 if i else 0.95))
            model.at = Matrix()

    def _square_sail(self, order, low, high, bottom, top):
        model = self.model
        model.tube((0.02, -top * 0.55, high), (0.02, top * 0.55, high), 0.013, self.spar)
        if self.state == "lowered":
            for i in range(9):
                y = (i - 4) / 9 * top
                model.ball((0.03, y, high - 0.028), 0.040, self.plain, (0.75, 1.4, 0.80), 6)
            return
        depth = 0.42 * (high - low) * (1 + 0.16 * self.flutter) + 0.03
        rows = []
        for r in range(13):
            v = r / 12
            width = bottom + (top - bottom) * v
            bulge = math.sin(math.pi * (0.12 + 0.88 * v))**0.8
            rows.append([(0.03 + depth * bulge * (1 - 0.75 * (2 * c / 12 - 1)**2),
                          (c / 12 - 0.5) * width * (1 - 0.05 * bulge), low + (high - low) * v +
                          0.10 * (high - low) * (1 - v)**2 * (1 - (2 * c / 12 - 1)**2))
                         for c in range(13)])
        model.sheet(rows, self.sail if order == 0 else self.plain)

    def _pennant(self, x, height):
        rows = [[(x - 0.24 * c / 8, 0.022 * math.sin(c * 1.1 + 2 * self.flutter) + 0.04 * c / 8,
                  height + (0.035 if r else -0.035) * (1 - c / 9))
                 for c in range(9)]
                for r in (0, 1)]
        self.model.sheet(rows, paint("flag", self.ship.ink, glow=0.25, occlusion=0))
        self.model.ball((x, 0, height + 0.01), 0.02, self.gold, steps=5)

    def _bow_and_stern(self):
        ship, model = self.ship, self.model
        bow = ship.length / 2
        rise = self._rail_height(1)
        tip = (bow + 0.17, 0, rise + 0.11)
        model.tube((bow - 0.12, 0, rise - 0.03), tip, 0.019, self.spar, 0.009)
        fore_x, fore_height = (ship.masts[-1][0] - 0.5) * ship.length, ship.masts[-1][1]
        if self.state != "damaged":
            model.tube(tip, (fore_x, 0, fore_height * 0.95), 0.0045, self.dark, sides=4)
        sway = 0.07 * (1 if self.brace <= 0 else -1)
        if self.state != "lowered":
            self._triangle((bow + 0.14, 0, rise + 0.14), (fore_x + 0.16, 0, fore_height * 0.66),
                           (fore_x + 0.26, sway, rise + 0.08), sway)
        if ship.gold:
            stem = self._point(1, 0.80, 1)
            model.ball((stem[0] + 0.01, 0, stem[2]), 0.040, self.gold, (1.3, 0.7, 1.3), 7)
        for side in ((-1, 1) if ship.gold >= 2 else (0,)):
            x, y, z = self._point(0, 1, side)
            model.tube((x, y * 0.8, z), (x - 0.02, y * 0.8, z + 0.06), 0.007, self.iron, sides=5)
            model.ball((x - 0.02, y * 0.8, z + 0.075), 0.024, self.lamp, (1, 1, 1.3), 5)

        # The fore-and-aft sail behind the last mast keeps the ship readable from the side.
        x, height, _ = ship.masts[0]
        x = (x - 0.5) * ship.length - 0.02
        low, reach = self._rail_height(0.1) + 0.09, min(0.46, x + ship.length / 2 + 0.06)
        swing = math.sin(math.radians(16)) * (1 if self.brace <= 0 else -1)
        boom = (x - reach, reach * swing, low)
        gaff = (x - reach * 0.72, reach * swing * 0.9, min(height * 0.86, low + 0.68))
        throat = (x, 0, min(height * 0.66, low + 0.50))
        model.tube((x, 0, low), boom, 0.012, self.spar)
        if self.state == "lowered":
            for i in range(6):
                t = (i + 0.5) / 6
                model.ball((x - reach * t, reach * swing * t, low + 0.035), 0.042, self.plain,
                           (1.3, 0.8, 0.8), 6)
            return
        model.tube(throat, gaff, 0.011, self.spar)
        corners = [np.array(p) for p in ((x, 0, low + 0.02), boom, throat, gaff)]
        rows = []
        for r in range(9):
            v = r / 8
            start, end = corners[0] + (corners[2] - corners[0]) * v, corners[1] + (corners[3] -
                                                                                   corners[1]) * v
            rows.append([
                tuple(start + (end - start) * (c / 8) +
                      np.array((0, 0.07 * math.copysign(1, swing) * math.sin(math.pi * c / 8) *
                                math.sin(math.pi * (0.15 + 0.7 * v)), 0))) for c in range(9)
            ])
        model.sheet(rows, self.plain)

    def _horns(self):
        bone, eye = paint("bone", (0.72, 0.62, 0.42)), paint("eye", (1.0, 0.25, 0.02), glow=2.5)
        for side in (-1, 1):
            for i in range(7):
                x, y, z = self._point(0.12 + 0.12 * i, 1, side)
                self.model.tube((x, y, z - 0.02), (x - 0.04, y + side * 0.07, z + 0.11), 0.022,
                                bone, 0.002, 6)
            x, y, z = self._point(0.93, 0.8, side)
            self.model.ball((x, y, z), 0.035, eye, steps=6)
            self.model.tube((x, y, z + 0.06), (x + 0.20, y + side * 0.10, z + 0.20), 0.035, bone,
                            0.003, 7)

    def _fire(self):
        flame, ember = paint("flame", (1.0, 0.30, 0.03), glow=1.1,
                             occlusion=0), paint("ember", (1.0, 0.62, 0.12), glow=1.5, occlusion=0)
        for x, y, size in ((-0.30, 0.05, 1.0), (0.10, -0.08, 1.2), (0.30, 0.06, 0.8)):
            x, z = x * self.ship.length, self.ship.side
            lick = 0.02 * self.flutter
            self.model.tube((x, y, z), (x - 0.03 - lick, y, z + 0.17 * size), 0.045 * size, flame,
                            0.003, 7)
            self.model.tube((x + 0.035, y, z), (x + 0.04 + lick, y, z + 0.10 * size), 0.030 * size,
                            flame, 0.002, 6)
            self.model.tube((x, y - 0.02, z), (x - 0.01, y - 0.02, z + 0.09 * size), 0.030 * size,
                            ember, 0.002, 6)

    def _triangle(self, tack, head, clew, belly):
        tack, head, clew = (np.array(p) for p in (tack, head, clew))
        rows = []
        for r in range(9):
            v = r / 8
            start, end = tack + (head - tack) * v, clew + (head - clew) * v
            rows.append([
                tuple(start + (end - start) * (c / 8) +
                      np.array((0.02, belly, 0)) * math.sin(math.pi * c / 8) * (1 - v))
                for c in range(9)
            ])
        self.model.sheet(rows, self.plain)


def foam(ship):
    """White water around the hull, widest at the bow."""
    shape = Shape("foam")
    yard = Shipyard(ship, "set", 0, 0)
    ring = [(s / 30, -1) for s in range(31)] + [(s / 30, 1) for s in range(30, -1, -1)]
    rows = []
    for out in (0, 0.5, 1):
        row = []
        for s, side in ring:
            x, y, _ = yard._point(s, 0, side)
            spread = out * (0.09 + 0.07 * s**3)
            row.append((x * (1 + out * 0.12), y * 0.96 + side * spread, 0.003))
        rows.append(row)
    shape.sheet(rows, cloth("foam", foam_print()), closed=True)
    return shape.build()


def photograph(ship, state, heading, second=False, size=FRAME, samples=20):
    """One frame: the ship on the water, its waterline at the pivot."""
    studio.clear()
    hull = Shipyard(ship, state, BRACES.get(heading, 0), int(second)).build()
    turn = Matrix.Rotation(math.radians(HEADINGS[heading]), 4, "Z")
    roll = Matrix.Rotation(math.radians(9 if state == "damaged" else 2.0 * second), 4, "X")
    hull.matrix_world = turn @ Matrix.Translation((0, 0, -0.03 if state == "damaged" else 0)) @ roll
    water = foam(ship)
    water.matrix_world, water["flat"] = turn, True
    picture = studio.photograph(size, size, PIVOT, samples, zoom=size / FRAME)
    return thinned(picture, ship.clear) if ship.clear < 1 else picture


def thinned(picture, clear):
    """Lets the sea show through a ghost, most near the water."""
    pixels = np.asarray(picture, np.float32).copy()
    pixels[..., 3] *= clear * np.linspace(1.15, 0.75, picture.height)[:, None]
    return Image.fromarray(np.clip(pixels, 0, 255).astype(np.uint8), "RGBA")


BRIG = Ship(length=1.38, beam=0.44, side=0.18, guns=4, sail_width=0.66,
            masts=((0.32, 1.18, 2), (0.68, 1.26, 2)))
FRIGATE = Ship(length=1.48, beam=0.45, side=0.20, stern=0.085, guns=6, sail_width=0.64,
               masts=((0.20, 1.06, 2), (0.48, 1.32, 3), (0.78, 1.13, 2)))
LINER = Ship(length=1.54, beam=0.50, side=0.26, stern=0.11, guns=7, gun_rows=2, sail_width=0.70,
             masts=((0.19, 1.09, 2), (0.48, 1.34, 3), (0.79, 1.13, 3)))

WHITE, BLACK = (0.84, 0.84, 0.80), (0.018, 0.018, 0.025)
RED, NAVY = (0.42, 0.022, 0.020), (0.018, 0.045, 0.20)
YELLOW = (0.82, 0.47, 0.07)
DIRTY = dict(hull=(0.07, 0.04, 0.025), trim=(0.16, 0.10, 0.06), tatters=0.34)

# Sail colour and emblem tell ships apart at a glance, then the hull; the dirty browns belong to
# computer ships.
# Size tells rank.
SIZES = {"EliteSpriteSets/new_player": 0.9,
         **{f"EliteSpriteSets/elite_{level}": 1.15 for level in range(6, 11)}}
FLEET = {
    "EliteSpriteSets/new_player": Ship(),
    "EliteSpriteSets/elite_1": replace(BRIG, sail=RED, emblem="swords", ink=CREAM, band=RED),
    "EliteSpriteSets/elite_2": replace(BRIG, sail=(0.025, 0.10, 0.38), emblem="anchor", ink=WHITE,
                                       band=NAVY, gold=1),
    "EliteSpriteSets/elite_3": replace(BRIG, sail=(0.03, 0.20, 0.065), emblem="star", ink=YELLOW,
                                       band=(0.02, 0.16, 0.05), gold=1, guns=5, length=1.42),
    "EliteSpriteSets/elite_4": replace(FRIGATE, sail=(0.72, 0.19, 0.025), emblem="flame", ink=BLACK,
                                       band=(0.5, 0.09, 0.01), gold=1),
    "EliteSpriteSets/elite_5": replace(FRIGATE, sail=YELLOW, emblem="sun", ink=(0.35, 0.02, 0.01),
                                       band=(0.35, 0.02, 0.01), gold=1),
    "EliteSpriteSets/elite_6": replace(FRIGATE, sail=(0.035, 0.035, 0.045), emblem="trident",
                                       ink=(0.75, 0.80, 0.85), band=BLACK, hull=(0.06, 0.03, 0.025),
                                       gold=2),
    "EliteSpriteSets/elite_7": replace(FRIGATE, sail=WHITE, emblem="cross", ink=RED, band=RED,
                                       gold=2, side=0.22),
    "EliteSpriteSets/elite_8": replace(LINER, sail=(0.025, 0.34, 0.37), emblem="wave", ink=WHITE,
                                       band=(0.02, 0.30, 0.33), gold=2),
    "EliteSpriteSets/elite_9": replace(LINER, sail=WHITE, emblem="diamond", ink=(0.02, 0.07, 0.36),
                                       pattern="stripes", band=NAVY, hull=(0.03, 0.045, 0.11),
                                       gold=3),
    "EliteSpriteSets/elite_10": replace(LINER, sail=YELLOW, emblem="crown", ink=RED,
                                        pattern="stripes", band=RED, hull=(0.30, 0.10, 0.03),
                                        gold=3),
    "EliteSpriteSets/ghost_ship": replace(FRIGATE, sail=(0.50, 0.88, 0.62), emblem="skull",
                                          ink=(0.04, 0.22, 0.12), tatters=0.25, clear=0.74,
                                          glow=0.22, spirit=(0.30, 0.72, 0.45)),
    "EliteSpriteSets/ghost_ship2": replace(FRIGATE, sail=(0.36, 0.14, 0.66), emblem="eye",
                                           ink=(0.92, 0.75, 1.0), tatters=0.25, clear=0.80,
                                           glow=0.22, spirit=(0.22, 0.09, 0.48)),
    "EliteSpriteSets/raidmap_desing": replace(BRIG, sail=(0.78, 0.58, 0.30), emblem="route",
                                              ink=(0.62, 0.02, 0.01), pattern="chart",
                                              band=(0.55, 0.36, 0.15), gold=1),
    "EliteSpriteSets/rat_pack": replace(BRIG, sail=(0.28, 0.28, 0.29), emblem="rat",
                                        ink=(0.03, 0.03, 0.035), pattern="patches",
                                        band=(0.16, 0.16, 0.17), hull=(0.11, 0.08, 0.06)),
    "Npc/sloop": Ship(sail=(0.30, 0.17, 0.085), emblem="skull", ink=(0.80, 0.70, 0.52),
                      band=(0.20, 0.05, 0.02), **DIRTY),
    "Npc/brig": replace(BRIG, sail=(0.24, 0.085, 0.045), emblem="swords", ink=(0.75, 0.62, 0.42),
                        band=(0.12, 0.03, 0.02), **DIRTY),
    "Npc/frigate": replace(FRIGATE, sail=(0.13, 0.085, 0.065), emblem="skull",
                           ink=(0.70, 0.58, 0.40), band=(0.22, 0.03, 0.015), **DIRTY),
    "Npc/tropical": replace(BRIG, sail=(0.34, 0.27, 0.10), emblem="palm", ink=(0.05, 0.09, 0.02),
                            band=(0.14, 0.19, 0.04), **DIRTY),
    "Npc/admiral": replace(LINER, sail=(0.15, 0.03, 0.025), emblem="skull", ink=(0.92, 0.66, 0.26),
                           band=(0.20, 0.02, 0.01), gold=2, **DIRTY),
    "Npc/leviathan": replace(LINER, sail=(0.07, 0.13, 0.07), emblem="eye", ink=(0.95, 0.36, 0.04),
                             band=(0.05, 0.12, 0.07), horns=True, **{
                                 **DIRTY, "hull": (0.035, 0.07, 0.05)
                             }),
}

# Computer ships that quests show as icons.
QUEST_TARGETS = {"Npc/tropical": "iconsmap/PirateTropical", "Npc/sloop": "5_iconship_bmpref0"}


def frames(ship, other):
    """All 24 frames; those with the prefix `other` show the ship's second state."""
    names = [
        "up1", "up2", "down1", "down2", "left1", "left2", "right1", "right2", "upLeft", "upRight",
        "downLeft", "downRight"
    ]
    states = {"": "set", other: "lowered" if other == "low_" else "damaged"}
    return {
        prefix + name: photograph(ship, state, name.rstrip("12"), name.endswith("2"))
        for prefix, state in states.items() for name in names
    }


def portraits(name, ship):
    """The ship in large for its page, and as an icon."""
    short = name.split("/")[1]
    large = photograph(ship, "set", "downRight", size=512, samples=8)
    page = {"new_player": "New_Player"}.get(short, short.replace("elite_", ""))
    if name.startswith("Elite") and short not in ("raidmap_desing", "rat_pack"):
        prints.save(f"EliteSpriteSets/EliteSpriteImage/{page}/1", large, 256)
    ink = large.getchannel("A").point(lambda a: 255 * (a > 150)).getbbox()
    side = max(ink[2] - ink[0], ink[3] - ink[1]) + 8
    left, top = (ink[0] + ink[2] - side) // 2, (ink[1] + ink[3] - side) // 2
    prints.save(QUEST_TARGETS.get(name, f"EliteIcons/{short}"),
                large.crop((left, top, left + side, top + side)).resize((128, 128), Image.LANCZOS),
                256)


if __name__ == "__main__":
    for name in sys.argv[sys.argv.index("--") + 1:] if "--" in sys.argv else FLEET:
        ship, other = FLEET[name], "dmg_" if name.startswith("Npc/") else "low_"
        prints.save_frames(name, frames(ship, other), PIVOT, size=SIZES.get(name, 1))
        if other == "low_" or name in QUEST_TARGETS:
            portraits(name, ship)
