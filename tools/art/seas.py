"""Paints the seas, the glints that drift over them and the fog: `python3 tools/art/seas.py [name ...]`.

Everything here is made of noise that repeats at its edges, so every picture can be tiled.
"""

import sys

import numpy as np
from PIL import Image

import prints

# Deep, middle and shallow water (sRGB), and how rough the sea is: friendly in the first region, grim in the last.
SEAS = {
    "sea_1": ((14, 92, 128), (28, 133, 160), (78, 186, 190), 0.25),
    "sea_2": ((14, 78, 132), (28, 112, 165), (72, 165, 200), 0.30),
    "sea_3": ((12, 78, 108), (22, 110, 134), (62, 152, 158), 0.36),
    "sea_4": ((12, 74, 84), (22, 104, 106), (66, 146, 132), 0.42),
    "sea_5": ((16, 58, 100), (28, 84, 130), (70, 130, 166), 0.50),
    "sea_6": ((18, 56, 78), (32, 78, 102), (76, 118, 138), 0.58),
    "sea_7": ((10, 48, 58), (20, 68, 76), (54, 104, 104), 0.66),
    "sea_8": ((20, 36, 76), (32, 54, 98), (70, 94, 136), 0.74),
    "sea_9": ((12, 34, 52), (22, 50, 70), (54, 84, 102), 0.84),
    "sea_10": ((12, 20, 36), (22, 34, 52), (54, 70, 88), 0.95),
    "sea_revor": ((30, 14, 30), (52, 26, 44), (104, 54, 62), 0.90),
    "sea_tropical": ((10, 122, 144), (28, 168, 178), (120, 220, 204), 0.18),
}


def noise(size, seed, coarse, fine, slope=1.6, flat=2.0):
    """Repeating noise around 0, made of waves with `coarse` to `fine` periods per picture, `flat` times wider than high."""
    dice = np.random.default_rng(seed)
    y, x = np.meshgrid(np.fft.fftfreq(size) * size, np.fft.rfftfreq(size) * size, indexing="ij")
    pitch = np.hypot(x * flat, y) / np.sqrt(flat)
    strength = np.where((pitch >= coarse) & (pitch <= fine), np.maximum(pitch, 1) ** -slope, 0)
    waves = np.fft.irfft2(strength * np.exp(2j * np.pi * dice.random(strength.shape)), (size, size))
    return waves / waves.std()


def blend(*stops):
    """Colours between (position, colour) stops for every value of an array."""
    places, colours = zip(*stops)
    return lambda values: np.stack([np.interp(values, places, channel) for channel in zip(*colours)], axis=-1)


def sea(deep, middle, shallow, rough, seed, size=1024):
    depth = noise(size, seed, 1.5, 22, 1.7) + 0.25 * noise(size, seed + 1, 12, 60, 1.2)
    colour = blend((-1.6, deep), (0.2, middle), (2.6, shallow))(depth)
    swell = noise(size, seed + 2, 26, 130, 1.1, 2.6)
    slope = np.roll(swell, 2, 0) - swell + 0.5 * (np.roll(swell, 2, 1) - swell)
    colour *= 1 + np.clip(slope / slope.std(), -2.5, 2.5)[..., None] * (0.025 + 0.045 * rough)
    return Image.fromarray(np.clip(colour, 0, 255).astype(np.uint8))


def swell(size=1024):
    """Light and shade of the waves, for a sea of any colour."""
    height = noise(size, 41, 4, 26, 1.3, 2.2) + 0.34 * noise(size, 42, 14, 80, 1.45, 2.2)
    slope = np.roll(height, 2, 0) - height + 0.45 * (np.roll(height, 2, 1) - height)
    slope /= slope.std()
    colour = np.where(slope[..., None] > 0, (214, 246, 250), (2, 24, 48))
    alpha = np.clip(np.abs(slope) - 0.3, 0, 2.4) * 22
    return Image.fromarray(np.dstack([colour, alpha]).astype(np.uint8), "RGBA")


def surf(size=256):
    """Two lines of foam that run along a shore at the picture's lower edge, torn and uneven."""
    wobble, gaps = noise(size, 50, 2, 14, 1.5, 0.8), noise(size, 51, 3, 40, 1.0, 1.2)
    line = (np.linspace(0, 2, size, endpoint=False)[:, None] + 0.075 * wobble) % 1 - 0.5
    foam = np.clip(1 - np.abs(line) /
                   (0.09 + 0.035 * gaps), 0, 1) * np.clip(0.75 + 0.5 * gaps, 0, 1)
    return Image.fromarray(
        np.dstack([np.full((size, size, 3), (238, 252, 252)), foam * 235]).astype(np.uint8), "RGBA")


def waves(size=1024):
    """Where ripples face the sun they glint, and a few crests break."""
    ripple = noise(size, 20, 10, 80, 1.6, 2.4)
    facing = np.roll(ripple, 2, 0) - ripple + 0.35 * (np.roll(ripple, 2, 1) - ripple)
    facing /= facing.std()
    presence = np.clip(noise(size, 21, 1.5, 14, 1.0, 1.6) * 0.45 + 0.55, 0, 1)
    glint, crest = np.clip(facing - 1.2, 0, 1.2), np.clip(facing - 2.5, 0, 1)
    alpha = presence * (62 * glint + 30 * crest)
    return Image.fromarray(
        np.dstack([np.full((size, size, 3), (226, 248, 250)),
                   np.clip(alpha, 0, 255)]).astype(np.uint8), "RGBA")


def fog(size=256):
    cloud = np.clip(noise(size, 30, 1, 40, 1.9, 1.5) * 0.21 + 0.5, 0, 1)
    return Image.fromarray(np.dstack([np.full((size, size, 3), 255), cloud * 255]).astype(np.uint8), "RGBA")


def evening(size=768):
    """The water of a harbour at dusk: the last light falls on its middle, where a ship may lie."""
    ripple = noise(size, 60, 8, 70, 1.45, 2.6)[:size * 2 // 3]
    high, wide = ripple.shape
    y, x = np.mgrid[0:high, 0:wide]
    away = np.hypot((x / wide - 0.5) * 1.5, (y / high - 0.52) * 1.25)
    light = np.clip(np.exp(-(away / 0.58) ** 1.8) + 0.05 * noise(size, 61, 1.5, 9, 1.6)[:high], 0, 1)
    colour = blend((0, (8, 18, 36)), (0.3, (16, 52, 76)), (0.55, (52, 92, 104)), (0.8, (158, 134, 100)),
                   (1, (232, 180, 112)))(light)
    slope = np.roll(ripple, 2, 0) - ripple
    slope /= slope.std()
    colour *= 1 + np.clip(slope, -2, 2)[..., None] * (0.05 + 0.07 * light[..., None])
    glints = np.clip(slope - 1.5, 0, 1.2)[..., None] * light[..., None]
    colour += glints * np.array((150, 110, 60))
    return Image.fromarray(np.clip(colour, 0, 255).astype(np.uint8))


if __name__ == "__main__":
    wanted = sys.argv[1:]
    for seed, (name, look) in enumerate(SEAS.items()):
        if not wanted or name in wanted:
            prints.save("World/" + name, sea(*look, seed * 10 + 100))
    for name, picture, colours in (("swell", swell, 96), ("surf", surf, 0), ("waves", waves, 64),
                                   ("fognoise", fog, 0)):
        if not wanted or name in wanted:
            prints.save("World/" + name, picture(), colours)
    if not wanted or "evening" in wanted:
        prints.save("UI/evening", evening(), 192)
