import { memoize } from '@/basics/memoize'
import { lowerKey } from '@/basics/names'
import { constant, convolve, mean, parseDice, shift } from './dice/distributions'
import type { Distribution, RerollMode, WeaponInput } from './records'

// Reads the keywords of a weapon, and applies what they change.

type Flag =
  | 'lethal'
  | 'devastating'
  | 'torrent'
  | 'heavy'
  | 'lance'
  | 'twinLinked'
  | 'hazardous'
  | 'ignoresCover'
  | 'indirect'
  | 'conversion'
  | 'psychic'
  | 'oneShot'
  | 'assault'
  | 'closeQuarters'
  | 'blast'

interface AntiKeyword {
  keywords: readonly string[]
  threshold: number
  /** Set for "Anti-non-Vehicle 4+": the keyword applies to targets that aren't vehicles. */
  negated?: true
}

/** A keyword that only applies against targets with one of the keywords in `any`, or with none of those in `none`. */
interface ConditionalKeyword {
  any?: readonly string[]
  none?: readonly string[]
  fx: KeywordAnalysis
}

export interface KeywordAnalysis extends Partial<Record<Flag, true>> {
  /** Known keywords without an effect on the numbers, as printed. */
  tags: string[]
  notModelled: string[]
  unknown: string[]
  /**
   * Keywords of the only targets that a [HUNTER] weapon may attack. `hunterNotVs`: keywords of targets that it may not
   * attack.
   */
  hunterVs?: string[]
  hunterNotVs?: string[]
  conditional?: ConditionalKeyword[]
  /** Extra attacks for every five models of the target. */
  blastPer5?: number
  /** Extra attacks within half range. `melta`: extra damage there. */
  rapidFire?: Distribution
  melta?: number
  sustained?: Distribution
  anti?: AntiKeyword[]
}

const FLAGS = new Map<string, Flag>(
  Object.entries({
    'lethal hits': 'lethal',
    'devastating wounds': 'devastating',
    torrent: 'torrent',
    heavy: 'heavy',
    lance: 'lance',
    'twin-linked': 'twinLinked',
    'twin linked': 'twinLinked',
    hazardous: 'hazardous',
    'ignores cover': 'ignoresCover',
    'indirect fire': 'indirect',
    conversion: 'conversion',
  }),
)

/** Keywords that don't change the numbers: they decide which weapons may fire, or other rules refer to them. */
const TAGS = new Map<string, Flag | null>(
  Object.entries({
    psychic: 'psychic',
    'one shot': 'oneShot',
    assault: 'assault',
    pistol: 'closeQuarters',
    'close-quarters': 'closeQuarters',
    precision: null,
    'extra attacks': null,
    overcharge: null,
    'psychic assassin': null,
  }),
)

const NOT_MODELLED = new Set([
  'blinding light',
  'bubblechukka',
  "c'tan power",
  'reverberating summons',
  'snagged',
  'hooked',
  'harpooned',
  'impaled',
  'dead choppy',
  'defensive array',
  'hive defences',
  'linked fire',
  'plasma warhead',
])

const listOf = (text: string): string[] =>
  text
    .split('/')
    .map((keyword) => keyword.trim())
    .filter(Boolean)

type Reader = [form: RegExp, read: (found: KeywordAnalysis, match: string[]) => void]

const NUMBERED: readonly Reader[] = [
  [
    /^blast(?: (\d+))?$/,
    (found, [, per5]) => {
      found.blastPer5 = (found.blastPer5 ?? 0) + Number(per5 ?? 1)
      found.blast = true
    },
  ],
  [/^cleave (\d+)$/, (found, [, per5]) => (found.blastPer5 = (found.blastPer5 ?? 0) + Number(per5))],
  [/^rapid fire (d?\d+(?:\+\d+)?)$/, (found, [, dice]) => (found.rapidFire = parseDice(dice!))],
  [/^melta (\d+)$/, (found, [, damage]) => (found.melta = Number(damage))],
  [/^sustained hits (d?\d+)$/, (found, [, dice]) => (found.sustained = parseDice(dice!))],
  [
    /^anti[- ](non[- ])?(.+?)[- ]+(\d)\+?$/,
    (found, [, negated, keywords, threshold]) => {
      const entry: AntiKeyword = { keywords: listOf(keywords!), threshold: Number(threshold) }
      found.anti = [...(found.anti ?? []), negated ? { ...entry, negated: true } : entry]
    },
  ],
]

