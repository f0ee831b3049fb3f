"""A quay with water all around, a tent in each corner, and crates with barrels in between."""
set_dice(trees=536, rest=4805)

WIDTH, DEPTH = 48, 32
PLANK, FOAM, JOINT = '#C98F56', '#BFEAFF', '#AEB7D0'

CRATES, TENTS = mirrored((7, 4.5), (8.6, 4.5), (6, 12), (15, 5)), mirrored((19, 12.5))

floor = ground(WIDTH, DEPTH, '#C6CDE0', around=WATER, patches=('#D0D7E8', '#BCC4DA'), size=8, kind='Slabs')
sea = waves(WIDTH, DEPTH, 3.4, 5.2)

# Planks, 3 long, lie across the edge and reach below the fence. At their foot is foam.
near, right = DEPTH / 2 - 0.5, WIDTH / 2 - 0.5  # their middles
planks = both(lambda side: [tile(PLANK, 0, near * side, WIDTH + 2, 3, level=3),
                            tile(PLANK, right * side, 0, 3, DEPTH - 4, level=3)])
planks += [tile(BARK, x, near * side, 0.07, 3, level=4) for x in range(-22, 24, 2) for side in (-1, 1)]
planks += [tile(BARK, right * side, z, 3, 0.07, level=4) for z in range(-14, 16, 2) for side in (-1, 1)]
foam = both(lambda side: [tile(FOAM, 0, (DEPTH / 2 + 1.4) * side, WIDTH + 3.6, 0.8),
                          tile(FOAM, (WIDTH / 2 + 1.4) * side, 0, 0.8, DEPTH + 2)])

slabs = [tile(dice.choice(('#D9DFED', '#B9C3DB', '#D2D9EA')), x + 2, z + 2, 4)
         for x in range(-20, 20, 4) for z in range(-12, 12, 4) if dice.random() < 0.35]
joints = [tile(JOINT, x, 0, 0.09, 28, level=2) for x in range(-20, 21, 4)]
joints += [tile(JOINT, 0, z, 44, 0.09, level=2) for z in range(-12, 13, 4)]
rails = [made for z in (-9.4, -8.2, 8.2, 9.4)
         for made in (tile('#8B93B2', 0, z, 44, 0.34, level=3), tile(IRON, 0, z, 44, 0.12, level=4))]
hatch = [disc(GOLD, 0, 0, 9.6, 3), disc(NIGHT, 0, 0, 9, 4), disc(WOOD, 0, 0, 8.4, 5),
         *[tile(BARK, 0, z, 2 * (4.2 ** 2 - z * z) ** 0.5, 0.07, level=6) for z in range(-3, 4)]]
puddles = [lying('#9FC7E8', x, z, size, size * 0.6, 40 * x, 3)
           for x, z, size in ((-12, 7, 2.6), (13, -6.6, 2.2), (3, -11, 2), (-18, -3, 1.8), (19, 3.6, 2.4))]

chart(
    'Harbor', floor, wall(WIDTH, DEPTH, WOOD, NIGHT, 0.5), paint(planks, foam), sea,
    paint(slabs, joints, rails, hatch, puddles),

    # in the way
    put('Tent', TENTS[0]), put('TentGold', TENTS[1]), put('TentPink', TENTS[2]), put('TentDeep', TENTS[3]),
    put('Crate', *CRATES), put('Barrel', *mirrored((10, 4.7), (6.2, 13.5))), put('Lamp', *mirrored((23, 9))),
    stalls((-22, 6), (22, 6)),

    # on the water
    put('Boat', (-12.4, 18.4), (19, 19), (3, -19), turn=90), seen('Lighthouse', 30, 8, 0.9), seen('Ship', -2, 20.6),
    seen('Crane', -19, 18.4, 0.8, -20), seen('Crane', 13, 18.4, 0.8, 200),
    seen('Whale', -29.6, -9, 1, 20), seen('Submarine', 29.4, -9.6), put('Boat', (-28, 4)),
    seen('Buoy', -27, 11), seen('Buoy', 14, 19.4), seen('Buoy', 26.6, -2), seen('Buoy', -9, -18.6),

    beside(['Sack', 'Box', 'Sack'], 1.6, *CRATES), beside(['Box', 'Sack'], 3.2, *TENTS))
