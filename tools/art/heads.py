"""Heads for portraits: all begin as the same one, `head.json` with the skin `head.jpg`, which
features pull into shape; then eyes, brows, hair and beard grow.

Lengths are decimetres: x to the viewer's right, y away from the viewer, z up, the eyes at z = 0.1.
"""

import json
import math
import os

import bmesh
import bpy
import numpy as np
from mathutils import Vector
from mathutils.bvhtree import BVHTree
from PIL import Image, ImageDraw, ImageFilter

import seas
from studio import Shape, paint

FOLDER = os.path.dirname(os.path.abspath(__file__))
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


def smooth(value, low, high):
    t = np.clip((value - low) / (high - low), 0, 1)
    return t * t * (3 - 2 * t)


class Head:
    """The head of one captain: its surface, and where that was before features moved it."""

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
        """Pulls points of the common head to where this captain has them."""
        moved = points.copy()
        # Larger eyes read better from afar.
        for side in (-1, 1):
            away = moved - np.array((side * EYE[0], -1.05, EYE[2]))
            near = np.exp(-(away[:, 0]**2 / 0.05 + away[:, 1]**2 / 0.08 + away[:, 2]**2 / 0.022))
            moved += away * np.array(
                (0.20, 0, 0.42)) * near[:, None] * (1.15 if self.captain.woman else 1)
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
            # A narrower jaw and neck, and a shorter chin.
            low = smooth(-points[:, 2], 0.35, 1.0) * (1 - smooth(-points[:, 2], 1.2, 1.9))
            moved[:, 0] *= 1 - 0.09 * low
            moved[:, 2] += 0.08 * low
            neck = smooth(-points[:, 2], 0.95, 1.3) * (1 - smooth(-points[:, 2], 1.4, 1.9))
            moved[:, 0] *= 1 - 0.14 * neck
        moved[:, 0] *= 1 - 0.36 * smooth(-points[:, 2], 1.05, 1.5)  # leaves room for collars
        return moved

    def show(self, material):
        """Puts the head into the picture, turned, without the skin below the clothes."""
        self.mesh.vertices.foreach_set("co", turned(self.points, self.captain.turn).ravel())
        solid = bmesh.new()
        solid.from_mesh(self.mesh)
        hidden = [
            f for f in solid.faces
            if f.calc_center_median().z < -1.5 and abs(f.calc_center_median().x) > 0.75
        ]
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
            line([(x, z + 0.03 * math.cos(5 * x + i)) for x in np.linspace(-0.42, 0.42, 12)], 0.010,
                 0.8 * old, (1,))
        line([(0.06, 0.20), (0.05, 0.29), (0.075, 0.36)], 0.012, old)
        line([(0.20, -0.34), (0.28, -0.44), (0.34, -0.56), (0.35, -0.68)], 0.016, 0.5 + 0.6 * old,
             blur=0.014)
        for turn in (-0.09, -0.01, 0.07):
            line([(0.50, 0.08 + turn / 3), (0.62, 0.08 + turn * 1.4)], 0.008, old)
        line([(0.19, -0.02), (0.28, -0.07), (0.40, -0.05)], 0.012, old)
        if old > 0.7:
            line([(0.50, -0.15), (0.47, -0.35), (0.50, -0.55)], 0.014, 0.6 * old, blur=0.02)
            line([(0.26, -0.72), (0.24, -0.86)], 0.012, 0.7 * old)
    if captain.scar:
        cut = Image.new("L", colour.size)
        ImageDraw.Draw(cut).line([place(*p) for p in captain.scar], 255, int(0.030 * scale),
                                 "curve")
        cut = cut.filter(ImageFilter.GaussianBlur(0.006 * scale))
        colour.paste((196, 124, 118), (0, 0), cut)
        crease = Image.composite(Image.new("L", colour.size, 30), crease, cut)
    if captain.freckles:
        pen, dice = ImageDraw.Draw(colour), np.random.default_rng(captain.seed)
        for spread in dice.normal((0, -0.16), (0.36, 0.10), (150, 2)):
            (x, y), r = place(*spread), dice.uniform(1, 2.6)
            pen.ellipse((x - r, y - r, x + r, y + r), fill=(104, 84, 74))
    return colour.convert("RGB").filter(ImageFilter.GaussianBlur(1)), crease


