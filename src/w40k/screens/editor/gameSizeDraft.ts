import { withFields } from '@/basics/fields'
import { isKotc, KOTC_TYPE } from '@/w40k/lists/formats/kotc'
import type { Roster, ValidationIssue } from '@/w40k/lists/records'
import { isOpenPlay } from '@/w40k/lists/rules/openPlay'
import { rosterBlockers } from '@/w40k/lists/rules/validate'
import { setPointsLimitTx } from '@/w40k/lists/transactions'

/** The player's choices in the game size dialog, before they are applied. */
export interface GameSizeDraft {
  points: number
  gameType: Roster['gameType']
  openPlay: boolean
}

export const gameSizeDraftOf = (roster: Roster): GameSizeDraft => ({
  points: roster.pointsLimit,
  gameType: roster.gameType === KOTC_TYPE ? KOTC_TYPE : undefined,
  openPlay: isOpenPlay(roster),
})

/**
 * The draft, corrected to what is possible: only the 11th edition has King of the Colosseum, and never as Open Play.
 */
export function correctedGameSizeDraft(
  roster: Roster,
  { points, gameType, openPlay }: GameSizeDraft,
): GameSizeDraft {
  const kotc = isKotc({ gameType, edition: roster.edition })
  return { points, gameType: kotc ? KOTC_TYPE : undefined, openPlay: openPlay && !kotc }
}

export interface DraftChanges {
  size: boolean
  openPlay: boolean
  /** Errors that the list would have after the change but doesn't have now. */
  newErrors: ValidationIssue[]
}

export function gameSizeChanges(roster: Roster, draft: GameSizeDraft): DraftChanges {
  const { points, gameType, openPlay } = correctedGameSizeDraft(roster, draft)
  const sized = setPointsLimitTx(roster, points, gameType)
  const size = sized !== roster
  const playChanges = openPlay !== isOpenPlay(roster)
  if (!size && !playChanges) return { size, openPlay: playChanges, newErrors: [] }
  const known = new Set(rosterBlockers(roster).map(({ id }) => id))
  const next = withFields(sized, { openPlay: openPlay || undefined })
  return {
    size,
    openPlay: playChanges,
    newErrors: rosterBlockers(next).filter(({ id }) => !known.has(id)),
  }
}
