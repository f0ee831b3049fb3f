"""The tunes. Each has parts of eight bars, and tells their order.

A part has its chords, and a row for each player. A row is in eighths and is played over and over until the part ends:
"C5" is a note, a dash holds it, a point is a rest; "1", "3", "5", "7" and "8" are notes of the chord, and "x" is the
whole chord, or a beat of a drum. A melody meets its chord on the first and the third beat.
"""

PLAYERS = {
    'horn': dict(shape='brass', volume=0.2, attack=0.012, fall=0.7, echo=0.25, wide=0.25),
    'flute': dict(shape='flute', volume=0.17, attack=0.03, fall=0.6, echo=0.25, side=-0.2),
    'clarinet': dict(shape='reed', volume=0.17, attack=0.015, fall=0.8, echo=0.25, side=0.2),
    'accordion': dict(shape='reed', volume=0.15, attack=0.02, fall=0.4, echo=0.2, wide=0.35),
    'pans': dict(shape='pan', volume=0.3, hold=1.6, fall=2, echo=0.25, side=-0.15),
    'marimba': dict(shape='wood', volume=0.2, hold=2, fall=4, echo=0.25, side=0.45),
    'bells': dict(shape='bell', volume=0.1, above='C5', hold=3, fall=3, echo=0.25, side=-0.6),
    'harp': dict(shape='pluck', volume=0.13, above='G3', hold=3, fall=4, side=-0.4),
    'guitar': dict(shape='pluck', volume=0.12, above='C4', hold=1.1, fall=1.3, strum=0.012, side=0.5),
    'choir': dict(shape='strings', volume=0.06, above='C4', hold=1.15, attack=0.09, fall=0.25, wide=0.8),
    'bass': dict(shape='bass', volume=0.28, above='E2', fall=1),
    'kick': tone('sine', 150, 0.14, to=45, volume=0.4) + tone('triangle', 900, 0.03, to=200, volume=0.25),
    'tom': tone('drum', 140, 0.25, to=110, volume=0.3, side=-0.4),
    'snare': noise(2600, 0.12, volume=0.35, side=0.1) + tone('triangle', 330, 0.07, to=200, volume=0.2, side=0.1),
    'hat': noise(8000, 0.04, volume=0.16, side=0.35),
    'brush': noise(3500, 0.17, volume=0.25, attack=0.05, side=-0.25),
    'shaker': noise(7000, 0.05, volume=0.16, attack=0.015, side=-0.5),
    'snap': noise(2200, 0.06, volume=0.35, side=-0.3) + tone('triangle', 1500, 0.03, to=900, volume=0.15, side=-0.3),
}


def tune(name, order, parts, step, late=0, louder=0):
    """`step` is an eighth in seconds; with `late` they swing."""
    mix = swing(song(parts, order, PLAYERS, step), step, late)
    sound(f'music/{name}', mix, loop=64 * step * len(order.split()), louder=louder)


tune('lobby', 'stroll friends garden stroll', step=0.26, late=0.16, louder=-1, parts={
    'stroll': {
        'chords': 'C | E7 | Am | F | C | A7 | Dm G7 | C',
        'flute': '''G5 - E5 G5 - A5 G5 -  | G#5 - E5 G#5 - B5 G#5 - | A5 - E5 A5 - B5 C6 -  | A5 - - - . F5 G5 A5
                    G5 - E5 C5 - D5 E5 -  | G5 - E5 C#5 - D5 E5 -   | F5 - E5 D5 - B4 D5 -  | C5 - - - . . E5 F5''',
        'choir': 'x - - - x - - -', 'guitar': '. . x . . x x .', 'bass': '1 - - . 1 - 5 .',
        'brush': '. . x . . . x .', 'shaker': 'x . x x'},
    'friends': {
        'chords': 'C | E7 | Am | F | C | A7 | Dm G7 | C',
        'clarinet': '''G5 - E5 G5 C6 - G5 -  | G#5 - E5 G#5 D6 - B5 - | C6 - A5 E5 - A5 B5 -  | A5 - - - . F5 G5 A5
                       G5 - E5 C5 - D5 E5 -  | G5 - E5 C#5 - D5 E5 -  | F5 - A5 - G5 - F5 -   | E5 - - - . . . .''',
        'marimba': '. . . 8 . 5 3 .',
        'choir': 'x - - - x - - -', 'guitar': '. . x . . x x .', 'bass': '1 - - 5 1 - 5 8',
        'kick': 'x . . . . . . .', 'brush': '. . x . . . x .', 'shaker': 'x . x x'},
    'garden': {
        'chords': 'F | C | F | C | F | Em Am | D7 | G7',
        'flute': '''C6 - - - A5 - F5 -  | G5 - - - - - . .   | A5 - - - F5 - A5 -   | E5 - - - - - . .
                    F5 - G5 - A5 - F5 - | G5 - B5 - C6 - A5 - | A5 - F#5 - D5 - F#5 - | G5 - - . D5 E5 F5 F#5''',
        'bells': '''. . . . . . . . | . . . . E6 . G6 . | . . . . . . . . | . . . . C6 . E6 .
                    . . . . . . . . | . . . . . . . .   | . . . . . . . . | . . B5 D6 . . . .''',
        'choir': 'x - - - x - - -', 'harp': '1 5 8 5 10 8 5 3', 'bass': '1 - - - 1 - - -', 'brush': '. . x . . . x .'},
})

