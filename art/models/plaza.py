"""The plaza of the lobby, where the heroes and the robot stand. It is built of the kit of the maps."""
import math


def cloud(x, y, z, size):
    return node('Cloud', spot(WHITE, (0, 0, 0), (4.6, 2.2, 1.6)), spot(WHITE, (-1.9, -0.35, 0.1), (3, 1.6, 1.4)),
                spot(WHITE, (2, -0.4, 0.1), (3.4, 1.5, 1.4)), spot(WHITE, (0.7, 0.6, 0.2), (2.6, 2, 1.4)),
                at=(x, y, z), scale=size)


sky = node('Sky', at=(0, 14, 74), scale=(170, 72, 1),
           MeshRenderer={'mesh': 'Quad', 'castShadows': False, 'materials': ['Bundles/Materials/Sky']})

hills = [spot(color, (x, -1, z), (width, high, 8)) for color, x, z, width, high in (
    ('#8FD3B0', -2, 52, 46, 15), ('#8FD3B0', -34, 50, 44, 12), ('#8FD3B0', 34, 50, 50, 13),
    ('#7CCB7E', -20, 38, 40, 7.5), ('#7CCB7E', 22, 38, 42, 8))]
clouds = [cloud(-15, 15.5, 44, 1.5), cloud(14, 17.5, 46, 1.7), cloud(-30, 12, 46, 1.3), cloud(31, 13, 46, 1.4),
          cloud(5, 12.6, 48, 0.8)]

joints = [tile('#E8D2AC', 5.9 * math.sin(a), 5.9 * math.cos(a), 0.09, 2, math.degrees(a), 3)
          for a in (math.tau * i / 20 for i in range(20))]
grass = [{**square, 'position': [square['position'][0], -0.015, square['position'][2]]}
         for square in repeated('Blades', 36, 24, '#B5EA82', '#79C455')]

flags = pennants(*[(i * 0.65, 3.35 + 0.012 * i * i) for i in range(-8, 9)], size=0.45)  # from lamp to lamp

model('Lobby/Plaza', node(
    'Plaza', sky,
    thing('Distance', hills, clouds, ModelRenderer={'castShadows': False, 'materials': ['Bundles/Materials/Distance']}),
    seen('Windmill', 16.5, 28, 1.5),
    thing('Paving', patch('#E8D2AC', (0, 0.005, 0), 10, mesh='Ring'), joints,
          ModelRenderer={'materials': ['Bundles/Materials/Top']}),
    paint(patch('#F3E2C4', ZERO, 14, mesh='Disc'), grass),
    thing('Lawn', patch(LAWN[0], (0, -0.02, 0), 80), patch('#D97B5F', (0, -0.01, 0), 14.8, mesh='Disc'), **BASE),

    behind(put('Hedge', (-6, 7.5), (0, 8.6), (6, 7.5))), behind(put('Lamp', (-5.2, 4), (5.2, 4), scale=1.4)),
    behind(put('Hut', (-13, 17), (14, 19), scale=1.5)),
    behind(put('Tree', (-10, 6), (10.5, 7), (-7, 12), (8, 13), (-15, 9), (15, 10), scale=1.6)),
    behind(put('Pine', (-2.5, 15), (3, 17), (-20, 16), (21, 15), scale=1.8)),
    put('Flowers', (-8, 1), (8.2, 0), (-9, 3.5), (9, 3), (-8.5, -2), (8.6, -2.5)), thing('Bunting', flags, at=(0, 0, 4))))
