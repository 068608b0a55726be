import { EDITION_NAMES } from '@/prefs/editions'
import { BUILT_IN_EDITION } from '@/w40k/data/editionIds'
import { FACTIONS, type FactionEntry } from '@/w40k/data/editions/11e'
import { packedDataFile } from '@/w40k/data/packedFactions'
import type { Edition, Faction } from '@/w40k/data/records'

/**
 * A faction's data file: the faction without its units, then one JSON string per unit, in which models refer to the
 * datasheet's weapons by index.
 */
export type PackedFaction = string[]

function unpackFaction([head, ...units]: PackedFaction): Faction {
  const faction: Faction = { ...JSON.parse(head ?? '{}'), units: JSON.parse(`[${units.join()}]`) }
  for (const { weapons, composition } of faction.units) {
    const full = (places: unknown) => (places as number[]).map((place) => weapons[place]!)
    for (const model of composition?.models ?? []) {
      model.fixedWeapons = full(model.fixedWeapons)
      for (const group of model.weaponGroups) {
        for (const option of group.options) option.weapons = full(option.weapons)
      }
    }
  }
  return faction
}

const READ_LATER = ['units', 'detachments', 'armyRules', 'enhancementMigrations', 'codexLender'] as const

/** A faction whose records are parsed on first access; its name and counts are there from the start. */
function lazyFaction(facts: FactionEntry, onRead: (faction: Faction) => void): Faction {
  const faction = { ...facts, edition: BUILT_IN_EDITION, hasDatasheets: true } as Faction
  const read = () => {
    const full = unpackFaction(packedDataFile(facts.id))
    for (const field of READ_LATER) {
      Object.defineProperty(faction, field, { value: full[field], writable: true, enumerable: true })
    }
    onRead(faction)
  }
  for (const field of READ_LATER) {
    Object.defineProperty(faction, field, {
      configurable: true,
      enumerable: true,
      get: () => {
        read()
        return faction[field]
      },
    })
  }
  return faction
}

/** The edition that comes with the app. `onRead` is called once for each faction, when its records are parsed. */
export const builtinEdition = (onRead: (faction: Faction) => void): Edition => ({
  id: BUILT_IN_EDITION,
  label: EDITION_NAMES[BUILT_IN_EDITION],
  source: 'Community datasheet catalogues and the Munitorum Field Manual',
  factions: FACTIONS.map((entry) => lazyFaction(entry, onRead)),
})