# The lobby plays this one or the one above.
tune('lobby_picnic', 'blanket basket brook blanket', step=0.25, late=0.14, louder=-1, parts={
    'blanket': {
        'chords': 'F | Dm | Gm | C7 | F | D7 | Gm C7 | F',
        'clarinet': '''C5 - F5 - A5 - G5 F5   | F5 - D5 - A4 - . .   | Bb4 - D5 - G5 - F5 D5  | E5 - - - - - . .
                       C5 - F5 - A5 - C6 A5   | A5 - F#5 - D5 - . .  | Bb5 - A5 G5 E5 - G5 -  | F5 - - - . . . .''',
        'marimba': '. . 5 . . 3 5 .',
        'choir': 'x - - - x - - -', 'guitar': '. . x . . x x .', 'bass': '1 - - 5 1 - - .',
        'brush': '. . x . . . x .', 'shaker': 'x . x x'},
    'basket': {
        'chords': 'F | Dm | Gm | C7 | F | D7 | Gm C7 | F',
        'flute': '''C5 - F5 A5 C6 - A5 -   | A5 - F5 - D5 - F5 -   | G5 - Bb5 - D6 - Bb5 -  | C6 - - - G5 - . .
                    C5 - F5 A5 C6 - D6 C6  | A5 - - F#5 D5 - F#5 A5 | Bb5 - G5 D5 E5 - C6 Bb5 | A5 - - - F5 - . .''',
        'marimba': '. . . 8 . 5 3 .',
        'choir': 'x - - - x - - -', 'guitar': '. . x . . x x .', 'bass': '1 - - 5 1 - 5 8',
        'kick': 'x . . . . . . .', 'brush': '. . x . . . x .', 'shaker': 'x . x x'},
    'brook': {
        'chords': 'Bb | C | Am | Dm | Bb | F | G7 | C7',
        'flute': '''D6 - - - Bb5 - F5 -  | E5 - G5 - C6 - - -  | C6 - - - A5 - E5 -  | D5 - F5 - A5 - - -
                    D5 - F5 - Bb5 - D6 - | C6 - - - A5 - F5 -  | B5 - A5 - G5 - D5 - | E5 - G5 - Bb5 - . .''',
        'bells': '''. . . . . . . . | . . . . . . E6 G6 | . . . . . . . . | . . . . . . D6 F6
                    . . . . . . . . | . . . . C6 . F6 . | . . . . . . . . | . . . . E6 . C6 .''',
        'choir': 'x - - - x - - -', 'harp': '1 5 8 5 10 8 5 3', 'bass': '1 - - - 1 - - -', 'brush': '. . x . . . x .'},
})

