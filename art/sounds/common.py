# ---- the user interface: taps on wood, and a glockenspiel for what is good
sound('ui/click',
      tone('wood', 760, 0.07, volume=0.6) + tone('sine', 380, 0.05, to=300, volume=0.3) + noise(3000, 0.01, volume=0.2))
sound('ui/back', tone('wood', 620, 0.11, to=430, volume=0.6) + tone('sine', 310, 0.09, to=210, volume=0.3) +
                 noise(2200, 0.01, volume=0.2))
sound('ui/toggle', notes('wood', 'E5 A5', 0.05, hold=1.5))
sound('ui/open',
      noise(700, 0.2, to=2600, volume=0.25, attack=0.07) + notes('wood', '. D5 A5', 0.045, hold=2, volume=0.25),
      louder=-1)
sound('ui/error', notes('reed', 'A4 F4', 0.11, fall=0.7) + notes('drum', 'A2 F2', 0.11, hold=2))
sound('ui/pour', notes('bell', 'A5 E6 C6 G6 B5 E6 D6 A6', 0.06, hold=1.5, volume=0.3), loop=0.48, louder=-5)
sound('ui/coin', notes('bell', 'B5 E6 - -', 0.06, hold=1.5) + notes('triangle', 'B6 E7 - -', 0.06, volume=0.12),
      wet=0.15)
sound('ui/call',
      notes('wood', 'G5 C6 E6 . G5 C6 E6 - -', 0.09, hold=2.5) +
      notes('bell', '. . E6 . . . E6 - -', 0.09, hold=3, volume=0.2), louder=2, wet=0.2)
sound('ui/reward',
      notes('bell', 'C5 E5 G5 C6 E6 - - -', 0.07, hold=2.5) + notes('pluck', 'C4 G4 C5 E5 G5 - - - -', 0.07, hold=3) +
      notes('strings', '. . . . C5+E5+G5 - - - - -', 0.07, volume=0.12, attack=0.03, fall=1.5), louder=2, wet=0.25)
sound('ui/level_up',
      notes('brass', 'G4 C5 E5 G5 . E5 G5 - - - -', 0.08, volume=0.4, fall=0.8) +
      notes('drum', 'C3 . . . . . C3 - - -', 0.08, hold=2.5) +
      notes('brass', '. . . . . . C5+E5 - - - -', 0.08, volume=0.15, fall=0.8) +
      notes('bell', '. . . . . . G6 C7 E7 - -', 0.08, hold=3, volume=0.15), louder=2, wet=0.25)
# A new hero steps onto the stage: a roll, a fanfare and a cymbal. It begins together with ui/reward.
sound('ui/new_hero',
      notes('drum', 'C3 C3 C3 C3 C3 C3 C3 C3', 0.05, hold=3, volume=0.35) +
      notes('brass', 'G4 C5 E5 G5 - E5 G5 C6 - - - - - -', 0.1, start=0.4, volume=0.4, fall=0.6) +
      notes('brass', 'C5+E5+G5 - - - - - -', 0.1, start=1.1, volume=0.14, fall=0.6) +
      tone('drum', 'C3', 0.7, to='G2', start=1.1, volume=1) + noise(6500, 1.2, start=1.1, volume=0.3, fall=4) +
      notes('bell', 'C6 E6 G6 C7', 0.06, start=1.15, hold=6, volume=0.2), louder=4, wet=0.25)
sound('ui/chest',
      tone('drum', 160, 0.3, to=90) + noise(900, 0.09, volume=0.4) +
      notes('bell', 'G5 B5 D6 G6 B6', 0.05, start=0.15, hold=5, volume=0.3), louder=3, wet=0.25)

# The last five seconds climb, with a drum that gets nearer.
sound('ui/tick', tone('wood', 880, 0.09) + tone('bell', 880, 0.09, volume=0.3))
for left, note in zip(range(5, 0, -1), 'A4 C5 D5 E5 G5'.split()):
    sound(f'ui/last_{left}', tone('wood', note, 0.3, volume=0.5) + tone('bell', note, 0.3, volume=0.3) +
          tone('drum', 'A2', 0.35, volume=0.3 + 0.12 * (5 - left)), louder=2 - 0.4 * left, wet=0.15)
sound('ui/go', notes('brass', 'C5+E5+A5 - - -', 0.13, volume=0.3, fall=1.2) + tone('bell', 'A6', 0.5, volume=0.4) +
      tone('drum', 'A2', 0.45, to='E2', volume=1) + noise(6000, 0.5, volume=0.25, fall=4), louder=4, wet=0.25)

# ---- the match: what is heard often has several forms
def several(name, count, mix, **how):
    for n in range(count):
        sound(name + (f'_{n + 1}' if n else ''), higher(mix, (1, 0.89, 1.12, 0.95)[n]), **how)


several('match/step', 4, noise(800, 0.06, fall=4) + tone('drum', 190, 0.06, to=120, volume=0.2), louder=-13)
several('match/step_sand', 4, noise(2600, 0.1, to=1500, attack=0.02, fall=2), louder=-14)
several('match/step_stone', 4,
        noise(3200, 0.012, attack=0.001) + tone('wood', 520, 0.05, to=430, volume=0.4) +
        noise(900, 0.04, fall=4, volume=0.4), louder=-14)
several('match/splash', 3, noise(900, 0.12, to=2600, volume=0.3) + tone('sine', 420, 0.07, to=900, volume=0.15),
        louder=-9)
