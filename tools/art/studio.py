"""The studio every 3D picture is taken in: camera, light, materials, simple shapes, and the
printing of results.

One unit is 100 pixels. The camera looks at the sea from 30 degrees above it, so a square on the
water becomes a diamond twice as wide as high, exactly like the game's grid. x points right, y away
from the viewer, z up.
"""

import math
import os
import tempfile

import bmesh
import bpy
import numpy as np
from mathutils import Matrix, Vector
from PIL import Image, ImageDraw, ImageFilter

PIXELS_PER_UNIT = 100
SUPERSAMPLING = 2
SUN = (-0.75, -0.62, 1.25)


def clear():
    """Empties the studio and lights it: a warm sun from the upper left, a cool sky from
    everywhere."""
    bpy.ops.wm.read_factory_settings(use_empty=True)
    _materials.clear()
    scene = bpy.context.scene
    scene.render.engine = "CYCLES"
    scene.render.film_transparent = True
    scene.render.threads_mode = "FIXED"
    scene.render.threads = int(os.environ.get("ART_THREADS", 3))
    scene.render.use_persistent_data = True
    scene.render.image_settings.file_format = "OPEN_EXR"
    scene.render.image_settings.color_mode = "RGBA"
    scene.cycles.max_bounces = 4
    scene.cycles.transparent_max_bounces = 12
    scene.cycles.use_denoising = False
    scene.cycles.use_adaptive_sampling = True
    scene.cycles.adaptive_threshold = 0.04
    scene.cycles.sample_clamp_indirect = 2

    sky = bpy.data.worlds.new("sky")
    sky.use_nodes = True
    sky.node_tree.nodes["Background"].inputs[0].default_value = (0.50, 0.66, 0.95, 1)
    sky.node_tree.nodes["Background"].inputs[1].default_value = 0.55
    scene.world = sky
    sun(SUN, 3.9, (1.0, 0.88, 0.70))


def sun(towards, strength, colour, softness=18):
    light = bpy.data.lights.new("sun", "SUN")
    light.energy, light.color, light.angle = strength, colour, math.radians(softness)
    lamp = bpy.data.objects.new("sun", light)
    lamp.rotation_euler = Vector(towards).to_track_quat("Z", "Y").to_euler()
    bpy.context.collection.objects.link(lamp)
    return lamp


def surface():
    """Hides what is under water."""
    plane = Shape("surface")
    plane.quad([(-30, -30, 0), (30, -30, 0), (30, 30, 0), (-30, 30, 0)],
               paint("surface", (0, 0, 0)))
    thing = plane.build()
    thing.is_holdout, thing["flat"] = True, True


def shadows(width, height, pivot, scale, strength=0.52):
    """What all things in the studio throw on the water: crisp near it, soft from high up. Far
    cheaper than rendering it."""
    layers = [(0.35, 0.012, Image.new("L", (width, height))),
              (1e9, 0.055, Image.new("L", (width, height)))]
    for thing in bpy.context.scene.objects:
        if thing.type != "MESH" or thing.get("flat"):
            continue
        mesh = thing.data
        corners = np.empty(3 * len(mesh.vertices), np.float32)
        mesh.vertices.foreach_get("co", corners)
        place = np.array(thing.matrix_world)
        x, y, z = place[:3, :3] @ corners.reshape(-1, 3).T + place[:3, 3:]
        points = np.stack([
            width * pivot[0] + (x - np.maximum(z, 0) * SUN[0] / SUN[2]) * scale, height *
            (1 - pivot[1]) - (y - np.maximum(z, 0) * SUN[1] / SUN[2]) * scale / 2
        ], 1)
        pens = [(limit, ImageDraw.Draw(mask)) for limit, _, mask in layers]
        for polygon in mesh.polygons:
            ring = list(polygon.vertices)
            if z[ring].max() > 0:
                pen = next(pen for limit, pen in pens if z[ring[0]] < limit)
                pen.polygon([tuple(p) for p in points[ring]], fill=255)
    masks = [
        np.asarray(mask.filter(ImageFilter.GaussianBlur(blur * scale)), np.float32)
        for _, blur, mask in layers
    ]
    across, down = np.arange(width), np.arange(height)[:, None]
    room = np.minimum(np.minimum(across, across[::-1]),
                      np.minimum(down, down[::-1]))  # so that none ends in a straight line
    picture = Image.new("RGBA", (width, height), (4, 14, 26, 0))
    dark = np.maximum(masks[0], masks[1] * 0.8) * strength * np.clip(room / (0.10 * width), 0, 1)
    picture.putalpha(Image.fromarray(dark.astype(np.uint8)))
    return picture


