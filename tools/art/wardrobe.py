"""What captains wear in their portraits: coats, neckcloths, hats and jewels, in the measures of
heads.py."""

import math

import numpy as np
from mathutils import Vector

from heads import EYE, hair_material, strands, turned
from studio import Shape, paint


def wide(z):
    """Half the width of the shoulders at a height."""
    return np.interp(z, (-5, -3.2, -2.7, -2.3, -2.05, -1.85, -1.65, -1.4),
                     (2.2, 2.15, 2.05, 1.86, 1.58, 1.20, 0.86, 0.60))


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
    """Moves points of hair that would hang inside the clothes in front of them."""
    low = points[:, 2] < -1.5
    front = chest_at(captain, points[:, 0], points[:, 2]) - 0.16 - layer
    hanging = low & (points[:, 1] > front) & (points[:, 1] < 0.1) & (abs(points[:, 0]) < 1.3)
    points[:, 1] = np.where(hanging, front, points[:, 1])
    return points


def fabric(name, colour, rough=0.75, grain=0.22):
    material = paint(name, colour, rough=rough, grain=grain, grain_size=(2, 2, 2), occlusion=0)
    surface = material.node_tree.nodes["Principled BSDF"].inputs
    surface["Sheen"].default_value, surface["Specular"].default_value = 0.05, 0.2
    return material


def panel(captain, edge_in, edge_out, low, high, off, material, folds=0.02, seed=0, across=26,
          down=50):
    """Cloth lying on the chest between two edges, which depend on the height."""
    shape = Shape("panel")
    for side in (-1, 1):
        rows = []
        for z in np.linspace(high, low, down):
            a, b = edge_in(z), edge_out(z)
            row = []
            for x in np.linspace(a, b, across):
                fold = folds * (math.sin(5 * x + 2.2 * z + seed) +
                                0.6 * math.sin(9 * x - 4 * z + 2 * seed + side))
                row.append((side * x, chest_at(captain, x, z) - off(x, z) - fold, z))
            rows.append(row)
        shape.sheet(rows, material)
    return shape.build()


def cord(shape, points, thick, material):
    for p, q in zip(points, points[1:]):
        shape.tube(p, q, thick, material, sides=8)


def edge(captain, line, thick, off, material, low, high):
    """A cord sewn onto both sides of the chest along a line."""
    shape = Shape("edge")
    for side in (-1, 1):
        points = [(side * line(z), chest_at(captain, line(z), z) - off, z)
                  for z in np.linspace(high, low, 40)]
        cord(shape, points, thick, material)
    shape.build()


def clothes(captain):
    """A coat with lapels over waistcoat and shirt, and what is worn around the neck."""
    broad = 0.84 if captain.woman else 1.0
    gold = paint("trim", captain.trim, rough=0.28, metal=0.7, grain=0.2, glow=0.05, occlusion=0.3)
    coat = fabric("coat", captain.coat)
    lining = fabric("lining", tuple(min(1, c * 1.7 + 0.015) for c in captain.coat))
    linen = fabric("linen", (0.70, 0.64, 0.54), grain=0.08)
    vest = fabric("vest", captain.waistcoat)
    low = -4.6
    # The opening: wide at the neck, closing towards the belt.
    opening = lambda z: float(
        np.interp(z, (-4.6, -3.6, -2.6, -1.9, -1.5), (0.42, 0.50, 0.56, 0.52, 0.46)))
    whole = lambda z: float(wide(z)) * broad
    panel(captain, lambda z: 0.0, lambda z: 0.75, low, -1.62, lambda x, z: 0.0, linen, 0.018)
    panel(captain, lambda z: float(np.interp(z, (-2.9, -1.7), (0.015, 0.40))), lambda z: 0.85, low,
          -1.75, lambda x, z: 0.045, vest, 0.008)
    panel(captain, opening, whole, low, -1.47, lambda x, z: 0.11 * min(1, (whole(z) - x) / 0.3),
          coat, 0.032, captain.seed)
    # Lapels, rolled outward.
    wing = lambda z: opening(z) + float(
        np.interp(z, (-4.6, -3.4, -2.5, -2.1, -1.75, -1.5), (0.16, 0.30, 0.46, 0.40, 0.26, 0.2)))
    panel(captain, lambda z: opening(z) - 0.015, wing, low, -1.72,
          lambda x, z: 0.17 + 0.07 * math.sin(math.pi * min(1, max(0, (x - opening(z)) / 0.45))),
          lining, 0.006)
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
    if captain.epaulettes:
        epaulettes(broad, gold)
    # A standing collar, open in front.
    collar = Shape("collar")
    rows = []
    for t in np.linspace(0, 1, 10):
        row = []
        for a in np.linspace(0.62, 2 * math.pi - 0.62, 50):
            front = 0.5 + 0.5 * math.cos(a)
            high = 0.50 - 0.16 * front
            flare = 0.74 + 0.24 * t**1.6
            row.append(
                (-flare * 1.04 * math.sin(a), 0.10 - flare * 0.92 * math.cos(a) * (1 - 0.12 * t),
                 -1.78 - 0.22 * front + t * high))
        rows.append(row)
    collar.sheet(rows, lining)
    cord(collar, rows[-1], 0.026, gold)
    thing = collar.build()
    thing.modifiers.new("thick", "SOLIDIFY").thickness = 0.05
    if captain.scarf:
        scarf(captain, vest)
    else:
        cravat(captain, linen)


