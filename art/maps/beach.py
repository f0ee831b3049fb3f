"""A beach with water all around, palms and rocks. Somebody has drawn a crab in the sand."""
set_dice(trees=656, rest=6506)

WIDTH, DEPTH = 40, 30
WET, DRY = '#E2BF7C', '#FAE6B4'

ROCKS = [(-7, 2), (7, 1), (18, -4), (-12, 8), (12, 8)]

edge = shore(WIDTH, DEPTH, 2.5, ('#D9F4FF', 3.8, 0, 1), ('#E3C583', 3.7, -0.5, 2), (SAND, 3.6, -1.5, 3))

pools = [lying(color, x, z, size * grow, size * grow * 0.7, 50 * x, level)
         for x, z, size in ((14.6, 4, 3.2), (-13, -9.6, 3.6), (2, 10.6, 2.6))
         for color, grow, level in (('#E3C583', 1.3, 4), ('#8FDCF5', 1, 5), ('#B9EEFF', 0.55, 6))]


def half_a_crab(side):
    claw = [disc(WET, 2.9 * side, 0.6, 1.7, 5), tile(WET, 2.2 * side, -0.2, 0.35, 1.6, 40 * side, 5)]
    eye = [disc(WET, 0.75 * side, 0.8, 0.9, 5), disc(DRY, 0.75 * side, 0.85, 0.4, 6)]
    gap_in_the_claw = tile(DRY, 2.95 * side, 1.1, 0.3, 1, -20 * side, 6)
    legs = [tile(WET, (2.3 + 0.1 * i) * side, -1.3 - 0.7 * i, 0.28, 1.5, (70 + 24 * i) * side, 5) for i in range(3)]
    return [*claw, *eye, gap_in_the_claw, *legs]


crab = [disc(WET, 0, -1, 11, 4, 'Ring'), lying(WET, 0, -1.2, 4.4, 3, 0, 5, 'Disc'), *both(half_a_crab),
        lying(DRY, 0, -1.6, 2, 0.5, 0, 6, 'Disc')]


def towel(x, z, turn, color):
    stripes = [tile(WHITE, 0, out, 1.3, 0.26, level=5) for out in (-0.7, 0, 0.7)]
    return node('Towel', tile(color, 0, 0, 1.3, 2.3, level=4), stripes, at=(x, 0, z), turn=(0, turn, 0))


chart(
    'Beach', ground(WIDTH, DEPTH, SAND, around=WATER, patches=('#FAE6B4', '#EED392'), kind='Sand', fenced=False),
    paint(edge, pools, crab, towel(-17.2, -7.4, 20, RED), towel(14.4, -12.2, -35, TEAL), towel(11.6, -13, -20, PURPLE)),

    # in the way, with what grows and leans there
    put('Palm', (-19, 6), (19, 7), (-18.5, -4), (18.5, -13), (-9, 14), (8, 14)), put('Rock', *ROCKS),
    put('Parasol', (-19, -9), (13, -13.5)), stalls((-16, -12)),
    grown('Pebbles', *ROCKS, around=1.5), beside(['Stone'], 1.7, *ROCKS),
    grown('Tuft', (-19, 6), (-18.5, -4), (-9, 14), (8, 14), (19, 7), around=0.7),
    put('Starfish', (-4, -8), (9.6, -5), (-15, 3), (3.4, 6.4), (16, 11), (-6, 11.6), scale=1.2),

    # on the water
    waves(WIDTH, DEPTH, 3.4), seen('Wreck', 1.5, 19.6, 0.9, 8), seen('Lookout', -21, 16.4), seen('Totem', 21, 16.2),
    seen('Castle', -21.6, -14), seen('Surfboards', 21.8, -14.4, 1.1),
    seen('PalmIsle', -25.5, 3), put('Palm', (-25.8, 3.4, 1.2), (-24.4, 2.2, 0.9)),
    seen('PalmIsle', 25.8, 12), put('Palm', (26, 12, 1.3)),
    put('Rock', (24.5, -6, 1.3), (26.4, -7.4), (-14, 19.5, 1.3), (-24, -10)),
    put('Boat', (14, 20), (-16, -18.6), turn=70))
