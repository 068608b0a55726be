import { NO_SESSION } from '@/w40k/battle/engine/battle'
import type { BattleForce } from '@/w40k/battle/force'
import { battleShockDue, battleShockTrigger } from '@/w40k/battle/rules/battleShock'
import { armyFromRoster, buildForce } from '@/w40k/battle/rules/forces'
import { fightsFirstRows } from '@/w40k/battle/rules/rows/fightsFirst'
import {
  activePhaseTriggers,
  activeStratagems,
  reactiveAbilities,
  reactiveStratagems,
} from '@/w40k/battle/rules/rows/gathering'
import { reinforcementsTrigger } from '@/w40k/battle/rules/rows/reminders'
import {
  COMMAND_REROLL_REACTION_ROW,
  COMMAND_REROLL_ROW,
  isHidden,
  NEW_ORDERS_ROW,
  type PriorityRow,
  prioritize,
  priorityListKey,
  type RowPriorities,
} from '@/w40k/battle/rules/rows/rowPriorities'
import type { PhaseId } from '@/w40k/data/phases'
import { memoByRecord } from '@/w40k/lists/memo'
import { editionRules } from '@/w40k/lists/playRules'
import type { Roster } from '@/w40k/lists/records'

// Previews which rows the battle tracker will show in each phase, from the army list alone.

export const PREVIEW_PHASES: readonly PhaseId[] = [
  'command',
  'movement',
  'shooting',
  'charge',
  'fight',
  'end',
]

export type PreviewTurn = 'mine' | 'theirs'

export interface PreviewRow {
  key: string
  row: PriorityRow
}

export const previewForce = memoByRecord((roster: Roster) => buildForce(armyFromRoster(roster))!)

/**
 * Key of this list in the settings that sort and hide the battle tracker's rules. A battle with the list uses the same
 * key.
 */
export const previewList = ({ id }: Roster): string => priorityListKey({ ...NO_SESSION, rosterId: id }, 'me')

const NEW_ORDERS: PreviewRow = { key: 'new-orders', row: NEW_ORDERS_ROW }
const REROLL: PreviewRow = { key: 'command-reroll', row: COMMAND_REROLL_ROW }
const REROLL_REACTION: PreviewRow = { key: 'command-reroll-reaction', row: COMMAND_REROLL_REACTION_ROW }

/** The rows of a phase, in the order that a battle gives to rows of equal priority. */
export function previewRows(force: BattleForce, phase: PhaseId, turn: PreviewTurn): PreviewRow[] {
  const { units, edition } = force
  const asRows = (rows: readonly (PriorityRow & { id: string })[]) =>
    rows.map((row): PreviewRow => ({ key: row.id, row }))
  const isCommand = phase === 'command'
  const options = { midRound: isCommand }
  const fights = phase === 'fight' ? fightsFirstRows(force, []) : []
  if (turn === 'theirs')
    return [
      ...asRows([
        ...fights,
        ...reactiveStratagems(force, phase),
        ...reactiveAbilities(force, phase, options),
      ]),
      REROLL_REACTION,
    ]
  const shock = isCommand ? [battleShockTrigger(battleShockDue(units, {}, [], edition), edition)] : []
  const reserves = phase === 'movement' ? [reinforcementsTrigger(2, edition)] : []
  return [
    ...asRows(shock),
    ...(isCommand && editionRules(edition).missionCards ? [NEW_ORDERS] : []),
    ...asRows(activeStratagems(force, phase)),
    REROLL,
    ...asRows([...reserves, ...fights, ...activePhaseTriggers(force, phase, options)]),
  ]
}

const NOTHING_HIDDEN = { core: [], lists: {} }

/** All rows in the player's order. Hidden rows keep their places. */
export function arrangePreview(rows: readonly PreviewRow[], view: RowPriorities, list: string) {
  const keyed = new Map(rows.map((entry) => [entry.row, entry]))
  const { shown } = prioritize([...keyed.keys()], { ...view, on: true, hidden: NOTHING_HIDDEN }, list)
  return shown.map((row) => ({ ...keyed.get(row)!, hidden: isHidden(view, list, row) }))
}
