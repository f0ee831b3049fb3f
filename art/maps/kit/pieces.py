"""The things that stand on maps, each a model of its own below `Kit/`, and ways to put them there.

A place is (x, z), in metres from the middle of the map: x to the right, and z away from the camera."""
import math
import random

WATER, LAWN = '#4FB6F0', ('#88D454', '#7AC94C', '#9ADD66')

# These dice strew things about a map: the first its flowers and the trees around it, the second all the rest.
tree_dice, dice = random.Random(7), random.Random(5)


def set_dice(trees, rest):
    """A map begins with this, so that no map depends on another. Each number tells how many throws are passed over; any
    will do, and another strews the map otherwise."""
    for one, seed, passed in ((tree_dice, 7, trees), (dice, 5, rest)):
        one.seed(seed)
        one.getrandbits(32 * passed)


# ---- meshes that the kit needs besides those of the engine

def wavy(angle):
    reach = 0.45 + 0.04 * math.sin(3 * angle + 1) + 0.027 * math.sin(5 * angle)
    return reach * math.cos(angle), reach * math.sin(angle)


WAVY = [wavy(math.tau * i / 30) for i in range(30)]  # the outline of a patch of the ground
mesh('Blob', {'extrude': [three(point) for point in WAVY]})

clipped = [[0, -0.5]]  # a hedge on its end, clipped into four balls
for bottom in (-0.5, -0.25, 0.0, 0.25):
    if bottom > -0.5:
        clipped.append([0.27, bottom])  # the waist between two balls
    clipped += [three((0.5 * math.sin(math.pi * i / 6) ** 0.5, bottom + i / 24)) for i in range(1, 6)]
mesh('Clipped', {'turn': [*clipped, [0, 0.5]]})

mesh('Pennant', {'extrude': [[-0.5, 0], [0.5, 0], [0, -1]]})  # hangs down from its string
mesh('Roof', {'turn': [[0, 0], [0.5, 0], [0, 1]], 'sides': 4})
# Hundreds of these lie about, a few pixels wide, so they have few sides. They are one unit high, and open below.
mesh('Blade', {'turn': [[0.4, 0], [0.5, 0.4], [0, 1]], 'sides': 4})
mesh('Bead', {'turn': [[0.5, 0], [0.4, 0.6], [0, 1]], 'sides': 8})

# ---- the kit

KIT = {}  # what the mini-map draws, by name


def kit(name, *parts, **more):
    KIT[name] = thing(name, *parts, **more)
    model('Kit/' + name, KIT[name])


def solid(width, depth=None, high=1.5):
    """What has this is in the way. Without a depth it is round."""
    return {'NavObstacle': {'center': [0, high / 2, 0], 'size': [width, high, depth or width], 'round': not depth}}


# What is as high as a hero fades while the player's own one, or whom he watches, stands behind it (ShowsHeroBehind).
HIGH = {'ShowsHeroBehind': {}}
SHADELESS = {'ModelRenderer': {'castShadows': False}}  # for what there is much of


def bead(color, x, z, width, depth=None):
    """A pebble or a small flower."""
    return part('Bundles/Meshes/Bead', color, (x, 0, z), (width, 0.12, depth or width), outline=False)


# Trees and tents come in four kinds, by which one knows the quarters of a large map.
for kind, leaf, light in (('', LEAF, GREEN), ('Pink', '#F08FB8', '#FFB6D2'), ('Gold', '#F2983A', '#FFC04D'),
                          ('Deep', '#1F9A86', '#3DBFA0')):
    kit('Tree' + kind, rod(BARK, (0, 0.6, 0), (0.45, 1.2, 0.45)), ball(leaf, (0, 1.9, 0), (2.1, 1.8, 2.1)),
        ball(light, (0.35, 2.6, -0.2), 1.3), **solid(0.8), **HIGH)

for kind, leaf, light in (('', '#2F9468', '#3FAE78'), ('Pink', '#C8699E', '#E48CB9'), ('Gold', '#D9722E', '#F0983F'),
                          ('Deep', '#1E7F8C', '#35A3A8')):
    kit('Pine' + kind, rod(BARK, (0, 0.3, 0), (0.4, 0.6, 0.4)), cone(leaf, (0, 1.4, 0), (2, 1.8, 2)),
        cone(light, (0, 2.4, 0), 1.4), **solid(1.2), **HIGH)

