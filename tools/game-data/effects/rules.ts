import type { UnitScope } from '@/w40k/data/records'
import type { StoredEffect } from '@/w40k/threat/effects/stored'
import type { EffectSpec, StratagemEffect } from '@/w40k/threat/records'
import type { FoundEffect, RulesTextEffects } from './found'

// Converts what has been read into the records for the simulator: the units that rules affect, and the options of a
// stratagem.

export type Vocabulary = ReadonlySet<string>

/** The keyword as cards print it, even if the text uses its singular or plural. */
const printed = (words: string, vocabulary: Vocabulary): string | undefined =>
  [words, words.replace(/S$/, ''), `${words}S`].find((form) => vocabulary.has(form.toLowerCase()))

/** Splits a phrase such as "ORKS INFANTRY" into its keywords, longest first. Returns it whole if none is known. */
export function keywordsOf(phrase: string, vocabulary: Vocabulary): string[] {
  const words = phrase.split(' ')
  for (let count = words.length; count > 0; count--) {
    const first = printed(words.slice(0, count).join(' '), vocabulary)
    if (!first) continue
    if (count === words.length) return [first]
    const rest = keywordsOf(words.slice(count).join(' '), vocabulary)
    if (rest.every((word) => vocabulary.has(word.toLowerCase()))) return [first, ...rest]
  }
  return [phrase]
}

function scopeOf(
  { phrases = [], excludeKeywords }: NonNullable<FoundEffect['reaches']>,
  known: Vocabulary,
): UnitScope {
  const parts = phrases.map((phrase) => keywordsOf(phrase, known))
  const barred = excludeKeywords?.length ? { excludeKeywords: [...excludeKeywords] } : {}
  if (parts.every((part) => part.length === 1))
    return { ...(parts.length && { keywords: parts.flat() }), ...barred }
  if (parts.length === 1) return { allKeywords: parts[0]!, ...barred }
  return { anyOf: parts.map((allKeywords) => ({ allKeywords })), ...barred }
}

const KEYWORD_LISTS = new Set([
  'keywords',
  'anyKeywords',
  'allKeywords',
  'noneKeywords',
  'excludeKeywords',
  'memberAnyKeywords',
  'memberNoneKeywords',
  'leaders',
  'phrases',
])

/** Returns a copy of a record in which all keywords of units are written as on the cards. */
export function withPrintedKeywords<T>(value: T, known: Vocabulary, key = ''): T {
  if (typeof value !== 'object' || !value) return value
  if (KEYWORD_LISTS.has(key)) {
    return (value as unknown as string[]).map((phrase) => keywordsOf(phrase, known).join(' ')) as T
  }
  if (Array.isArray(value)) return value.map((each) => withPrintedKeywords(each, known)) as T
  return Object.fromEntries(
    Object.entries(value).map(([name, each]) => [name, withPrintedKeywords(each, known, name)]),
  ) as T
}

/** The effects of an army rule or a detachment rule. */
export const ruleEffects = ({ effects }: RulesTextEffects, known: Vocabulary): StoredEffect[] =>
  effects.map(({ reaches, ...effect }) => {
    if (!reaches) return effect
    const appliesTo = scopeOf(reaches, known)
    const last = (reaches.phrases ?? []).map((phrase) => keywordsOf(phrase, known).at(-1)!)
    if (!reaches.modelsOnly || !last.length) return { ...effect, appliesTo }
    return effect.specs[0]?.side === 'attack'
      ? { ...effect, appliesTo, memberIf: { anyKeywords: last } }
      : { ...effect, appliesTo, memberScoped: true }
  })

const listed = (keywords: readonly string[]) => keywords.join(' or ')

const CHARGED = 'your unit made a Charge move this turn'

/**
 * The changes that a stratagem makes. A limit on targets becomes part of each change: "LETHAL HITS:
 * non-MONSTER/VEHICLE".
 */
