"""The chests that are opened before the player's eyes. The lid turns around its back edge."""


def band(color, at, size):
    """With a drawn line on both sides, as there is no outline where it grows out of the planks."""
    x, y, z = size
    line = (x + 0.07, y - 0.045, z - 0.045) if y > x else (x - 0.045, y + 0.07, z - 0.045)
    return [block(INK, at, line, outline=False), block(color, at, size)]


def chest(name, planks, bands, lock, *more):
    """In the colours of its icon, which stands in pictures/shop.svg."""
    lid = node('Lid', block(planks, (0, 0.24, 0.6), (1.8, 0.52, 1.2)),
               both(lambda side: band(bands, (0.58 * side, 0.25, 0.6), (0.26, 0.6, 1.28))),
               block(INK, (0, 0.04, 1.2), (0.5, 0.54, 0.12), outline=False),
               block(lock, (0, 0.04, 1.22), (0.42, 0.46, 0.14)), *more, at=(0, 0.85, -0.6))
    model('Chest/' + name, thing(name, node(
        'Body', block(planks, (0, 0.43, 0), (1.7, 0.86, 1.12)), band(bands, (0, 0.78, 0), (1.8, 0.16, 1.2)),
        both(lambda side: band(bands, (0.58 * side, 0.41, 0), (0.26, 0.86, 1.2))),
        [spot(GOLD, (x, 0.88, z), (0.6, 0.3, 0.6)) for x, z in ((-0.45, 0.1), (0, -0.1), (0.45, 0.1))], lid,
        node('EffectSlot', at=(0, 0.9, 0)), turn=(12, -22, 0))))


KEYHOLE = [spot(INK, (0, 0.1, 1.29), (0.12, 0.12, 0.05)), spot(INK, (0, 0, 1.29), (0.05, 0.2, 0.05))]
STUDS = both(lambda side: [spot('#E6EEFF', (0.58 * side, y, 1.25), (0.1, 0.1, 0.06)) for y in (0.08, 0.34)])
chest('Wood', '#BC8050', '#7E4A28', STEEL, KEYHOLE)
chest('Iron', '#9BAEE4', '#5A6DA8', GOLD, KEYHOLE, STUDS)
chest('Voucher', '#F47BAA', '#FFC83F', GOLD, spot(WHITE, (0, 0.04, 1.3), (0.22, 0.22, 0.06)))
chest('Festival', PURPLE, '#FFC83F', '#FFC83F', ball(TEAL, (0, 0.04, 1.3), 0.24))

# What stands in the lobby: the stand of the medal chest, the key pool, the season's standard, and the balloon that
# carries a gift.
model('Lobby/ChestStand', thing('ChestStand', block(NIGHT, (0, 0.09, -0.1), (1.3, 0.18, 1))))
model('Lobby/KeyPool',
      thing('KeyPool', block(TEAL, (0, 0.55, 0), (0.95, 1.1, 0.6)), dome(STEEL, (0, 1.08, 0), (0.6, 0.4, 0.5)),
            box(INK, (0, 0.45, -0.22), (0.72, 0.66, 0.18), outline=False)))
model('Lobby/Standard', thing('Standard', rod(WOOD, (0, 1.6, 0.1), (0.09, 3.2, 0.09)), ball(GOLD, (0, 3.25, 0.1), 0.2),
                              node('Cloth', rod(WOOD, ZERO, (0.07, 1.05, 0.07), (0, 0, 90)),
                                   block(RED, (0, -0.55, 0), (0.9, 1.05, 0.06)), at=(0, 3, 0))))
model('Lobby/Flyer',
      thing('Flyer', ball(PINK, (0, 0.75, 0), (0.6, 0.7, 0.6)), rod(INK, (0, 0.28, 0), (0.02, 0.3, 0.02))))
