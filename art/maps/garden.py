"""A lawn with hedges and flower beds, and paths that cross at a fountain."""
set_dice(trees=0, rest=892)

WIDTH, DEPTH = 48, 28
EARTH = '#B98A5A'

HEDGES = mirrored((9, 6))
HEDGE_ENDS = mirrored((12, 6), (6, 6))
# None stands before the heroes of a side, who are seen from the front while the match is counted down.
CRATES = [*mirrored((0, 8)), (-14.4, 5.2), (14.4, -5.2)]

paths = [
    *path(SAND, SAND_EDGE, 2.2, (-18, 0), (-11, 1.2), (0, 0), (11, -1.2), (18, 0)),
    *path(SAND, SAND_EDGE, 1.5, (0, 3), (1.4, 8), (0.6, 14)),
    *path(SAND, SAND_EDGE, 1.5, (0, -3), (-1.4, -8), (-0.6, -14)),
    *clearing(SAND, SAND_EDGE, -18, 0, 9, turn=-18),
    *clearing(SAND, SAND_EDGE, 0, 0, 9),
    *clearing(SAND, SAND_EDGE, 18, 0, 9, turn=18),
    *strips('#E9CB86', 0.7, 5, polar(*[(3.1, 90 - 15 * i) for i in range(25)]))]  # trodden around the fountain

flower_beds = [
    *bed('#FF8A3C', GOLD, -19.6, 9.6, -30), *bed(RED, '#FF9C92', 19.6, 9.6, 30),
    *bed('#FFD23F', '#FFF0A0', -19.6, -9.6, 30), *bed(PURPLE, '#C9B0FF', 19.6, -9.6, -30)]

chart(
    'Garden', ground(WIDTH, DEPTH, LAWN[0], around='#6DBB55'), wall(WIDTH, DEPTH, CREAM, WOOD, shade='#6DBF49'),
    wood('Tree', WIDTH, DEPTH, free=[(-21, 18), (21, 18), (-28.6, -9.5), (28.6, -9.5)]), strewn(26, 46, 26),
    paint(paths, flower_beds, [lying(EARTH, x, z, 6.6, 3, level=2) for x, z in HEDGES]),

    # in the way, with what grows and leans there
    put('Fountain', (0, 0)), put('Hedge', *HEDGES), put('Crate', *CRATES),
    grown('Tuft', *CRATES, *HEDGE_ENDS, around=1.2), beside(['Sack'], 1.6, *CRATES),
    grown('Pebbles', (-12, 2.5), (12, -2.8), (-4, -2), (4, 2.2), (2, 10), (-2, -10)),

    # beyond the fence
    seen('Windmill', -21, 17.6, 0.95), seen('Mushroom', 21, 17.4),
    seen('Pumpkins', -28, -9.5, 0.75), seen('Hives', 28.6, -9.5),
    [{**hut, **SHADELESS} for hut in put('Hut', (-7.4, 20, 1.1), (8.4, 20, 1.1), (13.6, 21, 0.9))],
    put('Bench', (3, 15.6), (-3.4, 15.6), turn=180), put('Fountain', (27.5, 3, 0.6)),
    put('Bush', (5.6, 15.7), (-5.9, 15.8), (25.6, 8), (-25.7, -5)),

    stalls((-21, 0), (21, 0)),
    thing('Fields', lying('#7FCB5E', -30, 8, 14, 10), lying('#C9D96A', 6, 26, 22, 8),
          lying('#7FCB5E', -12, 19, 12, 6, level=2)))