# The match, and those at the harbor, on the island and below the stars.
tune('match', 'hook answer sun answer street', step=0.2, louder=-4, parts={
    'hook': {
        'chords': 'Am | F | C | G | Am | F | Dm | E7',
        'horn': '''A5 - - E5 - - G5 -  | F5 - - C5 - - D5 -  | E5 - - G5 - - E5 -  | D5 - D5 E5 D5 C5 B4 .
                   A5 - - E5 - - G5 -  | F5 - - C5 - - F5 -  | F5 E5 D5 - A5 - F5 - | E5 - - G#5 B5 - . .''',
        'choir': 'x - - - - - - -', 'guitar': '. x . x . x . x', 'bass': '1 - 1 8 1 . 5 8',
        'kick': 'x . . . x x . .', 'snare': '. . x . . . x . | . . x . . . x . | . . x . . . x . | . . x . . x x x',
        'hat': '. x', 'shaker': 'x'},
    'answer': {
        'chords': 'Am | F | C | G | Am | F | Dm E7 | Am',
        'horn': '''A5 - - E5 - - G5 -  | F5 - - C5 - - D5 -  | E5 - G5 - C6 - G5 -  | B5 - A5 G5 - D5 B4 .
                   A5 - - E5 - - G5 -  | F5 - - C5 - - F5 -  | D5 - F5 - E5 - G#5 - | A5 - - - . . . .''',
        'marimba': '8 . 5 3 . 5 8 .',
        'choir': 'x - - - x - - -', 'guitar': '. x . x . x . x', 'bass': '1 - 1 8 1 . 5 8',
        'kick': 'x . . . x x . .', 'snare': '. . x . . . x . | . . x . . . x . | . . x . . . x . | . . x . x . x x',
        'hat': '. x', 'shaker': 'x'},
    'sun': {
        'chords': 'F | G | C | Am | F | G | C | E7',
        'flute': '''A5 - - - F5 - A5 -  | B5 - - - G5 - D5 -  | E5 - G5 - - - E5 -  | C5 - E5 - - - . .
                    A5 - - - F5 - A5 -  | B5 - - - D6 - B5 -  | C6 - - G5 - - E5 -  | G#5 - - - B5 - - .''',
        'bells': '. . 8 . . 5 . 8',
        'choir': 'x - - - - - - -', 'harp': '1 3 5 8 5 3 5 8', 'bass': '1 - 8 - 1 - 8 5',
        'kick': 'x . x . x . x .', 'snare': '. . x . . . x .', 'hat': '. x'},
    'street': {
        'chords': 'Am | Am | Dm | Am | F | F | G | E7',
        'marimba': '''E5 E5 . C5 - D5 E5 .  | . . . . . . . .       | F5 F5 . D5 - E5 F5 .  | . . . . . . . .
                      A5 A5 . F5 - G5 A5 .  | . . . . . . . .       | B5 B5 . G5 - A5 B5 .  | B5 . G#5 . E5 E5 G#5 B5''',
        'clarinet': '''. . . . . . . .       | . . E5 - A5 - E5 .    | . . . . . . . .       | . . E5 - A5 - C6 .
                       . . . . . . . .       | . . F5 - C6 - A5 .    | . . . . . . . .       | . . . . . . . .''',
        'choir': 'x - - - - - - -', 'bass': '1 . 1 . 8 . 5 1',
        'kick': 'x . . x . . x .', 'snap': '. . x . . . x .', 'hat': 'x . x x'},
})

tune('harbor', 'haul away fog haul away', step=0.2, louder=-4, parts={
    'haul': {
        'chords': 'Dm | C | Dm | Am | Dm | C | F C | Dm',
        'accordion': '''D5 - D5 E5 F5 - D5 -  | E5 - C5 - G5 - E5 -  | F5 - F5 G5 A5 - F5 -  | E5 - C5 - A4 - . .
                        D5 - D5 E5 F5 - D5 -  | E5 - G5 - C6 - G5 -  | A5 - F5 - G5 - E5 -    | D5 - - - D5 . . .''',
        'choir': 'x - - - - - - -', 'guitar': '. . x . . . x .', 'bass': '1 - . . 5 - . .',
        'kick': 'x . . . x . . .', 'snap': '. . x . . . x .', 'shaker': 'x . x x'},
    'away': {
        'chords': 'F | C | Gm | Dm | F | C | Gm A7 | Dm',
        'horn': '''A5 - - A5 C6 - A5 -   | G5 - - E5 G5 - . .  | Bb5 - - A5 G5 - D5 -   | F5 - E5 - D5 - . .
                   A5 - - A5 C6 - D6 C6  | C6 - G5 - E5 - G5 -  | Bb5 - A5 G5 E5 - C#5 -  | D5 - - - . . . .''',
        'marimba': '. 5 . 8 . 5 . 3',
        'choir': 'x - - - x - - -', 'guitar': '. . x . . x x .', 'bass': '1 - 8 . 5 - 8 .',
        'kick': 'x . . x x . . .', 'snare': '. . x . . . x . | . . x . . . x x', 'hat': '. x', 'shaker': 'x'},
    'fog': {
        'chords': 'Bb | F | Gm | Dm | Bb | C | Gm | A7',
        'flute': '''D6 - - - Bb5 - F5 -  | A5 - - - C6 - A5 -  | Bb5 - - - G5 - D5 -  | F5 - A5 - D6 - - -
                    D6 - - - F5 - Bb5 -  | G5 - - - E5 - G5 -  | Bb5 - A5 - G5 - D5 -  | E5 - - G5 C#5 - E5 -''',
        'bells': '. . . . 8 . . 5',
        'choir': 'x - - - - - - -', 'harp': '1 5 8 5 10 8 5 3', 'bass': '1 - - - 5 - - -',
        'kick': 'x . . . . . . .', 'brush': '. . x . . . x .'},
})