def surface_of(name, rough, specular):
    """A new material: itself, its surface's inputs, nodes and links."""
    material = bpy.data.materials.new(name)
    material.use_nodes = True
    nodes, links = material.node_tree.nodes, material.node_tree.links
    surface = nodes["Principled BSDF"].inputs
    surface["Roughness"].default_value, surface["Specular"].default_value = rough, specular
    return material, surface, nodes, links


def picture_node(nodes, links, picture, layer, numbers=False):
    """A picture laid on a surface along one of its layers; of `numbers` if it holds no colours."""
    image = bpy.data.images.new(layer, picture.width, picture.height)
    if numbers:
        image.colorspace_settings.name = "Non-Color"
    pixels = np.asarray(picture.convert("RGBA"), np.float32)[::-1] / 255
    image.pixels.foreach_set(np.ascontiguousarray(pixels).ravel())
    image.pack()
    texture, place = nodes.new("ShaderNodeTexImage"), nodes.new("ShaderNodeUVMap")
    texture.image, texture.extension, place.uv_map = image, "EXTEND", layer
    links.new(place.outputs[0], texture.inputs[0])
    return texture.outputs["Color"]


def vector_node(nodes, links, operation, *inputs):
    node = nodes.new("ShaderNodeVectorMath")
    node.operation = operation
    for socket, value in zip(node.inputs, inputs):
        links.new(value, socket)
    return node


def skin(captain):
    material, surface, nodes, links = surface_of("skin", 0.50, 0.32)
    light = (np.asarray(Image.open(os.path.join(FOLDER, "head.jpg")), np.float32) / 255)**2.2
    light = np.clip(light / np.array((0.50, 0.30, 0.205)), 0, 2)**1.15 * np.array(captain.skin)
    pores = Image.fromarray((np.clip(light, 0, 1)**(1 / 2.2) * 255).astype(np.uint8))
    colour, crease = face_paint(captain)
    painted = vector_node(nodes, links, "MULTIPLY", picture_node(nodes, links, pores, "skin"),
                          picture_node(nodes, links, colour, "front", True))
    double = vector_node(nodes, links, "SCALE", painted.outputs[0])  # grey paint changes nothing
    double.inputs["Scale"].default_value = 2
    links.new(double.outputs[0], surface["Base Color"])
    bump = nodes.new("ShaderNodeBump")
    bump.inputs["Distance"].default_value, bump.inputs["Strength"].default_value = 0.03, 0.9
    links.new(picture_node(nodes, links, crease, "front", True), bump.inputs["Height"])
    links.new(bump.outputs[0], surface["Normal"])
    return material


def lids(head, side):
    """The edges of an eye's upper and lower lid, from its inner to its outer corner."""
    count = {}
    for polygon in head.mesh.polygons:
        for edge in polygon.edge_keys:
            count[edge] = count.get(edge, 0) + 1
    rim = {i for edge, uses in count.items() if uses == 1 for i in edge}
    rim = [
        i for i in rim if 0.17 < side *
        head.rest[i, 0] < 0.45 and 0.02 < head.rest[i, 2] < 0.17 and head.rest[i, 1] < -0.95
    ]
    rim.sort(key=lambda i: side * head.rest[i, 0])
    first, last = head.rest[rim[0]], head.rest[rim[-1]]
    middle = lambda p: first[2] + (last[2] - first[2]) * (p[0] - first[0]) / (last[0] - first[0])
    upper = [i for i in rim if head.rest[i, 2] >= middle(head.rest[i])]
    lower = [i for i in rim if head.rest[i, 2] < middle(head.rest[i])]
    return [(head.points[upper], 0.022 if head.captain.woman else 0.014),
            (head.points[lower], 0.006)]


def eye_picture(colour):
    """An eyeball unrolled: around it from left to right, from the pupil up to its back."""
    size = 256
    out = np.sin(np.linspace(1.5, 0, size))[:, None]
    fibres = 0.75 + 0.17 * seas.noise(size, 3, 2, 40, 0.6, 0.1)
    white = np.array((206, 196, 186)) - smooth(out, 0.45, 0.95)[..., None] * np.array((50, 86, 86))
    iris = np.array(colour) * (fibres * (1.5 - 1.1 * smooth(out, 0.26, 0.45)))[..., None]
    ball = white + (iris - white) * (1 - smooth(out, 0.42, 0.48))[..., None]
    ball *= 0.03 + 0.97 * smooth(out, 0.17, 0.21)[..., None]
    return Image.fromarray(np.clip(ball, 0, 255).astype(np.uint8))


