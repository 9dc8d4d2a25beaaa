"""Renders the pictures on buttons and items: `blender -b -P tools/art/icons.py -- [name ...]`

Each thing is a small model that looks toward -y; ICONS says which thing, in which version, is
shown under which names.
"""

import math
import os
import sys

sys.path.insert(0, os.path.dirname(os.path.abspath(__file__)))

import numpy as np
from mathutils import Matrix, Vector
from PIL import Image, ImageDraw, ImageFilter

import emblems
import prints
import studio
from studio import Shape, cloth, paint

SIZE = 128


def metal(name, colour, rough=0.28, **more):
    return paint(name, colour, **{
        **dict(rough=rough, metal=0.60, grain=0.10, glow=0.06, occlusion=0.30),
        **more
    })


def of(make, *look, **more):
    """A material that is made when a part asks for it: each picture begins in an empty studio."""
    return lambda: make(*look, **more)


gold = of(metal, "gold", (1.0, 0.50, 0.085), glow=0.16)
iron = of(metal, "iron", (0.13, 0.14, 0.16), 0.35)
steel = of(metal, "steel", (0.58, 0.63, 0.70))
wood = of(paint, "wood", (0.26, 0.11, 0.04), grain=0.4, grain_size=(2, 14, 14))
pale_wood = of(paint, "pale", (0.50, 0.28, 0.11), grain=0.35, grain_size=(2, 14, 14))
leather = of(paint, "leather", (0.12, 0.05, 0.025), grain=0.35)
parchment = of(paint, "parchment", (0.80, 0.62, 0.36), grain=0.14, occlusion=0.4)
red = of(paint, "red", (0.50, 0.025, 0.02), rough=0.55)
blue = of(paint, "blue", (0.03, 0.12, 0.36), rough=0.55, occlusion=0)
dark = of(paint, "dark", (0.02, 0.015, 0.015))


def turned_to(shape, yaw=0, tilt=0, roll=0, move=(0, 0, 0)):
    """Places the following parts: first rolled around y, tilted around x, then turned around z."""
    rotate = lambda degrees, axis: Matrix.Rotation(math.radians(degrees), 4, axis)
    shape.at = Matrix.Translation(move) @ rotate(yaw, "Z") @ rotate(tilt, "X") @ rotate(roll, "Y")


def torus(shape, radius, thick, material, centre=(0, 0, 0)):
    shape.turned([(radius + thick * math.cos(a), thick * math.sin(a))
                  for a in np.linspace(-math.pi, math.pi, 11)], material, 32, centre)


def flames(shape, centre, size):
    for i, (x, h, m) in enumerate(((0, 1, 0), (-0.32, 0.62, 0), (0.34, 0.7, 0), (0.02, 0.62, 1),
                                   (-0.18, 0.4, 1), (0.2, 0.42, 1))):
        material = (paint("flame", (1, 0.24, 0.02), glow=1.2,
                          occlusion=0), paint("ember", (1, 0.66, 0.13), glow=1.8, occlusion=0))[m]
        base = Vector(centre) + Vector((x * size, -0.08 * m * size, 0))
        shape.turned([(0, 0), (0.2 * size, 0.12 * size * h), (0.22 * size, 0.3 * size * h),
                      (0.10 * size, 0.7 * size * h), (0, h * size)], material, 10, base)


def cannon(shape, body=iron, rings=gold, size=1.0, firing=False):
    turned_to(shape, -148)
    for side in (-1, 1):
        shape.box((-0.08, side * 0.13, 0.16), (0.52, 0.07, 0.14), wood())
        shape.box((-0.20, side * 0.13, 0.26), (0.24, 0.07, 0.10), wood())
        for x in (-0.26, 0.12):
            shape.tube((x, side * 0.15, 0.10), (x, side * 0.22, 0.10), 0.10, pale_wood(), sides=14)
            shape.tube((x, side * 0.22, 0.10), (x, side * 0.235, 0.10), 0.03, iron(), sides=8)
    axis = lambda t: (-0.42 + 0.92 * t * size, 0, 0.36 + 0.10 * t)
    shape.tube(axis(0), axis(0.95), 0.135, body(), 0.092, 18)
    shape.tube(axis(0.93), axis(1.0), 0.118, rings(), 0.118, 18)
    shape.tube(axis(0.985), axis(1.004), 0.07, dark(), 0.07, 14)
    for t in (0.04, 0.34, 0.62):
        shape.tube(axis(t), axis(t + 0.05), 0.150 - 0.045 * t, rings(), sides=18)
    shape.ball(axis(-0.06), 0.06, rings(), steps=7)
    if firing:
        x, y, z = axis(1.0)
        hot, bright = paint("flame", (1, 0.24, 0.02), glow=1.2,
                            occlusion=0), paint("ember", (1, 0.66, 0.13), glow=1.8, occlusion=0)
        for i in range(9):
            spread = 0.30 * math.sin(2 * math.pi * i / 8) * (i < 8), 0.30 * math.cos(
                2 * math.pi * i / 8) * (i < 8)
            shape.tube((x, 0, z), (x + 0.46 - 0.22 * (i < 8), spread[0], z + spread[1]), 0.10, hot,
                       0.005, 8)
        shape.ball((x + 0.05, 0, z), 0.14, bright, (1.3, 1, 1), 9)


