# ---- the user interface
sound('ui/click', tone('sine', 700, 0.07, to=1100) + noise(4000, 0.02, volume=0.15))
sound('ui/back', tone('sine', 800, 0.09, to=450))
sound('ui/toggle', notes('triangle', 'E5 A5', 0.04, volume=0.35))
sound('ui/open', tone('sine', 300, 0.14, to=900, volume=0.3, attack=0.03) + noise(1500, 0.14, to=5000, volume=0.1))
sound('ui/error', notes('square', 'E3 C3', 0.11, volume=0.35, fall=0.7))
sound('ui/tick', tone('bell', 'A5', 0.09))
sound('ui/go', notes('bell', 'A6', 0.4) + notes('triangle', 'A5', 0.4))
sound('ui/coin', notes('square', 'B5 E6 - -', 0.06, volume=0.3))
sound('ui/reward', notes('bell', 'C5 E5 G5 C6 E6 - - -', 0.07, hold=2.5, volume=0.35))
sound('ui/level_up', notes('square', 'G4 C5 E5 G5 . E5 G5 - - -', 0.08, volume=0.3, fall=0.8))
sound('ui/chest', tone('sine', 120, 0.25, to=50) + notes('bell', 'G5 B5 D6 G6 B6', 0.05, start=0.15, hold=5, volume=0.25))

# ---- the match
sound('match/step', noise(500, 0.05, volume=0.25) + tone('sine', 150, 0.05, to=90, volume=0.2))
sound('match/splash', noise(900, 0.12, to=2600, volume=0.3) + tone('sine', 420, 0.07, to=900, volume=0.15))
sound('match/swing', noise(600, 0.18, to=3500, volume=0.35, attack=0.06))
sound('match/hit', tone('sine', 240, 0.13, to=70, volume=0.8) + noise(3000, 0.06))
sound('match/hit_heavy', tone('sine', 150, 0.3, to=40, volume=1) + noise(1800, 0.2, to=300, volume=0.6))
sound('match/shot', tone('square', 1000, 0.12, to=250) + noise(5000, 0.04, volume=0.3))
sound('match/bubble', tone('sine', 350, 0.11, to=1200, wobble=0.1))
sound('match/throw', tone('triangle', 250, 0.22, to=800, volume=0.3) + noise(900, 0.2, to=4000, volume=0.2, attack=0.05))
sound('match/pick_up', notes('triangle', 'G5 C6', 0.06, hold=1.6))
sound('match/explosion', noise(1500, 0.7, to=80, volume=0.9) + tone('sine', 90, 0.5, to=30, volume=0.9))
sound('match/shield', tone('bell', 620, 0.35) + tone('bell', 935, 0.25, volume=0.3))
sound('match/heal', notes('sine', 'E5 G5 B5 E6', 0.06, hold=3, volume=0.3))
sound('match/die', tone('triangle', 700, 0.6, to=110, wobble=0.06, fall=0.8))
sound('match/relive', tone('sine', 250, 0.4, to=1200, attack=0.15, fall=1, volume=0.35) + notes('bell', 'C6 G6', 0.08, start=0.3, hold=4, volume=0.25))
sound('match/whistle', tone('sine', 2300, 0.45, wobble=0.03, fall=0.4, volume=0.3))
sound('match/win', notes('square', 'C5 C5 C5 C5 - Ab4 - Bb4 - C5 . Bb4 C5 - - - -', 0.11, volume=0.35, fall=0.6) +
      notes('triangle', 'C3 - - - - Ab2 - Bb2 - C3 - - C3 - - - -', 0.11, fall=0.6))
sound('match/lose', notes('saw', 'Bb3 - A3 - Ab3 - G3 - - - - -', 0.17, volume=0.35, fall=0.6, wobble=0.015))

# ---- a tune each: eight bars of eighths
KICK, SNARE, HAT = tone('sine', 130, 0.12, to=45, volume=0.45), noise(3500, 0.09, volume=0.16), noise(9000, 0.03, volume=0.06)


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
      loop=64 * step)
