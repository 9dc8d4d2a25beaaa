"""Paints the captains who hand out quests: `blender -b -P tools/art/captains.py -- [map ...]`

Every one of them begins as the same head, which their features pull into shape; then they grow
hair and beard strand by strand and dress. Lengths are decimetres: x to the viewer's right, y away
from the viewer, z up, the eyes at z = 0.1.
"""

import json
import math
import os
import sys
from dataclasses import dataclass, field

FOLDER = os.path.dirname(os.path.abspath(__file__))
sys.path.insert(0, FOLDER)

import bmesh
import bpy
import numpy as np
from mathutils import Vector
from mathutils.bvhtree import BVHTree
from PIL import Image, ImageDraw, ImageFilter

import prints
import relief
import seas
import studio
from studio import Shape, paint

SIZE = (512, 768)
EYE = (0.305, -0.89, 0.095)

# What each feature does: places on the right half of the face, how far each reaches, and where it
# goes there for a strength of 1. The left half mirrors it.
FEATURES = {
    "nose": [((0, -1.32, -0.28), (0.16, 0.30, 0.22), (0, -0.16, -0.05))],
    "hook": [((0, -1.22, -0.02), (0.12, 0.3, 0.13), (0, -0.11, 0)),
             ((0, -1.32, -0.30), (0.12, 0.3, 0.11), (0, 0.02, -0.07))],
    "nostrils": [((0.17, -1.2, -0.34), (0.12, 0.3, 0.12), (0.07, -0.01, 0.01))],
    "bridge": [((0, -1.2, 0.05), (0.13, 0.25, 0.22), (0, -0.08, 0))],
    "brow": [((0.28, -1.1, 0.25), (0.30, 0.25, 0.10), (0, -0.09, -0.035))],
    "cheekbones": [((0.55, -0.85, -0.12), (0.25, 0.35, 0.16), (0.08, -0.07, 0.02))],
    "cheeks": [((0.48, -0.85, -0.48), (0.26, 0.45, 0.28), (0.11, -0.07, -0.02))],
    "jaw": [((0.55, -0.45, -0.75), (0.32, 0.45, 0.30), (0.13, 0, -0.03))],
    "chin": [((0, -1.1, -0.95), (0.24, 0.35, 0.22), (0, -0.10, -0.09))],
    "lips": [((0, -1.25, -0.53), (0.20, 0.16, 0.05), (0, -0.035, 0.022)),
             ((0, -1.25, -0.68), (0.18, 0.16, 0.06), (0, -0.05, -0.028))],
    "smile": [((0.24, -1.1, -0.61), (0.13, 0.25, 0.11), (0.035, 0.01, 0.065)),
              ((0.45, -0.95, -0.30), (0.20, 0.3, 0.16), (0, -0.04, 0.03))],
    "bags": [((0.30, -1.05, -0.07), (0.14, 0.15, 0.05), (0, -0.035, 0))],
    "long": [((0, -1.0, -0.95), (1.2, 2.0, 0.65), (0, 0, -0.13))],
    "wide": [((0.65, -0.7, -0.35), (0.50, 0.9, 0.70), (0.09, 0, 0))],
    "neck": [((0.5, -0.3, -1.35), (0.5, 0.9, 0.45), (0.14, 0, 0))],
    "skull": [((0.7, -0.2, 0.5), (0.5, 1.0, 0.8), (0.08, 0, 0))],
    "slant": [((0.42, -1.0, 0.1), (0.14, 0.2, 0.12), (0, 0, 0.05))],
    "lids": [((0.30, -1.06, 0.165), (0.15, 0.12, 0.055), (0, -0.015, -0.035))],
}


@dataclass
class Captain:
    sea: str
    sky: tuple  # above, at the horizon
    features: dict = field(default_factory=dict)
    skin: tuple = (0.62, 0.36, 0.25)
    eyes: tuple = (70, 48, 28)
    woman: bool = False
    age: float = 0.4
    hair: tuple = (0.05, 0.03, 0.02)
    locks: float = 0.28  # how far the hair falls
    curl: float = 0.3
    beard: tuple = ()  # parts that grow, of BEARD
    beard_length: float = 0.3
    hat: tuple = ()  # of HATS, then what it takes
    coat: tuple = (0.03, 0.06, 0.16)
    trim: tuple = (1.0, 0.50, 0.085)
    waistcoat: tuple = (0.30, 0.22, 0.12)
    neck: str = "cravat"
    extras: tuple = ()
    turn: float = 20
    seed: int = 1


def smooth(value, low, high):
    t = np.clip((value - low) / (high - low), 0, 1)
    return t * t * (3 - 2 * t)


def solid(name, points, faces, material, attribute=None):
    """A smooth mesh of many points; `attribute` gives each a shade."""
    mesh = bpy.data.meshes.new(name)
    mesh.from_pydata(np.asarray(points).tolist(), [], np.asarray(faces).tolist())
    mesh.polygons.foreach_set("use_smooth", np.ones(len(mesh.polygons), bool))
    mesh.materials.append(material)
    if attribute is not None:
        mesh.attributes.new("shade", "FLOAT", "POINT").data.foreach_set(
            "value", np.asarray(attribute, np.float32))
    thing = bpy.data.objects.new(name, mesh)
    bpy.context.collection.objects.link(thing)
    return thing


class Head:
    """The head of one captain: its surface, and the places on it before features moved them."""

    def __init__(self, captain):
        self.captain = captain
        data = json.load(open(os.path.join(FOLDER, "head.json")))
        cage = bpy.data.meshes.new("head")
        cage.from_pydata(data["points"], [], data["faces"])
        for number, layer in enumerate(("skin", "front")):
            uv = cage.uv_layers.new(name=layer)
            for polygon, corners in zip(cage.polygons, data["skin"]):
                for loop, corner in zip(polygon.loop_indices, corners):
                    x, _, z = cage.vertices[cage.loops[loop].vertex_index].co
                    uv.data[loop].uv = corner if number == 0 else ((x + 1) / 2, (z + 1.2) / 2)
        thing = bpy.data.objects.new("head", cage)
        bpy.context.collection.objects.link(thing)
        thing.modifiers.new("round", "SUBSURF").levels = 3
        self.mesh = bpy.data.meshes.new_from_object(
            thing.evaluated_get(bpy.context.evaluated_depsgraph_get()))
        bpy.data.objects.remove(thing)
        self.rest = np.empty((len(self.mesh.vertices), 3))
        self.mesh.vertices.foreach_get("co", self.rest.ravel())
        self.points = self.shape(self.rest)
        self.mesh.vertices.foreach_set("co", self.points.ravel())
        self.mesh.update()
        self.mesh.polygons.foreach_set("use_smooth", np.ones(len(self.mesh.polygons), bool))
        self.normals = np.empty_like(self.points)
        self.mesh.vertices.foreach_get("normal", self.normals.ravel())
        self.tree = BVHTree.FromPolygons(self.points.tolist(),
                                         [p.vertices[:] for p in self.mesh.polygons])

    def shape(self, points):
        moved = points.copy()
        # Larger eyes read better from afar.
        for side in (-1, 1):
            away = moved - np.array((side * EYE[0], -1.05, EYE[2]))
            near = np.exp(-(away[:, 0]**2 / 0.05 + away[:, 1]**2 / 0.08 + away[:, 2]**2 / 0.022))
            moved += away * np.array((0.20, 0, 0.42)) * near[:, None] * (1.15 if self.captain.woman else 1)
        features = dict(self.captain.features)
        if self.captain.woman:
            for name, strength in dict(brow=-0.6, nostrils=-0.9, nose=-0.3, smile=0.5, jaw=-0.2,
                                       cheekbones=0.2).items():
                features[name] = features.get(name, 0) + strength
        for name, strength in features.items():
            for centre, reach, move in FEATURES[name]:
                for side in (-1, 1) if centre[0] else (1,):
                    mirror = np.array((side, 1, 1))
                    away = (points - np.array(centre) * mirror) / np.array(reach)
                    weight = np.exp(-(away**2).sum(axis=1)) * strength
                    moved += weight[:, None] * np.array(move) * mirror
        if self.captain.woman:
            # Softer: narrower jaw, nose and neck, a shorter chin, fuller cheeks, a smooth brow.
            low = smooth(-points[:, 2], 0.35, 1.0) * (1 - smooth(-points[:, 2], 1.2, 1.9))
            moved[:, 0] *= 1 - 0.09 * low
            moved[:, 2] += 0.08 * low
            neck = smooth(-points[:, 2], 0.95, 1.3) * (1 - smooth(-points[:, 2], 1.4, 1.9))
            moved[:, 0] *= 1 - 0.14 * neck
        moved[:, 0] *= 1 - 0.36 * smooth(-points[:, 2], 1.05, 1.5)  # leaves room for collars
        return moved

    def show(self, material):
        """Shows the skin that clothes leave bare."""
        solid = bmesh.new()
        solid.from_mesh(self.mesh)
        hidden = [f for f in solid.faces
                  if f.calc_center_median().z < -1.5 and abs(f.calc_center_median().x) > 0.75]
        bmesh.ops.delete(solid, geom=hidden, context="FACES")
        solid.to_mesh(self.mesh)
        solid.free()
        self.mesh.materials.clear()
        self.mesh.materials.append(material)
        thing = bpy.data.objects.new("head", self.mesh)
        bpy.context.collection.objects.link(thing)