def shot(shape, kind="solid"):
    if kind != "flare":
        shape.ball((0, 0, 0), 0.5, iron(), steps=20)
    if kind == "hollow":
        shape.tube((0.12, -0.30, 0.30), (0.16, -0.40, 0.40), 0.13, gold(), sides=20)
        shape.tube((0.12, -0.32, 0.32), (0.164, -0.41, 0.41), 0.09, dark(), sides=20)
    if kind == "bomb":
        shape.tube((0.1, 0, 0.44), (0.14, 0, 0.60), 0.11, gold(), sides=16)
        shape.tube((0.14, 0, 0.58), (0.28, 0, 0.76), 0.03, pale_wood(), sides=8)
        flames(shape, (0.29, 0, 0.70), 0.30)
    if kind == "flare":
        flames(shape, (0, 0.10, -0.05), 1.15)
        shape.ball((0, 0, 0), 0.42,
                   paint("hot", (0.9, 0.10, 0.01), glow=0.35, grain=0.7, grain_size=(4, 4, 4)),
                   steps=14)
    if kind == "repair":
        for yaw in (0, 90):
            turned_to(shape, yaw + 30)
            torus(shape, 0.49, 0.05, metal("tide", (0.05, 0.40, 0.62)))
            turned_to(shape, yaw + 30, 90)
            torus(shape, 0.49, 0.05, metal("tide", (0.05, 0.40, 0.62)))


def hammer(shape, plank=True):
    if plank:
        turned_to(shape, 0, 62, 40, (0, 0.1, 0))
        for i in (-1, 0, 1):
            shape.box((0, 0.21 * i, 0), (1.15, 0.19, 0.05), pale_wood())
            for x in (-0.48, 0.48):
                shape.ball((x, 0.21 * i, 0.03), 0.03, iron(), steps=5)
    turned_to(shape, 0, 0, 38, (0, -0.2, 0))
    shape.tube((0, 0, -0.62), (0, 0, 0.42), 0.055, wood(), 0.045, 12)
    shape.box((0, 0, 0.44), (0.52, 0.19, 0.20), steel())
    shape.box((0, 0, 0.44), (0.12, 0.21, 0.22), gold())


def harpoon(shape, head=iron, shaft=wood):
    turned_to(shape, 0, -20, 45)
    shape.tube((0, 0, -0.75), (0, 0, 0.40), 0.075, shaft(), sides=12)
    for z in (-0.5, 0.10, 0.28):
        shape.tube((0, 0, z), (0, 0, z + 0.06), 0.10, gold(), sides=12)
    shape.tube((0, 0, 0.36), (0, 0, 0.84), 0.115, head(), 0.004, 8)
    for side in (-1, 1):
        shape.quad([(0, -0.02, 0.62), (side * 0.27, -0.02, 0.36), (side * 0.05, -0.02, 0.42)],
                   head())
        shape.quad([(0, 0.02, 0.62), (side * 0.27, 0.02, 0.36), (side * 0.05, 0.02, 0.42)], head())
    for i in range(5):
        shape.tube((-0.10, -0.02, -0.40 + 0.06 * i), (0.10, -0.02, -0.37 + 0.06 * i), 0.045,
                   parchment(), sides=8)


def rocket(shape, body=red, tip=gold, fire=True):
    turned_to(shape, 0, -18, 38)
    shape.tube((0, 0, -0.20), (0, 0, 0.40), 0.16, body(), sides=20)
    shape.tube((0, 0, 0.40), (0, 0, 0.76), 0.18, tip(), 0.005, 20)
    for z in (-0.20, 0.10, 0.34):
        shape.tube((0, 0, z), (0, 0, z + 0.05), 0.172, tip(), sides=20)
    shape.tube((0.13, 0.05, -0.85), (0.13, 0.05, 0.2), 0.025, pale_wood(), sides=8)
    if fire:
        for r, z, m in ((0.13, -0.30, 0), (0.10, -0.46, 0), (0.09, -0.28, 1), (0.05, -0.62, 0)):
            shape.ball((0, -0.05 * m, z), r,
                       (paint("flame", (1, 0.24, 0.02),
                              glow=1.2), paint("ember", (1, 0.66, 0.13),
                                               glow=1.8))[m], (1, 1, 1.5), 8)


def storm_rocket(shape):
    light = of(paint, "storm", (0.15, 0.55, 1.0), glow=1.2, occlusion=0)
    rocket(shape, blue, steel, False)
    for turn in (0, 1):
        points = [(0.30 - 0.6 * turn, -0.2, 0.55), (0.20 - 0.55 * turn, -0.2, 0.22),
                  (0.34 - 0.6 * turn, -0.2, 0.24), (0.20 - 0.6 * turn, -0.2, -0.18)]
        for a, b in zip(points, points[1:]):
            shape.tube(a, b, 0.035, light(), 0.02, 6)
    shape.ball((0, 0, -0.34), 0.13, light(), (1, 1, 1.6), 8)


def sails(shape):
    turned_to(shape, 24)
    shape.tube((0, 0, -0.6), (0, 0, 0.72), 0.04, wood(), 0.025, 10)
    canvas = Image.new("RGBA", (128, 128), (242, 226, 190, 255))
    pen = ImageDraw.Draw(canvas)
    for i in range(1, 6):
        pen.line((i * 21, 0, i * 21, 128), fill=(198, 176, 134, 255), width=2)
    for low, high, bottom, top in ((-0.45, 0.16, 0.62, 0.50), (0.20, 0.62, 0.48, 0.34)):
        shape.tube((-top - 0.05, 0, high), (top + 0.05, 0, high), 0.028, wood(), sides=8)
        rows = [[
            ((2 * c / 12 - 1) * (bottom + (top - bottom) * v),
             -0.05 - 0.24 * math.sin(math.pi * (0.1 + 0.9 * v)) * (1 - 0.7 * (2 * c / 12 - 1)**2),
             low + (high - low) * v) for c in range(13)
        ] for v in np.linspace(0, 1, 9)]
        shape.sheet(rows, cloth("canvas", canvas))


