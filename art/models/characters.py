"""The four heroes, their skins, and the monsters. A skin is other colours and another hat."""


def character(class_id, head, hand, foot, wide=0.5, scale=1, arrow=1.1):
    """`head` is all of the body, counted from 0.15 above the ground. What hangs on his back is as much larger as he is
    wider. `arrow` is how high one sticks in him: on his axis, as it comes from any side."""
    def arm(name, side):
        grip = node('Weapon_' + name, at=(0, 0, 0.03), turn=(-35, 20 * side, 0))
        hand_and_grip = node('Hand' + name, hand(side), grip, at=((wide + 0.1) * side, 0, 0.12))
        return node('Arm' + name, hand_and_grip, at=(0, 0.42, 0))
    body = node('Body', node('Head', head, node('ArrowSlot', at=(0, arrow, 0)), BoneScaler={}), arm('R', 1),
                arm('L', -1), node('Back', at=(0, 0.55, -wide), scale=wide / 0.5),
                node('CatchCharacterSlot', at=(0, 1.4, 0)), at=(0, -0.45, 0))
    feet = [node('Foot' + name, foot(side), at=(wide * 0.48 * side, -0.51, 0.06))
            for name, side in (('R', 1), ('L', -1))]
    hip = node('Hip', body, feet, at=(0, 0.6 * scale, 0), scale=scale)
    model(f'Character/{class_id}', thing('Model', hip, Animator={'table': 'Bundles/Models/Poses/Fellow'}))


def eyes(y, z, apart, brow):
    """With the lids: dark arcs, which wait inside the head until the eyes are shut."""
    def eye(side):
        x = apart * side
        return [spot(INK, (x, 0, -0.012), (0.29, 0.34, 0.13), (-12, 18 * side, 0)),
                spot(WHITE, (x, 0.003, 0.008), (0.245, 0.295, 0.13), (-12, 18 * side, 0)),
                spot(INK, (x - 0.012 * side, -0.005, 0.056), (0.155, 0.185, 0.06)),
                spot(WHITE, (x + 0.02, 0.045, 0.082), (0.06, 0.065, 0.03))]
    def line(side):
        return node('Brow' + ('R' if side > 0 else 'L'),
                    spot(INK, ZERO, (0.25, 0.075, 0.1), (0, 20 * side, brow * side)), at=(apart * side, 0.215, -0.05))
    return [node('Eyes', both(eye), at=(0, y, z)), node('Brows', both(line), at=(0, y, z)),
            node('Lids',
                 both(lambda side: hoop(INK, (apart * side, 0.02, 0), (0.22, 0.16, 0.22), (50, 18 * side, 0),
                                        outline=False)), at=(0, y, z - 0.12))]


def mouth(y, z, width):
    return node('Mouth', dome(INK, (0, 0.085, 0), (width + 0.06, 0.39, 0.1), (190, 0, 0), False),
                dome('#7A1E3A', (0, 0.065, 0.015), (width, 0.32, 0.1), (190, 0, 0), False),
                spot('#FF7C8C', (0, -0.04, 0.022), (width * 0.5, 0.08, 0.07)), at=(0, y, z))


def hero(class_id, color, shoes, hat, wide=0.5, brow=0, smile=0.34, more=[]):
    front = wide * 0.92
    light, blush = mixed(color, WHITE, 0.32), mixed(color, '#F0405A', 0.5)
    character(class_id,
              [ball(color, (0, 0.55, 0), (wide * 2, 1.12, front * 2)), *eyes(0.68, front - 0.06, 0.175, brow),
               *both(lambda side: spot(blush, (0.66 * wide * side, 0.44, 0.7 * front), (0.17, 0.11, 0.06),
                                       (8, 42 * side, 0))),
               spot(light, (0.66 * wide, 0.74, 0.59 * front), (0.08, 0.4, 0.1), (-22, 46, -10)),
               mouth(0.37, front - 0.04, smile), node('Hat', hat, at=(0, 0.96, -0.04), turn=(-12, 0, 0))] + more,
              lambda side: ball(light, ZERO, 0.27), lambda side: ball(shoes, ZERO, (0.3, 0.19, 0.42)), wide)


