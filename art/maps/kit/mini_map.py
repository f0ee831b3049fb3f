"""Puts a map together, and draws its mini-map."""


def chart(name, *pieces):
    """The map `name`, of which the first piece is its ground.

    The mini-map is a square, turned by half, of which the view of 192 x 136 shows all the ground."""
    width, _, depth = pieces[0]['NavGround']['size']
    # The picture is larger than the view: that can be turned (Pitch), or follow a player to the shore (Island).
    larger = 1.25
    side = round(larger * max(width + 3, (depth + 3) * 192 / 136))
    size = larger * 192
    whole = node(name, *pieces, MiniMapInfo={
        'myMiniMapImage': 'MiniMap/' + name, 'myImageSize': [size, size], 'myRealMapSize': side,
        'myBottomLeftPos': [side / 2, 0, side / 2], 'myMapFollowRadius': 40 if depth > 60 else 0, 'myViewRange': 9})
    model('Maps/' + name, whole)
    # What lies flat is drawn first, wherever it stands among the pieces. Else it would cover fences and trees.
    pieces = sorted(whole['children'], key=lambda piece: piece['name'] not in ('Ground', 'Paint', 'Fields'))
    drawn = ''.join(map(from_above, pieces))
    picture('Bundles/Image/MiniMap/' + name,
            f'<svg xmlns="http://www.w3.org/2000/svg" width="640" height="640" '
            f'viewBox="{-side / 2} {-side / 2} {side} {side}"><g transform="rotate(180)">{drawn}</g></svg>')


def from_above(piece):
    """As shapes of a picture whose y is -z."""
    x, _, z = piece.get('position', ZERO)
    place = f'translate({x} {-z})'
    turned = f'{place} rotate({piece.get("rotation", ZERO)[1]})'
    body = piece.get('ModelPart')
    if not body:
        whole = KIT.get(piece['name'], piece) if 'use' in piece else piece
        drawn = ''.join(map(from_above, whole.get('children', [])))
        return f'<g transform="{turned} scale({piece.get("scale", [1])[0]})">{drawn}</g>'

    mesh, color, (width, high, depth) = body['mesh'], body['color'], body['size']
    if mesh in PATTERNS:
        return ''
    if mesh == BLOB:  # It stands on its edge: its depth is its height.
        return f'<polygon transform="{turned}" points="{corners(WAVY, width, high)}" fill="{color}"/>'
    if mesh in DRAWN:
        return ''.join(f'<polygon transform="{turned}" fill="{color}" points="{corners(outline, width, -depth)}"/>'
                       for outline in DRAWN[mesh])
    if mesh == ROOF:  # its size is that of its diagonal
        return f'<path transform="{place} scale({width / 8 ** 0.5})" d="M-1-1h2v2h-2z" fill="{color}"/>'
    if piece.get('rotation') == [0, 0, 90]:  # It lies on its side. Cylinders are two units long.
        width = high * (2 if mesh == 'Cylinder' else 1)
    if body.get('slot'):
        color = WATER  # its material has the colour
    corner = 0 if mesh in ('Plane', 'Box', 'RoundedBox') else 99
    look = (f'fill="none" stroke="{color}" stroke-width="0.4"' if mesh in ('Ring', 'Torus') else
            f'fill="{color}" stroke="#2B2145" stroke-width="{0.16 * body["outline"]}"')
    return (f'<g transform="{turned} scale({piece.get("scale", [1])[0]})"><rect x="{-width / 2}" y="{-depth / 2}" '
            f'width="{width}" height="{depth}" rx="{corner}" {look}/></g>')


def corners(outline, width, height):
    return ' '.join(f'{x * width:.2f},{y * height:.2f}' for x, y in outline)
