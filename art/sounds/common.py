# ---- the user interface
sound('ui/click', tone('sine', 700, 0.07, to=1100) + noise(4000, 0.02, volume=0.15))
sound('ui/back', tone('sine', 800, 0.09, to=450))
sound('ui/toggle', notes('triangle', 'E5 A5', 0.05))
sound('ui/open', tone('triangle', 400, 0.16, to=1000, volume=0.3, attack=0.03) + noise(1500, 0.16, to=4000, volume=0.15), louder=-2)
sound('ui/error', notes('square', 'E4 C4', 0.11, fall=0.7))
sound('ui/tick', tone('bell', 'A5', 0.09))
sound('ui/go', notes('bell', 'A6', 0.4) + notes('triangle', 'A5', 0.4), louder=4)
sound('ui/coin', notes('square', 'B5 E6 - -', 0.06))
sound('ui/reward', notes('bell', 'C5 E5 G5 C6 E6 - - -', 0.07, hold=2.5), louder=2)
sound('ui/level_up', notes('square', 'G4 C5 E5 G5 . E5 G5 - - -', 0.08, fall=0.8), louder=2)
sound('ui/chest', tone('triangle', 240, 0.25, to=100) + notes('bell', 'G5 B5 D6 G6 B6', 0.05, start=0.15, hold=5, volume=0.25), louder=3)


# ---- the match: what is heard often has several forms
def several(name, count, mix, **how):
    for n in range(count):
        sound(name + (f'_{n + 1}' if n else ''), higher(mix, (1, 0.89, 1.12, 0.95)[n]), **how)


several('match/step', 3, noise(800, 0.05, volume=0.5) + tone('sine', 180, 0.05, to=100, volume=0.4), louder=-11)
several('match/splash', 3, noise(900, 0.12, to=2600, volume=0.3) + tone('sine', 420, 0.07, to=900, volume=0.15), louder=-9)
several('match/swing', 3, noise(900, 0.18, to=3500, attack=0.06), louder=-3)
several('match/hit', 4, tone('sine', 260, 0.13, to=80, volume=0.4) + tone('triangle', 1600, 0.1, to=700) + noise(2200, 0.06), louder=-1)
sound('match/hit_heavy', tone('sine', 180, 0.3, to=50, start=0.02) + tone('triangle', 1300, 0.18, to=500, volume=0.6) + noise(1800, 0.2, to=600))
several('match/shot', 3, tone('square', 1000, 0.12, to=300) + noise(5000, 0.04, volume=0.3), louder=-3)
sound('match/bubble', tone('sine', 500, 0.11, to=1700, wobble=0.1), louder=-3)
sound('match/throw', tone('triangle', 400, 0.22, to=1000, volume=0.3) + noise(1200, 0.2, to=4000, volume=0.3, attack=0.05), louder=-2)
sound('match/pick_up', notes('triangle', 'G5 C6', 0.06, hold=1.6))
sound('match/gulp', notes('throat', 'A3 D3', 0.08), louder=-4)
sound('match/arm', notes('triangle', 'C5 G5', 0.05, hold=1.4), louder=-5)
sound('match/explosion', noise(1500, 0.7, to=200, volume=0.9) + noise(2600, 0.25, to=900, volume=0.6) + tone('sine', 90, 0.5, to=35, volume=0.8), louder=2)
sound('match/shield', tone('bell', 620, 0.35) + tone('bell', 935, 0.25, volume=0.3), louder=-1)
sound('match/heal', notes('sine', 'E5 G5 B5 E6', 0.06, hold=3), louder=-1)
sound('match/die', tone('triangle', 900, 0.6, to=200, wobble=0.06, fall=0.8), louder=2)
sound('match/relive', tone('sine', 350, 0.4, to=1300, attack=0.15, fall=1, volume=0.35) + notes('bell', 'C6 G6', 0.08, start=0.3, hold=4, volume=0.25))
sound('match/whistle', tone('sine', 2300, 0.45, wobble=0.03, fall=0.4), louder=2)
sound('match/win', notes('square', 'G4 C5 E5 G5 - E5 G5 - C6 - - - - -', 0.11, volume=0.35, fall=0.6) +
      notes('triangle', 'C3 - - - G3 - - - C4 - - - - -', 0.11, fall=0.6), louder=4)
