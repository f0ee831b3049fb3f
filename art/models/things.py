"""Weapons, with their grip at the origin, and whatever else lies or stands in a match."""
import math

ACROSS = (0, 0, 90)


def blade_trail(reach):
    return node('Trail',
                WeaponTrail={'base': [0, 0, 0.3], 'tip': [0, 0, reach + 0.25], 'maxFrame': 6, 'color': '#7FE0FF'})


def hammer(head, ends, shaft):
    return [rod(shaft, (0, 0, 0.3), (0.09, 0.85, 0.09), ALONG), rod(head, (0, 0, 0.75), (0.38, 0.46, 0.38)),
            *both(lambda end: rod(ends, (0, 0.25 * end, 0.75), (0.42, 0.1, 0.42))), blade_trail(1)]


model('Weapon/311', thing('Model', hammer(RED, STEEL, WOOD)))

# Of two lollipops and a roll of striped candy.
model('Weapon/6700',
      thing('Model', rod(WHITE, (0, 0, 0.3), (0.1, 0.85, 0.1), ALONG),
            [rod(PINK, (0, 0, 0.02 + 0.2 * i), (0.105, 0.09, 0.105), ALONG, False) for i in range(4)],
            rod('#FFC2DC', (0, 0, 0.78), (0.34, 0.5, 0.34)),
            [rod(PINK, (0, y, 0.78), (0.345, 0.07, 0.345), outline=False) for y in (-0.13, 0, 0.13)],
            both(lambda end: [rod(PINK, (0, 0.29 * end, 0.78), (0.6, 0.13, 0.6)),
                              rod(WHITE, (0, 0.3 * end, 0.78), (0.15, 0.16, 0.15), outline=False),
                              *[box(WHITE, (0, 0.295 * end, 0.78), (0.085, 0.14, 0.56), (0, 60 * i, 0), False)
                                for i in range(3)]]),
            blade_trail(1)))
model('Weapon/312', thing('Model', block(ORANGE, (0, -0.05, 0), (0.12, 0.3, 0.14)),
                          pill(GOLD, (0, 0.14, 0.2), (0.24, 0.62, 0.24), ALONG),
                          rod(PINK, (0, 0.14, 0.54), (0.32, 0.14, 0.32), ALONG), ball(SKY, (0, 0.33, 0.08), 0.24)))
model('Weapon/313',
      thing('Model', node('Lid', dome(STEEL, ZERO, (0.95, 0.3, 0.95), ALONG), hoop(IRON, ZERO, (1, 0.4, 1), ALONG),
                          ball(ORANGE, (0, 0, 0.2), 0.2), at=(0, 0.05, 0.15), turn=(35, 0, 0))))
model('Weapon/314',
      thing('Model', rod(STEEL, (0, 0, 0.05), (0.26, 0.3, 0.26), ALONG),
            node('FlyPart', ball(RED, (0, 0, 0.42), (0.48, 0.44, 0.54)), ball(RED, (-0.22, 0.06, 0.34), 0.22),
                 hoop(WHITE, (0, 0, 0.2), (0.38, 0.5, 0.38), ALONG))))
model('Weapon/315',
      thing('Model', rod(PURPLE, (0, 0, 0.3), (0.09, 0.85, 0.09), ALONG), ball(GOLD, (0, 0, 0.85), (0.3, 0.16, 0.3)),
            [node('Point', cone(GOLD, (0, 0, 0.2), (0.2, 0.24, 0.14), ALONG), at=(0, 0, 0.85), turn=(0, 72 * i, 0))
             for i in range(5)]))
model('Weapon/332',
      thing('Model', ball(WHITE, ZERO, 0.6),
            [spot(NIGHT, tuple(0.235 * side * (axis == i) for i in range(3)),
                  tuple(0.15 if axis == i else 0.26 for i in range(3))) for axis in range(3) for side in (-1, 1)]))

# The same airship as it crosses a map with a supply: its nose points along the x axis, and it is smaller.
model('Other/Courier', node('Courier', use('Other/710', turn=(0, 90, 0), scale=0.6)))


