"""Landmarks and other large things beyond the fences. Near the far side of a map no more than 4 units of their height
are seen."""
import math


def landmark(name, *parts):
    """Without a shadow, which would cost its share wherever one is near."""
    model('Landmark/' + name,
          node(name, *parts, ModelRenderer={'castShadows': False, 'materials': ['Bundles/Materials/Far']}))


landmark('Windmill', block(CREAM, (0, 1.5, 0), (3.9, 3, 3.9)), block(CREAM, (0, 3.4, 0), (3.2, 2.4, 3.2)),
         cone(RED, (0, 5.3, 0), (4, 1.7, 4)), box(BARK, (0, 0.8, -1.95), (1, 1.6, 0.3)),
         ball(SKY, (0, 2.9, -1.6), (0.7, 0.8, 0.3)),
         turning(16, ball(GOLD, ZERO, 0.6),
                 [node('Sail', box(WHITE, (0.35, 1.9, 0), (0.8, 2.8, 0.06)),
                       box(BARK, (0, 1.6, -0.04), (0.14, 3.4, 0.1)), turn=(0, 0, 90 * i)) for i in range(4)],
                 at=(0, 4.1, -2.1)))

landmark('Manor', block(CREAM, (0, 1.9, 0), (15, 3.8, 4)), block(BRICK, (0, 4.1, 0), (16, 0.7, 5)),
         block(BRICK, (0, 4.9, 0), (13.5, 1, 3.2)), block(CREAM, (0, 2.6, -1.4), (4.4, 5.2, 2.4)),
         part(ROOF, BRICK, (0, 5.1, -1.4), (7.4, 2, 5), (0, 45, 0)), box(BARK, (0, 1.15, -2.6), (1.6, 2.3, 0.2)),
         ball(GOLD, (0.5, 1.1, -2.75), 0.16), ball(SKY, (0, 3.7, -2.6), (1, 1, 0.2)),
         [block(STONE, (0, 0.12 * i, -3.9 + 0.4 * i), (3.4 - 0.4 * i, 0.24, 1)) for i in range(3)],
         [made for x in (-6, -3.7, 3.7, 6)
          for made in (box(SKY, (x, 2.1, -2), (1.1, 1.5, 0.14)), block(LEAF, (x, 1.15, -2.2), (1.5, 0.35, 0.5)),
                       spot(PINK, (x - 0.3, 1.36, -2.3), 0.26), spot(GOLD, (x + 0.3, 1.36, -2.3), 0.26))])

landmark('Wheel',
         both(lambda side: [rod(CREAM, (1.5 * side, 2.7, 0.5), (0.3, 5.8, 0.3), (0, 0, 28 * side)),
                            block(BRICK, (3 * side, 0.3, 0.5), (1.2, 0.6, 1.6))]),
         turning(30, hoop(RED, ZERO, (9, 1.6, 9), ALONG), hoop(CREAM, ZERO, (5, 1.4, 5), ALONG), ball(GOLD, ZERO, 1),
                 [node('Spoke', rod(WHITE, (0, 2.1, 0), (0.14, 4.2, 0.14)),
                       ball((GOLD, SKY, PINK, GREEN)[i % 4], (0, 4.2, -0.3), (1.3, 1.2, 1.2)), turn=(0, 0, 45 * i))
                  for i in range(8)], at=(0, 5.2, 0)))

landmark('BigTop', rod(CREAM, (0, 1.1, 0), (7, 2.2, 7)),
         [cone((RED, WHITE, RED)[i], (0, 2.1 + 2.3 * (1 - size) + 1.15 * size + 0.06 * i, 0),
               (8.4 * size, 2.3 * size, 8.4 * size)) for i, size in enumerate((1, 0.7, 0.4))],
         box(NIGHT, (0, 0.9, -3.45), (1.6, 1.8, 0.3)),
         both(lambda side: box(RED, (1.3 * side, 1.05, -3.3), (0.7, 2.1, 0.3))), rod(WOOD, (0, 4.9, 0), (0.1, 1, 0.1)),
         cone(GOLD, (0.4, 5.2, 0), (0.5, 0.8, 0.06), (0, 0, -90)))

landmark('Lighthouse', ball(STONE, (0, -0.2, 0), (7, 2.4, 6)), ball(STONE, (2.4, -0.2, -1.4), (3.4, 1.6, 3)),
         [rod((WHITE, RED)[i % 2], (0, 1.6 + 1.3 * i, 0), (3 - 0.34 * i, 1.3, 3 - 0.34 * i)) for i in range(4)],
         rod(NIGHT, (0, 6.3, 0), (2.4, 0.3, 2.4)), rod('#FFF0A0', (0, 6.9, 0), (1.2, 1, 1.2)),
         cone(RED, (0, 7.9, 0), (2.2, 1, 2.2)), box(BARK, (0, 1.7, -1.45), (0.8, 1.3, 0.2)))