def coins(shape, heaps=((-0.26, 0.10, 5), (0.24, 0.14, 7), (0.0, -0.22, 3))):
    for x, y, count in heaps:
        for i in range(count):
            where = (x + 0.02 * math.sin(3 * i), y + 0.02 * math.cos(5 * i), 0.075 * i)
            shape.turned([(0, 0), (0.235, 0), (0.25, 0.012), (0.25, 0.05), (0.235, 0.062),
                          (0.20, 0.062), (0.19, 0.05), (0, 0.05)], gold(), 26, where)


def pearl(shape):
    lustre = paint("lustre", (0.80, 0.78, 0.86), rough=0.12, grain=0.04, glow=0.12, occlusion=0.2)
    shell = paint("shell", (0.62, 0.34, 0.30), rough=0.5, grain=0.3)
    lining = paint("lining", (0.82, 0.64, 0.62), rough=0.2, grain=0.1)
    for lift, flip in ((0.0, 0.25), (0.25, 1.0)):
        rows = []
        for r in np.linspace(0, 1, 8):
            rows.append([(0.62 * r * math.sin(a) * (1 + 0.05 * math.cos(11 * a)),
                          0.30 - 0.75 * r * math.cos(a) * (0.85 if flip < 1 else 0.25),
                          (-0.16 + 0.13 * r * r) if flip < 1 else -0.1 + 0.80 * r * math.cos(a) *
                          (1 + 0.03 * math.cos(11 * a))) for a in np.linspace(-1.35, 1.35, 34)])
        shape.sheet(rows, lambda r, c: shell if c % 4 == 0 else lining)
    shape.ball((0, -0.08, 0.10), 0.25, lustre, steps=18)


def tricorne(shape, trim=gold, z=0.0, size=1.0, crown=leather):
    rows = []
    for r in np.linspace(0, 1, 6):
        rows.append([
            (size * (0.30 + 0.36 * r) * math.sin(a), size * (0.30 + 0.36 * r) * math.cos(a),
             z + size * (0.02 + 0.30 * r**1.6 * (0.5 + 0.5 * math.cos(3 * (a - math.pi)))**0.7))
            for a in np.linspace(0, 2 * math.pi, 48, endpoint=False)
        ])
    shape.sheet(rows, crown(), closed=True)
    for a, b in zip(rows[-1], rows[-1][1:] + rows[-1][:1]):
        shape.tube(a, b, 0.022 * size, trim(), sides=6)
    shape.turned([(0.33 * size * math.cos(a), z + 0.34 * size * math.sin(a))
                  for a in np.linspace(0, math.pi / 2, 9)], crown(), 30)
    shape.turned([(0.335 * size, z + 0.0), (0.345 * size, z + 0.09 * size),
                  (0.32 * size, z + 0.10 * size)], red(), 30)


def dagger(shape):
    turned_to(shape, 0, -15, 42)
    for y in (-0.03, 0.03):
        for side in (-1, 1):
            shape.quad([(0, y * 1.6, 0.82), (side * 0.10, 0, 0.60), (side * 0.10, 0, -0.06),
                        (0, y * 1.6, -0.06)], steel())
    shape.tube((-0.26, 0, -0.10), (0.26, 0, -0.10), 0.045, gold(), sides=10)
    shape.tube((0, 0, -0.12), (0, 0, -0.46), 0.055, leather(), sides=10)
    shape.ball((0, 0, -0.52), 0.085, gold(), steps=10)


def flintlock(shape):
    turned_to(shape, 0, 0, -14)
    shape.tube((-0.16, 0, 0.16), (0.78, 0, 0.16), 0.06, steel(), 0.05, 14)
    shape.tube((0.72, 0, 0.16), (0.80, 0, 0.16), 0.075, gold(), sides=14)
    shape.box((0.14, 0, 0.08), (0.84, 0.11, 0.12), wood())
    previous = (-0.22, 0, 0.10)
    for i, point in enumerate(((-0.38, 0, 0.04), (-0.52, 0, -0.10), (-0.60, 0, -0.30))):
        shape.tube(previous, point, 0.085 - 0.004 * i, wood(), 0.08 - 0.004 * i, 12)
        previous = point
    shape.ball(previous, 0.10, gold(), steps=10)
    shape.tube((-0.18, 0, 0.2), (-0.24, 0, 0.36), 0.035, iron(), sides=8)
    shape.tube((-0.24, 0, 0.36), (-0.12, 0, 0.38), 0.03, iron(), sides=8)
    turned_to(shape, 0, 90, -14, (0, 0, 0))
    torus(shape, 0.09, 0.016, gold(), (-0.10, -0.03, 0))


