"""Synthesises the game's sounds: `python3 tools/art/sounds.py` (needs oggenc)

Noise is made from its spectrum, so it repeats without a seam and loops can use it as it is.
"""

import subprocess
import tempfile
import wave

import numpy as np

import prints

RATE = 32000


def noise(seconds, shape, seed):
    """Noise with the loudness `shape(frequency)`, scaled to a spread of 1."""
    count = int(seconds * RATE)
    dice = np.random.default_rng(seed)
    pitch = np.fft.rfftfreq(count, 1 / RATE)
    sound = np.fft.irfft(
        shape(np.maximum(pitch, 1)) * np.exp(2j * np.pi * dice.random(len(pitch))), count)
    return sound / sound.std()


def band(low, high):
    return lambda pitch: np.exp(-(np.maximum(0, np.log(low / pitch))**2 + np.maximum(
        0, np.log(pitch / high))**2) * 3) / np.sqrt(pitch)


def swell(time, length, turns, phase, sharp):
    """A wave that comes and goes `turns` times in a loop of `length` seconds."""
    return (0.5 + 0.5 * np.sin(2 * np.pi * (time / length * turns + phase)))**sharp


def ambience(length=40):
    """The sea around a ship: deep rolling, water along the planks, now and then a wave that
    breaks."""
    time = np.arange(length * RATE) / RATE
    ears = []
    for ear in (0, 1):
        deep = noise(length, band(40, 190), 1) * (0.55 + 0.45 * swell(time, length, 5, 0.1, 1))
        wash = noise(length, band(300, 1500),
                     2 + ear) * (0.25 + 0.75 * swell(time, length, 6, 0.06 * ear, 2))
        spray = noise(length, band(1800, 6000),
                      4 + ear) * (0.05 + swell(time, length, 4, 0.3 + 0.08 * ear, 5) +
                                  0.6 * swell(time, length, 7, 0.7 - 0.07 * ear, 7))
        ears.append(0.11 * deep + 0.075 * wash + 0.030 * spray)
    return np.stack(ears, 1)


def cannon(tune=1.0, seed=11, length=1.4):
    """A round thump with a soft crack and a tail that rolls away over the water. No two shots are
    quite alike."""
    time = np.arange(int(length * RATE)) / RATE
    pitch = tune * (42 + 95 * np.exp(-time * 16))
    thump = np.sin(2 * np.pi * np.cumsum(pitch) / RATE) * np.exp(-time * 5.5)
    crack = noise(length, band(300, 2200), seed) * np.exp(-time * 32) * 0.30
    roll = noise(length, band(60, 420), seed + 1) * (np.exp(-time * 4.2) *
                                                     (1 - np.exp(-time * 60))) * 0.26
    sound = np.tanh(1.3 * (thump * 0.8 + crack + roll)) * 0.62
    return (sound * np.minimum(1, time * 700) * np.minimum(1, (length - time) * 6))[:, None]


def hammering(length=1.8):
    """Two firm blows and two light ones on a plank."""
    sound = np.zeros(int(length * RATE))
    time = np.arange(int(0.35 * RATE)) / RATE
    for start, strength, tune in ((0.0, 1.0, 1.0), (0.42, 0.85, 1.04), (0.90, 1.0, 0.97),
                                  (1.16, 0.5, 1.12)):
        knock = sum(loud * np.sin(2 * np.pi * tune * tone * time) * np.exp(-time * fade)
                    for tone, loud, fade in ((190, 1.0, 26), (415, 0.6, 34), (930, 0.35, 55),
                                             (2150, 0.16, 90)))
        knock += noise(0.35, band(900, 4000), int(start * 100)) * np.exp(-time * 140) * 0.35
        begin = int(start * RATE)
        sound[begin:begin + len(time)] += strength * knock * np.minimum(1, time * 1500)
    return (0.33 * sound)[:, None]


def save(name, sound, quality):
    with tempfile.NamedTemporaryFile(suffix=".wav") as plain:
        with wave.open(plain.name, "wb") as out:
            out.setnchannels(sound.shape[1])
            out.setsampwidth(2)
            out.setframerate(RATE)
            out.writeframes((np.clip(sound, -1, 1) * 32767).astype("<i2").tobytes())
        subprocess.run([
            "oggenc", "-Q", "-q",
            str(quality), "-s", "1", "-o",
            prints.path(name, ".ogg"), plain.name
        ], check=True)


if __name__ == "__main__":
    save("det", ambience(), 3)
    save("cannonshot", cannon(), 4)
    save("cannonshot2", cannon(0.9, 21), 4)
    save("cannonshot3", cannon(1.1, 31), 4)
    save("repairsoung", hammering(), 4)
