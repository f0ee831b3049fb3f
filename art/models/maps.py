"""The garden's kit, and the maps that are built of it. What is in the way says so itself."""
import math
import random

WATER, LAWN = '#4FB6F0', ('#88D454', '#7AC94C', '#9ADD66')
chance = random.Random(7)  # places what is in the way on the Island: what draws from it before that has to stay as it is
whim = random.Random(5)    # for all that is only looked at
KIT = {}

WAVY = [(reach * math.cos(a), reach * math.sin(a)) for a in (math.tau * i / 30 for i in range(30))
        for reach in [0.45 + 0.04 * math.sin(3 * a + 1) + 0.027 * math.sin(5 * a)]]
mesh('Blob', {'extrude': [three(point) for point in WAVY]})
# A hedge on its end, clipped into four balls.
mesh('Clipped', {'turn': [[0, -0.5], *[three((0.5 * math.sin(math.pi * t / 6) ** 0.5, ball / 4 + t / 24 - 0.5)) if 1 <= t <= 5 else [0.27, ball / 4 - 0.5]
                                       for ball in range(4) for t in range(0 if ball else 1, 6)], [0, 0.5]]})
mesh('Roof', {'turn': [[0, 0], [0.5, 0], [0, 1]], 'sides': 4})
# Hundreds of these lie about, a few pixels wide, so they have few sides. They are one unit high, and open below.
mesh('Blade', {'turn': [[0.4, 0], [0.5, 0.4], [0, 1]], 'sides': 4})
mesh('Bead', {'turn': [[0.5, 0], [0.4, 0.6], [0, 1]], 'sides': 8})


def solid(width, depth=None, high=1.5):
    """Round without a depth."""
    return {'NavObstacle': {'center': [0, high / 2, 0], 'size': [width, high, depth or width], 'round': not depth}}


SHADELESS = {'ModelRenderer': {'castShadows': False}}  # for what there is much of


def bead(color, x, z, width, depth=None):
    """A pebble or a small flower."""
    return part('Bundles/Meshes/Bead', color, (x, 0, z), (width, 0.12, depth or width), outline=False)


def tree(leaf, light):
    return [rod(BARK, (0, 0.6, 0), (0.45, 1.2, 0.45)), ball(leaf, (0, 1.9, 0), (2.1, 1.8, 2.1)), ball(light, (0.35, 2.6, -0.2), 1.3)], solid(0.8)


def pine(leaf, light):
    return [rod(BARK, (0, 0.3, 0), (0.4, 0.6, 0.4)), cone(leaf, (0, 1.4, 0), (2, 1.8, 2)), cone(light, (0, 2.4, 0), 1.4)], solid(1.2)


def tent(color):
    """Its sides are no steeper than the camera's look, so it hides nobody who stands behind it."""
    return [block(CREAM, (0, 0.2, 0), (3.2, 0.4, 3.2)), cone(BARK, (0, 0.7, -1.4), (1.1, 1, 0.7)), ball(GOLD, (0, 2.2, 0), 0.35)] + [
        part(ROOF, shade, (0, 2.2 + 0.04 * i - 1.8 * size, 0), (4.5 * size, 1.8 * size, 4.5 * size), (0, 45, 0))
        for i, (shade, size) in enumerate(((color, 1), (WHITE, 0.66), (color, 0.36)))], solid(3.2, 3.2, 3)


for name, (parts, room) in {
    'Tree': tree(LEAF, GREEN), 'TreePink': tree('#F08FB8', '#FFB6D2'), 'TreeGold': tree('#F2983A', '#FFC04D'), 'TreeDeep': tree('#1F9A86', '#3DBFA0'),
    'Pine': pine('#2F9468', '#3FAE78'), 'PinePink': pine('#C8699E', '#E48CB9'), 'PineGold': pine('#D9722E', '#F0983F'), 'PineDeep': pine('#1E7F8C', '#35A3A8'),
    'Tent': tent(RED), 'TentPink': tent(PURPLE), 'TentGold': tent(ORANGE), 'TentDeep': tent(TEAL),
    'Palm': ([rod(WOOD, (0.15, 1.4, 0), (0.35, 2.8, 0.35), (0, 0, -6))] +
             [node('Leaf', ball(LEAF, (0, -0.15, 0.8), (0.7, 0.2, 1.8), (22, 0, 0)), at=(0.3, 2.9, 0), turn=(0, 72 * i, 0)) for i in range(5)], solid(0.6)),
    'Rock': ([block(STONE, (0, 0.45, 0), (1.7, 1.2, 1.5), (8, 25, 6)), block(STONE, (0.7, 0.2, -0.5), 0.7, (0, 60, 12))], solid(1.9)),
    'Crate': ([block(WOOD, (0, 0.7, 0), (1.6, 1.4, 1.6)), *[block('#B8814C', (x, 0.7, 0), (0.05, 1.41, 1.61), outline=False) for x in (-0.4, 0, 0.4)],
               *both(lambda side: block(BARK, (0, 0.7, 0.5 * side), (1.62, 1.42, 0.2), outline=False))], solid(1.6, 1.6)),
    'Barrel': ([rod(RED, (0, 0.55, 0), (1, 1.1, 1)), hoop(CREAM, (0, 0.55, 0), (1.1, 0.6, 1.1))], solid(1)),
    'Hedge': ([part('Bundles/Meshes/Clipped', LEAF, (0, 0.45, 0), (1.34, 5, 1.62), (0, 0, 90))] + [spot('#5CC45F', (x, 1.04, z), (size, 0.12, size * 0.6)) for x, z, size in (
        (-1.8, 0.2, 0.7), (-0.6, 0.25, 0.6), (0.6, 0.2, 0.7), (1.8, 0.25, 0.6))] + [spot(color, (x, 1.08, z), 0.26) for color, x, z in (
        (PINK, -1.6, 0.2), (WHITE, -0.4, -0.3), (GOLD, 0.7, 0.3), (PINK, 1.7, -0.2))], solid(5, 1.5)),
    'Planter': ([block(CREAM, (0, 0.35, 0), (2.4, 0.7, 1.4)), ball(LEAF, (0, 0.75, 0), (2, 0.9, 1.1)), spot(PINK, (0.4, 1.15, 0), 0.28)], solid(2.4, 1.4)),
    'Hut': ([block(CREAM, (0, 1, 0), (3.2, 2, 3.2)), part(ROOF, RED, (0, 1.9, 0), (5.2, 1.5, 5.2), (0, 45, 0)),
             *both(lambda side: box(BARK, (0, 0.7, 1.58 * side), (0.9, 1.4, 0.1)))], solid(3.2, 3.2, 3)),
    'Fountain': ([rod(STONE, (0, 0.25, 0), (3.8, 0.5, 3.8)), hoop(CREAM, (0, 0.5, 0), (4, 1.6, 4)), patch(WATER, (0, 0.52, 0), 3.5, mesh='Disc'), patch('#8AD2F8', (0, 0.53, 0), 2.8, mesh='Ring'), patch('#8AD2F8', (0, 1.52, 0), 1, mesh='Ring'),
                  rod(CREAM, (0, 0.9, 0), (0.5, 0.9, 0.5)), dome(CREAM, (0, 1.5, 0), (1.6, 0.8, 1.6), (180, 0, 0)), dome(WATER, (0, 1.5, 0), (1.5, 0.7, 1.5))],
                  solid(4)),
    'Orrery': ([rod(STONE, (0, 0.2, 0), (3.8, 0.4, 3.8)), hoop(GOLD, (0, 0.4, 0), (4, 1.4, 4)), patch('#4A52B8', (0, 0.42, 0), 3.5, mesh='Disc'),
                patch(GOLD, (0, 0.43, 0), 2.6, mesh='Ring'), rod(STEEL, (0, 0.8, 0), (0.24, 0.9, 0.24)), ball(GOLD, (0, 1.5, 0), 1.3),
                ball(PINK, (1.35, 0.95, 0.3), 0.6), ball(TEAL, (-0.9, 1, -1), 0.75), ball(CREAM, (-0.8, 0.8, 1), 0.4)], solid(4)),
    'Globe': ([rod(WOOD, (0, 0.14, 0), (1.2, 0.28, 1.2)), ball('#5661DA', (0, 0.98, 0), 1.5), hoop(GOLD, (0, 0.98, 0), (1.8, 1, 1.8), (70, 0, 24)),
               *[spot('#FFE9A0', place, size) for place, size in (((-0.4, 1.3, -0.5), 0.2), ((0.25, 1.55, -0.4), 0.16), ((0.5, 0.95, -0.53), 0.2))]], solid(1.6)),
    'Lamp': ([rod(NIGHT, (0, 1.2, 0), (0.14, 2.4, 0.14)), ball('#FFF0A0', (0, 2.6, 0), 0.55), cone(NIGHT, (0, 2.95, 0), (0.6, 0.3, 0.6))], solid(0.3)),
    'Lantern': ([rod(NIGHT, (0, 1.1, 0), (0.16, 2.2, 0.16)), rod(NIGHT, (0, 2.2, 0), (0.6, 0.12, 0.6)), ball('#FFF0A0', (0, 2.6, 0), 0.85)], {}),
    'Parasol': ([rod(WHITE, (0, 1, 0), (0.1, 2, 0.1)), cone(PINK, (0, 2.1, 0), (2.6, 0.6, 2.6)), cone(WHITE, (0, 2.3, 0), (1.5, 0.35, 1.5)),
                 ball(PINK, (0, 2.5, 0), 0.3)], solid(0.3)),
    'Bush': ([ball(LEAF, (0, 0.36, 0), (1.4, 1.1, 1.2)), ball(GREEN, (0.5, 0.3, -0.25), (0.9, 0.8, 0.8))], SHADELESS),
    'Tuft': ([part('Bundles/Meshes/Blade', LEAF, (x, 0, z), (0.1, 0.33, 0.08), (0, 0, lean), outline=False) for x, z, lean in ((-0.1, 0, 16), (0, 0.05, 0), (0.11, 0, -18))], SHADELESS),
    'Pebbles': ([bead(STONE, x, z, size, size * 0.8) for x, z, size in ((0, 0, 0.36), (0.3, 0.1, 0.22), (0.1, -0.25, 0.16))], SHADELESS),
    'Bench': ([block(WOOD, (0, 0.42, 0), (2, 0.14, 0.6)), block(WOOD, (0, 0.8, 0.28), (2, 0.4, 0.12), (-12, 0, 0)),
               *both(lambda side: block(NIGHT, (0.7 * side, 0.2, 0), (0.14, 0.4, 0.5)))], SHADELESS),
    'Sack': ([ball('#D8BC8A', (0, 0.24, 0), (0.62, 0.56, 0.54)), ball('#C9AA74', (0, 0.54, 0), (0.26, 0.2, 0.26))], SHADELESS),
    'Box': ([block('#E8B878', (0, 0.25, 0), 0.52), box(BARK, (0, 0.25, 0), (0.54, 0.54, 0.1), outline=False)], SHADELESS),
    'Stone': ([block(STONE, (0, 0.2, 0), (0.7, 0.55, 0.6), (10, 30, 8)), spot('#93D0A8', (0.05, 0.44, 0), (0.34, 0.08, 0.3))], SHADELESS),
    'Starfish': ([node('Arm', spot(ORANGE, (0, 0.04, 0.13), (0.13, 0.1, 0.34)), turn=(0, 72 * i, 0)) for i in range(5)], SHADELESS),
    'Flowers': ([bead(color, x, z, 0.24) for color, x, z in ((WHITE, 0, 0), (GOLD, 0.45, 0.25), (PINK, 0.1, 0.55))], {}),
    'Boat': ([dome(RED, (0, 0.2, 0), (2.2, 1.6, 5), (180, 0, 0)), patch(WOOD, (0, 0.24, 0), 1.9, 4.6, 'Disc'), cone(WHITE, (0, 2, 0), (0.2, 3.2, 2.6))], {}),
}.items():
    KIT[name] = thing(name, parts, **room)
    model('Kit/' + name, KIT[name])


