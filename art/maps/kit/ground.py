"""The ground of maps, what is painted on it, and the fences around it.

What lies flat has a level, by which the upper one of two patches is known: see `lying` in bodies.py."""

LATE = {'ModelRenderer': {'materials': ['Bundles/Materials/Ground']}}
BASE = {'ModelRenderer': {'materials': ['Bundles/Materials/Base', 'Bundles/Materials/Sea']}}

# Heroes are 1.1 wide, and come within 0.3 of the edge of the ground. So the fence stands this far outside of the edge.
FENCE_ROOM = 0.5
LAND_ROOM = FENCE_ROOM + 0.25  # The posts of the fence, which are 0.45 wide, stand on the land.

# ---- drawn patterns, which are repeated over the whole ground

PATTERNS = ['Bundles/Meshes/' + name for name in ('Blades', 'Daisies', 'Ripples')]
SQUARE = 12  # the side of what is repeated


def spread(count, size, room):
    """Places in a square that lie well apart, also from those of the next square."""
    def apart(a, b):
        return (a - b + size / 2) % size - size / 2
    places = []
    while len(places) < count:
        x, z = dice.uniform(-size, size) / 2, dice.uniform(-size, size) / 2
        if all(math.hypot(apart(x, other_x), apart(z, other_z)) > room for other_x, other_z in places):
            places.append((x, z))
    return places


def moved(outline, x, z, size=1):
    return [three((x + a * size, z + b * size)) for a, b in outline]


def polar(*points):
    """Places that are given by their distances from the middle and their angles in degrees, counted from +x to +z."""
    return [(reach * math.cos(math.radians(angle)), reach * math.sin(math.radians(angle))) for reach, angle in points]


def ripple(long, wide):
    """A thin wave that ends in points."""
    bends = [(long * (i / 6 - 0.5), 0.12 * math.sin(i * 1.05)) for i in range(7)]
    back = [(x, z + wide * math.sin(math.pi * i / 6)) for i, (x, z) in enumerate(bends)]
    return bends + back[5:0:-1]


def tufts():
    """Three blades of grass in each place."""
    tuft = ([(0, 0), (0.08, 0), (-0.2, 0.22)], [(0, 0), (0.1, 0), (0.05, 0.36)], [(0.02, 0), (0.1, 0), (0.3, 0.2)])
    for x, z in spread(12, SQUARE, 2):
        size = dice.uniform(0.8, 1.3)
        yield from (moved(blade, x, z, size) for blade in tuft)


DAISY = polar(*[(0.13, 60 * i) for i in range(6)])
mesh('Blades', {'flat': list(tufts())})
mesh('Daisies', {'flat': [moved(DAISY, x + out_x, z + out_z, size) for x, z in spread(4, SQUARE, 3)
                          for out_x, out_z, size in ((0, 0, 1.2), (0.35, 0.2, 0.9), (0.1, -0.35, 0.8))]})
mesh('Ripples', {'flat': [moved(ripple(dice.uniform(0.8, 2), 0.09), x, z) for x, z in spread(14, SQUARE, 2)]})
mesh('Blossoms', {'flat': [moved(DAISY, x, z, dice.uniform(1.7, 2.4)) for x, z in spread(26, 4, 0.55)
                           if math.hypot(x, z) < 1.75]})


def repeated(pattern, width, depth, light, dark):
    """A pattern in two colours over the whole ground."""
    def middles(long):
        return range(-round(long / 2 - SQUARE / 2), round(long / 2), SQUARE)
    return [part('Bundles/Meshes/' + pattern, color, (x + out, 0.0015, z + out), 1, outline=False)
            for color, out in ((light, 0), (dark, 6)) for x in middles(width) for z in middles(depth)]


# ---- painted figures

DRAWN = {}  # their outlines, by mesh


def figure(name, *outlines):
    """For the ground, and one unit wide. The mini-map shows it as well."""
    DRAWN['Bundles/Meshes/' + name] = outlines
    mesh(name, {'flat': [[three(point) for point in outline] for outline in outlines]})


def painted(name, color, x, z, size, level, turn=0):
    return lying(color, x, z, size, None, turn, level, 'Bundles/Meshes/' + name)


figure('Star', polar(*[((0.5, 0.23)[i % 2], 90 + 36 * i) for i in range(10)]))
figure('Sectors', *[polar((0, 0), (0.5, a), (0.5, a + 11), (0.5, a + 22.5)) for a in range(0, 360, 45)])
figure('Curb', *[polar((0.455, a), (0.5, a), (0.5, a + 9), (0.5, a + 18), (0.455, a + 18), (0.455, a + 9))
                 for a in range(0, 360, 36)])

# A football's dark patches, of which the outer ones are cut off by its edge, and the seams between them.
football = [polar(*[(0.18, a) for a in range(0, 360, 72)])]
for a in range(0, 360, 72):
    football.append(polar((0.17, a - 4), (0.35, a - 2), (0.35, a + 2), (0.17, a + 4)))
    football.append(polar((0.34, a), (0.5, a - 18), (0.5, a - 6), (0.5, a + 6), (0.5, a + 18)))
figure('Football', *football)