def cap(color, band):
    return [dome(color, (0, -0.02, 0), (0.8, 0.62, 0.78)), hoop(band, ZERO, (0.86, 0.7, 0.84)), seam(0.9, -0.075, 0.88)]


def seam(width, high=0, depth=None):
    """The lower edge of a hat, as a drawn line: there is no outline where bodies grow out of each other."""
    return rod(INK, (0, high, 0), (width, 0.035, depth or width), outline=False)


MOUSTACHE = both(lambda side: spot('#4A2A20', (0.12 * side, 0.48, 0.52), (0.28, 0.11, 0.12),
                                   (0, 12 * side, -14 * side)))
hero(100, ORANGE, '#B5532A',
     [rod(CREAM, (0, 0.15, 0), (0.62, 0.34, 0.62)), rod('#FFB866', (0, 0.03, 0), (0.64, 0.06, 0.64), outline=False),
      seam(0.69, 0.005), ball(WHITE, (0, 0.42, 0), (0.5, 0.52, 0.76))] +
     both(lambda side: ball(WHITE, (0.24 * side, 0.34, 0), (0.42, 0.42, 0.7))), brow=-10)
hero(101, SKY, BLUE, cap(RED, WHITE) + [ball(WHITE, (0, 0.34, 0), 0.17)], wide=0.46, smile=0.32)
hero(102, PURPLE, '#5E3AB0',
     cap(ORANGE, ORANGE)[:1] + [seam(0.84, -0.03, 0.82), ball('#FFB04A', (0, 0.02, 0.32), (0.74, 0.1, 0.6))],
     wide=0.58, brow=8, more=MOUSTACHE)
hero(103, PINK, '#B02560',
     [rod(NIGHT, (0, 0.04, 0), (0.86, 0.06, 0.86)), rod(NIGHT, (0, 0.28, 0), (0.52, 0.46, 0.52)),
      rod(GOLD, (0, 0.13, 0), (0.54, 0.1, 0.54), outline=False)] +
     both(lambda side: ball(WHITE, (0.11 * side, 0.66, 0), (0.13, 0.42, 0.08), (0, 0, -10 * side))),
     wide=0.45, brow=22, smile=0.3)

# The costumes. Bran's has a croissant, a mask and a cape.
hero(2000, ORANGE, RED,
     [seam(0.5, 0.03), ball('#F7C070', (0, 0.22, 0), (0.44, 0.46, 0.5))] +
     both(lambda side: [ball('#E99E48', (0.27 * side, 0.17, 0), (0.36, 0.42, 0.46), (0, 0, -18 * side)),
                        ball('#F7C070', (0.48 * side, 0.06, 0.02), (0.32, 0.34, 0.38), (0, 0, -40 * side)),
                        ball('#E99E48', (0.64 * side, -0.08, 0.05), (0.22, 0.26, 0.28))]),
     brow=-6,
     more=[block(RED, (0, 0.36, -0.5), (1.44, 0.86, 0.08), (14, 0, 0)), hoop(RED, (0, 0.69, 0), (1.03, 1.7, 0.95))])
# A helmet with its visor up, and a scarf.
hero(2010, SKY, BLUE,
     [dome(WHITE, (0, -0.08, 0), (0.94, 0.8, 0.9)), dome(RED, (0, -0.08, 0), (0.28, 0.86, 0.96), outline=False),
      ball(NIGHT, (0, 0.1, 0.1), (0.98, 0.24, 0.88), (-8, 0, 0)), seam(0.97, -0.09, 0.93)] +
     both(lambda side: [ball(WHITE, (0.43 * side, -0.24, -0.02), (0.16, 0.52, 0.5)),
                        ball(GOLD, (0.5 * side, 0.02, 0.08), 0.16)]),
     wide=0.46, smile=0.28,
     more=[hoop(RED, (0, 0.18, 0), (0.84, 0.8, 0.8)), block(RED, (0.5, 0.24, -0.3), (0.2, 0.12, 0.6), (0, 50, 12))])
