"""A small synthesiser. A sound is a list of voices, so that `+` mixes sounds."""
import collections
import io
import math
import random
import subprocess
import wave

import numpy as np

RATE = 44100
# How loud each family of sounds is, in decibels; `louder` tells how far one of them is from that.
LOUDNESS = {'music': -20, 'match': -15.5, 'effect': -17.5, 'mode': -15, 'voice': -17.5, 'GameVoice': -15, 'ui': -14, 'air': -34}
HALF_RATE = ('voice', 'GameVoice', 'air')  # has little above 11 kHz, and takes half the memory
WIDE = ('music', 'air')  # has two sides
Voice = collections.namedtuple('Voice', 'shape pitch to seconds start volume attack fall wobble side')
SHAPES = {
    'sine': lambda turns: np.sin(2 * np.pi * turns),
    'triangle': lambda turns: 4 * np.abs(turns % 1 - 0.5) - 1,
    'square': lambda turns: np.where(turns % 1 < 0.5, 0.5, -0.5),
    'saw': lambda turns: (turns % 1 - 0.5) * 1.2,
}
# Instruments: a sine that is bent by another one, so many times as high, or by itself (1). The louder, the brighter.
BENT = {'brass': (1, 1.2), 'strings': (1, 0.8), 'flute': (1, 0.35), 'reed': (2, 1.2)}
# What is plucked or struck rings in several tones: how many times as high, how loud, and how fast each dies (a second).
RINGS = {
    'pluck': [(n * (1 + 0.0003 * n * n), abs(math.sin(0.7 * n)) / n, 1.5 + 0.9 * n) for n in range(1, 13)],
    'bass': [(n, abs(math.sin(0.5 * n)) / n ** 0.8, 1 + 1.5 * n) for n in range(1, 11)],
    'wood': [(1, 1, 2), (3.93, 0.35, 18), (9.6, 0.15, 45)],
    'bell': [(1, 1, 1.5), (2.76, 0.3, 5), (5.4, 0.2, 12), (8.93, 0.1, 25)],
    'pan': [(1, 1, 3), (2, 0.5, 5), (3, 0.2, 8), (4.1, 0.12, 12)],
    'drum': [(1, 1, 5), (1.59, 0.6, 9), (2.14, 0.45, 13), (2.65, 0.3, 17), (3.16, 0.2, 22)],
}
# A shape of these letters, as "ia", is sung: where the mouth rings, in hertz.
VOWELS = {'a': (820, 1250, 2700), 'e': (480, 1950, 2650), 'i': (350, 2300, 3100), 'o': (520, 950, 2500), 'u': (400, 900, 2300)}
ACCENTS = (1, 0.7, 0.85, 0.75, 0.95, 0.7, 0.85, 0.8)  # how loud the eighths of a bar are
CHORDS = {'': (0, 4, 7), 'm': (0, 3, 7), '7': (0, 4, 7, 10), 'm7': (0, 3, 7, 10)}


def half_tones(note):
    """From C0."""
    return 'C D EF G A B'.index(note[0]) + note.count('#') - note[1:].count('b') + 12 * int(note[-1])


def hertz(note):
    """Of "C5", "F#4" or "Bb3"; a number stands for itself."""
    return 440 * 2 ** ((half_tones(note) - 57) / 12) if isinstance(note, str) else note


def tone(shape, pitch, seconds, to=None, start=0, volume=0.5, attack=0.004, fall=2, wobble=0, side=0, wide=0):
    """Glides from `pitch` to `to`, and dies away the faster the higher `fall` is.

    Where there are two sides it comes from a `side`, from -1 for left to 1 for right. With `wide` two of them play, so far
    to each side.
    """
    voice = Voice(shape, hertz(pitch), hertz(to or pitch), seconds, start, volume, attack, fall, wobble, side)
    if not wide:
        return [voice]
    return [voice._replace(pitch=voice.pitch * times, to=voice.to * times, volume=volume * 0.7, side=place)
            for times, place in ((0.997, -wide), (1.003, wide))]


def noise(pitch, seconds, **how):
    """A hiss around its pitch."""
    return tone('noise', pitch, seconds, **how)


