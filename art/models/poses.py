"""How heroes and monsters move. All have the same bones, so that one table serves them."""

CHANNELS = {'hop': ('Hip:position', ZERO), 'turn': ('Hip:rotation', ZERO), 'jolt': ('Hip:scale', 1, squashed),
            'lean': ('Hip/Body:rotation', ZERO), 'tall': ('Hip/Body:scale', 1, squashed),
            'eyes': ('Hip/Body/Head/Eyes:scale', 1, lambda open: (max(1, open), open, 1)),
            'sunk': ('Hip/Body/Head/Eyes:position', ZERO), 'brows': ('Hip/Body/Head/Brows:position', ZERO),
            'lids': ('Hip/Body/Head/Lids:position', ZERO), 'browR': ('Hip/Body/Head/Brows/BrowR:rotation', ZERO),
            'browL': ('Hip/Body/Head/Brows/BrowL:rotation', ZERO),
            'mouth': ('Hip/Body/Head/Mouth:scale', 1, lambda open: (1, open, 1)),
            'armR': ('Hip/Body/ArmR:rotation', ZERO), 'armL': ('Hip/Body/ArmL:rotation', ZERO),
            'right': ('Hip/Body/ArmR:position', ZERO), 'left': ('Hip/Body/ArmL:position', ZERO),
            'footR': ('Hip/FootR:position', ZERO), 'footL': ('Hip/FootL:position', ZERO),
            'reach': ('Hip/Body:position', ZERO), 'fistR': ('Hip/Body/ArmR/HandR:scale', 1),
            'fistL': ('Hip/Body/ArmL/HandL:scale', 1)}
UP = dict(right=(-0.1, 0.8, 0), left=(0.1, 0.8, 0))
WIDE = dict(right=(0.15, 0.35, 0), left=(-0.15, 0.35, 0))
AIMING = dict(armR=(35, -20, 0), right=(-0.3, 0.1, 0.25), left=(0.5, 0, 0.45))
SHUT = dict(eyes=0.08, sunk=(0, 0, -0.2), lids=(0, 0, 0.11))  # The lids come out of the head, and the eyes go into it.
FRIGHT = dict(eyes=1.3, brows=(0, 0.07, 0), mouth=1.8)
CROUCHED = dict(tall=0.7, eyes=0.6, brows=(0, -0.07, 0))
# The barrel hangs on his hip, 0.55 ahead. Nobody sees him while he hides in it, so he steps back until it stands over
# his place.
COVERED = dict(hop=(0, -0.55, -0.55))
SEATED = dict(hop=(0, -0.12, 0), footR=(0.05, 0.22, 0.3), footL=(-0.05, 0.22, 0.3), right=(-0.12, 0.16, 0.36),
              left=(0.12, 0.16, 0.36))
SORROW = dict(eyes=0.9, mouth=-0.85, browR=(0, 0, -34), browL=(0, 0, 34))  # the mouth upside down


def go(to, when=None, fade=0.12, **more):
    return {'to': to, 'fade': fade, **({'when': when} if when else {}), **more}


def loop(poses, *next, held={}, **more):
    poses = {time: {**pose, **held} for time, pose in poses.items()}
    poses[max(poses)] = poses[0]
    return state(CHANNELS, poses, loop=True, next=list(next), **more)


def once(poses):
    return state(CHANNELS, poses, next=[go('run', 'run', atEnd=True), go('idle')])


def standing(*next, **held):
    breath = dict(tall=1.05, right=(0, 0.04, 0), left=(0, 0.04, 0))
    return loop({0: {}, 0.5: breath, 1: {}},
                go('run', 'run'), *next, held=held)


def running(lean=(12, 0, 0), *next, **held):
    def stride(side):
        return dict(hop=(0, 0.16, 0), tall=1.08, turn=(0, 9 * side, 4 * side), right=(0, 0, -0.22 * side),
                    left=(0, 0, 0.22 * side), footR=(0, 0.08, 0.32 * side), footL=(0, 0.08, -0.32 * side))
    return loop({0: dict(tall=0.88), 0.13: stride(1), 0.26: dict(tall=0.88), 0.39: stride(-1), 0.52: {}},
                go('idle', '!run'), *next, held={'lean': lean, **held}, speed='run_blend',
                calls=[[0.01, 'OnStep'], [0.27, 'OnStep']])