# A tent's sides are no steeper than the camera's look, so it hides nobody who stands behind it.
for kind, color in (('', RED), ('Pink', PURPLE), ('Gold', ORANGE), ('Deep', TEAL)):
    roofs = [part(ROOF, shade, (0, 2.2 + 0.04 * i - 1.8 * size, 0), (4.5 * size, 1.8 * size, 4.5 * size), (0, 45, 0))
             for i, (shade, size) in enumerate(((color, 1), (WHITE, 0.66), (color, 0.36)))]
    kit('Tent' + kind, block(CREAM, (0, 0.2, 0), (3.2, 0.4, 3.2)), cone(BARK, (0, 0.7, -1.4), (1.1, 1, 0.7)),
        ball(GOLD, (0, 2.2, 0), 0.35), roofs, **solid(3.2, 3.2, 3))

kit('Palm', rod(WOOD, (0.15, 1.4, 0), (0.35, 2.8, 0.35), (0, 0, -6)),
    [node('Leaf', ball(LEAF, (0, -0.15, 0.8), (0.7, 0.2, 1.8), (22, 0, 0)), at=(0.3, 2.9, 0), turn=(0, 72 * i, 0))
     for i in range(5)], **solid(0.6), ShowsHeroBehind={'myHalfWidth': 1.8, 'myDepth': 3.2})

kit('Rock', block(STONE, (0, 0.45, 0), (1.7, 1.2, 1.5), (8, 25, 6)), block(STONE, (0.7, 0.2, -0.5), 0.7, (0, 60, 12)),
    **solid(1.9))

kit('Crate', block(WOOD, (0, 0.7, 0), (1.6, 1.4, 1.6)),
    [block('#B8814C', (x, 0.7, 0), (0.05, 1.41, 1.61), outline=False) for x in (-0.4, 0, 0.4)],
    both(lambda side: block(BARK, (0, 0.7, 0.5 * side), (1.62, 1.42, 0.2), outline=False)), **solid(1.6, 1.6))

kit('Barrel', rod(RED, (0, 0.55, 0), (1, 1.1, 1)), hoop(CREAM, (0, 0.55, 0), (1.1, 0.6, 1.1)), **solid(1))

kit('Hedge', part('Bundles/Meshes/Clipped', LEAF, (0, 0.45, 0), (1.34, 5, 1.62), (0, 0, 90)),
    [spot('#5CC45F', (x, 1.04, z), (size, 0.12, size * 0.6))
     for x, z, size in ((-1.8, 0.2, 0.7), (-0.6, 0.25, 0.6), (0.6, 0.2, 0.7), (1.8, 0.25, 0.6))],
    [spot(color, (x, 1.08, z), 0.26)
     for color, x, z in ((PINK, -1.6, 0.2), (WHITE, -0.4, -0.3), (GOLD, 0.7, 0.3), (PINK, 1.7, -0.2))], **solid(5, 1.5))

kit('Planter', block(CREAM, (0, 0.35, 0), (2.4, 0.7, 1.4)), ball(LEAF, (0, 0.75, 0), (2, 0.9, 1.1)),
    spot(PINK, (0.4, 1.15, 0), 0.28), **solid(2.4, 1.4))

kit('Hut', block(CREAM, (0, 1, 0), (3.2, 2, 3.2)), part(ROOF, RED, (0, 1.9, 0), (5.2, 1.5, 5.2), (0, 45, 0)),
    both(lambda side: box(BARK, (0, 0.7, 1.58 * side), (0.9, 1.4, 0.1))), **solid(3.2, 3.2, 3))

kit('Fountain', rod(STONE, (0, 0.25, 0), (3.8, 0.5, 3.8)), hoop(CREAM, (0, 0.5, 0), (4, 1.6, 4)),
    patch(WATER, (0, 0.52, 0), 3.5, mesh='Disc'), patch('#8AD2F8', (0, 0.53, 0), 2.8, mesh='Ring'),
    patch('#8AD2F8', (0, 1.52, 0), 1, mesh='Ring'), rod(CREAM, (0, 0.9, 0), (0.5, 0.9, 0.5)),
    dome(CREAM, (0, 1.5, 0), (1.6, 0.8, 1.6), (180, 0, 0)), dome(WATER, (0, 1.5, 0), (1.5, 0.7, 1.5)), **solid(4))

kit('Orrery', rod(STONE, (0, 0.2, 0), (3.8, 0.4, 3.8)), hoop(GOLD, (0, 0.4, 0), (4, 1.4, 4)),
    patch('#4A52B8', (0, 0.42, 0), 3.5, mesh='Disc'), patch(GOLD, (0, 0.43, 0), 2.6, mesh='Ring'),
    rod(STEEL, (0, 0.8, 0), (0.24, 0.9, 0.24)), ball(GOLD, (0, 1.5, 0), 1.3), ball(PINK, (1.35, 0.95, 0.3), 0.6),
    ball(TEAL, (-0.9, 1, -1), 0.75), ball(CREAM, (-0.8, 0.8, 1), 0.4), **solid(4))

