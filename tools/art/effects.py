"""Paints what flashes, splashes and sparkles, out of many soft specks of light.

`python3 tools/art/effects.py`
"""

import math

import numpy as np
from PIL import Image, ImageDraw

import prints
from relief import IRON, SILVER, cast, shadow

FIRE = ((255, 250, 214), (255, 196, 72), (250, 108, 24), (150, 40, 18))
STORM = ((240, 252, 255), (130, 214, 255), (44, 124, 246), (30, 46, 150))
GORE = ((240, 104, 92), (206, 36, 38), (150, 14, 22), (90, 6, 14))
SPARK = ((250, 255, 255), (176, 234, 255), (92, 184, 246), (40, 110, 210))
HEAL = ((246, 255, 236), (170, 250, 150), (74, 208, 92), (24, 128, 70))
FOAM = ((255, 255, 255), (236, 249, 252), (200, 232, 242), (160, 210, 226))
SMOKE = ((255, 255, 255), (236, 236, 236), (206, 206, 206), (170, 170, 170))


class Specks:
    """Light gathered from round specks; where much light meets, it is hottest."""

    def __init__(self, size):
        self.size = size
        self.light = np.zeros((size, size))
        self.y, self.x = np.mgrid[0:size, 0:size] / (size - 1) * 2 - 1

    def add(self, x, y, radius, strength=1.0, stretch=(1, 1)):
        """A speck at x, y (-1 to 1, y downwards); soft at its edge."""
        far = np.hypot((self.x - x) / stretch[0], (self.y - y) / stretch[1]) / radius
        self.light += strength * np.clip(1 - far, 0, 1)**1.3

    def streak(self, x, y, angle, length, thick, strength=1.0):
        """A speck drawn out along `angle`, thinner toward its far end."""
        dx, dy = self.x - x, self.y - y
        along = (dx * math.cos(angle) + dy * math.sin(angle)) / length
        across = np.abs(-dx * math.sin(angle) +
                        dy * math.cos(angle)) / (thick * np.clip(1 - along, 0.02, 1))
        self.light += strength * np.clip(1 - across, 0, 1) * (
            (along > 0) & (along < 1)) * (1 - np.clip(along, 0, 1))**0.4

    def picture(self, tones, opacity=1.0):
        heat = np.clip(self.light, 0, 2)
        stops = np.array(tones, float)
        colour = np.stack(
            [np.interp(heat, (0.15, 0.55, 1.0, 1.7), stops[::-1, c]) for c in range(3)], -1)
        alpha = np.clip(heat * 1.7, 0, 1) * opacity
        room = np.clip((1 - np.maximum(np.abs(self.x), np.abs(self.y))) * 12, 0, 1)
        return Image.fromarray(np.dstack([colour, alpha * room * 255]).astype(np.uint8), "RGBA")


def burst(frame, frames, tones, size=128, seed=1):
    """A hit: a flash, then sparks that fly apart and go out."""
    dice, age = np.random.default_rng(seed), (frame + 0.5) / frames
    specks = Specks(size)
    specks.add(0, 0, 0.25 + 0.55 * age, 1.9 * (1 - age)**1.6)
    for _ in range(26):
        angle, speed, weight = dice.uniform(0,
                                            2 * math.pi), dice.uniform(0.35,
                                                                       1.0), dice.uniform(0.5, 1)
        far = speed * (1 - (1 - age)**2.2) * 0.9
        specks.streak(far * math.cos(angle),
                      far * math.sin(angle) * 0.85 + 0.25 * age**2, angle + math.pi,
                      0.34 * (1 - age * 0.6), 0.055 * weight * (1.15 - age), 1.5 * (1 - age**3))
        if weight > 0.75:
            specks.add(0.6 * far * math.cos(angle), 0.5 * far * math.sin(angle), 0.20 * (0.5 + age),
                       0.75 * (1 - age))
    return specks.picture(tones, min(1, 1.7 * (1 - age) + 0.1))


def splash(frame, frames, tones, size=128, seed=2):
    """Drops thrown up that fall back."""
    dice, age = np.random.default_rng(seed), (frame + 0.5) / frames
    specks = Specks(size)
    specks.add(0, 0.30, 0.16 + 0.45 * age, 1.3 * (1 - age), (1.5, 0.6))
    for _ in range(34):
        side, lift, weight = dice.uniform(-0.75, 0.75), dice.uniform(0.7,
                                                                     1.75), dice.uniform(0.4, 1)
        x, y = side * age, 0.30 - lift * age * 1.25 + 1.75 * age**2
        specks.add(x, y, 0.035 + 0.085 * weight * (1 - 0.5 * age), 1.4 * (1 - age**4))
    return specks.picture(tones, min(1, 2.2 * (1 - age)))


def flare(frame, tones, size=64):
    """A burning ball whose rays dance."""
    specks = Specks(size)
    specks.add(0, 0, 0.42, 1.9)
    specks.add(0, 0, 0.92, 0.55)
    for i in range(7):
        angle = 2 * math.pi * i / 7 + 0.45 * frame
        specks.streak(0, 0, angle, 0.62 + 0.28 * ((i * 3 + frame * 2) % 4) / 3, 0.16, 0.9)
    return specks.picture(tones)