def runs(pose, **held):
    """A run in each direction, for who holds or does something special meanwhile: the names end in that pose."""
    return {f'{name}_{pose}': running(lean, **held) for name, lean in
            (('run', (12, 0, 0)), ('run_back', (-10, 0, 0)), ('run_left', (0, 0, 12)), ('run_right', (0, 0, -12)))}


def swimming(*next):
    """Arms and legs paddle; only the head looks out of the water."""
    def stroke(side):
        return dict(hop=(0, -0.3 + 0.04 * side, 0), armR=(0, 40 * side, 0), armL=(0, -40 * side, 0),
                    right=(0, 0, 0.25 * side), left=(0, 0, -0.25 * side), footR=(0, 0, -0.2 * side),
                    footL=(0, 0, 0.2 * side))
    return loop({0: stroke(1), 0.3: stroke(-1), 0.6: {}}, *next, held=dict(lean=(22, 0, 0)), speed='run_blend')


def dying(x, z, height=0.9):
    """Flies up and lands on its back, face or side."""
    down = dict(hop=(0, -0.15, 0), turn=(x, 0, z), mouth=0.5, **SHUT, **WIDE)
    return state(CHANNELS, {0: dict(tall=0.7, **FRIGHT),
                            0.22: dict(hop=(0, height, 0), turn=(x * 0.7, 0, z * 0.7), tall=1.25, **FRIGHT, **UP),
                            0.45: {**down, 'tall': 1.2}, 0.56: {**down, 'hop': (0, 0.1, 0)}, 0.7: down},
                 next=[go('idle', '!die')])


def whirl(part, axis, seconds, **held):
    def turned(angle):
        return {part: tuple(angle * share for share in axis), **held}
    return {**state(CHANNELS, {0: turned(0), seconds: turned(360)}), 'smooth': False}


def cheering(height):
    return {0: dict(tall=0.78, mouth=1.4), 0.25: dict(hop=(0, height, 0), tall=1.18, mouth=1.8, eyes=0.6, **UP),
            0.5: dict(tall=0.78, mouth=1.4), 0.65: dict(mouth=1.4, **WIDE), 0.8: {}}


def half_heart(side):
    """He leans towards who stands beside him, on the side -1 or 1, and both bow an arm so that the two make a heart."""
    near, far = ('left', 'right') if side > 0 else ('right', 'left')
    held = {near: (0.3 * side, 0.75, 0), far: (-0.05 * side, -0.05, 0.05), 'mouth': 1.5, 'lean': (0, 0, -12 * side)}
    return loop({0: {}, 0.45: dict(tall=1.06, turn=(0, 0, -4 * side)), 0.9: {}}, held=held)


def struggling(*next):
    def kick(side):
        return dict(turn=(-15, 0, 12 * side), footR=(0, 0.05, 0.25 * side), footL=(0, 0.05, -0.25 * side),
                    right=(0.1, 0.4 + 0.25 * side, 0), left=(-0.1, 0.4 - 0.25 * side, 0))
    return loop({0: kick(1), 0.16: kick(-1), 0.32: {}}, *next, held=FRIGHT)


def flinch(height, side):
    """The blow holds him for a moment before he springs up again."""
    hurt = dict(jolt=height, lean=(0, 0, 8 * side), mouth=1.6, **SHUT)
    return state(CHANNELS, {0: hurt, 0.08: hurt, 0.18: dict(jolt=2 - height, lean=(0, 0, -4 * side), **SHUT), 0.32: {}},
                 next=[go('none', fade=0)])