def turned(points, degrees):
    """Turns a head's points on its neck, and sets it on the shoulders."""
    points = np.array(points, float)
    angle = math.radians(degrees) * smooth(points[..., 2], -1.9, -1.05)
    y = points[..., 1] + 0.1
    x = points[..., 0].copy()
    points[..., 0] = x * np.cos(angle) - y * np.sin(angle)
    points[..., 1] = x * np.sin(angle) + y * np.cos(angle) - 0.1
    points[..., 2] -= 0.24 * smooth(points[..., 2], -1.8, -1.0)
    return points


# ---- skin


def face_paint(captain):
    """What colours the face from the front, and its creases (dark is deep)."""
    scale = 512
    colour = Image.new("RGBA", (2 * scale, 2 * scale), (128, 128, 128, 255))
    crease = Image.new("L", colour.size, 128)
    place = lambda x, z: ((x + 1) * scale, (0.8 - z) * scale)

    def spot(x, z, wide, high, tone, strength, blur):
        layer = Image.new("L", colour.size)
        for side in (-1, 1) if x else (1,):
            cx, cy = place(side * x, z)
            ImageDraw.Draw(layer).ellipse(
                (cx - wide * scale, cy - high * scale, cx + wide * scale, cy + high * scale),
                fill=int(255 * strength))
        colour.paste(tone, (0, 0), layer.filter(ImageFilter.GaussianBlur(blur * scale)))

    def line(points, width, deep, sides=(-1, 1), blur=0.008):
        nonlocal crease
        layer = Image.new("L", colour.size)
        for side in sides:
            path = [place(side * x, z) for x, z in points]
            ImageDraw.Draw(layer).line(path, int(255 * min(1, deep)), int(width * scale), "curve")
        layer = layer.filter(ImageFilter.GaussianBlur(blur * scale))
        crease = Image.composite(Image.new("L", colour.size, 0), crease, layer)

    red = (158, 112, 106)
    spot(0, -0.28, 0.13, 0.10, red, 0.75, 0.06)
    spot(0.46, -0.25, 0.20, 0.14, red, 0.70, 0.09)
    spot(0.30, 0.10, 0.20, 0.13, (104, 94, 98), 0.75, 0.05)  # hollow eyes
    if captain.woman:
        spot(0, -0.605, 0.205, 0.095, (172, 92, 90), 0.72, 0.022)
        spot(0.32, 0.13, 0.17, 0.055, (70, 56, 58), 0.65, 0.03)
    else:
        spot(0, -0.61, 0.20, 0.06, (150, 108, 102), 0.6, 0.025)
        spot(0, -0.80, 0.52, 0.30, (112, 116, 120), 0.55, 0.10)  # shaved chin
    old = captain.age
    if old > 0.2:
        for i, z in enumerate((0.50, 0.60, 0.70)):
            line([(x, z + 0.03 * math.cos(5 * x + i)) for x in np.linspace(-0.42, 0.42, 12)],
                 0.010, 0.8 * old, (1,))
        line([(0.06, 0.20), (0.05, 0.29), (0.075, 0.36)], 0.012, old)
        line([(0.20, -0.34), (0.28, -0.44), (0.34, -0.56), (0.35, -0.68)], 0.016, 0.5 + 0.6 * old,
             blur=0.014)
        for turn in (-0.09, -0.01, 0.07):
            line([(0.50, 0.08 + turn / 3), (0.62, 0.08 + turn * 1.4)], 0.008, old)
        line([(0.19, -0.02), (0.28, -0.07), (0.40, -0.05)], 0.012, old)
        if old > 0.7:
            line([(0.50, -0.15), (0.47, -0.35), (0.50, -0.55)], 0.014, 0.6 * old, blur=0.02)
            line([(0.26, -0.72), (0.24, -0.86)], 0.012, 0.7 * old)
    dice = np.random.default_rng(captain.seed)
    for extra, *how in captain.extras:
        if extra == "scar":
            points = [place(*p) for p in how[0]]
            pen = Image.new("L", colour.size)
            ImageDraw.Draw(pen).line(points, 255, int(0.030 * scale), "curve")
            pen = pen.filter(ImageFilter.GaussianBlur(0.006 * scale))
            colour.paste((196, 124, 118), (0, 0), pen)
            crease = Image.composite(Image.new("L", colour.size, 30), crease, pen)
        if extra == "freckles":
            pen = ImageDraw.Draw(colour)
            for x, z in dice.normal((0, -0.16), (0.36, 0.10), (150, 2)):
                x, y = place(x, z)
                r = dice.uniform(1, 2.6)
                pen.ellipse((x - r, y - r, x + r, y + r), fill=(104, 84, 74))
    return colour.convert("RGB").filter(ImageFilter.GaussianBlur(1)), crease


def picture_node(nodes, links, picture, layer, name, plain=False):
    image = bpy.data.images.new(name, picture.width, picture.height, float_buffer=False)
    if plain:
        image.colorspace_settings.name = "Non-Color"
    pixels = np.asarray(picture.convert("RGBA"), np.float32)[::-1] / 255
    image.pixels.foreach_set(np.ascontiguousarray(pixels).ravel())
    image.pack()
    texture, place = nodes.new("ShaderNodeTexImage"), nodes.new("ShaderNodeUVMap")
    texture.image, texture.extension, place.uv_map = image, "EXTEND", layer
    links.new(place.outputs[0], texture.inputs[0])
    return texture.outputs["Color"]


def skin(captain):
    material = bpy.data.materials.new("skin")
    material.use_nodes = True
    nodes, links = material.node_tree.nodes, material.node_tree.links
    surface = nodes["Principled BSDF"]
    pores = Image.open(os.path.join(FOLDER, "head.jpg"))
    light = (np.asarray(pores, np.float32) / 255)**2.2
    light = np.clip(light / np.array((0.50, 0.30, 0.205)), 0, 2)**1.15 * np.array(captain.skin)
    pores = Image.fromarray((np.clip(light, 0, 1)**(1 / 2.2) * 255).astype(np.uint8))
    colour, crease = face_paint(captain)
    base = picture_node(nodes, links, pores, "skin", "pores")
    over = picture_node(nodes, links, colour, "front", "paint", True)
    double = nodes.new("ShaderNodeVectorMath")
    double.operation = "SCALE"
    double.inputs["Scale"].default_value = 2
    links.new(over, double.inputs[0])
    mix = nodes.new("ShaderNodeVectorMath")
    mix.operation = "MULTIPLY"
    links.new(base, mix.inputs[0])
    links.new(double.outputs[0], mix.inputs[1])
    links.new(mix.outputs[0], surface.inputs["Base Color"])
    bump = nodes.new("ShaderNodeBump")
    bump.inputs["Distance"].default_value, bump.inputs["Strength"].default_value = 0.03, 0.9
    links.new(picture_node(nodes, links, crease, "front", "crease", True), bump.inputs["Height"])
    links.new(bump.outputs[0], surface.inputs["Normal"])
    surface.inputs["Roughness"].default_value = 0.50
    surface.inputs["Specular"].default_value = 0.32
    return material


# ---- eyes


