/*
 * Words a unit's loadout for display, either as one line or as the lines below the unit's name.
 * `loadoutParts` gathers the wargear and `collapseModes` merges the firing modes of a weapon.
 * `loadoutLine` and `unitDetailLines` then add the chosen keyword, and the latter also adds
 * Enhancement and Upgrade with their prices.
 */
import { type ListVoice, labelled } from '@/i18n/listWords'
import { titleCaseWeapon } from '@/i18n/naming'
import type { Datasheet } from '@/w40k/data/records'
import { CRUCIBLE_MARK } from '../formats/crucibleIds'
import { isPatrol } from '../formats/patrolLists'
import { enhancementPrice } from '../loadout/points'
import { loadoutSummary, timesLabel } from '../loadout/summary'
import { compositionAndSizeOf } from '../loadout/unitSizes'
import type { Roster, RosterUnit } from '../records'
import { chosenKeywordOption, rosterDatasheet } from './chosenKeyword'

/**
 * Cuts from the dash before a mode word to the end: "Plasma gun - standard" becomes "Plasma gun".
 * The word boundary keeps longer words that merely begin like a mode.
 */
const MODE = /\s*[-–]\s*(?:standard|supercharge|strike|sweep|shooting|melee|profile)\b.*$/i

/** Combines the modes of each weapon into one entry, with the largest of their counts. */
export function collapseModes(texts: readonly string[]): string[] {
  // A Map keeps the order in which the weapons first appear.
  const counts = new Map<string, number>()
  for (const text of texts) {
    // Text without a leading count doesn't match, so the defaults take it whole with a count of 1.
    const [, count = '1', counted = text] = /^(\d+)×\s*(.*)$/.exec(text) ?? []
    const name = counted.replace(MODE, '').trim()
    // Modes belong to the same weapons, so adding them up would be wrong: 2× standard and 2×
    // supercharge are two guns, not four.
    counts.set(name, Math.max(counts.get(name) ?? 0, Number(count)))
  }
  return [...counts].map(([name, count]) => timesLabel(count, name))
}

/**
 * The part of `datasheet.crucible` that is read here. The cast below isn't checked at runtime, so
 * this must keep to the shape of the stored record.
 */
interface CrucibleRecord {
  archetypeName: string
  parts: readonly string[]
}

/**
 * A crucible datasheet lists its own parts, and the unit's saved picks are ignored. Otherwise the
 * picks and the loose wargear are collapsed together, so an item found in both appears once.
 */
export function loadoutParts(unit: RosterUnit, datasheet: Datasheet | undefined): string[] {
  const crucible = datasheet?.crucible as CrucibleRecord | undefined
  if (crucible) return [CRUCIBLE_MARK + crucible.archetypeName, ...crucible.parts]
  const { composition } = compositionAndSizeOf(datasheet, unit)
  // If no pricing row has the unit's tier index, the composition's largest group sets the number
  // of models, or 0 without a composition.
  const models = datasheet?.pricing[unit.tierIndex]?.models ?? composition?.groupMax ?? 0
  return collapseModes([
    ...loadoutSummary(composition, models, unit.comp, true),
    ...(unit.wargear ?? []).map((item) => titleCaseWeapon(item.name)),
  ])
}

/** The unit's loadout in one line, with the keyword that was chosen for it. */
export function loadoutLine(roster: Roster, unit: RosterUnit, shown = (part: string) => part): string {
  const datasheet = rosterDatasheet(roster, unit)
  const chosen = chosenKeywordOption(datasheet, unit.keywordChoice)
  // `shown` is applied to each part before joining, the chosen keyword included, so a caller can
  // translate or decorate them singly.
  return [...loadoutParts(unit, datasheet), ...(chosen ? [chosen] : [])].map(shown).join(', ')
}

/** The lines under a unit: loadout, keyword choice, Enhancement and Upgrade. */
export function unitDetailLines(roster: Roster, unit: RosterUnit, voice: ListVoice): string[] {
  const { enhancementName, upgradeName } = unit
  const datasheet = rosterDatasheet(roster, unit)
  const parts = loadoutParts(unit, datasheet)
  const chosen = chosenKeywordOption(datasheet, unit.keywordChoice)
  const plus = (points: number) => ` (+${points} ${voice.word('pts')})`
  const lines: string[] = []
  if (parts.length) lines.push(parts.map(voice.gear).join(', '))
  // The line is labelled with the name of the choice, so it needs both the choice and a valid
  // pick.
  if (datasheet?.keywordChoice && chosen) {
    lines.push(`${voice.name(datasheet.keywordChoice.name)}: ${voice.name(chosen)}`)
  }
  if (enhancementName) {
    // Enhancements in a Combat Patrol list are shown without a price.
    const price = isPatrol(roster) ? '' : plus(enhancementPrice(roster, unit, 'Enhancement'))
    lines.push(`${labelled(voice, 'Enhancement')} ${voice.name(enhancementName)}${price}`)
  }
  if (upgradeName) {
    const price = plus(enhancementPrice(roster, unit, 'Upgrade'))
    lines.push(`${labelled(voice, 'Upgrade')} ${voice.name(upgradeName)}${price}`)
  }
  return lines
}