kit('Globe', rod(WOOD, (0, 0.14, 0), (1.2, 0.28, 1.2)), ball('#5661DA', (0, 0.98, 0), 1.5),
    hoop(GOLD, (0, 0.98, 0), (1.8, 1, 1.8), (70, 0, 24)), spot('#FFE9A0', (-0.4, 1.3, -0.5), 0.2),
    spot('#FFE9A0', (0.25, 1.55, -0.4), 0.16), spot('#FFE9A0', (0.5, 0.95, -0.53), 0.2), **solid(1.6))

kit('Lamp', rod(NIGHT, (0, 1.2, 0), (0.14, 2.4, 0.14)), ball('#FFF0A0', (0, 2.6, 0), 0.55),
    cone(NIGHT, (0, 2.95, 0), (0.6, 0.3, 0.6)), **solid(0.3))

kit('Parasol', rod(WHITE, (0, 1, 0), (0.1, 2, 0.1)), cone(PINK, (0, 2.1, 0), (2.6, 0.6, 2.6)),
    cone(WHITE, (0, 2.3, 0), (1.5, 0.35, 1.5)), ball(PINK, (0, 2.5, 0), 0.3), **solid(0.3), **HIGH)

# ---- what is only looked at: it stands outside of the fence, or is too small to be in the way

kit('Lantern', rod(NIGHT, (0, 1.1, 0), (0.16, 2.2, 0.16)), rod(NIGHT, (0, 2.2, 0), (0.6, 0.12, 0.6)),
    ball('#FFF0A0', (0, 2.6, 0), 0.85))
kit('Boat', dome(RED, (0, 0.2, 0), (2.2, 1.6, 5), (180, 0, 0)), patch(WOOD, (0, 0.24, 0), 1.9, 4.6, 'Disc'),
    cone(WHITE, (0, 2, 0), (0.2, 3.2, 2.6)))
kit('Bench', block(WOOD, (0, 0.42, 0), (2, 0.14, 0.6)), block(WOOD, (0, 0.8, 0.28), (2, 0.4, 0.12), (-12, 0, 0)),
    both(lambda side: block(NIGHT, (0.7 * side, 0.2, 0), (0.14, 0.4, 0.5))), **SHADELESS)
kit('Bush', ball(LEAF, (0, 0.36, 0), (1.4, 1.1, 1.2)), ball(GREEN, (0.5, 0.3, -0.25), (0.9, 0.8, 0.8)), **SHADELESS)
kit('Tuft', [part('Bundles/Meshes/Blade', LEAF, (x, 0, z), (0.1, 0.33, 0.08), (0, 0, lean), outline=False)
             for x, z, lean in ((-0.1, 0, 16), (0, 0.05, 0), (0.11, 0, -18))], **SHADELESS)
kit('Flowers', bead(WHITE, 0, 0, 0.24), bead(GOLD, 0.45, 0.25, 0.24), bead(PINK, 0.1, 0.55, 0.24))
kit('Pebbles', [bead(STONE, x, z, size, size * 0.8)
                for x, z, size in ((0, 0, 0.36), (0.3, 0.1, 0.22), (0.1, -0.25, 0.16))], **SHADELESS)
kit('Stone', block(STONE, (0, 0.2, 0), (0.7, 0.55, 0.6), (10, 30, 8)),
    spot('#93D0A8', (0.05, 0.44, 0), (0.34, 0.08, 0.3)), **SHADELESS)
kit('Starfish', [node('Arm', spot(ORANGE, (0, 0.04, 0.13), (0.13, 0.1, 0.34)), turn=(0, 72 * i, 0))
                 for i in range(5)], **SHADELESS)
kit('Sack', ball('#D8BC8A', (0, 0.24, 0), (0.62, 0.56, 0.54)), ball('#C9AA74', (0, 0.54, 0), (0.26, 0.2, 0.26)),
    **SHADELESS)
kit('Box', block('#E8B878', (0, 0.25, 0), 0.52), box(BARK, (0, 0.25, 0), (0.54, 0.54, 0.1), outline=False), **SHADELESS)


# ---- putting them on a map

def put(name, *places, turn=0, scale=1):
    """Things of the kit. A place may have a scale of its own: (x, z, scale)."""
    return [use('Kit/' + name, at=(x, 0, z), turn=(0, turn, 0), scale=more[0] if more else scale)
            for x, z, *more in places]


