sound('effect/block', tone('bell', 1250, 0.22, volume=0.4) + tone('square', 830, 0.06, volume=0.2) + noise(6000, 0.03))
sound('effect/dash',
      noise(900, 0.35, to=5000, volume=0.4, attack=0.08) + tone('triangle', 300, 0.3, to=900, volume=0.25))
sound('effect/whirl', beats(noise(900, 0.2, to=2800, attack=0.09), 'x x', 0.2), loop=0.4, louder=-1)
sound('effect/charge', tone('triangle', 260, 0.9, to=1100, volume=0.25, attack=0.4, fall=0.5, wobble=0.03))
sound('effect/anger', tone('saw', 110, 0.5, to=440, volume=0.3, fall=1) +
                      notes('bell', 'E5 B5 E6', 0.06, start=0.15, hold=4, volume=0.3))
sound('effect/stun', notes('sine', 'B6 G6 B6 G6 B6 G6', 0.08, volume=0.2, wobble=0.04))
sound('effect/freeze', notes('bell', 'E7 B6 G7 D7', 0.04, hold=4, volume=0.2) + noise(8000, 0.25, volume=0.15))
sound('effect/fire', noise(900, 0.5, to=2500, volume=0.35, attack=0.05))
sound('effect/puff', noise(1400, 0.18, to=300, volume=0.35) + tone('sine', 420, 0.08, to=160, volume=0.3))
sound('effect/crack', beats(noise(2600, 0.05), 'x x . x', 0.04) + tone('triangle', 420, 0.15, to=180, volume=0.3))
sound('effect/lightning', noise(3200, 0.06, to=900) + noise(700, 0.4, to=160, start=0.04, volume=0.7))
sound('effect/star',
      tone('sine', 1800, 0.3, to=500, volume=0.2) + notes('bell', 'C6 G6', 0.04, start=0.3, hold=4, volume=0.3))
