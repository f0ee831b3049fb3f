"""All of a character but his body, with the voice of `sounds/voices.py`."""

for who in ('100', '101', '102', '103', 'crab'):
    kinds = {'Damage': 'ouch_1 ouch_2 ouch_3', 'Attack': 'hup_1 hup_2 hup_3',
             'Kill': 'cheer battle_1 battle_2 battle_3', 'Die': 'ohno', 'MeSkill': 'roar', 'EnemySkill': 'roar',
             'MeSmallSkill': 'hup_1', 'EnemySmallSkill': 'hup_2', 'Idle': 'hum'}
    clips = {f'my{kind}Sounds': [f'voice/{who}/{name}' for name in names.split()] for kind, names in kinds.items()}
    model(f'Voice/{who}', {'use': 'Bundles/Prefabs/Objects/Character',
                           'SoundAgent': {**clips, 'myDieCvs': [f'voice/{who}/farewell']}})
