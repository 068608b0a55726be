import { norm } from '@/basics/names'
import type { Side } from '@/battle/sides'
import { tr, trk } from '@/i18n/tr'
import type { EditionId } from '@/w40k/data/records'
import type { PhaseTrigger, TriggerSource } from '../../force'
import { coreRulesOf } from './coreByEdition'

// Which rows of a phase pop up as reminders, and which side they belong to.

const POPPING: ReadonlySet<TriggerSource> = new Set<TriggerSource>(['army', 'detachment', 'crusade', 'core'])

/** Whether the row pops up if the player hasn't changed its setting. */
export const popsByDefault = ({ prompt, source }: Pick<PhaseTrigger, 'prompt' | 'source'>): boolean =>
  prompt !== undefined && POPPING.has(source)

export interface ReminderOptions {
  /** Names, as `norm` returns them, of rules that have a picker of their own. */
  pickerRules?: ReadonlySet<string>
  /** The player's own setting for the row; undefined if there is none. */
  wants?: (row: PhaseTrigger, reacting: boolean) => boolean | undefined
  /** The "quick stratagems" of the tracker: those that the player whose turn it is can use in this phase. */
  quick?: readonly PhaseTrigger[]
}

export function dueReminderList(
  acting: readonly PhaseTrigger[],
  reacting: readonly PhaseTrigger[],
  { pickerRules, wants, quick = [] }: ReminderOptions = {},
): PhaseTrigger[] {
  const due = new Map<string, PhaseTrigger>()
  const add = (rows: readonly PhaseTrigger[], reacts: boolean) => {
    for (const row of rows) {
      if (due.has(row.id) || pickerRules?.has(norm(row.name))) continue
      if (wants?.(row, reacts) ?? popsByDefault(row)) due.set(row.id, row)
    }
  }
  add([...acting, ...quick], false)
  add(reacting, true)
  return [...due.values()]
}

// ---- One phone for both players: the rows of the player whose turn it isn't ----

export const reactingRowId = (side: Side, id: string): string => `react:${side}:${id}`

export const reactingSideOf = (id: string): Side | undefined =>
  /^react:(me|opponent):/.exec(id)?.[1] as Side | undefined

export const rowSeat = ({ id }: Pick<PhaseTrigger, 'id'>, fallback: Side): Side =>
  reactingSideOf(id) ?? fallback

// ---- Reserves ----

export const reinforcementsTrigger = (round: number, edition: EditionId): PhaseTrigger => ({
  id: 'core:reinforcements',
  name: trk('Reinforcements'),
  text:
    round < 2
      ? tr('Units in Reserves arrive from the second battle round on, unless a rule brings them earlier.')
      : tr('Units in Reserves can arrive on the battlefield.'),
  phase: 'movement',
  turn: 'your',
  source: 'core',
  ...coreRulesOf(edition).reinforcements,
})
