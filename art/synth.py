"""A small synthesiser. A sound is a list of voices, so that `+` mixes sounds."""
import array
import collections
import io
import math
import random
import wave

RATE = 44100
# How loud each family of sounds is, in decibels; `louder` tells how far one of them is from that.
LOUDNESS = {'music': -18, 'match': -15.5, 'effect': -17.5, 'mode': -15, 'voice': -17.5, 'GameVoice': -15, 'ui': -14}
Voice = collections.namedtuple('Voice', 'shape pitch to seconds start volume attack fall wobble')
SHAPES = {
    'sine': lambda turn: math.sin(2 * math.pi * turn),
    'triangle': lambda turn: 4 * abs(turn % 1 - 0.5) - 1,
    'square': lambda turn: 0.5 if turn % 1 < 0.5 else -0.5,
    'saw': lambda turn: (turn % 1 - 0.5) * 1.2,
    'bell': lambda turn: 0.7 * math.sin(2 * math.pi * turn) + 0.3 * math.sin(8 * math.pi * turn),
    'throat': lambda turn: (0.4 * math.sin(2 * math.pi * turn) + 0.2 * math.sin(4 * math.pi * turn) +
                            0.3 * math.sin(6 * math.pi * turn) + 0.2 * math.sin(8 * math.pi * turn)),
}


def hertz(note):
    """Of "C5", "F#4" or "Bb3"; a number stands for itself."""
    if not isinstance(note, str):
        return note
    half = 'C D EF G A B'.index(note[0]) + note.count('#') - note[1:].count('b')
    return 440 * 2 ** ((half - 9) / 12 + int(note[-1]) - 4)


def tone(shape, pitch, seconds, to=None, start=0, volume=0.5, attack=0.004, fall=2, wobble=0):
    """Glides from `pitch` to `to`, and dies away the faster the higher `fall` is."""
    return [Voice(shape, hertz(pitch), hertz(to or pitch), seconds, start, volume, attack, fall, wobble)]


def noise(pitch, seconds, **how):
    """A hiss around its pitch."""
    return tone('noise', pitch, seconds, **how)


def notes(shape, text, step, start=0, hold=1, **how):
    """ "C5 E5 . G5 -": one note a step; a point is a rest, and a dash holds the note before it."""
    words, mix = text.split(), []
    for place, word in enumerate(words):
        if word not in '.-':
            steps = 1
            while words[place + steps:place + steps + 1] == ['-']:
                steps += 1
            mix += tone(shape, word, step * steps * hold, start=start + place * step, **how)
    return mix


def beats(mix, text, step):
    """ "x . x x": the sound at each cross."""
    return [voice._replace(start=voice.start + place * step)
            for place, word in enumerate(text.split()) if word == 'x' for voice in mix]


def higher(mix, times):
    """The same at another pitch."""
    return [voice._replace(pitch=voice.pitch * times, to=voice.to * times) for voice in mix]


def samples(voice):
    chance = random.Random(repr(voice))  # what sounds at once isn't in step
    count, turn, level, low = int(voice.seconds * RATE), chance.random(), 0, 0
    pitch, glide = voice.pitch, (voice.to / voice.pitch) ** (1 / max(1, count))
    for i in range(count):
        now = pitch * (1 + voice.wobble * math.sin(i * 110 / RATE)) if voice.wobble else pitch
        pitch *= glide
        if voice.shape == 'noise':
            follows = min(1, 4 * now / RATE)
            level += (chance.uniform(-1, 1) / math.sqrt(follows) - level) * follows
            low += (level - low) * follows / 6
            sound = level - low
        else:
            turn += now / RATE
            sound = SHAPES[voice.shape](turn)
        yield sound * voice.volume * min(1, i / (voice.attack * RATE)) * (1 - i / count) ** voice.fall


def loudness(sums, whole):
    """In decibels, as from a phone, which plays little of what is low: the whole, or its loudest tenth of a second."""
    low, blocks = 0, [0.0] * (len(sums) // 441 + 10)
    for i, level in enumerate(sums):
        low += (level - low) * 0.042
        blocks[i // 441] += (level - low) ** 2
    power = sum(blocks) / len(sums) if whole else max(sum(blocks[i:i + 10]) for i in range(len(blocks) - 9)) / 4410
    return 10 * math.log10(power)


def wav(mix, decibels, loop=None):
    """With `loop` it is so many seconds long, and what rings beyond sounds at its beginning."""
    length = int((loop or max(voice.start + voice.seconds for voice in mix)) * RATE) + 1
    sums, known = [0.0] * length, {}
    for voice in mix:
        alike = voice._replace(start=0)
        if alike not in known:
            known[alike] = list(samples(alike))
        for i, level in enumerate(known[alike], int(voice.start * RATE)):
            sums[i % length] += level
    gain = 10 ** ((decibels - loudness(sums, length > RATE and loop)) / 20)
    data = io.BytesIO()
    with wave.open(data, 'wb') as file:
        file.setparams((1, 2, RATE, 0, 'NONE', ''))
        # Room for several at once.
        file.writeframes(array.array('h', (int(20000 * math.tanh(level * gain / 0.6)) for level in sums)).tobytes())
    return data.getvalue()