def photograph(width, height, pivot=(0.5, 0.5), samples=16, elevation=30, zoom=1.0, shaded=True):
    """Takes a picture of `width` x `height` pixels with the world's origin at `pivot` (from the
    bottom left).

    If `shaded`, things throw shadows on the water, which is invisible itself."""
    scene = bpy.context.scene
    camera = bpy.data.objects.get("camera")
    if not camera:
        camera = bpy.data.objects.new("camera", bpy.data.cameras.new("camera"))
        scene.collection.objects.link(camera)
    scene.camera = camera
    lens = camera.data
    lens.type, lens.clip_end = "ORTHO", 500
    lens.ortho_scale = max(width, height) / PIXELS_PER_UNIT / zoom
    lens.shift_x = (0.5 - pivot[0]) * width / max(width, height)
    lens.shift_y = (0.5 - pivot[1]) * height / max(width, height)
    angle = math.radians(elevation)
    camera.location = (0, -100 * math.cos(angle), 100 * math.sin(angle))
    camera.rotation_euler = (math.pi / 2 - angle, 0, 0)
    picture = develop(expose(width, height, samples))
    if shaded:
        ground = shadows(width, height, pivot, PIXELS_PER_UNIT * zoom)
        ground.alpha_composite(picture)
        return ground
    return picture


def expose(width, height, samples):
    """Renders what the camera sees, as linear light with premultiplied alpha."""
    scene = bpy.context.scene
    scene.cycles.samples = samples
    scene.render.resolution_x = width * SUPERSAMPLING
    scene.render.resolution_y = height * SUPERSAMPLING
    with tempfile.TemporaryDirectory() as folder:
        scene.render.filepath = os.path.join(folder, "shot.exr")
        bpy.ops.render.render(write_still=True)
        shot = bpy.data.images.load(scene.render.filepath)
        light = np.empty(len(shot.pixels), np.float32)
        shot.pixels.foreach_get(light)
        bpy.data.images.remove(shot)
    return light.reshape(height, SUPERSAMPLING, width, SUPERSAMPLING, 4).mean(axis=(1, 3))[::-1]


def develop(light):
    """Turns linear light with premultiplied alpha into a picture with a soft shoulder and lively
    colours."""
    alpha = np.clip(light[..., 3:], 0, 1)
    colour = np.clip(light[..., :3] / np.maximum(alpha, 1e-4), 0, 20)
    grey = colour.mean(axis=2, keepdims=True)
    colour = np.clip(grey + (colour - grey) * 1.08, 0, None)
    colour = np.where(colour < 0.6, colour, 0.6 + 0.4 * (1 - np.exp(-(colour - 0.6) / 0.4)))
    colour = np.where(colour < 0.0031308, colour * 12.92,
                      1.055 * np.maximum(colour, 1e-6)**(1 / 2.4) - 0.055)
    pixels = np.concatenate([colour, alpha], axis=2)
    return Image.fromarray((np.clip(pixels, 0, 1) * 255 + 0.5).astype(np.uint8), "RGBA")


_materials = {}