def belt(width, high):
    """With cartridges all round."""
    return [hoop(BARK, (0, high, 0), (width, width * 1.2, width * 0.96))] + [
        node('Cartridge', pill(GOLD, (0, high, width * 0.48), (0.11, 0.24, 0.11)), turn=(0, 40 * i, 0))
        for i in range(9)]


# What can be picked up lies around 0.3 above the ground.
for name, parts in {
    'Item/560': [ball(WOOD, (0, 0.3, 0), (0.7, 0.4, 0.46))] +
                [spot(CREAM, (x, 0.46, 0), (0.07, 0.08, 0.28)) for x in (-0.15, 0, 0.15)],
    'Item/561': [block(LEAF, (0, 0.22, 0), (0.6, 0.36, 0.4))] +
                [pill(GOLD, (x, 0.44, 0), (0.12, 0.32, 0.12)) for x in (-0.16, 0, 0.16)],
    'Item/562': both(lambda side: ball(GREEN, (0.16 * side, 0.34, 0), (0.3, 0.55, 0.12), (25, 0, -35 * side))),
    'Item/500': [ball(PINK, (0, 0.2, 0), 0.2)],
    'Item/501': [block(PINK, (0, 0.22, 0), 0.28)],
    'Item/503': [ball(WOOD, (0, 0.2, 0), 0.2)],
    'Item/504': [ball(WOOD, (0, 0.22, 0), (0.42, 0.28, 0.32)), spot(CREAM, (0, 0.34, 0), (0.07, 0.06, 0.2))],
    'Item/506': [rod(GOLD, (0, 0.3, 0), (0.4, 0.08, 0.4), ALONG)],
    'Item/507': [ball(BARK, (0, 0.25, 0), (0.46, 0.44, 0.46)), cone(BARK, (0, 0.52, 0), (0.3, 0.2, 0.3), (180, 0, 0)),
                 hoop(GOLD, (0, 0.45, 0), (0.24, 0.3, 0.24))],
    'Item/505': [ball(PINK, (0, 0.3, 0), 0.32)] +
                both(lambda side: cone(WHITE, (0.23 * side, 0.3, 0), (0.24, 0.2, 0.24), (0, 0, 90 * side))),
    'Item/563': [cone(RED, (0.06, 0.3, 0), (0.28, 0.6, 0.28), (0, 0, -115)), ball(LEAF, (-0.22, 0.43, 0), 0.26)],
    'Accessory/1009': [ball(NIGHT, (0, 0.32, 0), 0.6), rod(STEEL, (0, 0.64, 0), (0.18, 0.14, 0.18)),
                       spot(GOLD, (0, 0.78, 0), 0.16)],
    'Accessory/1010': both(lambda side: [pill(RED, (0.1 * side, 0.3, -0.15), (0.1, 0.45, 0.1), (90, -20 * side, 0)),
                                         cone(STEEL, (0.06 * side, 0.3, 0.2), (0.14, 0.3, 0.1), ALONG)]),
    'Accessory/1020': [part({'turn': [[0, -0.6], [0.5, 0.1], [0.3, 0.4], [0, 0.4]], 'sides': 6}, TEAL, (0, 0.42, 0),
                            0.6)],
    'Accessory/9001': belt(0.8, 0.3),
    'Accessory/9002': both(lambda side: [block(PINK, (0.18 * side, 0.26, 0), (0.22, 0.24, 0.44))] +
                           [rod(GOLD, (0.18 * side, 0.08, z), (0.15, 0.2, 0.15), ACROSS) for z in (-0.13, 0.13)]),
    # What is seen of some of it on who wears it. The belt fits a body that is 1 wide.
    'Effect/Belt': belt(1.02, 0),
    'Effect/Skate': [block(PINK, (0, 0.01, 0), (0.34, 0.24, 0.48))] +
                    [rod(GOLD, (0, -0.06, z), (0.15, 0.2, 0.15), ACROSS) for z in (-0.13, 0.13)],
    'Effect/Gem': [part({'turn': [[0, -0.6], [0.5, 0.1], [0.3, 0.4], [0, 0.4]], 'sides': 6}, TEAL, (0, 0.45, 0.75),
                        0.45)],
    'Other/710': [ball(RED, (0, 1.8, 0), (3, 2.6, 6)), hoop(WHITE, (0, 1.8, 0), (3.2, 2, 2.8), ALONG),
                  block(WOOD, ZERO, (1.4, 0.9, 2.4)), block(GOLD, (0, 1.8, -3), (3, 0.16, 1.1)),
                  block(GOLD, (0, 1.8, -3), (0.16, 2.6, 1.1))],
    'Other/720': both(lambda side: block(CREAM, (1.1 * side, 1.2, 0), (0.45, 2.4, 0.45))) +
                 [block(GREEN, (0, 2.5, 0), (3, 0.5, 0.6)), patch(GREEN, (0, 0.03, 0), 1.8, mesh='Disc')],
    'Grass/1800': [ball(color, (x, 0.35, z), (1.7, 1.4, 1.7))
                   for color, x, z in ((LEAF, 0, 1.1), (GREEN, 1.1, 0.35), (LEAF, 0.7, -0.95), (GREEN, -0.7, -0.95),
                                       (LEAF, -1.1, 0.35), (GREEN, 0, 0))],
    # Sown in a match: a low bush with flowers.
    'Grass/1801': [ball(color, (x, 0.3, z), (1.5, 1.1, 1.5)) for color, x, z in (
        ('#9BE05A', 0, 0.8), (LEAF, 0.8, 0), ('#9BE05A', 0, -0.8), (LEAF, -0.8, 0))] +
                  [ball(PINK, (x, 0.78, z), 0.24) for x, z in ((0.75, 0.35), (-0.7, 0.3), (0.1, -0.7), (0.05, 0.95))],
    'Fixture/1900': [block(WOOD, (0, 0.5, 0), 1), box(BARK, (0, 0.5, 0), (1.03, 1.03, 0.2), outline=False),
                     box(BARK, (0, 0.5, 0), (0.2, 1.04, 1.03), outline=False)],
    'WeaponSpawn/1500': [rod(STEEL, (0, 0.05, 0), (1.5, 0.1, 1.5)), patch(GOLD, (0, 0.11, 0), 1.2, mesh='Ring')],
    'Store/1610': [rod(TEAL, (0, 0.06, 0), (1.6, 0.12, 1.6)), patch(WHITE, (0, 0.13, 0), 1.2, mesh='Ring')],
}.items():
    model(name, thing('Model', parts))

