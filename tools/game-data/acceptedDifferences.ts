import type { Faction } from '@/w40k/data/records'
import { type Difference, differences, printedFor } from './differences'
import type { PrintedFaction } from './source/cards'

/** A difference from the printed cards that stays. What a row leaves out may be anything. */
interface Accepted extends Partial<Difference> {
  faction: string
  reason: string
}

const LEGION_DAEMONS =
  'Printed with the Chaos Daemons alone, but the points document sells them to the legion.'
const ONE_SIZE = 'The card tells the smaller size only; sizes follow the points document.'
const NAMELESS = 'The source has lost the name of the weapon.'

const ACCEPTED: Accepted[] = [
  ...['death-guard', 'emperors-children', 'thousand-sons', 'world-eaters'].map(
    (faction): Accepted => ({
      faction,
      kind: 'datasheet',
      text: 'is not printed',
      reason: LEGION_DAEMONS,
    }),
  ),
  { faction: 'aeldari', owner: 'Corsair Voidscarred', kind: 'size', reason: ONE_SIZE },
  { faction: 'aeldari', text: '"Blade of Destruction" is printed "strike"', reason: NAMELESS },
  { faction: 'aeldari', text: '"Scorpion\'s claw" is printed "Melee"', reason: NAMELESS },
  {
    faction: 'blood-angels',
    text: '"Heavy flamer" is printed "Heavy flamer 1"',
    reason: 'The source counts the flamers of a Baal Predator.',
  },
  {
    faction: 'chaos-space-marines',
    text: '"Tyrant\'s Claw heavy flamer" is printed "Ranged"',
    reason: NAMELESS,
  },
  { faction: 'deathwatch', owner: 'Decimus Kill Team', kind: 'size', reason: ONE_SIZE },
  {
    faction: 'grey-knights',
    owner: 'Paladin Squad',
    kind: 'size',
    reason: 'Its smaller sizes have a price.',
  },
  { faction: 'imperial-agents', owner: 'Aquila Kill Team', kind: 'size', reason: ONE_SIZE },
  { faction: 'space-wolves', owner: 'Wolf Scouts', kind: 'size', reason: ONE_SIZE },
  { faction: 'world-eaters', owner: 'Jakhals', kind: 'size', reason: ONE_SIZE },
]

const accepts = (row: Accepted, faction: string, { owner, kind, text }: Difference): boolean =>
  row.faction === faction &&
  (row.owner ?? owner) === owner &&
  (row.kind ?? kind) === kind &&
  (row.text ?? text) === text

/** What differs from the cards without a reason, by faction, and accepted rows that nothing needs any more. */
export function openDifferences(
  factions: Faction[],
  cards: ReadonlyMap<string, PrintedFaction>,
): { open: Map<string, Difference[]>; needless: Accepted[] } {
  const needed = new Set<Accepted>()
  const open = new Map<string, Difference[]>()
  for (const id of cards.keys()) {
    // Some books are printed for armies that the data lacks.
    const ours = factions.find((faction) => faction.id === id) ?? { units: [] }
    const left = differences(ours, printedFor(id, cards)).filter((difference) => {
      const reasons = ACCEPTED.filter((row) => accepts(row, id, difference))
      for (const row of reasons) needed.add(row)
      return !reasons.length
    })
    open.set(id, left)
  }
  return { open, needless: ACCEPTED.filter((row) => !needed.has(row)) }
}
