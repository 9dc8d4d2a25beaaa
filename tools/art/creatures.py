"""Renders what swims, drifts and stands guard.

`blender -b -P tools/art/creatures.py -- [name ...]`
"""

import math
import os
import sys
from dataclasses import replace

sys.path.insert(0, os.path.dirname(os.path.abspath(__file__)))

import numpy as np
from mathutils import Matrix, Vector
from PIL import Image, ImageDraw, ImageFilter

import icons
import prints
import ships
import studio
from studio import Shape, paint


def place(shape, x=0, y=0, z=0, turn=0, tilt=0, size=1.0):
    """Moves the following parts; `tilt` lifts the side that looks to +x."""
    shape.at = Matrix.Translation(
        (x, y, z)) @ Matrix.Rotation(math.radians(turn), 4, "Z") @ Matrix.Rotation(
            math.radians(-tilt), 4, "Y") @ Matrix.Scale(size, 4)


def hose(shape, points, radii, material, sides=12, belly=None):
    """A bent body through `points`; `belly` is the material of its underside."""
    points = [Vector(p) for p in points]
    rows = []
    for i, point in enumerate(points):
        along = (points[min(i + 1, len(points) - 1)] - points[max(i - 1, 0)]).normalized()
        across = along.cross(Vector((0, 0,
                                     1)) if abs(along.z) < 0.95 else Vector((0, 1,
                                                                             0))).normalized()
        up = across.cross(along)
        rows.append([
            point + (across * math.cos(a) + up * math.sin(a)) * float(radii[i])
            for a in np.linspace(0, 2 * math.pi, sides, endpoint=False).tolist()
        ])
    shape.sheet(rows, (lambda r, c: belly if c >= sides * 0.58 and c < sides * 0.92 else material)
                if belly else material, closed=True)


def orca(shape, x, y, turn, tilt, depth, size=1.0):
    black, white = paint("orca", (0.018, 0.022, 0.03), rough=0.22,
                         grain=0.1), paint("white", (0.82, 0.85, 0.86), rough=0.3, grain=0.04)
    place(shape, x, y, depth, turn, tilt, size)
    along = np.linspace(0, 1, 18)
    spine = [(-0.72 + 1.44 * t, 0, 0.16 * math.sin(math.pi * t) - 0.05) for t in along]
    girth = [
        0.02 + 0.21 * math.sin(math.pi * min(1, t * 0.93 + 0.02))**0.75 * (0.45 + 0.55 * t**0.5)
        for t in along
    ]
    hose(shape, spine, girth, black, 20, white)
    for side in (-1, 1):
        shape.ball((0.50, side * 0.125, 0.10), 0.062, white, (1.6, 0.5, 0.8), 8)
        shape.sheet(
            [[(0.25, side * 0.16, -0.02),
              (0.05, side * 0.42, -0.10)], [(0.10, side * 0.16, -0.02),
                                            (-0.05, side * 0.40, -0.10)]], black)
        shape.sheet([[(-0.68, 0, -0.04),
                      (-0.92, side * 0.26, 0.02)], [(-0.76, 0, -0.04), (-0.98, side * 0.22, 0.02)]],
                    black)
    for d in (-0.015, 0.015):
        shape.quad([(0.10, d, 0.26), (-0.14, d, 0.27), (-0.12, 0, 0.62), (-0.06, 0, 0.60)], black)
    for d in (-1, 1):
        shape.quad([(0.10, 0, 0.26), (-0.02, 0.02 * d, 0.27), (-0.09, 0, 0.62)], black)
        shape.quad([(-0.14, 0, 0.26), (-0.02, 0.02 * d, 0.27), (-0.09, 0, 0.62)], black)