def paint(name, colour, rough=0.7, metal=0.0, grain=0.25, grain_size=(3, 14, 14), glow=0.0,
          alpha=1.0, occlusion=0.6):
    """A surface of one colour that looks handmade: `grain` varies it, corners are darker than
    edges."""
    if name in _materials:
        return _materials[name]
    material = bpy.data.materials.new(name)
    material.use_nodes = True
    material.cycles.sample_as_light = False  # leaves every sample to the sun: far less noise
    nodes, links = material.node_tree.nodes, material.node_tree.links
    surface = nodes["Principled BSDF"]
    surface.inputs["Roughness"].default_value = rough
    surface.inputs["Metallic"].default_value = metal
    surface.inputs["Alpha"].default_value = alpha
    surface.inputs["Emission"].default_value = (*colour, 1)
    surface.inputs["Emission Strength"].default_value = glow

    place, stretch = nodes.new("ShaderNodeTexCoord"), nodes.new("ShaderNodeMapping")
    stretch.inputs["Scale"].default_value = grain_size
    noise = nodes.new("ShaderNodeTexNoise")
    noise.inputs["Scale"].default_value = 3
    noise.inputs["Detail"].default_value = 4
    links.new(place.outputs["Object"], stretch.inputs["Vector"])
    links.new(stretch.outputs["Vector"], noise.inputs["Vector"])
    spread = nodes.new("ShaderNodeMapRange")
    spread.inputs["From Min"].default_value, spread.inputs["From Max"].default_value = 0.3, 0.7
    spread.inputs["To Min"].default_value, spread.inputs[
        "To Max"].default_value = 1 - grain, 1 + grain
    links.new(noise.outputs["Fac"], spread.inputs["Value"])
    corner = nodes.new("ShaderNodeAmbientOcclusion")
    corner.samples = 2
    corner.inputs["Distance"].default_value = 0.15
    darken = nodes.new("ShaderNodeMapRange")
    darken.inputs["To Min"].default_value = 1 - occlusion
    links.new(corner.outputs["AO"], darken.inputs["Value"])
    strength = nodes.new("ShaderNodeMath")
    strength.operation = "MULTIPLY"
    links.new(spread.outputs["Result"], strength.inputs[0])
    links.new(darken.outputs["Result"], strength.inputs[1])
    mix = nodes.new("ShaderNodeVectorMath")
    mix.operation = "SCALE"
    mix.inputs[0].default_value = colour
    links.new(strength.outputs[0], mix.inputs["Scale"])
    links.new(mix.outputs["Vector"], surface.inputs["Base Color"])
    _materials[name] = material
    return material


def cloth(name, picture, glow=0.0):
    """Sailcloth printed with `picture` (RGBA; its holes are holes in the cloth). It shines a
    little by itself, as if the sun came through."""
    if name in _materials:
        return _materials[name]
    image = bpy.data.images.new(name, picture.width, picture.height, alpha=True, float_buffer=True)
    pixels = np.asarray(picture.convert("RGBA"), np.float32)[::-1] / 255
    pixels[..., :3] **= 2.2
    image.colorspace_settings.name = "Non-Color" if "Non-Color" in _colour_spaces(
        image) else image.colorspace_settings.name
    image.pixels.foreach_set(np.ascontiguousarray(pixels).ravel())
    image.alpha_mode = "CHANNEL_PACKED"
    material = bpy.data.materials.new(name)
    material.use_nodes = True
    material.cycles.sample_as_light = False  # leaves every sample to the sun: far less noise
    nodes, links = material.node_tree.nodes, material.node_tree.links
    nodes.remove(nodes["Principled BSDF"])
    print_ = nodes.new("ShaderNodeTexImage")
    print_.image, print_.extension = image, "EXTEND"
    woven, nothing = nodes.new("ShaderNodeBsdfDiffuse"), nodes.new("ShaderNodeBsdfTransparent")
    holes, shine = nodes.new("ShaderNodeMixShader"), nodes.new("ShaderNodeAddShader")
    links.new(print_.outputs["Color"], woven.inputs["Color"])
    light = nodes.new("ShaderNodeEmission")
    links.new(print_.outputs["Color"], light.inputs["Color"])
    light.inputs["Strength"].default_value = 0.11 + glow
    links.new(woven.outputs[0], shine.inputs[0])
    links.new(light.outputs[0], shine.inputs[1])
    links.new(print_.outputs["Alpha"], holes.inputs[0])
    links.new(nothing.outputs[0], holes.inputs[1])
    links.new(shine.outputs[0], holes.inputs[2])
    links.new(holes.outputs[0], nodes["Material Output"].inputs["Surface"])
    _materials[name] = material
    return material


def _colour_spaces(image):
    return [
        item.identifier for item in image.colorspace_settings.bl_rna.properties["name"].enum_items
    ]


