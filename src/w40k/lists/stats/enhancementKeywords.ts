import type { Enhancement, StatMod, WeaponKind, WeaponScope } from '@/w40k/data/records'
import { sentencesIn } from '@/w40k/lists/rules/phrases'
import {
  AFFECTED_WEAPON_PHRASES,
  type AffectedWeapons,
  APOSTROPHE,
  bracketedKeywords,
  LED_UNIT_WEAPON_PHRASES,
  sentenceCase,
} from './weaponSubjects'

// Reads from the text of an Enhancement or Upgrade which weapon keywords it gives for good, and to which weapons. A
// clause with any condition gives nothing.

const CONDITION =
  /\b(?:when|whenever|while|if|until|against|within|each time|once per|at the start|at the end|in your|during|pick|choose|select|roll|instead|except|as well|for those|for that|this phase)\b|\bor \[|•\s*or\b/i
const KEYWORDS = String.raw`\[[^\]]+\](?:(?:,\s*|\s+and\s+)\[[^\]]+\])*`
const KEYWORD_LIST = String.raw`(?:the\s+)?(${KEYWORDS})(?:\s+abilit(?:y|ies))?`
const GRANT_VERB = String.raw`(?:(?:gets?|improves?)\s[^.;:[\]]*?\sand\s+)?(?:have|has|gains?|gets?)`

const LEADING = /^while the equipped model (?:leads|is leading) a unit,\s*/i
const GRANT = new RegExp(`^${GRANT_VERB}\\s+${KEYWORD_LIST}\\s*$`, 'i')
const SPLIT_GRANT = new RegExp(
  `^the unit${APOSTROPHE}s ([a-z-]+) weapons get [^.;[]+ and its other (ranged|melee) weapons (?:gain|have) ${KEYWORD_LIST}$`,
  'i',
)
const RESTRICTION = /^[A-Z0-9À-Þ'’ /,-]+ (?:model|unit|squad)s? only(?: \([^)]*\))?\.?$/

/** Matches "Where an attack has [RAPID FIRE] anyway, its value is 1 higher instead". */
const RAISES_HELD = /\bhas \[[^\]]+\] anyway, its value is (\d+) higher instead\b/i

/** The change that gives these keywords to weapons. */
function mod(source: string, weaponKeywords: string[], reach: AffectedWeapons): StatMod {
  const result: StatMod = { source, weaponKeywords }
  if (reach.scope) result.weaponScope = reach.scope
  if (reach.unitWide) result.unitWide = true
  if (reach.alsoFor) result.unitScope = { keywords: [reach.alsoFor] }
  if (reach.whenLeading) result.whenLeading = true
  return result
}

function readClause(text: string, source: string, inLeading: boolean): StatMod[] {
  const leading = inLeading || LEADING.test(text)
  const clause = text.replace(LEADING, '')
  if (CONDITION.test(clause)) return []
  for (const { form, reach } of leading
    ? [...LED_UNIT_WEAPON_PHRASES, ...AFFECTED_WEAPON_PHRASES]
    : AFFECTED_WEAPON_PHRASES) {
    const found = form.exec(clause)
    if (!found) continue
    const keywords = bracketedKeywords(GRANT.exec(clause.slice(found[0].length))?.[1] ?? '')
    if (!keywords.length) return []
    const own = reach(found[1])
    const others = found[2] && { ...own, unitWide: true as const, alsoFor: sentenceCase(found[2].trim()) }
    return [own, ...(others ? [others] : [])].map((each) =>
      mod(source, keywords, { ...each, whenLeading: leading }),
    )
  }
  return []
}

const BULLET_START = /^(?:[[+]|(?:Or|Have|Has|Gains?|Can|Gets?)\b)/
const KEYWORD_BULLET = new RegExp(`^(?:(?:have|has|gains?)\\s+)?${KEYWORDS}\\s*\\.?$`, 'i')

/** The sentences of the text. A bullet list of keywords becomes a single sentence. */
function* sentencesOf(text: string): Generator<string> {
  const segments = text
    .replace(/\s+•\s+/g, '\n')
    .replace(/:\s+-\s+/g, ':\n')
    .replace(/\s+-\s+(?=\[)/g, '\n')
    .split('\n')
    .map((segment) => segment.trim())
  for (let at = 0; at < segments.length; at++) {
    const segment = segments[at] ?? ''
    if (!segment.endsWith(':')) {
      yield* sentencesIn(segment)
      continue
    }
    const bullets: string[] = []
    while (BULLET_START.test(segments[at + 1] ?? '')) bullets.push(segments[++at] ?? '')
    const before = sentencesIn(segment.slice(0, -1))
    const leadIn = before.pop()?.trim() ?? ''
    yield* before
    const keywords = bullets.filter((bullet) => KEYWORD_BULLET.test(bullet)).flatMap(bracketedKeywords)
    if (!keywords.length || bullets.some((bullet) => /^Or\b/.test(bullet))) continue
    const verb = /\b(?:have|has|gains?|gets?)$/i.test(leadIn) ? '' : ' have'
    yield `${leadIn}${verb} ${keywords.map((keyword) => `[${keyword}]`).join(' and ')}`
  }
}

const CLAUSE_CUT = new RegExp(
  `;\\s+|,?\\s+and\\s+(?=(?:you|it|its|this|their|while|whenever|once|every|each|models|enemy|friendly|(?:the unit|the equipped model|the bearer)${APOSTROPHE}s)\\b)`,
  'i',
)

function readSentence(sentence: string, source: string): StatMod[] {
  const leading = LEADING.test(sentence)
  const rest = sentence.replace(LEADING, '')
  const [, except, kind, list] = (leading && SPLIT_GRANT.exec(rest)) || []
  if (except && kind && list) {
    const scope: WeaponScope = { kind: kind.toLowerCase() as WeaponKind, withoutKeywords: [except] }
    return [mod(source, bracketedKeywords(list), { unitWide: true, scope, whenLeading: true })]
  }
  const ofUnit = /^this unit\b/i.test(rest)
  return rest
    .split(CLAUSE_CUT)
    .map((clause) => clause.trim().replace(/[,.]$/, '').trim())
    .map((clause) =>
      ofUnit
        ? clause.replace(/^its ((?:(?:ranged|melee) )?(?:attacks|weapons)\b)/i, 'this unit’s $1')
        : clause,
    )
    .flatMap((clause) => readClause(clause, source, leading))
}

function readText(source: string, text: string): StatMod[] {
  const plain = text
    .replace(/\s*\(\[[^\]]*\]:[^)]*\)/g, '')
    .trim()
    .replace(/^•\s*/, '')
  const mods = new Map<string, StatMod>()
  for (const raw of sentencesOf(plain)) {
    const sentence = raw.trim()
    if (!sentence || RESTRICTION.test(sentence)) continue
    for (const found of readSentence(sentence.replace(/\.$/, ''), source)) {
      const key = JSON.stringify(found)
      if (!mods.has(key)) mods.set(key, found)
    }
  }
  const [, raise] = RAISES_HELD.exec(plain) ?? []
  return [...mods.values()].map((found) => (raise ? { ...found, raisesHeld: Number(raise) } : found))
}

const known = new Map<string, StatMod[]>()

export function enhancementKeywordMods(
  item: Pick<Enhancement, 'name' | 'text'> | null | undefined,
): StatMod[] {
  if (!item) return []
  const text = (item.text ?? '').replace(/\s+/g, ' ').trim()
  const key = `${item.name}\n${text}`
  let mods = known.get(key)
  if (!mods) {
    mods = readText(item.name, text)
    known.set(key, mods)
  }
  return mods
}