def orcas(shape, variant):
    pods = (((0, -0.15, 200, 16, 0.03, 1.0), (0.42, 0.52, 200, -10, -0.10, 0.8), (-0.50, 0.62, 200,
                                                                                  6, -0.06, 0.7)),
            ((0, 0, -22, 24, 0.06, 1.05), (-0.55, -0.45, -22, -6, -0.10, 0.75),
             (0.5, 0.7, -22, 4, -0.06, 0.75)), ((-0.1, 0.1, 215, -4, -0.04, 1.0), (0.35, -0.55, 215,
                                                                                   22, 0.02, 0.75)))
    for whale in pods[variant]:
        orca(shape, *whale)


def serpent(shape, variant):
    scales = paint("scales", (0.03, 0.30, 0.27), rough=0.30, grain=0.55, grain_size=(16, 16, 16))
    belly, fin = paint("belly", (0.72, 0.62, 0.36),
                       rough=0.5), paint("fin", (0.70, 0.16, 0.26), rough=0.4, grain=0.3, glow=0.08)
    turn = (-28, 205, -60)[variant]
    place(shape, 0, 0, 0, turn, 0, 1.08)
    for x, high, thick in ((-0.78, 0.20, 0.085), (-0.28, 0.36, 0.125)):
        arch = [(x + 0.23 * math.cos(a), 0.05 * math.cos(a), high * math.sin(a) * 1.1 - 0.03)
                for a in np.linspace(math.pi * 1.05, -0.05 * math.pi, 15)]
        hose(shape, arch, [thick] * 15, scales, 14)
        for a, b in zip(arch[2:-2], arch[3:-1]):
            out = Vector(((a[0] - x), 0, a[2])).normalized()
            shape.quad([
                Vector(a) + out * thick * 0.9,
                Vector(b) + out * thick * 0.9,
                Vector(b) + out * (thick + 0.10)
            ], fin)
    neck = [(0.28 + 0.10 * math.sin(3 * t) + 0.22 * max(0, t - 0.75) * 4 * 0.6, 0,
             -0.05 + 0.98 * min(t, 0.86) - 0.12 * max(0, t - 0.86)) for t in np.linspace(0, 1, 18)]
    hose(shape, neck, [0.15 - 0.05 * t for t in np.linspace(0, 1, 18)], scales, 16, belly)
    head = Vector(neck[-1])
    shape.ball(head + Vector((0.10, 0, 0)), 0.14, scales, (1.45, 0.85, 0.75), 14)
    shape.ball(head + Vector((0.22, 0, -0.05)), 0.09, belly, (1.3, 0.85, 0.5), 10)
    for side in (-1, 1):
        shape.ball(head + Vector((0.16, side * 0.095, 0.055)), 0.032,
                   paint("eye", (1, 0.72, 0.05), glow=1.5), steps=7)
        for i in range(5):
            a = 0.5 + 0.55 * i
            tip = head + Vector((-0.14 - 0.12 * math.sin(a), side *
                                 (0.14 + 0.20 * math.sin(a)), 0.30 * math.cos(a)))
            after = head + Vector((-0.14 - 0.12 * math.sin(a + 0.5), side *
                                   (0.10 + 0.12 * math.sin(a + 0.5)), 0.18 * math.cos(a + 0.5)))
            shape.quad([head + Vector((0.02, side * 0.09, 0)), tip, after], fin)


