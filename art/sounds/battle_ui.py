"""What the battle screen announces, and the calls to one's side: a few syllables without words."""
import random

for name, tune in {'double': 'C5 E5 G5 -', 'streak': 'G4 C5 E5 G5 C6 - -'}.items():
    sound('match/' + name, notes('triangle', tune, 0.08, hold=1.6))

CALLS = '''assemblea assembleb pickupbomb disposebomb letmecure iammt danger crossriver coverme saveme1 hide run letmedrive
findacar getoncar poisoncoming saveme2 giveyousth noticetime keepup cureme attack caregrass followme assemble goodjob
dontbeafraid bomb_drop bomb_place_ct bomb_place_t bomb_dispose installbomb football_defence football_defence2 football_givemeball football_run football_run2'''
for call in CALLS.split():
    syllables = random.Random(call).choices('CDEGA', k=3)
    for gender, octave in (('Female', '5'), ('Male', '4')):
        sound(f'GameVoice/{gender}/voice_{call}', notes('triangle', ' '.join(one + octave for one in syllables), 0.09, wobble=0.03))