def recoil(x, z):
    """Meanwhile he is bent and pushed away from the blow: to his right by x, ahead by z."""
    pushed = dict(lean=(28 * z, 0, -28 * x), reach=(0.26 * x, 0, 0.26 * z))
    return state(CHANNELS, {0: pushed, 0.08: pushed, 0.18: dict(lean=(-10 * z, 0, 10 * x)), 0.32: {}},
                 next=[go('none', fade=0)])


def blow(poses):
    """Of the upper body. The feet go on with what they do, so it must not move them."""
    return state(CHANNELS, poses, next=[go('none', fade=0.1, atEnd=True)])


def punch():
    """The fist swells on its way, so that it is seen from above. It stays out for as long as it strikes."""
    back = dict(right=(0.15, 0.1, -0.5), fistR=1.3, lean=(-10, 38, 0))
    out = dict(right=(-0.2, 0.12, 0.75), fistR=2.5, lean=(14, -28, 0), reach=(0, 0, 0.22), mouth=1.7)
    return blow({0: back, 0.03: back, 0.09: out, 0.27: out, 0.44: {}})


def state_of(pose, seconds, *next):
    return state(CHANNELS, {0: pose, seconds: pose}, next=list(next))


def swaying(pose, seconds, *next, **held):
    return loop({0: pose(1), seconds / 2: pose(-1), seconds: {}}, *next, held=held)


