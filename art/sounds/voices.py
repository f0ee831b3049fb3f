"""What characters say: each in a voice of his own. `models/voices.py` gives them to their templates."""

for who, pitch in {'100': 0.85, '101': 1.4, '102': 0.62, '103': 1.12, 'crab': 2}.items():
    for name, mix in {
            'ouch_1': tone('au', 620, 0.2, to=340), 'ouch_2': tone('oi', 480, 0.22, to=330),
            'ouch_3': tone('ai', 700, 0.16, to=480),
            'hup_1': tone('ua', 300, 0.14, to=460), 'hup_2': tone('e', 420, 0.13, to=330),
            'hup_3': tone('oa', 380, 0.12, to=520),
            'battle_1': tone('iaa', 380, 0.38, to=620, fall=0.8),
            'battle_2': notes('ei', 'E4 . .', 0.1) + notes('a', '. A4 -', 0.1, fall=1),
            'battle_3': notes('ua', 'G4 . . .', 0.09) + notes('o', '. C5 - -', 0.09, fall=1),
            'cheer': notes('ia', 'G4 . . .', 0.1) + notes('ei', '. E5 - -', 0.1, fall=1),
            'ohno': notes('ou', 'A4 F4 D4 -', 0.12, fall=1),
            'farewell': notes('ao', 'E5 C5 . G4 F4 E4 - -', 0.13, wobble=0.03, fall=1),
            'roar': tone('oao', 240, 0.5, to=420, attack=0.06, fall=0.8, wobble=0.07) +
                    noise(900, 0.4, to=1500, volume=0.15),
            'hum': notes('o', 'E4 G4 A4 G4 -', 0.16, volume=0.3, attack=0.03)}.items():
        louder = {'roar': 3, 'hum': -5, 'hup': -3}.get(name.split('_')[0], 0)
        sound(f'voice/{who}/{name}', higher(mix, pitch), louder=louder)
