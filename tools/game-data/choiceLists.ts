import { ARMY_CHOICES, choiceOptions } from '@/w40k/battle/rules/choices/armyChoices'
import type { Faction } from '@/w40k/data/records'

/** Choices with fewer than two options, and why. */
const KNOWN: Record<string, string> = {
  'Waaagh!': 'Called or not.',
}

/** Rules and card sections from which players choose, but whose options the app can't read. */
export function choicesWithoutOptions(factions: Faction[]): string[] {
  const poor = new Set<string>()
  for (const faction of factions) {
    for (const choice of ARMY_CHOICES) {
      if (choice.earlierOnly || ![choice.factionId].flat().includes(faction.id)) continue
      if (choiceOptions(choice, faction).length > 1) continue
      poor.add(choice.detachment ? `${choice.rule} of ${choice.detachment}` : choice.rule)
    }
    for (const { name, abilities } of faction.units) {
      const sections = new Set(abilities.flatMap(({ section }) => section || []))
      for (const section of sections) {
        if (abilities.filter((ability) => ability.section === section).length < 2)
          poor.add(`${section} of ${name}`)
      }
    }
  }
  return [
    ...[...poor].filter((name) => !KNOWN[name]).map((name) => `choices: fewer than two options for ${name}`),
    ...Object.keys(KNOWN)
      .filter((name) => !poor.has(name))
      .map((name) => `choices: ${name} has options now: take it out of KNOWN`),
  ]
}
