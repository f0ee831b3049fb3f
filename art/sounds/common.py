# ---- the user interface
sound('ui/click', tone('sine', 700, 0.07, to=1100) + noise(4000, 0.02, volume=0.15))
sound('ui/back', tone('sine', 800, 0.09, to=450))
sound('ui/toggle', notes('triangle', 'E5 A5', 0.05))
sound('ui/open', tone('triangle', 400, 0.16, to=1000, volume=0.3, attack=0.03) + noise(1500, 0.16, to=4000, volume=0.15), louder=-2)
sound('ui/error', notes('reed', 'A4 F4', 0.11, fall=0.7))
sound('ui/tick', tone('bell', 'A5', 0.09))
sound('ui/pour', notes('sine', 'A5 E6 C6 G6 B5 E6 D6 A6', 0.06, hold=1.5, volume=0.3), loop=0.48, louder=-5)
sound('ui/go', notes('bell', 'A6', 0.4) + notes('triangle', 'A5', 0.4), louder=4)
sound('ui/coin', notes('bell', 'B5 E6 - -', 0.06, hold=1.5) + notes('triangle', 'B6 E7 - -', 0.06, volume=0.12))
sound('ui/call', notes('wood', 'G5 C6 E6 . G5 C6 E6 - -', 0.09, hold=2.5) + notes('bell', '. . E6 . . . E6 - -', 0.09, hold=3, volume=0.2), louder=2)
sound('ui/reward', notes('bell', 'C5 E5 G5 C6 E6 - - -', 0.07, hold=2.5) + notes('strings', '. . . . C5+E5+G5 - - - - -', 0.07, volume=0.12, attack=0.03, fall=1.5), louder=2)
sound('ui/level_up', notes('brass', 'G4 C5 E5 G5 . E5 G5 - - - -', 0.08, volume=0.4, fall=0.8) +
      notes('brass', '. . . . . . C5+E5 - - - -', 0.08, volume=0.15, fall=0.8) + notes('bell', '. . . . . . G6 C7 E7 - -', 0.08, hold=3, volume=0.15), louder=2)
sound('ui/chest', tone('triangle', 240, 0.25, to=100) + notes('bell', 'G5 B5 D6 G6 B6', 0.05, start=0.15, hold=5, volume=0.25), louder=3)


# ---- the match: what is heard often has several forms
def several(name, count, mix, **how):
    for n in range(count):
        sound(name + (f'_{n + 1}' if n else ''), higher(mix, (1, 0.89, 1.12, 0.95)[n]), **how)


several('match/step', 3, noise(1100, 0.05) + tone('sine', 300, 0.05, to=160, volume=0.25), louder=-13)
several('match/splash', 3, noise(900, 0.12, to=2600, volume=0.3) + tone('sine', 420, 0.07, to=900, volume=0.15), louder=-9)
several('match/swing', 3, noise(900, 0.18, to=3500, attack=0.06), louder=-7)
several('match/hit', 4, tone('sine', 280, 0.1, to=80, volume=0.5) + tone('triangle', 1500, 0.1, to=600, volume=0.6) +
        tone('wood', 430, 0.14, to=330, volume=0.3) + noise(2600, 0.05, volume=0.7), louder=-1)
sound('match/hit_heavy', tone('sine', 200, 0.22, to=50, volume=0.8) + tone('triangle', 1200, 0.18, to=400, volume=0.7) +
      tone('wood', 300, 0.25, to=210, volume=0.4) + noise(2000, 0.24, to=600, volume=0.7) + noise(5000, 0.04, volume=0.7), louder=1)
several('match/shot', 3, tone('triangle', 950, 0.1, to=420) + noise(3000, 0.03, volume=0.2), louder=-6)
sound('match/bubble', tone('sine', 500, 0.11, to=1700, wobble=0.1), louder=-3)
sound('match/throw', tone('triangle', 400, 0.22, to=1000, volume=0.3) + noise(1200, 0.2, to=4000, volume=0.3, attack=0.05), louder=-2)
sound('match/pick_up', notes('triangle', 'G5 C6', 0.06, hold=1.6))
sound('match/gulp', notes('uo', 'A4 D4', 0.08), louder=-4)
sound('match/arm', notes('triangle', 'C5 G5', 0.05, hold=1.4), louder=-5)
sound('match/explosion', noise(1500, 0.9, to=200, volume=0.9) + noise(2600, 0.25, to=900, volume=0.7) + noise(6000, 0.03, volume=0.6) +
      tone('sine', 120, 0.6, to=36, volume=0.8) + beats(noise(3200, 0.04, volume=0.2), '. . . x . x x . x . . x', 0.07), louder=2)
sound('match/shield', tone('bell', 620, 0.35) + tone('bell', 935, 0.25, volume=0.3), louder=-1)
sound('match/heal', notes('sine', 'E5 G5 B5 E6', 0.06, hold=3), louder=-1)
sound('match/die', tone('triangle', 900, 0.6, to=200, wobble=0.06, fall=0.8), louder=2)
sound('match/relive', tone('sine', 350, 0.4, to=1300, attack=0.15, fall=1, volume=0.35) + notes('bell', 'C6 G6', 0.08, start=0.3, hold=4, volume=0.25))
sound('match/whistle', tone('sine', 2300, 0.45, wobble=0.03, fall=0.4), louder=2)
sound('match/trumpet', notes('brass', 'G4 C5 E5 G5 - E5 G5 - - -', 0.09, volume=0.35, fall=0.7), louder=2)
sound('match/win', notes('brass', 'G4 C5 E5 G5 - E5 G5 - C6 - - - - -', 0.11, volume=0.35, fall=0.6) +
      notes('brass', '. . . C4+E4+G4 - . D4+F4+B4 - E4+G4+C5 - - - - -', 0.11, volume=0.12, fall=0.6), louder=3)
sound('match/lose', notes('ua', 'Bb4 - A4 - Ab4 - G4 - - - - -', 0.17, volume=0.35, fall=0.6, wobble=0.015), louder=2)