function specsOfStratagem(effect: FoundEffect): EffectSpec[] {
  const { defenderIf, ledIf } = effect
  const { anyKeywords, noneKeywords } = defenderIf ?? {}
  const led = ledIf ? [`it leads a ${listed(ledIf.anyKeywords ?? [])} unit`.replace('  ', ' ')] : []
  return effect.specs.map((spec) => {
    const { addKeywords, side, assumes, scopeKind, weaponIf, unitIf, ...numbers } = spec
    const charged = effect.onCharge ? [CHARGED] : []
    const given = [...assumes, ...led, ...charged]
    const single = anyKeywords && noneKeywords ? undefined : (anyKeywords ?? noneKeywords)
    const plain = addKeywords?.every((keyword) => !/:|\(|^ANTI/i.test(keyword))
    if (single && addKeywords && plain && !Object.keys(numbers).length) {
      const against = `${noneKeywords ? 'non-' : ''}${single.join('/')}`
      return { ...spec, assumes: given, addKeywords: addKeywords.map((keyword) => `${keyword}: ${against}`) }
    }
    return { ...spec, assumes: given, ...(defenderIf && { targetIf: defenderIf }) }
  })
}

type StratagemResult = Omit<StratagemEffect, 'phases'>

/** Effects in addition to those that the stratagem always has: the player says whether their conditions are met. */
function conditionalEffects(effects: readonly FoundEffect[]): FoundEffect[] {
  const given = ({ specs, onCharge }: FoundEffect) => JSON.stringify([specs[0]?.assumes, onCharge])
  const plain = effects.find(({ auto }) => auto) ?? effects[0]
  return plain ? effects.filter((effect) => given(effect) !== given(plain)) : []
}

const labelOf = ({ choice, onCharge }: FoundEffect) => choice ?? (onCharge ? CHARGED : '')

export function stratagemEffect(
  { effects, unread }: RulesTextEffects,
  text: string,
): StratagemResult | undefined {
  const more = { ...keywordsGrantedIn(text), ...extraRuleOptionsIn(text) }
  if (unread.length)
    return Object.keys(more).length ? { specs: [], coverage: 'none', unparsed: [], ...more } : undefined
  if (!effects.length) {
    return Object.keys(more).length ? { specs: [], coverage: 'full', unparsed: [], ...more } : undefined
  }
  const chosen = effects.filter(({ exclusiveKey }) => exclusiveKey)
  const conditional = chosen.length ? [] : conditionalEffects(effects)
  const choices = [...chosen, ...conditional]
  const base = effects.filter((effect) => !choices.includes(effect)).flatMap(specsOfStratagem)
  const names = [...new Set([...(conditional.length ? [''] : []), ...choices.map(labelOf)])]
  const options = names.map((label) => ({
    label,
    specs: [...base, ...choices.filter((effect) => labelOf(effect) === label).flatMap(specsOfStratagem)],
  }))
  const [only = { specs: base }, ...others] = options
  const helped = effects.find(({ reaches }) => reaches?.phrases)?.reaches?.phrases
  return {
    specs: others.length ? [] : only.specs,
    coverage: 'full',
    unparsed: [],
    ...(others.length && { options }),
    ...(helped && { beneficiary: { keywords: [...helped], text: `for friendly ${listed(helped)} units` } }),
    ...more,
  }
}

// ---- Keywords and picks that a stratagem gives ----

const titled = (words: string) => words.toLowerCase().replace(/(^|[\s-])([a-z])/g, (all) => all.toUpperCase())

const GRANT =
  /^([^.]*?)\b(your unit|that unit|your model|that (?:[\w' ]+ )?model|it) (?:has|gains) the ([A-Z][A-Z' -]*(?: and [A-Z][A-Z' -]*)*) keywords?\b(.*)/i
const PICKED = /\bpick one friendly [^.]*?\bmodel\b(?: \((?:excluding )?([^)]*?)(?: excluded)?\))?/i

/** Keywords that the stratagem gives to its target, so that rules for these keywords apply to it. */
export function keywordsGrantedIn(text: string): Pick<StratagemResult, 'grants'> {
  for (const sentence of text.split(/(?<=\.)\s+/)) {
    const [, before = '', subject = '', list = '', tail = ''] = GRANT.exec(sentence) ?? []
    if (!list || /\b(?:if|while|unless|when)\b/i.test(before)) continue
    const keywords = list.split(/ and |,/).map((word) => titled(word.trim()))
    const lasts = /rest of the battle|end of the battle|next command phase/i.test(`${before} ${tail}`)
    const picked = /unit$/i.test(subject) ? undefined : PICKED.exec(text.slice(0, text.indexOf(sentence)))
    const excluded = (picked?.[1]?.match(/[A-Z][A-Z'-]+(?: [A-Z][A-Z'-]+)*/g) ?? []).map(titled)
    return {
      grants: {
        keywords,
        lasts,
        ...(picked && { picked: excluded.length ? { excludeKeywords: excluded } : {} }),
      },
    }
  }
  return {}
}

const COUNTS: Record<string, number> = { one: 1, two: 2 }

/**
 * How many more options of a rule the stratagem allows: "Pick one augmentation from the X Detachment rule … beside any
 * that it has already."
 */
export function extraRuleOptionsIn(text: string): Pick<StratagemResult, 'extraPicks'> {
  const flat = text.replace(/\s+/g, ' ')
  const more = /\bpick (one|two|\d) (?:additional|extra|more)? ?\w+\b/i.exec(flat) ?? undefined
  const rule = /\b(?:for|from) the ([A-Z][\w' -]*?) Detachment rule\b/.exec(flat)?.[1]
  const beside = /\b(?:additional|extra|more|beside any)\b/i.test(flat)
  return more && rule && beside
    ? { extraPicks: { rule, extra: COUNTS[more[1]!.toLowerCase()] ?? Number(more[1]) } }
    : {}
}
