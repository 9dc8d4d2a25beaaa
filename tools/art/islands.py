"""Renders the islands and the harbour hut: `blender -b -P tools/art/islands.py -- [name ...]`.

An island is a row of ISLANDS: a random seed, its radius, its hills, what grows there and what
people built. The outline that ships steer around is written beside each picture.
"""

import math
import os
import sys
from dataclasses import dataclass

sys.path.insert(0, os.path.dirname(os.path.abspath(__file__)))

import bpy
import numpy as np
from mathutils import Matrix
from PIL import Image

import prints
import seas
import studio
from studio import Shape, paint


@dataclass
class Island:
    seed: int
    radius: float = 3.0  # on the water, in world units from left to right
    hills: float = 1.0  # height of the highest ground
    cliffs: float = 0.6  # 0 rolling hills, 1 table mountains
    palms: int = 26
    trees: int = 60
    rocks: int = 16
    volcano: bool = False
    built: tuple = ()  # of "huts", "light", "fort", "wreck", "pier"
    grass: tuple = (0.13, 0.23, 0.035)
    rock: tuple = (0.33, 0.25, 0.18)
    sand: tuple = (0.76, 0.55, 0.30)
    pixels_per_unit: int = 100


GRIM = dict(grass=(0.12, 0.15, 0.05), rock=(0.17, 0.15, 0.15), sand=(0.42, 0.35, 0.27))
ISLANDS = {
    "island_1": Island(11, 2.7, 0.9, palms=30, built=("huts", "pier")),
    "island_2": Island(23, 3.3, 1.5, 0.9, trees=90),
    "island_3": Island(37, 2.1, 0.35, 0.2, palms=30, trees=14, rocks=10, built=("wreck",)),
    "island_4": Island(41, 3.0, 1.2, 0.7, built=("light",)),
    "island_5": Island(53, 3.4, 1.9, 0.5, volcano=True, trees=70),
    "island_6": Island(67, 2.4, 1.4, 1.0, palms=8, trees=40, rocks=30),
    "island_7": Island(71, 3.2, 1.0, 0.5, trees=150, palms=16),
    "island_8": Island(83, 2.8, 1.1, 0.8, built=("fort",)),
    "island_9": Island(97, 3.1, 1.7, 1.0, palms=4, trees=36, rocks=36, **GRIM),
    "island_10": Island(101, 2.6, 0.8, 0.6, palms=6, trees=20, rocks=30, built=("wreck",), **GRIM),
    "island_11": Island(113, 3.3, 2.1, 0.7, palms=0, trees=16, rocks=34, volcano=True, **GRIM),
    "island_12": Island(127, 2.5, 0.7, 0.3, palms=44, trees=30, sand=(0.86, 0.70, 0.46)),
    "island_quest": Island(139, 2.7, 0.9, 0.6, palms=22, trees=40, built=("huts", "pier", "light")),
    "island_guild": Island(149, 2.5, 0.9, 0.8, palms=14, trees=36, built=("fort", "huts"),
                           pixels_per_unit=200),
}


