"""Paints the captains who hand out quests, and the pirates of one's own crew:
`blender -b -P tools/art/captains.py -- [1-1 ... pirate]`"""

import math
import os
import sys
from dataclasses import dataclass, field

sys.path.insert(0, os.path.dirname(os.path.abspath(__file__)))

import bpy
import numpy as np
from PIL import Image, ImageDraw, ImageFilter

import heads
import icons
import prints
import relief
import seas
import studio
import wardrobe

SIZE = (512, 768)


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
    beard: tuple = ()  # the parts of heads.BEARD that grow
    beard_length: float = 0.3
    hat: tuple = ()  # one of the wardrobe's, and its look
    coat: tuple = (0.03, 0.06, 0.16)
    trim: tuple = (1.0, 0.50, 0.085)
    waistcoat: tuple = (0.30, 0.22, 0.12)
    scarf: bool = False  # instead of a cravat
    epaulettes: bool = False
    earrings: tuple = ()  # on the left (-1), the right (1) or both
    patch: int = 0  # over the left (-1) or the right eye (1)
    scar: tuple = ()  # its course over the face
    freckles: bool = False
    turn: float = 20
    seed: int = 1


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
    pen.polygon(place([(-30, 11), (-26, 0), (22, 0), (30, 9), (44, 15), (24, 8), (-18, 7)]),
                fill=tone)
    for mast, high in ((-18, 38), (0, 48), (17, 40)):
        pen.line(place([(mast, 4), (mast, high + 4)]), fill=tone, width=2)
        for low, top, wide in ((9, 22, 8.5), (24, 36, 7), (38, 46, 5)):
            if top <= high:
                pen.polygon(
                    place([(mast - wide, low), (mast + wide, low), (mast + wide * 0.8, top),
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
    cover = heads.smooth(cloud, -0.2, 2.0)[..., None] * 0.6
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
    sail(picture, 86 if captain.turn > 0 else 426, horizon, tuple(
        ((above + low) * 0.36).astype(int)))
    picture = picture.filter(ImageFilter.GaussianBlur(2.2))
    return picture.convert("RGBA")


def brushed(pixels, reach=2):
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
            corner = lambda down, right: total[dy + down:dy + down + height, dx + right:dx + right +
                                               width]
            box = (corner(side, side) - corner(0, side) - corner(side, 0) + corner(0, 0)) / side**2
            means.append(box[..., :-2])
            spreads.append(np.maximum(box[..., -2] - box[..., -1]**2, 0))
    weight = (np.stack(spreads) + 1e-5)**-4.0
    weight /= weight.sum(axis=0)
    return (np.stack(means) * weight[..., None]).sum(axis=0)


def photograph(captain, samples):
    """The captain alone, with nothing behind."""
    studio.clear()
    bpy.context.scene.cycles.max_bounces = 2
    light()
    dice = np.random.default_rng(captain.seed)
    head = heads.Head(captain)
    heads.hair(captain, head, lambda *hair: wardrobe.before_chest(captain, *hair), dice)
    heads.eyes(captain, head)
    put_on, *look = captain.hat
    put_on(captain, head, *look)
    wardrobe.earrings(captain)
    if captain.patch:
        wardrobe.patch(captain, head)
    wardrobe.clothes(captain)
    head.show(heads.skin(captain))

    scene = bpy.context.scene
    scene.camera = bpy.data.objects.new("camera", bpy.data.cameras.new("camera"))
    scene.collection.objects.link(scene.camera)
    scene.camera.location, scene.camera.rotation_euler = (0, -17, -0.36), (math.pi / 2, 0, 0)
    lens = scene.camera.data
    lens.sensor_fit, lens.sensor_height, lens.lens = "VERTICAL", 24, 24 * 17 / 4.75
    shot = np.clip(studio.expose(*SIZE, samples), 0, 4)
    shot[..., :3] **= 0.5  # judges dark and bright alike
    shot = 0.75 * brushed(shot) + 0.25 * shot
    shot[..., :3] **= 2
    return studio.develop(shot)


def portrait(captain, bust, width=SIZE[0]):
    """A captain before the sea, in a brass frame."""
    picture = seascape(captain)
    picture.alpha_composite(relief.shadow(bust.getchannel("A"), 16, 0.45, (8, 8)))
    picture.alpha_composite(bust)
    box = (0, 0, SIZE[0] - 1, SIZE[1] - 1)
    picture.putalpha(relief.rounded(SIZE, box, 30))
    inside = (16, 16, SIZE[0] - 17, SIZE[1] - 17)
    picture.alpha_composite(relief.cast(relief.rounded(SIZE, box, 30, inside, 18), relief.BRASS, 8))
    return picture.resize((width, width * SIZE[1] // SIZE[0]), Image.LANCZOS)


def icon(bust):
    """The head and shoulders alone, for slots."""
    round_ = Image.new("L", SIZE)
    ImageDraw.Draw(round_).ellipse((-40, -120, 552, 640), fill=255)
    alone = Image.new("RGBA", SIZE)
    alone.paste(bust, (0, 0), round_)
    return icons.framed(alone)


GOLD, SILVER, BONE = (1.0, 0.50, 0.085), (0.55, 0.60, 0.68), (0.55, 0.45, 0.30)
PALE, FAIR, OLIVE = (0.68, 0.43, 0.33), (0.60, 0.34, 0.23), (0.46, 0.26, 0.16)
TAWNY, BROWN, DARK = (0.34, 0.17, 0.095), (0.22, 0.105, 0.060), (0.125, 0.058, 0.035)
BLACK_HAIR, ASH, WHITE = (0.012, 0.009, 0.008), (0.20, 0.185, 0.17), (0.55, 0.52, 0.48)
CHESTNUT, GINGER, BLOND = (0.075, 0.030, 0.012), (0.34, 0.095, 0.020), (0.52, 0.34, 0.15)
GREY_EYES, BLUE_EYES, GREEN_EYES, BROWN_EYES = (96, 110, 118), (60, 104, 140), (74, 108,
                                                                                70), (70, 42, 24)
FULL = ("moustache", "chin", "cheeks")

# The sky over each region, above and at the horizon.
SKIES = {
    1: ((70, 130, 170), (244, 216, 168)),
    2: ((64, 120, 176), (232, 206, 180)),
    3: ((62, 92, 134), (236, 172, 140)),
    4: ((74, 112, 110), (226, 204, 150)),
    5: ((66, 70, 86), (198, 168, 150)),
    6: ((44, 58, 86), (166, 176, 184)),
    7: ((40, 66, 72), (150, 170, 150)),
    8: ((66, 40, 70), (244, 138, 74)),
    9: ((22, 34, 74), (104, 130, 176)),
    10: ((26, 26, 48), (190, 126, 110)),
}


def of_region(number, *look, **more):
    return Captain(f"sea_{number}", SKIES[number], *look, **more)


CAPTAINS = {
    "1-1": of_region(
        1, dict(wide=0.5, nose=0.8, brow=0.8, cheekbones=0.5, jaw=0.5, bags=0.6,
                hook=0.4), FAIR, BLUE_EYES, age=0.8, hair=(0.30, 0.275, 0.25), locks=1.7,
        beard=FULL, beard_length=0.62, hat=(wardrobe.cocked, (0.012, 0.022, 0.06), GOLD),
        coat=(0.012, 0.045, 0.15), epaulettes=True, seed=11),
    "1-2": of_region(
        1, dict(wide=0.9, long=-0.4, nose=0.9, nostrils=0.9, cheeks=0.6, brow=0.7, jaw=0.9,
                neck=0.6), FAIR, GREEN_EYES, age=0.5, hair=GINGER, curl=0.8, beard=FULL,
        beard_length=0.75, hat=(wardrobe.wrap, (0.36, 0.014, 0.012)), coat=(0.060, 0.028, 0.014),
        trim=BONE, waistcoat=(0.05, 0.10, 0.12), scarf=True, patch=-1, earrings=(-1, 1), turn=17,
        seed=12),
    "2-1": of_region(2, dict(long=-0.7, wide=0.4, cheekbones=0.3,
                             nose=0.3), FAIR, GREEN_EYES, True, 0.35, (0.22, 0.055, 0.014), 2.3,
                     0.7, hat=(wardrobe.cocked, (0.05, 0.03, 0.017), GOLD, 3, (0.75, 0.70, 0.60)),
                     coat=(0.012, 0.10, 0.105), waistcoat=(0.32, 0.22, 0.10), epaulettes=True,
                     freckles=True, turn=-16, seed=21),
    "2-2": of_region(
        2,
        dict(long=0.9, wide=-0.6, nose=1.0, hook=0.9, cheekbones=0.8, cheeks=-0.9, chin=0.6,
             bags=0.9, neck=-0.4), FAIR, GREY_EYES, age=1.0, hair=WHITE, beard=("cheeks", "chin"),
        beard_length=0.20, hat=(wardrobe.wrap, (0.03, 0.055, 0.09)), coat=(0.09, 0.065, 0.035),
        trim=BONE, waistcoat=(0.30, 0.05, 0.03), scarf=True,
        scar=((-0.36, 0.34), (-0.4, 0.02), (-0.34, -0.4)), turn=20, seed=22),
    "3-1": of_region(3, dict(long=0.1, wide=-0.4, lips=0.5, cheekbones=0.4,
                             slant=0.5), PALE, GREEN_EYES, True, 0.1, BLACK_HAIR, 2.6, 0.45,
                     hat=(wardrobe.cocked, (0.018, 0.010, 0.012), GOLD, 3, (0.42, 0.012, 0.015)),
                     coat=(0.15, 0.006, 0.012), waistcoat=(0.02, 0.015, 0.018), epaulettes=True,
                     earrings=(-1, 1), turn=15, seed=31),
    "3-2": of_region(
        3,
        dict(wide=1.3, long=-0.2, nose=0.7, nostrils=1.2, hook=-0.6, cheeks=0.9, jaw=1.3, neck=1.5,
             brow=1.2, skull=0.5), OLIVE, BROWN_EYES, age=0.45, hair=CHESTNUT, curl=0.9, beard=FULL,
        beard_length=1.0, hat=(wardrobe.wrap, (0.16, 0.11, 0.055)), coat=(0.035, 0.045, 0.024),
        trim=SILVER, waistcoat=(0.20, 0.12, 0.05), scarf=True, earrings=(1,), turn=-18, seed=32),
    "4-1": of_region(4, dict(wide=0.5, long=-0.1, nose=0.8, hook=0.7, cheeks=0.3, bags=1.0,
                             chin=0.3), FAIR, BLUE_EYES, True, 1.0, WHITE, 1.5, 0.8,
                     hat=(wardrobe.wrap, (0.05, 0.13, 0.12)), coat=(0.10, 0.045, 0.02), trim=BONE,
                     waistcoat=(0.42, 0.36, 0.26), scarf=True, earrings=(-1, 1), turn=-17, seed=41),
    "4-2": of_region(
        4, dict(long=0.5, wide=-0.2, cheekbones=0.7, jaw=0.5, chin=0.4, brow=0.5, slant=0.2), OLIVE,
        GREY_EYES, age=0.25, hair=BLACK_HAIR, locks=1.9, curl=0.5, beard=("moustache", "chin"),
        beard_length=0.22, hat=(wardrobe.cocked, (0.012, 0.012, 0.014), SILVER),
        coat=(0.020, 0.022, 0.028), trim=SILVER, waistcoat=(0.14, 0.02, 0.025), epaulettes=True,
        scar=((0.52, -0.05), (0.38, -0.25), (0.3, -0.48)), turn=20, seed=42),
    "5-1": of_region(5, dict(wide=0.3, long=-0.5, lips=1.1, nostrils=0.8,
                             cheekbones=0.5), BROWN, BROWN_EYES, True, 0.2, BLACK_HAIR, 1.7, 1.5,
                     hat=(wardrobe.wrap, (0.20, 0.025, 0.12), 0.10, 0.04),
                     coat=(0.065, 0.060, 0.075), trim=GOLD, waistcoat=(0.30, 0.10, 0.02),
                     earrings=(-1, 1), turn=16, seed=51),
    "5-2": of_region(
        5, dict(wide=0.4, nose=0.6, brow=1.0, cheekbones=0.6, cheeks=-0.4, bags=0.7, jaw=0.6), PALE,
        GREY_EYES, age=0.7, hair=ASH, locks=1.1, beard=("moustache", "whiskers"), beard_length=0.42,
        hat=(wardrobe.cocked, (0.045, 0.040, 0.038), BONE, 0), coat=(0.05, 0.04, 0.038),
        trim=SILVER, waistcoat=(0.22, 0.07, 0.02),
        scar=((-0.5, -0.02), (-0.44, -0.2), (-0.5, -0.38)), turn=-19, seed=52),
    "6-1": of_region(
        6, dict(wide=0.3, lips=1.4, nostrils=1.4, nose=-0.3, cheekbones=0.7, brow=0.6,
                jaw=0.5), DARK, BROWN_EYES, age=0.3, hair=BLACK_HAIR, curl=0.6,
        beard=("moustache", "chin"), beard_length=0.28,
        hat=(wardrobe.cocked, (0.012, 0.013, 0.017), SILVER, 3, (0.015, 0.015, 0.02)),
        coat=(0.018, 0.035, 0.075), trim=SILVER, waistcoat=(0.25, 0.23, 0.21), epaulettes=True,
        earrings=(-1, 1), scar=((0.4, 0.3), (0.36, -0.05), (0.42, -0.35)), turn=19, seed=61),
    "6-2": of_region(6, dict(wide=0.3, long=-0.5, smile=0.1, lips=0.3,
                             nose=-0.2), PALE, BLUE_EYES, True, 0.05, BLOND, 2.2, 0.4,
                     hat=(wardrobe.cocked, (0.50, 0.24, 0.025), (0.35, 0.16, 0.02), 0),
                     coat=(0.42, 0.19, 0.018), trim=BONE, waistcoat=(0.03, 0.06, 0.12), scarf=True,
                     freckles=True, turn=-15, seed=62),
    "7-1": of_region(
        7,
        dict(long=0.7, wide=-0.5, nose=0.8, hook=0.7, cheekbones=0.7, cheeks=-0.9, brow=0.9,
             chin=0.5, neck=-0.5, bags=1), (0.56, 0.38, 0.30), GREY_EYES, age=0.85, hair=ASH,
        locks=2.5, curl=0.15, hat=(wardrobe.cocked, (0.020, 0.022, 0.024), ASH, 0),
        coat=(0.030, 0.036, 0.038), trim=SILVER, waistcoat=(0.10, 0.11, 0.11), turn=18, seed=71),
    "7-2": of_region(7, dict(wide=0.9, long=-0.2, nose=0.5, cheeks=0.5, brow=0.4,
                             bags=0.6), OLIVE, BROWN_EYES, True, 0.75, ASH, 1.7, 0.5,
                     hat=(wardrobe.cocked, (0.014, 0.012, 0.016), BONE, 3, (0.02, 0.10, 0.08)),
                     coat=(0.020, 0.055, 0.045), waistcoat=(0.02, 0.02, 0.02), patch=1, turn=-17,
                     seed=72),
    "8-1": of_region(8, dict(wide=-0.2, long=-0.2, nose=0.3, cheekbones=0.5, smile=0.8,
                             jaw=0.3), FAIR, GREEN_EYES, age=0.15, hair=GINGER, locks=1.2, curl=0.8,
                     beard=("moustache",), beard_length=0.35,
                     hat=(wardrobe.wrap, (0.50, 0.13, 0.012)), coat=(0.075, 0.020, 0.012),
                     waistcoat=(0.38, 0.26, 0.12), scarf=True, earrings=(-1,), freckles=True,
                     turn=18, seed=81),
    "8-2": of_region(8, dict(long=0.4, wide=0.1, cheekbones=0.6, jaw=0.3,
                             chin=0.2), PALE, BLUE_EYES, True, 0.15, (0.62, 0.50, 0.34), 2.7, 0.25,
                     hat=(wardrobe.cocked, (0.035, 0.008, 0.010), GOLD, 2),
                     coat=(0.05, 0.010, 0.030), waistcoat=(0.45, 0.36, 0.24), epaulettes=True,
                     scar=((0.3, 0.38), (0.33, 0.05), (0.38, -0.25)), turn=-15, seed=82),
    "9-1": of_region(
        9,
        dict(wide=0.6, long=-0.2, bridge=-0.8, cheekbones=0.7, lids=0.7, slant=0.5, nostrils=0.5,
             bags=0.6, brow=-0.2), (0.56, 0.35, 0.21), BROWN_EYES, age=0.9, hair=WHITE, locks=1.8,
        curl=0.1, beard=("moustache", "chin"), beard_length=1.35,
        hat=(wardrobe.wrap, (0.015, 0.030, 0.11), 0.12, 0.04), coat=(0.012, 0.020, 0.065),
        waistcoat=(0.28, 0.20, 0.09), turn=17, seed=91),
    "9-2": of_region(9, dict(long=-0.4, wide=-0.1, lips=0.6, slant=0.4,
                             nose=0.3), TAWNY, GREEN_EYES, True, 0.15, BLACK_HAIR, 2.7, 0.55,
                     hat=(wardrobe.wrap, (0.015, 0.16, 0.19), 0.10, 0.035),
                     coat=(0.030, 0.020, 0.085), trim=SILVER, waistcoat=(0.36, 0.38, 0.40),
                     earrings=(-1, 1), turn=-16, seed=92),
    "10-1": of_region(
        10, dict(wide=0.7, long=-0.8, bridge=-0.6, lids=0.4, slant=0.5, cheekbones=0.3,
                 lips=0.3), (0.54, 0.33, 0.21), BROWN_EYES, True, 0.05, BLACK_HAIR, 1.5, 0.2,
        hat=(wardrobe.cocked, (0.10, 0.045, 0.02), BONE, 0), coat=(0.055, 0.050, 0.048), trim=BONE,
        waistcoat=(0.40, 0.12, 0.03), scarf=True, turn=15, seed=101),
    "10-2": of_region(
        10, dict(long=0.4, nose=0.5, hook=0.5, jaw=0.7, chin=0.6, cheekbones=0.6,
                 brow=0.6), OLIVE, GREY_EYES, age=0.5, hair=(0.07, 0.065, 0.062), locks=1.5,
        curl=0.4, beard=("moustache", "chin"), beard_length=0.30,
        hat=(wardrobe.cocked, (0.014, 0.013, 0.018), GOLD, 2), coat=(0.32, 0.29, 0.25),
        waistcoat=(0.13, 0.010, 0.015), turn=-18, epaulettes=True, seed=102),
    "TropicalMap": Captain(
        "sea_tropical", ((40, 150, 196), (250, 226, 176)),
        dict(nose=0.3, nostrils=1.0, lips=0.8, cheeks=0.5, jaw=0.7, smile=0.5, neck=0.6), TAWNY,
        BROWN_EYES, age=0.35, hair=BLACK_HAIR, locks=1.6, curl=1.0, beard=FULL, beard_length=0.50,
        hat=(wardrobe.wrap, (0.55, 0.25, 0.02)), coat=(0.012, 0.10, 0.05),
        waistcoat=(0.45, 0.10, 0.03), scarf=True, earrings=(-1, 1), turn=18, seed=111),
}

# One's own pirates, each with a portrait and an icon.
PIRATES = {
    "pirate": of_region(1, dict(wide=0.3, nose=0.4, hook=-0.5, jaw=0.4,
                                brow=0.6), FAIR, BLUE_EYES, age=0.25, hair=CHESTNUT, curl=0.5,
                        beard=FULL, beard_length=0.22, hat=(wardrobe.wrap, (0.33, 0.015, 0.012)),
                        coat=(0.020, 0.060, 0.14), trim=SILVER, waistcoat=(0.40, 0.36, 0.28),
                        scarf=True, earrings=(-1,), turn=16, seed=201),
    "pirate_level2": of_region(2, dict(nose=0.8, hook=0.6, cheekbones=0.6, jaw=0.6,
                                       brow=0.9), OLIVE, BROWN_EYES, age=0.5, hair=BLACK_HAIR,
                               locks=1.6, curl=0.6, beard=FULL, beard_length=0.45,
                               hat=(wardrobe.cocked, (0.035, 0.016, 0.010), GOLD),
                               coat=(0.17, 0.010, 0.010), waistcoat=(0.05, 0.035, 0.025),
                               epaulettes=True, patch=-1, turn=18, seed=202),
}
GUNNER = of_region(3, dict(wide=0.8, nose=0.5, nostrils=0.9, cheeks=0.4, jaw=0.9,
                           neck=0.9), OLIVE, GREEN_EYES, age=0.4, hair=GINGER, curl=0.5,
                   beard=("moustache", "whiskers"), beard_length=0.38,
                   hat=(wardrobe.wrap, (0.055, 0.055, 0.060)), coat=(0.075, 0.035, 0.018),
                   trim=SILVER, waistcoat=(0.30, 0.25, 0.17), scarf=True, turn=-17, seed=203)

if __name__ == "__main__":
    wanted = sys.argv[sys.argv.index("--") + 1:] if "--" in sys.argv else []
    samples = int(os.environ.get("ART_SAMPLES", 6))
    for name, captain in (CAPTAINS | PIRATES | {"gunner": GUNNER}).items():
        if wanted and name not in wanted:
            continue
        bust = photograph(captain, samples)
        if name in CAPTAINS:
            prints.save(f"iconsmap/pirati{name}img", portrait(captain, bust), 256)
            continue
        prints.save(name if name == "gunner" else "pirat/" + name, icon(bust), 256)
        if name in PIRATES:
            prints.save(f"pirat/{name}_portrait", portrait(captain, bust, 288), 256)