class Shape:
    """A mesh put together from simple parts. Parts are placed by `at`, which callers may change
    between them."""

    def __init__(self, name="shape"):
        self.name = name
        self.at = Matrix()
        self.corners, self.faces = [], []
        self.slots = []

    def _add(self, points):
        first = len(self.corners)
        self.corners += [self.at @ Vector(p) for p in points]
        return first

    def _face(self, corners, material, smooth, uv=None):
        if material not in self.slots:
            self.slots.append(material)
        self.faces.append((corners, self.slots.index(material), smooth, uv))

    def quad(self, points, material, uv=None):
        first = self._add(points)
        self._face(list(range(first, first + len(points))), material, False, uv)

    def sheet(self, rows, material, smooth=True, closed=False):
        """A surface through rows of points; its texture spans it once. `material` may depend on
        (row, column)."""
        first, wide = self._add([p for row in rows for p in row]), len(rows[0])
        for r in range(len(rows) - 1):
            for c in range(wide if closed else wide - 1):
                d = (c + 1) % wide
                corners = [
                    first + r * wide + c, first + r * wide + d, first + (r + 1) * wide + d,
                    first + (r + 1) * wide + c
                ]
                u0, u1 = c / (wide - 1), (c + 1) / (wide - 1)
                v0, v1 = r / (len(rows) - 1), (r + 1) / (len(rows) - 1)
                self._face(corners,
                           material(r, c) if callable(material) else material, smooth, [(u0, v0),
                                                                                        (u1, v0),
                                                                                        (u1, v1),
                                                                                        (u0, v1)])

    def tube(self, start, end, radius, material, end_radius=None, sides=8):
        start, end = Vector(start), Vector(end)
        turn = (end - start).to_track_quat("Z", "X")
        ring = [
            Vector((math.cos(2 * math.pi * i / sides), math.sin(2 * math.pi * i / sides), 0))
            for i in range(sides)
        ]
        ends = [(start, radius), (end, radius if end_radius is None else end_radius)]
        rows = [[turn @ (p * r) + centre for p in ring] for centre, r in ends]
        self.sheet(rows, material, closed=True)
        self.quad(rows[0][::-1], material)
        self.quad(rows[1], material)

    def turned(self, profile, material, sides=24, centre=(0, 0, 0)):
        """Turned on a lathe: `profile` lists (radius, height)."""
        rows = [[(centre[0] + r * math.cos(2 * math.pi * i / sides),
                  centre[1] + r * math.sin(2 * math.pi * i / sides), centre[2] + z)
                 for i in range(sides)]
                for r, z in profile]
        self.sheet(rows, material, closed=True)

    def ball(self, centre, radius, material, squash=(1, 1, 1), steps=10):
        rows = []
        for i in range(steps + 1):
            polar = math.pi * i / steps
            ring = [2 * math.pi * j / (2 * steps) for j in range(2 * steps)]
            rows.append([(centre[0] + radius * squash[0] * math.sin(polar) * math.cos(a),
                          centre[1] + radius * squash[1] * math.sin(polar) * math.sin(a),
                          centre[2] - radius * squash[2] * math.cos(polar)) for a in ring])
        self.sheet(rows, material, closed=True)

    def box(self, centre, size, material):
        x, y, z = (s / 2 for s in size)
        p = [(centre[0] + i * x, centre[1] + j * y, centre[2] + k * z) for k in (-1, 1)
             for j in (-1, 1) for i in (-1, 1)]
        for side in ((0, 2, 3, 1), (4, 5, 7, 6), (0, 1, 5, 4), (2, 6, 7, 3), (0, 4, 6, 2), (1, 3, 7,
                                                                                            5)):
            self.quad([p[i] for i in side], material)

    def slab(self, outline, low, high, material):
        """A flat piece cut along `outline`, a list of (x, y)."""
        self.quad([(x, y, high) for x, y in outline], material)
        self.quad([(x, y, low) for x, y in outline[::-1]], material)
        for (ax, ay), (bx, by) in zip(outline, outline[1:] + outline[:1]):
            self.quad([(ax, ay, low), (bx, by, low), (bx, by, high), (ax, ay, high)], material)

    def build(self, bevel=0.0):
        mesh = bpy.data.meshes.new(self.name)
        mesh.from_pydata([tuple(c) for c in self.corners], [], [f[0] for f in self.faces])
        for material in self.slots:
            mesh.materials.append(material)
        layer = mesh.uv_layers.new()
        for polygon, (_, slot, smooth, uv) in zip(mesh.polygons, self.faces):
            polygon.material_index, polygon.use_smooth = slot, smooth
            for loop, point in zip(polygon.loop_indices, uv or [(0.5, 0.5)] * polygon.loop_total):
                layer.data[loop].uv = point
        if bevel:
            solid = bmesh.new()
            solid.from_mesh(mesh)
            bmesh.ops.remove_doubles(solid, verts=solid.verts, dist=1e-5)
            solid.to_mesh(mesh)
            solid.free()
        thing = bpy.data.objects.new(self.name, mesh)
        bpy.context.collection.objects.link(thing)
        if bevel:
            rounding = thing.modifiers.new("bevel", "BEVEL")
            rounding.width, rounding.segments, rounding.limit_method = bevel, 2, "ANGLE"
        return thing