def notes(shape, text, step, start=0, hold=1, strum=0, **how):
    """ "C5 E5+G5 . G5 -": one note a step; a point is a rest, and a dash holds the note before it.

    Those of a chord come so many seconds after each other as `strum` says.
    """
    words, mix = text.split(), []
    for place, word in enumerate(words):
        if word not in '.-':
            steps = 1
            while words[place + steps:place + steps + 1] == ['-']:
                steps += 1
            for string, note in enumerate(word.split('+')):
                mix += tone(shape, note, step * steps * hold, start=start + place * step + string * strum, **how)
    return mix


def beats(mix, text, step, start=0):
    """ "x . x x": the sound at each cross."""
    return [voice._replace(start=voice.start + start + place * step)
            for place, word in enumerate(text.split()) if word == 'x' for voice in mix]


def higher(mix, times):
    """The same at another pitch."""
    return [voice._replace(pitch=voice.pitch * times, to=voice.to * times) for voice in mix]


def echo(mix, seconds, volume):
    """The sound, and the same again later and softer, from the other side."""
    return mix + [voice._replace(start=voice.start + seconds, volume=voice.volume * volume, side=-voice.side or 0.5)
                  for voice in mix if volume]


def swing(mix, step, late):
    """Every other step comes later, by that part of a step."""
    return [voice._replace(start=voice.start + late * step * (int(voice.start / step + 0.01) % 2)) for voice in mix]


def by_hand(mix, step):
    """No two notes are alike: the beats are stressed, and all come a little late."""
    chance = random.Random(1)
    return [voice._replace(start=voice.start + chance.uniform(0, 0.012),
                           volume=voice.volume * ACCENTS[round(voice.start / step) % 8] * chance.uniform(0.85, 1))
            for voice in mix]