landmark('Ship', part({'extrude': [[-0.5, 0.5], [-0.42, 0], [0.36, 0], [0.5, 0.5]]}, NIGHT, ZERO, (15, 4.4, 4)),
         block(RED, (0, 0.25, 0), (12.6, 0.5, 3.9)), block(CREAM, (0.3, 2.3, 0), (14, 0.3, 3.6)),
         block(WHITE, (-4.6, 3.4, 0), (3.2, 2, 2.8)), box(SKY, (-4.6, 3.7, -1.45), (2.4, 0.6, 0.1)),
         rod(RED, (-4.8, 5.2, 0), (1, 1.8, 1)),
         [block(color, (x, y, 0), (2.2, 1.2, 2.4))
          for color, x, y in ((ORANGE, 0, 3), (TEAL, 2.5, 3), (BLUE, 5, 3), (GOLD, 1.2, 4.2))])

landmark('Crane', block(ORANGE, (0, 0.5, 0), (2.4, 1, 2.4)), rod(ORANGE, (0, 2.8, 0), (0.5, 4.4, 0.5)),
         block(CREAM, (0, 4.6, 0), (1.5, 1.3, 1.5)), block(ORANGE, (2.6, 5.4, 0), (6.4, 0.4, 0.5)),
         rod(NIGHT, (5, 4.2, 0), (0.06, 2.2, 0.06)), block(WOOD, (5, 2.7, 0), 1.1))

landmark('Buoy', ball(RED, (0, 0.1, 0), (1, 0.8, 1)), cone(WHITE, (0, 0.7, 0), (0.6, 0.9, 0.6)),
         ball(GOLD, (0, 1.25, 0), 0.24))

landmark('Wreck',
         node('Hull',
              part({'extrude': [[-0.5, 0.56], [-0.4, 0], [0.34, 0], [0.52, 0.6], [0.36, 0.5], [-0.34, 0.44]]}, BARK,
                   ZERO, (10, 4, 3.4)),
              [box('#7A4A28', (0, 0.5 + 0.55 * i, 0), (7.6 + 0.4 * i, 0.1, 3.5)) for i in range(3)],
              rod(WOOD, (0.6, 3.6, 0), (0.3, 5.4, 0.3), (0, 0, -6)),
              rod(WOOD, (0.8, 5, 0), (0.16, 3.6, 0.16), (0, 0, 84)),
              block(CREAM, (0.8, 3.9, -0.1), (3, 1.9, 0.12), (0, 0, -6)), ball(INK, (0.8, 4, -0.2), (0.8, 0.7, 0.1)),
              rod(WOOD, (-3.4, 2.6, 0), (0.22, 2.2, 0.22), (0, 0, 14)), at=(0, -0.5, 0), turn=(0, 0, 9)),
         ball(STONE, (-4.8, 0, -1), (3, 1.6, 2.4)), ball(STONE, (4.6, -0.1, 0.8), (2.6, 1.4, 2)),
         lying('#D9F4FF', 0, 0, 14, 7, level=3))

landmark('PalmIsle', lying('#D9F4FF', 0, 0, 8.6, 7, level=3), lying(SAND, 0, 0, 7.2, 5.6, level=4),
         ball(SAND, (0, -0.4, 0), (5, 1.4, 3.6)))

landmark('Board', both(lambda side: rod(IRON, (3.4 * side, 1.6, 0), (0.4, 3.2, 0.4))),
         block(NIGHT, (0, 4, 0), (10, 3, 0.8)), box(BLUE, (-2.4, 4, -0.4), (4, 2.2, 0.1)),
         box(RED, (2.4, 4, -0.4), (4, 2.2, 0.1)),
         [spot(WHITE, (x, 4.4 - 0.8 * i, -0.5), 0.3) for x in (-2.4, 2.4) for i in range(2)],
         [ball(GOLD, (x, 5.7, 0), 0.5) for x in (-4, -2, 0, 2, 4)])

# ---- what tells the corners of a map from each other

