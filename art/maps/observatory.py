"""The lawn beside an observatory, by night. Its corners are cut off."""
set_dice(trees=1632, rest=9385)

NAME = 'Observatory'
WIDTH, DEPTH, CUT = 46, 32, 9  # The cut is how much a corner takes of each side.
LAWN_BY_NIGHT, BEYOND, PAVING, LIGHTER, GLOW = '#43A39C', '#2D6287', '#7080DC', '#8F9DEE', '#FFE9A0'

HEDGES, GLOBES, LANTERNS = mirrored((5.7, 5.7)), mirrored((14.2, 6.6)), mirrored((17, 14.4))


# ---- the fence

def corners(room):
    """Squares that cut off the corners of a lawn which is larger by `room` all round: their middles and their size."""
    cut = CUT + room * (2 - 2 ** 0.5)  # so that the cut sides move out as far as the others
    return mirrored((WIDTH / 2 + room, DEPTH / 2 + room)), cut * 2 ** 0.5


def wall_with_cut_corners(color, posts, high=0.7):
    width, depth = WIDTH + 2 * FENCE_ROOM, DEPTH + 2 * FENCE_ROOM
    _, long = corners(FENCE_ROOM)
    cut = long / 2 ** 0.5
    straight = both(lambda side: [rail(color, 0, depth / 2 * side, width - 2 * cut, 0.2, high),
                                  rail(color, width / 2 * side, 0, 0.2, depth - 2 * cut, high)])
    slanting = [rail(color, (width - cut) / 2 * x, (depth - cut) / 2 * z, long, 0.2, high, turn=45 * x * z)
                for x in (-1, 1) for z in (-1, 1)]
    places = mirrored((width / 2, 2.4), (width / 2, depth / 2 - cut), ((width - cut) / 2, (depth - cut) / 2),
                      *[(x, depth / 2) for x in (0, 5, 10, width / 2 - cut)])
    return thing('Wall', straight, slanting, [post(posts, x, z, high) for x, z in places])


places, size = corners(0)
blocked = [node('Corner', at=(x, 0, z), turn=(0, 45, 0), **solid(size, size, 3)) for x, z in places]
places, size = corners(LAND_ROOM)
beyond_the_lawn = [tile(BEYOND, x, z, size, turn=45, level=3) for x, z in places]

# ---- the lawn

def mown_rings():
    """Around the middle, as far as the lawn reaches."""
    edge = DEPTH / 2 - 0.1
    for inner in (8.8, 13.6, 18.4):
        outer = inner + 2.4
        for a in range(0, 360, 12):
            if abs(inner * math.sin(math.radians(a + 6))) < DEPTH / 2 - 0.5:
                piece = polar((inner, a), (outer, a), (outer, a + 6), (outer, a + 12), (inner, a + 12), (inner, a + 6))
                yield [(x / WIDTH, min(max(z, -edge), edge) / WIDTH) for x, z in piece]


figure(NAME + 'Rings', *mown_rings())


def moon(side):
    return [disc(PAVING, 17.5 * side, 0, 8.6, 2), disc(GLOW, 17.5 * side, 0, 6.4, 3),
            disc(PAVING, 16.1 * side, 0.6, 5.6, 4)]


def constellation(x, z, size, places, turn=0):
    """Stars in the grass, and the lines from each to the next one."""
    c, s = math.cos(math.radians(turn)), math.sin(math.radians(turn))
    line = [(x + size * (a * c - b * s), z + size * (a * s + b * c)) for a, b in places]
    return strips('#8FDCC4', 0.12, 3, line) + [painted('Star', GLOW, a, b, (1.3, 0.9)[i % 2], 4, 40 * i)
                                               for i, (a, b) in enumerate(dict.fromkeys(line))]


WAGON = [(-3.4, 0.9), (-2, 1), (-0.8, 0.4), (0.4, 0), (0.7, -1.2), (2.5, -1.2), (2.6, 0.2), (0.4, 0)]
QUEEN = [(-2.4, 0.8), (-1.3, -0.7), (0, 0.4), (1.2, -0.8), (2.4, 0.7)]
constellations = [*constellation(0, 12, 1, WAGON), *constellation(0, -12, 1, WAGON, 180),
                  *constellation(-10.5, 10, 0.9, QUEEN, 20), *constellation(10.5, -10, 0.9, QUEEN, 200)]


def lit(x, z):
    """The ground below a lantern, towards the middle of the lawn."""
    x, z = x - math.copysign(1.8, x), z - math.copysign(1.8, z)
    return [disc(mixed(LAWN_BY_NIGHT, GLOW, 0.3), x, z, 4.6, 2),
            disc(mixed(LAWN_BY_NIGHT, GLOW, 0.6), x, z, 4.6 * 0.6, 3)]


def across_the_corner(x, z):
    """The turn of what faces the middle."""
    return 45 if x * z > 0 else -45


chart(
    NAME, ground(WIDTH, DEPTH, LAWN_BY_NIGHT, around=BEYOND, kind='Circles'),
    paint(beyond_the_lawn), blocked, wall_with_cut_corners('#A9B4F2', NIGHT),
    wood('PineDeep', WIDTH, DEPTH, 6, free=mirrored((23, 16))),
    paint(painted(NAME + 'Rings', mixed(LAWN_BY_NIGHT, WHITE, 0.1), 0, 0, WIDTH, 0.5),
          disc(PAVING, 0, 0, 12.6, 2), disc(LIGHTER, 0, 0, 12, 3, 'Ring'), painted('Star', '#F0C64F', 0, 0, 10, 4),
          [painted('Star', LIGHTER, x, z, 1.5, 4) for x, z in polar(*[(4, 54 + 72 * i) for i in range(5)])],
          both(moon), constellations,
          [lying('#3C7F86', x, z, 6.4, 3, across_the_corner(x, z), 2) for x, z in HEDGES],
          [made for place in LANTERNS for made in lit(*place)]),

    # in the way
    put('Orrery', (0, 0)), [put('Hedge', place, turn=across_the_corner(*place))[0] for place in HEDGES],
    put('Globe', *GLOBES),

    # beyond the fence; the lanterns on the near side stand further out, so that they hide nobody
    put('Lantern', *[(x, min(z, 1.1 * z)) for x, z in LANTERNS]),
    seen('Observatory', -21.6, 15), seen('Telescope', 21.4, 14.6),
    seen('Rocket', -21.8, -13.6, 0.8), seen('Planet', 21.6, -13.6, 0.9),
    stalls((-20.5, 0), (20.5, 0)), put('Bench', (-3.4, 17.8), (3.4, 17.8), turn=180),
    thing('Fields', lying('#28557C', -12, 22, 18, 8), lying('#376F8E', 9, 23, 22, 9), lying('#28557C', 27, 2, 7, 14)))