def of_chord(word, chord, above):
    """What "3" (its third), "8" (its root, an octave up) or "x" (all of it, close together) is in "Am", above a note."""
    root = chord[:2] if chord[1:2] in ('#', 'b') else chord[:1]
    kind, lowest = CHORDS[chord[len(root):]], half_tones(above)
    place = lowest + (half_tones(root + '0') - lowest) % 12
    if word == 'x':
        places = [lowest + (place + half - lowest) % 12 for half in kind]
    else:
        octave, degree = divmod(int(word) - 1, 7)
        places = [place + 12 * octave + kind[degree // 2]]
    return '+'.join('C C# D D# E F F# G G# A A# B'.split()[place % 12] + str(place // 12) for place in places)


def song(parts, order, band, step):
    """Its parts in that order; `sounds/music.py` tells how they are written."""
    mix, start = [], 0
    for name in order.split():
        rows = dict(parts[name])
        bars = [bar.split() for bar in rows.pop('chords').split('|')]
        chords = [bar[len(bar) * eighth // 8] for bar in bars for eighth in range(8)]
        for player, row in rows.items():
            words, how = row.replace('|', ' ').split(), band[player]
            if len(chords) % len(words):
                raise ValueError(f'{name}, {player}: {len(words)} eighths do not fit into {len(bars)} bars')
            words *= len(chords) // len(words)
            if isinstance(how, list):
                mix += beats(how, ' '.join(words), step, start)
                continue
            how = dict(how)
            above, again = how.pop('above', 'C4'), how.pop('echo', 0)
            words = [of_chord(word, chord, above) if word == 'x' or word.isdigit() else word for word, chord in zip(words, chords)]
            mix += echo(notes(text=' '.join(words), step=step, start=start, **how), 1.5 * step, again)
        start += len(chords) * step
    return by_hand(mix, step)


def follow(levels, shares):
    """What moves towards `levels` by that share of the way with each sample."""
    count, block = len(levels), 64
    levels, shares = (np.pad(row, (0, -count % block)).reshape(-1, block) for row in (levels, shares))
    keeps = np.cumprod(1 - shares, axis=1)
    moved, last = keeps * np.cumsum(shares * levels / keeps, axis=1), 0
    for row, kept in zip(moved, keeps):
        row += last * kept
        last = row[-1]
    return moved.ravel()[:count]


def hiss(pitches, chance, rate):
    shares = np.minimum(0.9, 4 * pitches / rate)
    level = follow(np.random.default_rng(chance.getrandbits(32)).uniform(-1, 1, len(pitches)) / np.sqrt(shares), shares)
    return level - follow(level, shares / 6)


def bend(turns, depth, times):
    other = np.sin(2 * np.pi * times * turns)
    if times == 1:
        other = np.sin(2 * np.pi * turns + depth * other)
    return np.sin(2 * np.pi * turns + depth * other)


def ring(shape, turns, pitch, seconds, rate):
    heard = [tone for tone in RINGS[shape] if pitch * tone[0] < 0.45 * rate]
    speed = (pitch / 440) ** 0.5  # what is small falls silent sooner
    loudest = sum(loud for _, loud, _ in heard) ** 0.5
    return sum(loud * np.sin(2 * np.pi * times * turns) * np.exp(-dies * speed * seconds) for times, loud, dies in heard) / loudest


def sing(vowels, pitches, chance, rate):
    """A hoarse voice that begins with a breath, through a mouth that moves from one vowel to the next."""
    size = (pitches[0] / 330) ** 0.35  # whoever has a high voice is small
    turn, last, rings, sung = 0, 0, [(0, 0)] * 3, []
    for i, pitch in enumerate(pitches):
        if i % 50 == 0:
            place = i / len(pitches) * (len(vowels) - 1)
            shapes = zip(VOWELS[vowels[int(place)]], VOWELS[vowels[math.ceil(place)]])
            mouth = []
            for here, there in shapes:
                ring = (here + (there - here) * (place % 1)) * size
                keeps = math.exp(-math.pi * (50 + ring * 0.07) / rate)
                mouth.append((2 * keeps * math.cos(2 * math.pi * ring / rate), -keeps * keeps))
        begins = math.exp(-i / rate / 0.02)
        turn += pitch * (1 - 0.2 * begins + 0.02 * chance.uniform(-1, 1)) / rate
        level = (turn % 1 - 0.5) * (1 - begins) + chance.uniform(-1, 1) * (0.08 + 0.5 * begins)
        for n, (once, twice) in enumerate(mouth):
            level = (1 - once - twice) * level + once * rings[n][0] + twice * rings[n][1]
            rings[n] = level, rings[n][0]
        sung.append(level - 0.9 * last)  # lips let out more of what is high
        last = level
    loudest = max(map(abs, sung))
    return [level / loudest for level in sung]


def samples(voice, rate):
    chance = random.Random(repr(voice))  # what sounds at once isn't in step
    count = int(voice.seconds * rate)
    i = np.arange(count)
    glide = (voice.to / voice.pitch) ** (1 / max(1, count))
    sway = 0.006 if voice.shape in BENT else 0  # of long notes
    pitches = voice.pitch * glide ** i * (1 + voice.wobble * np.sin(i * 110 / rate) +
                                          sway * np.minimum(1, i * 2 / rate) ** 2 * np.sin(i * 35 / rate))
    swell = np.minimum(np.minimum(1, i / (voice.attack * rate)), (count - i) / (0.005 * rate)) * (1 - i / count) ** voice.fall
    if voice.shape == 'noise':
        levels = hiss(pitches, chance, rate)
    elif set(voice.shape) <= set(VOWELS):
        levels = np.array(sing(voice.shape, pitches.tolist(), chance, rate))
    else:
        turns = np.cumsum(pitches / rate) + chance.random()
        if voice.shape in RINGS:
            levels = ring(voice.shape, turns, voice.pitch, i / rate, rate)
        elif voice.shape in BENT:
            times, depth = BENT[voice.shape]
            levels = bend(turns, depth * swell, times)
        else:
            levels = SHAPES[voice.shape](turns)
    return levels * swell


def room(rate):
    """What one clap sounds like in a small hall, to the left and to the right, after the clap itself."""
    chance = np.random.default_rng(1)
    seconds = np.arange(int(1.3 * rate)) / rate
    claps = chance.standard_normal((2, len(seconds))) * np.exp(-seconds / 0.22) * np.minimum(1, seconds / 0.015)
    pitches = np.fft.rfftfreq(len(seconds), 1 / rate)
    soft = 1 / (1 + (pitches / 3500) ** 2) * (pitches / 250) ** 2 / (1 + (pitches / 250) ** 2)  # neither hisses nor booms
    claps = np.fft.irfft(np.fft.rfft(claps) * soft, len(seconds))
    return claps / np.sqrt(np.sum(claps ** 2, axis=1, keepdims=True))


def in_room(sides, rate, wet):
    """The hall's answer comes at its beginning, too, so that a tune that is played over and over has no seam."""
    count = sides.shape[1]
    answer = np.fft.rfft(sides) * np.fft.rfft(room(rate), count)
    return sides + wet * np.fft.irfft(answer, count)


def loudness(sides, rate, whole):
    """In decibels, as from a phone, which plays little below 450 Hz: the whole, or its loudest tenth of a second.

    Headphones play the bass, too, and must not boom.
    """
    count = sides.shape[1]
    pitches = 1j * np.fft.rfftfreq(count, 1 / rate) / 450
    heard = np.fft.irfft(np.fft.rfft(sides) * pitches ** 2 / (1 + 1.41 * pitches + pitches ** 2), count)
    if whole:
        return 10 * math.log10(np.mean(heard ** 2))
    return max(loudest_tenth(heard, rate), loudest_tenth(sides, rate) - 5)


def loudest_tenth(sides, rate):
    tenth = rate // 10
    sums = np.concatenate([[0], np.cumsum(np.pad(np.mean(sides ** 2, axis=0), (0, tenth)))])
    return 10 * math.log10(np.max(sums[tenth:] - sums[:-tenth]) / tenth)


def ogg(mix, family, louder=0, loop=None, drive=0, wet=0):
    """With `loop` it is so many seconds long, and what rings beyond sounds at its beginning.

    The more `drive`, the denser it is, as from a loudspeaker that can't do more. `wet` is how much of the hall is heard.
    What is heard in a hall has two sides; that is for sounds without a place in the match.
    """
    wet = 0.3 if family == 'music' else wet
    is_wide = family in WIDE or wet > 0
    rate = RATE // 2 if family in HALF_RATE else RATE
    whole = int(max(voice.start + voice.seconds for voice in mix) * rate) + 2
    whole += rate if wet and not loop else 0  # until the room is silent
    length = round(loop * rate) if loop else whole
    sides, known = np.zeros((2 if is_wide else 1, max(whole, length))), {}
    for voice in mix:
        alike = voice._replace(start=0, volume=1, side=0)
        if alike not in known:
            known[alike] = samples(alike, rate)
        start, levels = int(voice.start * rate), voice.volume * known[alike]
        gains = [math.sqrt(1 - voice.side), math.sqrt(1 + voice.side)] if is_wide else [1]
        for side, gain in zip(sides, gains):
            side[start:start + len(levels)] += gain * levels
    beyond = sides[:, length:]
    sides = sides[:, :length]
    sides[:, :beyond.shape[1]] += beyond
    if drive:
        sides = np.tanh(drive * sides / np.max(np.abs(sides)))
    if wet:
        sides = in_room(sides, rate, wet)
    gain = 10 ** ((LOUDNESS[family] + louder - loudness(sides, rate, length > rate and loop)) / 20)
    sides = 20000 * np.tanh(sides * gain / 0.6)  # room for several at once
    if wet and not loop:
        sides = sides[:, :np.flatnonzero(np.max(np.abs(sides), axis=0) > 12)[-1] + 2]
    data = io.BytesIO()
    with wave.open(data, 'wb') as file:
        file.setparams((len(sides), 2, rate, 0, 'NONE', ''))
        file.writeframes(sides.T.astype('<i2').tobytes())
    return subprocess.run(['oggenc', '--quiet', '--quality=3', '--serial=1', '--output=-', '-'], input=data.getvalue(),
                          capture_output=True, check=True).stdout