def put(name, *places, turn=0, scale=1):
    """At x, z and perhaps in a scale of its own."""
    return [use('Kit/' + name, at=(x, 0, z), turn=(0, turn, 0), scale=(more or [scale])[0]) for x, z, *more in places]


def seen(name, x, z, scale=1, turn=0):
    """A landmark beyond the fence."""
    return use('Landmark/' + name, at=(x, 0, z), scale=scale, turn=(0, turn, 0))


def mirrored(*places):
    return sorted({(x * sx, z * sz) for x, z in places for sx in (-1, 1) for sz in (-1, 1)})


def spread(count, size, room):
    """Places in a square that lie well apart, also from those of the next one."""
    places = []
    while len(places) < count:
        x, z = whim.uniform(-size, size) / 2, whim.uniform(-size, size) / 2
        if all(math.hypot((x - a + size / 2) % size - size / 2, (z - b + size / 2) % size - size / 2) > room for a, b in places):
            places.append((x, z))
    return places


def moved(outline, x, z, size=1):
    return [three((x + a * size, z + b * size)) for a, b in outline]


def ripple(long, wide):
    """A thin wave that ends in points."""
    bends = [(long * (t / 6 - 0.5), 0.12 * math.sin(t * 1.05)) for t in range(7)]
    return bends + [(x, z + wide * math.sin(math.pi * t / 6)) for t, (x, z) in list(enumerate(bends))[5:0:-1]]


PATTERNS = ['Bundles/Meshes/' + name for name in ('Blades', 'Daisies', 'Ripples')]
SQUARE = 12  # the side of what is repeated
BLADES = [[(0, 0), (0.08, 0), (-0.2, 0.22)], [(0, 0), (0.1, 0), (0.05, 0.36)], [(0.02, 0), (0.1, 0), (0.3, 0.2)]]
mesh('Blades', {'flat': [moved(blade, x, z, size) for x, z in spread(12, SQUARE, 2) for size in [whim.uniform(0.8, 1.3)] for blade in BLADES]})
DAISY = [(0.13 * math.cos(a), 0.13 * math.sin(a)) for a in (math.tau * i / 6 for i in range(6))]
mesh('Daisies', {'flat': [moved(DAISY, x + a, z + b, size) for x, z in spread(4, SQUARE, 3) for a, b, size in ((0, 0, 1.2), (0.35, 0.2, 0.9), (0.1, -0.35, 0.8))]})
mesh('Ripples', {'flat': [moved(ripple(whim.uniform(0.8, 2), 0.09), x, z) for x, z in spread(14, SQUARE, 2)]})


def polar(*points):
    """Given by their distances from the middle and their angles in degrees, counted from +x to +z."""
    return [(reach * math.cos(math.radians(angle)), reach * math.sin(math.radians(angle))) for reach, angle in points]


DRAWN = {}  # outlines of the painted figures, by mesh


def figure(name, *outlines):
    """For the ground, and one unit wide. The mini-map shows it as well."""
    DRAWN['Bundles/Meshes/' + name] = outlines
    mesh(name, {'flat': [[three(point) for point in outline] for outline in outlines]})


figure('Star', polar(*[((0.5, 0.23)[i % 2], 90 + 36 * i) for i in range(10)]))
figure('Sectors', *[polar((0, 0), (0.5, a), (0.5, a + 11), (0.5, a + 22.5)) for a in range(0, 360, 45)])
figure('Curb', *[polar((0.455, a), (0.5, a), (0.5, a + 9), (0.5, a + 18), (0.455, a + 18), (0.455, a + 9)) for a in range(0, 360, 36)])
# A football's dark patches, of which the outer ones are cut off by its edge, and the seams between them.
figure('Football', polar(*[(0.18, a) for a in range(0, 360, 72)]), *[outline for a in range(0, 360, 72) for outline in (
    polar((0.17, a - 4), (0.35, a - 2), (0.35, a + 2), (0.17, a + 4)), polar((0.34, a), (0.5, a - 18), (0.5, a - 6), (0.5, a + 6), (0.5, a + 18)))])


mesh('Blossoms', {'flat': [moved(DAISY, x, z, whim.uniform(1.7, 2.4)) for x, z in spread(26, 4, 0.55) if math.hypot(x, z) < 1.75]})


def bed(color, light, x, z, turn=0):
    """Of flowers that all have one colour, in turned earth."""
    return [lying('#A9764A', x, z, 4.7, 3.6, turn, 2), lying('#5FB04C', x, z, 4.1, 3, turn, 3),
            *[part('Bundles/Meshes/Blossoms', shade, (x, 0.0015 * level, z), (1, 1, 0.72), (0, turn + out, 0), False)
              for shade, out, level in ((color, 0, 5), (light, 140, 4))]]


def painted(name, color, x, z, size, level, turn=0):
    """One of the figures above."""
    return lying(color, x, z, size, None, turn, level, 'Bundles/Meshes/' + name)


def repeated(kind, width, depth, light, dark):
    """One drawn pattern in two colours over the whole ground."""
    return [part('Bundles/Meshes/' + kind, color, (x + out, 0.0015, z + out), 1, outline=False) for color, out in ((light, 0), (dark, 6))
            for x in range(-round(width / 2 - SQUARE / 2), round(width / 2), SQUARE) for z in range(-round(depth / 2 - SQUARE / 2), round(depth / 2), SQUARE)]


