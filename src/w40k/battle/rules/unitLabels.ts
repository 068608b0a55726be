import { tr } from '@/i18n/tr'

interface Labelled {
  name: string
  warlord?: boolean
  enhancementName?: string
  upgradeName?: string
}

/** Labels by which a player tells the units of a list apart. */
export function unitChoiceLabels(units: readonly Labelled[]): string[] {
  const labels = units.map(({ name, warlord, enhancementName, upgradeName }) => {
    const mark = warlord ? tr('Warlord') : enhancementName || upgradeName
    return mark ? `${name} (${mark})` : name
  })
  return labels.map((label, at) => {
    if (labels.indexOf(label) === labels.lastIndexOf(label)) return label
    return `${label} #${labels.slice(0, at + 1).filter((other) => other === label).length}`
  })
}
