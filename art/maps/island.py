"""The Island, a large map whose quarters have their own ground and trees. The players wait in a camp in its corner."""
set_dice(trees=656, rest=8041)

SIZE, CAMP = 72, -30  # the middle of the camp is at (CAMP, CAMP)

# What is in the way leaves room for the loot: that lies in rows and columns which are 12 apart.
TENTS = [
    (-33.7, -16.0), (-27.9,  -6.8), (-13.3, -18.2), ( 33.0, -23.8), (-31.0,  22.8), (  5.7,  26.7), (-18.4, -31.9)]
ROCKS = [
    (  4.0,   8.7), ( -0.7, -33.8), ( 20.2,  16.9), ( 10.8, -29.5), ( 16.1, -16.9), (-28.9, -15.9), ( 16.3,  32.3),
    ( -0.4,  -8.0), (-24.0, -16.7), (  4.6, -33.2), ( 26.8, -20.5), ( 32.5,  29.7), (-32.8,  -2.8), ( 21.8,  31.8),
    (-19.7,  30.3), (-33.9,  17.0)]
PINES = [
    ( 29.0,  14.5), ( 27.3, -14.3), ( -8.7,  -7.3), ( 33.9,   6.1), (-14.6,  29.6), (-17.0, -15.9), ( -8.6,  31.0),
    ( 30.0,   3.3), ( 14.9, -30.6), ( 17.2,   9.8), (-14.5, -30.7), ( 29.0, -25.3), (-13.8,  16.3), ( 32.4, -16.3),
    (  3.9,  -7.2), ( -0.2, -19.0), ( 27.6,  33.8), (-20.9, -27.8), (-10.7, -27.8), ( -8.4, -11.0), ( -6.8,  -3.7),
    ( 30.9,  23.7)]
TREES = [
    ( 25.4, -32.5), ( 10.0,  18.0), ( 31.2,   9.8), ( 11.4,  28.9), ( 21.8, -18.3), (-18.9,  17.7), (-24.0,  -7.2),
    ( 27.1,  26.1), ( 11.2,  -8.3), ( 31.6, -19.9), ( 21.9,  -4.6), (-20.9,  -9.2), ( 16.8,  27.1), (-10.9, -15.5),
    ( 30.1, -32.4), (-18.1,  -1.7), (  7.3, -11.7), ( 19.2, -28.6), (-31.7,   3.6), (-11.8,  32.7)]


def of_its_quarter(name, places):
    """Each of the kind that belongs to its quarter."""
    return [piece for place in places for piece in put(name + quarter(*place), place)]


def in_view(pieces):
    """Pieces of one kind that are there only while the camera is near. None grows out of the camp's planks."""
    prefab = '@' + pieces[0]['use']
    places = [piece['position'] for piece in pieces]
    return node('InView', PreCullScene={'myItemDatas': {'Prefabs': [prefab], 'Items': [
        {'prefab': prefab, 'pos': [x, y, z]} for x, y, z in places if max(abs(x - CAMP), abs(z - CAMP)) > 5.4]}})


def all_over(name, count):
    return in_view(put(name, *[(dice.uniform(-34, 34), dice.uniform(-34, 34)) for _ in range(count)]))


paths = [
    *path(SAND, SAND_EDGE, 2.4, (-25, -25), (-12.9, -5.1), (-4.2, -0.4), (0, 0), (2.8, 2.6), (7.4, 7), (27, 26)),
    *path(SAND, SAND_EDGE, 2, (0, 0), (-12.6, 9.9), (-21, 16.7), (-28, 27)),
    *path(SAND, SAND_EDGE, 2, (0, 0), (6.4, -18.7), (16.4, -22.9), (29, -27))]
crossing = [*clearing(SAND, SAND_EDGE, 0, 0, 10.6), disc(BRICK, 0, 0, 7, 5, 'Ring'), *star('#F2B84B', 0, 0, 3.4, 6)]
planks = [tile(WOOD, CAMP, CAMP, 10, level=5), *[tile(BARK, CAMP, CAMP + z, 10, 0.07, level=6) for z in range(-4, 5)]]

camp = [
    node('Camp', at=(CAMP, 0, CAMP), NavArea={'size': [10, 2, 10], 'area': 4}),
    # Heroes come close to the camp's fence from both sides, so it is only as high as their feet.
    *wall(9.4, 9.4, CREAM, RED, 0.3, at=(CAMP, 0, CAMP)),
    *[node('Rail', at=(CAMP + x, 0, CAMP + z), **solid(width, depth)) for x, z, width, depth in (
        (0, 5.2, 10.8, 0.4), (0, -5.2, 10.8, 0.4), (5.2, 0, 0.4, 10.8), (-5.2, 0, 0.4, 10.8))]]

chart(
    'Island', ground(SIZE, SIZE, '#7FCB66', around=WATER, kind='Quarters', fenced=False),
    in_view(strewn(50, 70, 70)), all_over('Tuft', 130), all_over('Flowers', 40), all_over('Pebbles', 40),
    paint(shore(SIZE, SIZE, 3, ('#D9F4FF', 4.8, -0.8, 1), (SAND, 4.4, -1.7, 2)), paths), paint(crossing, planks),
    waves(SIZE, SIZE, 3.4, 8), camp,
    of_its_quarter('Tent', TENTS), put('Rock', *ROCKS), of_its_quarter('Pine', PINES), of_its_quarter('Tree', TREES),

    # on the water
    seen('Lighthouse', 30, 44, 1.3), seen('Wreck', -20, 44, 1.3), seen('Ship', 45, -12, 1.2, 80),
    seen('PalmIsle', -44, 14, 1.4), put('Palm', (-44, 14, 1.5)))
