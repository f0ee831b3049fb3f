"""The garden's kit, and the maps that are built of it. What is in the way says so itself."""
import math
import random

STONE, SAND, WATER, LAWN = '#B9C0D8', '#F5DDA0', '#4FB6F0', ('#93D662', '#89CE5A')
chance = random.Random(7)
KIT = {}


def solid(width, depth=None, high=1.5):
    """Round without a depth."""
    return {'NavObstacle': {'center': [0, high / 2, 0], 'size': [width, high, depth or width], 'round': not depth}}


for name, (parts, room) in {
    'Tree': ([rod(BARK, (0, 0.6, 0), (0.45, 1.2, 0.45)), ball(LEAF, (0, 1.9, 0), (2.1, 1.8, 2.1)), ball(GREEN, (0.35, 2.6, -0.2), 1.3)], solid(0.8)),
    'Pine': ([rod(BARK, (0, 0.3, 0), (0.4, 0.6, 0.4)), cone('#2F9468', (0, 1.4, 0), (2, 1.8, 2)), cone('#3FAE78', (0, 2.4, 0), 1.4)], solid(1.2)),
    'Palm': ([rod(WOOD, (0.15, 1.4, 0), (0.35, 2.8, 0.35), (0, 0, -6))] +
             [node('Leaf', ball(LEAF, (0, -0.15, 0.8), (0.7, 0.2, 1.8), (22, 0, 0)), at=(0.3, 2.9, 0), turn=(0, 72 * i, 0)) for i in range(5)], solid(0.6)),
    'Rock': ([block(STONE, (0, 0.45, 0), (1.7, 1.2, 1.5), (8, 25, 6)), block(STONE, (0.7, 0.2, -0.5), 0.7, (0, 60, 12))], solid(1.9)),
    'Crate': ([block(WOOD, (0, 0.7, 0), (1.6, 1.4, 1.6)), box(BARK, (0, 0.7, 0), (1.63, 1.43, 0.25), outline=False)], solid(1.6, 1.6)),
    'Barrel': ([rod(RED, (0, 0.55, 0), (1, 1.1, 1)), hoop(CREAM, (0, 0.55, 0), (1.1, 0.6, 1.1))], solid(1)),
    'Hedge': ([block(LEAF, (0, 0.55, 0), (5, 1.1, 1.5))] + [spot(color, (x, 1.08, z), 0.26) for color, x, z in (
        (PINK, -1.6, 0.2), (WHITE, -0.4, -0.3), (GOLD, 0.7, 0.3), (PINK, 1.7, -0.2))], solid(5, 1.5)),
    'Planter': ([block(CREAM, (0, 0.35, 0), (2.4, 0.7, 1.4)), ball(LEAF, (0, 0.75, 0), (2, 0.9, 1.1)), spot(PINK, (0.4, 1.15, 0), 0.28)], solid(2.4, 1.4)),
    'Hut': ([block(CREAM, (0, 1, 0), (3.2, 2, 3.2)), part({'turn': [[0, 0], [0.5, 0], [0, 1]], 'sides': 4}, RED, (0, 1.9, 0), (5.2, 1.5, 5.2), (0, 45, 0)),
             *both(lambda side: box(BARK, (0, 0.7, 1.58 * side), (0.9, 1.4, 0.1)))], solid(3.2, 3.2, 3)),
    # Its sides are no steeper than the camera's look, so it hides nobody who stands behind it.
    'Tent': ([block(CREAM, (0, 0.2, 0), (3.2, 0.4, 3.2)), cone(BARK, (0, 0.7, -1.4), (1.1, 1, 0.7)), ball(GOLD, (0, 2.2, 0), 0.35)] +
             [part({'turn': [[0, 0], [0.5, 0], [0, 1]], 'sides': 4}, color, (0, 2.2 + 0.04 * i - 1.8 * size, 0), (4.5 * size, 1.8 * size, 4.5 * size), (0, 45, 0))
              for i, (color, size) in enumerate(((RED, 1), (WHITE, 0.66), (RED, 0.36)))], solid(3.2, 3.2, 3)),
    'Fountain': ([rod(STONE, (0, 0.25, 0), (3.8, 0.5, 3.8)), hoop(CREAM, (0, 0.5, 0), (4, 1.6, 4)), patch(WATER, (0, 0.52, 0), 3.5, mesh='Disc'),
                  rod(CREAM, (0, 0.9, 0), (0.5, 0.9, 0.5)), dome(CREAM, (0, 1.5, 0), (1.6, 0.8, 1.6), (180, 0, 0)), dome(WATER, (0, 1.5, 0), (1.5, 0.7, 1.5))], solid(4)),
    'Lamp': ([rod(NIGHT, (0, 1.2, 0), (0.14, 2.4, 0.14)), ball('#FFF0A0', (0, 2.6, 0), 0.55), cone(NIGHT, (0, 2.95, 0), (0.6, 0.3, 0.6))], solid(0.3)),
    'Parasol': ([rod(WHITE, (0, 1, 0), (0.1, 2, 0.1)), cone(PINK, (0, 2.1, 0), (2.6, 0.6, 2.6)), cone(WHITE, (0, 2.3, 0), (1.5, 0.35, 1.5)), ball(PINK, (0, 2.5, 0), 0.3)], solid(0.3)),
    'Flowers': ([spot(color, (x, 0.06, z), (0.24, 0.12, 0.24)) for color, x, z in ((WHITE, 0, 0), (GOLD, 0.45, 0.25), (PINK, 0.1, 0.55))], {}),
    'Boat': ([dome(RED, (0, 0.2, 0), (2.2, 1.6, 5), (180, 0, 0)), patch(WOOD, (0, 0.24, 0), 1.9, 4.6, 'Disc'), cone(WHITE, (0, 2, 0), (0.2, 3.2, 2.6))], {}),
}.items():
    KIT[name] = thing(name, parts, **room)
    model('Kit/' + name, KIT[name])


