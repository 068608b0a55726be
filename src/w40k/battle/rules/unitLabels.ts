import { tr } from '@/i18n/tr'

interface Labelled {
  name: string
  warlord?: boolean
  enhancementName?: string
  upgradeName?: string
  nickname?: string
}

function labelOf({ name, warlord, enhancementName, upgradeName }: Labelled): string {
  const mark = warlord ? tr('Warlord') : enhancementName || upgradeName
  return mark ? `${name} (${mark})` : name
}

/** " #2" for each unit whose label would otherwise be the same as another's; empty for the rest. */
export function unitNumberSuffixes(units: readonly Labelled[]): string[] {
  const labels = units.map(labelOf)
  return labels.map((label, at) => {
    if (labels.indexOf(label) === labels.lastIndexOf(label)) return ''
    return ` #${labels.slice(0, at + 1).filter((other) => other === label).length}`
  })
}

/** Labels by which a player tells the units of a list apart. */
export function unitChoiceLabels(units: readonly Labelled[]): string[] {
  const numbers = unitNumberSuffixes(units)
  return units.map((unit, at) => labelOf(unit) + numbers[at])
}

/** Adds the player's own name for the unit to a translated label. Picks are stored without it. */
export const withNickname = (label: string, { nickname }: Labelled): string =>
  nickname ? `${label} · ${nickname}` : label