FAR = {'ModelRenderer': {'castShadows': False, 'materials': ['Bundles/Materials/Far']}}
BASE = {'ModelRenderer': {'materials': ['Bundles/Materials/Base', 'Bundles/Materials/Sea']}}


def behind(pieces):
    """As scenery that nobody touches."""
    return [{**piece, **FAR} for piece in pieces]


LATE = {'ModelRenderer': {'materials': ['Bundles/Materials/Ground']}}


# Heroes are 1.1 wide, and come within 0.3 of the edge of the ground. So the fence stands this far outside of the edge.
FENCE_ROOM = 0.5
LAND_ROOM = FENCE_ROOM + 0.25  # The posts of the fence, which are 0.45 wide, stand on the land.


def ground(width, depth, color, around, patches=(), size=7, kind='Lawn', fenced=True):
    """Of one colour, with wavy patches of others here and there, and plain land or water around it."""
    far = 40
    spots, room = [], 0.85 * size
    if kind in ('Lawn', 'Quarters'):
        patches = ()  # it has its stripes
    for _ in range(patches and round(9 * width * depth / size ** 2) or 0):
        x, z = whim.uniform(-0.5, 0.5) * (width - size), whim.uniform(-0.5, 0.5) * (depth - size)
        if all(math.dist((x, z), spot['position'][::2]) > room for spot in spots):
            spots.append(lying(whim.choice(patches), x, z, whim.uniform(0.6, 0.9) * size, whim.uniform(0.45, 0.8) * size, whim.uniform(0, 180), 0.5))
    rows = {'Lawn': 'Blades', 'Quarters': 'Blades', 'Circles': 'Blades', 'Sand': 'Ripples'}.get(kind)
    if rows:
        drawn = repeated(rows, width, depth, mixed(color, WHITE, 0.25), mixed(color, mixed(color, INK, 0.3), 0.6))
        if kind != 'Sand':
            drawn += repeated('Daisies', width, depth, '#FFFFFF', '#FFE27A')
        if around == WATER:  # The last squares reach beyond the land. No blade or daisy may lie on the sea.
            drawn = [square for square in drawn
                     if all(place + SQUARE / 2 <= size / 2 for place, size in zip(square['position'][::2], (width, depth)))]
        spots += drawn
    walkable = {'size': [width, 0, depth]}
    if fenced:
        width, depth = width + 2 * LAND_ROOM, depth + 2 * LAND_ROOM
    # It reaches under the land on its far side: of what is alike the nearest is drawn first, by its middle.
    stripes = round(width / 3) if kind == 'Lawn' else 1
    land = [patch(mixed(color, ('#FFFFFF', '#2B8A3A')[i % 2], 0.07 * (stripes > 1)), ((i + 0.5) * width / stripes - width / 2, 0, far / 2),
                  width / stripes, depth + far) for i in range(stripes)]
    return node('Ground', thing('Patches', spots, **LATE), land if kind != 'Quarters' else quarters(width, depth), both(lambda side: [
        beyond(around, 0, (depth + far) / 2 * side, width + 2 * far, far, 0.0005), beyond(around, (width + far) / 2 * side, 0, far, depth)]),
        NavGround=walkable, **BASE)


def beyond(color, x, z, width, depth, high=0):
    """Plain land, or the sea, which has a material of its own."""
    made = patch(WHITE if color == WATER else color, (x, high, z), width, depth)
    made['ModelPart'].update({'slot': 1} if color == WATER else {})
    return made


# What tells the quarters of a large map from each other: its ground, and the kind of its trees and tents.
QUARTERS = {(-1, -1): ('#8AD65C', ''), (1, -1): ('#62C98C', 'Deep'), (-1, 1): ('#D3CF62', 'Gold'), (1, 1): ('#A9DC84', 'Pink')}


def quarter(x, z):
    return QUARTERS[1 if x > 0 else -1, 1 if z > 0 else -1][1]