def eyes(captain, head):
    """Eyeballs with a glint that look toward the viewer, and the lashes around them."""
    ball, surface, nodes, links = surface_of("eye", 0.08, 0.5)
    links.new(picture_node(nodes, links, eye_picture(captain.eyes), "UVMap"), surface["Base Color"])
    shine = paint("glint", (1, 1, 1), glow=5, occlusion=0, grain=0)
    lashes = paint("lashes", (0.015, 0.01, 0.008), rough=0.8, occlusion=0, grain=0)
    radius, gaze = 0.185, math.radians(-0.7 * captain.turn)
    look = np.array(
        ((math.cos(gaze), -math.sin(gaze), 0), (math.sin(gaze), math.cos(gaze), 0), (0, 0, 1)))
    for side in (-1, 1):
        centre = np.array((side * EYE[0], -1.075 + radius, EYE[2]))
        rings = [[(math.sin(p) * math.cos(a), -math.cos(p), math.sin(p) * math.sin(a))
                  for a in np.linspace(0, 2 * math.pi, 25)]
                 for p in np.linspace(0, 1.5, 14)]
        shape = Shape("eye")
        shape.sheet(turned(np.array(rings) @ look.T * radius + centre, captain.turn), ball)
        pupil = turned(centre + look @ (0, -radius, 0), captain.turn)
        shape.ball(pupil + (-0.034, -0.004, 0.036), 0.014, shine, steps=6)
        for edge, thick in lids(head, side):
            edge = turned(edge + (0, -0.012, 0), captain.turn)
            for i, (p, q) in enumerate(zip(edge, edge[1:])):
                shape.tube(p, q, thick * (0.5 + 0.7 * i / (len(edge) - 1)), lashes, sides=6)
        shape.build()


# Where each part of a beard grows.
BEARD = {
    "moustache": lambda x, y, z: (z > -0.56) & (z < -0.42) & (x < 0.30),
    "chin": lambda x, y, z: (x < 0.26) & (z < -0.73) & (z > -1.12),
    "cheeks": lambda x, y, z: (x > 0.24) & (y > -1.15) & (y < -0.18) & (z > -1.12) &
              (z < np.interp(x, (0.24, 0.36, 0.55, 0.64), (-0.66, -0.50, -0.36, 0.10))),
    "whiskers": lambda x, y, z: (x > 0.38) & (y < -0.18) & (z > -0.95) &
                (z < np.interp(x, (0.36, 0.45, 0.55, 0.64), (-0.62, -0.46, -0.30, 0.12))),
}


def scalp(x, y, z):
    hairline = np.interp(y, (-1.1, -0.75, -0.45, -0.15, 0.2, 0.8),
                         (0.78, 0.70, 0.25, 0.05, -0.25, -0.55))
    ear = (x > 0.62) & (z < 0.25) & (y < 0.15) & (y > -0.2)
    return (z > hairline) & ~ear


def hair_material(colour):
    material, surface, nodes, links = surface_of("hair", 0.38, 0.45)
    shade = nodes.new("ShaderNodeAttribute")
    shade.attribute_name = "shade"
    mix = vector_node(nodes, links, "SCALE")
    mix.inputs[0].default_value = colour
    links.new(shade.outputs["Fac"], mix.inputs["Scale"])
    links.new(mix.outputs[0], surface["Base Color"])
    return material