# The bomb's sites. Their letters lie on the ground.
for class_id, letter in ((1030, 'A'), (1031, 'B')):
    model(f'Region/{class_id}',
          thing('Model', patch(RED, (0, 0.03, 0), 6, mesh='Ring'),
                node('Letter', at=(0, 0.05, 0), turn=(90, 0, 0),
                     TextMesh={'text': letter, 'size': 3.4, 'color': RED, 'outlineWidth': 0.04, 'outline': '#FFF3E0'})))

for class_id, color in ((1600, ORANGE), (1601, BLUE), (1602, RED)):
    model(f'Store/{class_id}',
          thing('Model', block(WOOD, (0, 0.4, 0), (2, 0.8, 1)),
                both(lambda side: rod(BARK, (0.9 * side, 1.3, 0), (0.12, 1.2, 0.12))),
                [block((color, WHITE)[i % 2], (0.46 * (i - 2), 1.95, 0), (0.46, 0.24, 1.4)) for i in range(5)],
                [ball(fruit, (0.5 * (i - 1), 0.94, 0), 0.32) for i, fruit in enumerate((RED, GOLD, GREEN))]))

model('Other/700', node('Model', at=(0, 0.8, 0), scale=2, MeshRenderer={
    'mesh': 'Sphere', 'castShadows': False, 'materials': [{'shader': 'Transparent', '_Color': '#A8E6FF70'}]}))

model('Other/Cup', thing('Cup', rod(NIGHT, (0, 0.2, 0), (1.4, 0.4, 1.4)), cone(GOLD, (0, 0.85, 0), 0.9),
                         dome(GOLD, (0, 2.1, 0), (1.5, 2, 1.5), (180, 0, 0)),
                         both(lambda side: hoop(GOLD, (0.75 * side, 1.7, 0), (0.7, 0.6, 0.7), ALONG))))