landmark('Mushroom', rod(CREAM, (0, 1.1, 0), (2.1, 2.2, 2.1)), rod('#E5D3B4', (0, 1.95, 0), (3.3, 0.2, 3.3)),
         dome(RED, (0, 2, 0), (4.6, 3.8, 4.6)),
         [spot(WHITE,
               (2.24 * math.cos(rise) * math.sin(a), 2 + 1.86 * math.sin(rise), -2.24 * math.cos(rise) * math.cos(a)),
               size, (-90 + 60 * rise, 0, 0))
          for a, rise, size in ((0, 0.5, 0.9), (1.1, 0.4, 0.8), (-1.15, 0.45, 0.85), (0.6, 1, 0.6), (-0.6, 1.05, 0.7),
                                (2.2, 0.7, 0.8), (-2.2, 0.6, 0.7))],
         box(BARK, (0, 0.75, -1), (0.9, 1.5, 0.2)), ball(GOLD, (0.26, 0.75, -1.14), 0.14),
         box(SKY, (0.75, 1.2, -0.78), (0.45, 0.5, 0.2), (0, -42, 0)), ball(RED, (2.4, 0.5, -1.2), (1.1, 0.7, 1.1)),
         rod(CREAM, (2.4, 0.2, -1.2), (0.4, 0.5, 0.4)))

PUMPKIN = [ball(ORANGE, (0, 1.05, 0), (3.1, 2.4, 3.1)),
           *[hoop('#E87A22', (0, 1.05, 0), (3.14, 0.9, 2.44), (90, 60 * i, 0)) for i in range(3)],
           rod(LEAF, (0, 2.35, 0), (0.32, 0.7, 0.32), (0, 0, 12)),
           ball(LEAF, (0.6, 2.15, -0.3), (1, 0.12, 0.6), (0, 20, -14))]
landmark('Pumpkins', node('Large', PUMPKIN, scale=1.25), node('Small', PUMPKIN, at=(2.4, 0, -1.1), scale=0.5),
         lying('#A87446', 0, -0.5, 8, 5, level=2))

landmark('Hives',
         [made for x, z, grown in ((0, 0, 1), (-2.3, -0.6, 0.72), (2.2, -0.9, 0.62))
          for made in [node('Hive', rod(WOOD, (0, 0.25, 0), (2.3, 0.5, 2.3)),
                            [ball((GOLD, '#F2B22E')[i % 2], (0, 0.85 + 0.5 * i, 0), (wide, 0.8, wide))
                             for i, wide in enumerate((2.2, 2.4, 2.1, 1.5, 0.8))],
                            spot(INK, (0, 1.2, -1.14), (0.6, 0.6, 0.2)), at=(x, 0, z), scale=grown)]],
         turning(5,
                 [ball((GOLD, INK)[i % 2],
                       (1.9 * math.sin(i * 1.26), 0.3 * math.sin(i * 2.1), 1.9 * math.cos(i * 1.26)), 0.26)
                  for i in range(5)], at=(0, 2.6, 0), axis=(0, 1, 0)))

for name, color in (('Gold', GOLD), ('Blue', SKY), ('Red', PINK), ('Green', GREEN)):
    landmark('Tower' + name, rod(BRICK, (0, 0.3, 0), (2.9, 0.6, 2.9)), rod(CREAM, (0, 1.8, 0), (2.4, 2.6, 2.4)),
             rod(BRICK, (0, 3.1, 0), (2.8, 0.3, 2.8)), cone(color, (0, 4.1, 0), (3.3, 1.8, 3.3)),
             ball(GOLD, (0, 5.1, 0), 0.36), box(NIGHT, (0, 1.9, -1.16), (0.5, 0.9, 0.16)),
             box(color, (0, 1.3, -1.24), (0.8, 0.16, 0.3)))
    landmark('Lights' + name, rod(IRON, (0, 2.4, 0), (0.3, 4.8, 0.3)),
             block(NIGHT, (0, 5, 0), (2.6, 1.3, 0.4), (25, 0, 0)),
             [spot('#FFF6C4', (x, 5 + y, -0.22 - 0.3 * y), 0.42) for x in (-0.8, 0, 0.8) for y in (-0.28, 0.28)],
             box(color, (0, 3, -0.2), (1.2, 2, 0.08)), box(WHITE, (0, 3, -0.25), (1.2, 0.3, 0.08)))