def twinkle(frame, tones, size=64):
    """A four-pointed spark, turning and changing size."""
    specks, turn = Specks(size), 0.4 * frame
    reach = (0.62, 0.9, 0.74, 0.5)[frame % 4]
    for i in range(4):
        specks.streak(0, 0, turn + math.pi / 2 * i, reach, 0.13, 1.3)
    specks.add(0, 0, 0.34, 1.3)
    return specks.picture(tones)


def healing(number, size=256):
    """Small crosses and specks that rise from a ship under repair."""
    dice, specks = np.random.default_rng(40 + number), Specks(size)
    for _ in range(7 + number):
        x, y, reach = *dice.uniform(-0.72, 0.72, 2), dice.uniform(0.05, 0.12)
        for i in range(4):
            specks.streak(x, y, math.pi / 2 * i, reach * 1.5, reach * 0.42, 1.2)
        specks.add(x, y, reach * 0.9, 0.9)
    for _ in range(16):
        specks.add(*dice.uniform(-0.85, 0.85, 2), dice.uniform(0.012, 0.035), 1.4)
    return specks.picture(HEAL, 0.95)


def wake(frame, frames=23, size=64):
    """A puff of foam that turns inside out, for ever."""
    dice, specks = np.random.default_rng(5), Specks(size)
    for _ in range(30):
        age = (dice.uniform(0, 1) + frame / frames) % 1
        angle, weight = dice.uniform(0, 2 * math.pi), dice.uniform(0.5, 1)
        specks.add(0.80 * age * math.cos(angle), 0.80 * age * math.sin(angle),
                   0.08 + 0.13 * weight * math.sin(math.pi * age), 1.2 * math.sin(math.pi * age))
    return specks.picture(FOAM, 0.85)


def puff(number, size=48):
    """Smoke behind a rocket: dense at its head, thin at the end. The game colours it."""
    dice, thin = np.random.default_rng(number), number / 43
    specks = Specks(size)
    specks.add(0, 0, 0.75, 1.1 - 0.7 * thin)
    for _ in range(12):
        angle, far = dice.uniform(0, 2 * math.pi), dice.uniform(0.1, 0.55)
        specks.add(far * math.cos(angle), far * math.sin(angle), dice.uniform(0.2, 0.4),
                   0.5 - 0.32 * thin)
    return specks.picture(SMOKE, 1 - 0.35 * thin)


def muzzle(size=(64, 32)):
    """A flame that leaves the barrel to the right."""
    specks = Specks(128)
    for i, angle in enumerate((-0.30, -0.16, 0, 0.16, 0.30)):
        specks.streak(-0.94, 0, angle, (1.0, 1.45, 1.85, 1.45, 1.0)[i], 0.20, 0.85)
    specks.add(-0.78, 0, 0.32, 1.2)
    return specks.picture(FIRE).crop((0, 32, 128, 96)).resize(size, Image.LANCZOS)


def cannonball():
    mask = Image.new("L", (128, 128))
    ImageDraw.Draw(mask).ellipse((8, 8, 119, 119), fill=255)
    return cast(mask, IRON, 54, flat=0.42).resize((16, 16), Image.LANCZOS)


def harpoon():
    """A thrown harpoon, flying to the right."""
    picture = Image.new("RGBA", (256, 256))
    shaft, head = Image.new("L", (256, 256)), Image.new("L", (256, 256))
    ImageDraw.Draw(shaft).rounded_rectangle((8, 120, 200, 136), 8, fill=255)
    ImageDraw.Draw(head).polygon([(250, 128), (180, 98), (196, 120), (176, 122), (176, 134),
                                  (196, 136), (180, 158)], fill=255)
    picture.alpha_composite(shadow(head, 3, 0.8))
    picture.alpha_composite(shadow(shaft, 3, 0.8))
    picture.alpha_composite(
        cast(shaft, ((0, (40, 18, 8)), (0.6, (136, 80, 38)), (1, (214, 152, 88))), 8))
    picture.alpha_composite(cast(head, SILVER, 7))
    return picture.resize((64, 64), Image.LANCZOS)


if __name__ == "__main__":
    for i in range(8):
        prints.save(f"Projectiles/Blood/{i + 1}", splash(i, 8, GORE), 128)
        prints.save(f"Projectiles/ImpactNormal/{i + 1}", burst(i, 8, FIRE), 128)
        prints.save(f"Projectiles/ImpactCrit/{i + 1}", burst(i, 8, STORM, seed=7), 128)
    for i in range(4):
        prints.save(f"Projectiles/Flares/{i + 1}", flare(i, FIRE))
        prints.save(f"Projectiles/repair/{i + 1}", twinkle(i, SPARK))
    for i, name in enumerate(("1health", "2health", "3health", "3", "4")):
        prints.save(f"healtheffect/{name}", healing(i), 128)
    for i in range(23):
        prints.save(f"speed/trail_{i + 1:02}", wake(i), 64)
    for number in range(1, 44, 2):
        prints.save(f"RocketIcons/rocketeffect/{number}", puff(number), 64)
    prints.save("Projectiles/MuzzleFlash/cannon_muzzle", muzzle(), pixelsPerUnit=100,
                pivot=[0.05, 0.5])
    prints.save("Projectiles/cannonball", cannonball())
    prints.save("Projectiles/harpoon", harpoon())