# One of each further kind.
for name, parts in {
    'Weapon/327': [block(RED, (0, 0.42, 0), (1, 0.8, 0.8)), box(WHITE, (0, 0.42, 0), (1.03, 0.22, 0.83), outline=False),
                   box(WHITE, (0, 0.42, 0), (0.22, 0.83, 0.83), outline=False),
                   rod(STEEL, (0, 0.88, 0), (0.12, 0.4, 0.12), ACROSS)],
    'Weapon/340': [ball(ORANGE, (0, 0, 0.35), (0.6, 0.6, 0.55)), rod(BARK, (0, 0, 0.7), (0.4, 0.16, 0.4), ALONG)],
    'Weapon/341': [rod(WOOD, (0, 0.3, 0), (1, 1.1, 1))] + [hoop(IRON, (0, y, 0), (1.08, 0.4, 1.08)) for y in (0, 0.6)],
    'Weapon/342': [block(BARK, (0, 0, 0.1), (0.14, 0.26, 0.6)), rod(IRON, (0, 0.08, 0.7), (0.1, 0.9, 0.1), ALONG),
                   rod(SKY, (0, 0.24, 0.3), (0.14, 0.34, 0.14), ALONG)],
    'Weapon/344': [pill(GREEN, (0, 0.1, 0.2), (0.3, 0.7, 0.3), ALONG),
                   node('FlyPart', dome(RED, ZERO, 0.4, (-90, 0, 0)),
                        node('CatchSlot', at=(0, -0.6, 0.4), turn=(0, 180, 0)), at=(0, 0.1, 0.75))],
    'Weapon/345': [rod(BARK, ZERO, (0.09, 0.3, 0.09), ALONG), block(GOLD, (0, 0, 0.18), (0.1, 0.4, 0.08)),
                   pill(STEEL, (0, 0, 0.65), (0.06, 1, 0.2), ALONG), blade_trail(1.15)],
    'Weapon/346': [rod(WOOD, (0, 0, 0.3), (0.08, 0.9, 0.08), ALONG), hoop(GOLD, (0, 0, 1.05), (0.7, 0.3, 0.7)),
                   dome(WHITE, (0, 0, 1.05), 0.6, (180, 0, 0)), node('CatchSlot', at=(0, 0, 1.05)), blade_trail(1.15)],
    'Weapon/347': [node('FlyPart', ball(GOLD, (0, 0, 0.5), (0.34, 0.32, 0.5)),
                        [box(NIGHT, (0, 0, 0.4 + 0.16 * i), (0.35, 0.33, 0.06), outline=False) for i in (0, 1)],
                        both(lambda side: ball(WHITE, (0.2 * side, 0.2, 0.45), (0.3, 0.06, 0.2), (0, 0, 25 * side))),
                        both(lambda side: spot(INK, (0.08 * side, 0.06, 0.72), 0.07))),
                   rod(WHITE, (0, 0, 0.05), (0.1, 0.5, 0.1), ALONG), box(RED, (0, 0.02, 0.26), (0.3, 0.08, 0.08)),
                   box(RED, (0, 0.02, 0.26), (0.08, 0.08, 0.3))],
    'Weapon/348': [rod(RED, (0, 0, 0.35), (0.24, 0.6, 0.24), ALONG),
                   *[rod(GOLD, (0, 0, z), (0.26, 0.06, 0.26), ALONG) for z in (0.12, 0.58)],
                   cone(GOLD, (0, 0, 0.75), (0.24, 0.2, 0.24), ALONG),
                   rod(BARK, (0, 0, -0.05), (0.05, 0.3, 0.05), ALONG)],
    'Item/575': [cone(TEAL, (0, 0.28, 0), (0.55, 0.5, 0.55)), rod(WHITE, (0, 0.5, 0), (0.16, 0.16, 0.16)),
                 ball(WOOD, (0, 0.62, 0), 0.18), ball(PINK, (0.14, 0.2, 0.18), 0.14)],
    'Item/570': [block(GOLD, (0, 0.3, 0), 0.45), box(RED, (0, 0.3, 0), (0.47, 0.47, 0.1), outline=False)],
    'Item/571': [rod(IRON, (0, 0.06, 0), (0.7, 0.12, 0.7)), dome(RED, (0, 0.12, 0), 0.3)],
    'Item/572': [ball(PURPLE, (0, 0.25, 0), 0.45), rod(WOOD, (0, 0.52, 0), 0.16)],
    'Item/573': [cone(SKY, (0, 0.3, 0), 0.5, ALONG)],
    'Item/574': [block(SKY, (0, 0.25, 0), (0.6, 0.35, 0.6)), dome(RED, (0, 0.42, 0), 0.3)],
    'Item/576': [ball(WOOD, (0, 0.24, 0), (0.5, 0.48, 0.5)), cone(LEAF, (-0.1, 0.6, 0), (0.14, 0.3, 0.14), (0, 0, 25)),
                 cone(GREEN, (0.1, 0.6, 0), (0.14, 0.3, 0.14), (0, 0, -25))],
    'Accessory/9010': [dome(STEEL, (0, 0.15, 0), 0.65), hoop(IRON, (0, 0.15, 0), (0.72, 0.3, 0.72))],
    'Fixture/1910': [block(STEEL, (0, 0.5, 0), (2, 1, 0.6))],
    'Fixture/1911': [rod(RED, (0, 0.5, 0), (0.85, 1, 0.85)), hoop(GOLD, (0, 0.5, 0), (0.92, 0.5, 0.92))],
    'Fixture/1912': [rod(IRON, (0, 0.7, 0), (0.16, 1.4, 0.16)), ball(GOLD, (0, 1.55, 0), 0.5)],
    'GameToy/1700': [ball(WHITE, (0, 0.4, 0), 0.85), ball(WHITE, (0, 1, 0), 0.55),
                     cone(ORANGE, (0, 1, 0.36), (0.1, 0.25, 0.1), ALONG)],
    'Other/740': [rod(IRON, (0, 0.3, 0), (1.1, 0.3, 1.1)), dome(RED, (0, 0.45, 0), (0.9, 1, 0.9))] +
                 [node('Spike', cone(STEEL, (0, 0.3, 0.7), (0.26, 0.4, 0.26), ALONG), turn=(0, 45 * i, 0))
                  for i in range(8)],
    'GameToy/5900': [cone(GOLD, (0, 0.75, 0.35), (0.8, 0.85, 0.8), (-90, 0, 0)),
                     rod(GOLD, (0, 0.75, -0.3), (0.18, 0.9, 0.18), ALONG), ball(RED, (0, 0.75, -0.8), 0.5),
                     hoop(GOLD, (0, 0.5, -0.2), (0.55, 0.5, 0.55), ACROSS),
                     rod(BARK, (0, 0.12, -0.2), (0.7, 0.24, 0.7))],
    'Other/741': [ball(IRON, (0, 0.7, 0), 1.4)],
    'Other/742': [pill(RED, (0, 0.9, 0), (0.7, 1.4, 0.7)), rod(IRON, (0, 0.08, 0), (0.9, 0.16, 0.9))],
    'Other/743': [rod(WHITE, (0, 0.15, 0), (1.2, 0.25, 1.2)), dome(SKY, (0, 0.27, 0.2), 0.4)],
    # Stuck, it goes through a hat, and both its ends stand out.
    'Other/744': [rod(WOOD, ZERO, (0.07, 1.4, 0.07), ALONG), cone(STEEL, (0, 0, 0.8), (0.2, 0.28, 0.2), ALONG),
                  block(RED, (0, 0, -0.6), (0.05, 0.26, 0.3)), block(RED, (0, 0, -0.6), (0.26, 0.05, 0.3)),
                  node('Trail', at=(0, 0, -0.7),
                       TrailRenderer={'time': 0.12, 'startWidth': 0.14, 'endWidth': 0, 'startColor': WHITE,
                                      'endColor': WHITE + '00'})],
    'Region/1043': [rod(IRON, (0, 0.45, 0), (0.8, 0.9, 0.8)), dome(STEEL, (0, 0.9, 0), (0.9, 0.3, 0.9))],
    'Region/1044': [cone(RED, (0, 3, 0), (4, 1.2, 4))],
    'Portal/1100': [hoop(PURPLE, (0, 1, 0), (2, 1, 2), ALONG),
                    patch(SKY, (0, 1, 0), 1.7, mesh='Disc', turn=(-90, 0, 0))],
    'Operate/1200': [block(IRON, (0, 0.2, 0), (0.6, 0.4, 0.6)), rod(STEEL, (0, 0.65, 0), (0.08, 0.6, 0.08)),
                     ball(RED, (0, 1, 0), 0.26)],
    'Operate/1201': [block(SKY, (0, 0.34, 0), (1.3, 0.12, 1.3)),
                     *[hoop(STEEL, (0, y, 0), (0.7, 0.4, 0.7)) for y in (0.08, 0.2)],
                     patch(WHITE, (0, 0.41, 0), 0.8, mesh='Ring')],
    'Operate/1202': [rod(WOOD, (0, 1.2, 0), (0.2, 2.4, 0.2)), ball(GOLD, (0, 2.4, 0), 0.3),
                     rod(BARK, (0, 1.9, 0.5), (0.06, 1.3, 0.06), (50, 0, 0)),
                     hoop(RED, (0, 1.4, 1), (0.4, 0.5, 0.4), ALONG)],
    'Operate/1203': [rod(STEEL, (0, 0.35, 0), (0.14, 0.7, 0.14)),
                     block(PURPLE, (0, 0.8, 0), (0.8, 0.2, 0.5), (-20, 0, 0)),
                     *[ball(color, (x, 0.93, 0), 0.14) for color, x in ((RED, -0.22), (GOLD, 0), (GREEN, 0.22))],
                     rod(IRON, (0.34, 1.1, 0), (0.04, 0.5, 0.04))],
}.items():
    model(name, thing('Model', parts))