def vest(shape, rings=True):
    """A mail shirt, or a breastplate."""
    texture = Image.new("RGBA", (256, 256), (40, 42, 48, 255))
    pen = ImageDraw.Draw(texture)
    for row in range(18):
        for column in range(18):
            x, y = column * 15 + (row % 2) * 7, row * 15
            pen.ellipse((x, y, x + 13, y + 13), outline=(186, 194, 204, 255), width=3)
    surface = cloth("mail", texture) if rings else steel()
    rows = []
    for v in np.linspace(0, 1, 14):
        half = 0.40 + 0.10 * v - 0.30 * max(0, v - 0.78) if rings else 0.36 + 0.14 * v - 0.45 * max(
            0, v - 0.78)
        rows.append([
            (half * math.sin(a),
             -0.26 * math.cos(a) * (1 if rings else 1 + 0.25 * math.sin(3.1 * v)), -0.55 + 1.1 * v)
            for a in np.linspace(-1.6, 1.6, 25)
        ])
    shape.sheet(rows, surface)
    for side in (-1, 1):
        shape.ball((side * 0.48, 0, 0.30), 0.17, surface, (1.1, 1, 0.9), 10)
    for row in (rows[0], rows[-1]):
        for a, b in zip(row, row[1:]):
            shape.tube(a, b, 0.03, gold(), sides=6)
    if not rings:
        shape.tube((0, -0.31, -0.45), (0, -0.33, 0.35), 0.025, gold(), sides=6)
    shape.turned([(0.36, -0.38), (0.45, -0.33), (0.45, -0.28)], leather(), 30)


def keg(shape, mark=True):
    turned_to(shape, 20)
    body = [(0.34 + 0.10 * math.cos(math.pi * (t - 0.5)), -0.5 + t) for t in np.linspace(0, 1, 13)]
    shape.turned([(0, -0.5)] + body + [(0.31, 0.5), (0.31, 0.46), (0, 0.46)],
                 paint("stave", (0.30, 0.12, 0.04), grain=0.45, grain_size=(9, 9, 1)), 26)
    for t in (0.10, 0.30, 0.70, 0.90):
        r = 0.35 + 0.10 * math.cos(math.pi * (t - 0.5))
        shape.turned([(r, -0.5 + t - 0.035), (r + 0.012, -0.5 + t - 0.035),
                      (r + 0.012, -0.5 + t + 0.035), (r, -0.5 + t + 0.035)], iron(), 26)
    if mark:
        picture = Image.new("RGBA", (128, 128))
        picture.paste((250, 214, 120, 255), (0, 0), emblems.sign("flame", 128))
        shape.at = Matrix()
        shape.sheet([[(x, -0.46 - 0.02 * math.cos(3 * x), z)
                      for x in np.linspace(-0.17, 0.17, 5)]
                     for z in (-0.17, 0.17)], cloth("powder", picture))


def chest(shape):
    turned_to(shape, 24)
    shape.box((0, 0, -0.22), (1.0, 0.62, 0.42), wood())
    arc = [(0.31 * math.cos(a), 0.05 + 0.30 * math.sin(a)) for a in np.linspace(0, math.pi, 11)]
    shape.sheet([[(x, y, z) for y, z in arc] for x in (-0.5, 0.5)], wood(), smooth=False)
    for x in (-0.5, 0.5):
        shape.quad([(x, y, z) for y, z in arc], wood())
    for x in (-0.46, 0, 0.46):
        shape.box((x, 0, -0.22), (0.09, 0.65, 0.44), gold())
        shape.sheet(
            [[(x + d, 1.05 * y, 0.05 + (z - 0.05) * 1.06) for y, z in arc] for d in (-0.045, 0.045)
            ], gold(), smooth=False)
    shape.box((0, 0, 0.01), (1.03, 0.65, 0.07), gold())
    shape.box((0, -0.34, -0.04), (0.17, 0.06, 0.20), gold())
    shape.box((0, -0.375, -0.06), (0.04, 0.02, 0.08), dark())


def crystal(shape, colour=(0.05, 0.45, 0.95)):
    glass = paint("crystal", colour, rough=0.08, glow=0.35, grain=0.35, grain_size=(3, 3, 3),
                  occlusion=0.2)
    for x, y, h, r, lean in ((0, 0, 1.2, 0.24, 0), (-0.28, -0.05, 0.75, 0.16, -0.16),
                             (0.28, -0.08, 0.85, 0.17, 0.18), (0.06, -0.26, 0.5, 0.13, 0.04)):
        rows = [[(x + lean * z + r * k * math.cos(a), y + r * k * math.sin(a), -0.5 + z * h)
                 for a in np.linspace(0, 2 * math.pi, 6, endpoint=False)]
                for z, k in ((0, 0.8), (0.72, 1.0), (1, 0.02))]
        shape.sheet(rows, glass, smooth=False, closed=True)
    shape.ball((0, 0, -0.55), 0.40, paint("gravel", (0.13, 0.12, 0.14), grain=0.5), (1.1, 0.9, 0.3),
               8)


def seer(shape):
    shape.ball((0, 0, 0.10), 0.44,
               paint("orb", (0.22, 0.07, 0.46), rough=0.06, glow=0.30, grain=0.7,
                     grain_size=(2, 2, 2), occlusion=0.1), steps=22)
    eye = Image.new("RGBA", (256, 256))
    eye.paste((236, 214, 255, 255), (0, 0), emblems.sign("eye", 256))
    shape.sheet([[(0.46 * math.sin(a) * math.cos(b), -0.46 * math.cos(a) * math.cos(b),
                   0.12 + 0.46 * math.sin(b))
                  for a in np.linspace(-0.72, 0.72, 9)]
                 for b in np.linspace(-0.62, 0.85, 9)], cloth("eye", eye, glow=0.5))
    shape.turned([(0.42, -0.55), (0.44, -0.48), (0.26, -0.40), (0.24, -0.32), (0.34, -0.22),
                  (0.30, -0.20)], gold(), 28)


