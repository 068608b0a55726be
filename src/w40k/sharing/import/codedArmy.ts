import { EDITION_IF_UNNAMED } from '@/w40k/data/editionIds'
import type { EditionId } from '@/w40k/data/records'
import { getUnit } from '@/w40k/data/registry'
import type { SharedArmy } from '@/w40k/lists/armyRecord'
import { decodeCrucibleId } from '@/w40k/lists/formats/crucibleIds'
import { isPatrol } from '@/w40k/lists/formats/patrolLists'
import type { Roster } from '@/w40k/lists/records'
import { type CompactList, compactToRoster, decodeRosterShare, shareEditionOf } from '@/w40k/lists/shareCode'
import { rosterToShared } from '../sharedArmy'
import type { ListFormat } from './parsedArmy'
import { titleCaseName } from './titleCase'

/**
 * Names, derived from their ids, of the units in a share code that this version of the app doesn't know. Empty for a
 * Combat Patrol, whose units the app takes from its own data.
 */
export function unitsLeftOut(code: CompactList, roster: Roster): string[] {
  if (isPatrol(roster)) return []
  return code.u
    .filter(({ af, i }) => !getUnit(shareEditionOf(code), af ?? code.f, i))
    .map(({ i }) => (decodeCrucibleId(i)?.name ?? titleCaseName(i.replace(/-/g, ' '))) || '?')
}

export type CodedArmy =
  | { kind: 'no-units' }
  | { kind: 'other-edition'; made: EditionId }
  | {
      kind: 'army'
      army: SharedArmy
      format: ListFormat | 'code'
      /** Names in the text or code that weren't recognised or can't be used. */
      unmatched: string[]
      /** Wargear in the text that the units can't have, or only in smaller numbers. */
      surplus?: string[]
      /** Number of units in a share code that this version doesn't know. */
      leftOut?: number
    }

/**
 * Reads the army in a list's share code, for a battle of the given edition. Undefined if the text isn't a share code.
 */
export function armyFromCode(
  text: string,
  displayName?: string,
  edition: EditionId = EDITION_IF_UNNAMED,
): CodedArmy | undefined {
  const code = decodeRosterShare(text)
  if (!code) return undefined
  const made = shareEditionOf(code)
  if (made !== edition) return { kind: 'other-edition', made }
  const roster = compactToRoster(code)
  if (!roster.units.length) return { kind: 'no-units' }
  const leftOut = unitsLeftOut(code, roster)
  return {
    kind: 'army',
    army: rosterToShared(roster, displayName?.trim()),
    format: 'code',
    unmatched: leftOut,
    ...(leftOut.length > 0 && { leftOut: leftOut.length }),
  }
}