tune('island', 'shore palms drums shore palms', step=0.2, louder=-4, parts={
    'shore': {
        'chords': 'G | C | D | G | G | C | D7 | G',
        'pans': '''B5 - - G5 - - D5 -  | C6 - - G5 - - E5 -  | A5 - - F#5 - - A5 -  | G5 - - B5 - - . .
                   B5 - - D6 - - B5 -  | C6 - - E6 - - C6 -  | A5 - - C6 - - F#5 -  | G5 - - - - . . .''',
        'choir': 'x - - - - - - -', 'guitar': '. x . x . x . x', 'bass': '1 . . 5 . . 8 .',
        'kick': 'x . . x . . x .', 'snap': '. . x . . . x .', 'shaker': 'x'},
    'palms': {
        'chords': 'Em | C | G | D | Em | C | Am | D7',
        'flute': '''G5 - B5 - - E5 - G5  | G5 - - E5 - - C5 -  | D5 - G5 - - B5 - A5  | A5 - - F#5 - - . .
                    G5 - B5 - - E6 - D6  | C6 - - G5 - - E5 -  | A5 - - C6 - - E5 -   | F#5 - A5 - - C6 - D6''',
        'pans': '. . 5 . . 8 . 5',
        'choir': 'x - - - - - - -', 'guitar': '. x . x . x . x', 'bass': '1 . . 1 . . 5 8',
        'kick': 'x . . x . . x .', 'snare': '. . x . . . x .', 'hat': '. x', 'shaker': 'x'},
    'drums': {
        'chords': 'G | G | C | G | G | G | D | D7',
        'marimba': '''D5 D5 . B4 - D5 G5 .  | . . . . . . . .      | E5 E5 . C5 - E5 G5 .   | . . . . . . . .
                      B5 B5 . G5 - B5 D6 .  | . . . . . . . .      | A5 A5 . F#5 - A5 D6 .  | C6 - A5 - F#5 - D5 -''',
        'clarinet': '''. . . . . . . .      | . . G5 - B5 - D5 .   | . . . . . . . .        | . . B5 - D6 - G5 .
                       . . . . . . . .      | . . D6 - B5 - G5 .   | . . . . . . . .        | . . . . . . . .''',
        'choir': 'x - - - - - - -', 'bass': '1 . . 1 . . 5 .',
        'kick': 'x . x x . x x .', 'tom': 'x . . x . . x x', 'snap': '. . x . . . x .', 'shaker': 'x'},
})