def quarters(width, depth, size=3, change=7):
    """Mown stripes in the colours of the quarters, which pass into each other within so many units."""
    def weight(at):
        return min(max(0.5 + at / change / 2, 0), 1)

    def color(x, z):
        west, east = (mixed(QUARTERS[side, -1][0], QUARTERS[side, 1][0], weight(z)) for side in (-1, 1))
        return mixed(west, east, weight(x))
    rows = [-depth / 2, *range(-change, change + 1, 2), depth / 2]
    return [patch(mixed(color(x, (z + to_z) / 2), ('#FFFFFF', '#2B8A3A')[round(x // size) % 2], 0.07), (x, 0, (z + to_z) / 2), size, to_z - z)
            for x in (size * (i + 0.5) - width / 2 for i in range(round(width / size))) for z, to_z in zip(rows, rows[1:])]


def curve(points, pieces=5):
    """Through all the points."""
    line = [points[0], *points, points[-1]]
    bends = [tuple(0.5 * (2 * b + (c - a) * t + (2 * a - 5 * b + 4 * c - d) * t * t + (3 * b - a - 3 * c + d) * t ** 3) for a, b, c, d in zip(*line[i:i + 4]))
             for i in range(len(points) - 1) for t in (step / pieces for step in range(pieces))]
    return [*bends, points[-1]]


def strips(color, width, level, line):
    """Along a line. A path has its edges as strips beside it, for what is painted twice costs twice."""
    return [tile(color, (x + to_x) / 2, (z + to_z) / 2, width, math.dist((x, z), (to_x, to_z)) + 0.1 * width,
                 math.degrees(math.atan2(to_x - x, to_z - z)), level) for (x, z), (to_x, to_z) in zip(line, line[1:])]


def beside_line(line, out):
    """The same line, moved to its right."""
    ends = [(line[max(i - 1, 0)], line[min(i + 1, len(line) - 1)]) for i in range(len(line))]
    return [(x + out * (to_z - z_) / math.dist((x_, z_), (to_x, to_z)), z - out * (to_x - x_) / math.dist((x_, z_), (to_x, to_z)))
            for (x, z), ((x_, z_), (to_x, to_z)) in zip(line, ends)]


def path(color, edge, width, *points):
    """Trodden from point to point."""
    line = curve(points)
    return strips(color, width, 4, line) + both(lambda side: strips(edge, 0.3, 3, beside_line(line, side * (width / 2 + 0.1))))


def clearing(color, edge, x, z, size, turn=0):
    """A trodden place."""
    c, s = math.cos(math.radians(turn)), math.sin(math.radians(turn))
    line = [(x + size * 1.01 * (a * c - b * s), z - size * 1.01 * (a * s + b * c)) for a, b in [*WAVY, WAVY[0]][::2]]
    return [lying(color, x, z, size, turn=turn, level=4), *strips(edge, 0.36, 3, line)]


def paint(*patches):
    return thing('Paint', *patches, **LATE)


def rim(width, depth, step, out=0):
    """Places around a rectangle."""
    x, z = width / 2 + out, depth / 2 + out
    across, along = round(2 * x / step), round(2 * z / step)
    return ([(-x + 2 * x * i / across, z * side) for i in range(across + 1) for side in (-1, 1)] +
            [(x * side, -z + 2 * z * i / along) for i in range(1, along) for side in (-1, 1)])


def wall(width, depth, color, posts, high=0.7, at=ZERO, shade=None):
    """Around a ground of that size. `shade` is the colour of the ground at its foot."""
    width, depth = width + 2 * FENCE_ROOM, depth + 2 * FENCE_ROOM
    rails = both(lambda side: [box(color, (0, high * 0.6, depth / 2 * side), (width, high * 0.5, 0.2)),
                               box(color, (width / 2 * side, high * 0.6, 0), (0.2, high * 0.5, depth))])
    foot = shade and both(lambda side: [tile(shade, 0, (depth / 2 - 0.2) * side, width + 0.5, 0.9, level=2),
                                        tile(shade, (width / 2 - 0.2) * side, 0, 0.9, depth - 1.3, level=2)])
    return [thing('Wall', rails, [block(posts, (x, high * 0.65, z), (0.45, high * 1.3, 0.45)) for x, z in rim(width, depth, 4)], at=at),
            *([paint(foot)] if shade else [])]


def wood(name, width, depth, step=5, under=True, gap=0, free=()):
    """Around the fence, with undergrowth, but for a gap in the middle of its far side, and for what stands in the places `free`."""
    trees = [use('Kit/' + name, **FAR, at=(x + chance.uniform(-1, 1), 0, z + chance.uniform(-0.5, 0.5)), scale=chance.uniform(0.9, 1.3))
             for x, z in rim(width, depth, step, 4)]
    trees = [tree for tree in trees if (tree['position'][2] < depth / 2 or abs(tree['position'][0]) > gap) and
             all(math.dist(tree['position'][::2], place) > 3.6 for place in free)]
    return trees + [piece for tree in trees * under for piece in undergrowth(tree['position'][0], tree['position'][2], width, depth)]


def undergrowth(x, z, width, depth):
    """A bush, and what grows at its foot, beside a tree and outside the fence."""
    def outside(x, z):
        return abs(x) > width / 2 + 1.3 or abs(z) > depth / 2 + 1.3
    places = [(x + whim.uniform(-2.4, 2.4), z + whim.uniform(-2, 2)) for _ in range(3)]
    return [use('Kit/' + name, at=(x, 0, z), turn=(0, whim.uniform(0, 360), 0), scale=whim.uniform(0.8, 1.4))
            for name, (x, z) in zip(('Bush', 'Flowers', 'Tuft'), places) if outside(x, z) and whim.random() < 0.4]


def grown(name, *places, around=1.4):
    """Two of them at the foot of what stands there."""
    return [use('Kit/' + name, at=(x + around * math.sin(a), 0, z + around * math.cos(a)), scale=whim.uniform(0.8, 1.3))
            for x, z in places for a in (whim.uniform(0, math.tau), whim.uniform(0, math.tau))]


def beside(small, size, *places):
    """Small things that lean against the side of what stands there. Nobody walks so close that he would stand in them."""
    made = []
    for i, (x, z) in enumerate(places):
        side, along = (1, -1)[i % 2] * (size / 2 + 0.16), whim.uniform(-0.3, 0.3) * size
        made.append(use('Kit/' + small[i % len(small)], at=(x + along, 0, z - size / 2 - 0.16) if i % 3 else (x + side, 0, z + along),
                        turn=(0, whim.uniform(-40, 40), 0)))
    return made


def stalls(*places):
    """What is in the way where the games of a map put up their stalls."""
    return [node('Stall', at=(x, 0, z), **solid(2, 1)) for x, z in places]


def strewn(count, width, depth):
    return put('Flowers', *[(chance.uniform(-width, width) / 2, chance.uniform(-depth, depth) / 2) for _ in range(count)])


def in_view(pieces):
    """Pieces of one kind that are there only while the camera is near."""
    prefab = '@' + pieces[0]['use']
    return node('InView', PreCullScene={'myItemDatas': {
        'Prefabs': [prefab], 'Items': [{'prefab': prefab, 'pos': piece['position']} for piece in pieces]}})


def from_above(piece):
    """As shapes of a picture whose y is -z."""
    x, _, z = piece.get('position', ZERO)
    drawn = ''.join(map(from_above, (KIT.get(piece['name'], piece) if 'use' in piece else piece).get('children', [])))
    if (body := piece.get('ModelPart')) and body['mesh'] in PATTERNS:
        return ''
    if body and body['mesh'] == BLOB:
        width, depth, _ = body['size']
        points = ' '.join(f'{a * width:.2f},{b * depth:.2f}' for a, b in WAVY)
        return f'<polygon transform="translate({x} {-z}) rotate({piece["rotation"][1]})" points="{points}" fill="{body["color"]}"/>'
    if body and body['mesh'] in DRAWN:
        width, _, depth = body['size']
        return ''.join(f'<polygon transform="translate({x} {-z}) rotate({piece.get("rotation", ZERO)[1]})" fill="{body["color"]}" '
                       f'points="{" ".join(f"{a * width:.2f},{-b * depth:.2f}" for a, b in outline)}"/>' for outline in DRAWN[body['mesh']])
    if body:
        width, high, depth = body['size']
        if piece.get('rotation') == [0, 0, 90]:  # It lies on its side. Cylinders are two units long.
            width = high * (2 if body['mesh'] == 'Cylinder' else 1)
        corner = 0 if body['mesh'] in ('Plane', 'Box', 'RoundedBox') else 99
        if body.get('slot'):
            body = {**body, 'color': WATER}  # its material has the colour
        look = (f'fill="none" stroke="{body["color"]}" stroke-width="0.4"' if body['mesh'] in ('Ring', 'Torus') else
                f'fill="{body["color"]}" stroke="#2B2145" stroke-width="{0.16 * body["outline"]}"')
        if body['mesh'] == ROOF:  # its size is that of its diagonal
            return f'<path transform="translate({x} {-z}) scale({width / 8 ** 0.5})" d="M-1-1h2v2h-2z" fill="{body["color"]}"/>'
        drawn = f'<rect x="{-width / 2}" y="{-depth / 2}" width="{width}" height="{depth}" rx="{corner}" {look}/>'
    return f'<g transform="translate({x} {-z}) rotate({piece.get("rotation", ZERO)[1]}) scale({piece.get("scale", [1])[0]})">{drawn}</g>'


def chart(name, *pieces):
    """With its mini-map: a square, turned by half, of which the view of 192 x 136 shows all the ground."""
    width, _, depth = pieces[0]['NavGround']['size']
    # The picture is larger than the view: that can be turned (Pitch), or follow a player to the shore (Island).
    larger = 1.25
    side = round(larger * max(width + 3, (depth + 3) * 192 / 136))
    size = larger * 192
    whole = node(name, *pieces, MiniMapInfo={
        'myMiniMapImage': 'MiniMap/' + name, 'myImageSize': [size, size], 'myRealMapSize': side, 'myBottomLeftPos': [side / 2, 0, side / 2],
        'myMapFollowRadius': 40 if depth > 60 else 0, 'myViewRange': 9})
    model('Maps/' + name, whole)
    picture('Bundles/Image/MiniMap/' + name, f'<svg xmlns="http://www.w3.org/2000/svg" width="640" height="640" '
            f'viewBox="{-side / 2} {-side / 2} {side} {side}"><g transform="rotate(180)">{from_above(whole)}</g></svg>')


EARTH, SAND_EDGE = '#B98A5A', '#DFC07E'
# None stands before the heroes of a side, who are seen from the front while the match is counted down.
GARDEN_CRATES = [*mirrored((0, 8)), (-14.4, 5.2), (14.4, -5.2)]
chart('Garden', ground(48, 28, LAWN[0], '#6DBB55', LAWN[1:], 8), wall(48, 28, CREAM, WOOD, shade='#6DBF49'), wood('Tree', 48, 28, free=[(-21, 18), (21, 18), (-28.6, -9.5), (28.6, -9.5)]), strewn(26, 46, 26),
      paint(path(SAND, SAND_EDGE, 2.2, (-18, 0), (-11, 1.2), (0, 0), (11, -1.2), (18, 0)), path(SAND, SAND_EDGE, 1.5, (0, 3), (1.4, 8), (0.6, 14)),
            path(SAND, SAND_EDGE, 1.5, (0, -3), (-1.4, -8), (-0.6, -14)),
            [made for x in (-18, 0, 18) for made in clearing(SAND, SAND_EDGE, x, 0, 9, x)],
            strips('#E9CB86', 0.7, 5, [(3.1 * math.sin(i * math.pi / 12), 3.1 * math.cos(i * math.pi / 12)) for i in range(25)]),
            bed('#FF8A3C', GOLD, -19.6, 9.6, -30), bed(RED, '#FF9C92', 19.6, 9.6, 30), bed('#FFD23F', '#FFF0A0', -19.6, -9.6, 30), bed(PURPLE, '#C9B0FF', 19.6, -9.6, -30),
            [lying(EARTH, x, z, 6.6, 3, level=2) for x, z in mirrored((9, 6))]),
      put('Fountain', (0, 0)), put('Hedge', *mirrored((9, 6))), put('Crate', *GARDEN_CRATES),
      grown('Tuft', *GARDEN_CRATES, *mirrored((12, 6), (6, 6)), around=1.2), beside(('Sack',), 1.6, *GARDEN_CRATES),
      grown('Pebbles', (-12, 2.5), (12, -2.8), (-4, -2), (4, 2.2), (2, 10), (-2, -10)),
      seen('Windmill', -21, 17.6, 0.95), seen('Mushroom', 21, 17.4), seen('Pumpkins', -28, -9.5, 0.75), seen('Hives', 28.6, -9.5), [{**hut, **SHADELESS} for hut in put('Hut', (-7.4, 20, 1.1), (8.4, 20, 1.1), (13.6, 21, 0.9))],
      put('Bench', (3, 15.6), (-3.4, 15.6), turn=180),
      put('Fountain', (27.5, 3, 0.6)),
      put('Bush', (5.6, 15.7), (-5.9, 15.8), (25.6, 8), (-25.7, -5)), stalls((-21, 0), (21, 0)),
      thing('Fields', lying('#7FCB5E', -30, 8, 14, 10), lying('#C9D96A', 6, 26, 22, 8), lying('#7FCB5E', -12, 19, 12, 6, level=2)))

chart('Yard', ground(24, 32, '#E8D5B5', '#7CC45C', ('#F0E0C4', '#DFCAA6'), 6, 'Slabs'), wall(24, 32, BRICK, CREAM, 0.9, shade='#D2B893'), wood('Pine', 24, 32, 4, gap=9, free=[(x, z) for x in (-15, 15) for z in (-13.4, 17.4)]),
      paint(both(lambda side: [tile(BRICK, 0, 15 * side, 22.6, 0.5, level=3), tile(BRICK, 11 * side, 0, 0.5, 30.4, level=3)]),
            [tile(whim.choice(('#F1E2C8', '#DDC7A2', '#E9D0B0')), x + 1.8 * (z % 2) + 1.8, 3 * z + 1.5, 3.6, 3, level=1) for z in range(-4, 4)
             for x in (-9.9, -6.3, -2.7, 0.9, 4.5) if whim.random() < 0.4],
            [tile('#D3BC96', 0, z, 21.6, 0.07, level=2) for z in range(-12, 13, 3)],
            [tile('#D3BC96', x + 1.8 * (z % 2), 3 * z + 1.5, 0.07, 3, level=2) for z in range(-5, 5) for x in (-9.9, -6.3, -2.7, 0.9, 4.5, 8.1)],
            disc(BRICK, 0, 0, 7.6, 4, 'Ring'), star('#E9A07C', 0, 0, 3.6, 5), star(GOLD, 0, 0, 1.6, 6),
            [disc('#F3E6CE', x, z, 4.4, 3) for x, z in mirrored((7.5, 11))], [disc(color, x, z, 4.4, 4, 'Ring') for x, z, color in (
                (-7.5, 11, GOLD), (7.5, 11, '#6FC0EE'), (-7.5, -11, '#F58FB6'), (7.5, -11, '#7CCB7E'))],
            star(GOLD, -7.5, 11, 1.7, 5), disc('#FFE9A8', -7.5, 11, 1.2, 6),
            disc('#6FC0EE', 7.5, 11, 2.2, 5), disc('#F3E6CE', 8.1, 11.3, 1.7, 6),
            tile('#F58FB6', -7.5, -11.2, 1.3, turn=45, level=5), both(lambda side: disc('#F58FB6', -7.5 + 0.46 * side, -10.74, 1.3, 5)),
            [disc('#7CCB7E', 7.5 + 0.56 * x, -11 + 0.56 * z, 1.2, 5) for x in (-1, 1) for z in (-1, 1)]),
      [seen('Tower' + color, x, z) for color, x, z in (('Gold', -15, 17.4), ('Blue', 15, 17.4), ('Red', -15, -13.4), ('Green', 15, -13.4))],
      put('Planter', *mirrored((5, 3.5))), put('Lamp', *mirrored((11, 7))), put('Barrel', *mirrored((10.5, 4))),
      grown('Tuft', *mirrored((10.6, 14.4)), around=0.5), beside(('Sack',), 1.4, (-5, 3.5), (5, -3.5)), beside(('Sack', 'Box'), 1, *mirrored((10.5, 4))),
      grown('Flowers', *mirrored((11, 10.6)), around=0.4),
      seen('Manor', 0, 21.2), put('Planter', (-4, 18), (4, 18)), put('Bench', (-8, 17.6), (8, 17.6), turn=180),
     
      both(lambda side: put('Bench', (14 * side, 4 * side), turn=90 * side)), put('Bush', *mirrored((13.8, 9), (10, 17.6))))


def fence(*sides):
    return [thing('Fence', block(CREAM, (0, 0.4, 0), (width, 0.8, depth)), at=(x, 0, z), **solid(width, depth)) for x, z, width, depth in sides]


def bunting(length, high=2.1, flags=1.1):
    """A string of flags between two poles."""
    count = round(length / flags)
    return (both(lambda side: rod(WOOD, (length / 2 * side, high / 2 + 0.2, 0), (0.14, high + 0.6, 0.14))) +
            [cone((RED, GOLD, SKY, PINK, GREEN)[i % 5], (length * ((i + 0.5) / count - 0.5), high + 1.4 * ((i + 0.5) / count - 0.5) ** 2, 0),
                  (0.5, 0.55, 0.05), (0, 0, 180)) for i in range(count)])


# The training ground: a bowling lane, a hut's posts, and a pen whose gate has to be broken.
chart('Fair', ground(40, 32, '#F0DDB4', '#7CC45C', ('#E6CD9C', '#F7E9C8', '#E6CD9C', '#DCCB86'), 7, 'Sand'), wall(40, 32, TEAL, CREAM, 0.9, shade='#D9C08C'),
      put('Tree', *[place for place in rim(40, 32, 6, 4) if all(math.dist(place, corner) > 3.6 for corner in ((19, 20), (-24.6, -11), (24.6, -11)))]),
      paint(tile('#C98A52', -14, 2.5, 3, 13.6, level=2), tile(WOOD, -14, 2.5, 2.4, 13, level=3),
            [tile('#C98A52', -14, 2.5 + z, 2.4, 0.08, level=4) for z in range(-5, 6, 2)],
            [tile(WHITE, -14, z, 0.8, turn=45, level=5) for z in (-1, 2, 5)],
            # a circus ring
            disc('#F6E3B6', 0, 2, 10, 2), painted('Sectors', '#EDC98F', 0, 2, 10, 3), painted('Curb', RED, 0, 2, 11, 4), painted('Curb', WHITE, 0, 2, 11, 4, 18),
            disc('#F6E3B6', 0, 2, 5.2, 4), painted('Star', '#D9903A', 0, 2, 5, 5), painted('Star', GOLD, 0, 2, 4.2, 6),
            tile(LAWN[0], 0, 13, 6, 6, level=2), lying(LAWN[1], 0.6, 13.4, 4, 3, level=3), lying('#C9A66B', -15, -11, 4.6, level=2),
            [tile((GOLD, PINK, SKY, WHITE)[i % 4], whim.uniform(-19, 19), whim.uniform(-15, 15), 0.22, 0.16, whim.uniform(0, 90), 6) for i in range(70)]),
      fence((-2, 10, 2, 0.6), (2, 10, 2, 0.6), (-3, 13, 0.6, 6), (3, 13, 0.6, 6)), node('Gate', at=(0, 0, 10), NavArea={'size': [2.4, 2, 1.4], 'area': 5}),
      [thing('Post', rod(BARK, (0, 1.25, 0), (0.2, 2.5, 0.2)), at=(x - 15, 0, z - 11), **solid(0.2)) for x, z in mirrored((1.2, 1.2))],
      put('Planter', (-16, 13), (16, 13), (-8, -13), (7, -13)), stalls((-6, -6)), beside(('Sack',), 1.4, (-16, 13), (16, 13), (-8, -13), (7, -13)),
      seen('Wheel', 26.5, 3, 0.9, 90), seen('BigTop', -17, 21, 0.8), seen('Balloons', 19, 20), seen('IceCream', -24.6, -11, 0.9), seen('Candies', 24.6, -11),
      put('Tent', (3, 19.4), (9, 19.4), (-24.4, 11.5), (-24.4, 0), (24.4, 11.5), (24.4, -5.7)),
      [thing('Bunting', bunting(9), at=(x, 0, 16.9)) for x in (-15, -5, 5, 15)],
      both(lambda side: [thing('Bunting', bunting(10), at=(21 * side, 0, z), turn=(0, 90, 0)) for z in (-10, 0, 10)]),
      put('Bush', (-6, 18.6), (6.5, 18.4), (17, 18.8), (-17, 19), (22.8, 2), (-22.9, 7.6), (-22.8, -7)))

PLANK = '#C98F56'


def quay(width, depth):
    """Planks along the edge and below the fence, foam at their foot, and waves further out."""
    planks = both(lambda side: [tile(PLANK, 0, (depth / 2 - 0.5) * side, width + 2, 3, level=3), tile(PLANK, (width / 2 - 0.5) * side, 0, 3, depth - 4, level=3)])
    seams = [tile(BARK, x, (depth / 2 - 0.5) * side, 0.07, 3, level=4) for x in range(2 - width // 2, width // 2, 2) for side in (-1, 1)]
    seams += [tile(BARK, (width / 2 - 0.5) * side, z, 3, 0.07, level=4) for z in range(2 - depth // 2, depth // 2, 2) for side in (-1, 1)]
    foam = both(lambda side: [tile('#BFEAFF', 0, (depth / 2 + 1.4) * side, width + 3.6, 0.8), tile('#BFEAFF', (width / 2 + 1.4) * side, 0, 0.8, depth + 2)])
    return paint(planks, seams, foam), waves(width, depth, 3.4, 5.2)


def waves(width, depth, out, step=5):
    """They come and go around all that water."""
    crests = [lying(color, x + whim.uniform(-1.5, 1.5), z + whim.uniform(-1, 1.5), whim.uniform(1.6, 3.4), 0.4, 0, 2)
              for far, color in ((out, '#8FD6FF'), (out + 4, '#7CCBFA')) for x, z in rim(width, depth, step, far)]
    return thing('Waves', node('Crests', crests), Animator={'table': {'states': {'roll': {'tracks': {'Crests:position': [[0, [-0.4, 0, 0]],
        [1.7, [0.4, 0, -0.2]], [3.4, [-0.4, 0, 0]]]}, 'smooth': True, 'loop': True}}}})


chart('Harbor', ground(48, 32, '#C6CDE0', WATER, ('#D0D7E8', '#BCC4DA'), 8, 'Slabs'), wall(48, 32, WOOD, NIGHT, 0.5), *quay(48, 32),
      paint([tile(whim.choice(('#D9DFED', '#B9C3DB', '#D2D9EA')), x + 2, z + 2, 4, level=1) for x in range(-20, 20, 4) for z in range(-12, 12, 4) if whim.random() < 0.35],
            [tile('#AEB7D0', x, 0, 0.09, 28, level=2) for x in range(-20, 21, 4)], [tile('#AEB7D0', 0, z, 44, 0.09, level=2) for z in range(-12, 13, 4)],
            [tile(color, 0, z, 44, wide, level=level) for z in (-9.4, -8.2, 8.2, 9.4) for color, wide, level in (('#8B93B2', 0.34, 3), (IRON, 0.12, 4))],
            disc(GOLD, 0, 0, 9.6, 3), disc(NIGHT, 0, 0, 9, 4), disc(WOOD, 0, 0, 8.4, 5),
            [tile(BARK, 0, z, 2 * (4.2 ** 2 - z * z) ** 0.5, 0.07, level=6) for z in (-3, -2, -1, 0, 1, 2, 3)],
            [lying('#9FC7E8', x, z, size, size * 0.6, 40 * x, 3) for x, z,
             size in ((-12, 7, 2.6), (13, -6.6, 2.2), (3, -11, 2), (-18, -3, 1.8), (19, 3.6, 2.4))]),
      [piece for kind, place in zip(('', 'Gold', 'Pink', 'Deep'), mirrored((19, 12.5))) for piece in put('Tent' + kind, place)], put('Crate', *mirrored((7, 4.5), (8.6, 4.5), (6, 12), (15, 5))),
      put('Barrel', *mirrored((10, 4.7), (6.2, 13.5))), put('Lamp', *mirrored((23, 9))), stalls((-22, 6), (22, 6)), put('Boat', (-12.4, 18.4), (19, 19), (3, -19), turn=90),
      seen('Lighthouse', 30, 8, 0.9), seen('Ship', -2, 20.6), seen('Crane', -19, 18.4, 0.8, -20), seen('Crane', 13, 18.4, 0.8, 200),
      seen('Whale', -29.6, -9, 1, 20), seen('Submarine', 29.4, -9.6), put('Boat', (-28, 4)),
      seen('Buoy', -27, 11), seen('Buoy', 14, 19.4), seen('Buoy', 26.6, -2), seen('Buoy', -9, -18.6),
      beside(('Sack', 'Box', 'Sack'), 1.6, *mirrored((7, 4.5), (8.6, 4.5), (6, 12), (15, 5))), beside(('Box', 'Sack'), 3.2, *mirrored((19, 12.5))))


# Players see their own side in blue and the other one in red, whichever it is. So the two ends have other colours.
END_COLORS = {1: GOLD, -1: PURPLE}


def goal(side):
    color = END_COLORS[side]
    frame = node('Frame', both(lambda x: [rod(WHITE, (3.2 * x, 1, -side), (0.3, 2, 0.3)), box(color, (3.2 * x, 0.5, 0.2 * side), (0.2, 1, 2.4))]),
                 rod(WHITE, (0, 2, -side), (0.3, 6.7, 0.3), (0, 0, 90)))
    boom = state({'high': ('Frame:scale', 1, lambda high: (1, high, 1))}, {0: {}, 0.15: {'high': 1.6}, 0.35: {'high': 0.7}, 0.55: {'high': 1.25}, 0.8: {}})
    return thing(f'Goal{int(side > 0)}', frame, both(lambda x: node('Side', at=(3.2 * x, 0, 0), **solid(0.3, 2))), patch(color, (0, 0.02, 0.2 * side), 6.2, 2.4),
                 at=(0, 0, 19 * side), Animator={'table': {'states': {'idle': {'tracks': {'Frame:scale': [[0, 1]]}}, 'boom': boom}}})


def fans(quarter, x, z):
    """On a bench beside that quarter of the field. They leap while "cheer" is set."""
    height = {'up': ('Body:position', 0, lambda up: (0, up, 0))}
    moods = {'states': {'idle': state(height, {0: {}, 0.7: {'up': 0.06}, 1.4: {}}, loop=True, next=[{'to': 'cheer', 'when': 'cheer'}]),
                        'cheer': state(height, {0: {}, 0.2: {'up': 0.7}, 0.4: {}}, loop=True, next=[{'to': 'idle', 'when': '!cheer'}])}}

    def fan(i):
        color = ((GOLD, ORANGE, CREAM) if z > 0 else (PURPLE, PINK, TEAL))[i % 3]
        figure = node('Body', ball(color, (0, 0.5, 0), (0.85, 1, 0.8)), both(lambda side: [
            spot(WHITE, (0.16 * side, 0.68, 0.31), 0.24), spot(INK, (0.16 * side, 0.7, 0.41), 0.11), ball(color, (0.5 * side, 0.7, 0.15), 0.26)]))
        return node('Fan', figure, at=(13.6 * x, 0.4, (2.5 + 2.1 * i) * z), turn=(0, -90 * x, 0), Animator={'table': moods})
    return thing(f'Fans{quarter}', [fan(i) for i in range(6)], block(WOOD, (13.6 * x, 0.2, 7.75 * z), (1.2, 0.4, 12.4)))


def chalk(x, z, radius, first, last):
    """A white arc between two angles, see polar."""
    steps = round((last - first) / 7.5)
    return strips(WHITE, 0.16, 6, [(x + a, z + b) for a, b in polar(*[(radius, first + (last - first) * i / steps) for i in range(steps + 1)])])


CUP = thing('Cup', rod(NIGHT, (0, 0.2, 0), (1.4, 0.4, 1.4)), cone(GOLD, (0, 0.85, 0), 0.9), dome(GOLD, (0, 2.1, 0), (1.5, 2, 1.5), (180, 0, 0)),
            both(lambda side: hoop(GOLD, (0.75 * side, 1.7, 0), (0.7, 0.6, 0.7), ALONG)))


chart('Pitch', ground(24, 40, '#6FCB5C', '#7CC45C'), wall(24, 40, BLUE, WHITE, shade='#57AE49'), wood('Lamp', 22, 36, 8, False, free=mirrored((14, 24))), CUP,
      # This match is seen from the side, so what stands beside a corner would hide who is in it.
      [seen('Lights' + color, x, z) for color, x, z in (('Gold', -14, 24), ('Green', 14, 24), ('Blue', -14, -24), ('Red', 14, -24))],
      paint([tile('#61BC50', 0, z, 24, 4, level=0.5) for z in range(-18, 19, 8)],
            both(lambda side: [tile('#D9825F', 16.3 * side, 0, 8, 54), tile('#D9825F', 0, 23.6 * side, 25, 6.8)]),
            [tile(WHITE, x * side, 0, 0.12, 2 * (x + 8), level=2) for x in (15.6, 17, 18.4) for side in (-1, 1)],
            [tile(WHITE, 0, (x + 8) * side, 2 * x, 0.12, level=2) for x in (15.6, 17, 18.4) for side in (-1, 1)]),
      seen('Board', 0, 23.6), put('Bush', *[(x, z) for x in (-21.4, 21.4) for z in range(-22, 24, 4)], scale=1.3),
      put('Tree', *[(x * side, z, 1.4) for x, z in ((24, -18), (24.4, -9), (23.6, 0), (24.2, 10), (24, 19)) for side in (-1, 1)]),
      [fans(quarter, *place) for quarter, place in enumerate(((1, 1), (1, -1), (-1, -1), (-1, 1)))],
      # the kick-off inside a football that is mown into the lawn, and each side's area in a tint of its colour
      paint(disc('#8CDD73', 0, 0, 7, 3), painted('Football', '#5DB84D', 0, 0, 7, 4),
            both(lambda side: tile(mixed('#6FCB5C', END_COLORS[side], 0.24), 0, 15.5 * side, 12, 5, level=3))),
      paint([patch(WHITE, (0, 0.01, z), 24 if z % 18 == 0 else 12, 0.16) for z in (-18, -13, 0, 13, 18)],
            [patch(WHITE, (x, 0.01, z), 0.16, 5) for x, z in mirrored((6, 15.5))],
            both(lambda side: [disc(WHITE, 0, 14.2 * side, 0.5, 6), *chalk(0, 14.2 * side, 3, -90 * side - 66, -90 * side + 66)]),
            [made for i, (x, z) in enumerate(((-12, -18), (12, -18), (12, 18), (-12, 18))) for made in chalk(x, z, 1.3, 90 * i, 90 * i + 90)],
            disc(WHITE, 0, 0, 0.5, 6), chalk(0, 0, 3.5, 0, 360)), both(goal))


def towel(x, z, turn, color):
    return node('Towel', tile(color, 0, 0, 1.3, 2.3, level=4), [tile(WHITE, 0, stripe, 1.3, 0.26, level=5) for stripe in (-0.7, 0, 0.7)], at=(x, 0, z),
                turn=(0, turn, 0))


chart('Beach', ground(40, 30, SAND, WATER, ('#FAE6B4', '#EED392'), 7, 'Sand', fenced=False),
      paint([disc(color, x, z, size, level) for color, size, out, level in (('#D9F4FF', 3.8, 0, 1), ('#E3C583', 3.7, -0.5, 2), (SAND, 3.6, -1.5, 3)) for x,
             z in rim(40, 30, 2.5, out)],
            [lying(color, x, z, size * grow, size * grow * 0.7, 50 * x, level) for x, z, size in ((14.6, 4, 3.2), (-13, -9.6, 3.6), (2, 10.6, 2.6)) for color,
             grow, level in (('#E3C583', 1.3, 4), ('#8FDCF5', 1, 5), ('#B9EEFF', 0.55, 6))],
            # a crab that somebody has drawn in the sand
            disc('#E2BF7C', 0, -1, 11, 4, 'Ring'), lying('#E2BF7C', 0, -1.2, 4.4, 3, 0, 5, 'Disc'), both(lambda side: [
                disc('#E2BF7C', 2.9 * side, 0.6, 1.7, 5), tile('#E2BF7C', 2.2 * side, -0.2, 0.35, 1.6, 40 * side, 5), disc('#E2BF7C', 0.75 * side, 0.8, 0.9, 5),
                disc('#FAE6B4', 0.75 * side, 0.85, 0.4, 6), tile('#FAE6B4', 2.95 * side, 1.1, 0.3, 1, -20 * side, 6), *[
                    tile('#E2BF7C', (2.3 + 0.1 * i) * side, -1.3 - 0.7 * i, 0.28, 1.5, (70 + 24 * i) * side, 5) for i in range(3)]]),
            lying('#FAE6B4', 0, -1.6, 2, 0.5, 0, 6, 'Disc'),
            towel(-17.2, -7.4, 20, RED), towel(14.4, -12.2, -35, TEAL), towel(11.6, -13, -20, PURPLE)),
      put('Palm', (-19, 6), (19, 7), (-18.5, -4), (18.5, -13), (-9, 14), (8, 14)), put('Rock', (-7, 2), (7, 1), (18, -4), (-12, 8), (12, 8)),
      put('Parasol', (-19, -9), (13, -13.5)), stalls((-16, -12)), grown('Pebbles', (-7, 2), (7, 1), (18, -4), (-12, 8), (12, 8), around=1.5),
      beside(('Stone',), 1.7, (-7, 2), (7, 1), (18, -4), (-12, 8), (12, 8)), grown('Tuft', (-19, 6), (-18.5, -4), (-9, 14), (8, 14), (19, 7), around=0.7),
      put('Starfish', (-4, -8), (9.6, -5), (-15, 3), (3.4, 6.4), (16, 11), (-6, 11.6), scale=1.2), waves(40, 30, 3.4),
      seen('Wreck', 1.5, 19.6, 0.9, 8), seen('Lookout', -21, 16.4), seen('Totem', 21, 16.2), seen('Castle', -21.6, -14), seen('Surfboards', 21.8, -14.4, 1.1), seen('PalmIsle', -25.5, 3), put('Palm', (-25.8, 3.4, 1.2), (-24.4, 2.2, 0.9)), seen('PalmIsle', 25.8, 12),
      put('Palm', (26, 12, 1.3)), put('Rock', (24.5, -6, 1.3), (26.4, -7.4), (-14, 19.5, 1.3), (-24, -10)),
      put('Boat', (14, 20), (-16, -18.6), turn=70))

LOOT = [(x, z) for x in range(-24, 25, 12) for z in range(-24, 25, 12)] + mirrored((6, 18), (18, 6))
taken = list(LOOT)


def scattered(name, count, room):
    places = []
    while len(places) < count:
        x, z = round(chance.uniform(-34, 34), 1), round(chance.uniform(-34, 34), 1)
        if math.hypot(x, z) > 7 and max(x, z) > -22 and all(math.hypot(x - a, z - b) > room for a, b in taken):
            taken.append((x, z))
            places.append((x, z))
    kinds = {place: name + quarter(*place) for place in places}
    return [piece for place, kind in kinds.items() for piece in put(kind if kind in KIT else name, place)]


def beside_camp(pieces):
    """Nothing grows out of its planks."""
    return [piece for piece in pieces if max(abs(piece['position'][0] + 30), abs(piece['position'][2] + 30)) > 5.4]



chart('Island', ground(72, 72, '#7FCB66', WATER, kind='Quarters', fenced=False), in_view(beside_camp(strewn(50, 70, 70))),
      [in_view(beside_camp(put(name, *[(whim.uniform(-34, 34), whim.uniform(-34, 34)) for _ in range(count)]))) for name,
       count in (('Tuft', 130), ('Flowers', 40), ('Pebbles', 40))],
      paint([disc(color, x, z, size, level) for color, size, out, level in (('#D9F4FF', 4.8, -0.8, 1), (SAND, 4.4, -1.7, 2)) for x, z in rim(72, 72, 3, out)],
            path(SAND, SAND_EDGE, 2.4, (-25, -25), (-12.9, -5.1), (-4.2, -0.4), (0, 0), (2.8, 2.6), (7.4, 7), (27, 26)),
            path(SAND, SAND_EDGE, 2, (0, 0), (-12.6, 9.9), (-21, 16.7), (-28, 27)), path(SAND, SAND_EDGE, 2, (0, 0), (6.4, -18.7), (16.4, -22.9), (29, -27))),
      paint(clearing(SAND, SAND_EDGE, 0, 0, 10.6), disc(BRICK, 0, 0, 7, 5, 'Ring'), star('#F2B84B', 0, 0, 3.4, 6),
            tile(WOOD, -30, -30, 10, level=5),
            [tile(BARK, -30, z - 30, 10, 0.07, level=6) for z in range(-4, 5)]), waves(72, 72, 3.4, 8),
      # Heroes come close to the camp's fence from both sides, so it is only as high as their feet.
      node('Camp', at=(-30, 0, -30), NavArea={'size': [10, 2, 10], 'area': 4}), wall(9.4, 9.4, CREAM, RED, 0.3, at=(-30, 0, -30)),
      [node('Rail', at=(x - 30, 0, z - 30), **solid(width, depth)) for x, z, width, depth in (
          (0, 5.2, 10.8, 0.4), (0, -5.2, 10.8, 0.4), (5.2, 0, 0.4, 10.8), (-5.2, 0, 0.4, 10.8))],
      scattered('Tent', 7, 5), scattered('Rock', 16, 4), scattered('Pine', 22, 3.6), scattered('Tree', 20, 3.6),
      seen('Lighthouse', 30, 44, 1.3), seen('Wreck', -20, 44, 1.3), seen('Ship', 45, -12, 1.2, 80), seen('PalmIsle', -44, 14, 1.4), put('Palm', (-44, 14, 1.5)))

# ---- the observatory's lawn, by night: its corners are cut off

NIGHT_LAWN, BEYOND, PAVING, LIGHTER, GLOW = '#43A39C', '#2D6287', '#7080DC', '#8F9DEE', '#FFE9A0'
NIGHT_WIDTH, NIGHT_DEPTH, CUT = 46, 32, 9

# Mown in circles around the middle, as far as the lawn reaches.
figure('Mown', *[[(x / NIGHT_WIDTH, min(max(z, 0.1 - NIGHT_DEPTH / 2), NIGHT_DEPTH / 2 - 0.1) / NIGHT_WIDTH) for x, z in
                  polar((inner, a), (inner + 2.4, a), (inner + 2.4, a + 6), (inner + 2.4, a + 12), (inner, a + 12), (inner, a + 6))]
                 for inner in (8.8, 13.6, 18.4) for a in range(0, 360, 12) if abs(inner * math.sin(math.radians(a + 6))) < NIGHT_DEPTH / 2 - 0.5])


def cut_corners(width, depth, cut, color, rail, posts, high=0.7):
    """A wall around a map of which each corner is beyond it."""
    def corners(room):
        """Their places and the sides of the squares that cut them off, for a map that is so much larger all round."""
        return mirrored((width / 2 + room, depth / 2 + room)), (cut + room * (2 - 2 ** 0.5)) * 2 ** 0.5
    (places, blocked), (land_places, beyond_land), (_, long) = corners(0), corners(LAND_ROOM), corners(FENCE_ROOM)
    width, depth, cut = width + 2 * FENCE_ROOM, depth + 2 * FENCE_ROOM, long / 2 ** 0.5
    sides = [(width / 2, 2.4), (width / 2, depth / 2 - cut), ((width - cut) / 2, (depth - cut) / 2), *[(x, depth / 2) for x in (0, 5, 10, width / 2 - cut)]]
    return [paint([tile(color, x, z, beyond_land, turn=45, level=3) for x, z in land_places]),
            *[node('Corner', at=(x, 0, z), turn=(0, 45, 0), **solid(blocked, blocked, 3)) for x, z in places],
            thing('Wall', both(lambda side: [box(rail, (0, high * 0.6, depth / 2 * side), (width - 2 * cut, high * 0.5, 0.2)),
                                             box(rail, (width / 2 * side, high * 0.6, 0), (0.2, high * 0.5, depth - 2 * cut))]),
                  [box(rail, ((width - cut) / 2 * x, high * 0.6, (depth - cut) / 2 * z), (long, high * 0.5, 0.2), (0, 45 * x * z, 0))
                   for x in (-1, 1) for z in (-1, 1)], [block(posts, (x, high * 0.65, z), (0.45, high * 1.3, 0.45)) for x, z in mirrored(*sides)])]


def constellation(x, z, size, places, turn=0):
    """Stars in the grass, and the lines from each to the next one."""
    c, s = math.cos(math.radians(turn)), math.sin(math.radians(turn))
    line = [(x + size * (a * c - b * s), z + size * (a * s + b * c)) for a, b in places]
    return (strips('#8FDCC4', 0.12, 3, line) +
            [painted('Star', GLOW, a, b, (1.3, 0.9)[i % 2], 4, 40 * i) for i, (a, b) in enumerate(dict.fromkeys(line))])


def lit(x, z, size):
    """The ground below a lamp."""
    return [disc(mixed(NIGHT_LAWN, GLOW, 0.3), x, z, size, 2), disc(mixed(NIGHT_LAWN, GLOW, 0.6), x, z, size * 0.6, 3)]


HEDGES, GLOBES, LAMPS = mirrored((5.7, 5.7)), mirrored((14.2, 6.6)), mirrored((17, 14.4))
WAGON = [(-3.4, 0.9), (-2, 1), (-0.8, 0.4), (0.4, 0), (0.7, -1.2), (2.5, -1.2), (2.6, 0.2), (0.4, 0)]
QUEEN = [(-2.4, 0.8), (-1.3, -0.7), (0, 0.4), (1.2, -0.8), (2.4, 0.7)]
# The lanterns on the near side stand farther out, so that they hide nobody.
chart('Observatory', ground(NIGHT_WIDTH, NIGHT_DEPTH, NIGHT_LAWN, BEYOND, kind='Circles'),
      cut_corners(NIGHT_WIDTH, NIGHT_DEPTH, CUT, BEYOND, '#A9B4F2', NIGHT), wood('PineDeep', NIGHT_WIDTH, NIGHT_DEPTH, 6, free=mirrored((23, 16))),
      paint(painted('Mown', mixed(NIGHT_LAWN, WHITE, 0.1), 0, 0, NIGHT_WIDTH, 0.5),
            disc(PAVING, 0, 0, 12.6, 2), disc(LIGHTER, 0, 0, 12, 3, 'Ring'), painted('Star', '#F0C64F', 0, 0, 10, 4),
            [painted('Star', LIGHTER, x, z, 1.5, 4) for x, z in polar(*[(4, 54 + 72 * i) for i in range(5)])],
            both(lambda side: [disc(PAVING, 17.5 * side, 0, 8.6, 2), disc(GLOW, 17.5 * side, 0, 6.4, 3), disc(PAVING, 16.1 * side, 0.6, 5.6, 4)]),
            constellation(0, 12, 1, WAGON), constellation(0, -12, 1, WAGON, 180), constellation(-10.5, 10, 0.9, QUEEN, 20), constellation(10.5, -10, 0.9, QUEEN, 200),
            [lying('#3C7F86', x, z, 6.4, 3, 45 if x * z > 0 else -45, 2) for x, z in HEDGES],
            [made for x, z in LAMPS for made in lit(x - math.copysign(1.8, x), z - math.copysign(1.8, z), 4.6)]),
      put('Orrery', (0, 0)), [piece for x, z in HEDGES for piece in put('Hedge', (x, z), turn=45 if x * z > 0 else -45)],
      put('Globe', *GLOBES), put('Lantern', *[(x, min(z, 1.1 * z)) for x, z in LAMPS]), seen('Observatory', -21.6, 15), seen('Telescope', 21.4, 14.6), seen('Rocket', -21.8, -13.6, 0.8), seen('Planet', 21.6, -13.6, 0.9), stalls((-20.5, 0), (20.5, 0)),
      put('Bench', (-3.4, 17.8), (3.4, 17.8), turn=180), thing('Fields', lying('#28557C', -12, 22, 18, 8), lying('#376F8E', 9, 23, 22, 9), lying('#28557C', 27, 2, 7, 14)))


def cloud(x, y, z, size):
    return node('Cloud', [spot(WHITE, place, grown) for place, grown in (((0, 0, 0), (4.6, 2.2, 1.6)), ((-1.9, -0.35, 0.1), (3, 1.6, 1.4)),
                                                                        ((2, -0.4, 0.1), (3.4, 1.5, 1.4)), ((0.7, 0.6, 0.2), (2.6, 2, 1.4)))], at=(x, y, z), scale=size)


model('Lobby/Plaza', node(
    'Plaza', node('Sky', at=(0, 14, 74), scale=(170, 72, 1), MeshRenderer={'mesh': 'Quad', 'castShadows': False, 'materials': ['Bundles/Materials/Sky']}),
    thing('Distance', [spot(color, (x, -1, z), (width, high, 8)) for color, x, z, width, high in (
        ('#8FD3B0', -2, 52, 46, 15), ('#8FD3B0', -34, 50, 44, 12), ('#8FD3B0', 34, 50, 50, 13), ('#7CCB7E', -20, 38, 40, 7.5), ('#7CCB7E', 22, 38, 42, 8))],
          cloud(-15, 15.5, 44, 1.5), cloud(14, 17.5, 46, 1.7), cloud(-30, 12, 46, 1.3), cloud(31, 13, 46, 1.4), cloud(5, 12.6, 48, 0.8),
          ModelRenderer={'castShadows': False, 'materials': ['Bundles/Materials/Distance']}),
    seen('Windmill', 16.5, 28, 1.5), thing('Paving', patch('#E8D2AC', (0, 0.005, 0), 10, mesh='Ring'), [
        tile('#E8D2AC', 5.9 * math.sin(a), 5.9 * math.cos(a), 0.09, 2, math.degrees(a), 3) for a in (math.tau * i / 20 for i in range(20))],
          ModelRenderer={'materials': ['Bundles/Materials/Top']}),
    paint(patch('#F3E2C4', ZERO, 14, mesh='Disc'),
          [{**piece, 'position': [piece['position'][0], -0.015, piece['position'][2]]} for piece in repeated('Blades', 36, 24, '#B5EA82', '#79C455')]),
    thing('Lawn', patch(LAWN[0], (0, -0.02, 0), 80), patch('#D97B5F', (0, -0.01, 0), 14.8, mesh='Disc'), **BASE),
    behind(put('Hedge', (-6, 7.5), (0, 8.6), (6, 7.5))), behind(put('Lamp', (-5.2, 4), (5.2, 4), scale=1.4)), behind(put('Hut', (-13, 17), (14, 19), scale=1.5)),
    behind(put('Tree', (-10, 6), (10.5, 7), (-7, 12), (8, 13), (-15, 9), (15, 10), scale=1.6)), behind(put('Pine', (-2.5, 15), (3, 17), (-20, 16), (21, 15), scale=1.8)),
    put('Flowers', (-8, 1), (8.2, 0), (-9, 3.5), (9, 3), (-8.5, -2), (8.6, -2.5)),
    thing('Bunting', [cone((RED, GOLD, SKY, PINK, GREEN)[i % 5], (i * 0.65, 3.1 + 0.012 * i * i, 4), (0.45, 0.5, 0.05), (0, 0, 180)) for i in range(-7, 8)])))
