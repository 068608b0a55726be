import { tgHeresy as tg } from '@/i18n/content'
import { paired, trn } from '@/i18n/tr'
import type { HH3Battle, HH3Reaction } from '../data/records'
import { bundleFor } from './reactions'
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

export interface PricedReaction extends HH3Reaction {
  /** The rule that has taken a point off. */
  savedBy?: string
  /** By which the ledger knows that it has done so. */
  saving?: string
}

/** The reaction as this unit would make it now. */
export function pricedFor(
  battle: HH3Battle | undefined,
  reaction: HH3Reaction,
  { legion, rite, rules }: HH3BattleUnitRow,
  { pool, unitReacted }: HH3ReactionLedger,
  phase: string,
): PricedReaction {
  if (!reaction.cost) return reaction
  const ofRite = bundleFor(battle, legion, rite)?.rules.map(({ name }) => name) ?? []
  for (const { rule, reaction: only = reaction.name, once, atWorst } of SAVINGS) {
    const saving = once === 'phase' ? `${rule}: ${phase}` : rule
    const isOpen =
      only === reaction.name &&
      !(once && Object.hasOwn(unitReacted, saving)) &&
      !(atWorst && pool >= reaction.cost)
    if (isOpen && [...rules, ...ofRite].includes(rule)) {
      return { ...reaction, cost: reaction.cost - 1, savedBy: rule, ...(once && { saving }) }
    }
  }
  return reaction
}

export const savingNote = ({ savedBy, cost }: PricedReaction): string | undefined =>
  savedBy && paired(tg(savedBy), trn(cost, '{n} reaction point', '{n} reaction points'))