def put(name, *places, turn=0, scale=1):
    return [use('Kit/' + name, at=(x, 0, z), turn=(0, turn, 0), scale=scale) for x, z in places]


def mirrored(*places):
    return sorted({(x * sx, z * sz) for x, z in places for sx in (-1, 1) for sz in (-1, 1)})


def ground(width, depth, colors, around, tile=4, stripes=False):
    """Chequered, with plain land or water around it."""
    far = 40
    tiles = [patch(colors[(row + column * (not stripes)) % 2], ((column + 0.5) * tile - width / 2, 0, (row + 0.5) * tile - depth / 2), tile)
             for column in range(width // tile) for row in range(depth // tile)]
    beyond = both(lambda side: [patch(around, (0, 0, (depth + far) / 2 * side), width + 2 * far, far),
                                patch(around, ((width + far) / 2 * side, 0, 0), far, depth)])
    return thing('Ground', tiles, beyond, NavGround={'size': [width, 0, depth]})


def paint(*patches):
    return thing('Paint', *patches)


def rim(width, depth, step, out=0):
    """Places around a rectangle."""
    x, z = width / 2 + out, depth / 2 + out
    across, along = round(2 * x / step), round(2 * z / step)
    return ([(-x + 2 * x * i / across, z * side) for i in range(across + 1) for side in (-1, 1)] +
            [(x * side, -z + 2 * z * i / along) for i in range(1, along) for side in (-1, 1)])


def wall(width, depth, color, posts, high=0.7, at=ZERO):
    rails = both(lambda side: [box(color, (0, high * 0.6, (depth / 2 + 0.2) * side), (width, high * 0.5, 0.2)),
                               box(color, ((width / 2 + 0.2) * side, high * 0.6, 0), (0.2, high * 0.5, depth))])
    return thing('Wall', rails, [block(posts, (x, high * 0.65, z), (0.45, high * 1.3, 0.45)) for x, z in rim(width, depth, 4, 0.2)], at=at)


def wood(name, width, depth, step=5):
    return [use('Kit/' + name, at=(x + chance.uniform(-1, 1), 0, z + chance.uniform(-0.5, 0.5)), scale=chance.uniform(0.9, 1.3))
            for x, z in rim(width, depth, step, 4)]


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
    if body := piece.get('ModelPart'):
        width, _, depth = body['size']
        corner = 0 if body['mesh'] in ('Plane', 'Box', 'RoundedBox') else 99
        look = (f'fill="none" stroke="{body["color"]}" stroke-width="0.4"' if body['mesh'] in ('Ring', 'Torus') else
                f'fill="{body["color"]}" stroke="#2B2145" stroke-width="{0.16 * body["outline"]}"')
        if isinstance(body['mesh'], dict):  # a pyramid, whose size is that of its diagonal
            return f'<path transform="translate({x} {-z}) scale({width / 8 ** 0.5})" d="M-1-1h2v2h-2z" fill="{body["color"]}"/>'
        drawn = f'<rect x="{-width / 2}" y="{-depth / 2}" width="{width}" height="{depth}" rx="{corner}" {look}/>'
    return f'<g transform="translate({x} {-z}) rotate({piece.get("rotation", ZERO)[1]}) scale({piece.get("scale", [1])[0]})">{drawn}</g>'


def chart(name, *pieces):
    """With its mini-map: a square, turned by half, of which the view of 192 x 136 shows all the ground."""
    width, _, depth = pieces[0]['NavGround']['size']
    side = round(max(width + 3, (depth + 3) * 192 / 136))
    whole = node(name, *pieces, MiniMapInfo={
        'myMiniMapImage': 'MiniMap/' + name, 'myImageSize': [192, 192], 'myRealMapSize': side, 'myBottomLeftPos': [side / 2, 0, side / 2],
        'myMapFollowRadius': 40 if depth > 60 else 0, 'myViewRange': 9})
    model('Maps/' + name, whole)
    picture('Bundles/Image/MiniMap/' + name, f'<svg xmlns="http://www.w3.org/2000/svg" width="512" height="512" '
            f'viewBox="{-side / 2} {-side / 2} {side} {side}"><g transform="rotate(180)">{from_above(whole)}</g></svg>')


chart('Garden', ground(48, 28, LAWN, '#6DBB55'), wall(48, 28, CREAM, WOOD), wood('Tree', 48, 28), strewn(26, 46, 26),
      paint(patch(SAND, (0, 0.01, 0), 36, 2.4), patch(SAND, (0, 0.012, 0), 8, mesh='Disc'), both(lambda side: patch(SAND, (18 * side, 0.012, 0), 8, mesh='Disc'))),
      put('Fountain', (0, 0)), put('Hedge', *mirrored((9, 6))), put('Crate', *mirrored((0, 8), (15, 0))))

chart('Yard', ground(24, 32, ('#EBD9BC', '#E0CBA9'), '#7CC45C', tile=2), wall(24, 32, '#D97B5F', CREAM, 0.9), wood('Pine', 24, 32, 4),
      paint(patch('#D97B5F', (0, 0.01, 0), 7, mesh='Ring'), patch('#D97B5F', (0, 0.01, 0), 1.4, mesh='Disc')),
      put('Planter', *mirrored((5, 3.5))), put('Lamp', *mirrored((11, 7))), put('Barrel', *mirrored((10.5, 4))))

def fence(*sides):
    return [thing('Fence', block(CREAM, (0, 0.4, 0), (width, 0.8, depth)), at=(x, 0, z), **solid(width, depth)) for x, z, width, depth in sides]


# The training ground: a bowling lane, a hut's posts, and a pen whose gate has to be broken.
chart('Fair', ground(40, 32, ('#EBD9BC', '#E0CBA9'), '#7CC45C'), wall(40, 32, TEAL, CREAM, 0.9), put('Tree', *rim(40, 32, 6, 4)),
      paint(patch(WOOD, (-14, 0.01, 2.5), 2.4, 13), patch('#D97B5F', (0, 0.01, 2), 11, mesh='Ring'), patch(LAWN[0], (0, 0.01, 13), 6, 6)),
      fence((-2, 10, 2, 0.6), (2, 10, 2, 0.6), (-3, 13, 0.6, 6), (3, 13, 0.6, 6)), node('Gate', at=(0, 0, 10), NavArea={'size': [2.4, 2, 1.4], 'area': 5}),
      [thing('Post', rod(BARK, (0, 1.25, 0), (0.2, 2.5, 0.2)), at=(x - 15, 0, z - 11), **solid(0.2)) for x, z in mirrored((1.2, 1.2))], put('Planter', (-16, 13), (16, 13), (-8, -13), (7, -13)))

chart('Harbor', ground(48, 32, ('#C9CFE0', '#BEC5D9'), WATER), wall(48, 32, WOOD, NIGHT, 0.5),
      paint(patch(WOOD, (0, 0.01, 0), 8, mesh='Disc'), patch(BARK, (0, 0.02, 0), 8, mesh='Ring')),
      put('Tent', *mirrored((19, 12.5))), put('Crate', *mirrored((7, 4.5), (8.6, 4.5), (6, 12), (15, 5))),
      put('Barrel', *mirrored((10, 4.7), (6.2, 13.5))), put('Lamp', *mirrored((23, 9))), put('Boat', (-12, 19), (9, 19), (3, -19), turn=90))


def goal(side):
    color = RED if side > 0 else BLUE
    frame = node('Frame', both(lambda x: [rod(WHITE, (3.2 * x, 1, -side), (0.3, 2, 0.3)), box(color, (3.2 * x, 0.5, 0), (0.2, 1, 2))]),
                 rod(WHITE, (0, 2, -side), (0.3, 6.7, 0.3), (0, 0, 90)))
    boom = state({'high': ('Frame:scale', 1, lambda high: (1, high, 1))}, {0: {}, 0.15: {'high': 1.6}, 0.35: {'high': 0.7}, 0.55: {'high': 1.25}, 0.8: {}})
    return thing(f'Goal{int(side > 0)}', frame, both(lambda x: node('Side', at=(3.2 * x, 0, 0), **solid(0.3, 2))), patch(color, (0, 0.02, 0), 6.2, 2),
                 at=(0, 0, 19 * side), Animator={'table': {'states': {'idle': {'tracks': {'Frame:scale': [[0, 1]]}}, 'boom': boom}}})


def fans(quarter, x, z):
    """On a bench beside that quarter of the field. They leap while "cheer" is set."""
    height = {'up': ('Body:position', 0, lambda up: (0, up, 0))}
    moods = {'states': {'idle': state(height, {0: {}, 0.7: {'up': 0.06}, 1.4: {}}, loop=True, next=[{'to': 'cheer', 'when': 'cheer'}]),
                        'cheer': state(height, {0: {}, 0.2: {'up': 0.7}, 0.4: {}}, loop=True, next=[{'to': 'idle', 'when': '!cheer'}])}}

    def fan(i):
        color = ((RED, PINK, ORANGE) if z > 0 else (SKY, TEAL, PURPLE))[i % 3]
        figure = node('Body', ball(color, (0, 0.5, 0), (0.85, 1, 0.8)), both(lambda side: [
            spot(WHITE, (0.16 * side, 0.68, 0.31), 0.24), spot(INK, (0.16 * side, 0.7, 0.41), 0.11), ball(color, (0.5 * side, 0.7, 0.15), 0.26)]))
        return node('Fan', figure, at=(13.3 * x, 0.4, (2.5 + 2.1 * i) * z), turn=(0, -90 * x, 0), Animator={'table': moods})
    return thing(f'Fans{quarter}', [fan(i) for i in range(6)], block(WOOD, (13.3 * x, 0.2, 7.75 * z), (1.2, 0.4, 12.4)))


CUP = thing('Cup', rod(NIGHT, (0, 0.2, 0), (1.4, 0.4, 1.4)), cone(GOLD, (0, 0.85, 0), 0.9), dome(GOLD, (0, 2.1, 0), (1.5, 2, 1.5), (180, 0, 0)),
            both(lambda side: hoop(GOLD, (0.75 * side, 1.7, 0), (0.7, 0.6, 0.7), ALONG)))


chart('Pitch', ground(24, 40, ('#6FCB5C', '#63BF52'), '#D9825F', stripes=True), wall(24, 40, BLUE, WHITE), both(goal), wood('Lamp', 22, 36, 8), CUP,
      [fans(quarter, *place) for quarter, place in enumerate(((1, 1), (1, -1), (-1, -1), (-1, 1)))],
      paint([patch(WHITE, (0, 0.01, z), 24 if z % 18 == 0 else 12, 0.16) for z in (-18, -13, 0, 13, 18)], patch(WHITE, (0, 0.01, 0), 1, mesh='Disc'),
            [patch(WHITE, (x, 0.01, z), 0.16, 5) for x, z in mirrored((6, 15.5))],
            [patch(WHITE, (3.5 * math.sin(i * math.pi / 12), 0.01, 3.5 * math.cos(i * math.pi / 12)), 0.94, 0.16, turn=(0, 15 * i, 0)) for i in range(24)]))

chart('Beach', ground(40, 30, (SAND, '#F1D592'), WATER, tile=2),
      paint([patch('#D9F4FF', (x, 0.005, z), 3.4, mesh='Disc') for x, z in rim(40, 30, 2.5)], [patch(SAND, (x, 0.01, z), 3.4, mesh='Disc') for x, z in rim(40, 30, 2.5, -0.6)]),
      put('Palm', (-19, 6), (19, 7), (-18.5, -4), (18.5, -13), (-9, 14), (8, 14)), put('Rock', (-7, 2), (7, 1), (18, -4), (-12, 8), (12, 8)),
      put('Parasol', (-19, -9), (13, -13.5)))

LOOT = [(x, z) for x in range(-24, 25, 12) for z in range(-24, 25, 12)] + mirrored((6, 18), (18, 6))
taken = list(LOOT)


def scattered(name, count, room):
    places = []
    while len(places) < count:
        x, z = round(chance.uniform(-34, 34), 1), round(chance.uniform(-34, 34), 1)
        if math.hypot(x, z) > 7 and max(x, z) > -22 and all(math.hypot(x - a, z - b) > room for a, b in taken):
            taken.append((x, z))
            places.append((x, z))
    return put(name, *places)


chart('Island', ground(72, 72, ('#7FCB66', '#77C35F'), WATER, tile=6), in_view(strewn(50, 70, 70)),
      paint([patch(SAND, (x, 0.01, z), 7, mesh='Disc') for x, z in rim(72, 72, 5)], patch(SAND, (0, 0.01, 0), 10, mesh='Disc'), patch(WOOD, (-30, 0.02, -30), 10)),
      node('Camp', at=(-30, 0, -30), NavArea={'size': [10, 2, 10], 'area': 4}), wall(10, 10, CREAM, RED, at=(-30, 0, -30)),
      scattered('Tent', 7, 5), scattered('Rock', 16, 4), scattered('Pine', 22, 3.6), scattered('Tree', 20, 3.6))

model('Lobby/Plaza', node(
    'Plaza', paint(patch(LAWN[0], (0, -0.02, 0), 80), patch('#D97B5F', (0, -0.01, 0), 14.8, mesh='Disc'), patch('#F3E2C4', ZERO, 14, mesh='Disc'),
                   patch('#E8D2AC', (0, 0.005, 0), 10, mesh='Ring')),
    put('Hedge', (-6, 7.5), (0, 8.6), (6, 7.5)), put('Lamp', (-5.2, 4), (5.2, 4), scale=1.4), put('Hut', (-13, 17), (14, 19), scale=1.5),
    put('Tree', (-10, 6), (10.5, 7), (-7, 12), (8, 13), (-15, 9), (15, 10), scale=1.6), put('Pine', (-2.5, 15), (3, 17), (-20, 16), (21, 15), scale=1.8),
    put('Flowers', (-8, 1), (8.2, 0), (-9, 3.5), (9, 3), (-8.5, -2), (8.6, -2.5)),
    thing('Bunting', [cone((RED, GOLD, SKY, PINK, GREEN)[i % 5], (i * 0.65, 3.1 + 0.012 * i * i, 4), (0.45, 0.5, 0.05), (0, 0, 180)) for i in range(-7, 8)])))
