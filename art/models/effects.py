"""What the effects below Bundles/Prefabs/Trigger show. Each stands at its place and faces where its source does."""

UP, DOWN, BACK = (-90, 0, 0), (90, 0, 0), (0, 180, 0)
DUST, SMOKE, ICE, VENOM = '#F3E6C4', '#6A6080', '#BDEBFF', '#B26BFF'
POP, SHRINK, SWELL = [0.3, 1, 1, 0.8, 0], [1, 0.9, 0], [0.5, 1, 1.1, 0]


def material(name):
    return ['Bundles/Materials/Effect/' + name]


def particles(picture, color, size, life, speed, sizes, at=ZERO, turn=UP, **more):
    size *= 1 if picture == 'puff' else 1.35
    system = {'size': [size * 0.7, size], 'lifetime': [life * 0.7, life], 'speed': [speed * 0.5, speed], 'sizes': sizes,
              **more}
    looks = {'color': color, 'materials': material(picture), 'nearer': 0.3 if picture == 'puff' else 0.7}
    return node(picture, at=at, turn=turn, ParticleSystem=system, ParticleRenderer=looks)


def burst(picture, color, count, size, life, speed, sizes=SHRINK, angle=180, delay=0, **more):
    return particles(picture, color, size, life, speed, sizes, angle=angle, loop=False, rate=0,
                     bursts=[{'time': delay, 'count': count}], **more)


def stream(picture, color, rate, size, life, speed, sizes=POP, **more):
    return particles(picture, color, size, life, speed, sizes, rate=rate, **more)


def flash(picture, color, size, life, sizes=POP, at=ZERO):
    """One picture that faces the camera, before all else."""
    made = burst(picture, color, 1, size, life, 0, sizes, at=at)
    made['ParticleSystem'].update(size=[size, size], lifetime=[life, life])
    made['ParticleRenderer'].update(sortingOrder=1, nearer=0.6 + size / 3)
    return made


def halo(picture, color, size, at=ZERO):
    """The same, for as long as the effect lasts."""
    made = flash(picture, color, size, 3600, [], at)
    made['ParticleRenderer'].update(sortingOrder=0, nearer=0.3)
    return made


def moving(tracks, *children, loop=False, **more):
    plays = {'loop': loop, 'tracks': {'Moved:' + name: keys for name, keys in tracks.items()}}
    return node('Motion', node('Moved', *children, **more), Animator={'table': {'states': {'play': plays}}})


def flat(picture, color):
    return {'mesh': 'Plane', 'color': color, 'materials': material(picture)}


def spin(seconds, *children, **more):
    return moving({'rotation': [[seconds * i / 3, [0, 120 * i, 0]] for i in range(4)]}, *children, loop=True, **more)


def wave(color, width, seconds, height=0.06):
    """A ring that runs outwards over the ground."""
    return moving({'scale': [[0, width * 0.2], [seconds * 0.35, width * 0.8], [seconds, width]],
                   'MeshRenderer.color': [[seconds * 0.4, color], [seconds, color + '00']]},
                  at=(0, height, 0), scale=0, MeshRenderer=flat('wave', color))


def slash(color, width, seconds):
    """An arc that sweeps round in front."""
    return moving({'rotation': [[0, [0, -70, 0]], [seconds * 0.5, [0, 10, 0]], [seconds, [0, 35, 0]]],
                   'MeshRenderer.color': [[seconds * 0.5, color], [seconds, color + '00']]},
                  at=(0, 0.6, 0), scale=width, MeshRenderer=flat('slash', color))


def cut(color, width, seconds):
    """An arc whose bright end goes with a blade, from the right to the left."""
    return moving({'rotation': [[0, [0, 175, 0]], [seconds * 0.5, ZERO], [seconds, [0, -8, 0]]],
                   'MeshRenderer.color': [[0, color + '60'], [seconds * 0.25, color], [seconds * 0.55, color],
                                          [seconds, color + '00']]},
                  at=(0, 0.55, 0), scale=(-width, 1, width), MeshRenderer=flat('slash', color))


def trail(color, width, seconds, at=ZERO):
    return node('Trail', at=at, TrailRenderer={'time': seconds, 'startWidth': width, 'endWidth': 0, 'startColor': color,
                                               'endColor': color + '00'}, TrailReset={'myTrail': '.'})


def dust(count, size, speed, color=DUST):
    return burst('puff', color, count, size, 0.5, speed, SWELL, angle=88, radius=0.2, at=(0, 0.15, 0))


def rising(picture, color, rate=7, size=0.36, speed=1.3):
    return stream(picture, color, rate, size, 0.7, speed, angle=8, radius=0.6, at=(0, 0.3, 0))