def kraken(shape, variant):
    hide, sucker = paint("hide", (0.34, 0.075, 0.06), rough=0.32, grain=0.45,
                         grain_size=(10, 10, 10)), paint("sucker", (0.80, 0.48, 0.36), rough=0.5)
    plate, rim = paint("plate", (0.10, 0.12, 0.14), rough=0.35, metal=0.6,
                       grain=0.4), paint("rim", (0.75, 0.42, 0.12), rough=0.35, metal=0.6,
                                         glow=0.08)
    place(shape, 0, 0.12, 0, (0, 35, -40)[variant], 0, 1.25)
    shape.ball((0, 0, 0.22), 0.42, hide, (1, 1, 1.15), 18)
    for i in range(4):
        high, wide = 0.26 + 0.125 * i, 0.455 * math.cos(0.30 + 0.30 * i)
        shape.turned([(wide + 0.035, high - 0.04), (wide + 0.02, high + 0.05),
                      (wide - 0.10, high + 0.11)], plate, 26)
        shape.turned([(wide + 0.045, high - 0.05), (wide + 0.05, high - 0.03),
                      (wide + 0.03, high - 0.02)], rim, 26)
    shape.turned([(0.12, 0.70), (0.0, 0.92)], rim, 12)
    place(shape, 0, 0.12, 0, size=1.25)
    for side in (-1, 1):
        shape.ball((side * 0.19, -0.37, 0.17), 0.085, paint("eye", (1, 0.72, 0.05), glow=1.4),
                   (1, 0.7, 1), 10)
        shape.ball((side * 0.19, -0.43, 0.17), 0.035, paint("pupil", (0.01, 0.01, 0.01)),
                   (0.5, 0.5, 1.6), 7)
    for i in range(7):
        angle = 2 * math.pi * (i + 0.5) / 7 + 0.3 * variant
        out, high, curl = 0.66 + 0.10 * math.sin(5 * i + variant), 0.42 + 0.20 * math.cos(
            3 * i + variant), (1 if i % 2 else -1)
        arm = []
        for t in np.linspace(0, 1, 20):
            swing = angle + curl * 0.9 * max(0, t - 0.4)**1.5
            reach = 0.34 + (out - 0.34) * min(1, 1.8 * t) - 0.25 * max(0, t - 0.6)
            arm.append(
                (reach * math.cos(swing), reach * math.sin(swing), -0.06 +
                 high * math.sin(min(t * 1.25, 1.0) * math.pi * 0.62) - 0.26 * max(0, t - 0.72)))
        hose(shape, arm, [0.085 * (1 - 0.88 * t) for t in np.linspace(0, 1, 20)], hide, 10, sucker)


def foam_ring(frame):
    """Water breaking around an animal; eight frames run in a circle."""
    size = (192, 112)
    x, y = np.meshgrid((np.arange(size[0]) - 95.5) / 84, (np.arange(size[1]) - 55.5) / 44)
    angle, far = np.arctan2(y, x), np.hypot(x, y)
    phase = 2 * math.pi * frame / 8
    edge = 0.80 + 0.05 * np.sin(5 * angle + phase) + 0.035 * np.sin(9 * angle - 2 * phase)
    line = np.clip(1 - np.abs(far - edge) / 0.075, 0, 1) * (0.70 + 0.30 * np.sin(7 * angle + phase))
    inner = np.clip(1 - np.abs(far - edge * 0.80) / 0.04, 0, 1) * np.clip(
        np.sin(4 * angle - phase), 0, 1) * 0.6
    alpha = np.clip(line + inner, 0, 1) * 200
    return Image.fromarray(
        np.dstack([np.full((*alpha.shape, 3), (232, 248, 250)), alpha]).astype(np.uint8), "RGBA")


def reef(shape):
    """The rocks that a tower stands on; returns its stone."""
    rock = paint("rock", (0.27, 0.23, 0.19), grain=0.45, grain_size=(5, 5, 5))
    dice = np.random.default_rng(3)
    for i in range(14):
        a = 2 * math.pi * i / 14
        shape.ball((0.50 * math.cos(a), 0.50 * math.sin(a), 0.02), dice.uniform(0.13, 0.22), rock,
                   (1, 1, dice.uniform(0.6, 1.1)), 5)
    return paint("masonry", (0.46, 0.40, 0.32), rough=0.9, grain=0.45, grain_size=(7, 7, 16))