def eyes(captain, head):
    size = 256
    y, x = np.mgrid[-1:1:size * 1j, -1:1:size * 1j]
    r, a = np.hypot(x, y), np.arctan2(y, x)
    fibres = 0.75 + 0.35 * seas.noise(size, 3, 2, 40, 0.6)[(a * 40).astype(int) % size, (r * 60).astype(int)] * 0.5
    ball = np.ones((size, size, 3)) * np.array((206, 196, 186)) - smooth(r, 0.45, 0.95)[..., None] * np.array((50, 86, 86))
    iris = np.array(captain.eyes) * (fibres * (1.5 - 1.1 * smooth(r, 0.26, 0.45)))[..., None]
    ball = ball + (iris - ball) * (1 - smooth(r, 0.42, 0.48))[..., None]
    ball *= smooth(r, 0.17, 0.21)[..., None] * 0.97 + 0.03
    picture = Image.fromarray(np.clip(ball, 0, 255).astype(np.uint8))
    material = bpy.data.materials.new("eye")
    material.use_nodes = True
    nodes, links = material.node_tree.nodes, material.node_tree.links
    surface = nodes["Principled BSDF"]
    links.new(picture_node(nodes, links, picture, "UVMap", "iris"), surface.inputs["Base Color"])
    surface.inputs["Roughness"].default_value = 0.08
    shine = paint("glint", (1, 1, 1), glow=5, occlusion=0, grain=0)
    lashes = paint("lashes", (0.015, 0.01, 0.008), rough=0.8, occlusion=0, grain=0)
    radius = 0.185
    gaze = math.radians(-0.7 * captain.turn)
    for side in (-1, 1):
        centre = np.array((side * EYE[0], -1.075 + radius, EYE[2]))
        thing = Shape("eye")
        rows, spread = [], []
        for polar in np.linspace(0, 1.5, 14):
            ring = np.linspace(0, 2 * np.pi, 25)
            spread.append([(0.5 + 0.5 * math.sin(polar) * math.cos(t), 0.5 + 0.5 * math.sin(polar) * math.sin(t)) for t in ring])
            rows.append([(math.sin(polar) * math.cos(t), -math.cos(polar), math.sin(polar) * math.sin(t)) for t in ring])
        rows = np.array(rows) * radius
        look = np.array(((math.cos(gaze), -math.sin(gaze), 0), (math.sin(gaze), math.cos(gaze), 0), (0, 0, 1)))
        rows = turned(rows @ look.T + centre, captain.turn)
        for r in range(len(rows) - 1):
            for c in range(24):
                corners = ((r, c), (r, c + 1), (r + 1, c + 1), (r + 1, c))
                first = thing._add([rows[i] for i in corners])
                thing._face(list(range(first, first + 4)), material, True, [spread[i][j] for i, j in corners])
        thing.build()
        # Lashes follow the upper lid's edge; below them the lower lid has a fainter line.
        edges = head.lid(side)
        glint = turned([centre + (look @ np.array((0, -1, 0))) * radius * 1.0], captain.turn)[0] + (-0.034, -0.004, 0.036)
        spark = Shape("glint")
        spark.ball(glint, 0.014, shine, steps=6)
        spark.build()
        for points, thick in edges:
            points = turned(points + np.array((0, -0.012, 0)), captain.turn)
            line = Shape("lashes")
            for i, (p, q) in enumerate(zip(points, points[1:])):
                t = i / (len(points) - 1)
                line.tube(p, q, thick * (0.5 + 0.7 * t), lashes, sides=6)
            line.build()


def lid(head, side):
    """The edges of an eye's upper and lower lid, from its inner to its outer corner."""
    count = {}
    for polygon in head.mesh.polygons:
        for edge in polygon.edge_keys:
            count[edge] = count.get(edge, 0) + 1
    rim = {i for edge, uses in count.items() if uses == 1 for i in edge}
    rim = [i for i in rim if 0.17 < side * head.rest[i, 0] < 0.45 and 0.02 < head.rest[i, 2] < 0.17
           and head.rest[i, 1] < -0.95]
    rim.sort(key=lambda i: side * head.rest[i, 0])
    first, last = head.rest[rim[0]], head.rest[rim[-1]]
    middle = lambda p: first[2] + (last[2] - first[2]) * (p[0] - first[0]) / (last[0] - first[0])
    upper = [i for i in rim if head.rest[i, 2] >= middle(head.rest[i])]
    lower = [i for i in rim if head.rest[i, 2] < middle(head.rest[i])]
    return [(head.points[upper], 0.022 if head.captain.woman else 0.014),
            (head.points[lower], 0.006)]


Head.lid = lid

# ---- hair

def BEARD_moustache(p):
    return (p[:, 2] > -0.56) & (p[:, 2] < -0.42) & (abs(p[:, 0]) < 0.30)


def BEARD_chin(p):
    return (abs(p[:, 0]) < 0.26) & (p[:, 2] < -0.73) & (p[:, 2] > -1.12)


def BEARD_cheeks(p):
    side = abs(p[:, 0])
    line = np.interp(side, (0.24, 0.36, 0.55, 0.64), (-0.66, -0.50, -0.36, 0.10))
    return (side > 0.24) & (p[:, 2] < line) & (p[:, 2] > -1.12) & (p[:, 1] > -1.15) & (p[:, 1] < -0.18)


def BEARD_whiskers(p):
    side = abs(p[:, 0])
    line = np.interp(side, (0.36, 0.45, 0.55, 0.64), (-0.62, -0.46, -0.30, 0.12))
    return (side > 0.38) & (p[:, 2] < line) & (p[:, 2] > -0.95) & (p[:, 1] < -0.18)


BEARD = {"moustache": BEARD_moustache, "chin": BEARD_chin, "cheeks": BEARD_cheeks, "whiskers": BEARD_whiskers}


def scalp(p):
    hairline = np.interp(p[:, 1], (-1.1, -0.75, -0.45, -0.15, 0.2, 0.8), (0.78, 0.70, 0.25, 0.05, -0.25, -0.55))
    return (p[:, 2] > hairline) & ~((abs(p[:, 0]) > 0.62) & (p[:, 2] < 0.25) & (p[:, 1] < 0.15) & (p[:, 1] > -0.2))


def hair_material(colour):
    material = bpy.data.materials.new("hair")
    material.use_nodes = True
    nodes, links = material.node_tree.nodes, material.node_tree.links
    surface = nodes["Principled BSDF"]
    shade = nodes.new("ShaderNodeAttribute")
    shade.attribute_name = "shade"
    mix = nodes.new("ShaderNodeVectorMath")
    mix.operation = "SCALE"
    mix.inputs[0].default_value = colour
    links.new(shade.outputs["Fac"], mix.inputs["Scale"])
    links.new(mix.outputs[0], surface.inputs["Base Color"])
    surface.inputs["Roughness"].default_value = 0.38
    surface.inputs["Specular"].default_value = 0.45
    return material


def strands(name, paths, thick, material, turn, dice):
    """Tapering strands along `paths` (strand, step, xyz)."""
    count, steps, _ = paths.shape
    if turn is not None:
        paths = turned(paths, turn)
    along = np.gradient(paths, axis=1)
    along /= np.linalg.norm(along, axis=2, keepdims=True) + 1e-9
    side = np.cross(along, (0.3, 1, 0.2))
    side /= np.linalg.norm(side, axis=2, keepdims=True) + 1e-9
    up = np.cross(along, side)
    width = thick * np.interp(np.linspace(0, 1, steps), (0, 0.15, 0.6, 1), (0.7, 1, 0.85, 0.12))
    ring = [paths + width[None, :, None] * (math.cos(a) * side + math.sin(a) * up)
            for a in (0, 2.094, 4.189)]
    points = np.stack(ring, 2).reshape(-1, 3)
    at = np.arange(count * steps * 3).reshape(count, steps, 3)
    faces = [np.stack([at[:, :-1, i], at[:, :-1, j], at[:, 1:, j], at[:, 1:, i]], -1).reshape(-1, 4)
             for i, j in ((0, 1), (1, 2), (2, 0))]
    shade = dice.lognormal(0, 0.30, count)[:, None] * np.linspace(0.65, 1.2, steps)
    solid(name, points, np.concatenate(faces), material, np.repeat(shade.ravel(), 3))


def grow(head, mask, count, length, flow, dice, lift=0.5, weight=1.0, curl=0.2, clump=0.6,
         clumps=60, steps=14, front=None):
    """Strands from the places where `mask` holds; `flow(roots)` says where each first lies,
    `weight` how soon it hangs."""
    places = np.flatnonzero(mask(head.rest))
    if not len(places):
        return np.empty((0, steps, 3))
    roots = dice.choice(places, count)
    start, out = head.points[roots] + dice.normal(0, 0.012, (count, 3)), head.normals[roots]
    length = length * dice.uniform(0.75, 1.1, count)
    way = flow(head.rest[roots]) + out * lift
    way /= np.linalg.norm(way, axis=1, keepdims=True)
    paths = [start]
    layer = dice.uniform(0.0, 0.10, count)
    for i in range(1, steps):
        way = way + np.array((0, 0, -weight)) / steps * 2
        way /= np.linalg.norm(way, axis=1, keepdims=True)
        point = paths[-1] + way * (length / steps)[:, None]
        for j, p in enumerate(point):
            near, normal, _, _ = head.tree.find_nearest(p)
            gap = (Vector(p) - near).dot(normal)
            keep = 0.02 + layer[j] * min(1, i / 4)
            if gap < keep:
                point[j] = near + normal * keep
        if front:
            point = front(point, layer)
        way = point - paths[-1]
        way /= np.linalg.norm(way, axis=1, keepdims=True) + 1e-9
        paths.append(point)
    paths = np.stack(paths, 1)
    leaders = dice.choice(count, min(clumps, count), replace=False)
    nearest = np.array([leaders[np.argmin(((start[leaders] - p)**2).sum(1))] for p in start])
    t = np.linspace(0, 1, steps)[None, :, None]
    paths = paths + (paths[nearest] - paths) * clump * t**0.9
    phase = dice.uniform(0, 6.28, count)[nearest][:, None]
    turns = dice.uniform(0.8, 1.2, count)[nearest][:, None]
    wave = 2.2 * np.pi * np.linspace(0, 1, steps)[None] * turns * length[nearest][:, None] * 1.3 + phase
    size = 0.13 * curl * min(1, length.mean() / 0.9) * np.minimum(1, 3 * t[..., 0])
    paths[..., 0] += size * np.cos(wave)
    paths[..., 1] += size * np.sin(wave) * 0.7
    return paths