class Ground:
    """The shape of an island: where its shore runs and how high the land is."""

    def __init__(self, island, grid=340):
        self.island, self.dice = island, np.random.default_rng(island.seed)
        self.wobble = [(n, self.dice.uniform(0.4, 1) * 0.22 / n**0.9, self.dice.uniform(0, 6.3))
                       for n in (1, 2, 3, 5, 8)]
        self.reach = island.radius * 1.4
        line = np.linspace(-self.reach, self.reach, grid)
        self.x, self.y = np.meshgrid(line, line)
        self.inland = self.shore(np.arctan2(self.y, self.x)) - np.hypot(
            self.x, self.y)  # distance from the water
        wild = seas.noise(grid, island.seed, 2, 50, 1.9, 1)
        rise = np.clip((self.inland - 0.42 + 0.13 * wild) / (island.radius * 0.62), 0, 1)**0.8
        land = island.hills * rise * (0.80 + 0.24 * wild)
        step = 0.42
        part = land / step
        terraces = step * (np.floor(part) + np.clip(
            (part % 1 - 0.62) / 0.30, 0, 1)**1.2 + 0.10 * (part % 1))
        land = land + (terraces - land) * island.cliffs
        if island.volcano:
            far = np.hypot(self.x - 0.1, self.y - 0.3 * island.radius) / island.radius
            cone = island.hills * np.clip(1.25 - 2.3 * far, 0, 1)**1.15 * (1 + 0.05 * wild)
            crater = np.clip(1 - far / 0.17, 0, 1) * island.hills * 0.55
            land = np.maximum(land * 0.6, cone - crater)
            self.lava = far < 0.085
        beach = np.where(self.inland > 0, 0.10 * np.clip(self.inland, 0, 0.9)**1.1,
                         self.inland * 0.5)
        self.z = beach + np.maximum(land, 0) * (self.inland > 0.12)
        slope_y, slope_x = np.gradient(self.z, line, line)
        self.slope = np.hypot(slope_x, slope_y)

    def shore(self, angle):
        return self.island.radius * (0.92 + sum(size * np.cos(n * angle + turn)
                                                for n, size, turn in self.wobble))

    def at(self, x, y, field=None):
        size = len(self.z)
        spot = lambda v: int(np.clip((v / self.reach + 1) / 2 * (size - 1), 0, size - 1))
        return (self.z if field is None else field)[spot(y), spot(x)]

    def colours(self):
        island = self.island
        wild = seas.noise(len(self.z), island.seed + 1, 6, 90, 1.0, 1)[..., None]
        sand, grass, rock = (np.array(c) for c in (island.sand, island.grass, island.rock))
        wet = np.clip((self.inland - 0.02) / 0.12, 0, 1)[..., None]
        colour = sand * (0.55 + 0.45 * wet) * (1 + 0.05 * wild)
        green = np.clip((self.inland[..., None] - 0.42 + 0.10 * wild) / 0.10, 0, 1)
        meadow = grass * (1 + 0.22 * wild) + np.array((0.10, 0.06, 0.0)) * np.clip(wild - 0.6, 0, 1)
        colour = colour + (meadow - colour) * green
        strata = 1 + 0.16 * np.sin(self.z * 38 + 2 * wild[..., 0])[..., None] + 0.10 * wild
        bare = np.clip((self.slope - 0.85) / 0.45, 0, 1)[..., None]
        if island.volcano:
            bare = np.maximum(
                bare, np.clip((self.z[..., None] - island.hills * 0.42 + 0.1 * wild) / 0.2, 0, 1))
        colour = colour + (rock * strata - colour) * bare
        return np.clip(colour, 0.005, 1)

    def build(self):
        size = len(self.z)
        mesh = bpy.data.meshes.new("ground")
        corner = np.arange(size * size).reshape(size, size)
        quads = np.stack([corner[:-1, :-1], corner[:-1, 1:], corner[1:, 1:], corner[1:, :-1]],
                         -1).reshape(-1, 4)
        quads = quads[(self.inland.ravel()[quads] > -0.04).all(axis=1)]
        mesh.from_pydata(
            np.stack([self.x, self.y, self.z], -1).reshape(-1, 3).tolist(), [], quads.tolist())
        tint = mesh.color_attributes.new("tint", "FLOAT_COLOR", "POINT")
        tint.data.foreach_set(
            "color",
            np.concatenate([self.colours(), np.ones((size, size, 1))], -1).ravel())
        material = paint("ground", (1, 1, 1), rough=0.95, grain=0.12, grain_size=(5, 5, 5))
        links, nodes = material.node_tree.links, material.node_tree.nodes
        source = nodes.new("ShaderNodeVertexColor")
        source.layer_name = "tint"
        scale = next(n for n in nodes if n.type == "VECT_MATH")
        links.new(source.outputs["Color"], scale.inputs[0])
        mesh.materials.append(material)
        thing = bpy.data.objects.new("ground", mesh)
        bpy.context.collection.objects.link(thing)

    def places(self, count, fits):
        """Random spots that `fits` (x, y, z, inland, slope) accepts; few if there is little
        room."""
        found = []
        for _ in range(count * 40):
            x, y = self.dice.uniform(-self.reach, self.reach, 2)
            spot = (x, y, self.at(x, y), self.at(x, y, self.inland), self.at(x, y, self.slope))
            if len(found) < count and fits(*spot) and all(
                    math.hypot(x - a, y - b) > 0.13 for a, b, _ in found):
                found.append(spot[:3])
        return found


