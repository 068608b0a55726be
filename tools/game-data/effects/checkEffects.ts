import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Faction, UnitScope } from '@/w40k/data/records'
import { scopeApplies } from '@/w40k/datasheets/ruleScopes'
import { type StoredEffect, type StoredEffects, textKey } from '@/w40k/threat/effects/stored'
import { supportScopeAdmits } from '@/w40k/threat/effects/supportScope'
import type { EffectSpec } from '@/w40k/threat/records'
import type { FoundEffects, TextWithEffects } from './findEffects'
import { wordsOf } from './findEffects'
import type { FoundEffect } from './found'
import { keywordsOf, type Vocabulary } from './rules'

// Checks that every effect found for the simulator can apply to some unit, and that none is always on if a player has
// to decide about it.

const PLAYER_DECIDES = /\bonce per\b|\bpick(?:s|ed)?\b|\bchoose\b|\bcan use\b|\broll (?:a|one|two|\d+) ?D\d/i

/** Keys of the texts whose doubtful effects somebody has checked. */
const confirmed = () =>
  new Set(
    readFileSync(join(import.meta.dirname, 'confirmed.txt'), 'utf8')
      .split('\n')
      .map((line) => line.split(' ')[0]),
  )

/** Whether the effect makes its own unit's attacks worse. Rules rarely do so, except on damaged models. */
const weakensItself = ({ specs }: FoundEffect): boolean =>
  specs.some(
    ({ side, hitMod = 0, woundMod = 0, assumes }) =>
      side === 'attack' &&
      (hitMod < 0 || woundMod < 0) &&
      !assumes.some((text) => text.includes('wounds remaining')),
  )

function doubtIn({ kind, text, reading: { effects, support } }: TextWithEffects): string | undefined {
  if ([...effects, ...support].some(weakensItself)) return 'subtracts from the rolls of its own side'
  const isAlwaysOn = effects.some(({ auto, onCharge }) => auto || onCharge)
  return kind !== 'stratagem' && isAlwaysOn && PLAYER_DECIDES.test(text)
    ? 'always on, though its text leaves something to decide'
    : undefined
}

function unconfirmed(told: readonly TextWithEffects[]): string[] {
  const known = confirmed()
  return told.flatMap((each) => {
    const doubt = known.has(textKey(each.text)) ? undefined : doubtIn(each)
    const line = `${textKey(each.text)} ${each.place}`
    return doubt ? [`${each.place}: ${doubt}; once read, add "${line}" to confirmed.txt`] : []
  })
}

const scopeWords = ({
  keywords = [],
  allKeywords = [],
  excludeKeywords = [],
  anyOf = [],
}: UnitScope): string[] => [...keywords, ...allKeywords, ...excludeKeywords, ...anyOf.flatMap(scopeWords)]

/** Every keyword that an effect asks for. */
const wordsIn = ({ defenderIf, ledIf, memberIf, appliesTo, scope, specs }: StoredEffect): string[] => [
  ...(defenderIf?.anyKeywords ?? []),
  ...(defenderIf?.noneKeywords ?? []),
  ...(ledIf?.anyKeywords ?? []),
  ...(memberIf?.anyKeywords ?? []),
  ...scopeWords(appliesTo ?? {}),
  ...(scope?.phrases ?? []),
  ...(scope?.excludeKeywords ?? []),
  ...specs.flatMap(specWords),
]

const specWords = ({ unitIf, memberAnyKeywords = [], memberNoneKeywords = [] }: EffectSpec): string[] => [
  ...(unitIf?.anyKeywords ?? []),
  ...(unitIf?.allKeywords ?? []),
  ...(unitIf?.noneKeywords ?? []),
  ...memberAnyKeywords,
  ...memberNoneKeywords,
]

const effectsIn = ({ abilities, enhancements, army, detachments }: StoredEffects): StoredEffect[] => [
  ...[...Object.values(abilities), ...Object.values(enhancements)].flatMap(({ own = [], lent = [] }) => [
    ...own,
    ...lent,
  ]),
  ...[...army, ...Object.values(detachments).flat()].flatMap(({ effects }) => effects),
]

/** Keywords that a player chooses, or that every unit of a faction has. */
const chosenWords = (factions: readonly Faction[]): string[] =>
  factions.flatMap(({ name, detachments = [] }) => [
    name,
    ...detachments.flatMap(({ musterKeyword, rules = [] }) => [
      ...(musterKeyword ? [musterKeyword.name, ...musterKeyword.options] : []),
      ...rules.flatMap(({ keywordGrants = [] }) => keywordGrants.map(({ keyword }) => keyword)),
    ]),
  ])

/**
 * Lists what is wrong or doubtful in the effects found, such as a keyword that no unit has. `factions` must contain
 * every faction, and also the Combat Patrol boxes.
 */
export function effectBreaches(
  { files, told, untold, problems }: FoundEffects,
  factions: readonly Faction[],
): string[] {
  const given = new Set(chosenWords(factions).map((word) => word.toLowerCase()))
  const printed = factions.flatMap(({ units }) => units.flatMap(wordsOf))
  const vocabulary: Vocabulary = new Set([...printed, ...given, 'heretic astartes', 'aeldari'])
  const isKnown = (phrase: string) =>
    keywordsOf(phrase, vocabulary).every((word) => vocabulary.has(word.toLowerCase()))
  const unknown = new Map<string, string>()
  const idle: string[] = []
  const everyone = factions.flatMap(({ id: factionId, units }) => units.map((unit) => ({ factionId, unit })))
  const reached = new Map<string, boolean>()
  for (const faction of factions) {
    const file = files.get(faction.id)
    if (!file) continue
    for (const effect of effectsIn(file)) {
      for (const word of wordsIn(effect)) if (!isKnown(word)) unknown.set(word, faction.id)
      const { appliesTo, scope } = effect
      const asked = JSON.stringify(appliesTo ?? scope)
      // Look for matching units in all factions, since an army may also contain other factions' units.
      const isReached =
        reached.get(asked) ??
        (scopeWords({
          ...appliesTo,
          keywords: [...(appliesTo?.keywords ?? []), ...(scope?.phrases ?? [])],
        }).some((word) => given.has(word.toLowerCase())) ||
          everyone.some((one) =>
            appliesTo ? scopeApplies(appliesTo, one.unit) : supportScopeAdmits(scope, [one]),
          ))
      reached.set(asked, isReached)
      if (!isReached) idle.push(`${faction.id}: reaches no unit: ${asked}`)
    }
  }
  return [
    ...problems,
    ...untold.map(({ place, unread }) => `${place}: a number and no effect: ${unread[0]}`),
    ...unconfirmed(told),
    ...[...unknown].map(([word, id]) => `${id}: an effect asks for "${word}", which no unit has`),
    ...new Set(idle),
  ]
}