def effect(name, *children):
    """Of three parts and more the last two are left out, one by one, while many effects are running."""
    if len(children) < 3:
        return model('Effect/' + name, node(name, *children))
    tiers = [node('Main', *children[:-2]), node('More', children[-2]), node('Most', children[-1])]
    model('Effect/' + name,
          node(name, tiers, LodLimited={'myObjects': ['Main', 'More', 'Most'], 'myRefCounts': [2, 1, 1]}))


# ---- hits, around the point that was hit
effect('Sparks', flash('pow', WHITE, 1.5, 0.2), burst('spark', '#FFF2A8', 7, 0.42, 0.32, 6.5))
effect('Hit', burst('star', WHITE, 3, 0.34, 0.45, 4.5, angle=85, gravity=9))
effect('HeavyHit', flash('pow', WHITE, 1.9, 0.26), burst('star', WHITE, 7, 0.45, 0.6, 6.5, angle=85, gravity=14),
       burst('spark', ORANGE, 10, 0.5, 0.35, 8))
effect('BulletHit', flash('bubble', SKY, 1, 0.16, [0.4, 1]), burst('spark', ICE, 8, 0.3, 0.3, 4, gravity=8))
effect('Sugar', burst('puff', '#FFB3D6', 7, 0.6, 0.45, 2.6, SWELL, angle=80, at=(0, 0.5, 0.9)),
       burst('heart', WHITE, 4, 0.36, 0.6, 3.2, POP, angle=70, gravity=4, at=(0, 0.6, 0.9)),
       burst('spark', WHITE, 10, 0.3, 0.45, 5, gravity=7, at=(0, 0.6, 0.9)))
effect('Block', flash('shield', WHITE, 0.8, 0.3), burst('spark', WHITE, 9, 0.36, 0.25, 6))
effect('Explosion', wave(ORANGE, 5, 0.45), flash('pow', WHITE, 3.2, 0.3, at=(0, 0.6, 0)),
       burst('flame', WHITE, 12, 1, 0.5, 4.5, angle=85, at=(0, 0.3, 0)),
       burst('puff', SMOKE, 9, 1.2, 0.75, 2.8, SWELL, angle=70, delay=0.08, at=(0, 0.4, 0)))
effect('Blast', wave(ORANGE, 14, 0.7), flash('pow', WHITE, 8, 0.4, at=(0, 1.2, 0)),
       burst('flame', WHITE, 30, 2, 0.7, 11, angle=85, at=(0, 0.4, 0)),
       burst('puff', SMOKE, 22, 2.4, 1.2, 6.5, SWELL, angle=75, delay=0.1, at=(0, 0.5, 0)))

# ---- attacks, from the feet
effect('Punch', node('Ahead', slash('#FF7A45', 2.7, 0.26), at=(0, 0, 0.3)))
effect('Swing', cut('#E6F8FF', 3.5, 0.22))
effect('WhirledBlade', moving({'MeshRenderer.color': [[0.2, '#E6F8FF'], [0.36, '#E6F8FF00']]}, at=(0, 0.55, 0),
                              scale=3.5, MeshRenderer=flat('slash', '#E6F8FF')))
effect('Pound', node('Ahead', wave(GOLD, 2.2, 0.35), dust(8, 0.7, 3.6),
                     burst('star', WHITE, 4, 0.34, 0.5, 5, angle=50, gravity=14), at=(0, 0, 1.6)))
effect('HeavySwing', slash(GOLD, 4.2, 0.35),
       burst('spark', GOLD, 8, 0.4, 0.35, 6, angle=50, turn=ZERO, at=(0, 0.6, 0.8)))
effect('Whirl',
       spin(0.35,
            [node('Arc', turn=(0, turn, 0), scale=3.8, MeshRenderer=flat('slash', '#E6F8FF')) for turn in (0, 180)],
            at=(0, 0.6, 0)),
       stream('puff', DUST, 16, 0.5, 0.45, 3.5, SWELL, angle=88, at=(0, 0.1, 0)))
effect('Muzzle', flash('pow', WHITE, 0.9, 0.15, at=(0, 0.65, 0.95)),
       burst('spark', GOLD, 5, 0.25, 0.2, 6, angle=22, turn=ZERO, at=(0, 0.65, 0.95)))
effect('Bullet', thing('Ball', ball(GOLD, ZERO, (0.28, 0.28, 0.4))), halo('glow', ORANGE, 0.9),
       trail('#FFE98A', 0.26, 0.12))