# A tied-up tuft, and the belt of his sport.
hero(2020, PURPLE, '#5E3AB0',
     [dome(INK, (0, -0.04, 0), (0.92, 0.46, 0.88)), hoop(GOLD, (0, 0.2, 0), (0.24, 0.6, 0.24)),
      ball(NIGHT, (0, 0.36, 0), (0.28, 0.34, 0.3))],
     wide=0.66, brow=18,
     more=[{**piece, 'position': [piece['position'][0], 0.46, 0.6]} for piece in MOUSTACHE] +
          [hoop(RED, (0, 0.2, 0), (1.2, 1.5, 1.12)), block(RED, (0, 0.06, 0.57), (0.42, 0.36, 0.07))] +
          both(lambda side: box('#B83A3A', (0.08 * side, 0.06, 0.61), (0.03, 0.32, 0.01), outline=False)))
# A hat with a ship on it, an eye-patch, a belt and the tails of a coat.
hero(2030, PINK, INK,
     [dome(NIGHT, (0, 0, 0), (1.14, 0.8, 0.56)), hoop(GOLD, ZERO, (1.1, 0.4, 0.7)),
      spot(WHITE, (0, 0.23, 0.23), (0.2, 0.19, 0.07)), spot(WHITE, (0, 0.13, 0.25), (0.11, 0.1, 0.06)),
      *both(lambda side: spot(INK, (0.045 * side, 0.23, 0.265), 0.05)), rod(INK, (0, 0.6, 0), (0.05, 0.5, 0.05)),
      cone(WHITE, (0.14, 0.62, 0), (0.24, 0.36, 0.06)), cone(GOLD, (-0.12, 0.58, 0), (0.18, 0.28, 0.06))],
     wide=0.45, brow=22, smile=0.28,
     more=[spot(INK, (0.17, 0.69, 0.41), (0.3, 0.33, 0.1), (-12, 18, 0)),
           hoop(INK, (0, 0.72, 0), (0.9, 0.16, 0.82), (0, 0, -12)), hoop(INK, (0, 0.13, 0), (0.8, 0.7, 0.74)),
           block(GOLD, (0, 0.13, 0.36), (0.18, 0.15, 0.06))] +
          both(lambda side: block(NIGHT, (0.24 * side, 0.2, -0.42), (0.4, 0.6, 0.08), (16, -10 * side, 6 * side))))


def crab(class_id, color, scale, hat=[]):
    def claw(side):
        return [ball(color, (0.1 * side, 0.1, 0.2), (0.34, 0.3, 0.5)),
                cone(CREAM, (0.02 * side, 0.1, 0.52), (0.14, 0.26, 0.14), ALONG),
                cone(CREAM, (0.18 * side, 0.1, 0.52), (0.14, 0.26, 0.14), ALONG)]
    character(class_id,
              [ball(color, (0, 0.35, 0), (1.2, 0.72, 0.95)), *eyes(0.74, 0.3, 0.18, 25), mouth(0.35, 0.45, 0.3)] +
              both(lambda side: ball(color, (0.18 * side, 0.72, 0.22), (0.32, 0.4, 0.24))) + hat,
              claw,
              lambda side: [pill(color, (0.25 * side, 0.08, z), (0.13, 0.46, 0.13), (0, 0, 50 * side))
                            for z in (-0.25, 0, 0.22)],
              0.58, scale, arrow=0.95 if hat else 0.72)


crab(900, RED, 2.2, [rod(GOLD, (0, 0.78, -0.12), (0.44, 0.2, 0.44))] +
     [cone(GOLD, (x, 0.98, z - 0.12), (0.16, 0.22, 0.16)) for x, z in ((0.15, 0), (-0.15, 0), (0, 0.15), (0, -0.15))])