# While the parameter "full" is set, its plunger is drawn out and its barrel is pink.
filled = {'juice': ('Juice:scale', 0, lambda share: max(share, 0.001)),
          'out': ('Plunger:position', 0, lambda out: (0, 0, -out))}
model('Weapon/343', thing(
    'Model', rod(TEAL, (0, 0, 0.35), (0.28, 0.6, 0.28), ALONG), cone(STEEL, (0, 0, 0.85), (0.08, 0.4, 0.08), ALONG),
    node('Plunger', rod(WHITE, ZERO, (0.4, 0.06, 0.4), ALONG), rod(WHITE, (0, 0, 0.15), (0.1, 0.3, 0.1), ALONG)),
    node('Juice', rod(PINK, (0, 0, -0.27), (0.36, 0.54, 0.36), ALONG), at=(0, 0, 0.62)),
    Animator={'table': {
        'states': {'empty': state(filled, {0: {'juice': 0, 'out': 0}}, next=[{'to': 'full', 'when': 'full'}]),
                   'full': state(filled, {0: {'juice': 0, 'out': 0}, 0.25: {'juice': 1, 'out': 0.25}},
                                 next=[{'to': 'empty', 'when': '!full'}])}}}))

# Its string is drawn while the parameter "draw" is set.
drawn = {'back': ('String:position', 0, lambda back: (0, 0, -back))}
shaken = {'turn': ('String:rotation', 0, lambda turn: (0, 0, turn))}
model('Weapon/349', thing(
    'Model',
    node('String', both(lambda side: rod(WHITE, (0, 0.2 * side, 0.14), (0.03, 0.42, 0.03), (12 * side, 0, 0)))),
    both(lambda side: pill(WOOD, (0, 0.26 * side, 0.3), (0.09, 0.5, 0.09), (-35 * side, 0, 0))),
    rod(RED, (0, 0, 0.38), (0.12, 0.2, 0.12)),
    Animator={'table': {
        'states': {'idle': state(drawn, {0: {'back': 0}}, next=[{'to': 'draw', 'when': 'draw'}]),
                   'draw': state(drawn, {0: {'back': 0}, 0.25: {'back': 0.2}}, next=[{'to': 'idle', 'when': '!draw'}]),
                   'damage': state(shaken, {0: {'turn': 0}, 0.04: {'turn': 14}, 0.1: {'turn': -14}, 0.16: {'turn': 0}},
                                   next=[{'to': 'idle'}])}}}))