def cup(shape):
    shape.turned([(0, -0.62), (0.34, -0.62), (0.34, -0.50), (0.28, -0.48)], wood(), 28)
    shape.turned([(0.24, -0.48), (0.22, -0.42), (0.07, -0.34), (0.06, -0.16), (0.10, -0.10),
                  (0.30, 0.08), (0.42, 0.36), (0.45, 0.62), (0.40, 0.62), (0.35, 0.36), (0, 0.1)],
                 gold(), 32)
    for side in (-1, 1):
        points = [(side * (0.40 + 0.26 * math.sin(a)), 0, 0.34 + 0.20 * math.cos(a))
                  for a in np.linspace(0.1, 3.0, 9)]
        for a, b in zip(points, points[1:]):
            shape.tube(a, b, 0.04, gold(), sides=8)
    star(shape, (0, -0.44, 0.34), 0.19, red())


def star(shape, centre=(0, 0, 0), radius=0.62, material=None, points=5, thick=0.12):
    """A faceted star facing the viewer."""
    material = material or gold()
    ring = [((radius if i % 2 == 0 else radius * 0.42) * math.sin(math.pi * i / points),
             (radius if i % 2 == 0 else radius * 0.42) * math.cos(math.pi * i / points))
            for i in range(2 * points)]
    x, y, z = centre
    for a, b in zip(ring, ring[1:] + ring[:1]):
        shape.quad([(x, y - thick, z), (x + a[0], y, z + a[1]), (x + b[0], y, z + b[1])], material)


def bubble(shape):
    """A parchment speech bubble with a brass rim."""
    outline = [(0.66 * math.copysign(abs(math.cos(a))**0.6, math.cos(a)),
                0.14 + 0.44 * math.copysign(abs(math.sin(a))**0.6, math.sin(a)))
               for a in np.linspace(0, 2 * math.pi, 40, endpoint=False)]
    outline = [p for p in outline if not (-0.42 < p[0] < -0.05 and p[1] < 0)]
    at = next(i for i, p in enumerate(outline) if p[0] > -0.06 and p[1] < 0)
    outline.insert(at, (-0.40, -0.62))
    turned_to(shape, 12, 90)
    shape.slab(outline, -0.07, 0.07, parchment())
    for a, b in zip(outline, outline[1:] + outline[:1]):
        shape.tube((*a, 0.06), (*b, 0.06), 0.045, gold(), sides=8)
    for x in (-0.3, 0, 0.3):
        shape.ball((x, 0.14, 0.08), 0.085, leather(), steps=9)


def book(shape):
    turned_to(shape, 22, 58)
    shape.box((0, 0, 0), (0.86, 1.06, 0.20), parchment())
    for z in (-0.12, 0.12):
        shape.box((-0.02, 0, z), (0.98, 1.16, 0.05), blue())
    shape.box((-0.49, 0, 0), (0.06, 1.16, 0.27), blue())
    for x in (-0.38, 0.34):
        for y in (-0.47, 0.47):
            shape.box((x, y, 0.14), (0.22, 0.22, 0.03), gold())
    picture = Image.new("RGBA", (128, 128))
    picture.paste((250, 200, 96, 255), (0, 0), emblems.sign("anchor", 128))
    shape.quad([(-0.30, -0.28, 0.152), (0.26, -0.28, 0.152), (0.26, 0.28, 0.152),
                (-0.30, 0.28, 0.152)], cloth("stamp", picture, glow=0.3), [(0, 0), (1, 0), (1, 1),
                                                                           (0, 1)])


def spyglass(shape):
    turned_to(shape, 28, 0, -28)
    for a, b, r, m in ((-0.72, -0.28, 0.12, gold), (-0.30, 0.14, 0.155, wood), (0.12, 0.66, 0.195,
                                                                                leather)):
        shape.tube((a, 0, 0), (b, 0, 0), r, m(), sides=22)
    for x, r in ((-0.72, 0.14), (-0.31, 0.175), (0.11, 0.21), (0.62, 0.225)):
        shape.tube((x, 0, 0), (x + 0.08, 0, 0), r, gold(), sides=22)
    shape.tube((0.69, 0, 0), (0.708, 0, 0), 0.17,
               paint("lens", (0.25, 0.62, 0.80), rough=0.05, glow=0.3), sides=22)


def wheel(shape):
    turned_to(shape, 12, 72)
    torus(shape, 0.46, 0.065, wood())
    torus(shape, 0.46, 0.03, gold(), (0, 0, 0.05))
    for i in range(8):
        c, s = math.cos(math.pi * i / 4), math.sin(math.pi * i / 4)
        shape.tube((0, 0, 0), (0.60 * c, 0.60 * s, 0), 0.035, pale_wood(), sides=8)
        shape.tube((0.56 * c, 0.56 * s, 0), (0.74 * c, 0.74 * s, 0), 0.035, wood(), 0.055, 8)
    shape.tube((0, 0, -0.08), (0, 0, 0.10), 0.14, gold(), sides=18)


