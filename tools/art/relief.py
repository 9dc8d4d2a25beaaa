"""Flat pictures that look carved and cast: metal and wood lit from the upper left, worked out from
masks."""

import numpy as np
from PIL import Image, ImageDraw, ImageFilter

import seas

BRASS = ((0.0, (34, 17, 8)), (0.30, (104, 62, 22)), (0.55, (176, 118, 44)), (0.78, (232, 186, 92)),
         (1.0, (255, 243, 194)))
SILVER = ((0.0, (26, 30, 38)), (0.30, (86, 96, 110)), (0.55, (146, 158, 172)),
          (0.78, (206, 216, 226)), (1.0, (255, 255, 255)))
BRONZE = ((0.0, (30, 12, 8)), (0.30, (92, 42, 24)), (0.55, (154, 80, 46)), (0.78, (212, 136, 88)),
          (1.0, (255, 220, 184)))
IRON = ((0.0, (10, 11, 14)), (0.35, (46, 48, 54)), (0.6, (84, 88, 96)), (0.8, (134, 140, 150)),
        (1.0, (220, 226, 234)))
RUBY = ((0.0, (38, 2, 6)), (0.35, (128, 14, 20)), (0.6, (190, 36, 36)), (0.8, (240, 104, 86)),
        (1.0, (255, 232, 214)))


def depth_inside(mask, reach):
    """How far each pixel of a mask (0 to 1) is from the mask's edge, at most `reach`."""
    inside = np.pad(mask > 0.5, reach + 1)
    rows = np.where(inside, reach, 0).astype(np.float32)
    for step in range(1, reach + 1):
        for way in (step, -step):
            rows = np.where(np.roll(inside, way, 1), rows, np.minimum(rows, step))
    best = rows**2
    for step in range(1, reach + 1):
        for way in (step, -step):
            best = np.minimum(best, np.roll(rows, way, 0)**2 + step**2)
    return np.sqrt(best)[reach + 1:-reach - 1, reach + 1:-reach - 1] * (mask > 0.5)


def soften(field, radius):
    """A Gaussian blur of numbers."""
    reach = int(3 * radius) + 1
    weights = np.exp(-0.5 * (np.arange(-reach, reach + 1) / radius)**2)
    weights /= weights.sum()
    for _ in range(2):
        padded = np.pad(field, ((reach, reach), (0, 0)), "edge")
        field = sum(w * padded[i:i + len(field)] for i, w in enumerate(weights)).T
    return field


def cast(mask, tones=BRASS, bevel=6, wear=0.05, seed=1, flat=0.62):
    """A piece of metal of the shape of `mask` (an "L" picture), its edges rounded over `bevel`
    pixels."""
    cover = np.asarray(mask, np.float32) / 255
    rise = np.clip(depth_inside(cover, bevel) / bevel, 0, 1)
    height = np.sqrt(1 - (1 - rise)**2) * bevel
    height = soften(height, max(0.8, bevel * 0.14))
    fall_y, fall_x = np.gradient(height)
    light = flat + 0.62 * (0.55 * fall_x + 0.84 * fall_y) / np.sqrt(1 + fall_x**2 + fall_y**2)
    across = np.linspace(0.06, -0.06, light.shape[0])[:, None]
    side = max(light.shape)
    scratches = seas.noise(side, seed, side / 30, side / 3, 0.8,
                           0.3)[:light.shape[0], :light.shape[1]]
    colour = seas.blend(*tones)(np.clip(light + across + wear * 0.5 * scratches, 0, 1))
    return Image.fromarray(np.dstack([colour, cover * 255]).astype(np.uint8), "RGBA")


def wood(size, dark=(34, 20, 13), light=(66, 40, 24), plank=0, seed=5):
    """Boards lying across the picture."""
    width, height = size
    side = max(size)
    grain = seas.noise(side, seed, 3, side / 3, 1.05, 0.09**-1)[:height, :width]
    colour = seas.blend((-2.2, dark), (1.8, light))(grain)
    if plank:
        row = np.arange(height) % plank
        tone = np.random.default_rng(seed).uniform(0.88, 1.10,
                                                   height // plank + 1)[np.arange(height) // plank]
        colour *= (tone * np.where(row < 2, 0.45, np.where(row == 2, 1.18, 1)))[:, None, None]
    return Image.fromarray(np.clip(colour, 0, 255).astype(np.uint8)).convert("RGBA")


def rounded(size, box, radius, hole=None, hole_radius=0):
    """A mask: a rounded rectangle, optionally with a rounded hole."""
    mask = Image.new("L", size)
    pen = ImageDraw.Draw(mask)
    pen.rounded_rectangle(box, radius, 255)
    if hole:
        pen.rounded_rectangle(hole, hole_radius, 0)
    return mask


def shadow(mask, blur, strength, offset=(0, 0)):
    """The soft shadow that a shape throws."""
    soft = Image.new("L", mask.size)
    soft.paste(mask, offset)
    soft = soft.filter(ImageFilter.GaussianBlur(blur)).point(lambda a: int(a * strength))
    picture = Image.new("RGBA", mask.size, (8, 4, 2, 0))
    picture.putalpha(soft)
    return picture


def sunken(picture, mask, blur, strength, tone=(9, 5, 3)):
    """Darkens a surface toward the edges of `mask`, as if it lay deeper, and cuts it out."""
    edge = mask.filter(ImageFilter.GaussianBlur(blur)).point(
        lambda a: int(255 * min(1, max(0, (a / 255 - 0.5) * 2))**strength))
    dark = Image.composite(picture, Image.new("RGBA", picture.size, (*tone, 255)), edge)
    dark.putalpha(mask)
    return dark