def flat(color, x, z, width, depth=None, level=0, mesh='Plane', turn=0):
    """What lies on the ground of a map, above its own patches."""
    return patch(color, (x, 0.012 + 0.003 * level, z), width, depth, mesh, (0, turn, 0))


def flowing(name, tracks, *children, **more):
    return node(name, *children, Animator={'table': {'states': {'flow': {'tracks': tracks, 'loop': True}}}}, **more)


# A stream that runs ahead out of one drain into another, between banks.
model('Region/1042',
      thing('Model', flat('#C9A66B', 0, 0, 3, 12.8), flat('#2E7FD0', 0, 0, 2.5, 12, 1),
            flat('#4FA9F2', 0, 0, 1.8, 12, 2), both(lambda side: flat('#BFEAFF', 1.2 * side, 0, 0.12, 12, 2)),
            flowing('Flow', {'Water:position': [[0, ZERO], [1.6, [0, 0, 2]]]},
                    node('Water',
                         [flat(WHITE, 0.3 * side, z, 0.2, 0.9, 3, turn=-45 * side) for z in range(-6, 5, 2)
                          for side in (-1, 1)],
                         [flat('#BFEAFF', x, z + shift, 0.1, 0.8, 3) for z in range(-6, 5, 2)
                          for x, shift in ((-0.8, 0.3), (0.85, -0.5), (0.95, 0.6))])),
            [made for end in (-1, 1)
             for made in (flat(STEEL, 0, 6 * end, 2.9, 1.7, 4),
                          *[flat(NIGHT, x, 6 * end, 0.2, 1.1, 5) for x in (-0.9, -0.45, 0, 0.45, 0.9)])],
            [block(STEEL, (1.5 * side, 0.06, z), (0.4, 0.24, 0.6), (0, 20 * z, 0)) for side in (-1, 1)
             for z in (-4.6, -1.5, 1.2, 4.4)]))

