import { wordsWithoutPunctuation } from '@/basics/names'
import { trk } from '@/i18n/tr'

/** The contents of a text or file, before they are matched with the game data. */
export interface ParsedArmy {
  name?: string
  /** The whole line that `name` is from, if it may also name the detachment: "Orks 2000 points (War Horde)". */
  title?: string
  factionName?: string
  /** Names that may be the faction's, the most specific last. */
  factionCandidates?: string[]
  detachments: string[]
  /** Lines of the header without a label: detachments or remarks. */
  unlabelled?: string[]
  disposition?: string
  pointsLimit?: number
  /** Set if the limit was declared as such, and isn't just the total of the units. */
  pointsLimitDeclared?: true
  gameType?: 'kotc' | 'combat-patrol'
  openPlay?: true
  patrolName?: string
  /** The text of a Combat Patrol list, from which its units are read. */
  rawText?: string
  units: ParsedUnit[]
  /** Parts that were understood but can't be used, such as an attachment to a unit that the list doesn't have. */
  leftOver?: string[]
}

export type AttachKind = 'leader' | 'support' | 'bodyguard'

export interface ParsedUnit {
  name: string
  /** Usually includes the price of its Enhancement. */
  points?: number
  /** The number before or after the name. */
  size?: number
  /** Number of units in the line: 2 in "2x5 Intercessors". */
  copies?: number
  /** Number of models that are listed with their wargear: "12x Warrior: Gauss flayer". */
  models?: number
  weapons?: WeaponToken[]
  enhancement?: string
  warlord?: true
  /** Units with the same number are attached to each other. */
  groupId?: number
  attachKind?: AttachKind
  /**
   * Set if the list says that the unit is from another faction. The list's own faction may have a unit of the same
   * name.
   */
  allied?: true
  /** A line without points or wargear: a unit if the game knows the name, else a heading or remark. */
  unsure?: true
}

export interface WeaponToken {
  name: string
  count: number
  /** Set if the text gives the number, even if that is 1: "1x Plasma exterminators", "1 with Boltgun". */
  counted?: true
  /**
   * Number of models that have the item: the first number in "2 with 2 Heavy Bolters". The second number may be what
   * each of them has, the total, or part of the name.
   */
  bearers?: number
  /** Set if `count` more likely applies to each of the `bearers` than to all of them together. */
  each?: true
  /** Index of the text's line. Tokens from the same line share it. */
  line?: number
  /** Set if the token names models, whose own wargear follows. */
  model?: true
  /** The price after the name. */
  points?: number
  /** Set if the imported file lists this item as an ability of a model, as some tools do with wargear. */
  rule?: true
}

/**
 * A text with more lines is rejected if no unit has been recognised yet. Comparing them with the game data would take
 * seconds.
 */
const MAX_UNPRICED = 200

/** Whether the text may list units. Units without points are only found later, with the game data. */
export const mayHaveUnits = ({ units, unlabelled, patrolName }: ParsedArmy): boolean =>
  units.length > 0 ||
  patrolName !== undefined ||
  (unlabelled !== undefined && unlabelled.length <= MAX_UNPRICED)

export const emptyArmy = (): ParsedArmy => ({ detachments: [], units: [] })

/** The tools whose lists are read. */
export const FORMAT_LABELS = {
  gw: trk('Official army app'),
  nr: trk('New Recruit'),
  listforge: trk('ListForge'),
  warorgan: trk('War Organ'),
  battlescribe: trk('BattleScribe'),
  rosterizer: trk('Rosterizer'),
  quorvel: trk('Quorvel'),
  discord: trk('Discord'),
} as const

export type ListFormat = keyof typeof FORMAT_LABELS

/** Alliances, which some tools name before the faction. */
export const ALLIANCES = ['imperium', 'chaos', 'xenos', 'aeldari', 'unaligned']

export const BATTLE_SIZE_POINTS: ReadonlyMap<string, number> = new Map([
  ['combat patrol', 500],
  ['incursion', 1000],
  ['strike force', 2000],
  ['onslaught', 3000],
])

/** Key for comparing names that tools spell in different ways. An empty key isn't a name. */
export const nameKey = (text: string): string => wordsWithoutPunctuation(text.replace(/\bthe\b/gi, ' '))

/** A detachment's name without its cost and other notes. */
export const detachmentNameFrom = (text: string): string =>
  text
    .replace(/\([^()]*\d[^()]*\)/g, '')
    .replace(/\[[^\]]*\]/g, '')
    .replace(/\s{2,}/g, ' ')
    .trim()

export const detachmentNamesIn = (text: string): string[] =>
  text.split(',').map(detachmentNameFrom).filter(Boolean)
