"""The year monster of the card duel. Its fur is the second material, so that a rare one can have another."""


def fur(made):
    made['ModelPart'].update(color=WHITE, slot=1)
    return made


YEAR_MONSTER_MANE = [(0, 0.66), (0.4, 0.54), (0.64, 0.22), (0.64, -0.16), (0.44, -0.48)]

model('Event/YearMonster', thing('YearMonster', node(
    'Body', fur(ball(WHITE, (0, 0.62, -0.25), (1.35, 1.1, 1.5))), ball(CREAM, (0, 0.5, 0.2), (0.8, 0.75, 0.7)),
    both(lambda side: [fur(ball(WHITE, (0.5 * side, 0.2, z), (0.46, 0.44, 0.6))) for z in (0.35, -0.65)]),
    ball(GOLD, (0.55, 1.05, -1), 0.5),
    node('Head', both(lambda side: [ball(GOLD, (x * side, y, -0.15), 0.5) for x, y in YEAR_MONSTER_MANE]),
         fur(ball(WHITE, ZERO, (1.25, 1.1, 1))), cone(CREAM, (0, 0.78, 0.15), (0.26, 0.55, 0.26), (15, 0, 0)),
         spot(INK, (0, -0.24, 0.38), (0.66, 0.32, 0.26)), ball(TEAL, (0, 0, 0.52), (0.22, 0.15, 0.14)),
         both(lambda side: [ball(WHITE, (0.27 * side, 0.17, 0.4), (0.3, 0.3, 0.2)),
                            spot(INK, (0.25 * side, 0.15, 0.49), 0.13),
                            block(GOLD, (0.28 * side, 0.36, 0.42), (0.38, 0.1, 0.14), (0, 0, 20 * side)),
                            cone(WHITE, (0.17 * side, -0.19, 0.5), (0.12, 0.17, 0.08), (180, 0, 0), False)]),
         at=(0, 1.3, 0.4)))))