def palm(seed):
    dice, plant = np.random.default_rng(seed), Shape("palm")
    bark, nut = paint("bark", (0.24, 0.14, 0.07)), paint("nut", (0.12, 0.05, 0.02))
    leaves = [
        paint(f"frond{i}", c, rough=0.6, grain=0.3, occlusion=0.4)
        for i, c in enumerate(((0.10, 0.26, 0.03), (0.16, 0.33, 0.04)))
    ]
    lean, height = dice.uniform(0.08, 0.26), dice.uniform(0.52, 0.72)
    stem = [(lean * t * t, 0, height * t) for t in np.linspace(0, 1, 6)]
    for i, (a, b) in enumerate(zip(stem, stem[1:])):
        plant.tube(a, b, 0.026 - 0.002 * i, bark, 0.021 - 0.002 * i, 6)
    top = stem[-1]
    for i in range(11):
        angle, length, lift = 2 * math.pi * i / 11 + dice.uniform(-0.2, 0.2), dice.uniform(
            0.27, 0.36), dice.uniform(0.05, 0.16)
        rows = []
        for t in np.linspace(0, 1, 7):
            out, up = length * t, lift * math.sin(2.2 * t) - 0.20 * t**2.4
            wide = 0.052 * math.sin(math.pi * min(1, 0.12 + 0.88 * t)) + 0.003
            rows.append([(top[0] + out * math.cos(angle) - side * wide * math.sin(angle),
                          top[1] + out * math.sin(angle) + side * wide * math.cos(angle),
                          top[2] + up - abs(side) * wide * 0.7) for side in (-1, 0, 1)])
        plant.sheet(rows, leaves[i % 2], smooth=False)
    for i in range(3):
        plant.ball(
            (top[0] + 0.03 * math.cos(2.1 * i), top[1] + 0.03 * math.sin(2.1 * i), top[2] - 0.02),
            0.022, nut, steps=4)
    return plant.build()


def tree(seed):
    dice, plant = np.random.default_rng(seed), Shape("tree")
    plant.tube((0, 0, 0), (0, 0, 0.14), 0.025, paint("bark", (0.24, 0.14, 0.07)), sides=6)
    for i in range(7):
        green = paint(f"leaf{i % 3}",
                      ((0.05, 0.15, 0.02), (0.08, 0.20, 0.03), (0.13, 0.25, 0.04))[i % 3],
                      grain=0.5, grain_size=(9, 9, 9), rough=0.9)
        x, y = dice.uniform(-0.09, 0.09, 2)
        plant.ball((x, y, 0.17 + 0.022 * i),
                   dice.uniform(0.07, 0.11) * (1.1 - 0.07 * i), green, (1, 1, 0.8), 6)
    return plant.build()


def boulder(seed, colour):
    dice, stone = np.random.default_rng(seed), Shape("boulder")
    stone.ball((0, 0, 0.02), 0.13,
               paint("stone", tuple(0.9 * c for c in colour), grain=0.3, grain_size=(8, 8, 8)),
               (1, 0.8, 0.7), 5)
    stone.corners = [c * dice.uniform(0.75, 1.2) for c in stone.corners]
    stone.faces = [(corners, slot, False, uv) for corners, slot, _, uv in stone.faces]
    return stone.build()


def hut(roof=(0.50, 0.30, 0.10), size=1.0):
    house = Shape("hut")
    wall, thatch, dark = paint("wall", (0.50, 0.33, 0.18)), paint(f"roof{roof}", roof, grain=0.4,
                                                                  grain_size=(20, 3, 20)), paint(
                                                                      "door", (0.06, 0.03, 0.02))
    w, d, h = 0.17 * size, 0.13 * size, 0.15 * size
    house.box((0, 0, h / 2 - 0.03), (2 * w, 2 * d, h + 0.06), wall)
    ridge, eave = h + 0.15 * size, h - 0.03 * size
    for side in (-1, 1):
        house.quad([(-w * 1.25, side * d * 1.45, eave), (w * 1.25, side * d * 1.45, eave),
                    (w * 1.1, 0, ridge), (-w * 1.1, 0, ridge)], thatch)
        house.quad([(side * w, -d, h), (side * w, d, h), (side * w, 0, ridge)], wall)
    house.box((0, -d, h * 0.36), (0.07 * size, 0.012, h * 0.75), dark)
    for x in (-0.11, 0.11):
        house.box((x * size, -d, h * 0.6), (0.05 * size, 0.012, 0.045 * size),
                  paint("window", (1, 0.62, 0.2), glow=0.5))
    return house.build()