STATES = {
    'idle': standing(go('fall', 'fall'), go('float', 'float'), go('catched', 'catched'), go('gun', 'gun')),
    'idle_gun': standing(go('idle', 'weapon<59.5'), **AIMING),
    'idle_box': standing(go('idle', 'weapon>-0.5'), **UP),
    'idle_swim': swaying(lambda side: dict(hop=(0, -0.3 + 0.04 * side, 0), armR=(0, 25 * side, 0),
                                           armL=(0, -25 * side, 0)),
                         1.2, go('idle', 'weapon<26.5'), go('idle', 'weapon>27.5'), go('run_swim', 'run')),
    'run_swim': swimming(go('run', 'weapon<26.5'), go('run', 'weapon>27.5'), go('idle_swim', '!run')),
    # On a mount: hands at the bar, and the feet still.
    'idle_ride': loop({0: {}, 0.5: dict(tall=1.04), 1: {}}, go('idle', 'weapon<39.5'), go('idle', 'weapon>40.5'),
                      held=SEATED),
    'run_ride': loop({0: {}, 0.09: dict(jolt=0.97), 0.18: {}}, go('idle', 'weapon<39.5'), go('idle', 'weapon>40.5'),
                     go('idle_ride', '!run'), held=dict(lean=(10, 0, 0), **SEATED)),
    'idle_scared': swaying(lambda side: dict(lean=(0, 0, 4 * side)), 0.14, go('idle', 'weapon<48.5'), go('run', 'run'),
                           go('idle', 'weapon>49.5'),
                           tall=0.88, **FRIGHT),
    'run': running(),
    'run_back': running((-10, 0, 0)), 'run_left': running((0, 0, 12)), 'run_right': running((0, 0, -12)),
    **runs('gun', **AIMING), **runs('box', **UP), **runs('scared', **UP, **FRIGHT), **runs('covered', **COVERED),
    'run_celebrate': running(mouth=1.8, **UP),
    'throw': once({0: dict(right=(0, 0.5, -0.4), lean=(-18, 35, 0), tall=1.12),
                   0.12: dict(right=(-0.3, 0.4, 0.7), armR=(20, 0, 0), lean=(26, -25, 0), tall=0.88,
                              footR=(0, 0.2, -0.3), mouth=1.6),
                   0.4: {}}),
    'throw_gun': once({0: dict(AIMING, lean=(-12, 20, 0)),
                       0.12: dict(right=(-0.3, 0.35, 0.7), left=(0.3, 0.35, 0.6), armR=(20, 0, 0), lean=(24, -12, 0),
                                  tall=0.9, mouth=1.6),
                       0.4: {}}),
    # Thrown by another: he flies on his belly, arms ahead.
    'gun': loop({0: dict(footR=(0, 0.08, 0)), 0.12: dict(footL=(0, 0.08, 0)), 0.24: {}}, go('idle', '!gun'),
                held=dict(turn=(70, 0, 0), hop=(0, 0.35, 0), right=(-0.1, 0.75, 0.1), left=(0.1, 0.75, 0.1), **FRIGHT)),
    'switch': once({0: {}, 0.1: dict(right=(-0.2, 0.1, -0.45), lean=(0, 25, 0)), 0.25: {}}),
    'roll': {**whirl('turn', (1, 0, 0), 0.4, tall=0.85, **SHUT),
             'next': [go('run', 'run', atEnd=True), go('idle', fade=0)]},
    'stun': loop({time * 0.22: dict(lean=lean)
                               for time, lean in enumerate([(14, 0, 0), (0, 0, 14), (-14, 0, 0), (0, 0, -14), ZERO])},
                 held=dict(eyes=0.45, mouth=0.5, tall=0.92)),
    'cover': state(CHANNELS, {0: {}, 0.08: dict(hop=(0, 0.25, -0.3)), 0.18: COVERED},
                   next=[go('idle', 'weapon<15.5', atEnd=True)]),
    'idle_covered': loop({0: {}, 0.5: dict(jolt=1.03), 1: {}}, go('run', 'run'), go('idle', 'weapon<15.5'),
                         go('idle', 'weapon>16.5'), held=COVERED),
    'catched': struggling(go('idle', '!catched')),
    'fall': struggling(go('idle', '!fall')),
    'float': swaying(lambda side: dict(turn=(10 * side, 0, 14 * side), hop=(0, 0.08 * side, 0)), 1.6,
                     go('idle', '!float'), **WIDE, **FRIGHT),
    'dieForward': dying(90, 0), 'dieBack1': dying(-90, 0), 'dieBack2': dying(-90, 25), 'dieBack3': dying(-450, 0, 1.4),
    'dieLeft': dying(0, 90), 'dieRight': dying(0, -90), 'dieExplosive': dying(-450, 0, 2.4),
    'win': loop(cheering(0.7)),
    'complete': loop(cheering(0.25)),
    'half_heart_left': half_heart(1), 'half_heart_right': half_heart(-1),
    # He sobs, and doesn't bow, for the camera looks down on him.
    'lose': loop({0: {}, 0.2: dict(tall=0.84, jolt=1.04), 0.4: {}, 0.6: dict(tall=0.84, jolt=1.04), 0.8: {},
                  1.3: dict(lean=(-3, 9, 0)), 1.8: dict(lean=(-3, -9, 0)), 2.2: {}},
                 held=dict(armR=(60, 0, 0), right=(-0.1, 0.1, 0.3), left=(0.1, -0.26, 0.06), **SORROW)),
    'dance': loop({time * 0.2: dict(tall=0.85) if side == 0 else
                   dict(hop=(0.18 * side, 0.15, 0), turn=(0, 25 * side, -12 * side), tall=1.1,
                        right=(0, 0.45 + 0.4 * side, 0), left=(0, 0.45 - 0.4 * side, 0))
                   for time, side in enumerate([0, 1, 0, -1, 0])}, held=dict(mouth=1.5)),
}

LIFTED = dict(armR=(-70, -20, 0), right=(-0.4, 0.75, 0), left=(0.4, 0.75, 0), lean=(-16, 0, 0), tall=1.14)
SLAMMED = dict(armR=(16, -20, 0), right=(-0.45, 0, 0.22), left=(0.4, -0.05, 0.22), lean=(20, 0, 0), tall=0.9,
               fistR=1.35, mouth=1.7)
OUTWARDS = dict(armR=(30, 50, 0), left=(-0.2, 0.2, 0), mouth=1.7)
PUSHED = dict(armR=(0, -20, 0), right=(-0.5, 0, 0.5), left=(0.35, 0, 0.48), lean=(10, 0, 0), tall=1.05, fistR=1.4,
              mouth=1.7)
STABBED = dict(armR=(24, -20, 0), right=(-0.42, 0.02, 0.14), lean=(10, 0, 0), reach=(0, 0, 0.1), mouth=1.7)