tune('stars', 'night comet drift night comet', step=0.2, louder=-4, parts={
    'night': {
        'chords': 'Em | C | G | D | Em | C | Am | B7',
        'flute': '''B5 - - G5 E5 - G5 -   | G5 - - E5 C5 - E5 -   | D5 - G5 - B5 - A5 G5  | A5 - - - F#5 - . .
                    B5 - - G5 E5 - G5 B5  | C6 - - G5 E5 - G5 -   | A5 - C6 - E6 - C6 A5  | B5 - - A5 F#5 - D#5 .''',
        'bells': '. . 8 . . 5 . 8',
        'choir': 'x - - - - - - -', 'harp': '1 5 8 10 8 5 8 5', 'bass': '1 - 1 8 1 . 5 8',
        'kick': 'x . . . x x . .', 'snap': '. . x . . . x .', 'hat': '. x', 'shaker': 'x'},
    'comet': {
        'chords': 'C | D | G | Em | C | D | B7 | Em',
        'horn': '''E5 - G5 - C6 - G5 -  | F#5 - A5 - D6 - - -  | D6 - B5 - G5 - B5 -    | E5 - G5 - B5 - . .
                   C6 - - G5 E5 - G5 -  | D6 - - A5 F#5 - A5 -  | B5 - A5 - F#5 - D#5 -  | E5 - - - . . . .''',
        'bells': '''. . . . . . . .      | . . . . . . A5 D6    | . . . . . . . .        | . . . . . . B5 E6
                    . . . . . . . .      | . . . . . . . .      | . . . . . . . .        | . . G5 B5 E6 . B5 .''',
        'choir': 'x - - - x - - -', 'guitar': '. x . x . x . x', 'bass': '1 - 8 - 1 - 8 5',
        'kick': 'x . x . x . x .', 'snare': '. . x . . . x .', 'hat': '. x', 'shaker': 'x'},
    'drift': {
        'chords': 'Em | Em | Am | Em | C | C | D | B7',
        'marimba': '''E5 . G5 . B5 . G5 .  | . . . . . . . .      | A5 . C6 . E6 . C6 .  | . . . . . . . .
                      E5 . G5 . C6 . G5 .  | . . . . . . . .      | F#5 . A5 . D6 . A5 . | B5 . A5 . F#5 F#5 A5 B5''',
        'clarinet': '''. . . . . . . .      | . . B5 - E5 - G5 .   | . . . . . . . .      | . . G5 - B5 - E5 .
                       . . . . . . . .      | . . G5 - E5 - C5 .   | . . . . . . . .      | . . . . . . . .''',
        'choir': 'x - - - - - - -', 'bass': '1 . . 1 . . 5 .',
        'kick': 'x . . x . . x .', 'snap': '. . x . . . x .', 'shaker': 'x . x x'},
})

tune('login', 'morning window', step=0.22, louder=-1, parts={
    'morning': {
        'chords': 'G | Bm | C | D | G | Em | C D | G',
        'flute': '''D5 - B4 D5 - E5 D5 -  | D5 - B4 D5 - F#5 D5 - | E5 - C5 E5 - G5 E5 -  | F#5 - - - . D5 E5 F#5
                    G5 - D5 B4 - C5 D5 -  | G5 - E5 B4 - C5 D5 -  | E5 - C5 - A4 - D5 -   | B4 - - - . . . .''',
        'choir': 'x - - - x - - -', 'harp': '1 5 8 10 12 10 8 5', 'bass': '1 - - - 1 - - -'},
    'window': {
        'chords': 'Em | C | G | D | Em | C | Am7 | D7',
        'clarinet': '''B5 - - - G5 - E5 -  | E5 - - - G5 - - -  | D5 - - - B4 - D5 -  | F#5 - - - A5 - . .
                       B5 - - - G5 - E5 -  | G5 - - - E5 - C5 -  | E5 - - - C5 - A4 -  | D5 - - - - - . .''',
        'bells': '. . . . . 8 . 5',
        'choir': 'x - - - - - - -', 'harp': '1 5 8 10 12 10 8 5', 'bass': '1 - - - 5 - - -', 'shaker': '. . x .'},
})

tune('heroes', 'tiptoe parade', step=0.23, late=0.12, parts={
    'tiptoe': {
        'chords': 'Dm | Dm | G | Dm | Dm | Dm | Bb A7 | Dm',
        'clarinet': '''. . D5 F5 - A5 . G#5  | A5 - F5 D5 . . . .  | . . D5 G5 - B5 . A5   | A5 - F5 D5 . . . .
                       . . D5 F5 - A5 . G#5  | A5 - C6 A5 - F5 . . | D5 - F5 - E5 - C#5 -  | D5 - . A4 . D5 . .''',
        'marimba': '''. . . . . . . . | . . . . . A5 F5 . | . . . . . . . . | . . . . . F5 A5 .
                      . . . . . . . . | . . . . . . . .   | . . . . . . . . | . . . . . . . .''',
        'choir': 'x - - - x - - -', 'bass': '1 . 3 . 5 . 3 .', 'snap': '. . x . . . x .', 'shaker': 'x . x x'},
    'parade': {
        'chords': 'F | C | Gm | A7 | F | C | Bb | A7',
        'horn': '''C6 - A5 F5 - G5 A5 -  | G5 - E5 C5 - D5 E5 -  | D5 - G5 Bb5 - A5 G5 -  | A5 - - - . . . .
                   C6 - A5 F5 - G5 A5 -  | G5 - E5 C5 - E5 G5 -  | F5 - D5 F5 - G5 F5 -   | E5 - C#5 E5 - . . .''',
        'marimba': '. 5 . 8 . 5 . 3',
        'choir': 'x - - - x - - -', 'bass': '1 - 5 - 1 - 5 -',
        'kick': 'x . . . x . . .', 'snap': '. . x . . . x .', 'shaker': 'x'},
})

