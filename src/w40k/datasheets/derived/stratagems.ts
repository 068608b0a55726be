/*
 * Chooses the stratagems that are shown with a datasheet, from the core rules of the game type and
 * from the detachments in the context. Both selections keep what applies to the fielded units and
 * sort it by turn, then phase.
 */
import { distinctBy } from '@/basics/grouping'
import { lowerKey } from '@/basics/names'
import { shareCodexGame } from '@/w40k/data/codex'
import type { Stratagem } from '@/w40k/data/records'
import { byTurnThenPhase } from '@/w40k/data/stratagems'
import { PATROL_TYPE } from '@/w40k/lists/formats/patrols'
import { memoByRecord } from '@/w40k/lists/memo'
import { playRulesOf } from '@/w40k/lists/playRules'
import { scopeApplies } from '../ruleScopes'
import type { SheetContext } from './sheetContext'

/** Identifies a stratagem by its text, since two detachments may print the same one. */
const stratagemIdentity = memoByRecord(({ name, cost, when, target, effect }: Stratagem): string =>
  [name, cost, when, target, effect].map((part) => lowerKey(`${part ?? ''}`)).join('|'),
)

/**
 * 'Strike' and 'STRIKE' count as one if their other parts also differ only in case or spacing.
 */
export const distinctStratagems = (stratagems: readonly Stratagem[]): Stratagem[] =>
  distinctBy(stratagems, stratagemIdentity)

export function coreStratagems({ input, fielded }: SheetContext): Stratagem[] {
  const { edition, unit, roster } = input
  // A Combat Patrol datasheet sets the game type itself, whatever the roster says.
  const gameType = unit.combatPatrol ? PATROL_TYPE : roster?.gameType
  return playRulesOf({ edition, gameType })
    .coreStratagems.filter(({ appliesTo }) => scopeApplies(appliesTo, fielded))
    .sort(byTurnThenPhase)
}

/**
 * Scopes are checked before duplicates are removed, so a copy that doesn't apply can't displace
 * one that does. Either scope, `appliesTo` or `alongside`, is enough.
 */
export const detachmentStratagems = ({ input, detachments, fielded }: SheetContext): Stratagem[] =>
  distinctStratagems(
    detachments
      .filter((detachment) => shareCodexGame(detachment, input.unit))
      .flatMap(({ stratagems = [] }) => stratagems)
      .filter(
        ({ appliesTo, alongside }) =>
          scopeApplies(appliesTo, fielded) || (alongside && scopeApplies(alongside, fielded)),
      ),
  ).sort(byTurnThenPhase)