# What the upper body does while the legs stand or run. A fist or weapon ends where its skill's blow does
# (Config/Entity/Skill_ID), so that whom it touches is struck.
BLOWS = {
    'none': {},
    'punch': punch(),
    'attack': blow({0: {}, 0.1: dict(armR=(-85, 0, 0), right=(-0.1, 0.55, -0.15), lean=(-16, 25, 0), tall=1.14),
                    0.2: dict(armR=(18, -30, 0), right=(-0.2, 0.2, 0.6), lean=(24, -20, 0), tall=0.84,
                              reach=(0, 0, 0.2), fistR=1.3, mouth=1.7),
                    0.34: dict(armR=(22, -30, 0), right=(-0.2, 0.1, 0.5), lean=(14, -14, 0), reach=(0, 0, 0.15),
                               fistR=1.2),
                    0.5: {}}),
    'attack2': blow({0: {}, 0.1: dict(armR=(22, 65, 0), lean=(-6, 40, 0), tall=0.9),
                     0.2: dict(armR=(22, -55, 0), right=(0, 0.1, 0.35), lean=(14, -45, 0), tall=1.1, reach=(0, 0, 0.2),
                               fistR=1.4, mouth=1.7),
                     0.34: dict(armR=(22, -60, 0), lean=(8, -45, 0), reach=(0, 0, 0.15), fistR=1.3), 0.5: {}}),
    # The hammer is lifted over the head by both hands, and falls straight down: it lands after 0.3 s. It is up again
    # when the skill carries him on, so that it isn't pushed into anybody whom it hasn't struck.
    'slam': blow({0: {}, 0.14: LIFTED, 0.24: {**LIFTED, 'lean': (-24, 0, 0), 'tall': 1.2}, 0.3: SLAMMED, 0.39: SLAMMED,
                  0.49: {}}),
    # The blade cuts level from the right to the left: it is ahead after 0.12 s.
    'slash': blow({0: {}, 0.04: dict(armR=(30, 56, 0), lean=(0, 34, 0)),
                   0.18: dict(armR=(30, -92, 0), lean=(6, -34, 0), fistR=1.15, mouth=1.7),
                   0.27: dict(armR=(30, -96, 0), lean=(6, -34, 0), fistR=1.1, mouth=1.7), 0.4: {}}),
    # He turns round once, and the blade stands out from him.
    'whirl': blow({0: {}, 0.04: OUTWARDS, 0.28: OUTWARDS, 0.4: {}}),
    # The net dives from his side to the ground ahead, where it is after 0.2 s, and lifts what is in it.
    'scoop': blow({0: {}, 0.09: dict(armR=(52, 60, 0), lean=(0, 30, 0), tall=0.95),
                   0.2: dict(armR=(42, -20, 0), right=(-0.25, 0.1, 0.2), lean=(10, -8, 0), tall=0.9, mouth=1.7),
                   0.34: dict(armR=(-25, -20, 0), right=(-0.25, 0.5, 0.3), lean=(-14, -8, 0), tall=1.12, mouth=1.7),
                   0.5: {}}),
    # Both hands thrust the lid ahead: it is out after 0.15 s.
    'push': blow({0: {}, 0.06: dict(armR=(0, -20, 0), right=(-0.4, 0, 0.1), lean=(-12, 0, 0), tall=0.9), 0.13: PUSHED,
                  0.28: PUSHED, 0.42: {}}),
    # The needle goes straight ahead, and is out after 0.14 s.
    'stab': blow({0: {}, 0.06: dict(armR=(32, -20, 0), right=(-0.1, 0.05, -0.45), lean=(-8, 26, 0)), 0.13: STABBED,
                  0.28: STABBED, 0.42: {}}),
    'shoot': blow({0: AIMING,
                   0.05: {**AIMING, 'armR': (12, -20, 0), 'right': (-0.3, 0.15, 0.05), 'lean': (-12, 0, 0),
                          'tall': 0.9},
                   0.3: AIMING}),
    'skill': blow({0: {}, 0.15: dict(tall=0.68, eyes=0.4),
                   0.35: dict(hop=(0, 0.8, 0), tall=1.25, armR=(-70, 0, 0), mouth=1.8, **UP),
                   0.5: dict(tall=0.7, lean=(18, 0, 0), armR=(20, 0, 0), right=(0, 0, 0.5), left=(0, 0, 0.5),
                             mouth=1.8),
                   0.8: {}}),
    'throw': blow({0: dict(right=(0, 0.5, -0.5), lean=(-18, 38, 0), tall=1.12),
                   0.12: dict(right=(-0.3, 0.4, 0.8), armR=(20, 0, 0), lean=(26, -28, 0), tall=0.88, fistR=1.5,
                              reach=(0, 0, 0.2), mouth=1.6),
                   0.4: {}}),
    'cheer': state(CHANNELS,
                   {0: dict(mouth=1.5, right=(0.35, 0.4, 0), left=(-0.35, 0.4, 0)),
                    0.2: dict(tall=1.16, mouth=1.8, fistR=1.3, fistL=1.3, right=(0.4, 0.8, 0), left=(-0.4, 0.8, 0)),
                    0.4: dict(mouth=1.5, right=(0.35, 0.4, 0), left=(-0.35, 0.4, 0))}, loop=True),
    'block': blow({0: {}, 0.08: {**AIMING, 'tall': 0.86, 'eyes': 0.5}, 0.6: {**AIMING, 'tall': 0.9, 'eyes': 0.5},
                   0.75: {}}),
    'spin': {**whirl('lean', (0, -1, 0), 0.3, right=(0.35, 0.15, 0), left=(-0.35, 0.15, 0), fistR=1.7, fistL=1.7,
                     mouth=1.7),
             'loop': True},
}
STATES['extra_animation_1200'] = {**STATES['dance'], 'next': [go('run', 'run')], 'behaviours': {
    'ExtraAnimationStateMachineBehaviour': {}, 'ForcePlayAnimationBehaviour': {},
    'TriggerStateMachineBehaviour': {'myTriggerPrefab': '@Bundles/Prefabs/Trigger/Common/Dance'}}}