# A pit: its far wall is seen, the ground is lost in the dark, and something in it blinks.
model('Region/1040', thing(
    'Model', flat('#A87B4C', 0, 0, 4.5, mesh='Disc'), flat('#6E4630', 0, 0, 4, level=1, mesh='Disc'),
    flat('#4A3040', 0, -0.22, 3.5, level=2, mesh='Disc'), flat(INK, 0, -0.4, 3.1, level=3, mesh='Disc'),
    [block(STEEL, (2.16 * math.sin(i * 0.7), 0.04, 2.16 * math.cos(i * 0.7)), (0.5, 0.22, 0.34), (0, i * 40, 0))
     for i in range(9)],
    flowing('Dweller',
            {'Eyes:scale': [[0, 1], [2.6, 1], [2.66, [1, 1, 0.05]], [2.76, 1], [4, 1], [4.06, [1, 1, 0.05]], [4.16, 1],
                            [5, 1]],
             'Eyes:position': [[0, [-0.3, 0, 0]], [1.2, [-0.3, 0, 0]], [1.5, [0.35, 0, 0.1]], [3.4, [0.35, 0, 0.1]],
                               [3.7, [-0.3, 0, 0]], [5, [-0.3, 0, 0]]]},
            node('Eyes', both(lambda side: [flat('#FFF0A0', 0.27 * side, 0, 0.36, 0.46, 4, 'Disc'),
                                            flat(INK, 0.25 * side, -0.05, 0.15, 0.24, 5, 'Disc')])), at=(0, 0, -0.5))))

# One cell of high grass: pointed leaves that lean out of one foot.
mesh('Leaf', {'turn': [[0, 0], [0.2, 0.04], [0.34, 0.26], [0.3, 0.52], [0, 1]], 'sides': 7})
model('Terrain/HighGrass',
      node('Leaves',
           [part('Bundles/Meshes/Leaf', color, (0.5 * x, 0, 0.5 * z), (wide, high, wide * 0.7),
                 (22 * z, 40 * x, -26 * x), False)
            for color, x, z, wide, high in (('#3FA24B', -0.62, 0.5, 0.8, 1), ('#3FA24B', 0.66, 0.44, 0.8, 1.05),
                                            ('#5CBF52', -0.7, -0.4, 0.78, 0.9), ('#5CBF52', 0.6, -0.52, 0.8, 0.85),
                                            ('#86D95F', 0, 0, 0.95, 1.3))]))
