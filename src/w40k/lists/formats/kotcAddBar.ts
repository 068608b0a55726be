/*
 * Tells before a unit is added whether the format bars its datasheet outright or its single place
 * at Toughness 9 is already taken. Undefined means that this format sets no obstacle, as for lists
 * that aren't played in it.
 */
import { tr } from '@/i18n/tr'
import type { Datasheet } from '@/w40k/data/records'
import type { Roster } from '../records'
import { unitData } from '../unitData'
import { isKotc, KOTC } from './kotc'
import { isEpicHero } from './kotcIssues'
import { printedToughness } from './toughness'

export interface KotcAddLimit {
  atMax: true
  /** The format never allows the datasheet. */
  barred?: true
  label: string
}

export function kotcAddBar(roster: Roster, datasheet: Datasheet): KotcAddLimit | undefined {
  if (!isKotc(roster)) return undefined
  if (isEpicHero(datasheet)) {
    return { atMax: true, barred: true, label: tr('Epic Hero, not in KotC') }
  }
  const t = printedToughness(datasheet)
  if (t > KOTC.maxToughness) {
    return { atMax: true, barred: true, label: tr('Toughness {t}, not in KotC', { t }) }
  }
  if (t < KOTC.maxToughness) return undefined
  // Only printed values count here, so a unit that its leader raises from 8 to 9 doesn't take the
  // place.
  const taken = roster.units.filter((unit) => printedToughness(unitData(roster, unit)) === t)
  return taken.length >= KOTC.toughness9Units
    ? { atMax: true, label: tr('T{t} unit taken', { t }) }
    : undefined
}
