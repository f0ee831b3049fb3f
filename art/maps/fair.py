"""The training ground on a fair: a bowling lane, a hut's posts, and a pen whose gate has to be broken."""
set_dice(trees=536, rest=3310)

WIDTH, DEPTH = 40, 32
LANE_EDGE, RING = '#C98A52', '#F6E3B6'

PLANTERS = [(-16, 13), (16, 13), (-8, -13), (7, -13)]
BESIDE_LANDMARKS = [(19, 20), (-24.6, -11), (24.6, -11)]

floor = ground(WIDTH, DEPTH, '#F0DDB4', around='#7CC45C', patches=('#E6CD9C', '#F7E9C8', '#E6CD9C', '#DCCB86'),
               kind='Sand')

bowling_lane = [
    tile(LANE_EDGE, -14, 2.5, 3, 13.6, level=2), tile(WOOD, -14, 2.5, 2.4, 13, level=3),
    *[tile(LANE_EDGE, -14, 2.5 + z, 2.4, 0.08, level=4) for z in range(-5, 6, 2)],
    *[tile(WHITE, -14, z, 0.8, turn=45, level=5) for z in (-1, 2, 5)]]

circus_ring = [
    disc(RING, 0, 2, 10, 2), painted('Sectors', '#EDC98F', 0, 2, 10, 3),
    painted('Curb', RED, 0, 2, 11, 4), painted('Curb', WHITE, 0, 2, 11, 4, turn=18),
    disc(RING, 0, 2, 5.2, 4), painted('Star', '#D9903A', 0, 2, 5, 5), painted('Star', GOLD, 0, 2, 4.2, 6)]

lawn_of_the_pen = [tile(LAWN[0], 0, 13, 6, 6, level=2), lying(LAWN[1], 0.6, 13.4, 4, 3, level=3)]

confetti = [tile((GOLD, PINK, SKY, WHITE)[i % 4], dice.uniform(-19, 19), dice.uniform(-15, 15), 0.22, 0.16,
                 dice.uniform(0, 90), 6) for i in range(70)]


def bunting(x, z, length, turn=0):
    """A string of flags between two poles."""
    high, count = 2.4, round(length / 1.1)
    poles = both(lambda side: rod(WOOD, (length / 2 * side, high / 2 + 0.2, 0), (0.14, high + 0.4, 0.14)))
    shares = [-0.5, *[(i + 0.5) / count - 0.5 for i in range(count)], 0.5]  # of its length, counted from its middle
    flags = pennants(*[(length * share, high + 1.4 * share ** 2) for share in shares])
    return thing('Bunting', poles, flags, at=(x, 0, z), turn=(0, turn, 0))


chart(
    'Fair', floor, wall(WIDTH, DEPTH, TEAL, CREAM, 0.9, shade='#D9C08C'),
    put('Tree', *[place for place in rim(WIDTH, DEPTH, 6, 4)
                  if all(math.dist(place, landmark) > 3.6 for landmark in BESIDE_LANDMARKS)]),
    paint(bowling_lane, circus_ring, lawn_of_the_pen, lying('#C9A66B', -15, -11, 4.6, level=2), confetti),

    # the pen with its gate, and the hut's posts
    fence((-2, 10, 2, 0.6), (2, 10, 2, 0.6), (-3, 13, 0.6, 6), (3, 13, 0.6, 6)),
    node('Gate', at=(0, 0, 10), NavArea={'size': [2.4, 2, 1.4], 'area': 5}),
    [thing('Post', rod(BARK, (0, 1.25, 0), (0.2, 2.5, 0.2)), at=(x - 15, 0, z - 11), **solid(0.2))
     for x, z in mirrored((1.2, 1.2))],

    put('Planter', *PLANTERS), stalls((-6, -6)), beside(['Sack'], 1.4, *PLANTERS),

    # beyond the fence
    seen('Wheel', 26.5, 3, 0.9, 90), seen('BigTop', -17, 21, 0.8), seen('Balloons', 19, 20),
    seen('IceCream', -24.6, -11, 0.9), seen('Candies', 24.6, -11),
    put('Tent', (3, 19.4), (9, 19.4), (-24.4, 11.5), (-24.4, 0), (24.4, 11.5), (24.4, -5.7)),
    [bunting(x, 16.9, 9) for x in (-15, -5, 5, 15)],
    [bunting(x, z, 10, turn=90) for x in (-21, 21) for z in (-10, 0, 10)],
    put('Bush', (-6, 18.6), (6.5, 18.4), (17, 18.8), (-17, 19), (22.8, 2), (-22.9, 7.6), (-22.8, -7)))
