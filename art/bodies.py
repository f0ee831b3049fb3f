"""Nodes of simple bodies (engine/renderer.h), and their animations (engine/animator.h). Things face +z."""

INK, WHITE, CREAM, STEEL, IRON = '#2B2145', '#FFFFFF', '#FFF3D6', '#CFD9F2', '#6B7399'
RED, ORANGE, GOLD, GREEN, LEAF, TEAL = '#F0584E', '#FF9D42', '#FFD23F', '#6FD46A', '#43A854', '#3CCFC0'
SKY, BLUE, PURPLE, PINK, WOOD, BARK, NIGHT = '#55BDF7', '#3F74DE', '#9B72F0', '#F76AA3', '#DDA566', '#9A6034', '#453A80'
STONE, SAND, BRICK = '#B9C0D8', '#F5DDA0', '#D97B5F'
ZERO = (0, 0, 0)
ALONG = (90, 0, 0)  # turns what stands upright to point ahead


def mixed(color, other, share):
    """Of two colours."""
    return '#' + ''.join(f'{round(int(color[i:i + 2], 16) * (1 - share) + int(other[i:i + 2], 16) * share):02X}'
                         for i in (1, 3, 5))


def three(value):
    return [round(number, 3) for number in (value if isinstance(value, (tuple, list)) else (value,) * 3)]


def node(name, *children, at=ZERO, turn=ZERO, scale=1, **more):
    """Children may come in lists; `more` are components and the node's other members."""
    made = {'name': name, **more}
    for key, value, usual in (('position', at, ZERO), ('rotation', turn, ZERO), ('scale', scale, 1)):
        if value != usual:
            made[key] = three(value)
    for child in children:
        made.setdefault('children', []).extend(child if isinstance(child, list) else [child])
    return made


def thing(name, *children, **more):
    return node(name, *children, **{'ModelRenderer': {}, **more})


def use(path, **more):
    return node(path.split('/')[-1], use='Bundles/Models/' + path, **more)


def part(mesh, color, at, size, turn=ZERO, outline=True):
    return node('Part', at=at, turn=turn,
                ModelPart={'mesh': mesh, 'color': color, 'size': three(size), 'outline': outline})


def body(mesh, high=1):
    def make(color, at, size, turn=ZERO, outline=True):
        x, y, z = three(size)
        return part(mesh, color, at, (x, y / high, z), turn, outline)
    return make


ball, box, block, cone, dome = map(body, ('Sphere', 'Box', 'RoundedBox', 'Cone', 'Hemisphere'))
rod, pill, hoop = body('Cylinder', 2), body('Capsule', 2), body('Torus')


def spot(color, at, size, turn=ZERO):
    """A ball without an outline, for faces."""
    return ball(color, at, size, turn, False)


def patch(color, at, width, depth=None, mesh='Plane', turn=ZERO):
    """Lies flat on the ground."""
    return part(mesh, color, at, (width, 1, depth or width), turn, False)


BLOB, ROOF = 'Bundles/Meshes/Blob', 'Bundles/Meshes/Roof'  # a lying patch with a wavy edge, and a roof with four sides


def lying(color, x, z, width, depth=None, turn=0, level=1, mesh=BLOB):
    """A flat patch of the ground. Where patches of two colours meet, they need two levels; the sixth is the highest
    below the marks of a match."""
    high = 0.0015 * level
    if mesh != BLOB:
        return patch(color, (x, high, z), width, depth, mesh, (0, turn, 0))
    return part(mesh, color, (x, high, z), (width, depth or width, 0.0001), (-90, turn, 0), False)


def tile(color, x, z, width, depth=None, turn=0, level=1):
    return lying(color, x, z, width, depth, turn, level, 'Plane')


def disc(color, x, z, size, level=1, mesh='Disc'):
    return lying(color, x, z, size, level=level, mesh=mesh)


def star(color, x, z, size, level):
    """With eight points."""
    return [tile(color, x, z, size, turn=turn, level=level) for turn in (0, 45)]


def both(make):
    return [made for side in (-1, 1) for one in [make(side)] for made in (one if isinstance(one, list) else [one])]


def state(channels, poses, **more):
    """Poses by time, each {channel: value}. `channels` gives each its track and its value at rest."""
    tracks = {}
    for name in sorted({name for pose in poses.values() for name in pose}):
        track, rest, *convert = channels[name]
        tracks[track] = [[time, three(convert[0](pose.get(name, rest)) if convert else pose.get(name, rest))]
                         for time, pose in poses.items()]
    return {'tracks': tracks, 'smooth': True, 'length': max(poses), **more}


def squashed(height):
    return height ** -0.5, height, height ** -0.5


def turning(seconds, *children, axis=(0, 0, 1), **more):
    """A part of a landmark that never stops."""
    keys = [[seconds * i / 3, [120 * i * part for part in axis]] for i in range(4)]
    return node('Turning', node('Turned', *children),
                Animator={'table': {'states': {'turn': {'tracks': {'Turned:rotation': keys}, 'loop': True}}}}, **more)
