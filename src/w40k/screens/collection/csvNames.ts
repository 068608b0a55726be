import { memoize } from '@/basics/memoize'
import type { CollectionGameAdapter } from '@/collection/game'
import { ownershipUnitId, shelvesOwnRow } from '@/collection/queries'
import { findCsvFaction, normalizeCell, singularOrkName, uniqueByKey } from '@/collection/spreadsheet/names'
import type { CsvNameLookup } from '@/collection/spreadsheet/reading'
import { tg } from '@/i18n/content'
import type { Datasheet, EditionId, Faction } from '@/w40k/data/records'
import { findUnit, getEditionFactions } from '@/w40k/data/registry'
import { FACTION_ALIASES, unitNamesOf } from '@/w40k/sharing/import/findUnits'

/** The name without the "(Codex)" that the app adds to upcoming datasheets. */
const bareName = (name: string): string => normalizeCell(name).replace(/ codex$/, '')

const datasheetsByName = memoize(({ units }: Faction) => {
  const keyed = (some: readonly Datasheet[], key: (name: string) => string) =>
    uniqueByKey(some.map((unit) => [key(bareName(unit.name)), ownershipUnitId(unit)] as const))
  const own = units.filter(shelvesOwnRow)
  return {
    exact: keyed(own, (name) => name),
    former: uniqueByKey(
      units.flatMap((unit) =>
        (unit.legacyNames ?? []).map((name) => [normalizeCell(name), ownershipUnitId(unit)] as const),
      ),
    ),
    loose: keyed(own, singularOrkName),
    previews: keyed(
      units.filter((unit) => !shelvesOwnRow(unit)),
      singularOrkName,
    ),
    byId: new Map(units.map((unit) => [unit.id, unit])),
  }
})

const WITH_ID = /\[([^[\]]+)\]$/

/**
 * A unit's name in a spreadsheet. If the faction's book doesn't have the unit, such as a player's own character, its id
 * is added.
 */
export function csvUnitName(
  game: CollectionGameAdapter,
  factionId: string,
  unitId: string,
): string | undefined {
  const unit = game.unit(factionId, unitId)
  return unit && (game.units(factionId).includes(unit) ? unit.name : `${unit.name} [${unit.id}]`)
}

/** Finds an item by the name that the app shows, which players may copy into their spreadsheets. */
const shownAs = <T extends { name: string }>(items: readonly T[], text: string): T | undefined =>
  items.find(({ name }) => normalizeCell(tg(name)) === normalizeCell(text))

function factionNamed(edition: EditionId, text: string): Faction | undefined {
  const factions = getEditionFactions(edition)
  const name = normalizeCell(text)
  if (!name) return undefined
  const found = findCsvFaction(factions, text) ?? shownAs(factions, text)
  return found ?? factions.find(({ id }) => id === FACTION_ALIASES.get(name))
}

/** Matches the names in a spreadsheet to the datasheets of an edition. */
export const csvNames = (edition: EditionId): CsvNameLookup => ({
  target(factionText, unitText) {
    const faction = factionNamed(edition, factionText)
    const name = bareName(unitText)
    if (!faction || !name) return undefined
    const told = findUnit(faction, WITH_ID.exec(unitText)?.[1] ?? '')
    if (told) return { factionId: faction.id, unitId: ownershipUnitId(told), name: told.name }
    const { exact, former, loose, previews, byId } = datasheetsByName(faction)
    const called = () => {
      // Allow shortened names: "Terminators" finds the Terminator Squad.
      const unit =
        shownAs(faction.units.filter(shelvesOwnRow), unitText) ?? unitNamesOf(faction).same(unitText)
      return unit && ownershipUnitId(unit)
    }
    const unitId = exact.has(name)
      ? exact.get(name)
      : (former.get(name) ??
        loose.get(singularOrkName(name)) ??
        previews.get(singularOrkName(name)) ??
        called())
    if (unitId === undefined) return undefined
    const { name: nameNow, legacyIds: formerIds } = byId.get(unitId) ?? {}
    return { factionId: faction.id, unitId, name: nameNow, formerIds }
  },
  knowsFaction: (text) => factionNamed(edition, text) !== undefined,
})