def tower(shape):
    stone, iron, wood = reef(shape), icons.iron(), icons.wood()
    shape.turned([(0.50, -0.05), (0.46, 0.12), (0.40, 0.16), (0.36, 0.80), (0.46, 0.90),
                  (0.46, 1.02), (0.38, 1.02), (0.38, 0.94), (0, 0.94)], stone, 26)
    for i in range(10):
        a = 2 * math.pi * i / 10
        place(shape, 0.42 * math.cos(a), 0.42 * math.sin(a), 1.07, math.degrees(a))
        shape.box((0, 0, 0), (0.09, 0.15, 0.11), stone)
    for angle in (-90, -25, -155, 60):
        place(shape, 0, 0, 0, angle)
        shape.box((0.385, 0, 0.54), (0.05, 0.17, 0.16), wood)
        shape.tube((0.36, 0, 0.54), (0.58, 0, 0.55), 0.055, iron, 0.045, 12)
        shape.tube((0.555, 0, 0.548), (0.585, 0, 0.55), 0.060, icons.gold(), sides=12)
    place(shape)
    shape.tube((0, 0, 0.94), (0, 0, 1.55), 0.014, wood, sides=6)


def ruin(shape):
    """What is left of a sunk tower."""
    stone, char = reef(shape), paint("char", (0.035, 0.028, 0.024), rough=0.95, grain=0.3)
    dice = np.random.default_rng(8)
    shape.turned([(0.50, -0.05), (0.46, 0.10), (0.41, 0.14), (0.39, 0.20), (0.30, 0.20),
                  (0.28, 0.10), (0, 0.08)], stone, 26)
    for i in range(22):
        a = 2 * math.pi * i / 22
        high = 0.10 + 0.34 * max(0, math.sin(a * 1.5 + 0.9))**2 * dice.uniform(0.7, 1.1)
        place(shape, 0.345 * math.cos(a), 0.345 * math.sin(a), 0.18 + high / 2, math.degrees(a))
        shape.box((0, 0, 0), (0.10, 0.112, high), stone)
    for i in range(9):
        far, a = dice.uniform(0.05, 0.62), dice.uniform(0, 2 * math.pi)
        place(shape, far * math.cos(a), far * math.sin(a), 0.12 if far < 0.5 else 0.03,
              dice.uniform(0, 360), dice.uniform(-40, 40))
        shape.box((0, 0, 0), (0.13, 0.11, 0.10), stone)
    place(shape)
    for start, end in (((-0.22, 0.1, 0.1), (0.30, -0.12, 0.62)), ((0.1, 0.2, 0.1), (-0.34, 0, 0.50)),
                       ((0.05, -0.2, 0.1), (0.12, -0.46, 0.36))):
        shape.tube(start, end, 0.035, char, 0.028, 7)


def flag(frame):
    """White, for the game to dye; it flies from where its lower edge meets the pole."""
    studio.clear()
    shape, phase = Shape("flag"), 2 * math.pi * frame / FLAG_FRAMES
    shape.sheet([[(0.46 * t, 0.07 * t**0.6 * math.sin(7 * t - phase), z + 0.025 * t * math.sin(
        5 * t - phase)) for t in np.linspace(0, 1, 13)] for z in (0, 0.16, 0.32)],
                paint("banner", (0.80, 0.78, 0.74), glow=0.25, occlusion=0))
    shape.build()
    return studio.photograph(64, 56, FLAG_PIVOT, 24, shaded=False)