def paint(*patches):
    """What is painted on the ground. It is drawn after the ground itself."""
    return thing('Paint', *patches, **LATE)


def bed(color, light, x, z, turn=0):
    """Flowers that all have one colour, in turned earth."""
    blossoms = [part('Bundles/Meshes/Blossoms', shade, (x, 0.0015 * level, z), (1, 1, 0.72), (0, turn + more, 0), False)
                for shade, more, level in ((color, 0, 5), (light, 140, 4))]
    return [lying('#A9764A', x, z, 4.7, 3.6, turn, 2), lying('#5FB04C', x, z, 4.1, 3, turn, 3), *blossoms]


# ---- lines and paths

SAND_EDGE = '#DFC07E'  # the edge of a path of sand


def curve(points, pieces=5):
    """A smooth line through all the points."""
    def between(a, b, c, d, t):
        """From b to c, while t goes from 0 to 1."""
        return 0.5 * (2 * b + (c - a) * t + (2 * a - 5 * b + 4 * c - d) * t * t + (3 * b - a - 3 * c + d) * t ** 3)
    line = [points[0], *points, points[-1]]
    bends = [tuple(between(*ordinates, step / pieces) for ordinates in zip(*line[i:i + 4]))
             for i in range(len(points) - 1) for step in range(pieces)]
    return [*bends, points[-1]]


def strips(color, width, level, line):
    """Along a line. A path has its edges as strips beside it, for what is painted twice costs twice."""
    return [tile(color, (x + to_x) / 2, (z + to_z) / 2, width, math.dist((x, z), (to_x, to_z)) + 0.1 * width,
                 math.degrees(math.atan2(to_x - x, to_z - z)), level) for (x, z), (to_x, to_z) in zip(line, line[1:])]


def beside_line(line, out):
    """The same line, moved to its right."""
    moved_line = []
    for i, (x, z) in enumerate(line):
        (from_x, from_z), (to_x, to_z) = line[max(i - 1, 0)], line[min(i + 1, len(line) - 1)]
        long = math.dist((from_x, from_z), (to_x, to_z))
        moved_line.append((x + out * (to_z - from_z) / long, z - out * (to_x - from_x) / long))
    return moved_line


def path(color, edge, width, *points):
    """Trodden from point to point."""
    line = curve(points)
    edges = both(lambda side: strips(edge, 0.3, 3, beside_line(line, side * (width / 2 + 0.1))))
    return strips(color, width, 4, line) + edges


def clearing(color, edge, x, z, size, turn=0):
    """A trodden place."""
    c, s = math.cos(math.radians(turn)), math.sin(math.radians(turn))
    line = [(x + size * 1.01 * (a * c - b * s), z - size * 1.01 * (a * s + b * c)) for a, b in [*WAVY, WAVY[0]][::2]]
    return [lying(color, x, z, size, turn=turn, level=4), *strips(edge, 0.36, 3, line)]


# ---- the ground

def ground(width, depth, color, around, patches=(), size=7, kind='Lawn', fenced=True):
    """Where one can walk, with plain land or water around it. Its `kind` tells what is drawn on it:

    Lawn      mown stripes, grass and daisies
    Quarters  the same, but each quarter has its own colour (see QUARTERS); for islands, as it can't be fenced
    Circles   only grass and daisies
    Sand      ripples
    Slabs     nothing

    The last three have wavy patches of about that size here and there, in the colours `patches`."""
    spots = []
    if patches and kind not in ('Lawn', 'Quarters'):
        spots += wavy_patches(width, depth, patches, size)
    if kind != 'Slabs':
        spots += drawn_over(width, depth, color, kind, around)
    walkable = {'size': [width, 0, depth]}
    if fenced:
        width, depth = width + 2 * LAND_ROOM, depth + 2 * LAND_ROOM
    far = 40
    if kind == 'Quarters':
        land = quarters(width, depth)
    else:
        land = stripes(width, depth, far, color, round(width / 3) if kind == 'Lawn' else 1)
    # The pieces at the sides reach a little below the others. Else a line of background would shine through.
    surroundings = both(lambda side: [beyond(around, 0, (depth + far) / 2 * side, width + 2 * far, far, 0.0005),
                                      beyond(around, (width + far) / 2 * side, 0, far, depth + 0.2)])
    return node('Ground', thing('Patches', spots, **LATE), land, surroundings, NavGround=walkable, **BASE)


def wavy_patches(width, depth, colors, size):
    spots = []
    for _ in range(round(9 * width * depth / size ** 2)):
        x, z = dice.uniform(-0.5, 0.5) * (width - size), dice.uniform(-0.5, 0.5) * (depth - size)
        if all(math.dist((x, z), spot['position'][::2]) > 0.85 * size for spot in spots):
            spots.append(lying(dice.choice(colors), x, z, dice.uniform(0.6, 0.9) * size, dice.uniform(0.45, 0.8) * size,
                               dice.uniform(0, 180), 0.5))
    return spots