effect('Bubble', halo('glow', '#1E5480', 1.1), halo('bubble', SKY, 0.85), trail(ICE, 0.4, 0.16))
effect('Parcel',
       thing('Box', block('#E8B878', ZERO, 0.72),
             [box(RED, ZERO, size, outline=False) for size in ((0.74, 0.74, 0.14), (0.14, 0.74, 0.74))],
             turn=(25, 35, 15)),
       trail(ORANGE, 0.5, 0.25), stream('spark', GOLD, 25, 0.3, 0.3, 4, SHRINK, turn=BACK))
effect('IceLump', node('Ice', turn=(20, 30, 40), scale=0.8,
                       MeshRenderer={'mesh': 'RoundedBox', 'color': ICE, 'materials': [{'shader': 'Transparent'}]}),
       trail(ICE, 0.8, 0.25), stream('snow', WHITE, 25, 0.3, 0.4, 2))
effect('WaterBall', halo('bubble', SKY, 1.3), trail(SKY, 0.7, 0.25),
       stream('bubble', ICE, 25, 0.3, 0.35, 3, SHRINK, turn=BACK))
effect('WaterBurst', wave(SKY, 4, 0.45), burst('bubble', SKY, 16, 0.7, 0.6, 6, angle=65, gravity=12, at=(0, 0.2, 0)),
       burst('puff', ICE, 8, 0.9, 0.5, 3, SWELL, angle=80, at=(0, 0.3, 0)))
model('Other/745',
      node('Fireball', thing('Ball', ball(ORANGE, ZERO, 0.62), ball('#FFD98A', (0, 0.04, 0.1), 0.5)),
           halo('glow', '#C05A10', 1.7), stream('flame', WHITE, 26, 0.75, 0.4, 2.2, SHRINK, angle=70, radius=0.2)))
effect('Dash', trail('#E6F8FF', 0.8, 0.22, (0, 0.55, 0)),
       stream('puff', DUST, 28, 0.55, 0.35, 5, SWELL, angle=18, turn=BACK, at=(0, 0.15, 0)))
effect('Slam', wave(WHITE, 5, 0.4), dust(14, 0.95, 5), burst('star', WHITE, 5, 0.4, 0.6, 7, angle=45, gravity=16))
effect('Charge', halo('glow', '#C07020', 1.8, (0, 0.6, 0)), rising('spark', GOLD, 18, 0.34, 2),
       moving({'scale': [[0, 2.6], [0.45, 0.5]]}, loop=True, at=(0, 0.06, 0), MeshRenderer=flat('wave', GOLD)))
effect('Dust', dust(8, 0.75, 3))
effect('Anger', wave(GOLD, 4, 0.45), flash('glow', '#C08020', 3, 0.3, at=(0, 0.6, 0)),
       burst('bolt', WHITE, 7, 0.6, 0.55, 5, POP, angle=60, at=(0, 0.5, 0)))
effect('Shock', wave(SKY, 6, 0.45), wave(WHITE, 4, 0.55, 0.08), dust(12, 0.7, 5.5))
effect('Target', spin(2, node('Ring', scale=2.6, MeshRenderer=flat('wave', PURPLE)), at=(0, 0.06, 0)),
       rising('spark', PINK, 8))
effect('Star',
       moving({'position': [[0, [-1.5, 6, 0]], [0.3, [0, 0.3, 0]]]}, flash('star', WHITE, 1.1, 0.32, []),
              trail(GOLD, 0.5, 0.15)),
       burst('pow', WHITE, 1, 1.7, 0.25, 0, POP, delay=0.3, at=(0, 0.4, 0)),
       burst('star', WHITE, 6, 0.35, 0.45, 5, angle=80, delay=0.3, gravity=12))

effect('Thundercloud', spin(2, node('Ring', scale=3, MeshRenderer=flat('wave', BLUE)), at=(0, 0.06, 0)),
       stream('puff', '#57608C', 16, 1.5, 0.8, 0.5, POP, angle=90, radius=0.75, at=(0, 2.5, 0)),
       stream('bubble', SKY, 14, 0.22, 0.45, 5, [], angle=4, radius=0.9, turn=DOWN, at=(0, 2.3, 0)))
effect('Lightning', flash('bolt', WHITE, 2.3, 0.22, [0.9, 1, 0.9], at=(0, 1.2, 0)), wave(GOLD, 3, 0.35),
       burst('spark', '#FFF2A8', 9, 0.4, 0.35, 6, angle=80, gravity=9, at=(0, 0.2, 0)))

