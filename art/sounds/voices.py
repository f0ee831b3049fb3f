"""What characters say."""

sound('voice/ouch1', tone('triangle', 620, 0.16, to=380, wobble=0.03))
sound('voice/ouch2', tone('triangle', 520, 0.2, to=300, wobble=0.03))
sound('voice/hup1', tone('triangle', 300, 0.1, to=480, volume=0.35))
sound('voice/hup2', tone('triangle', 360, 0.12, to=560, volume=0.35))
sound('voice/cheer', notes('triangle', 'G4 E5 -', 0.09))
sound('voice/ohno', notes('triangle', 'A4 F4 D4 -', 0.12))
sound('voice/roar', tone('saw', 180, 0.4, to=340, volume=0.3, attack=0.08, wobble=0.04))
sound('voice/hum', notes('sine', 'E4 G4 A4 G4 -', 0.16, volume=0.3))