several('match/swing', 3, noise(500, 0.22, to=2400, attack=0.1, fall=1.5), louder=-8)
# A smack, a fist's weight, and what the air makes of it.
several('match/hit', 4,
        noise(3800, 0.015, attack=0.001) + noise(1300, 0.1, to=700, attack=0.001, fall=3, volume=1.6) +
        tone('drum', 330, 0.2, to=190, attack=0.001, fall=3, volume=0.8) +
        tone('sine', 170, 0.16, to=60, attack=0.001, volume=0.45) + noise(600, 0.25, volume=0.3, fall=5),
        louder=-1, drive=3)
several('match/hit_heavy', 2,
        noise(4500, 0.02, attack=0.001) + noise(1100, 0.2, to=450, attack=0.001, fall=3, volume=1.8) +
        tone('drum', 240, 0.4, to=120, attack=0.001, fall=3) +
        tone('sine', 130, 0.35, to=42, attack=0.001, volume=0.6) + tone('wood', 560, 0.2, to=470, volume=0.6) +
        noise(450, 0.5, volume=0.4, fall=5), louder=2, drive=4)
several('match/shot', 3,
        tone('drum', 420, 0.1, to=240, attack=0.001) + tone('sine', 800, 0.05, to=330, attack=0.001, volume=0.6) +
        noise(2200, 0.06, attack=0.001, volume=0.5, fall=4), louder=-5)
sound('match/bubble', tone('sine', 500, 0.11, to=1700, wobble=0.1), louder=-3)
sound('match/throw',
      tone('triangle', 400, 0.22, to=1000, volume=0.3) + noise(1200, 0.2, to=4000, volume=0.3, attack=0.05), louder=-2)
sound('match/pick_up', notes('triangle', 'G5 C6', 0.06, hold=1.6))
sound('match/gulp', notes('uo', 'A4 D4', 0.08), louder=-4)
sound('match/arm', notes('triangle', 'C5 G5', 0.05, hold=1.4), louder=-5)
sound('match/explosion',
      noise(5000, 0.05, attack=0.001) + noise(1500, 0.6, to=350, attack=0.001, fall=3, volume=1.8) +
      noise(500, 1.4, to=150, fall=3) + tone('sine', 110, 0.8, to=32, attack=0.001, volume=0.7) +
      tone('drum', 130, 0.6, to=60, attack=0.001, volume=0.7) +
      beats(noise(2600, 0.05, volume=0.3), '. . . x . x x . x . . x . . . x', 0.07), louder=3, drive=4)
# The bomb's explosion decides a round, so it is the loudest of all, and its rumble lasts.
sound('match/blast',
      noise(5500, 0.06, attack=0.001) + noise(1700, 0.9, to=350, attack=0.001, fall=2.5, volume=2) +
      noise(600, 2.4, to=130, fall=2, volume=1.3) + tone('sine', 100, 1.3, to=30, attack=0.001, volume=0.8) +
      tone('drum', 130, 1, to=50, attack=0.001, volume=0.9) +
      beats(noise(2400, 0.06, volume=0.35), '. . . . x . x x . x . x . . x . . x . . . x', 0.07),
      louder=6, drive=5, wet=0.25)
sound('match/shield', tone('bell', 620, 0.35) + tone('bell', 935, 0.25, volume=0.3), louder=-1)
sound('match/heal', notes('sine', 'E5 G5 B5 E6', 0.06, hold=3), louder=-1)
sound('match/die', tone('triangle', 900, 0.6, to=200, wobble=0.06, fall=0.8), louder=2)
sound('match/relive', tone('sine', 350, 0.4, to=1300, attack=0.15, fall=1, volume=0.35) +
                      notes('bell', 'C6 G6', 0.08, start=0.3, hold=4, volume=0.25))
sound('match/whistle', tone('sine', 2300, 0.45, wobble=0.03, fall=0.4), louder=2)
sound('match/trumpet', notes('brass', 'G4 C5 E5 G5 - E5 G5 - - -', 0.09, volume=0.35, fall=0.7), louder=2)
# The trumpet's call, falling and in minor.
sound('match/round_lost', notes('brass', 'G4 - Eb4 - C4 - - -', 0.11, volume=0.35, fall=0.7), louder=1)
# Both in F, as is the tune for the best player, which follows.
sound('match/win',
      notes('brass', 'C5 F5 A5 C6 - A5 C6 - F6 - - - - -', 0.11, volume=0.35, fall=0.6) +
      notes('brass', '. . . F4+A4+C5 - . F4+A4+C5 - F4+A4+C5 - - - - -', 0.11, volume=0.14, fall=0.6) +
      notes('drum', 'F2 . . F2 . F2 F2 F2 F2 - - - -', 0.11, hold=2, volume=0.5) +
      noise(6000, 1.2, start=0.88, volume=0.25, fall=4) +
      notes('bell', '. . . . . . . . F6 A6 C7 F7 - -', 0.11, hold=4, volume=0.12), louder=3, wet=0.25)
sound('match/lose',
      notes('ua', 'C5 - B4 - Bb4 - A4 - - - - -', 0.17, volume=0.35, fall=0.6, wobble=0.015) +
      notes('brass', 'F4 - E4 - Eb4 - C4+F4 - - - - -', 0.17, volume=0.15, fall=0.6) +
      notes('drum', '. . . . . . F2 - - -', 0.17, volume=0.4), louder=2, wet=0.25)
