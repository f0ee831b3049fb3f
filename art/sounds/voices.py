"""What characters say: each in a voice of his own. `models/voices.py` gives them to their templates."""


def cry(pitch, seconds, to, **how):
    return tone('throat', pitch, seconds, to=to, wobble=0.03, **how)


for who, pitch in {'100': 0.85, '101': 1.4, '102': 0.62, '103': 1.12, 'crab': 2}.items():
    for name, mix in {
            'ouch_1': cry(620, 0.16, 380), 'ouch_2': cry(520, 0.2, 300), 'ouch_3': cry(700, 0.13, 480),
            'hup_1': cry(300, 0.1, 480), 'hup_2': cry(360, 0.12, 560), 'hup_3': cry(420, 0.09, 500),
            'cheer': notes('throat', 'G4 E5 -', 0.09, fall=1),
            'ohno': notes('throat', 'A4 F4 D4 -', 0.12, fall=1),
            'farewell': notes('throat', 'E5 C5 . G4 F4 E4 - -', 0.13, wobble=0.03, fall=1),
            'roar': cry(280, 0.45, 520, attack=0.08, fall=1) + noise(900, 0.4, to=1500, volume=0.2),
            'hum': notes('throat', 'E4 G4 A4 G4 -', 0.16, volume=0.3)}.items():
        sound(f'voice/{who}/{name}', higher(mix, pitch), louder={'roar': 3, 'hum': -5, 'hup': -3}.get(name.split('_')[0], 0))