def epaulettes(broad, gold):
    """Gold pads with fringes on both shoulders."""
    for side in (-1, 1):
        centre = np.array((side * 1.36 * broad, 0.0, -1.84))
        lean = math.radians(36 * side)
        turn = np.array(
            ((math.cos(lean), 0, math.sin(lean)), (0, 1, 0), (-math.sin(lean), 0, math.cos(lean))))
        pad = Shape("pad")
        rows = [[
            turn @ (r * 0.40 * math.cos(a), r * 0.46 * math.sin(a), h) + centre
            for a in np.linspace(0, 2 * math.pi, 40)
        ]
                for r, h in ((0, 0.13), (0.5, 0.125), (0.8, 0.10), (0.88, 0.13), (1, 0.11), (1,
                                                                                             0.02))]
        pad.sheet(rows, gold)
        pad.build()
        around = np.linspace(-2.0, 2.0, 90)
        starts = np.stack([0.40 * np.cos(around) * side, -0.46 * np.sin(around), 0 * around + 0.05],
                          1) @ turn.T + centre
        t = np.linspace(0, 1, 8)[None, :, None]
        out = np.stack([np.cos(around) * side, -np.sin(around), 0 * around], 1)[:, None]
        paths = starts[:, None] + t * out * 0.07 - t**1.2 * np.array((0, 0, 0.36))
        strands(paths, 0.019, gold)


def cravat(captain, linen):
    shape = Shape("cravat")
    for i in range(3):
        rows = []
        for t in np.linspace(0, 1, 12):
            rows.append([
                (0.62 * math.sin(a) * (1 + 0.02 * i),
                 -0.02 - (0.60 + 0.07 * math.sin(math.pi * t)) * math.cos(a) - 0.01,
                 -1.30 - 0.13 * i - 0.16 * t - 0.13 * math.cos(a) + 0.012 * math.sin(7 * a + 2 * i))
                for a in np.linspace(-2.2, 2.2, 50)
            ])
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
        rows.append([
            (0.70 * math.sin(a) + 0.13 * math.cos(t) * math.sin(a),
             0.02 - 0.66 * math.cos(a) - 0.15 * math.cos(t) * math.cos(a),
             -1.58 - 0.22 * math.cos(a) + 0.17 * math.sin(t) + 0.03 * math.sin(9 * a + 3 * t))
            for a in np.linspace(0, 2 * math.pi, 70)
        ])
    shape.sheet(rows, cloth)
    for side in (-1, 1):
        rows = []
        for t in np.linspace(0, 1, 14):
            z = -1.88 - 0.85 * t
            rows.append([(side * (0.05 + 0.20 * t) + s * (0.08 + 0.14 * t),
                          chest_at(captain, 0.2, z) - 0.24 - 0.03 * math.sin(9 * s + 4 * t),
                          z + 0.06 * s * side) for s in np.linspace(-1, 1, 16)])
        shape.sheet(rows, cloth)
    shape.ball((0, -0.87, -1.86), 0.14, cloth, (1.1, 0.8, 0.9), 10)
    shape.build()


def placed(captain, rows, tilt=-0.02):
    """Sets rows of points that belong to a hat (its band at height 0) on the turned head."""
    rows = np.array(rows, float)
    y, z = rows[..., 1].copy(), rows[..., 2].copy()
    rows[..., 1] = y * math.cos(tilt) + z * math.sin(tilt) - 0.20
    rows[..., 2] = z * math.cos(tilt) - y * math.sin(tilt) + 0.50
    return turned(rows, captain.turn)


def cocked(captain, _, colour, lace, corners=3, feather=None):
    """A felt hat whose brim is turned up between its corners."""
    felt = fabric("felt", colour, 0.85)
    lace = paint("lace", lace, rough=0.35, metal=0.5, grain=0.25, glow=0.04, occlusion=0.2)
    shape = Shape("hat")
    ring = np.linspace(math.pi, 3 * math.pi, 97)
    a, b, width = 0.84, 1.05, 0.80
    crown = []
    for t in np.linspace(0, 1, 16):
        straight = 0.6 if corners else 0.3
        s = 1 + 0.05 * t if t < straight else 1.03 * math.cos(
            (t - straight) / (1 - straight) * math.pi / 2)**0.55
        z = (0.88 if corners else 0.74) * math.sin(
            min(1, t / (0.8 if corners else 1)) * math.pi / 2)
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
    trim = Shape("trim")
    cord(trim, brim[-1], 0.035, lace)
    if not corners:
        trim.sheet(
            placed(captain, [[(1.04 * a * math.sin(p), -1.04 * b * math.cos(p), z)
                              for p in ring]
                             for z in (0.04, 0.20)]), lace)
    trim.build()
    if feather:
        plume(captain, feather)