def lighthouse():
    tower = Shape("light")
    white, red, lamp, roof = (paint("limewash",
                                    (0.80, 0.76, 0.66)), paint("stripe", (0.50, 0.05, 0.03)),
                              paint("lamp", (1, 0.68, 0.25),
                                    glow=1.5), paint("copper", (0.12, 0.30, 0.24)))
    for i in range(5):
        tower.turned([(0.13 - 0.012 * i, 0.16 * i - 0.05), (0.118 - 0.012 * i, 0.16 * i + 0.11)],
                     (white, red)[i % 2], 16)
    tower.turned([(0.0, 0.75), (0.11, 0.75), (0.11, 0.78), (0.0, 0.78)], roof, 16)
    tower.turned([(0.055, 0.78), (0.055, 0.88)], lamp, 12)
    tower.turned([(0.08, 0.88), (0.0, 0.98)], roof, 12)
    return tower.build()


def fort():
    walls = Shape("fort")
    stone, dark, cloth = paint("masonry", (0.44, 0.36, 0.27), grain=0.3,
                               grain_size=(8, 8, 16)), paint("gate", (0.05, 0.03, 0.02)), paint(
                                   "banner", (0.04, 0.28, 0.32), glow=0.2)
    half = 0.42
    corners = [(-half, -half), (half, -half), (half, half), (-half, half)]
    for (ax, ay), (bx, by) in zip(corners, corners[1:] + corners[:1]):
        walls.box(((ax + bx) / 2, (ay + by) / 2, 0.10),
                  (abs(bx - ax) + 0.08, abs(by - ay) + 0.08, 0.34), stone)
        for i in range(7):
            t = (i + 0.5) / 7
            walls.box((ax + (bx - ax) * t, ay + (by - ay) * t, 0.30), (0.07, 0.07, 0.07), stone)
        walls.turned([(0.14, -0.1), (0.12, 0.38), (0.15, 0.42), (0.15, 0.48), (0.11, 0.48),
                      (0.11, 0.44), (0, 0.44)], stone, 12, (ax, ay, 0))
    walls.box((0, 0, 0.25), (0.34, 0.34, 0.62), stone)
    walls.quad([(-0.2, -0.2, 0.56), (0.2, -0.2, 0.56), (0, 0, 0.78)], cloth)
    for i in range(4):
        a, b = [(-0.2, -0.2), (0.2, -0.2), (0.2, 0.2), (-0.2, 0.2)][i], [(0.2, -0.2), (0.2, 0.2),
                                                                         (-0.2, 0.2),
                                                                         (-0.2, -0.2)][i]
        walls.quad([(*a, 0.56), (*b, 0.56), (0, 0, 0.80)], cloth)
    walls.box((0, -half - 0.045, 0.10), (0.14, 0.02, 0.20), dark)
    walls.tube((0, 0, 0.75), (0, 0, 1.05), 0.010, dark)
    walls.quad([(0, 0, 0.90), (0.20, 0, 0.92), (0.20, 0, 1.02), (0, 0, 1.03)], cloth)
    return walls.build()


def wreck():
    import ships
    yard = ships.Shipyard(ships.FLEET["Npc/sloop"], "lowered", 20, 0)
    return yard.build()


def pier():
    planks, wood = Shape("pier"), paint("plank", (0.34, 0.20, 0.10), grain=0.4)
    for i in range(12):
        planks.box((0, -0.08 * i, 0.09), (0.18, 0.068, 0.02), wood)
        if i % 3 == 2:
            for x in (-0.08, 0.08):
                planks.tube((x, -0.08 * i, -0.1), (x, -0.08 * i, 0.14), 0.013, wood, sides=6)
    return planks.build()


