"""Landmarks and other large things beyond the fences. Near the far side of a map no more than 4 units of their height are seen."""


def landmark(name, *parts):
    """Without a shadow, which would cost its share wherever one is near."""
    model('Landmark/' + name, node(name, *parts, ModelRenderer={'castShadows': False, 'materials': ['Bundles/Materials/Far']}))


landmark(
    'Windmill', block(CREAM, (0, 1.5, 0), (3.9, 3, 3.9)), block(CREAM, (0, 3.4, 0), (3.2, 2.4, 3.2)),
    cone(RED, (0, 5.3, 0), (4, 1.7, 4)),
    box(BARK, (0, 0.8, -1.95), (1, 1.6, 0.3)), ball(SKY, (0, 2.9, -1.6), (0.7, 0.8, 0.3)),
    turning(16, ball(GOLD, ZERO, 0.6), [node('Sail', box(WHITE, (0.35, 1.9, 0), (0.8, 2.8, 0.06)), box(BARK, (0, 1.6, -0.04), (0.14, 3.4, 0.1)),
                                            turn=(0, 0, 90 * i)) for i in range(4)],
            at=(0, 4.1, -2.1)))

landmark(
    'Manor', block(CREAM, (0, 1.9, 0), (15, 3.8, 4)), block(BRICK, (0, 4.1, 0), (16, 0.7, 5)), block(BRICK, (0, 4.9, 0), (13.5, 1, 3.2)),
    block(CREAM, (0, 2.6, -1.4), (4.4, 5.2, 2.4)),
    part(ROOF, BRICK, (0, 5.1, -1.4), (7.4, 2, 5), (0, 45, 0)), box(BARK, (0, 1.15, -2.6), (1.6, 2.3, 0.2)), ball(GOLD, (0.5, 1.1, -2.75), 0.16),
    ball(SKY, (0, 3.7, -2.6), (1, 1, 0.2)),
    [block(STONE, (0, 0.12 * i, -3.9 + 0.4 * i), (3.4 - 0.4 * i, 0.24, 1)) for i in range(3)],
    [made for x in (-6, -3.7, 3.7, 6) for made in (box(SKY, (x, 2.1, -2), (1.1, 1.5, 0.14)), block(LEAF, (x, 1.15, -2.2), (1.5, 0.35, 0.5)),
                                                   spot(PINK, (x - 0.3, 1.36, -2.3), 0.26), spot(GOLD, (x + 0.3, 1.36, -2.3), 0.26))])

landmark(
    'Wheel', both(lambda side: [rod(CREAM, (1.5 * side, 2.7, 0.5), (0.3, 5.8, 0.3), (0, 0, 28 * side)), block(BRICK, (3 * side, 0.3, 0.5), (1.2, 0.6, 1.6))]),
    turning(30, hoop(RED, ZERO, (9, 1.6, 9), ALONG), hoop(CREAM, ZERO, (5, 1.4, 5), ALONG), ball(GOLD, ZERO, 1),
            [node('Spoke', rod(WHITE, (0, 2.1, 0), (0.14, 4.2, 0.14)), ball((GOLD, SKY, PINK, GREEN)[i % 4], (0, 4.2, -0.3), (1.3, 1.2, 1.2)),
                  turn=(0, 0, 45 * i)) for i in range(8)], at=(0, 5.2, 0)))

landmark('BigTop', rod(CREAM, (0, 1.1, 0), (7, 2.2, 7)),
         [cone((RED, WHITE, RED)[i], (0, 2.1 + 2.3 * (1 - size) + 1.15 * size + 0.06 * i, 0), (8.4 * size, 2.3 * size, 8.4 * size)) for i,
          size in enumerate((1, 0.7, 0.4))],
                box(NIGHT, (0, 0.9, -3.45), (1.6, 1.8, 0.3)), both(lambda side: box(RED, (1.3 * side, 1.05, -3.3), (0.7, 2.1, 0.3))),
                rod(WOOD, (0, 4.9, 0), (0.1, 1, 0.1)), cone(GOLD, (0.4, 5.2, 0), (0.5, 0.8, 0.06), (0, 0, -90)))

