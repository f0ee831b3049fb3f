"""The ball game's crowd and fanfare."""

sound('mode/cheer', noise(1100, 2.4, to=1700, volume=0.45, attack=0.25) + notes('square', 'C5 E5 G5 C6 - G5 C6 - - -', 0.1, volume=0.25))
sound('mode/groan', noise(900, 1.4, to=400, volume=0.35, attack=0.2) + notes('throat', 'E4 - Eb4 - D4 - - -', 0.15, volume=0.25))
sound('music/kick_off', notes('square', 'G4 . G4 G4 C5 - E5 -  G5 - E5 G5 C6 - - -', 0.18, volume=0.2, fall=0.7) +
      notes('triangle', 'C3 . . . C3 . G2 .  C3 . . . C4 - - -', 0.18, hold=1.2), louder=5)
