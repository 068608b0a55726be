/*
 * Brings a stored list up to date with its faction's data: detachment names, unit ids and names,
 * unit sizes, enhancements and upgrades. The faction is first condensed into a book of sets and
 * maps, cached per faction and patrol box, and each unit is then compared with that book. A name
 * that has no counterpart there stays as it is. Each step hands back the same object when nothing
 * differs, and the next step relies on that identity to tell whether the list has changed.
 */
import { memoize } from '@/basics/memoize'
import { lettersAndDigitsOf } from '@/basics/names'
import { CODEX_SUFFIX, codexBaseName } from '@/w40k/data/codex'
import type { Faction } from '@/w40k/data/records'
import { findUnit, getFactionData, getUnit, pricingFor } from '@/w40k/data/registry'
import { offeredDetachments, PATROL_TYPE } from './formats/patrols'
import { currentTierIndex } from './loadout/unitSizes'
import type { Roster, RosterUnit } from './records'
import { BORROWED_UNIT_CAPS } from './rules/allies/allies'

/** Names and ids in the faction's current data, for updating older lists. */
interface Book {
  detachments: ReadonlySet<string>
  /** Names of the Enhancements and Upgrades. */
  picks: ReadonlySet<string>
  /**
   * From a name that is no longer offered to one that is.
   */
  renames: ReadonlyMap<string, string>
  /**
   * Current names by their letters and digits alone, so that a pick whose spelling differs only in
   * other characters is still found.
   */
  spellings: ReadonlyMap<string, string>
  /**
   * By old unit id. Entries made from a codexAlias have no name; unitNow then derives it from the
   * stored name.
   */
  ids: ReadonlyMap<string, { id: string; name?: string }>
  unitIds: ReadonlySet<string>
  unitNames: ReadonlySet<string>
}

function readBook(faction: Faction, roster: Pick<Roster, 'gameType' | 'patrolId'>): Book {
  const detachments = offeredDetachments(faction, roster)
  const picks = new Set(
    detachments.flatMap((detachment) =>
      [...(detachment.enhancements ?? []), ...(detachment.upgrades ?? [])].map((item) => item.name),
    ),
  )
  const renames = new Map<string, string>()
  for (const { from, to } of faction.enhancementMigrations ?? []) {
    // A rename counts only if the old name is gone and the new one is offered. Otherwise a valid
    // pick would be changed, or replaced by one that the detachments lack.
    if (!picks.has(from) && picks.has(to)) renames.set(from, to)
  }
  const units = faction.units ?? []
  const unitIds = new Set(units.map((datasheet) => datasheet.id))
  const ids = new Map<string, { id: string; name?: string }>()
  for (const { id, codexAlias } of units)
    if (codexAlias && !unitIds.has(codexAlias)) ids.set(codexAlias, { id })
  // Runs after the aliases, so a legacy id wins over an equal alias. Ids still in use are skipped
  // in both loops, or a current unit would turn into another one.
  for (const { id, name, legacyIds } of units) {
    for (const old of legacyIds ?? []) if (!unitIds.has(old)) ids.set(old, { id, name })
  }
  return {
    detachments: new Set(detachments.map((detachment) => detachment.name)),
    picks,
    renames,
    spellings: new Map([...picks].map((name) => [lettersAndDigitsOf(name), name])),
    ids,
    unitIds,
    unitNames: new Set(units.map((datasheet) => datasheet.name)),
  }
}

const booksByBox = memoize((_: Faction) => new Map<string, Book>())

/** The faction's current names and ids. Cached, because hundreds of lists from a few factions are updated together. */
function bookOf(faction: Faction, roster: Roster): Book {
  // The box is part of the key because the detachments in a book are chosen by the list's game
  // type and patrol.
  const box = roster.gameType === PATROL_TYPE ? (roster.patrolId ?? '') : ''
  const byBox = booksByBox(faction)
  let book = byBox.get(box)
  if (!book) {
    book = readBook(faction, roster)
    byBox.set(box, book)
  }
  return book
}

function pickName(book: Book, name: string | undefined): string | undefined {
  if (!name || book.picks.has(name)) return name
  // An explicit rename goes before a match by spelling; an unknown name is kept.
  return book.renames.get(name) ?? book.spellings.get(lettersAndDigitsOf(name)) ?? name
}

/** Finds a new size for a unit whose number of models no longer matches its size in the current book. */
function sizeNow(faction: Faction, unit: RosterUnit): Partial<RosterUnit> {
  const { alliedFactionId: ally, unitId } = unit
  const datasheet = ally ? getUnit(faction.edition, ally, unitId) : findUnit(faction, unitId)
  const tiers = pricingFor(datasheet, Boolean(ally))
  const tierIndex = currentTierIndex(datasheet, unit.comp, tiers, unit.tierIndex)
  // An empty object means that the stored size stands. Points are rewritten only together with the
  // index.
  return tierIndex === unit.tierIndex ? {} : { tierIndex, points: tiers![tierIndex]!.points }
}

function unitNow(book: Book, faction: Faction, unit: RosterUnit): RosterUnit {
  const { alliedFactionId, ...own } = unit
  // Units that an army rule lends from another faction were stored as allies before the army had datasheets for them.
  const isLent = BORROWED_UNIT_CAPS.get(faction.id)?.units.includes(unit.name)
  // The second call can't come back here, because its unit has no alliedFactionId left.
  if (alliedFactionId && isLent && book.unitIds.has(unit.unitId)) return unitNow(book, faction, own)
  const changed = sizeNow(faction, unit)
  // The book covers only the list's own faction, so allied units keep their ids and names.
  const now = unit.alliedFactionId ? undefined : book.ids.get(unit.unitId)
  const staleEnding =
    !unit.alliedFactionId &&
    unit.name.endsWith(CODEX_SUFFIX) &&
    book.unitIds.has(unit.unitId) &&
    !book.unitNames.has(unit.name)
  if (now) {
    changed.unitId = now.id
    changed.name = now.name ?? codexBaseName(unit.name)
  } else if (staleEnding) {
    changed.name = codexBaseName(unit.name)
  }
  const enhancementName = pickName(book, unit.enhancementName)
  if (enhancementName !== unit.enhancementName) changed.enhancementName = enhancementName
  const upgradeName = pickName(book, unit.upgradeName)
  if (upgradeName !== unit.upgradeName) changed.upgradeName = upgradeName
  return Object.keys(changed).length ? { ...unit, ...changed } : unit
}

/** Updates a stored list's names and ids to the faction's current data; returns the same record if all are current. */
export function migrateRosterToBook(roster: Roster, data?: Faction): Roster {
  const faction = data ?? (roster.edition && getFactionData(roster.edition, roster.factionId))
  if (!faction) return roster
  const book = bookOf(faction, roster)

  const names = roster.detachmentNames.map((name) => {
    const base = codexBaseName(name)
    return !book.detachments.has(name) && book.detachments.has(base) ? base : name
  })
  const renamed = names.some((name, place) => name !== roster.detachmentNames[place])
  const units = roster.units.map((unit) => unitNow(book, faction, unit))
  const updated = units.some((unit, place) => unit !== roster.units[place])
  if (!renamed && !updated) return roster
  // Two stored names can become one, for example a name with the codex suffix next to the same
  // name without it, so duplicates are dropped.
  return {
    ...roster,
    ...(renamed && { detachmentNames: [...new Set(names)] }),
    ...(updated && { units }),
  }
}