def drifting(shape, number):
    """Flotsam worth picking up."""

    def put(part, *version, **where):
        piece = Shape("piece")
        part(piece, *version)
        thing = piece.build()
        place(shape, **where)
        thing.matrix_world = shape.at

    if number == 1:
        put(icons.chest, z=0.10, turn=14, tilt=9, size=0.52)
    if number == 2:
        put(icons.keg, z=0.12, x=-0.14, turn=20, tilt=62, size=0.42)
        put(icons.keg, False, z=0.05, x=0.19, y=0.20, turn=-50, tilt=75, size=0.34)
    if number == 3:
        put(icons.pearl, z=0.10, size=0.60)
    if number == 4:
        put(icons.chest, z=0.06, x=-0.14, turn=-60, tilt=-12, size=0.42)
        put(icons.keg, z=0.06, x=0.25, y=0.14, turn=30, tilt=20, size=0.34)
    if number == 5:
        crate = Shape("crate")
        crate.box((0, 0, 0), (0.44, 0.44, 0.40), icons.pale_wood())
        for x in (-0.2, 0.2):
            for y in (-0.2, 0.2):
                crate.box((x, y, 0), (0.07, 0.07, 0.43), icons.wood())
        for z in (-0.19, 0.19):
            for x in (-0.22, 0.22):
                crate.box((x, 0, z), (0.04, 0.47, 0.07), icons.wood())
                crate.box((0, x, z), (0.47, 0.04, 0.07), icons.wood())
        crate.build().matrix_world = Matrix.Translation(
            (0, 0, 0.10)) @ Matrix.Rotation(0.5, 4, "Z") @ Matrix.Rotation(0.15, 4, "X")
        put(icons.coins, ((0, 0, 3),), z=0.31, size=0.5)
    if number == 6:
        bottle = Shape("bottle")
        glass = paint("bottle", (0.05, 0.34, 0.16), rough=0.08, glow=0.12, occlusion=0.2)
        place(bottle, -0.14, 0, 0.07, 20, 0, 1.0)
        bottle.tube((-0.24, 0, 0), (0.12, 0, 0), 0.11, glass, sides=18)
        bottle.tube((0.12, 0, 0), (0.22, 0, 0.01), 0.11, glass, 0.045, 18)
        bottle.tube((0.22, 0, 0.01), (0.36, 0, 0.02), 0.045, glass, sides=14)
        bottle.tube((0.35, 0, 0.02), (0.41, 0, 0.025), 0.038, icons.pale_wood(), sides=12)
        bottle.tube((-0.14, 0, 0.07), (0.08, 0, 0.07), 0.065, icons.parchment(), sides=12)
        bottle.build()


def glint(picture, spots):
    """Stars of light on the things that glitter."""
    for x, y, reach in spots:
        ray = Image.new("L", picture.size)
        pen = ImageDraw.Draw(ray)
        for dx, dy in ((1, 0), (0, 1)):
            pen.polygon([(x - reach * dx - 2 * dy, y - reach * dy - 2 * dx),
                         (x + 2 * dy, y + 2 * dx),
                         (x + reach * dx + 2 * dy, y + reach * dy + 2 * dx),
                         (x - 2 * dy, y - 2 * dx)], fill=255)
            pen.polygon([(x - reach * dx, y - reach * dy), (x + 2.2 * dy, y + 2.2 * dx),
                         (x + reach * dx, y + reach * dy), (x - 2.2 * dy, y - 2.2 * dx)], fill=255)
        halo = ray.filter(ImageFilter.GaussianBlur(3)).point(lambda a: min(255, a * 2))
        for mask, colour in ((halo, (255, 214, 110)), (ray.filter(ImageFilter.GaussianBlur(0.6)),
                                                       (255, 252, 224))):
            light = Image.new("RGBA", picture.size, (*colour, 0))
            light.putalpha(mask)
            picture.alpha_composite(light)
    return picture


def lapping(picture, pivot, wide, seed=1):
    """Foam around a thing that lies still; animals have the moving ring."""
    foam = foam_ring(seed).resize((wide, int(wide * 0.55)), Image.LANCZOS)
    below = Image.new("RGBA", picture.size)
    below.alpha_composite(foam, (int(picture.width * pivot[0] - wide / 2),
                                 max(0, int(picture.height * (1 - pivot[1]) - wide * 0.275))))
    below.alpha_composite(picture)
    return below


