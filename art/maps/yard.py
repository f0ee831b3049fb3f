"""The paved yard of a manor. Each corner has a sign of its own on the ground, and a tower in its colour."""
set_dice(trees=320, rest=1726)

WIDTH, DEPTH = 24, 32
JOINT, PALE, BLUE_SIGN, PINK_SIGN, GREEN_SIGN = '#D3BC96', '#F3E6CE', '#6FC0EE', '#F58FB6', '#7CCB7E'

PLANTERS, BARRELS = mirrored((5, 3.5)), mirrored((10.5, 4))

floor = ground(WIDTH, DEPTH, '#E8D5B5', around='#7CC45C', patches=('#F0E0C4', '#DFCAA6'), size=6, kind='Slabs')
trees = wood('Pine', WIDTH, DEPTH, 4, gap=9, free=[(-15, -13.4), (-15, 17.4), (15, -13.4), (15, 17.4)])

edging = both(lambda side: [tile(BRICK, 0, 15 * side, 22.6, 0.5, level=3),
                            tile(BRICK, 11 * side, 0, 0.5, 30.4, level=3)])

# Rows of slabs, 3 deep and 3.6 wide. Every other row begins half a slab later.
paving = [tile(dice.choice(('#F1E2C8', '#DDC7A2', '#E9D0B0')), x + 1.8 * (row % 2) + 1.8, 3 * row + 1.5, 3.6, 3)
          for row in range(-4, 4) for x in (-9.9, -6.3, -2.7, 0.9, 4.5) if dice.random() < 0.4]
joints = [tile(JOINT, 0, z, 21.6, 0.07, level=2) for z in range(-12, 13, 3)]
joints += [tile(JOINT, x + 1.8 * (row % 2), 3 * row + 1.5, 0.07, 3, level=2)
           for row in range(-5, 5) for x in (-9.9, -6.3, -2.7, 0.9, 4.5, 8.1)]

signs = [
    disc(BRICK, 0, 0, 7.6, 4, 'Ring'), *star('#E9A07C', 0, 0, 3.6, 5), *star(GOLD, 0, 0, 1.6, 6),
    *[disc(PALE, x, z, 4.4, 3) for x, z in mirrored((7.5, 11))],
    disc(GOLD, -7.5, 11, 4.4, 4, 'Ring'), disc(BLUE_SIGN, 7.5, 11, 4.4, 4, 'Ring'),
    disc(PINK_SIGN, -7.5, -11, 4.4, 4, 'Ring'), disc(GREEN_SIGN, 7.5, -11, 4.4, 4, 'Ring'),
    # the sun
    *star(GOLD, -7.5, 11, 1.7, 5), disc('#FFE9A8', -7.5, 11, 1.2, 6),
    # the moon
    disc(BLUE_SIGN, 7.5, 11, 2.2, 5), disc(PALE, 8.1, 11.3, 1.7, 6),
    # a heart
    tile(PINK_SIGN, -7.5, -11.2, 1.3, turn=45, level=5),
    *both(lambda side: disc(PINK_SIGN, -7.5 + 0.46 * side, -10.74, 1.3, 5)),
    # a clover
    *[disc(GREEN_SIGN, 7.5 + 0.56 * x, -11 + 0.56 * z, 1.2, 5) for x in (-1, 1) for z in (-1, 1)]]

chart(
    'Yard', floor, wall(WIDTH, DEPTH, BRICK, CREAM, 0.9, shade='#D2B893'), trees, paint(edging, paving, joints, signs),

    # the towers
    seen('TowerGold', -15, 17.4), seen('TowerBlue', 15, 17.4),
    seen('TowerRed', -15, -13.4), seen('TowerGreen', 15, -13.4),

    # in the way, with what grows and leans there
    put('Planter', *PLANTERS), put('Lamp', *mirrored((11, 7))), put('Barrel', *BARRELS),
    grown('Tuft', *mirrored((10.6, 14.4)), around=0.5),
    beside(['Sack'], 1.4, (-5, 3.5), (5, -3.5)), beside(['Sack', 'Box'], 1, *BARRELS),
    grown('Flowers', *mirrored((11, 10.6)), around=0.4),

    # beyond the fence
    seen('Manor', 0, 21.2), put('Planter', (-4, 18), (4, 18)), put('Bench', (-8, 17.6), (8, 17.6), turn=180),
    put('Bench', (-14, -4), turn=-90), put('Bench', (14, 4), turn=90), put('Bush', *mirrored((13.8, 9), (10, 17.6))))
