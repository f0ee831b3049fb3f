"""The air of each place: what one hears there when nobody fights. It is soft, and goes on for half a minute."""

LENGTH = 32


def strewn(count, *kinds, loud=1):
    """So many of these, here and there, near and far."""
    chance, mix = random.Random(count), []
    for n in range(count):
        start = (n + chance.random() * 0.8) * LENGTH / count
        side, far = chance.uniform(-0.9, 0.9), chance.uniform(0.3, 1) * loud
        times = chance.choice((0.9, 1, 1.1))
        mix += [voice._replace(start=voice.start + start, side=side, volume=voice.volume * far)
                for voice in higher(kinds[n % len(kinds)], times)]
    return mix


def gusts(pitch, volume, count=8):
    """A breeze that comes from all sides in turn."""
    gust = noise(pitch, 2.4 * LENGTH / count, to=pitch * 1.3, volume=volume / 2, attack=LENGTH / count, fall=1)
    return [voice._replace(start=n * LENGTH / count, side=(-0.7, 0.5, -0.2, 0.8)[n % 4])
            for n in range(count) for voice in gust]


TITS = beats(tone('sine', 3600, 0.09, to=4300, volume=0.3) +
             tone('sine', 2900, 0.1, to=2700, start=0.1, volume=0.25), 'x x x', 0.23)
TRILL = beats(tone('sine', 4600, 0.05, to=3900, volume=0.22), ' '.join('x' * 9), 0.06)
WHISTLER = notes('sine', 'G7 E7 . A7 G7 E7', 0.13, volume=0.25, wobble=0.012, attack=0.02, fall=1)
CUCKOO = notes('flute', 'E5 - C5 - . . . . E5 - C5 -', 0.17, volume=0.25, attack=0.03, fall=1)
BEE = tone('saw', 185, 3.5, to=170, volume=0.035, attack=1.5, fall=1, wobble=0.03)
GULL = notes('iau', '. G5 . A5 . G5 . E5', 0.2, hold=1.8, volume=0.3, fall=0.8)
SURF = (noise(420, 7, to=750, volume=0.9, attack=2.6, fall=1.6) +
        noise(3600, 4.5, to=2200, start=2.2, volume=0.3, attack=0.7, fall=2))
LAP = noise(700, 0.5, to=1500, volume=0.35, attack=0.12) + tone('sine', 300, 0.12, to=520, start=0.15, volume=0.06)
BUOY = tone('bell', 392, 3, volume=0.3, fall=1) + tone('bell', 392, 3, start=1.1, volume=0.2, fall=1)
CREAK = (tone('reed', 88, 0.7, to=118, volume=0.1, attack=0.25, wobble=0.09) +
         tone('drum', 130, 0.3, start=0.75, volume=0.25))
HORN = notes('brass', 'F2+C3', 2.6, volume=0.2, attack=0.3, fall=0.5)
CRICKETS = beats(beats(tone('sine', 4400, 0.025, volume=0.1), 'x x x', 0.035), ' '.join('x' * 8), 0.3)
PARROT = notes('aio', 'E5 . C5', 0.14, hold=1.6, volume=0.3)
DRUMS = notes('drum', 'C3 . G2 C3 . C3 G2 .', 0.21, hold=2, volume=0.25)
HENS = notes('oa', 'D5 . C5 . D5 C5 . G5', 0.13, hold=0.7, volume=0.2)
CHIMES = notes('bell', 'E6 B5 . G6 D6 . . A6', 0.19, hold=8, volume=0.1)
TALKERS = ('aeoa', 150, 130), ('oeia', 210, 240), ('uaeo', 180, 160), ('eaou', 250, 220)
TALK = [voice for n, (vowels, pitch, to) in enumerate(TALKERS)
        for voice in tone(vowels, pitch, 0.9, to=to, start=n * 0.4, volume=0.14, attack=0.1, fall=0.7)]
OWL = notes('flute', 'E4 . E4 D4 - -', 0.19, volume=0.22, attack=0.05, fall=1, wobble=0.01)
CLAPS = beats(noise(1800, 0.03, volume=0.3), 'x x . x x x', 0.19)

for place, mix in {
        'garden': gusts(500, 0.3) + gusts(3000, 0.1, 6) + strewn(9, TITS, TRILL, WHISTLER) +
                  strewn(2, CUCKOO, loud=0.6) + strewn(3, BEE),
        'yard': gusts(420, 0.3) + strewn(5, TRILL, TITS) + strewn(4, HENS, loud=0.7) + strewn(2, CHIMES),
        'harbor': gusts(600, 0.2) + strewn(6, SURF, loud=0.7) + strewn(13, LAP) + strewn(4, GULL) +
                  strewn(3, CREAK) + strewn(2, BUOY, HORN, loud=0.7),
        'beach': strewn(7, SURF) + gusts(900, 0.12) + strewn(4, GULL, loud=0.8),
        'island': strewn(6, SURF, loud=0.6) + gusts(900, 0.18) + strewn(7, CRICKETS) +
                  strewn(4, PARROT, WHISTLER) + strewn(2, DRUMS, loud=0.4),
        'observatory': gusts(450, 0.25) + strewn(11, CRICKETS) + strewn(3, OWL) + strewn(3, CHIMES, loud=0.6),
        'fair': gusts(700, 0.2) + strewn(11, TALK) + strewn(4, CLAPS, loud=0.7) + strewn(2, CHIMES, loud=0.7),
        'pitch': gusts(800, 0.35) + strewn(15, TALK) + strewn(6, CLAPS)}.items():
    sound(f'air/{place}', mix, loop=LENGTH)