def plume(captain, colour):
    dice = np.random.default_rng(captain.seed)
    t = np.linspace(0, 1, 60)
    spine = np.stack(
        [0.80 + 0.75 * t**0.9, 0.15 + 0.75 * t, 0.35 + 1.15 * np.sin(2.0 * t) - 0.3 * t**3], 1)
    count = 2600
    at = dice.uniform(0.04, 1, count)
    root = np.stack([np.interp(at, t, spine[:, i]) for i in range(3)], 1)
    way = np.gradient(spine, axis=0)
    way /= np.linalg.norm(way, axis=1, keepdims=True)
    along = np.stack([np.interp(at, t, way[:, i]) for i in range(3)], 1)
    side = np.cross(along, (0.2, -1, 0.1)) * np.where(dice.random(count) < 0.5, -1, 1)[:, None]
    size = 0.42 * np.sin(np.pi * np.clip(at * 0.85 + 0.12, 0, 1))**0.7 * dice.uniform(
        0.8, 1.1, count)
    s = np.linspace(0, 1, 8)[None, :, None]
    paths = root[:, None] + size[:, None, None] * (s *
                                                   (side + 0.9 * along)[:, None] + s**2 * np.array(
                                                       (0.15, 0, -0.45)))
    paths += dice.normal(0, 0.02, (count, 1, 3)) * s
    strands(placed(captain, paths), 0.014, hair_material(colour))


def wrap(captain, head, colour, thick=0.05, folds=0.02):
    """A cloth bound around the head."""
    cloth = fabric("wrap", colour)
    shape = Shape("wrap")
    rows = []
    for t in np.linspace(0, 1, 40):
        row = []
        for p in np.linspace(math.pi, 3 * math.pi, 97):
            low = 0.34 + 0.08 * math.cos(p)
            polar = math.atan2(low, 1) * (1 - t) + t * math.pi / 2
            way = Vector(
                (math.cos(polar) * math.sin(p), -math.cos(polar) * math.cos(p), math.sin(polar)))
            hit = head.tree.ray_cast(Vector((0, -0.18, 0.12)) + way * 3, -way)[0] or Vector(
                (0, 0, 1))
            fold = folds * (math.sin(16 * t + 2.2 * math.sin(p + 0.7)) +
                            0.7 * math.sin(29 * t - 3 * math.cos(p)))
            round_ = min(1, t * 12)**0.5
            row.append(hit + way * (thick + fold) * round_)
        rows.append([tuple(p) for p in row])
    shape.sheet(turned(rows, captain.turn), cloth)
    knot = turned([[0.78, 0.25, 0.25]], captain.turn)[0]
    shape.ball(knot, 0.15, cloth, (0.9, 1, 1), 10)
    for n in range(2):
        strip = []
        for t in np.linspace(0, 1, 16):
            strip.append([(knot[0] + 0.10 + 0.32 * t * (1 + 0.5 * n) + 0.10 * s * t,
                           knot[1] + 0.05 * math.sin(7 * s + 3 * t) - 0.1 * t,
                           knot[2] - (1.0 - 0.25 * n) * t + (0.05 + 0.13 * t) * s)
                          for s in np.linspace(-1, 1, 12)])
        shape.sheet(strip, cloth)
    shape.build()


def earrings(captain):
    metal = paint("jewel", (1.0, 0.55, 0.12), rough=0.2, metal=0.8, grain=0.05, glow=0.08,
                  occlusion=0.1)
    for side in captain.earrings:
        shape = Shape("ring")
        centre = np.array((side * 0.83, -0.13, -0.36))
        ring = [
            centre + 0.13 * np.array((0.25 * math.sin(a), math.sin(a) * 0.9, math.cos(a)))
            for a in np.linspace(0, 2 * math.pi, 25)
        ]
        ring = turned(ring, captain.turn)
        cord(shape, ring, 0.022, metal)
        shape.build()


def patch(captain, head):
    """A leather patch over one eye, and its strap around the head."""
    side = captain.patch
    leather = fabric("patch", (0.018, 0.014, 0.012), 0.5)
    shape = Shape("patch")
    rows = []
    for r in np.linspace(0.02, 1, 9):
        row = []
        for a in np.linspace(0, 2 * math.pi, 33):
            x, z = side * EYE[0] + 0.215 * r * math.cos(a), 0.10 + 0.18 * r * math.sin(
                a) - 0.03 * r * abs(math.cos(a))
            hit = head.tree.ray_cast(Vector((x, -3, z)), Vector((0, 1, 0)))[0]
            y = hit.y if hit else -1.05
            row.append(
                (x, min(y, -1.02 + 0.25 * abs(x - side * 0.2)**2) - 0.035 - 0.05 * (1 - r * r), z))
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
    cord(shape, strap, 0.022, leather)
    shape.build()