def drawn_over(width, depth, color, kind, around):
    """Grass and daisies, or ripples of sand."""
    light, dark = mixed(color, WHITE, 0.25), mixed(color, mixed(color, INK, 0.3), 0.6)
    if kind == 'Sand':
        drawn = repeated('Ripples', width, depth, light, dark)
    else:
        drawn = repeated('Blades', width, depth, light, dark) + repeated('Daisies', width, depth, '#FFFFFF', '#FFE27A')
    if around != WATER and kind != 'Sand':
        return drawn
    # The last squares reach beyond the land. No blade or daisy may lie on the sea, and no ripple on a lawn.
    return [square for square in drawn if square['position'][0] + SQUARE / 2 <= width / 2 and
            square['position'][2] + SQUARE / 2 <= depth / 2]


def stripes(width, depth, far, color, count):
    """They reach under the land on the far side: of what is alike the nearest is drawn first, by its middle."""
    shades = [mixed(color, shade, 0.07) for shade in ('#FFFFFF', '#2B8A3A')] if count > 1 else [color]
    wide = width / count
    return [patch(shades[i % len(shades)], ((i + 0.5) * wide - width / 2, 0, far / 2), wide, depth + far)
            for i in range(count)]


def beyond(color, x, z, width, depth, high=0):
    """Plain land, or the sea, which has a material of its own."""
    made = patch(WHITE if color == WATER else color, (x, high, z), width, depth)
    if color == WATER:
        made['ModelPart']['slot'] = 1
    return made


# What tells the quarters of a large map from each other: its ground, and the kind of its trees and tents.
QUARTERS = {(-1, 1): ('#D3CF62', 'Gold'), (1, 1): ('#A9DC84', 'Pink'),
            (-1, -1): ('#8AD65C', ''), (1, -1): ('#62C98C', 'Deep')}


def quarter(x, z):
    return QUARTERS[1 if x > 0 else -1, 1 if z > 0 else -1][1]


def quarters(width, depth, size=3, change=7):
    """Mown stripes in the colours of the quarters, which pass into each other within so many units."""
    def weight(ordinate):
        return min(max(0.5 + ordinate / change / 2, 0), 1)

    def color(x, z):
        west, east = (mixed(QUARTERS[side, -1][0], QUARTERS[side, 1][0], weight(z)) for side in (-1, 1))
        return mixed(west, east, weight(x))
    land = []
    rows = [-depth / 2, *range(-change, change + 1, 2), depth / 2]
    for i in range(round(width / size)):
        x = size * (i + 0.5) - width / 2
        for z, to_z in zip(rows, rows[1:]):
            middle, shade = (z + to_z) / 2, ('#FFFFFF', '#2B8A3A')[round(x // size) % 2]
            land.append(patch(mixed(color(x, middle), shade, 0.07), (x, 0, middle), size, to_z - z))
    return land


# ---- its edge

def post(color, x, z, high):
    return block(color, (x, high * 0.65, z), (0.45, high * 1.3, 0.45))


def rail(color, x, z, width, depth, high, turn=0):
    return box(color, (x, high * 0.6, z), (width, high * 0.5, depth), (0, turn, 0))


def wall(width, depth, color, posts, high=0.7, at=ZERO, shade=None):
    """Around a ground of that size. `shade` is the colour of the ground at its foot."""
    width, depth = width + 2 * FENCE_ROOM, depth + 2 * FENCE_ROOM
    rails = both(lambda side: [rail(color, 0, depth / 2 * side, width, 0.2, high),
                               rail(color, width / 2 * side, 0, 0.2, depth, high)])
    fence = thing('Wall', rails, [post(posts, x, z, high) for x, z in rim(width, depth, 4)], at=at)
    if not shade:
        return [fence]
    return [fence, paint(both(lambda side: [
        tile(shade, 0, (depth / 2 - 0.2) * side, width + 0.5, 0.9, level=2),
        tile(shade, (width / 2 - 0.2) * side, 0, 0.9, depth - 1.3, level=2)]))]


def fence(*sides):
    """Low walls inside of a map, each given by its middle and its size."""
    return [thing('Fence', block(CREAM, (0, 0.4, 0), (width, 0.8, depth)), at=(x, 0, z), **solid(width, depth))
            for x, z, width, depth in sides]


def shore(width, depth, step, *layers):
    """A wavy edge of discs. A layer of them has a colour, a size, how far outside of the edge they lie, and a level."""
    return [disc(color, x, z, size, level)
            for color, size, out, level in layers for x, z in rim(width, depth, step, out)]


def waves(width, depth, out, step=5):
    """They come and go around all that water."""
    crests = [lying(color, x + dice.uniform(-1.5, 1.5), z + dice.uniform(-1, 1.5), dice.uniform(1.6, 3.4), 0.4, 0, 2)
              for far, color in ((out, '#8FD6FF'), (out + 4, '#7CCBFA')) for x, z in rim(width, depth, step, far)]
    to_and_fro = [[0, [-0.4, 0, 0]], [1.7, [0.4, 0, -0.2]], [3.4, [-0.4, 0, 0]]]
    return thing('Waves', node('Crests', crests), Animator={'table': {'states': {
        'roll': {'tracks': {'Crests:position': to_and_fro}, 'smooth': True, 'loop': True}}}})