def brows(captain, head, material, dice):
    """Short hairs along the arch above each eye."""
    count, steps = 420, 6
    thick = 0.014 if captain.woman else 0.034 + 0.014 * captain.age
    paths = []
    for side in (-1, 1):
        along = dice.uniform(0, 1, count)
        x = 0.115 + 0.37 * along
        arch = np.interp(along, (0, 0.35, 0.7, 1), (0.245, 0.290, 0.300, 0.235) if captain.woman else (0.235, 0.262, 0.272, 0.215))
        z = arch + thick * dice.uniform(-1, 1, count) * (1 - 0.75 * along**2)
        for x, z, t in zip(x, z, along):
            hit, normal, _, _ = head.tree.ray_cast(Vector((side * x, -3, z)), Vector((0, 1, 0)))
            way = Vector((side * (0.35 + t), 0, 0.75 - 1.2 * t)).normalized() + normal * (0.10 + 0.25 * captain.age)
            way += Vector((side * 0, 0.35 * t, 0))
            length = 0.075 * dice.uniform(0.7, 1.2) * (1 + 0.6 * captain.age)
            paths.append([hit + way * length * i / (steps - 1) for i in range(steps)])
    strands("brows", np.array(paths), 0.0048, material, captain.turn, dice)


def hair(captain, head, dice):
    material = hair_material(captain.hair)
    brows(captain, head, material, dice)
    chest = lambda p, layer: before_chest(captain, p, layer)
    for part in captain.beard:
        if part == "moustache":
            flow = lambda p: np.stack([np.sign(p[:, 0] + dice.normal(0, 0.02, len(p))) * (0.7 + abs(p[:, 0])), -0.5 + 0 * p[:, 0], -0.35 + 0 * p[:, 0]], 1)
            paths = grow(head, BEARD[part], 1500, 0.24 + 0.22 * captain.beard_length, flow, dice, 0.3, 0.5, 0.1, 0.75, 16)
        else:
            flow = lambda p: np.stack([0.15 * p[:, 0], -0.25 + 0 * p[:, 0], -0.8 + 0 * p[:, 0]], 1)
            size = captain.beard_length * (1.0 if part == "chin" else 0.72)
            paths = grow(head, BEARD[part], 3000 if part == "chin" else 5000, size, flow, dice, 0.55, 0.7,
                         captain.curl * 0.7, 0.6, int(60 / size + 30), front=chest)
        strands(part, paths, 0.0070, material, captain.turn, dice)
    if captain.locks:
        covered = captain.hat
        flow = lambda p: np.stack([0.7 * p[:, 0], 0.45 + 0 * p[:, 0], -0.8 * (p[:, 2] < 0.6)], 1)
        roots = lambda p: scalp(p) & (p[:, 2] < (0.50 if covered else 2))
        paths = grow(head, roots, 9000, captain.locks, flow, dice, 0.05, 2.2, captain.curl, 0.7, 150, 20,
                     chest)
        strands("locks", paths, 0.0078, material, captain.turn, dice)


# ---- clothes


def wide(z):
    return np.interp(z, (-5, -3.2, -2.7, -2.3, -2.05, -1.85, -1.65, -1.4), (2.2, 2.15, 2.05, 1.86, 1.58, 1.20, 0.86, 0.60))


def chest_at(captain, x, z):
    """Where the clothed chest is, seen from the front."""
    broad = 0.84 if captain.woman else 1.0
    deep = np.interp(z, (-5, -3.0, -2.3, -1.8, -1.45), (1.42, 1.36, 1.08, 0.74, 0.56))
    across = np.clip(abs(x) / (wide(z) * broad), 0, 1)
    bust = 0
    if captain.woman:
        bust = 0.26 * np.exp(-((abs(x) - 0.50) / 0.42)**2 - ((z + 3.35) / 0.55)**2)
    return 0.15 - deep * (1 - across**2.4)**(1 / 2.0) - bust


def before_chest(captain, points, layer):
    low = points[:, 2] < -1.5
    front = chest_at(captain, points[:, 0], points[:, 2]) - 0.16 - layer
    hanging = low & (points[:, 1] > front) & (points[:, 1] < 0.1) & (abs(points[:, 0]) < 1.3)
    points[:, 1] = np.where(hanging, front, points[:, 1])
    return points


def fabric(name, colour, rough=0.75, sheen=0.05, grain=0.22):
    material = paint(name, colour, rough=rough, grain=grain, grain_size=(2, 2, 2), occlusion=0)
    surface = material.node_tree.nodes["Principled BSDF"].inputs
    surface["Sheen"].default_value, surface["Specular"].default_value = sheen, 0.2
    return material


def panel(captain, edge_in, edge_out, low, high, off, material, folds=0.02, seed=0, across=26, down=50):
    """Cloth lying on the chest between two edges, which depend on the height."""
    shape = Shape("panel")
    for side in (-1, 1):
        rows = []
        for z in np.linspace(high, low, down):
            a, b = edge_in(z), edge_out(z)
            row = []
            for x in np.linspace(a, b, across):
                fold = folds * (math.sin(5 * x + 2.2 * z + seed) + 0.6 * math.sin(9 * x - 4 * z + 2 * seed + side))
                row.append((side * x, chest_at(captain, x, z) - off(x, z) - fold, z))
            rows.append(row)
        shape.sheet(rows, material)
    return shape.build()


def edge(captain, line, thick, off, material, low, high):
    shape = Shape("edge")
    for side in (-1, 1):
        points = [(side * line(z), chest_at(captain, line(z), z) - off, z) for z in np.linspace(high, low, 40)]
        for p, q in zip(points, points[1:]):
            shape.tube(p, q, thick, material, sides=8)
    shape.build()


def clothes(captain, dice):
    broad = 0.84 if captain.woman else 1.0
    gold = paint("trim", captain.trim, rough=0.28, metal=0.7, grain=0.2, glow=0.05, occlusion=0.3)
    coat = fabric("coat", captain.coat)
    lining = fabric("lining", tuple(min(1, c * 1.7 + 0.015) for c in captain.coat))
    linen = fabric("linen", (0.70, 0.64, 0.54), grain=0.08)
    vest = fabric("vest", captain.waistcoat)
    low = -4.6
    # The opening: wide at the neck, closing towards the belt.
    opening = lambda z: float(np.interp(z, (-4.6, -3.6, -2.6, -1.9, -1.5), (0.42, 0.50, 0.56, 0.52, 0.46)))
    whole = lambda z: float(wide(z)) * broad
    panel(captain, lambda z: 0.0, lambda z: 0.75, low, -1.62, lambda x, z: 0.0, linen, 0.018)
    panel(captain, lambda z: float(np.interp(z, (-2.9, -1.7), (0.015, 0.40))), lambda z: 0.85, low, -1.75,
          lambda x, z: 0.045, vest, 0.008)
    panel(captain, opening, whole, low, -1.47, lambda x, z: 0.11 * min(1, (whole(z) - x) / 0.3), coat, 0.032, captain.seed)
    # Lapels, rolled outward.
    wing = lambda z: opening(z) + float(np.interp(z, (-4.6, -3.4, -2.5, -2.1, -1.75, -1.5), (0.16, 0.30, 0.46, 0.40, 0.26, 0.2)))
    panel(captain, lambda z: opening(z) - 0.015, wing, low, -1.72,
          lambda x, z: 0.17 + 0.07 * math.sin(math.pi * min(1, max(0, (x - opening(z)) / 0.45))), lining, 0.006)
    edge(captain, wing, 0.026, 0.20, gold, low, -1.72)
    edge(captain, lambda z: opening(z) - 0.015, 0.018, 0.19, gold, low, -1.72)
    buttons = Shape("buttons")
    for z in np.arange(-2.25, low, -0.36):
        for side in (-1, 1):
            x = wing(z) - 0.10
            buttons.ball((side * x, chest_at(captain, x, z) - 0.25, z), 0.052, gold, (1, 0.6, 1), 8)
    for z in np.arange(-3.05, low, -0.26):
        buttons.ball((0.03, chest_at(captain, 0, z) - 0.07, z), 0.036, gold, (1, 0.6, 1), 8)
    buttons.build()
    if ("epaulettes",) in captain.extras:
        epaulettes(captain, broad, gold, dice)
    # A standing collar, open in front.
    collar = Shape("collar")
    rows = []
    for t in np.linspace(0, 1, 10):
        row = []
        for a in np.linspace(0.62, 2 * math.pi - 0.62, 50):
            front = 0.5 + 0.5 * math.cos(a)
            high = 0.50 - 0.16 * front
            flare = 0.74 + 0.24 * t**1.6
            row.append((-flare * 1.04 * math.sin(a), 0.10 - flare * 0.92 * math.cos(a) * (1 - 0.12 * t),
                        -1.78 - 0.22 * front + t * high))
        rows.append(row)
    collar.sheet(rows, lining)
    for row in (rows[-1],):
        for p, q in zip(row, row[1:]):
            collar.tube(p, q, 0.026, gold, sides=7)
    thing = collar.build()
    thing.modifiers.new("thick", "SOLIDIFY").thickness = 0.05
    if captain.neck == "cravat":
        cravat(captain, linen)
    elif captain.neck == "scarf":
        scarf(captain, fabric("scarf", captain.waistcoat))