# Standing, he takes the stance that goes with what he holds; the tests run from the highest down.
STATES['idle']['next'] += [go('idle_gun', 'weapon>59.5'), go('idle_scared', 'weapon>48.5'),
                           go('idle_ride', 'weapon>39.5'), go('idle_swim', 'weapon>26.5'),
                           go('idle_covered', 'weapon>15.5'), go('idle_box', 'weapon<-0.5')]

model('Poses/Fellow', {
    'relative': True,
    'parameters': {**dict.fromkeys('run float has_bullet block_move die catched fall gun swim football_celebrate '
                                   'extra_animation weapon turn_dir'.split(), 0), 'run_blend': 1},
    'layers': [
        {'states': STATES},
        {'states': {'none': {}, 'catch': state(CHANNELS, {0: dict(right=(-0.2, 0, 0.5), left=(0.2, 0, 0.5)), 0.25: UP},
                                               next=[go('none')])}},
        {'states': {'none': {}, 'additionDamage': flinch(0.72, 1), 'additionDamage 1': flinch(1.3, -1),
                    'additionDamage 2': flinch(0.66, -1), 'additionDamage 3': flinch(1.36, 1)}},
        # They blink whatever else they do.
        {'states': {state: made for i, seconds in enumerate((3.4, 5.3, 4.1)) for state, made in (
            (f'open{i}', {'length': seconds, 'next': [go(f'shut{i}', fade=0.05, atEnd=True)]}),
            (f'shut{i}', state_of(SHUT, 0.06, go(f'open{(i + 1) % 3}', fade=0.05, atEnd=True))))}},
        {'name': 'Blows', 'states': BLOWS},
        {'name': 'Recoils', 'states': {'none': {}, 'fromFront': recoil(0, -1), 'fromBack': recoil(0, 1),
                                       'fromRight': recoil(-1, 0), 'fromLeft': recoil(1, 0)}},
    ]})
