"""What the battle screen announces, and the calls to one's side: a few syllables without words."""

# One more note for each rival who is knocked out in a row, and for each knocked out without a fall. The first knock-out
# of the match opens with a gong.
LADDER = 'C5 E5 G5 C6 E6 G6 C7'.split()
GONG = tone('drum', 'C3', 0.6, to='A2', volume=0.5) + noise(5000, 0.7, volume=0.2, fall=4)
for count in range(1, 5):
    climb = ' '.join(LADDER[:count] + ['-'] * 2)
    sound(f'match/kill_{count}', GONG + notes('brass', climb, 0.08, hold=1.5, volume=0.4, fall=1) +
          notes('bell', climb, 0.08, hold=3, volume=0.3) +
          notes('brass', '. ' * (count - 1) + 'G4+C5+E5 - - -', 0.08, volume=0.12, fall=1), louder=count - 1, wet=0.25)
for count in range(3, 8):
    climb = 'G4 C5 ' + ' '.join(LADDER[count - 3:count] + ['-'] * 3)
    sound(f'match/streak_{count}', GONG + notes('brass', climb, 0.08, hold=1.6, fall=1) +
          notes('brass', '. . . . C5+E5 - - -', 0.08, volume=0.25, fall=1) +
          notes('drum', 'C3 . C3 C3 C3 - -', 0.08, hold=2, volume=0.5), wet=0.25)

# What a call wants is heard at once, by its syllable and its tune. It closes with a turn of its own, by which one tells
# it from the others of its kind.
TURNS = ('ia C5 -', 'o D5 . D5', 'ei G5 - E5', 'a F5 F5 F5', 'ou C5 . . G5', 'i A5 . F5 . D5', 'ao B5 - -', 'e E5 C6',
         'u G4 . G4 C5')
for tune, calls in {
        'ea E5 C5 E5 C5': 'saveme1 saveme2 cureme coverme',  # help
        'ei C5 E5 G5 -': 'assemble assemblea assembleb followme keepup findacar getoncar letmedrive',  # come here
        'ua G4 G4 C5 .': 'attack dontbeafraid pickupbomb installbomb crossriver football_run football_run2',  # forward
        'ai A5 . A5 .': 'danger hide run poisoncoming caregrass noticetime bomb_drop bomb_place_ct bomb_place_t',
        'ou C5 - G4 -': 'iammt disposebomb bomb_dispose football_defence football_defence2',  # hold
        'ia G4 B4 D5 .': 'letmecure giveyousth goodjob football_givemeball'}.items():
    syllable, tune = tune.split(' ', 1)
    for call, turn in zip(calls.split(), TURNS):
        vowels, turn = turn.split(' ', 1)
        mix = notes(syllable, tune, 0.09, fall=0.8) + notes(vowels, '. ' * len(tune.split()) + turn, 0.09, fall=0.8)
        for gender, pitch in (('Female', 1), ('Male', 0.6)):
            sound(f'GameVoice/{gender}/voice_{call}', higher(mix, pitch))
