/*
 * Holds the limits of the King of the Colosseum format, tells whether a list is played in it, and
 * derives its rules from those of an edition. The derived copy changes only the format, the
 * detachment picking and the copies allowed per size; the rest follows the edition.
 */
import { trk } from '@/i18n/tr'
import type { EditionId } from '@/w40k/data/records'
import { rosterEdition } from '@/w40k/data/registry'
import type { PlayRules } from '../editions/records'
import type { Roster } from '../records'

export const KOTC_TYPE = 'kotc'

export const KOTC = {
  edition: '11e' as EditionId,
  name: trk('King of the Colosseum'),
  short: 'KotC',
  points: 600,
  detachments: 1,
  copies: 1,
  battlelineCopies: 2,
  maxToughness: 9,
  toughness9Units: 1,
  infantryUnits: 2,
  boardInches: 36,
  deploymentInches: 8,
  /** The organiser's rules page; screens hide the link while it is empty. */
  rulesUrl: process.env.EXPO_PUBLIC_KOTC_RULES_URL ?? '',
}

/**
 * Both the game type and the edition must match; a missing roster gives false.
 */
export const isKotc = (roster: Pick<Roster, 'gameType' | 'edition'> | null | undefined): boolean =>
  roster?.gameType === KOTC_TYPE && rosterEdition(roster) === KOTC.edition

/** The rules of an edition, as changed for King of the Colosseum. */
export const kotcRules = (rules: PlayRules): PlayRules => ({
  ...rules,
  format: KOTC,
  detachments: { single: true, showDp: true },
  sizes: rules.sizes.map((size) => ({ ...size, other: KOTC.copies, battleline: KOTC.battlelineCopies })),
})

/**
 * The word boundary keeps out longer words such as `kotcha`.
 */
const KOTC_SIZE_RE = /^\s*(?:king of the colosseum|kotc)\b/i

export const isKotcSizeName = (text: string | undefined): boolean => KOTC_SIZE_RE.test(text ?? '')