/** A keyword that applies only to some targets: "Lethal Hits (non-Vehicle)", "Devastating Wounds: Monster/Vehicle". */
const CONDITIONAL = /^(.*?[^\s:(])\s*(?:\(\s*(non-)?([a-z][a-z\d/' -]*)\)|:\s*(non-)?([a-z][a-z\d/' -]*))$/

function readConditional(found: KeywordAnalysis, label: string, match: string[]): void {
  const [, base = ''] = match
  const negated = Boolean(match[2] ?? match[4])
  const keywords = listOf(match[3] ?? match[5] ?? '')
  if (base === 'hunter') {
    const kind = negated ? 'hunterNotVs' : 'hunterVs'
    found[kind] = [...(found[kind] ?? []), ...keywords]
    found.tags.push(label)
    return
  }
  const fx = analyzeKeywords([base])
  if (fx.unknown.length || !keywords.length) found.unknown.push(label)
  else found.conditional = [...(found.conditional ?? []), { [negated ? 'none' : 'any']: keywords, fx }]
}

/** Reads a keyword with a number, such as "Rapid Fire 2". Returns false for any other text. */
const readNumbered = (found: KeywordAnalysis, text: string): boolean =>
  NUMBERED.some(([form, read]) => {
    const match = form.exec(text)
    if (match) read(found, match)
    return match !== null
  })

function readKeyword(found: KeywordAnalysis, label: string): void {
  const text = lowerKey(label)
  const conditional = CONDITIONAL.exec(text)
  const tag = TAGS.get(text)
  const flag = FLAGS.get(text) ?? tag
  if (flag) found[flag] = true
  if (tag !== undefined) found.tags.push(label)
  else if (conditional) readConditional(found, label, conditional)
  else if (NOT_MODELLED.has(text)) found.notModelled.push(label)
  else if (text && !flag && !readNumbered(found, text)) found.unknown.push(label)
}

const NO_KEYWORDS: readonly string[] = []

const analysisOf = memoize((labels: readonly string[]) => {
  const found: KeywordAnalysis = { tags: [], notModelled: [], unknown: [] }
  for (const label of labels) readKeyword(found, label)
  return found
})

/** Reads weapon keywords, such as "Rapid Fire 2". Don't change the array afterwards: the result is cached for it. */
export function analyzeKeywords(labels: readonly string[] = NO_KEYWORDS): KeywordAnalysis {
  return analysisOf(labels)
}

const RANKS: readonly RerollMode[] = ['none', 'ones', 'twos', 'failed', 'noncrit']

/** Of two re-rolls, the one that covers more results: "failed" rather than "ones". */
export const bestReroll = (a: RerollMode = 'none', b: RerollMode = 'none'): RerollMode =>
  RANKS.indexOf(b) > RANKS.indexOf(a) ? b : a

const betterDice = (a: Distribution | undefined, b: Distribution | undefined): Distribution | undefined =>
  a && b ? (mean(b) > mean(a) ? b : a) : (a ?? b)

const joined = <T>(a: T[] | undefined, b: T[] | undefined): T[] | undefined =>
  a && b ? [...a, ...b] : (a ?? b)

/** Combines two analyses. If both have a value for the same keyword, the better one is used. */
function merged(a: KeywordAnalysis, b: KeywordAnalysis): KeywordAnalysis {
  const both: KeywordAnalysis = {
    ...a,
    ...b,
    tags: [...a.tags, ...b.tags],
    notModelled: [...a.notModelled, ...b.notModelled],
    unknown: a.unknown,
  }
  both.rapidFire = betterDice(a.rapidFire, b.rapidFire)
  both.sustained = betterDice(a.sustained, b.sustained)
  both.melta = Math.max(a.melta ?? 0, b.melta ?? 0)
  both.blastPer5 = Math.max(a.blastPer5 ?? 0, b.blastPer5 ?? 0)
  both.anti = joined(a.anti, b.anti)
  both.conditional = a.conditional
  return both
}

const keywordSet = memoize((keywords: readonly string[]) => new Set(keywords.map(lowerKey)))

/** Adds the conditional keywords that apply against a target with these keywords. */
export function withConditionalKeywords(
  analysis: KeywordAnalysis,
  target: readonly string[],
): KeywordAnalysis {
  if (!analysis.conditional) return analysis
  const has = (keyword: string) => keywordSet(target).has(lowerKey(keyword))
  const holding = analysis.conditional.filter(({ any, none }) => any?.some(has) || (none && !none.some(has)))
  // The conditions that are met are part of the analysis now, and need not be checked again.
  return { ...holding.reduce((sum, { fx }) => merged(sum, fx), analysis), conditional: undefined }
}

/**
 * Adds keywords to a weapon. `raise`: how much RAPID FIRE or BLAST rises if the weapon already has it. Returns all
 * keywords as `now`, and only what is new as `more`.
 */
export function withGainedKeywords(held: KeywordAnalysis, gained: KeywordAnalysis, raise = 0) {
  const now = merged(held, gained)
  if (raise && held.rapidFire && gained.rapidFire) now.rapidFire = shift(held.rapidFire, raise)
  if (raise && held.blastPer5 && gained.blastPer5) now.blastPer5 = held.blastPer5 + raise
  const more: KeywordAnalysis = {
    ...gained,
    melta: (now.melta ?? 0) - (held.melta ?? 0),
    blastPer5: (now.blastPer5 ?? 0) - (held.blastPer5 ?? 0),
  }
  if (held.rapidFire && now.rapidFire)
    more.rapidFire = constant(Math.round(mean(now.rapidFire) - mean(held.rapidFire)))
  if (held.heavy) delete more.heavy
  if (held.lance) delete more.lance
  return { now, more }
}

/** The circumstances of the attack that keywords depend on. */
export interface KeywordSituation {
  halfRange?: boolean
  stationary?: boolean
  engaged?: boolean
  charged?: boolean
  beyond12?: boolean
  noLineOfSight?: boolean
  indirectSpotter?: boolean
  defenderModels?: number
}

/** Applies a weapon's keywords against a target that has the keywords `target`. */
export function applyKeywords(
  weapon: WeaponInput,
  analysis: KeywordAnalysis,
  situation: KeywordSituation,
  target: readonly string[],
): WeaponInput {
  const fx = withConditionalKeywords(analysis, target)
  const has = (keyword: string) => keywordSet(target).has(lowerKey(keyword))
  const after = { ...weapon }
  if (fx.torrent) after.skill = null
  if (fx.rapidFire && situation.halfRange) after.attacks = convolve(after.attacks, fx.rapidFire)
  if (fx.blastPer5) {
    after.attacks = shift(after.attacks, fx.blastPer5 * Math.floor((situation.defenderModels ?? 0) / 5))
  }
  if (fx.melta && situation.halfRange) after.damage = shift(after.damage, fx.melta)
  if (fx.sustained) after.sustained = betterDice(after.sustained, fx.sustained)
  if (fx.lethal) after.lethal = true
  if (fx.devastating) after.devastating = true
  for (const { keywords, threshold, negated } of fx.anti ?? []) {
    if (keywords.some(has) !== Boolean(negated))
      after.critWoundOn = Math.min(after.critWoundOn ?? 6, threshold)
  }
  // A spotter only helps a stationary unit, so take the unit as stationary if it has one.
  const still = situation.stationary || (situation.noLineOfSight && situation.indirectSpotter)
  if (fx.heavy && still && !situation.engaged) after.hitMod = (after.hitMod ?? 0) + 1
  if (fx.lance && situation.charged) after.woundMod = (after.woundMod ?? 0) + 1
  if (fx.twinLinked) after.rerollWound = bestReroll(after.rerollWound, 'failed')
  if (fx.hazardous) after.hazardous = true
  if (fx.ignoresCover) after.ignoresCover = true
  if (fx.conversion && situation.beyond12) after.critHitOn = Math.min(after.critHitOn ?? 6, 4)
  if (fx.indirect && situation.noLineOfSight) {
    after.forcesCover = true
    after.rerollHit = 'none'
    after.missOnUnmodBelow = situation.indirectSpotter ? 3 : 5
  }
  return after
}
