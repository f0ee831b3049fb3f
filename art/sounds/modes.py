"""The ball game's crowd and fanfare."""



def crowd(vowels, to, seconds):
    """Ten throats, one after the other."""
    return [voice for n in range(10)
            for voice in tone(vowels, 200 * 1.12 ** n, seconds, to=200 * 1.12 ** n * to, start=n * 7 % 10 * 0.03,
                              volume=0.12, attack=0.15, fall=1)]


sound('mode/cheer', noise(1100, 2.4, to=1700, volume=0.3, attack=0.25) + crowd('ea', 1.1, 1.9) +
      notes('brass', 'C5 E5 G5 C6 - G5 C6 - - -', 0.1, volume=0.25))
sound('mode/groan', noise(900, 1.4, to=400, volume=0.2, attack=0.2) + crowd('aou', 0.7, 1.1))
sound('music/kick_off', notes('brass', 'G4 . G4 G4 C5 - E5 -  G5 - E5 G5 C6 - - -', 0.18, volume=0.2, fall=0.7) +
      notes('brass', 'C4+E4 - - - E4+G4 - G4+C5 -  G4+B4 - - - E4+G4 - - -', 0.18, volume=0.07, fall=0.5) +
      notes('bass', 'C3 . . . C3 . G2 .  G2 . . . C3 - - -', 0.18, volume=0.2), louder=6)