def epaulettes(captain, broad, gold, dice):
    for side in (-1, 1):
        centre = np.array((side * 1.36 * broad, 0.0, -1.84))
        lean = math.radians(36 * side)
        turn = np.array(((math.cos(lean), 0, math.sin(lean)), (0, 1, 0), (-math.sin(lean), 0, math.cos(lean))))
        pad = Shape("pad")
        rows = [[turn @ (r * 0.40 * math.cos(a), r * 0.46 * math.sin(a), h) + centre for a in np.linspace(0, 2 * math.pi, 40)]
                for r, h in ((0, 0.13), (0.5, 0.125), (0.8, 0.10), (0.88, 0.13), (1, 0.11), (1, 0.02))]
        pad.sheet(rows, gold)
        pad.build()
        around = np.linspace(-2.0, 2.0, 90)
        starts = np.stack([0.40 * np.cos(around) * side, -0.46 * np.sin(around), 0 * around + 0.05], 1) @ turn.T + centre
        t = np.linspace(0, 1, 8)[None, :, None]
        out = np.stack([np.cos(around) * side, -np.sin(around), 0 * around], 1)[:, None]
        paths = starts[:, None] + t * out * 0.07 - t**1.2 * np.array((0, 0, 0.36)) + dice.normal(0, 0.008, (90, 1, 3)) * t
        strands("fringe", paths, 0.019, gold, None, dice)


def cravat(captain, linen):
    shape = Shape("cravat")
    for i in range(3):
        rows = []
        for t in np.linspace(0, 1, 12):
            rows.append([(0.62 * math.sin(a) * (1 + 0.02 * i), -0.02 - (0.60 + 0.07 * math.sin(math.pi * t)) * math.cos(a) - 0.01,
                          -1.30 - 0.13 * i - 0.16 * t - 0.13 * math.cos(a) + 0.012 * math.sin(7 * a + 2 * i))
                         for a in np.linspace(-2.2, 2.2, 50)])
        shape.sheet(rows, linen)
    for layer in range(4):
        top, length, width = -1.66 - 0.27 * layer, 0.50, 0.20 + 0.05 * layer
        rows = []
        for t in np.linspace(0, 1, 16):
            row = []
            for s in np.linspace(-1, 1, 48):
                x = s * width * (0.45 + 0.75 * t)
                z = top - length * t * (1 - 0.30 * s * s)
                wave = 0.09 * t * (math.sin(9 * s + 2.3 * layer) + 0.4 * math.sin(19 * s + layer))
                row.append((x, chest_at(captain, x, z) - 0.21 + 0.02 * layer - wave, z))
            rows.append(row)
        shape.sheet(rows, linen)
    shape.ball((0, chest_at(captain, 0, -1.68) - 0.24, -1.68), 0.13, linen, (1.2, 0.8, 0.9), 10)
    shape.build()


def scarf(captain, cloth):
    shape = Shape("scarf")
    rows = []
    for t in np.linspace(0, 2 * math.pi, 18):
        rows.append([(0.70 * math.sin(a) + 0.13 * math.cos(t) * math.sin(a),
                      0.02 - 0.66 * math.cos(a) - 0.15 * math.cos(t) * math.cos(a),
                      -1.58 - 0.22 * math.cos(a) + 0.17 * math.sin(t) + 0.03 * math.sin(9 * a + 3 * t))
                     for a in np.linspace(0, 2 * math.pi, 70)])
    shape.sheet(rows, cloth)
    for side in (-1, 1):
        rows = []
        for t in np.linspace(0, 1, 14):
            z = -1.88 - 0.85 * t
            rows.append([(side * (0.05 + 0.20 * t) + s * (0.08 + 0.14 * t),
                          chest_at(captain, 0.2, z) - 0.24 - 0.03 * math.sin(9 * s + 4 * t), z + 0.06 * s * side) for s in np.linspace(-1, 1, 16)])
        shape.sheet(rows, cloth)
    shape.ball((0, -0.87, -1.86), 0.14, cloth, (1.1, 0.8, 0.9), 10)
    shape.build()


# ---- hats

def placed(captain, rows, tilt=-0.02):
    """Sets rows of points that belong to a hat (its band at height 0) on the turned head."""
    rows = np.array(rows, float)
    y, z = rows[..., 1].copy(), rows[..., 2].copy()
    rows[..., 1] = y * math.cos(tilt) + z * math.sin(tilt) - 0.20
    rows[..., 2] = z * math.cos(tilt) - y * math.sin(tilt) + 0.50
    return turned(rows, captain.turn)


def cocked(captain, head, dice, colour, trim, corners=3, feather=None, width=0.80, badge=True):
    """A felt hat whose brim is turned up between its corners."""
    felt = fabric("felt", colour, 0.85)
    lace = paint("lace", trim, rough=0.35, metal=0.5, grain=0.25, glow=0.04, occlusion=0.2)
    shape = Shape("hat")
    ring = np.linspace(math.pi, 3 * math.pi, 97)
    a, b = 0.84, 1.05
    crown = []
    for t in np.linspace(0, 1, 16):
        straight = 0.6 if corners else 0.3
        s = 1 + 0.05 * t if t < straight else 1.03 * math.cos(
            (t - straight) / (1 - straight) * math.pi / 2)**0.55
        z = (0.88 if corners else 0.74) * math.sin(min(1, t / (0.8 if corners else 1)) * math.pi / 2)
        crown.append([(s * a * math.sin(p), -s * b * math.cos(p), z) for p in ring])
    shape.sheet(placed(captain, crown), felt)
    brim = []
    for t in np.linspace(0, 1, 14):
        row = []
        for p in ring:
            if corners:
                point = (0.5 + 0.5 * math.cos(corners * p + (math.pi if corners == 2 else 0)))**1.7
                reach = width * (0.16 + 0.78 * point)
                reach = min(reach, width * 0.96)
            else:
                reach = width * (0.93 + 0.04 * math.sin(3 * p + 1))
            high = math.sqrt(max(0, width**2 - reach**2))
            if not corners:
                high *= 0.5 + 0.5 * math.sin(p + 0.5)
            bend = t**1.25 if corners else t
            row.append(((a + reach * t) * math.sin(p), -(b + reach * t) * math.cos(p),
                        high * bend - 0.05 * math.sin(math.pi * t) + 0.012 * math.sin(13 * p) * t))
        brim.append(row)
    brim = placed(captain, brim)
    shape.sheet(brim, felt)
    thing = shape.build()
    thing.modifiers.new("thick", "SOLIDIFY").thickness = 0.035
    edge = Shape("lace")
    for p, q in zip(brim[-1], brim[-1][1:]):
        edge.tube(p, q, 0.035, lace, sides=8)
    if not corners:
        edge.sheet(placed(captain, [[(1.04 * a * math.sin(p), -1.04 * b * math.cos(p), z) for p in ring]
                                    for z in (0.04, 0.20)]), lace)
    edge.build()
    if feather:
        plume(captain, dice, feather)