# ---- statuses, from the feet; the stars from the top of the head
effect('Stun',
       spin(0.9, [node('Arm', halo('star', WHITE, 0.42, (0, 0, 0.5)), turn=(0, turn, 0)) for turn in (0, 120, 240)],
            at=(0, 0.3, 0)))
effect('Shield', moving({'scale': [[0, 1], [0.5, 1.06], [1, 1]]}, flash('bubble', '#7FDBFF', 2.1, 3600, []), loop=True,
                        at=(0, 0.6, 0)))
effect('ShieldWave', wave('#7FDBFF', 7, 0.5), wave(WHITE, 5, 0.55, 0.08))
effect('Heal', wave('#9BFF8A', 2.2, 0.5),
       burst('plus', WHITE, 6, 0.42, 0.8, 2, POP, angle=14, radius=0.55, at=(0, 0.4, 0)))
effect('Poison', rising('bubble', VENOM, 9, 0.42))
effect('Burning', rising('flame', WHITE, 12, 0.55, 1.6))
effect('Frozen',
       node('Ice', at=(0, 0.78, 0), turn=(0, 20, 0), scale=(1.3, 1.6, 1.3),
            MeshRenderer={'mesh': 'RoundedBox', 'color': ICE + '90', 'materials': [{'shader': 'Transparent'}]}),
       rising('snow', WHITE, 4, 0.3, 1.6))
effect('Invincible', flash('bubble', GOLD, 2, 3600, [], (0, 0.6, 0)), rising('spark', '#FFF2A8', 10))
effect('Fast', rising('up', TEAL, 6, 0.36, 1.8), trail('#8FEFE0', 0.5, 0.25, (0, 0.2, 0)))
effect('Slow', spin(3, node('Pool', scale=1.5, MeshRenderer=flat('wave', BLUE)), at=(0, 0.05, 0)),
       stream('bubble', BLUE, 6, 0.3, 0.7, 1.2, angle=5, radius=0.5, turn=DOWN, at=(0, 1.2, 0)))
effect('Enough', spin(2, node('Pool', scale=1.7, MeshRenderer=flat('wave', GOLD)), at=(0, 0.05, 0)),
       rising('up', GOLD, 6, 0.4, 1.8))
effect('Rage', spin(2, node('Pool', scale=1.7, MeshRenderer=flat('wave', RED)), at=(0, 0.05, 0)),
       rising('up', RED, 6, 0.4, 1.8))

# ---- coming and going, from the feet
effect('Death', dust(9, 0.8, 2.6, WHITE), burst('star', WHITE, 8, 0.45, 0.75, 7, angle=50, gravity=13, at=(0, 0.6, 0)))
effect('Kill', wave(RED, 3.5, 0.4))
# As wide as the blast of a firecracker.
effect('BlastArea', node('Edge', at=(0, 0.05, 0), scale=4.8, MeshRenderer=flat('wave', RED)),
       moving({'scale': [[0, 1], [0.5, 4.8]]}, loop=True, at=(0, 0.06, 0), MeshRenderer=flat('wave', RED)))
effect('WonStar', halo('star', WHITE, 1.5), trail(GOLD, 0.7, 0.3))
effect('Appear', wave(SKY, 3, 0.5), flash('glow', '#3080C0', 2.4, 0.5, at=(0, 0.6, 0)),
       burst('spark', WHITE, 14, 0.42, 0.7, 4, POP, angle=8, radius=0.65))
effect('Lands', wave('#FFF6DC', 1.7, 0.3), dust(5, 0.6, 2.6))
effect('Step', burst('puff', DUST, 2, 0.45, 0.38, 0.9, SWELL, angle=70, at=(0, 0.08, -0.1)))
effect('Splash', burst('bubble', SKY, 4, 0.3, 0.4, 2.2, angle=50, gravity=9, at=(0, 0.1, -0.1)))
effect('Drift', wave(SKY, 2.2, 0.6),
       stream('bubble', SKY, 14, 0.32, 0.5, 2, SWELL, angle=80, radius=0.5, at=(0, 0.1, 0)))