def breaking(picture, pivot, reach, seed):
    """Foam where the sea breaks on a body: along its lower edges, up to `reach` above its foot."""
    solid = np.asarray(picture)[..., 3] > 215
    height, width = solid.shape
    foot = height * (1 - pivot[1])
    dice = np.random.default_rng(seed)
    y, x = np.mgrid[0:height, 0:width]
    foam = np.zeros(solid.shape)
    for column in range(2, width - 2):
        for row in range(int(foot - reach * height), height - 6):
            beside = [solid[row - 3:row + 4, c] for c in (column - 2, column, column + 2)]
            if not solid[row, column] or solid[row + 1:row + 5, column].any() or not all(
                    part[0] and not part[-1] for part in beside):
                continue
            far = np.hypot((x - column - dice.uniform(-2, 2)) / 2.2, y - row - dice.uniform(0, 2))
            splash = np.clip(1.2 - far / dice.uniform(1, 2.6), 0, 1) * dice.uniform(0.3, 0.9)
            foam = np.maximum(foam, splash)
    light = Image.new("RGBA", picture.size, (232, 248, 250))
    light.putalpha(
        Image.fromarray((foam * 235).astype(np.uint8)).filter(ImageFilter.GaussianBlur(0.8)))
    picture.alpha_composite(light)
    return picture


def sinking(shape, frame):
    """A ship that goes down by the stern; twelve frames."""
    age = frame / 11
    ship = replace(ships.FLEET["Npc/sloop"], sail=(0.62, 0.52, 0.36), emblem="cross",
                   ink=(0.35, 0.03, 0.02), tatters=0.42)
    hull = ships.Shipyard(ship, "set", -27, frame % 2).build()
    place(shape, 0.10 * age, 0, 0.02 - 1.25 * age**1.7, -45, 52 * age**0.8)
    hull.matrix_world = shape.at


THINGS = {
    f"Creatures/{name}_{i + 1}": (part, i, 224, (0.5, 0.36), 0)
    for name, part, count in (("orcas", orcas, 3), ("serena", serpent, 3), ("trankus", kraken, 3))
    for i in range(count)
}
THINGS |= {f"glitters/{i}": (drifting, i, 96, (0.5, 0.40), 74) for i in range(1, 7)}
THINGS |= {f"usersunk/{i + 1}": (sinking, i, 192, (0.5, 0.34), 110 + 5 * i) for i in range(12)}
THINGS["Towers/ruin"] = (lambda shape, _: ruin(shape), 0, 192, (0.5, 0.20), 150)
THINGS["Towers/tower"] = (lambda shape, _: tower(shape), 0, 192, (0.5, 0.20), 150)

FLAG_FRAMES, FLAG_PIVOT = 8, (0.08, 0.2)


BREAKERS = {"orcas": 0.20, "serena": 0.13, "trankus": 0.08}


def picture(name):
    part, variant, size, pivot, foam = THINGS[name]
    studio.clear()
    shape = Shape("thing")
    part(shape, variant)
    if shape.faces:
        shape.build()
    studio.surface()
    result = studio.photograph(size, size, pivot, 24)
    if foam:
        result = lapping(result, pivot, foam, variant)
    if name.startswith("Creatures"):
        breaking(result, pivot, BREAKERS[name.split("/")[1].split("_")[0]], variant)
    if name.startswith("glitters"):
        glint(result, ((size * 0.62, size * 0.34, 13), (size * 0.36, size * 0.50, 8)))
    prints.save(name, result, 256, pixelsPerUnit=100, pivot=list(pivot))


if __name__ == "__main__":
    wanted = sys.argv[sys.argv.index("--") + 1:] if "--" in sys.argv else THINGS
    for name in wanted:
        if name != "Towers/flag":
            picture(name)
    if "--" not in sys.argv or "Towers/flag" in wanted:
        prints.save_frames("Towers/flag", {f"flag{i}": flag(i) for i in range(FLAG_FRAMES)},
                           FLAG_PIVOT, columns=FLAG_FRAMES)
    for frame in range(8):
        prints.save(f"Creatures/overlay_{frame + 1}", foam_ring(frame))