def written(lines=True, cross=False):
    """What stands on a sheet of parchment."""
    page = Image.new("RGBA", (256, 256), (226, 194, 138, 255))
    pen = ImageDraw.Draw(page)
    if lines:
        for i in range(6):
            pen.line((46, 66 + 28 * i, 210 - 34 * (i % 3 == 2), 66 + 28 * i),
                     fill=(92, 56, 28, 255), width=9)
    if cross:
        pen.polygon([(20, 40), (90, 20), (120, 70), (80, 120), (30, 110)], fill=(138, 156, 84, 255),
                    outline=(92, 56, 28, 255))
        pen.polygon([(150, 140), (230, 120), (236, 210), (170, 236), (130, 190)],
                    fill=(138, 156, 84, 255), outline=(92, 56, 28, 255))
        for i in range(5):
            pen.line((76 + 22 * i, 100 + 16 * i, 86 + 22 * i, 107 + 16 * i),
                     fill=(150, 24, 16, 255), width=9)
        pen.line((178, 164, 214, 200), fill=(170, 20, 14, 255), width=13)
        pen.line((214, 164, 178, 200), fill=(170, 20, 14, 255), width=13)
    return page


def scroll(shape):
    turned_to(shape, 14, -12)
    rows = [[(x, -0.10 * math.sin(math.pi * v), -0.52 + 1.04 * v)
             for x in (-0.40, 0, 0.40)]
            for v in np.linspace(0, 1, 9)]
    shape.sheet(rows, cloth("letter", written()))
    for z in (-0.54, 0.54):
        shape.tube((-0.44, -0.02, z), (0.44, -0.02, z), 0.09, parchment(), sides=14)
        for side in (-1, 1):
            shape.tube((side * 0.44, -0.02, z), (side * 0.58, -0.02, z), 0.045, wood(), 0.06, 10)
    shape.ball((0.22, -0.10, -0.34), 0.11, red(), (1, 0.4, 1), 10)


def chart(shape):
    turned_to(shape, 10, 58)
    rows = [[(x, y, 0.09 * math.cos(4 * math.pi * (x + 0.66) / 1.32))
             for x in np.linspace(-0.66, 0.66, 17)]
            for y in (-0.52, 0.52)]
    shape.sheet(rows, cloth("chart", written(False, True)))


def compass(shape):
    turned_to(shape, 0, 38)
    shape.turned([(0, -0.12), (0.56, -0.12), (0.62, -0.02), (0.62, 0.08), (0.54, 0.10),
                  (0.52, 0.02)], gold(), 40)
    dial = Image.new("RGBA", (256, 256), (236, 222, 186, 255))
    dial.paste((52, 92, 110, 255), (24, 24), emblems.sign("compass", 208))
    shape.quad([(-0.52, -0.52, 0.02), (0.52, -0.52, 0.02), (0.52, 0.52, 0.02), (-0.52, 0.52, 0.02)],
               cloth("dial", round_(dial)), [(0, 0), (1, 0), (1, 1), (0, 1)])
    for way, material in ((1, red()), (-1, steel())):
        shape.quad([(-0.07, 0.05 * way, 0.07), (0.07, -0.05 * way, 0.07),
                    (0.28 * way, 0.36 * way, 0.07)], material)
    shape.ball((0, 0, 0.07), 0.05, gold(), steps=8)


def round_(picture):
    mask = Image.new("L", picture.size)
    ImageDraw.Draw(mask).ellipse((2, 2, picture.width - 3, picture.height - 3), fill=255)
    picture.putalpha(mask)
    return picture


def shield(shape, sign="swords", ground=blue):
    turned_to(shape, 10, 84)
    outline = [(0.52, 0.56), (0, 0.64), (-0.52, 0.56)] + [
        (-0.54 * math.cos(a), 0.05 - 0.72 * math.sin(a)) for a in np.linspace(0, math.pi, 15)
    ]
    shape.slab(outline, -0.05, 0.05, ground())
    for a, b in zip(outline, outline[1:] + outline[:1]):
        shape.tube((*a, 0.04), (*b, 0.04), 0.055, gold(), sides=8)
        shape.ball((*a, 0.04), 0.055, gold(), steps=5)
    picture = Image.new("RGBA", (256, 256))
    picture.paste((252, 208, 104, 255), (0, 0), emblems.sign(sign, 256))
    shape.quad([(-0.36, -0.38, 0.06), (0.36, -0.38, 0.06), (0.36, 0.36, 0.06), (-0.36, 0.36, 0.06)],
               cloth("arms", picture, glow=0.25), [(0, 0), (1, 0), (1, 1), (0, 1)])


def grapnel(shape):
    turned_to(shape, 15, 0, 32)
    shape.tube((0, 0, -0.30), (0, 0, 0.46), 0.05, iron(), sides=10)
    for i in range(4):
        c, s = math.cos(math.pi * i / 2 + 0.5), math.sin(math.pi * i / 2 + 0.5)
        points = [(0.36 * math.sin(a) * c, 0.36 * math.sin(a) * s,
                   0.36 + 0.36 * (1 - math.cos(a)) * -1 + 0.34) for a in np.linspace(0, 1.9, 7)]
        for n, (a, b) in enumerate(zip(points, points[1:])):
            shape.tube(a, b, 0.055 - 0.006 * n, steel(), 0.05 - 0.007 * n, 8)
    torus(shape, 0.12, 0.03, iron(), (0, 0, -0.34))
    shape.at = Matrix()
    rope = [(-0.28 - 0.22 * t + 0.34 * math.sin(7 * t) * t, -0.1,
             -0.34 - 0.34 * t + 0.1 * math.cos(7 * t)) for t in np.linspace(0, 1, 16)]
    for a, b in zip(rope, rope[1:]):
        shape.tube(a, b, 0.04, parchment(), sides=7)