landmark('Whale', ball('#3F74DE', (0, 0.2, 0), (6.4, 3.4, 3.4)), ball('#E8F4FF', (-0.9, -0.1, -0.5), (4.4, 2.2, 2.9)),
         spot(INK, (-2, 0.75, -1.22), 0.3), spot(WHITE, (-2.05, 0.84, -1.34), 0.1),
         ball('#2F5FC4', (-0.2, 0.1, -1.8), (1.4, 0.3, 0.9), (0, 30, -10)),
         ball('#3F74DE', (3.1, 0.9, 0), (1.9, 0.9, 0.9), (0, 0, 40)),
         both(lambda side: ball('#3F74DE', (3.9, 1.8, 0.6 * side), (0.8, 0.3, 1.4), (0, 30 * side, 20))),
         rod('#BFEAFF', (-0.8, 2.3, 0), (0.2, 1, 0.2)),
         both(lambda side: ball('#D9F4FF', (-0.8 + 0.45 * side, 2.9, 0), (0.8, 0.4, 0.5), (0, 0, -25 * side))),
         lying('#D9F4FF', 0.2, -0.2, 9, 5.4, level=3))

landmark('Submarine', pill(GOLD, (0, 0.5, 0), (2.6, 6.4, 2.6), (0, 0, 90)), rod(GOLD, (0.2, 1.9, 0), (1.5, 1.4, 1.5)),
         rod(ORANGE, (0.2, 2.6, 0), (1.7, 0.2, 1.7)), rod(STEEL, (0.5, 3.1, 0), (0.16, 1.1, 0.16)),
         pill(STEEL, (0.3, 3.6, 0), (0.2, 0.6, 0.2), (0, 0, 90)),
         [made for x in (-1.8, -0.5, 0.8)
          for made in (spot(ORANGE, (x, 0.8, -1.18), (0.86, 0.86, 0.3)),
                       spot('#BFEAFF', (x, 0.8, -1.28), (0.6, 0.6, 0.2)))],
         both(lambda side: block(RED, (3, 0.6 + 0.7 * side, 0), (0.7, 0.9, 0.2))),
         lying('#D9F4FF', 0, -0.1, 9, 4.6, level=3))

landmark('Lookout',
         both(lambda side: [rod(WOOD, (1 * side, 1.2, z), (0.2, 2.6, 0.2), (0, 0, 6 * side)) for z in (-0.8, 0.8)]),
         block(WOOD, (0, 2.2, 0), (2.6, 0.2, 2.4)), block(WHITE, (0, 2.9, 0.4), (2, 1.3, 1.4)),
         box(SKY, (0, 3, -0.34), (1.2, 0.6, 0.1)), part(ROOF, RED, (0, 3.5, 0.3), (3.8, 1.1, 3.6), (0, 45, 0)),
         hoop(RED, (0, 2.35, -1.3), (0.8, 0.6, 0.8), ALONG),
         [box(WOOD, (0, 0.4 + 0.45 * i, -1.15 + 0.1 * i), (0.9, 0.1, 0.2)) for i in range(4)])

landmark('Totem',
         [block(color, (0, 0.6 + 1.15 * i, 0), (1.7 - 0.12 * i, 1.2, 1.5 - 0.12 * i))
          for i, color in enumerate((TEAL, ORANGE, PURPLE))],
         [made for i in range(3)
          for made in (*both(lambda side: [spot(WHITE, (0.36 * side, 0.75 + 1.15 * i, -0.74 + 0.06 * i), 0.42),
                                           spot(INK, (0.34 * side, 0.75 + 1.15 * i, -0.9 + 0.06 * i), 0.2)]),
                       box((CREAM, RED, GOLD)[i], (0, 0.3 + 1.15 * i, -0.74 + 0.06 * i), (0.9, 0.2, 0.1)))],
         both(lambda side: block(GOLD, (1.2 * side, 3.1, 0), (1.2, 0.5, 0.2), (0, 0, 24 * side))),
         cone(RED, (0, 3.9, 0), (1.1, 0.7, 1.1)))

landmark('Surfboards',
         [made for x, color, band, lean in ((-1.1, PINK, WHITE, 9), (0, SKY, GOLD, 0), (1.1, GOLD, RED, -9))
          for made in [node('Board', ball(color, (0, 1.5, 0), (0.9, 3.2, 0.16), outline=False),
                            box(band, (0, 1.5, 0), (0.2, 2.7, 0.18)), at=(x, 0, 0), turn=(8, 0, lean))]])

landmark('Castle',
         [made for x, z, high, color in ((-1.2, 0, 1.6, RED), (1.2, 0, 1.6, SKY), (0, 0.7, 2.5, GOLD))
          for made in (rod('#D9A45C', (x, high / 2, z), (1.3, high, 1.3)),
                       rod('#E8BC78', (x, high, z), (1.5, 0.24, 1.5)), cone(color, (x, high + 0.6, z), (1.3, 1, 1.3)))],
         block('#D9A45C', (0, 0.5, -0.1), (2.6, 1, 1)), spot(BARK, (0, 0.3, -0.62), (0.6, 0.9, 0.1)))