def copies(models, places, dice, low, high):
    """Scatters copies of some models, each turned and sized differently."""
    for i, place in enumerate(places):
        thing = models[i % len(models)].copy()
        bpy.context.collection.objects.link(thing)
        thing.matrix_world = Matrix.Translation(place) @ Matrix.Rotation(
            dice.uniform(0, 6.3), 4, "Z") @ Matrix.Scale(dice.uniform(low, high), 4)
    for model in models:
        bpy.data.objects.remove(model)


def settle(ground, built):
    """Puts buildings where they belong; keeps their spots free of plants."""
    taken = []

    def put(thing, x, y, sink=0.0, turn=0.0, tilt=0.0, size=1.0, z=None):
        height = ground.at(x, y) if z is None else z
        thing.matrix_world = Matrix.Translation((x, y, height - sink)) @ Matrix.Rotation(
            turn, 4, "Z") @ Matrix.Rotation(tilt, 4, "X") @ Matrix.Scale(size, 4)
        taken.append((x, y, 0.62 * size))

    front = lambda angle, inland: ((ground.shore(angle) - inland) * math.cos(angle),
                                   (ground.shore(angle) - inland) * math.sin(angle))
    if "fort" in built:
        high = np.where(ground.slope < 0.5, ground.z, 0)
        high[ground.inland < 0.9] = 0
        row, column = np.unravel_index(np.argmax(high - 0.15 * np.hypot(ground.x, ground.y)),
                                       high.shape)
        put(fort(), ground.x[row, column], ground.y[row, column], 0.05, 0.5, size=1.15)
    if "light" in built:
        put(lighthouse(), *front(-0.55, 0.45), 0.02, size=1.25)
    if "pier" in built:
        put(pier(), *front(-1.75, 0.18), z=0, turn=-0.18)
    if "wreck" in built:
        put(wreck(), *front(-2.3, 0.12), 0.03, 0.5, 0.38)
    if "huts" in built:
        for i, angle in enumerate((-1.25, -1.52, -2.05, -2.35)):
            put(hut(((0.46, 0.27, 0.09), (0.42, 0.10, 0.05))[i % 2]),
                *front(angle, 0.62 + 0.1 * (i % 2)), 0.01, angle + math.pi / 2, size=1.1)
    return taken


def shallows(ground, width, height, pivot, scale):
    """The light water and the foam around the shore, painted on the plane of the sea."""
    column, row = np.meshgrid(np.arange(width), np.arange(height))
    x = (column - width * pivot[0]) / scale
    y = (height * (1 - pivot[1]) - row) / scale * 2
    out = np.hypot(x, y) - ground.shore(np.arctan2(y, x))
    size = max(width, height)
    wild = seas.noise(size, ground.island.seed + 5, 8, 90, 1.2, 2)[:height, :width]
    slow = seas.noise(size, ground.island.seed + 6, 3, 14, 1.2, 2)[:height, :width]
    room = ground.island.radius * 0.30
    glow = np.clip(1 - (out + 0.05 * slow) / room, 0, 1)**1.7 * 0.72
    line = lambda where, thick: np.clip(1 - np.abs(out + 0.035 * slow - where) / thick, 0, 1)
    surf = np.clip(
        line(0.03, 0.075) * (1.15 + 0.35 * wild) +
        line(0.20, 0.030) * np.clip(0.45 + 0.6 * wild, 0, 1) +
        line(0.36, 0.022) * np.clip(0.1 + 0.5 * wild, 0, 1), 0, 1)
    near, foam = np.array((128, 226, 208)), np.array((240, 252, 250))
    alpha = surf + glow * (1 - surf)
    colour = (foam * surf[..., None] + near *
              (glow * (1 - surf))[..., None]) / np.maximum(alpha, 1e-3)[..., None]
    return Image.fromarray(np.dstack([colour, alpha * 255]).astype(np.uint8), "RGBA")


