import { filterCodexView } from '@/w40k/data/codex'
import type { Datasheet, Detachment, Faction } from '@/w40k/data/records'
import { offeredDetachments } from '@/w40k/lists/formats/patrols'

// The data that a search over all armies reads and shows, in a file of its own. Without it, the first search would have
// to wait until every army has been read.

type Places = Record<'units' | 'armyRules' | 'detachments', number[]>
interface PackedIndex {
  /** Records that several armies share are stored once, so that their texts are also normalised only once. */
  items: unknown[]
  factions: (Pick<Faction, 'id' | 'name' | 'edition'> & Places)[]
}

const searchedUnitFields = ({
  id,
  name,
  legends,
  keywords,
  cardFactionKeywords,
  legacyNames,
}: Datasheet) => ({
  id,
  name,
  legends,
  keywords,
  cardFactionKeywords,
  legacyNames,
})

const searchedDetachmentFields = ({ name, rules, stratagems, enhancements, upgrades }: Detachment) => ({
  name,
  rules,
  stratagems,
  enhancements,
  upgrades,
})

export function packSearchIndex(factions: readonly Faction[]): PackedIndex {
  const places = new Map<string, number>()
  const placeOf = (item: unknown): number => {
    const text = JSON.stringify(item)
    const place = places.get(text) ?? places.size
    places.set(text, place)
    return place
  }
  const packed = factions.map((faction) => ({
    id: faction.id,
    name: faction.name,
    edition: faction.edition,
    units: filterCodexView(faction.units, 'current').map((unit) => placeOf(searchedUnitFields(unit))),
    armyRules: filterCodexView(faction.armyRules ?? [], 'current').map(placeOf),
    detachments: filterCodexView(offeredDetachments(faction, {}), 'current').map((detachment) =>
      placeOf(searchedDetachmentFields(detachment)),
    ),
  }))
  return { items: [...places.keys()].map((text) => JSON.parse(text)), factions: packed }
}

/** Reads the factions of an index. Their records have only the fields that a search needs. */
export function readSearchIndex(text: string): Faction[] {
  const { items, factions }: PackedIndex = JSON.parse(text)
  const at = (places: number[]) => places.map((place) => items[place])
  return factions.map(
    ({ units, armyRules, detachments, ...head }) =>
      ({
        ...head,
        hasDatasheets: true,
        units: at(units),
        armyRules: at(armyRules),
        detachments: at(detachments),
      }) as Faction,
  )
}
