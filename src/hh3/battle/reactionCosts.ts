import { tgHeresy as tg } from '@/i18n/content'
import { paired, tr, trn } from '@/i18n/tr'
import type { HH3Reaction } from '../data/records'
import type { HH3ReactionLedger } from './records'
import type { HH3BattleUnitRow } from './units'

/** What a reaction costs a unit: some rules take a point off. */

interface Saving {
  /** Of the unit, or of its legion's rite. */
  rule: string
  /** The only reaction that it makes cheaper. */
  reaction?: string
  /** For one unit in each of these. */
  once?: 'turn' | 'phase'
  /** It costs something else, and so is only for who has no points left. */
  atWorst?: true
}

const SAVINGS: readonly Saving[] = [
  { rule: 'Avatar of Perfection', reaction: 'Heroic Intervention' },
  { rule: 'Phalanx Formation', reaction: 'Shieldwall!', atWorst: true },
  { rule: 'Ultima Pattern Cohort', once: 'phase' },
  { rule: 'Tactical Flexibility', once: 'turn' },
]

/** What another unit takes off, where a check at the table has allowed it: the player says so. */
export interface ReactionHelp {
  rule: string
  /** By which the ledger knows that it has done so in this player turn. */
  saving: string
}

const HELPS = ['Battlefield Coordinators', 'Programming Interrupt']
/** However many models have it, one reaction in a player turn is cheaper. */
const ONCE = 'Command Throne'

/** What can help in this player turn, each as long as a unit is left that has not done so. */
export function helpsAmong(
  rows: readonly HH3BattleUnitRow[],
  { unitReacted }: HH3ReactionLedger,
): ReactionHelp[] {
  return [...HELPS, ONCE].flatMap((rule) => {
    const savings = rows
      .filter(({ gifts }) => gifts.has(rule))
      .map(({ key }) => (rule === ONCE ? rule : `${rule}: ${key}`))
    const saving = savings.find((each) => !Object.hasOwn(unitReacted, each))
    return saving ? { rule, saving } : []
  })
}

export interface PricedReaction extends HH3Reaction {
  /** The rule that has taken a point off. */
  savedBy?: string
  /** By which the ledger knows that it has done so. */
  saving?: string
}

/** The reaction as this unit would make it now. */
export function pricedFor(
  reaction: HH3Reaction,
  { rules }: HH3BattleUnitRow,
  { pool, unitReacted }: HH3ReactionLedger,
  phase: string,
  help?: ReactionHelp,
): PricedReaction {
  if (!reaction.cost) return reaction
  if (help) return { ...reaction, cost: reaction.cost - 1, savedBy: help.rule, saving: help.saving }
  for (const { rule, reaction: only = reaction.name, once, atWorst } of SAVINGS) {
    const saving = once === 'phase' ? `${rule}: ${phase}` : rule
    const isOpen =
      only === reaction.name &&
      !(once && Object.hasOwn(unitReacted, saving)) &&
      !(atWorst && pool >= reaction.cost)
    if (isOpen && rules.includes(rule)) {
      return { ...reaction, cost: reaction.cost - 1, savedBy: rule, ...(once && { saving }) }
    }
  }
  return reaction
}

export const helpNote = (): string =>
  paired(tr('The check passed'), `−${trn(1, '{n} reaction point', '{n} reaction points')}`)

export const savingNote = ({ savedBy, cost }: PricedReaction): string | undefined =>
  savedBy && paired(tg(savedBy), trn(cost, '{n} reaction point', '{n} reaction points'))