effect('Puff', burst('puff', WHITE, 8, 0.8, 0.45, 2.8, SWELL, angle=90, at=(0, 0.4, 0)))
effect('ThinSmoke', stream('puff', '#E4E8F8', 5, 0.45, 1, 2, SWELL, angle=8, at=(0, 0.5, 0)))
effect('Splinters', dust(6, 0.7, 2), burst('spark', WOOD, 12, 0.4, 0.6, 6, angle=55, gravity=16, at=(0, 0.4, 0)))
effect('Twinkle', burst('spark', '#FFF2A8', 7, 0.38, 0.45, 3, POP, at=(0, 0.5, 0)))
effect('Glint', burst('spark', '#FFF2A8', 3, 0.3, 0.35, 2, POP, at=(0, 0.5, 0)))
effect('Buff', wave(PINK, 2, 0.4), burst('heart', WHITE, 4, 0.4, 0.7, 2.2, POP, angle=20, radius=0.4, at=(0, 0.5, 0)))
effect('LevelUp', wave(GOLD, 3, 0.5), burst('up', GOLD, 7, 0.55, 0.8, 3.2, POP, angle=4, radius=0.6, at=(0, 0.3, 0)))
effect('Call', flash('wave', SKY, 1.1, 0.35, [0.3, 1], at=(0, 1.9, 0)),
       flash('wave', WHITE, 1.8, 0.6, [0.2, 1, 0], at=(0, 1.9, 0)))
effect('Waiting',
       moving({'scale': [[0, 1.2], [0.7, 1.45], [1.4, 1.2]]}, loop=True, at=(0, 0.05, 0),
              MeshRenderer=flat('wave', '#FFF2A860')),
       rising('spark', WHITE, 2.5, 0.3, 0.7))


def along(part, seconds, *children):
    """Runs the 10 metres of a beam again and again, and has done that part of it when it appears."""
    rest = seconds * (1 - part)
    return moving({'position': [[0, [0, 0, 10 * part]], [rest, [0, 0, 10]], [rest + 0.001, ZERO],
                                [seconds, [0, 0, 10 * part]]]},
                  *children, loop=True)


effect('Beam',
       node('Core', at=(0, 0, 5), scale=(0.07, 0.07, 10),
            MeshRenderer={'mesh': 'RoundedBox', 'color': '#FFE3F0', 'castShadows': False}),
       moving({'scale': [[0, [0.6, 1, 12]], [0.25, [0.9, 1, 12]], [0.5, [0.6, 1, 12]]]}, loop=True, at=(0, 0, 5),
              MeshRenderer={'mesh': 'Plane', 'color': '#FF5FA8',
                            'materials': [{'shader': 'TransparentUnlit', '_MainTex': 'effect/glow'}]}),
       [along(part / 8, 1.2, flash('heart', WHITE, 0.5, 3600, [], (0, 0.2, 0))) for part in (1, 3, 5, 7)])
effect('Planks', thing('Planks', [block(WOOD, (0.4 * x, 0.08, 0.3 * z), (0.18, 0.08, 0.8), (0, 40 * x - 25 * z, 0))
                                  for x in (-1, 1) for z in (-1, 1)]))
effect('Heart', burst('heart', WHITE, 1, 0.4, 0.6, 1.2, POP))
effect('Rock', thing('Rock', [ball(STEEL, (0.3 * x, 0.1, 0.2 * z), 0.5 - 0.1 * x * z, (30 * x, 0, 40 * z))
                              for x in (-1, 1) for z in (-1, 1)]))
effect('Flame', halo('flame', WHITE, 0.7))
effect('Fuse', stream('spark', GOLD, 30, 0.36, 0.3, 3, angle=60, at=(0, 0.05, -0.3)),
       stream('puff', WHITE, 8, 0.3, 0.5, 1, SWELL, angle=20, at=(0, 0.1, -0.3)))
for name, color in (('OurRing', BLUE), ('TheirRing', RED)):
    effect(name, spin(2, node('Ring', scale=1.9, MeshRenderer=flat('wave', color)), at=(0, 0.06, 0)))
effect('Streak', trail(WHITE, 0.35, 0.2))
effect('Confetti',
       [burst('spark', color, 26, 0.6, 1.8, 11, POP, angle=50, radius=1.5) for color in (GOLD, PINK, SKY, GREEN)])

# ---- chests, from their brim
effect('ChestGlint', stream('spark', '#FFF2A8', 4, 0.34, 0.8, 0.5, angle=20, radius=0.9))
effect('ChestBurst', flash('glow', '#E0A030', 3.4, 0.5), burst('star', WHITE, 8, 0.42, 0.9, 5, angle=40, gravity=9),
       [burst('spark', color, 9, 0.44, 0.9, 4.5, POP, angle=55, gravity=5) for color in (GOLD, PINK, SKY)])

# The clay pot's smoke. Whoever fights in it can still be made out. Without a graphics card each puff costs time.
model('Region/1045', node('Model', stream('puff', '#E4E8F898', 1.8, 2.4, 2.2, 0.35, [0.5, 0.9, 1, 1.1, 0.2], angle=60,
                                          radius=1.2, prewarm=True, at=(0, 0.5, 0))))