def plume(captain, dice, colour):
    t = np.linspace(0, 1, 60)
    spine = np.stack([0.80 + 0.75 * t**0.9, 0.15 + 0.75 * t, 0.35 + 1.15 * np.sin(2.0 * t) - 0.3 * t**3], 1)
    count = 2600
    at = dice.uniform(0.04, 1, count)
    root = np.stack([np.interp(at, t, spine[:, i]) for i in range(3)], 1)
    way = np.gradient(spine, axis=0)
    way /= np.linalg.norm(way, axis=1, keepdims=True)
    along = np.stack([np.interp(at, t, way[:, i]) for i in range(3)], 1)
    side = np.cross(along, (0.2, -1, 0.1)) * np.where(dice.random(count) < 0.5, -1, 1)[:, None]
    size = 0.42 * np.sin(np.pi * np.clip(at * 0.85 + 0.12, 0, 1))**0.7 * dice.uniform(0.8, 1.1, count)
    s = np.linspace(0, 1, 8)[None, :, None]
    paths = root[:, None] + size[:, None, None] * (s * (side + 0.9 * along)[:, None] + s**2 * np.array((0.15, 0, -0.45)))
    paths += dice.normal(0, 0.02, (count, 1, 3)) * s
    strands("plume", placed(captain, paths), 0.014, hair_material(colour), None, dice)


def wrap(captain, head, dice, colour, thick=0.05, folds=0.02, tail=True, high=0.0):
    """A cloth bound around the head."""
    cloth = fabric("wrap", colour)
    shape = Shape("wrap")
    rows = []
    for t in np.linspace(0, 1, 40):
        row = []
        for p in np.linspace(math.pi, 3 * math.pi, 97):
            low = 0.34 + 0.08 * math.cos(p)
            polar = math.atan2(low, 1) * (1 - t) + t * math.pi / 2
            way = Vector((math.cos(polar) * math.sin(p), -math.cos(polar) * math.cos(p), math.sin(polar)))
            hit = head.tree.ray_cast(Vector((0, -0.18, 0.12)) + way * 3, -way)[0] or Vector((0, 0, 1))
            fold = folds * (math.sin(16 * t + 2.2 * math.sin(p + 0.7)) + 0.7 * math.sin(29 * t - 3 * math.cos(p)))
            round_ = min(1, t * 12)**0.5
            row.append(hit + way * (thick * round_ + fold * round_ + high * math.sin(math.pi * min(1, 1.25 * t))))
        rows.append([tuple(p) for p in row])
    shape.sheet(turned(rows, captain.turn), cloth)
    if tail:
        knot = turned([[0.78, 0.25, 0.25]], captain.turn)[0]
        shape.ball(knot, 0.15, cloth, (0.9, 1, 1), 10)
        for n in range(2):
            strip = []
            for t in np.linspace(0, 1, 16):
                strip.append([(knot[0] + 0.10 + 0.32 * t * (1 + 0.5 * n) + 0.10 * s * t, knot[1] + 0.05 * math.sin(7 * s + 3 * t) - 0.1 * t,
                               knot[2] - (1.0 - 0.25 * n) * t + (0.05 + 0.13 * t) * s) for s in np.linspace(-1, 1, 12)])
            shape.sheet(strip, cloth)
    shape.build()


HATS = {"cocked": cocked, "wrap": wrap}


def extras(captain, head):
    metal = paint("jewel", (1.0, 0.55, 0.12), rough=0.2, metal=0.8, grain=0.05, glow=0.08, occlusion=0.1)
    for extra, *how in captain.extras:
        if extra == "earring":
            for side in how[0]:
                shape = Shape("ring")
                centre = np.array((side * 0.83, -0.13, -0.36))
                ring = [centre + 0.13 * np.array((0.25 * math.sin(a), math.sin(a) * 0.9, math.cos(a))) for a in np.linspace(0, 2 * math.pi, 25)]
                ring = turned(ring, captain.turn)
                for p, q in zip(ring, ring[1:]):
                    shape.tube(p, q, 0.022, metal, sides=8)
                shape.build()
        if extra == "patch":
            side = how[0]
            leather = fabric("patch", (0.018, 0.014, 0.012), 0.5, 0.1)
            shape = Shape("patch")
            rows = []
            for r in np.linspace(0.02, 1, 9):
                row = []
                for a in np.linspace(0, 2 * math.pi, 33):
                    x, z = side * EYE[0] + 0.215 * r * math.cos(a), 0.10 + 0.18 * r * math.sin(a) - 0.03 * r * abs(math.cos(a))
                    hit = head.tree.ray_cast(Vector((x, -3, z)), Vector((0, 1, 0)))[0]
                    y = hit.y if hit else -1.05
                    row.append((x, min(y, -1.02 + 0.25 * abs(x - side * 0.2)**2) - 0.035 - 0.05 * (1 - r * r), z))
                rows.append(row)
            shape.sheet(turned(rows, captain.turn), leather)
            strap = []
            for a in np.linspace(0, 2 * math.pi, 80):
                way = Vector((math.sin(a), -math.cos(a), 0))
                height = 0.22 + 0.28 * math.sin(a) * -side + 0.05
                hit = head.tree.ray_cast(Vector((0, -0.1, height)) + way * 3, -way)[0]
                if hit:
                    strap.append(tuple(hit + way * 0.02))
            strap = turned(strap, captain.turn)
            for p, q in zip(strap, strap[1:]):
                shape.tube(p, q, 0.022, leather, sides=6)
            shape.build()


# ---- the picture


def light():
    """A warm lamp from the upper left, cold sky from behind on the right."""
    scene = bpy.context.scene
    for thing in [o for o in scene.objects if o.type == "LIGHT"]:
        bpy.data.objects.remove(thing)
    world = scene.world.node_tree.nodes["Background"].inputs
    world[0].default_value, world[1].default_value = (0.42, 0.42, 0.52, 1), 0.36
    studio.sun((-1.0, -1.1, 0.75), 3.5, (1.0, 0.80, 0.58), 26)
    studio.sun((1.0, 1.15, 0.45), 4.8, (0.50, 0.74, 1.0), 14)
    studio.sun((-0.9, 1.0, 0.6), 2.2, (1.0, 0.72, 0.46), 14)


def sail(picture, x, horizon, tone):
    """The captain's ship, far behind."""
    pen = ImageDraw.Draw(picture)
    place = lambda points: [(x + 1.25 * a, horizon + 2 - 1.25 * b) for a, b in points]
    pen.polygon(place([(-30, 11), (-26, 0), (22, 0), (30, 9), (44, 15), (24, 8), (-18, 7)]), fill=tone)
    for mast, high in ((-18, 38), (0, 48), (17, 40)):
        pen.line(place([(mast, 4), (mast, high + 4)]), fill=tone, width=2)
        for low, top, wide in ((9, 22, 8.5), (24, 36, 7), (38, 46, 5)):
            if top <= high:
                pen.polygon(place([(mast - wide, low), (mast + wide, low), (mast + wide * 0.8, top),
                                   (mast - wide * 0.8, top)]), fill=tone)


def seascape(captain):
    """The captain's own sea under its sky, out of focus."""
    wide, high = SIZE
    horizon = 470
    above, low = (np.array(c, float) for c in captain.sky)
    y, x = np.mgrid[0:high, 0:wide]
    up = np.clip((horizon - y) / horizon, 0, 1)[..., None]
    sky = low + (above - low) * up**0.8
    cloud = seas.noise(1024, captain.seed + 7, 1.5, 40, 1.9, 2.0)[100:100 + high, 100:100 + wide]
    lit = np.clip((np.roll(cloud, 14, 0) - cloud) * 1.0 + 0.5, 0, 1)[..., None]
    cover = smooth(cloud, -0.2, 2.0)[..., None] * 0.6
    sky += (above * 0.55 * (1 - lit) + np.minimum(low * 1.25, 255) * lit - sky) * cover
    glow = np.exp(-(((x - 400) / 230)**2 + ((y - 300) / 260)**2))[..., None]
    sky += (np.minimum(low * 1.5 + 25, 255) - sky) * glow * 0.6
    water = np.asarray(Image.open(prints.path("World/" + captain.sea)).convert("RGB"), float)
    far = 1 / np.maximum(y - horizon + 6, 1)
    rows = (far * 9000).astype(int) % water.shape[0]
    columns = ((x - wide / 2) * far * 90 + 512).astype(int) % water.shape[1]
    sea = water[rows, columns]
    mirror = np.exp(-(y - horizon) / 90.0)[..., None]
    sea = sea * 0.85 + (low - sea * 0.85) * np.clip(mirror, 0, 1) * 0.55
    picture = np.where((y < horizon)[..., None], sky, sea)
    picture = Image.fromarray(np.clip(picture, 0, 255).astype(np.uint8))
    sail(picture, 86 if captain.turn > 0 else 426, horizon, tuple(((above + low) * 0.36).astype(int)))
    picture = picture.filter(ImageFilter.GaussianBlur(2.2))
    return picture.convert("RGBA")


