import { tg } from '@/i18n/content'
import { tr, trk } from '@/i18n/tr'
import type { Detachment } from '@/w40k/data/records'

export const DISPOSITIONS = [
  trk('Take and Hold'),
  trk('Purge the Foe'),
  trk('Reconnaissance'),
  trk('Priority Assets'),
  trk('Disruption'),
] as const

export type Disposition = (typeof DISPOSITIONS)[number]

/** The whole tactical deck. Card names are compared exactly, apostrophe included. */
export const SECONDARY_MISSIONS = [
  'A Grievous Blow',
  'A Tempting Target',
  'Assassination',
  'Beacon',
  'Behind Enemy Lines',
  'Bring it Down',
  'Burden of Trust',
  'Centre Ground',
  'Cleanse',
  'Defend Stronghold',
  'Display of Might',
  'Engage on All Fronts',
  'Forward Position',
  'No Prisoners',
  'Outflank',
  'Overwhelming Force',
  'Plunder',
  'Secure No Man’s Land',
] as const

export type SecondaryMission = (typeof SECONDARY_MISSIONS)[number]

/** How a primary mission scores. */
export interface PrimaryMission {
  rules?: string
  action?: string
  /** The most VP that the mission gives in one scoring turn. */
  perTurnCap?: number
  blocks: PrimaryBlock[]
}

export interface PrimaryBlock {
  /** The battle rounds in words; parsed if `rounds` is absent. */
  round: string
  rounds?: number[]
  when?: string
  timing?: 'command' | 'turn' | 'endgame'
  /** In round 5, scores at the end of the turn instead of in the Command phase. */
  r5Turn?: boolean
  /** The lines of this block are alternatives: only one of them can score. */
  alt?: boolean
  lines: PrimaryLine[]
}

export interface PrimaryLine {
  text: string
  vp: number
  /** Scores `vp` for each item counted. */
  per?: boolean
  /** Scores in addition to the line above it. */
  cumulative?: boolean
  /** A stricter form of the line above: a player who fulfils this line has fulfilled that one too. */
  includesAbove?: boolean
  /** One of the items counted above doesn't score here: "Each of these other than your home objective". */
  butOne?: boolean
}

export const PRIMARY_MAX = 45
export const SECONDARY_MAX = 45
export const PRIMARY_ROUND_MAX = 15
/** The maximum for a scoring turn if the mission has no cap of its own. */
export const DEFAULT_PRIMARY_CAP = 15
export const SECONDARY_ROUND_MAX = 15
/** The most that one card scores over a battle with fixed secondaries. */
export const FIXED_CARD_MAX = 20
export const DEFAULT_SECONDARY_PER_TURN = 15
export const BATTLE_READY_VP = 10

export function canonDisposition(text: string | undefined): Disposition | undefined {
  const wanted = text?.trim().toUpperCase()
  return wanted ? DISPOSITIONS.find((name) => name.toUpperCase() === wanted) : undefined
}

const present = <T>(value: T | undefined): value is T => value !== undefined

export function detachmentObjectives(
  detachment: Pick<Detachment, 'objective' | 'objectiveAlternatives'>,
): Disposition[] {
  const { objective, objectiveAlternatives } = detachment
  const printed = objectiveAlternatives?.length ? objectiveAlternatives : [objective]
  return [...new Set(printed.map(canonDisposition).filter(present))]
}

/** The detachment's dispositions as text: "DISRUPTION or PURGE THE FOE". */
export const objectivesLabel = (detachment: Detachment): string =>
  detachmentObjectives(detachment)
    .map((objective) => tg(objective).toUpperCase())
    .join(tr(' or '))

export function offeredDispositions(
  detachments: readonly Detachment[],
  chosenNames: readonly string[],
): Disposition[] {
  const chosen = detachments.filter((detachment) => chosenNames.includes(detachment.name))
  return [...new Set(chosen.flatMap(detachmentObjectives))]
}

/**
 * The dispositions shown on printouts and pictures of a list: the chosen one, then the others that its detachments
 * offer. A tournament list shows only the chosen one.
 */
export function printedDispositions(
  roster: { disposition?: string; tournament?: true; detachmentNames: readonly string[] },
  detachments: readonly Detachment[],
): string[] {
  const own = canonDisposition(roster.disposition) ?? roster.disposition
  const first = own ? [own] : []
  if (roster.tournament) return first
  return [...new Set([...first, ...offeredDispositions(detachments, roster.detachmentNames)])]
}

export interface DispositionChange {
  disposition: string | undefined
  dispositionAuto: true | undefined
}

/** The changes to store on a list whose disposition or detachments changed; null if there are none. */
export function resolveDisposition(
  disposition: string | undefined,
  dispositionAuto: true | undefined,
  offered: readonly Disposition[],
): DispositionChange | null {
  const cleared = { disposition: undefined, dispositionAuto: undefined }
  if (!disposition) {
    return offered.length === 1 ? { disposition: offered[0], dispositionAuto: true } : null
  }
  const canonical = canonDisposition(disposition)
  if (!canonical || !offered.includes(canonical)) return cleared
  if (canonical !== disposition) return { disposition: canonical, dispositionAuto }
  return dispositionAuto && offered.length > 1 ? cleared : null
}

/** A missing flag counts as Battle Ready. */
export const isBattleReady = (flag: unknown): boolean => flag !== false