def scales(shape):
    """A merchant's scales: gold on one side, pearls on the other."""
    shape.turned([(0, -0.66), (0.28, -0.66), (0.26, -0.58), (0.06, -0.52), (0.045, 0.5),
                  (0.08, 0.56), (0, 0.66)], gold(), 22)
    shape.tube((-0.56, 0, 0.46), (0.56, 0, 0.40), 0.035, gold(), sides=10)
    for side, top in ((-1, 0.46), (1, 0.40)):
        for x, y in ((-0.22, 0), (0.22, 0), (0, -0.2)):
            shape.tube((side * 0.55, 0, top), (side * 0.55 + x, y, top - 0.56), 0.012, iron(),
                       sides=5)
        shape.turned([(0, -0.10), (0.18, -0.07), (0.28, 0.02), (0.25, 0.02), (0, -0.05)], gold(),
                     26, (side * 0.55, 0, top - 0.58))
    for i in range(5):
        shape.turned([(0, 0), (0.11, 0), (0.11, 0.045), (0, 0.045)], gold(), 18,
                     (-0.55 + 0.05 * math.sin(2 * i), 0.04 * math.cos(3 * i), -0.15 + 0.05 * i))
    for x, y in ((-0.08, 0), (0.08, 0.02), (0, -0.08)):
        shape.ball((0.55 + x, y, -0.10), 0.10,
                   paint("lustre", (0.80, 0.78, 0.86), rough=0.12, glow=0.12), steps=10)


def little_ship(shape):
    """Built by the ship makers, so that it is the very ship players sail."""
    import ships
    yard = ships.Shipyard(ships.Ship(), "set", -27, 0)
    yard.build().matrix_world = Matrix.Translation(
        (0, 0, -0.55)) @ Matrix.Rotation(math.radians(-45), 4, "Z")


def gem(shape, colour=(0.62, 0.02, 0.06)):
    turned_to(shape, 0, 20)
    stone = paint("gem", colour, rough=0.05, glow=0.25, grain=0.1, occlusion=0.1)
    rows = [[(r * math.cos(a), r * math.sin(a), z)
             for a in np.linspace(0, 2 * math.pi, 8, endpoint=False)]
            for r, z in ((0.02, -0.55), (0.56, 0.08), (0.34, 0.32), (0.0, 0.32))]
    shape.sheet(rows, stone, smooth=False, closed=True)


def crown(shape):
    rows = [[(0.50 * math.sin(a) * (1 + 0.12 * v), 0.50 * math.cos(a) * (1 + 0.12 * v),
              -0.34 + v * (0.32 + 0.42 * abs(math.cos(2.5 * a))**1.6))
             for a in np.linspace(0, 2 * math.pi, 60, endpoint=False)]
            for v in np.linspace(0, 1, 5)]
    shape.sheet(rows, gold(), closed=True)
    for i in range(5):
        a = 2 * math.pi * i / 5
        shape.ball((0.56 * math.sin(a), 0.56 * math.cos(a), 0.44), 0.07, gold(), steps=7)
        shape.ball((0.53 * math.sin(a + 0.628), 0.53 * math.cos(a + 0.628), -0.18), 0.075,
                   red() if i % 2 else paint("sapphire", (0.03, 0.16, 0.6), rough=0.1, glow=0.3),
                   steps=7)
    torus(shape, 0.50, 0.045, gold(), (0, 0, -0.34))
    shape.ball((0, 0, -0.10), 0.42, red(), (1, 1, 0.9), 12)


def ticket(shape, sign="palm"):
    turned_to(shape, 0, 78, -14)
    page = Image.new("RGBA", (320, 192), (240, 190, 92, 255))
    pen = ImageDraw.Draw(page)
    pen.rectangle((12, 12, 307, 179), outline=(122, 58, 20, 255), width=7)
    page.paste((24, 110, 92, 255), (96, 32), emblems.sign(sign, 128))
    for x in (0, 320):
        pen.ellipse((x - 26, 70, x + 26, 122), fill=(0, 0, 0, 0))
    shape.sheet([
        [(x, y, 0.05 * math.sin(3 * x)) for x in np.linspace(-0.72, 0.72, 9)] for y in (-0.43, 0.43)
    ], cloth("ticket" + sign, page))


def arrow(shape):
    turned_to(shape, 0, 84)
    outline = [(0, 0.68), (0.56, 0.10), (0.24, 0.10), (0.24, -0.60), (-0.24, -0.60), (-0.24, 0.10),
               (-0.56, 0.10)]
    shape.slab(outline, -0.08, 0.06, paint("growth", (0.06, 0.42, 0.08), rough=0.35))
    for a, b in zip(outline, outline[1:] + outline[:1]):
        shape.tube((*a, 0.06), (*b, 0.06), 0.05, gold(), sides=8)
        shape.ball((*a, 0.06), 0.05, gold(), steps=5)


def endless(shape):
    points = [(0.62 * math.sin(a), -0.06 * math.cos(a), 0.34 * math.sin(2 * a))
              for a in np.linspace(0, 2 * math.pi, 49)]
    for a, b in zip(points, points[1:]):
        shape.tube(a, b, 0.085, gold(), sides=10)
        shape.ball(a, 0.085, gold(), steps=6)