# ---- how it went: the best player, then one's own side
tune('best', 'honour thanks', step=0.25, louder=-1, parts={
    'honour': {
        'chords': 'F | C | Dm | Bb | F | C | Bb C | F',
        'horn': '''C5 - - F5 - - G5 -  | G5 - - E5 - - C5 -  | F5 - - A5 - - G5 -    | F5 - - D5 - - - -
                   C5 - - F5 - - A5 -  | G5 - - C6 - - - -   | Bb5 - A5 - G5 - E5 -  | F5 - - - - - . .''',
        'choir': 'x - - - x - - -', 'harp': '1 5 8 5 10 8 5 3', 'bass': '1 - - - 1 - - -', 'brush': '. . x . . . x .'},
    'thanks': {
        'chords': 'Dm | Am | Bb | F | Gm | F | Bb C | C7',
        'flute': '''A5 - - - F5 - A5 -  | C6 - - - A5 - E5 -  | D5 - - - F5 - Bb5 -  | A5 - - - - - . .
                    Bb5 - - - G5 - D5 - | C5 - - - F5 - A5 -  | D5 - F5 - E5 - G5 -  | G5 - - - - - . .''',
        'bells': '. . . . . 5 . 8',
        'choir': 'x - - - x - - -', 'harp': '1 5 8 5 10 8 5 3', 'bass': '1 - - - 1 - - -', 'brush': '. . x . . . x .'},
})

tune('win', 'fanfare dance', step=0.18, louder=1, parts={
    'fanfare': {
        'chords': 'C | C | F | G | C | Am | F G | C',
        'horn': '''G4 C5 E5 G5 - E5 G5 - | C6 - - - - - . .   | A5 - F5 A5 C6 - A5 -  | B5 - G5 - D5 - G5 -
                   C6 - - G5 - - B5 -    | A5 - - E5 - - G5 - | F5 - A5 - G5 - B5 -   | C6 - - - - - . .''',
        'choir': 'x - - - x - - -', 'guitar': '. x . x . x . x', 'bass': '1 - 5 - 1 - 5 -',
        'kick': 'x . . . x . . .', 'snare': '. . x . . . x x', 'hat': 'x'},
    'dance': {
        'chords': 'F | C | Dm | Am | F | C | D7 | G7',
        'flute': '''A5 - - F5 - - A5 -  | G5 - - E5 - - G5 -  | F5 - - D5 - - F5 -   | E5 - - - C5 - E5 -
                    A5 - - F5 - - A5 -  | G5 - - C6 - - G5 -  | F#5 - A5 - C6 - A5 - | B5 - - - G5 A5 B5 .''',
        'marimba': '8 . 5 3 . 5 8 .',
        'choir': 'x - - - x - - -', 'guitar': '. x . x . x . x', 'bass': '1 - 8 - 1 - 8 5',
        'kick': 'x . x . x . x .', 'snare': '. . x . . . x .', 'hat': '. x'},
})

tune('lose', 'rain', step=0.26, louder=-1, parts={
    'rain': {
        'chords': 'Am | F | Dm | E7 | F | C | Dm G7 | C',
        'clarinet': '''A5 - - E5 - - G5 -  | F5 - - C5 - - - -  | D5 - - F5 - - E5 -  | E5 - - B4 - - - -
                       C5 - - A4 - - C5 -  | E5 - - C5 - - E5 -  | D5 - F5 - D5 - B4 - | C5 - - - - - . .''',
        'choir': 'x - - - x - - -', 'harp': '1 . 5 . 8 . 5 .', 'bass': '1 - - - 1 - - -', 'brush': '. . . . . . x .'},
})
