import { memoize } from '@/basics/memoize'
import { HH3 } from '@/collection/records'
import { findCsvFaction, normalizeCell, singular, uniqueByKey } from '@/collection/spreadsheet/names'
import type { CsvNameLookup } from '@/collection/spreadsheet/reading'
import type { HH3Data, HH3Faction } from '../../data/records'
import { drawsSharedAstartes, factionById, LEGIONS_SHARED_LIST } from '../../lists/pack'

/** Shortens a name, so that "Seekers" matches "Seeker Squad". */
const shortNameOf = (name: string): string => singular(singular(name).replace(/ squad$/, ''))

const unitsByName = memoize(({ units }: HH3Faction) => {
  const names = units.map((unit) => [normalizeCell(unit.name), unit] as const)
  return {
    exact: uniqueByKey(names),
    loose: uniqueByKey(names.map(([name, unit]) => [singular(name), unit] as const)),
    short: uniqueByKey(names.map(([name, unit]) => [shortNameOf(name), unit] as const)),
    // A spreadsheet exported without the game data has ids in its "also" column instead of names.
    byId: new Map(units.map((unit) => [normalizeCell(unit.id), unit])),
  }
})

/** Finds the units of the Horus Heresy that a spreadsheet names. Without the data it finds none. */
export const hh3CsvNames = (data: HH3Data | undefined): CsvNameLookup => {
  const factionOf = (text: string) => data && findCsvFaction(data.factions, text)
  return {
    knowsFaction: (text) => factionOf(text) !== undefined,
    target(factionText, unitText) {
      const legion = factionOf(factionText)
      const name = normalizeCell(unitText)
      if (!data || !legion || !name) return undefined
      // Look in the shared list as well: a Legion's Rhinos, for example, are listed there.
      const shared = drawsSharedAstartes(data, legion.id) ? factionById(data, LEGIONS_SHARED_LIST) : undefined
      for (const faction of shared ? [legion, shared] : [legion]) {
        const { exact, loose, short, byId } = unitsByName(faction)
        const unit = exact.has(name)
          ? exact.get(name)
          : (loose.get(singular(name)) ?? short.get(shortNameOf(name)) ?? byId.get(name))
        if (unit) return { factionId: faction.id, unitId: unit.id, name: unit.name, edition: HH3 }
      }
      return undefined
    },
  }
}