landmark('IceCream', cone('#E0A458', (0, 1.3, 0), (2.2, 2.8, 2.2), (180, 0, 0)),
         [ball(color, place, 2)
          for color, place in ((PINK, (-0.65, 3, 0)), ('#BFF0DC', (0.65, 3, 0.1)), (CREAM, (0, 4, 0)))],
         ball(RED, (0, 5.1, 0), 0.6), rod(BRICK, (0, 0.15, 0), (2.2, 0.3, 2.2)))

landmark('Candies', [made for x, z, high, color in ((0, 0, 3, RED), (-1.7, -0.4, 2.1, TEAL), (1.6, -0.5, 2.3, PURPLE))
                     for made in (rod(WHITE, (x, high / 2, z), (0.2, high, 0.2)),
                                  rod(color, (x, high + 0.6, z), (2, 0.4, 2), ALONG),
                                  rod(WHITE, (x, high + 0.6, z), (1.4, 0.44, 1.4), ALONG),
                                  rod(color, (x, high + 0.6, z), (0.8, 0.48, 0.8), ALONG))])

landmark('Balloons', block(WOOD, (0, 0.4, 0), (1.3, 0.8, 1.3)),
         [made
          for i, (x, y, color) in enumerate(((-1.2, 3.6, RED), (0, 4.4, GOLD), (1.2, 3.7, SKY), (-0.5, 3, GREEN),
                                             (0.6, 2.8, PINK)))
          for made in (ball(color, (x, y, 0.3 * (i % 2)), (1.2, 1.4, 1.2)),
                       rod(INK, (x / 2, y / 2 + 0.2, 0), (0.04, y - 1, 0.04), (0, 0, -14 * x)))])

# ---- around the observatory's lawn, where it is night

DOME = '#7F8CF0'
landmark('Observatory', rod(CREAM, (0, 1, 0), (6, 2, 6)), rod('#B9C0EC', (0, 2, 0), (6.4, 0.4, 6.4)),
         dome(DOME, (0, 2.1, 0), (5.8, 4, 5.8)),
         node('Slit', box(NIGHT, (0, 0, 1.7), (1.5, 0.5, 2.6)), rod(GOLD, (0, 0.1, 2), (0.9, 2.2, 0.9)),
              rod(RED, (0, 1.3, 2), (1.2, 0.6, 1.2)), rod('#BFEAFF', (0, 1.6, 2), (0.9, 0.1, 0.9)), at=(0, 2.4, 0),
              turn=(-62, 0, 0)),
         box(BARK, (0, 0.8, -3), (1.1, 1.6, 0.2)),
         both(lambda side: ball('#FFE9A0', (1.75 * side, 1.2, -2.4), (0.7, 0.9, 0.3), (0, -36 * side, 0))))

landmark('Telescope',
         [rod(WOOD, (0.75 * math.sin(a), 1, 0.75 * math.cos(a)), (0.2, 2.3, 0.2),
              (-20 * math.cos(a), 0, 20 * math.sin(a))) for a in (0, 2.1, 4.2)],
         node('Tube', rod(RED, ZERO, (1, 2.6, 1)), rod(GOLD, (0, 1.5, 0), (1.3, 0.7, 1.3)),
              rod('#BFEAFF', (0, 1.8, 0), (1.1, 0.16, 1.1)), rod(GOLD, (0, -1.5, 0), (0.6, 0.6, 0.6)), at=(0, 2.5, 0),
              turn=(0, 0, 56)))

landmark('Rocket',
         part({'turn': [[0, 0], [0.32, 0], [0.5, 0.35], [0.42, 0.8], [0.3, 1], [0, 1]]}, CREAM, (0, 0.6, 0),
              (2.2, 2.6, 2.2)),
         cone(RED, (0, 3.8, 0), (1.5, 1.3, 1.5)), ball(GOLD, (0, 2, -0.9), (1, 1, 0.4)),
         ball(SKY, (0, 2, -1.04), (0.7, 0.7, 0.3)),
         [node('Fin', block(RED, (0, 0.8, 1.1), (0.24, 1.5, 1.1), (18, 0, 0)), turn=(0, a, 0)) for a in (60, 180, 300)])

landmark('Planet', rod(STONE, (0, 0.2, 0), (2, 0.4, 2)), rod(STEEL, (0, 0.7, 0), (0.3, 0.8, 0.3)),
         ball(ORANGE, (0, 2.2, 0), 2.6), hoop('#FFD9A0', (0, 2.2, 0), (4.6, 1, 4.6), (14, 0, 20)),
         ball('#FFC46B', (0, 2.45, 0), (2.64, 0.5, 2.64)))