def strands(paths, thick, material, turn=None):
    """Tapering strands along `paths` (strand, step, xyz), which turn with the head if they belong
    to it."""
    count, steps, _ = paths.shape
    if turn is not None:
        paths = turned(paths, turn)
    along = np.gradient(paths, axis=1)
    along /= np.linalg.norm(along, axis=2, keepdims=True) + 1e-9
    side = np.cross(along, (0.3, 1, 0.2))
    side /= np.linalg.norm(side, axis=2, keepdims=True) + 1e-9
    up = np.cross(along, side)
    width = thick * np.interp(np.linspace(0, 1, steps), (0, 0.15, 0.6, 1), (0.7, 1, 0.85, 0.12))
    ring = [
        paths + width[None, :, None] * (math.cos(a) * side + math.sin(a) * up)
        for a in (0, 2.094, 4.189)
    ]
    points = np.stack(ring, 2).reshape(-1, 3)
    at = np.arange(count * steps * 3).reshape(count, steps, 3)
    faces = [
        np.stack([at[:, :-1, i], at[:, :-1, j], at[:, 1:, j], at[:, 1:, i]], -1).reshape(-1, 4)
        for i, j in ((0, 1), (1, 2), (2, 0))
    ]
    shade = np.random.default_rng(count).lognormal(0, 0.30, count)[:, None] * np.linspace(
        0.65, 1.2, steps)
    mesh = bpy.data.meshes.new("strands")
    mesh.from_pydata(points.tolist(), [], np.concatenate(faces).tolist())
    mesh.polygons.foreach_set("use_smooth", np.ones(len(mesh.polygons), bool))
    mesh.materials.append(material)
    mesh.attributes.new("shade", "FLOAT",
                        "POINT").data.foreach_set("value",
                                                  np.repeat(shade.ravel(), 3).astype(np.float32))
    bpy.context.collection.objects.link(bpy.data.objects.new("strands", mesh))


def grow(head, mask, count, length, flow, dice, lift=0.5, weight=1.0, curl=0.2, clump=0.6,
         clumps=60, steps=14, hang=None):
    """Strands from the places where `mask` holds; `flow(root)` says where each first turns,
    `weight` how soon it hangs."""
    places = np.flatnonzero(mask(abs(head.rest[:, 0]), head.rest[:, 1], head.rest[:, 2]))
    roots = dice.choice(places, count)
    start, out = head.points[roots] + dice.normal(0, 0.012, (count, 3)), head.normals[roots]
    length = length * dice.uniform(0.75, 1.1, count)
    way = np.stack(np.broadcast_arrays(*flow(head.rest[roots].T)), 1) + out * lift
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
        if hang:
            point = hang(point, layer)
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
    wave = 2.2 * np.pi * np.linspace(0, 1,
                                     steps)[None] * turns * length[nearest][:, None] * 1.3 + phase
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
        arch = np.interp(along, (0, 0.35, 0.7, 1),
                         (0.245, 0.290, 0.300, 0.235) if captain.woman else
                         (0.235, 0.262, 0.272, 0.215))
        z = arch + thick * dice.uniform(-1, 1, count) * (1 - 0.75 * along**2)
        for x, z, t in zip(x, z, along):
            hit, normal, _, _ = head.tree.ray_cast(Vector((side * x, -3, z)), Vector((0, 1, 0)))
            way = Vector(
                (side *
                 (0.35 + t), 0, 0.75 - 1.2 * t)).normalized() + normal * (0.10 + 0.25 * captain.age)
            way += Vector((0, 0.35 * t, 0))
            length = 0.075 * dice.uniform(0.7, 1.2) * (1 + 0.6 * captain.age)
            paths.append([hit + way * length * i / (steps - 1) for i in range(steps)])
    strands(np.array(paths), 0.0048, material, captain.turn)


def hair(captain, head, hang, dice):
    """Brows, beard and locks; `hang` keeps what is long in front of the clothes."""
    material = hair_material(captain.hair)
    brows(captain, head, material, dice)
    for part in captain.beard:
        if part == "moustache":
            paths = grow(head, BEARD[part], 1500, 0.24 + 0.22 * captain.beard_length, lambda p:
                         (np.sign(p[0]) * 0.7 + p[0], -0.5, -0.35), dice, 0.3, 0.5, 0.1, 0.75, 16)
        else:
            count, size = (3000, 1.0) if part == "chin" else (5000, 0.72)
            size *= captain.beard_length
            paths = grow(head, BEARD[part], count, size, lambda p: (0.15 * p[0], -0.25, -0.8), dice,
                         0.55, 0.7, captain.curl * 0.7, 0.6, int(60 / size + 30), hang=hang)
        strands(paths, 0.0070, material, captain.turn)
    below_hat = lambda x, y, z: scalp(x, y, z) & (z < 0.5)
    paths = grow(head, below_hat, 9000, captain.locks, lambda p: (0.7 * p[0], 0.45, -0.8), dice,
                 0.05, 2.2, captain.curl, 0.7, 150, 20, hang)
    strands(paths, 0.0078, material, captain.turn)
