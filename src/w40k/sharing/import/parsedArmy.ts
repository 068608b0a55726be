import { plainWords } from '@/basics/names'
import { trk } from '@/i18n/tr'

/** What a text or a file names, before anybody knows whether the game has it. */
export interface ParsedArmy {
  name?: string
  /** The whole line of the name, where it may tell the detachment, too: "Orks 2000 points (War Horde)". */
  title?: string
  factionName?: string
  /** Names that may be the faction's, the most specific last. */
  factionCandidates?: string[]
  detachments: string[]
  /** Lines of the head that nothing labels: a detachment, or a remark. */
  unlabelled?: string[]
  disposition?: string
  pointsLimit?: number
  /** The limit was declared as such, and is no total that happens to be near it. */
  pointsLimitDeclared?: true
  gameType?: 'kotc' | 'combat-patrol'
  openPlay?: true
  patrolName?: string
  /** Kept with a boxed force, whose units are read from it. */
  rawText?: string
  units: ParsedUnit[]
  /** What the reader understood but found no place for, such as an attachment to a unit that the list lacks. */
  leftOver?: string[]
}

export type AttachKind = 'leader' | 'support' | 'bodyguard'

export interface ParsedUnit {
  name: string
  /** Mostly with what its Enhancement costs. */
  points?: number
  /** The number before or behind the name. */
  size?: number
  /** How many units of that size the line tells: "2x5 Intercessors". */
  copies?: number
  /** How many models its lines name together with what they carry. */
  models?: number
  weapons?: WeaponToken[]
  enhancement?: string
  warlord?: true
  /** Units of one number fight as one. */
  groupId?: number
  attachKind?: AttachKind
  /** The list says that it comes from another faction, which may share the name with a unit of the list's own. */
  allied?: true
  /** A line without points or wargear: a unit if the game knows the name, else a heading or remark. */
  unsure?: true
}

export interface WeaponToken {
  name: string
  count: number
  /** "1x Plasma exterminators" and "1 with Boltgun" tell the number of a single one, too. */
  counted?: true
  /**
   * "2 with 2 Heavy Bolters": how many carry it. The other number may be what each of them has, the sum, or part of
   * the name.
   */
  bearers?: number
  /** Rather what each has than the sum. */
  each?: true
  /** Tokens of one line of the text share its number. */
  line?: number
  /** Names models whose own wargear follows. */
  model?: true
  /** The price behind it. */
  points?: number
  /** What the models' own rules say, among it some wargear. */
  rule?: true
}

/** No army has so many units: a longer text is none, and matching its lines would take seconds. */
const MAX_UNPRICED = 200

/** Without points, units are only found among the lines of the head with the game's data; so are those of a boxed force. */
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

/** Some tools name them before the faction. */
export const ALLIANCES = ['imperium', 'chaos', 'xenos', 'aeldari', 'unaligned']

export const BATTLE_SIZE_POINTS: ReadonlyMap<string, number> = new Map([
  ['combat patrol', 500],
  ['incursion', 1000],
  ['strike force', 2000],
  ['onslaught', 3000],
])

/** Names that tools spell in their own way are equal when their keys are. An empty key is no name. */
export const nameKey = (text: string): string => plainWords(text.replace(/\bthe\b/gi, ' '))

/** A detachment's name without its cost and other notes. */
export const detachmentNameFrom = (text: string): string =>
  text
    .replace(/\([^()]*\d[^()]*\)/g, '')
    .replace(/\[[^\]]*\]/g, '')
    .replace(/\s{2,}/g, ' ')
    .trim()

export const detachmentNamesIn = (text: string): string[] =>
  text.split(',').map(detachmentNameFrom).filter(Boolean)
