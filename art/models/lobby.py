"""What stands in the lobby. It faces the camera, towards -z."""


def robot_arm(name, side):
    return node(name, ball(GOLD, ZERO, 0.6), pill(STEEL, (0.2 * side, -0.45, 0), (0.26, 0.9, 0.26), (0, 0, 18 * side)),
                ball(WHITE, (0.36 * side, -0.95, 0), 0.55), at=(1.6 * side, 1.7, 0))


model('Lobby/Robot', thing('Robot', node(
    'Body', block(SKY, (0, 1.9, 0.06), (3.2, 3.1, 1.08)), box(CREAM, (0, 2.4, -0.5), (2.72, 1.82, 0.215)),
    box(INK, (0, 2.4, -0.5), (2.5, 1.6, 0.235), outline=False), box(BLUE, (0, 0.95, -0.5), (2.6, 0.9, 0.22)),
    both(lambda side: block(BLUE, (0.85 * side, 0.2, -0.1), (0.9, 0.45, 1.2))),
    node('Head', block(CREAM, (0, 0.48, 0.02), (1.7, 0.95, 0.92)),
         box(INK, (0, 0.5, -0.4), (1.3, 0.55, 0.19), outline=False),
         both(lambda side: rod(ORANGE, (0.9 * side, 0.48, 0), (0.45, 0.22, 0.45), (0, 0, 90))),
         rod(STEEL, (0, 1.08, 0), (0.07, 0.3, 0.07)), ball(RED, (0, 1.3, 0), 0.26), at=(0, 3.45, 0)),
    robot_arm('ArmL', -1), robot_arm('ArmR', 1))))

model('Lobby/Lanterns',
      thing('Lanterns', rod(WOOD, (0, 2.4, 0), (0.12, 4.8, 0.12)), rod(WOOD, (0, 4.6, 0), (0.1, 1.5, 0.1), (0, 0, 90)),
            both(lambda side: [ball(RED, (0.52 * side, 4.1, 0), (0.76, 0.66, 0.76)),
                               rod(GOLD, (0.52 * side, 4.1, 0), (0.34, 0.76, 0.34)),
                               rod(GOLD, (0.52 * side, 4, 0), (0.07, 1.2, 0.07))])))

model('Lobby/LuckyCat',
      thing('LuckyCat', ball(WHITE, (0, 0.32, 0), (0.66, 0.66, 0.56)), ball(WHITE, (0, 0.76, 0), (0.66, 0.52, 0.54)),
            hoop(RED, (0, 0.55, 0), (0.56, 0.4, 0.5)), ball(GOLD, (0, 0.46, -0.28), 0.13),
            spot(PINK, (0, 0.74, -0.27), 0.05),
            both(lambda side: [cone(ORANGE, (0.2 * side, 1.04, 0), (0.2, 0.2, 0.14), (0, 0, -18 * side)),
                               spot(INK, (0.13 * side, 0.8, -0.24), (0.11, 0.035, 0.05), (0, 0, -12 * side))]),
            node('Paw', pill(WHITE, (0, 0.16, 0), (0.18, 0.4, 0.18)), at=(0.36, 0.5, -0.08)),
            node('Bowl', dome(BLUE, (0, 0.17, 0), (0.46, 0.34, 0.46), (180, 0, 0)),
                 patch(NIGHT, (0, 0.18, 0), 0.44, mesh='Disc'), at=(-0.5, 0, -0.3)),
            node('Fish', ball(SKY, ZERO, (0.34, 0.16, 0.1)), cone(SKY, (0.2, 0, 0), (0.18, 0.14, 0.06), (0, 0, 90)),
                 at=(-0.5, 0.27, -0.3)),
            node('Food', dome(WOOD, ZERO, (0.36, 0.24, 0.36)), at=(-0.5, 0.17, -0.3)),
            node('Book', block(RED, ZERO, (0.34, 0.08, 0.42)), at=(0.62, 0.05, 0.25), turn=(0, 20, 0))))
