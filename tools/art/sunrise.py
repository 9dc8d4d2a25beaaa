"""Renders the picture behind the login: `blender -b -P tools/art/sunrise.py -- [samples]`

A calm sea at sunrise with an island on the left and ships on the right; the middle stays quiet for
the panel.
"""

import math
import os
import sys

sys.path.insert(0, os.path.dirname(os.path.abspath(__file__)))

import bpy
import numpy as np
from mathutils import Matrix

import islands
import prints
import seas
import ships
import studio

SUN_AZIMUTH, SUN_HEIGHT = math.radians(103), math.radians(4.5)


def sky():
    """Light from every direction: warm near the sun, rose and blue away from it, clouds lit from
    below."""
    wide, high = 2048, 1024
    azimuth = (0.5 - (np.arange(wide) + 0.5) / wide) * 2 * np.pi
    height = ((np.arange(high) + 0.5) / high - 0.5) * np.pi
    azimuth, height = np.meshgrid(azimuth, height)
    near = np.cos(height) * np.cos(SUN_HEIGHT) * np.cos(azimuth - SUN_AZIMUTH) + np.sin(
        height) * np.sin(SUN_HEIGHT)
    angle = np.degrees(np.arccos(np.clip(near, -1, 1)))
    up = np.degrees(np.abs(height))
    light = seas.blend((0, (0.95, 0.46, 0.26)), (5, (0.80, 0.42, 0.33)), (13, (0.42, 0.34, 0.42)),
                       (28, (0.17, 0.25, 0.42)), (90, (0.05, 0.11, 0.26)))(up)
    light += np.exp(-angle / 14)[..., None] * np.array((1.0, 0.44, 0.12)) * 0.9
    light += np.exp(-(angle / 3.2)**2)[..., None] * np.array((2.6, 1.5, 0.55)) + np.clip(
        (1.35 - angle) / 0.7, 0, 1)[..., None]**2 * np.array((14, 9.5, 4.5))
    cloud = seas.noise(wide, 77, 3, 220, 1.45, 5)[:high]
    cover = np.clip(cloud * 0.55 - 0.28, 0, 0.9) * np.clip((up - 2) / 6, 0, 1) * np.clip(
        (60 - up) / 30, 0, 1)
    lit = np.clip((np.roll(cloud, -6, 0) - cloud) * 1.6 + 0.5, 0, 1)[..., None]
    colour = np.array((0.34, 0.22, 0.30)) * (1 - lit) + np.array(
        (1.35, 0.62, 0.36)) * lit * (0.55 + np.exp(-angle / 40)[..., None])
    light += (colour - light) * cover[..., None]
    image = bpy.data.images.new("sky", wide, high, float_buffer=True)
    image.pixels.foreach_set(np.dstack([light, np.ones((high, wide))]).astype(np.float32).ravel())
    nodes, links = bpy.context.scene.world.node_tree.nodes, bpy.context.scene.world.node_tree.links
    texture = nodes.new("ShaderNodeTexEnvironment")
    texture.image = image
    links.new(texture.outputs["Color"], nodes["Background"].inputs["Color"])
    nodes["Background"].inputs["Strength"].default_value = 1.0


def sea():
    """Water that mirrors the sky, with swell and ripples that fade with the distance."""
    plane = studio.Shape("sea")
    material = bpy.data.materials.new("water")
    material.use_nodes = True
    nodes, links = material.node_tree.nodes, material.node_tree.links
    surface = nodes["Principled BSDF"]
    surface.inputs["Base Color"].default_value = (0.008, 0.045, 0.065, 1)
    surface.inputs["Roughness"].default_value = 0.09
    place = nodes.new("ShaderNodeTexCoord")
    normal = None
    for scale, wide, strength in ((1.1, 0.40, 0.34), (4.5, 0.45, 0.22), (15, 0.6, 0.10)):
        stretch, noise, bump = nodes.new("ShaderNodeMapping"), nodes.new(
            "ShaderNodeTexNoise"), nodes.new("ShaderNodeBump")
        stretch.inputs["Scale"].default_value = (wide, 1, 1)
        noise.inputs["Scale"].default_value, noise.inputs["Detail"].default_value = scale, 3
        bump.inputs["Distance"].default_value, bump.inputs[
            "Strength"].default_value = 0.6 / scale, strength
        links.new(place.outputs["Object"], stretch.inputs["Vector"])
        links.new(stretch.outputs["Vector"], noise.inputs["Vector"])
        links.new(noise.outputs["Fac"], bump.inputs["Height"])
        if normal:
            links.new(normal, bump.inputs["Normal"])
        normal = bump.outputs["Normal"]
    links.new(normal, surface.inputs["Normal"])
    plane.quad([(-900, -40, 0), (900, -40, 0), (900, 2500, 0), (-900, 2500, 0)], material)
    plane.build()


def sail_in(name, x, y, heading, brace):
    studio._materials.clear()
    ship = ships.FLEET[name]
    turn = Matrix.Translation((x, y, 0)) @ Matrix.Rotation(math.radians(heading), 4, "Z")
    ships.Shipyard(ship, "set", brace,
                   0).build().matrix_world = turn @ Matrix.Rotation(math.radians(2), 4, "X")
    ships.foam(ship).matrix_world = turn


def land(name, x, y, size):
    """An island with everything on it, moved into the picture."""
    before = set(bpy.context.scene.objects)
    studio._materials.clear()
    islands.furnish(islands.Ground(islands.ISLANDS[name]))
    for thing in set(bpy.context.scene.objects) - before:
        thing.matrix_world = Matrix.Translation(
            (x, y, 0)) @ Matrix.Scale(size, 4) @ thing.matrix_world


def main(samples):
    studio.SUPERSAMPLING = 1
    studio.clear()
    bpy.data.objects.remove(bpy.data.objects["sun"])
    scene = bpy.context.scene
    scene.render.film_transparent = False
    sky()
    sea()
    studio.sun((math.cos(SUN_AZIMUTH + 0.55), math.sin(SUN_AZIMUTH + 0.55) * 0.35, 0.42), 3.4,
               (1.0, 0.60, 0.32), 3)
    land("island_4", -7.6, 9.5, 1.25)
    sail_in("EliteSpriteSets/elite_7", 1.95, -6.1, 205, 24)
    sail_in("EliteSpriteSets/new_player", 2.65, 6.0, 215, 24)
    sail_in("EliteSpriteSets/elite_2", -3.3, 9.0, 200, 24)

    camera = bpy.data.objects.new("camera", bpy.data.cameras.new("camera"))
    scene.collection.objects.link(camera)
    scene.camera = camera
    camera.data.angle = math.radians(50)
    camera.data.clip_end = 4000
    camera.location = (0, -12, 0.72)
    camera.rotation_euler = (math.radians(90), 0, 0)
    camera.data.shift_y = 0.02
    picture = studio.develop(studio.expose(1920, 1080, samples))
    prints.save("UI/login_background", picture.convert("RGB"))


if __name__ == "__main__":
    main(int(sys.argv[sys.argv.index("--") + 1]) if "--" in sys.argv else 48)