def furnish(ground):
    """Builds the land and everything that stands on it."""
    island = ground.island
    ground.build()
    taken = settle(ground, island.built)
    free = lambda x, y: all(math.hypot(x - a, y - b) > r for a, b, r in taken)
    dice = ground.dice
    copies([palm(i) for i in range(5)],
           ground.places(
               island.palms,
               lambda x, y, z, inland, slope: 0.22 < inland < 0.85 and slope < 0.5 and free(x, y)),
           dice, 0.8, 1.15)
    copies([tree(i) for i in range(5)],
           ground.places(
               island.trees, lambda x, y, z, inland, slope: inland > 0.6 and slope < 0.7 and free(
                   x, y) and not (island.volcano and z > island.hills * 0.45)), dice, 0.9, 1.6)
    copies([boulder(i, island.rock) for i in range(5)],
           ground.places(island.rocks,
                         lambda x, y, z, inland, slope: -0.12 < inland < 0.16 or slope > 1.2), dice,
           0.5, 1.5)
    if island.volcano:
        lava = Shape("lava")
        lava.turned([(0.28, 0), (0, 0)],
                    paint("lava", (1, 0.16, 0.01), glow=0.9, grain=0.9, grain_size=(5, 5, 5)), 16,
                    (0.1, 0.3 * island.radius, island.hills * 0.80))
        lava.build()


def render(name, island):
    studio.clear()
    ground = Ground(island)
    furnish(ground)
    angles = np.linspace(0, 2 * math.pi, 28, endpoint=False)
    shore = ground.shore(angles)
    scale = island.pixels_per_unit
    margin = island.radius * 0.30
    left_right = np.abs(shore * np.cos(angles)).max() + margin
    bottom = (-shore * np.sin(angles)).max() / 2 + margin / 2 + 0.2 * ("pier" in island.built)
    top = max((ground.y / 2 + ground.z * 0.866)[ground.inland > 0].max() +
              (1.35 if "fort" in island.built else 0.9),
              (shore * np.sin(angles)).max() / 2 + margin / 2)
    width, height = int(2 * left_right * scale), int((bottom + top) * scale)
    pivot = (0.5, bottom / (bottom + top))
    land = studio.photograph(width, height, pivot, samples=10, zoom=scale / 100)
    picture = shallows(ground, width, height, pivot, scale)
    picture.alpha_composite(land)
    middle = (bottom + top) / 2 - bottom
    outline = [[round(r * math.cos(a), 3),
                round(r * math.sin(a) / 2 - middle, 3)]
               for r, a in zip(shore.tolist(), angles.tolist())]
    prints.save("World/" + name, picture, 256, pixelsPerUnit=scale, pivot=[0.5, 0.5],
                outline=outline)


def quest_giver():
    """A harbour hut with a flag, on its own little pier."""
    studio.clear()
    hut((0.42, 0.10, 0.05), 1.7).matrix_world = Matrix.Translation(
        (0, 0.1, 0.14)) @ Matrix.Rotation(0.35, 4, "Z")
    yard, wood = Shape("yard"), paint("plank", (0.34, 0.20, 0.10), grain=0.4)
    for i in range(13):
        yard.box((-0.55 + 0.092 * i, 0, 0.10), (0.084, 0.95, 0.03), wood)
    for x in (-0.55, 0.55):
        for y in (-0.45, 0.45):
            yard.tube((x, y, 0), (x, y, 0.20), 0.025, wood)
    yard.tube((0.42, -0.2, 0.1), (0.42, -0.2, 1.12), 0.016, wood)
    flag = paint("flag", (0.85, 0.50, 0.08), glow=0.3, occlusion=0)
    yard.sheet([[(0.42 + 0.38 * t, -0.2 + 0.05 * math.sin(6 * t), z)
                 for t in np.linspace(0, 1, 9)]
                for z in (0.84, 1.10)], flag)
    for x, y, s in ((-0.42, -0.32, 1), (-0.30, -0.38, 0.8)):
        yard.turned([(0.05 * s, 0.11), (0.065 * s, 0.18), (0.05 * s, 0.25), (0, 0.25)],
                    paint("barrel", (0.22, 0.10, 0.04)), 12, (x, y, 0))
    yard.box((0.16, -0.36, 0.18), (0.15, 0.13, 0.12), paint("crate", (0.48, 0.30, 0.13)))
    yard.build()
    prints.save("World/questgiver", studio.photograph(176, 176, (0.5, 0.32), 24), 256,
                pixelsPerUnit=100, pivot=[0.5, 0.32])


if __name__ == "__main__":
    for name in sys.argv[sys.argv.index("--") +
                         1:] if "--" in sys.argv else [*ISLANDS, "questgiver"]:
        quest_giver() if name == "questgiver" else render(name, ISLANDS[name])