def brushed(pixels, reach=3):
    """Colours gathered as a brush would: each pixel takes the calmest of the four corners that it
    touches."""
    height, width, _ = pixels.shape
    edge = np.pad(pixels, ((reach, reach), (reach, reach), (0, 0)), "edge")
    grey = edge[..., :3].mean(axis=2, keepdims=True)
    layers = np.concatenate([edge, grey**2, grey], axis=2).astype(np.float64)
    total = np.pad(layers, ((1, 0), (1, 0), (0, 0))).cumsum(0).cumsum(1)
    side = reach + 1
    means, spreads = [], []
    for dy in (0, reach):
        for dx in (0, reach):
            box = (total[dy + side:dy + side + height, dx + side:dx + side + width] -
                   total[dy:dy + height, dx + side:dx + side + width] -
                   total[dy + side:dy + side + height, dx:dx + width] + total[dy:dy + height, dx:dx + width]) / side**2
            means.append(box[..., :-2])
            spreads.append(np.maximum(box[..., -2] - box[..., -1]**2, 0))
    weight = np.stack(spreads)
    weight = (weight + 1e-5)**-4.0
    weight /= weight.sum(axis=0)
    return (np.stack(means) * weight[..., None]).sum(axis=0)


def portrait(captain, samples=24):
    studio.clear()
    bpy.context.scene.cycles.max_bounces = 2
    light()
    dice = np.random.default_rng(captain.seed)
    head = Head(captain)
    hair(captain, head, dice)
    if captain.hat:
        kind, *how = captain.hat
        HATS[kind](captain, head, dice, *how)
    extras(captain, head)
    clothes(captain, dice)
    eyes(captain, head)
    head.points = turned(head.points, captain.turn)
    head.mesh.vertices.foreach_set("co", head.points.ravel())
    head.mesh.update()
    head.show(skin(captain))

    scene = bpy.context.scene
    camera = bpy.data.objects.new("camera", bpy.data.cameras.new("camera"))
    scene.collection.objects.link(camera)
    scene.camera = camera
    camera.location, camera.rotation_euler = (0, -17, -0.36), (math.pi / 2, 0, 0)
    camera.data.sensor_fit, camera.data.sensor_height = "VERTICAL", 24
    camera.data.lens = 24 * 17 / 4.75
    shot = studio.expose(*SIZE, samples)
    print("brush")
    alpha = np.clip(shot[..., 3:], 0, 1)
    shot = np.concatenate([np.sqrt(np.clip(shot[..., :3], 0, 4)), alpha], 2)
    shot = 0.75 * brushed(shot, 2) + 0.25 * shot
    bust = studio.develop(np.concatenate([shot[..., :3]**2, shot[..., 3:]], 2))

    picture = seascape(captain)
    picture.alpha_composite(relief.shadow(bust.getchannel("A"), 16, 0.45, (8, 8)))
    picture.alpha_composite(bust)
    box = (0, 0, SIZE[0] - 1, SIZE[1] - 1)
    picture.putalpha(relief.rounded(SIZE, box, 30))
    inside = (16, 16, SIZE[0] - 17, SIZE[1] - 17)
    picture.alpha_composite(relief.cast(relief.rounded(SIZE, box, 30, inside, 18), relief.BRASS, 8))
    return picture


GOLD, SILVER, BONE = (1.0, 0.50, 0.085), (0.55, 0.60, 0.68), (0.55, 0.45, 0.30)
PALE, FAIR, OLIVE = (0.68, 0.43, 0.33), (0.60, 0.34, 0.23), (0.46, 0.26, 0.16)
TAWNY, BROWN, DARK = (0.34, 0.17, 0.095), (0.22, 0.105, 0.060), (0.125, 0.058, 0.035)
BLACK_HAIR, ASH, WHITE = (0.012, 0.009, 0.008), (0.20, 0.185, 0.17), (0.55, 0.52, 0.48)
CHESTNUT, GINGER, BLOND = (0.075, 0.030, 0.012), (0.34, 0.095, 0.020), (0.52, 0.34, 0.15)
GREY_EYES, BLUE_EYES, GREEN_EYES, BROWN_EYES = (96, 110, 118), (60, 104, 140), (74, 108, 70), (70, 42, 24)
FULL = ("moustache", "chin", "cheeks")

# The sky over each region, above and at the horizon.
SKIES = {
    1: ((70, 130, 170), (244, 216, 168)), 2: ((64, 120, 176), (232, 206, 180)),
    3: ((62, 92, 134), (236, 172, 140)), 4: ((74, 112, 110), (226, 204, 150)),
    5: ((66, 70, 86), (198, 168, 150)), 6: ((44, 58, 86), (166, 176, 184)),
    7: ((40, 66, 72), (150, 170, 150)), 8: ((66, 40, 70), (244, 138, 74)),
    9: ((22, 34, 74), (104, 130, 176)), 10: ((26, 26, 48), (190, 126, 110)),
}


def of_region(number, *look, **more):
    return Captain(f"sea_{number}", SKIES[number], *look, **more)