def stop(shape):
    """A red plate with a bar, as wide as a thumb."""
    turned_to(shape, 0, 84)
    ring = [(0.62 * math.cos(a), 0.62 * math.sin(a))
            for a in np.linspace(0, 2 * math.pi, 8, endpoint=False) + math.pi / 8]
    shape.slab(ring, -0.06, 0.06, red())
    for a, b in zip(ring, ring[1:] + ring[:1]):
        shape.tube((*a, 0.05), (*b, 0.05), 0.055, gold(), sides=8)
        shape.ball((*a, 0.05), 0.055, gold(), steps=5)
    shape.box((0, 0, 0.09), (0.74, 0.19, 0.08), parchment())


def toggle(shape):
    """Two brass chevrons: open and close."""
    turned_to(shape, 0, 84)
    for x in (-0.30, 0.22):
        for way in (-1, 1):
            shape.tube((x - 0.12, 0.46 * way, 0), (x + 0.28, 0, 0), 0.10, gold(), sides=10)
            shape.ball((x - 0.12, 0.46 * way, 0), 0.10, gold(), steps=7)
        shape.ball((x + 0.28, 0, 0), 0.10, gold(), steps=7)


ICONS = {
    ("UI/menu_market",): (scales,),
    ("UI/menu_ship",): (little_ship,),
    ("UI/menu_crew",): (tricorne,),
    ("UI/menu_guild",): (shield,),
    ("UI/menu_trophy",): (cup,),
    ("UI/menu_chat",): (bubble,),
    ("UI/menu_log",): (book,),
    ("UI/menu_spy",): (spyglass,),
    ("UI/menu_settings",): (wheel,),
    ("UI/menu_quests",): (scroll,),
    ("UI/menu_map",): (chart,),
    ("UI/menu_points",): (star, (0, 0, 0), 0.62, None, 8),
    ("UI/focus",): (compass,),
    ("UI/fire", "imazheperui/kanongati1"): (cannon, iron, gold, 1.0, True),
    ("UI/stop",): (stop,),
    ("UI/capture",): (grapnel,),
    ("UI/repair", "imazheperui/riparimi1", "ShipIcons/repairanija"): (hammer,),
    ("UI/toggle",): (toggle,),
    ("CannonIcons/cannon_small", "ShipIcons/cannonanija"): (cannon, iron, iron, 0.9),
    ("CannonIcons/cannon_medium",): (cannon, gold, steel, 1.05),
    ("CannonIcons/cannon_repair_lvl1",): (cannon, of(metal, "tide", (0.05, 0.40, 0.62)), gold, 0.9),
    ("vela",): (sails,),
    ("AmmoIcons/hollow",): (shot, "hollow"),
    ("AmmoIcons/explosive", "quest/explosiveiconquest"): (shot, "bomb"),
    ("AmmoIcons/flares", "quest/flaresiconquest"): (shot, "flare"),
    ("AmmoIcons/repair_lvl1",): (shot, "repair"),
    ("HarpoonIcons/wooden",): (harpoon, pale_wood, pale_wood),
    ("HarpoonIcons/iron",): (harpoon, iron, wood),
    ("HarpoonIcons/steel",): (harpoon, steel, blue),
    ("RocketIcons/basic",): (rocket,),
    ("RocketIcons/elmo",): (storm_rocket,),
    ("speed/ikonaspeed",): (crystal,),
    ("speed/seervision", "visionimage"): (seer,),
    ("pirat/dagger",): (dagger,),
    ("pirat/chainmail",): (vest,),
    ("pirat/flintlock",): (flintlock,),
    ("equipment/equipment",): (chest,),
    ("equipment/gunpowder", "equipment/gunpowdericon"): (keg,),
    ("equipment/armor", "equipment/armoricon"): (vest, False),
    ("tropicalmap/tropicalitem",): (ticket,),
    ("tropicalmap/tropicalcount",): (shield, "skull",
                                     of(paint, "jungle", (0.03, 0.22, 0.12), occlusion=0)),
    ("premium",): (crown,),
    ("infinit",): (endless,),
    ("quest/goldiconquest", "UIIcons/gold"): (coins,),
    ("quest/expiconquest",): (star,),
    ("quest/pearlsiconquest", "UIIcons/pearl"): (pearl,),
    ("quest/levelupiconquest",): (arrow,),
}


def icon(thing, *version):
    studio.clear()
    shape = Shape("thing")
    thing(shape, *version)
    if shape.faces:
        shape.build()
    raw = studio.photograph(288, 288, (0.5, 0.48), 16, elevation=24, zoom=1.5, shaded=False)
    return framed(raw)


def framed(raw, size=SIZE):
    """Fills the icon with the thing and draws a dark line around it, which keeps it readable on
    any ground."""
    box = raw.getchannel("A").point(lambda a: 255 * (a > 40)).getbbox()
    side = max(box[2] - box[0], box[3] - box[1])
    side += side // 11
    left, top = (box[0] + box[2] - side) // 2, (box[1] + box[3] - side) // 2
    picture = raw.crop((left, top, left + side, top + side)).resize((size, size), Image.LANCZOS)
    line = picture.getchannel("A").filter(ImageFilter.MaxFilter(5)).filter(
        ImageFilter.GaussianBlur(0.9)).point(lambda a: int(a * 0.85))
    edge = Image.new("RGBA", (size, size), (22, 12, 7, 0))
    edge.putalpha(line)
    edge.alpha_composite(picture)
    return edge


if __name__ == "__main__":
    wanted = sys.argv[sys.argv.index("--") + 1:] if "--" in sys.argv else []
    for names, (thing, *version) in ICONS.items():
        if not wanted or set(names) & set(wanted):
            picture = icon(thing, *version)
            for name in names:
                prints.save(name, picture, 256)