sound('match/lose', notes('throat', 'Bb4 - A4 - Ab4 - G4 - - - - -', 0.17, volume=0.35, fall=0.6, wobble=0.015), louder=2)

# ---- a tune each: eight bars of eighths
KICK, SNARE, HAT = tone('sine', 130, 0.12, to=45, volume=0.45), noise(3500, 0.09, volume=0.2), noise(9000, 0.03, volume=0.08)


def accompany(chords, pattern):
    return ' '.join(chord.split()[int(place)] if place.isdigit() else place for chord in chords for place in pattern)


C, F, G, AM, EM, E = 'C3 G3 E4 C4', 'F2 C3 A3 F3', 'G2 D3 B3 G3', 'A2 E3 C4 A3', 'E2 B2 G3 E3', 'E2 B2 G#3 E3'
step = 0.29
sound('music/lobby',
      notes('bell', 'E5 - G5 E5 C5 - D5 E5  C5 - A4 C5 E5 - . .  F5 - A5 F5 C5 - D5 E5  D5 - B4 D5 G5 - . . '
            'E5 - G5 C6 B5 - G5 E5  G5 - E5 B4 E5 - . .  A5 G5 F5 E5 D5 - G5 -  E5 - C5 - - - . .', step, hold=1.5, volume=0.2) +
      notes('triangle', accompany([C, AM, F, G, C, EM, F, C], '0.210.23'), step, hold=1.3, volume=0.22) +
      beats(HAT, '. x ' * 32, step), loop=64 * step)
step = 0.2
sound('music/match',
      notes('square', 'A4 . C5 E5 . D5 C5 D5  E5 - A4 . A4 C5 B4 A4  F5 . F5 E5 . C5 A4 C5  D5 - G4 . B4 D5 G5 . '
            'A5 . A5 G5 . E5 C5 E5  G5 - E5 . C5 D5 E5 .  F5 E5 D5 C5 D5 . A4 C5  B4 - G#4 . B4 . E5 .', step, volume=0.17, fall=1) +
      notes('saw', accompany([AM, AM, F, G, AM, C, F, E], '0.030.13'), step, volume=0.2) +
      beats(KICK, 'x . . x x . . . ' * 8, step) + beats(SNARE, '. . x . ' * 16, step) + beats(HAT, 'x ' * 64, step),
      loop=64 * step, louder=-6)

# ---- how it went: the best player, then one's own side
step = 0.18
sound('music/best',
      notes('square', 'G4 G4 C5 - G4 C5 E5 -  C5 E5 G5 - - - . .  A5 - G5 F5 E5 - D5 C5  D5 - G5 - - - . . '
            'E5 - C5 E5 G5 - E5 -  F5 - A5 - C6 - A5 -  G5 F5 E5 D5 C5 - D5 E5  D5 - B4 - G4 - B4 -', step, volume=0.2, fall=0.8) +
      notes('triangle', accompany([C, C, F, G, C, F, C, G], '0.2.1.3.'), step, hold=1.5, volume=0.3) +
      beats(SNARE, 'x . x x x . x . ' * 8, step), loop=64 * step)
sound('music/win',
      notes('square', 'G4 C5 E5 G5 - E5 G5 -  C6 - - - - . . .  A5 - F5 A5 G5 - E5 -  F5 E5 D5 - G5 - - . '
            'E5 - G5 - C6 - B5 A5  G5 - E5 - C5 - E5 -  F5 - D5 F5 E5 - D5 -  C5 - E5 - G5 - - .', step, volume=0.2, fall=0.8) +
      notes('triangle', accompany([C, C, F, G, C, AM, G, C], '0.210.23'), step, hold=1.5, volume=0.3) +
      beats(KICK, 'x . . . x . . . ' * 8, step) + beats(HAT, '. x ' * 32, step), loop=64 * step)
step = 0.26
sound('music/lose',
      notes('bell', 'E5 - D5 - C5 - B4 -  A4 - - - - . . .  F4 - A4 - C5 - A4 -  G4 - B4 - D5 - - . '
            'E5 - C5 - A4 - C5 -  B4 - G4 - E4 - G4 -  A4 - C5 - B4 - G#4 -  A4 - - - - . . .', step, hold=1.4, volume=0.2) +
      notes('triangle', accompany([AM, AM, F, G, AM, EM, E, AM], '0.2.1.3.'), step, hold=1.5, volume=0.3),
      loop=64 * step, louder=-1)