landmark('Lighthouse', ball(STONE, (0, -0.2, 0), (7, 2.4, 6)), ball(STONE, (2.4, -0.2, -1.4), (3.4, 1.6, 3)),
         [rod((WHITE, RED)[i % 2], (0, 1.6 + 1.3 * i, 0), (3 - 0.34 * i, 1.3, 3 - 0.34 * i)) for i in range(4)],
         rod(NIGHT, (0, 6.3, 0), (2.4, 0.3, 2.4)), rod('#FFF0A0', (0, 6.9, 0), (1.2, 1, 1.2)), cone(RED, (0, 7.9, 0), (2.2, 1, 2.2)),
         box(BARK, (0, 1.7, -1.45), (0.8, 1.3, 0.2)))

landmark('Ship', part({'extrude': [[-0.5, 0.5], [-0.42, 0], [0.36, 0], [0.5, 0.5]]}, NIGHT, ZERO, (15, 4.4, 4)), block(RED, (0, 0.25, 0), (12.6, 0.5, 3.9)),
         block(CREAM, (0.3, 2.3, 0), (14, 0.3, 3.6)), block(WHITE, (-4.6, 3.4, 0), (3.2, 2, 2.8)),
         box(SKY, (-4.6, 3.7, -1.45), (2.4, 0.6, 0.1)), rod(RED, (-4.8, 5.2, 0), (1, 1.8, 1)),
         [block(color, (x, y, 0), (2.2, 1.2, 2.4)) for color, x, y in ((ORANGE, 0, 3), (TEAL, 2.5, 3), (BLUE, 5, 3), (GOLD, 1.2, 4.2))])

landmark('Crane', block(ORANGE, (0, 0.5, 0), (2.4, 1, 2.4)), rod(ORANGE, (0, 2.8, 0), (0.5, 4.4, 0.5)), block(CREAM, (0, 4.6, 0), (1.5, 1.3, 1.5)),
         block(ORANGE, (2.6, 5.4, 0), (6.4, 0.4, 0.5)), rod(NIGHT, (5, 4.2, 0), (0.06, 2.2, 0.06)), block(WOOD, (5, 2.7, 0), 1.1))

landmark('Buoy', ball(RED, (0, 0.1, 0), (1, 0.8, 1)), cone(WHITE, (0, 0.7, 0), (0.6, 0.9, 0.6)), ball(GOLD, (0, 1.25, 0), 0.24))

landmark(
    'Wreck', node('Hull', part({'extrude': [[-0.5, 0.56], [-0.4, 0], [0.34, 0], [0.52, 0.6], [0.36, 0.5], [-0.34, 0.44]]}, BARK, ZERO, (10, 4, 3.4)),
                  [box('#7A4A28', (0, 0.5 + 0.55 * i, 0), (7.6 + 0.4 * i, 0.1, 3.5)) for i in range(3)],
                  rod(WOOD, (0.6, 3.6, 0), (0.3, 5.4, 0.3), (0, 0, -6)), rod(WOOD, (0.8, 5, 0), (0.16, 3.6, 0.16), (0, 0, 84)),
                  block(CREAM, (0.8, 3.9, -0.1), (3, 1.9, 0.12), (0, 0, -6)), ball(INK, (0.8, 4, -0.2), (0.8, 0.7, 0.1)),
                  rod(WOOD, (-3.4, 2.6, 0), (0.22, 2.2, 0.22), (0, 0, 14)), at=(0, -0.5, 0), turn=(0, 0, 9)),
    ball(STONE, (-4.8, 0, -1), (3, 1.6, 2.4)), ball(STONE, (4.6, -0.1, 0.8), (2.6, 1.4, 2)), lying('#D9F4FF', 0, 0, 14, 7, level=3))

landmark('PalmIsle', lying('#D9F4FF', 0, 0, 8.6, 7, level=3), lying(SAND, 0, 0, 7.2, 5.6, level=4), ball(SAND, (0, -0.4, 0), (5, 1.4, 3.6)))

landmark('Board', both(lambda side: rod(IRON, (3.4 * side, 1.6, 0), (0.4, 3.2, 0.4))), block(NIGHT, (0, 4, 0), (10, 3, 0.8)),
         box(BLUE, (-2.4, 4, -0.4), (4, 2.2, 0.1)), box(RED, (2.4, 4, -0.4), (4, 2.2, 0.1)),
         [spot(WHITE, (x, 4.4 - 0.8 * i, -0.5), 0.3) for x in (-2.4, 2.4) for i in range(2)], [ball(GOLD, (x, 5.7, 0), 0.5) for x in (-4, -2, 0, 2, 4)])