crab(905, '#6FC4FF', 2.2, [cone(WHITE, (x, 0.9, -0.12), (0.16, 0.5 - abs(x), 0.16)) for x in (-0.18, 0, 0.18)])
crab(901, '#FF8A5C', 0.75)
character(902,
          [ball('#F2D27A', (0, 0.6, 0), (0.85, 1, 0.8)), hoop(RED, (0, 0.42, 0.37), (0.4, 0.3, 0.4), ALONG),
           rod(BARK, (0, 0, 0), (0.16, 0.3, 0.16)), cone(WOOD, (0, 1.18, 0), (1, 0.36, 1)),
           rod(BARK, (0, 0.42, 0), (0.09, 1.2, 0.09), (0, 0, 90)),
           node('Face', at=(0, 0.78, 0.4), turn=(15, 180, 0), scale=(0.56, 0.28, 1),
                MeshRenderer={'mesh': 'Quad',
                              'materials': [{'shader': 'TransparentUnlit', '_MainTex': 'Face/dummy'}]})],
          lambda side: ball('#F2D27A', ZERO, 0.2), lambda side: [])

model('Character/903',
      thing('Model', block(TEAL, (0, 0.26, 0), (0.5, 0.16, 1.2)),
            rod(STEEL, (0, 0.66, 0.55), (0.08, 0.8, 0.08), (-10, 0, 0)),
            pill(RED, (0, 1.05, 0.48), (0.1, 0.7, 0.1), (0, 0, 90)), ball(GOLD, (0, 0.85, 0.6), 0.2),
            both(lambda end: rod(NIGHT, (0, 0.19, 0.58 * end), (0.38, 0.16, 0.38), (0, 0, 90))),
            node('Seat', at=(0, 0.35, -0.1)), ball(RED, (0.95, 0.3, -0.1), (0.8, 0.3, 1.1)),
            rod(STEEL, (0.5, 0.24, -0.1), (0.06, 0.5, 0.06), (0, 0, 90)),
            rod(NIGHT, (1.38, 0.17, -0.1), (0.34, 0.14, 0.34), (0, 0, 90)), node('Sidecar', at=(0.95, 0.36, -0.1))))
model('Character/906',
      thing('Model', ball(PINK, (0, 0.5, 0), (1.5, 0.8, 2.2)), ball(WHITE, (0, 0.85, -0.75), (1.1, 0.9, 0.45)),
            rod(GOLD, (0, 1.6, -1), (0.07, 1.3, 0.07)), cone(RED, (0, 2.2, -1.12), (0.45, 0.4, 0.1), (-90, 0, 0)),
            both(lambda side: spot(GOLD, (0.4 * side, 0.55, 0.98), 0.22)),
            [rod(NIGHT, (0.62 * x, 0.22, 0.6 * z), (0.44, 0.2, 0.44), (0, 0, 90)) for x in (-1, 1) for z in (-1, 1)],
            node('Seat', at=(0, 0.6, -0.2))))
SAND = '#D9A45C'  # wet, so that it stands out from the beach
CASTLE = {'high': ('Walls:scale', 1, lambda high: (1.3 - 0.3 * high, high, 1.3 - 0.3 * high)),
          'lean': ('Walls:rotation', 0, lambda lean: (0, 0, lean))}
model('Character/904', thing(
    'Model',
    node('Walls', block(SAND, (0, 0.45, 0), (1.7, 0.9, 1.7)), rod(SAND, (0, 1.2, 0), (0.9, 1, 0.9)),
         cone(RED, (0, 2, 0), (1.1, 0.7, 1.1)),
         [made for x in (-0.85, 0.85) for z in (-0.85, 0.85)
          for made in (rod(SAND, (x, 0.6, z), (0.6, 1.2, 0.6)), cone(SKY, (x, 1.4, z), (0.7, 0.45, 0.7)))],
         both(lambda side: spot(BARK, (0, 0.25, 0.85 * side), (0.5, 0.8, 0.08)))),
    Animator={'table': {
        'states': {'idle': state(CASTLE, {0: {}}),
                   'crumble': state(CASTLE,
                                    {0.4: {}, 0.5: {'lean': 6}, 0.65: {'lean': -7}, 0.8: {'lean': 8, 'high': 0.9},
                                     1: {'lean': -4, 'high': 0.6}, 1.3: {'high': 0.16}, 1.45: {'high': 0.22}})}}}))