def seen(name, x, z, scale=1, turn=0):
    """A landmark beyond the fence (models/landmarks.py)."""
    return use('Landmark/' + name, at=(x, 0, z), scale=scale, turn=(0, turn, 0))


def mirrored(*places):
    """The same places in all four quarters."""
    return sorted({(x * sx, z * sz) for x, z in places for sx in (-1, 1) for sz in (-1, 1)})


def rim(width, depth, step, out=0):
    """Places around a rectangle, `out` further outside."""
    x, z = width / 2 + out, depth / 2 + out
    across, along = round(2 * x / step), round(2 * z / step)
    return ([(-x + 2 * x * i / across, z * side) for i in range(across + 1) for side in (-1, 1)] +
            [(x * side, -z + 2 * z * i / along) for i in range(1, along) for side in (-1, 1)])


def grown(name, *places, around=1.4):
    """Two small things at the foot of what stands in each place."""
    return [use('Kit/' + name, at=(x + around * math.sin(a), 0, z + around * math.cos(a)), scale=dice.uniform(0.8, 1.3))
            for x, z in places for a in (dice.uniform(0, math.tau), dice.uniform(0, math.tau))]


def beside(small, size, *places):
    """Small things that lean against what stands there and has that size. Nobody walks so close that he is in them."""
    made = []
    for i, (x, z) in enumerate(places):
        side, along = (1, -1)[i % 2] * (size / 2 + 0.16), dice.uniform(-0.3, 0.3) * size
        made.append(use('Kit/' + small[i % len(small)], turn=(0, dice.uniform(-40, 40), 0),
                        at=(x + along, 0, z - size / 2 - 0.16) if i % 3 else (x + side, 0, z + along)))
    return made


def strewn(count, width, depth):
    """Flowers."""
    return put('Flowers', *[(tree_dice.uniform(-width, width) / 2, tree_dice.uniform(-depth, depth) / 2)
                            for _ in range(count)])


def pennants(*points, size=0.5):
    """A string through the points (x, y), with a flag at each of them but the two ends."""
    string = [rod(WOOD, ((x + next_x) / 2, (y + next_y) / 2, 0), (0.05, math.dist((x, y), (next_x, next_y)), 0.05),
                  (0, 0, math.degrees(math.atan2(next_y - y, next_x - x)) - 90), outline=False)
              for (x, y), (next_x, next_y) in zip(points, points[1:])]
    flags = [part('Bundles/Meshes/Pennant', (RED, GOLD, SKY, PINK, GREEN)[i % 5], (x, y, 0), (size, 1.1 * size, 0.05))
             for i, (x, y) in enumerate(points[1:-1])]
    return string + flags


def stalls(*places):
    """What is in the way where the games of a map put up their stalls."""
    return [node('Stall', at=(x, 0, z), **solid(2, 1)) for x, z in places]


FAR = {'ModelRenderer': {'castShadows': False, 'materials': ['Bundles/Materials/Far']}}


def behind(pieces):
    """As scenery that nobody touches."""
    return [{**piece, **FAR} for piece in pieces]


def wood(name, width, depth, step=5, under=True, gap=0, free=()):
    """Trees around the fence, with undergrowth. There are none within `gap` of the middle of the far side, nor near the
    places `free`, where something else stands."""
    trees = [use('Kit/' + name, **FAR, at=(x + tree_dice.uniform(-1, 1), 0, z + tree_dice.uniform(-0.5, 0.5)),
                 scale=tree_dice.uniform(0.9, 1.3)) for x, z in rim(width, depth, step, 4)]
    trees = [tree for tree in trees if (tree['position'][2] < depth / 2 or abs(tree['position'][0]) > gap) and
             all(math.dist(tree['position'][::2], place) > 3.6 for place in free)]
    if not under:
        return trees
    return trees + [piece for tree in trees for piece in undergrowth(*tree['position'][::2], width, depth)]


def undergrowth(x, z, width, depth):
    """A bush, and what grows at its foot, beside a tree and outside the fence."""
    places = [(x + dice.uniform(-2.4, 2.4), z + dice.uniform(-2, 2)) for _ in range(3)]
    plants = []
    for name, (x, z) in zip(('Bush', 'Flowers', 'Tuft'), places):
        is_outside = abs(x) > width / 2 + 1.3 or abs(z) > depth / 2 + 1.3
        if is_outside and dice.random() < 0.4:
            turn, scale = (0, dice.uniform(0, 360), 0), dice.uniform(0.8, 1.4)
            plants.append(use('Kit/' + name, at=(x, 0, z), turn=turn, scale=scale))
    return plants
