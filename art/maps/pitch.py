"""The pitch of Lawn Ball, with a track and fans around it. Its goals stand at its near and its far end."""
set_dice(trees=536, rest=0)

WIDTH, DEPTH = 24, 40
GRASS, TRACK = '#6FCB5C', '#D9825F'
# Players see their own side in blue and the other one in red, whichever it is. So the two ends have other colours.
END_COLORS = {1: GOLD, -1: PURPLE}


def goal(side):
    """It leaps when a ball goes in ("boom")."""
    color = END_COLORS[side]
    frame = node(
        'Frame', both(lambda x: [rod(WHITE, (3.2 * x, 1, -side), (0.3, 2, 0.3)),
                                 box(color, (3.2 * x, 0.5, 0.2 * side), (0.2, 1, 2.4))]),
        rod(WHITE, (0, 2, -side), (0.3, 6.7, 0.3), (0, 0, 90)))
    height = {'high': ('Frame:scale', 1, lambda high: (1, high, 1))}
    boom = state(height, {0: {}, 0.15: {'high': 1.6}, 0.35: {'high': 0.7}, 0.55: {'high': 1.25}, 0.8: {}})
    return thing(f'Goal{int(side > 0)}', frame, both(lambda x: node('Side', at=(3.2 * x, 0, 0), **solid(0.3, 2))),
                 patch(color, (0, 0.02, 0.3 * side), 6.2, 2.6), at=(0, 0, 19 * side),
                 Animator={'table': {'states': {'idle': {'tracks': {'Frame:scale': [[0, 1]]}}, 'boom': boom}}})


def fans(index, x, z, colors):
    """On a bench beside a quarter of the pitch, on the side x and towards the end z. They leap while "cheer" is set."""
    height = {'up': ('Body:position', 0, lambda up: (0, up, 0))}
    moods = {'states': {
        'idle': state(height, {0: {}, 0.7: {'up': 0.06}, 1.4: {}}, loop=True, next=[{'to': 'cheer', 'when': 'cheer'}]),
        'cheer': state(height, {0: {}, 0.2: {'up': 0.7}, 0.4: {}}, loop=True, next=[{'to': 'idle', 'when': '!cheer'}])}}

    def fan(i):
        color = colors[i % 3]
        eyes_and_hands = both(lambda side: [
            spot(WHITE, (0.16 * side, 0.68, 0.31), 0.24), spot(INK, (0.16 * side, 0.7, 0.41), 0.11),
            ball(color, (0.5 * side, 0.7, 0.15), 0.26)])
        return node('Fan', node('Body', ball(color, (0, 0.5, 0), (0.85, 1, 0.8)), eyes_and_hands),
                    at=(13.6 * x, 0.4, (2.5 + 2.1 * i) * z), turn=(0, -90 * x, 0), Animator={'table': moods})
    return thing(f'Fans{index}', [fan(i) for i in range(6)], block(WOOD, (13.6 * x, 0.2, 7.75 * z), (1.2, 0.4, 12.4)))


def chalk(x, z, radius, first, last):
    """A white arc between two angles, see polar."""
    steps = round((last - first) / 7.5)
    arc = polar(*[(radius, first + (last - first) * i / steps) for i in range(steps + 1)])
    return strips(WHITE, 0.16, 6, [(x + a, z + b) for a, b in arc])


mown = [tile('#61BC50', 0, z, 24, 4, level=0.5) for z in range(-18, 19, 8)]
# The track begins where the shade of the fence ends.
track = both(lambda side: [tile(TRACK, 16.5 * side, 0, 7.5, 54, level=2),
                           tile(TRACK, 0, 23.875 * side, 25.5, 6.25, level=2)])
track += [tile(WHITE, x * side, 0, 0.12, 2 * (x + 8), level=3) for x in (15.6, 17, 18.4) for side in (-1, 1)]
track += [tile(WHITE, 0, (x + 8) * side, 2 * x, 0.12, level=3) for x in (15.6, 17, 18.4) for side in (-1, 1)]

# Each side's area has a tint of its colour.
areas = both(lambda side: tile(mixed(GRASS, END_COLORS[side], 0.24), 0, 15.5 * side, 12, 5, level=3))

across = [patch(WHITE, (0, 0.01, z), long, 0.16) for z, long in ((-18, 24), (-13, 12), (0, 24), (13, 12), (18, 24))]
along = [patch(WHITE, (x, 0.01, z), 0.16, 5) for x, z in mirrored((6, 15.5))]
penalty_marks = both(lambda side: [disc(WHITE, 0, 14.2 * side, 0.5, 6),
                                   *chalk(0, 14.2 * side, 3, -90 * side - 66, -90 * side + 66)])
corner_arcs = [*chalk(-12, -18, 1.3, 0, 90), *chalk(12, -18, 1.3, 90, 180),
               *chalk(12, 18, 1.3, 180, 270), *chalk(-12, 18, 1.3, 270, 360)]

chart(
    'Pitch', ground(WIDTH, DEPTH, GRASS, around='#7CC45C'), wall(WIDTH, DEPTH, BLUE, WHITE, shade='#57AE49'),
    wood('Lamp', 22, 36, 8, under=False, free=mirrored((14, 24))),
    # The cup is gone when the match begins. As a model of its own it isn't on the mini-map.
    use('Other/Cup'),

    # This match is seen from the side, so what stands beside a corner would hide who is in it.
    seen('LightsGold', -14, 24), seen('LightsGreen', 14, 24), seen('LightsBlue', -14, -24), seen('LightsRed', 14, -24),

    paint(mown, track), seen('Board', 0, 23.6),
    put('Bush', *[(x, z) for x in (-21.4, 21.4) for z in range(-22, 24, 4)], scale=1.3),
    put('Tree', *[(x * side, z, 1.4) for x, z in ((24, -18), (24.4, -9), (23.6, 0), (24.2, 10), (24, 19))
                  for side in (-1, 1)]),
    fans(0, 1, 1, (GOLD, ORANGE, CREAM)), fans(1, 1, -1, (PURPLE, PINK, TEAL)),
    fans(2, -1, -1, (PURPLE, PINK, TEAL)), fans(3, -1, 1, (GOLD, ORANGE, CREAM)),

    # the kick-off inside a football that is mown into the lawn
    paint(disc('#8CDD73', 0, 0, 7, 3), painted('Football', '#5DB84D', 0, 0, 7, 4), areas),
    paint(across, along, penalty_marks, corner_arcs, disc(WHITE, 0, 0, 0.5, 6), chalk(0, 0, 3.5, 0, 360)),
    both(goal))