CAPTAINS = {
    "1-1": of_region(
        1, dict(wide=0.5, nose=0.8, brow=0.8, cheekbones=0.5, jaw=0.5, bags=0.6, hook=0.4), FAIR, BLUE_EYES,
        age=0.8, hair=(0.30, 0.275, 0.25), locks=1.7, beard=FULL, beard_length=0.62,
        hat=("cocked", (0.012, 0.022, 0.06), GOLD), coat=(0.012, 0.045, 0.15), extras=(("epaulettes",),), seed=11),
    "1-2": of_region(
        1, dict(wide=0.9, long=-0.4, nose=0.9, nostrils=0.9, cheeks=0.6, brow=0.7, jaw=0.9, neck=0.6), FAIR, GREEN_EYES,
        age=0.5, hair=GINGER, curl=0.8, beard=FULL, beard_length=0.75,
        hat=("wrap", (0.36, 0.014, 0.012)), coat=(0.060, 0.028, 0.014), trim=BONE,
        waistcoat=(0.05, 0.10, 0.12), neck="scarf", extras=(("patch", -1), ("earring", (-1, 1))),
        turn=17, seed=12),
    "2-1": of_region(
        2, dict(long=-0.7, wide=0.4, cheekbones=0.3, nose=0.3), FAIR, GREEN_EYES, True, 0.35, (0.22, 0.055, 0.014), 2.3,
        0.7, hat=("cocked", (0.05, 0.03, 0.017), GOLD, 3, (0.75, 0.70, 0.60)),
        coat=(0.012, 0.10, 0.105), waistcoat=(0.32, 0.22, 0.10), extras=(("epaulettes",), ("freckles",),), turn=-16,
        seed=21),
    "2-2": of_region(
        2, dict(long=0.9, wide=-0.6, nose=1.0, hook=0.9, cheekbones=0.8, cheeks=-0.9, chin=0.6, bags=0.9, neck=-0.4),
        FAIR, GREY_EYES, age=1.0, hair=WHITE, beard=("cheeks", "chin"), beard_length=0.20,
        hat=("wrap", (0.03, 0.055, 0.09)), coat=(0.09, 0.065, 0.035), trim=BONE,
        waistcoat=(0.30, 0.05, 0.03), neck="scarf",
        extras=(("scar", ((-0.36, 0.34), (-0.40, 0.02), (-0.34, -0.40))),), turn=20, seed=22),
    "3-1": of_region(
        3, dict(long=0.1, wide=-0.4, lips=0.5, cheekbones=0.4, slant=0.5), PALE, GREEN_EYES, True, 0.1, BLACK_HAIR, 2.6,
        0.45, hat=("cocked", (0.018, 0.010, 0.012), GOLD, 3, (0.42, 0.012, 0.015)),
        coat=(0.15, 0.006, 0.012), waistcoat=(0.02, 0.015, 0.018), extras=(("epaulettes",), ("earring", (-1, 1)),),
        turn=15, seed=31),
    "3-2": of_region(
        3, dict(wide=1.3, long=-0.2, nose=0.7, nostrils=1.2, hook=-0.6, cheeks=0.9, jaw=1.3, neck=1.5, brow=1.2, skull=0.5),
        OLIVE, BROWN_EYES, age=0.45, hair=CHESTNUT, curl=0.9, beard=FULL, beard_length=1.0,
        hat=("wrap", (0.16, 0.11, 0.055)), coat=(0.035, 0.045, 0.024), trim=SILVER,
        waistcoat=(0.20, 0.12, 0.05), neck="scarf", extras=(("earring", (1,)),), turn=-18, seed=32),
    "4-1": of_region(
        4, dict(wide=0.5, long=-0.1, nose=0.8, hook=0.7, cheeks=0.3, bags=1.0, chin=0.3), FAIR, BLUE_EYES, True,
        1.0, WHITE, 1.5, 0.8, hat=("wrap", (0.05, 0.13, 0.12)), coat=(0.10, 0.045, 0.02), trim=BONE,
        waistcoat=(0.42, 0.36, 0.26), neck="scarf", extras=(("earring", (-1, 1)),), turn=-17, seed=41),
    "4-2": of_region(
        4, dict(long=0.5, wide=-0.2, cheekbones=0.7, jaw=0.5, chin=0.4, brow=0.5, slant=0.2), OLIVE, GREY_EYES, age=0.25,
        hair=BLACK_HAIR, locks=1.9, curl=0.5, beard=("moustache", "chin"), beard_length=0.22,
        hat=("cocked", (0.012, 0.012, 0.014), SILVER), coat=(0.020, 0.022, 0.028), trim=SILVER,
        waistcoat=(0.14, 0.02, 0.025),
        extras=(("epaulettes",), ("scar", ((0.52, -0.05), (0.38, -0.25), (0.30, -0.48))),), turn=20, seed=42),
    "5-1": of_region(
        5, dict(wide=0.3, long=-0.5, lips=1.1, nostrils=0.8, cheekbones=0.5), BROWN, BROWN_EYES, True, 0.2, BLACK_HAIR, 1.7,
        1.5, hat=("wrap", (0.20, 0.025, 0.12), 0.10, 0.04), coat=(0.065, 0.060, 0.075), trim=GOLD,
        waistcoat=(0.30, 0.10, 0.02), extras=(("earring", (-1, 1)),), turn=16, seed=51),
    "5-2": of_region(
        5, dict(wide=0.4, nose=0.6, brow=1.0, cheekbones=0.6, cheeks=-0.4, bags=0.7, jaw=0.6), PALE, GREY_EYES,
        age=0.7, hair=ASH, locks=1.1, beard=("moustache", "whiskers"), beard_length=0.42,
        hat=("cocked", (0.045, 0.040, 0.038), BONE, 0), coat=(0.05, 0.04, 0.038), trim=SILVER,
        waistcoat=(0.22, 0.07, 0.02),
        extras=(("scar", ((-0.50, -0.02), (-0.44, -0.20), (-0.50, -0.38))),), turn=-19, seed=52),
    "6-1": of_region(
        6, dict(wide=0.3, lips=1.4, nostrils=1.4, nose=-0.3, cheekbones=0.7, brow=0.6, jaw=0.5), DARK,
        BROWN_EYES, age=0.3, hair=BLACK_HAIR, curl=0.6, beard=("moustache", "chin"),
        beard_length=0.28, hat=("cocked", (0.012, 0.013, 0.017), SILVER, 3, (0.015, 0.015, 0.02)),
        coat=(0.018, 0.035, 0.075), trim=SILVER, waistcoat=(0.25, 0.23, 0.21),
        extras=(("epaulettes",), ("earring", (-1, 1)),
                ("scar", ((0.40, 0.30), (0.36, -0.05), (0.42, -0.35)))), turn=19, seed=61),
    "6-2": of_region(
        6, dict(wide=0.3, long=-0.5, smile=0.1, lips=0.3, nose=-0.2), PALE, BLUE_EYES, True, 0.05, BLOND, 2.2, 0.4,
        hat=("cocked", (0.50, 0.24, 0.025), (0.35, 0.16, 0.02), 0), coat=(0.42, 0.19, 0.018),
        trim=BONE, waistcoat=(0.03, 0.06, 0.12), neck="scarf", extras=(("freckles",),), turn=-15,
        seed=62),
    "7-1": of_region(
        7, dict(long=0.7, wide=-0.5, nose=0.8, hook=0.7, cheekbones=0.7, cheeks=-0.9, brow=0.9, chin=0.5, neck=-0.5, bags=1),
        (0.56, 0.38, 0.30), GREY_EYES, age=0.85, hair=ASH, locks=2.5, curl=0.15,
        hat=("cocked", (0.020, 0.022, 0.024), ASH, 0), coat=(0.030, 0.036, 0.038), trim=SILVER,
        waistcoat=(0.10, 0.11, 0.11), turn=18, seed=71),
    "7-2": of_region(
        7, dict(wide=0.9, long=-0.2, nose=0.5, cheeks=0.5, brow=0.4, bags=0.6), OLIVE, BROWN_EYES, True, 0.75, ASH, 1.7, 0.5,
        hat=("cocked", (0.014, 0.012, 0.016), BONE, 3, (0.02, 0.10, 0.08)), coat=(0.020, 0.055, 0.045),
        waistcoat=(0.02, 0.02, 0.02), extras=(("patch", 1),), turn=-17, seed=72),
    "8-1": of_region(
        8, dict(wide=-0.2, long=-0.2, nose=0.3, cheekbones=0.5, smile=0.8, jaw=0.3), FAIR, GREEN_EYES, age=0.15, hair=GINGER,
        locks=1.2, curl=0.8, beard=("moustache",), beard_length=0.35,
        hat=("wrap", (0.50, 0.13, 0.012)), coat=(0.075, 0.020, 0.012), waistcoat=(0.38, 0.26, 0.12),
        neck="scarf", extras=(("earring", (-1,)), ("freckles",)), turn=18, seed=81),
    "8-2": of_region(
        8, dict(long=0.4, wide=0.1, cheekbones=0.6, jaw=0.3, chin=0.2), PALE, BLUE_EYES, True, 0.15, (0.62, 0.50, 0.34), 2.7,
        0.25, hat=("cocked", (0.035, 0.008, 0.010), GOLD, 2), coat=(0.05, 0.010, 0.030),
        waistcoat=(0.45, 0.36, 0.24), extras=(("epaulettes",), ("scar", ((0.30, 0.38), (0.33, 0.05), (0.38, -0.25))),),
        turn=-15, seed=82),
    "9-1": of_region(
        9, dict(wide=0.6, long=-0.2, bridge=-0.8, cheekbones=0.7, lids=0.7, slant=0.5, nostrils=0.5, bags=0.6, brow=-0.2),
        (0.56, 0.35, 0.21), BROWN_EYES, age=0.9, hair=WHITE, locks=1.8, curl=0.1,
        beard=("moustache", "chin"), beard_length=1.35, hat=("wrap", (0.015, 0.030, 0.11), 0.12, 0.04),
        coat=(0.012, 0.020, 0.065), waistcoat=(0.28, 0.20, 0.09), turn=17, seed=91),
    "9-2": of_region(
        9, dict(long=-0.4, wide=-0.1, lips=0.6, slant=0.4, nose=0.3), TAWNY, GREEN_EYES, True, 0.15, BLACK_HAIR, 2.7, 0.55,
        hat=("wrap", (0.015, 0.16, 0.19), 0.10, 0.035), coat=(0.030, 0.020, 0.085), trim=SILVER,
        waistcoat=(0.36, 0.38, 0.40), extras=(("earring", (-1, 1)),), turn=-16, seed=92),
    "10-1": of_region(
        10, dict(wide=0.7, long=-0.8, bridge=-0.6, lids=0.4, slant=0.5, cheekbones=0.3, lips=0.3), (0.54, 0.33, 0.21),
        BROWN_EYES, True, 0.05, BLACK_HAIR, 1.5, 0.2, hat=("cocked", (0.10, 0.045, 0.02), BONE, 0),
        coat=(0.055, 0.050, 0.048), trim=BONE, waistcoat=(0.40, 0.12, 0.03), neck="scarf", turn=15,
        seed=101),
    "10-2": of_region(
        10, dict(long=0.4, nose=0.5, hook=0.5, jaw=0.7, chin=0.6, cheekbones=0.6, brow=0.6), OLIVE, GREY_EYES,
        age=0.5, hair=(0.07, 0.065, 0.062), locks=1.5, curl=0.4, beard=("moustache", "chin"),
        beard_length=0.30, hat=("cocked", (0.014, 0.013, 0.018), GOLD, 2), coat=(0.32, 0.29, 0.25),
        waistcoat=(0.13, 0.010, 0.015), turn=-18, extras=(("epaulettes",),), seed=102),
    "TropicalMap": Captain(
        "sea_tropical", ((40, 150, 196), (250, 226, 176)),
        dict(nose=0.3, nostrils=1.0, lips=0.8, cheeks=0.5, jaw=0.7, smile=0.5, neck=0.6), TAWNY,
        BROWN_EYES, age=0.35, hair=BLACK_HAIR, locks=1.6, curl=1.0, beard=FULL, beard_length=0.50,
        hat=("wrap", (0.55, 0.25, 0.02)), coat=(0.012, 0.10, 0.05), waistcoat=(0.45, 0.10, 0.03),
        neck="scarf", extras=(("earring", (-1, 1)),), turn=18, seed=111),
}

if __name__ == "__main__":
    wanted = sys.argv[sys.argv.index("--") + 1:] if "--" in sys.argv else []
    for name, captain in CAPTAINS.items():
        if not wanted or name in wanted:
            prints.save(f"iconsmap/pirati{name}img", portrait(captain, int(os.environ.get("ART_SAMPLES", 24))), 256)
