import { readFileSync } from 'node:fs'
import { groupBy } from '@/basics/grouping'
import type { FactionFacts } from './source/factions'
import { CORE_RULES_PATTERN, fold } from './source/names'
import type { GameText, RulesTexts, TextQuery } from './texts'

interface Place {
  faction: string
  owner: string
  name: string
  /** Hash of the rule's wording. */
  mark: string
}

const keyOf = ({ faction, owner = '', name }: Pick<TextQuery, 'faction' | 'owner' | 'name'>) =>
  [faction, fold(owner), fold(name)].join('|')

const placesOf = (facts: FactionFacts[]): Place[] =>
  facts.flatMap(({ id: faction, units, detachments }) =>
    [...units, ...detachments].flatMap(({ name: owner, wordings }) =>
      Object.entries(wordings).map(([name, mark]) => ({ faction, owner, name, mark })),
    ),
  )

/**
 * Reads which rules mean the same in two editions, despite different words. "Bodyguard @ Boyz" is only the Boyz' rule.
 */
export function readSameMeaningRules(file: string): (ask: Pick<TextQuery, 'name' | 'owner'>) => boolean {
  const owners = new Map(
    readFileSync(file, 'utf8')
      .trim()
      .split('\n')
      .map((line) => line.split(' @ '))
      .map(([name = '', of]) => [fold(name), of?.split('; ').map(fold)]),
  )
  return ({ name, owner = '' }) =>
    owners.has(fold(name)) && (owners.get(fold(name))?.includes(fold(owner)) ?? true)
}

/**
 * Completes an edition's texts with another edition's, for rules whose wording or meaning is the same in both. In the
 * other edition, the rule may belong to another unit.
 */
export function textsWordedAlike(
  own: RulesTexts,
  facts: FactionFacts[],
  { texts, facts: toldFacts }: { texts: RulesTexts; facts: FactionFacts[] },
  meansAlike: (ask: Pick<TextQuery, 'name' | 'owner'>) => boolean,
): RulesTexts {
  const marks = new Map(placesOf(facts).map((place) => [keyOf(place), place.mark]))
  const alike = groupBy(placesOf(toldFacts), ({ mark }) => mark)

  function borrowed(ask: TextQuery): GameText | undefined {
    const mark = marks.get(keyOf(ask))
    if (!mark || CORE_RULES_PATTERN.test(ask.name)) return texts.textFor(ask)
    const nearness = (place: Place) =>
      Number(keyOf(place) === keyOf(ask)) + Number(place.faction === ask.faction)
    const places = [...(alike.get(mark) ?? [])].sort((a, b) => nearness(b) - nearness(a))
    for (const { faction, owner, name } of places) {
      const told = texts.textFor({ kind: ask.kind, faction, owner, name })
      // Leave out the section heading of a text from another datasheet, since the two cards can use different headings.
      const { section, ...fields } = told?.fields ?? {}
      if (told) return owner === ask.owner ? told : { ...told, fields }
    }
    return meansAlike(ask) ? texts.textFor(ask) : undefined
  }
  return {
    ...texts,
    textFor: (ask) => own.textFor(ask) ?? borrowed(ask),
    addedRulesFor: ({ faction, detachment: owner }) =>
      texts
        .addedRulesFor({ faction, detachment: owner })
        .filter(({ name }) => !own.textFor({ kind: 'detachment', faction, owner, name })?.fields.omit),
    armyRulesFor(faction) {
      // If the other edition has a codex, its army rules are new: use only this edition's texts.
      const hasCodex = toldFacts.find(({ id }) => id === faction)?.units.every((unit) => unit.codexOf)
      if (hasCodex) return own.armyRulesFor(faction)
      const written = new Map(own.armyRulesFor(faction).map((rule) => [rule.name, rule.description]))
      return texts
        .armyRulesFor(faction)
        .map((rule) => ({ ...rule, description: written.get(rule.name) ?? rule.description }))
    },
  }
}
