/*
 * Pins down how turns and phases are read from timing texts, and the default sort order that
 * results from them.
 */
import { expect, test } from 'vitest'
import type { Stratagem } from '@/w40k/data/records'
import { CORE_STRATAGEMS } from './coreStratagems'
import { byTurnThenPhase, stratagemWindows } from './stratagems'

// Each row holds the text, the stratagem's own `turn` and the expected windows. A turn named in
// the text wins over that field: "The Movement/Charge phase" gives `either` although the field
// says `your`. An owner carries over to a later alternative, as in "your Shooting or Fight phase",
// unless that one starts with "the". A second sentence is ignored.
test.each<[string, Stratagem['turn'], string[]]>([
  [
    "In your opponent's Shooting phase or in the Fight phase, as an enemy unit targets yours.",
    'either',
    ['shooting opponent', 'fight either'],
  ],
  ['In your Shooting or Fight phase.', 'either', ['shooting your', 'fight your']],
  ['Your Movement phase, when a friendly unit is picked to advance/fall back.', 'either', ['movement your']],
  ['The Movement/Charge phase, when it ends.', 'your', ['movement either', 'charge either']],
  ['Any phase, just after you roll.', 'either', ['null either']],
  [
    'Start of any phase except a Command phase.',
    'either',
    ['movement either', 'shooting either', 'charge either', 'fight either'],
  ],
  ['End of the Command phase. Or in your Fight phase.', 'opponent', ['command opponent']],
])('turns and phases are read from "%s"', (when, turn, windows) => {
  // The template string writes a null phase as "null", which is what the "Any phase" row expects.
  expect(stratagemWindows({ when, turn }).map((window) => `${window.phase} ${window.turn}`)).toEqual(windows)
})

test('stratagems are listed by turn, then by phase, then by name', () => {
  // Sorts a copy, since `sort` would reorder the shared array.
  expect([...CORE_STRATAGEMS].sort(byTurnThenPhase).map(({ name }) => name)).toEqual([
    'Insane Bravery',
    'Explosives',
    'Crushing Impact',
    'Command Re-roll',
    'Epic Challenge',
    'Fire Overwatch',
    'Rapid Ingress',
    'Smokescreen',
    'Heroic Intervention',
    'Counter-offensive',
  ])
})
