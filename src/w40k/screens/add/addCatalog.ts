import { ownedAs, ownershipUnitIds } from '@/collection/queries'
import type { Collection } from '@/collection/records'
import { tr } from '@/i18n/tr'
import type { ShownSort } from '@/ui/shownSort'
import { type CodexViewMode, isInCodexView } from '@/w40k/data/codex'
import type { CrucibleArchetype } from '@/w40k/data/crucible'
import type { Datasheet, Faction } from '@/w40k/data/records'
import { crucibleArchetypes } from '@/w40k/lists/crucible/builds'
import { CRUCIBLE_MAX_PER_ARMY, isCrucibleId } from '@/w40k/lists/formats/crucibleIds'
import { groupByRole } from '@/w40k/lists/listItems'
import type { Roster } from '@/w40k/lists/records'
import { crucibleStillFits, stillFits } from '@/w40k/lists/rules/addLimits'
import { byAddPrice } from '@/w40k/lists/rules/addOrder'
import { rosterRole } from '@/w40k/lists/rules/roles'
import { closeness, matchHint, searchText, unitMatch } from '@/w40k/lists/unitSearch'
import {
  type AllyOffer,
  allyCatalog,
  type DetachmentDoor,
  detachmentDoors,
  type FitsInListPredicate,
  type UnitPredicate,
} from './allyCatalog'

/** The page's search, sort order and filters. */
export interface CatalogView {
  /** Normalised by `normalizeSearch`. */
  query: string
  sort: ShownSort
  codexView: CodexViewMode
  hiddenRoles: ReadonlySet<string>
  /** Only offers units that may still be added and cost no more than the points left. */
  fitsOnly: boolean
  legendsShown: boolean
  /** If given, only units that the player owns are offered. */
  shelf?: Collection
}

/** Everything that a list may take, in sections. */
export interface AddCatalog {
  /** The faction's own datasheets. A section without a role has no heading. */
  groups: [role: string, units: Datasheet[]][]
  /** The roles of all sections, hidden ones included. */
  roles: string[]
  allied: AllyOffer[]
  doors: DetachmentDoor[]
  /** Archetypes for the player's own characters. Not included in any of the counts. */
  archetypes: CrucibleArchetype[]
  legendsOwn: Datasheet[]
  legendsAllied: AllyOffer[]
  /** Number of datasheets hidden because the player has switched Legends off. */
  legendsHidden: number
  codexUnits: Datasheet[]
  codexLabel: string
  /** Number of datasheets to choose from. */
  shown: number
  /** Number of datasheets hidden by `fitsOnly`. */
  fitsHid: number
  /** Number of datasheets in the sections that are switched off. */
  rolesHid: number
  /** By datasheet id: why the search found the datasheet, if its name doesn't show it. */
  hints: ReadonlyMap<string, string>
  /** By datasheet id: how closely the datasheet matches the search. */
  closeness: ReadonlyMap<string, number>
}

export function crucibleNote({ units }: Roster): string {
  const crucibleCount = units.filter(({ unitId }) => isCrucibleId(unitId)).length
  const v = crucibleCount ? tr(' ({crucibleCount} in this list)', { crucibleCount }) : ''
  return tr(
    'Build your own character: up to {CRUCIBLE_MAX_PER_ARMY} in an army, none with an Enhancement{v}.',
    { CRUCIBLE_MAX_PER_ARMY, v },
  )
}

/**
 * The archetypes that match the search. A search for their heading or its note, e.g. "crucible" or "own character",
 * finds all of them.
 */
function archetypesFor(roster: Roster, { query, fitsOnly }: CatalogView): CrucibleArchetype[] {
  const [purpose] = crucibleNote(roster).split(':')
  const all = ` ${searchText(tr('Crucible of Champions'), purpose)}`.includes(` ${query}`)
  return crucibleArchetypes(roster.factionId).filter(
    ({ name, pts = 0 }) =>
      (all || searchText(name).includes(query)) && (!fitsOnly || crucibleStillFits(roster, pts)),
  )
}

const byName = (units: readonly Datasheet[]) => [...units].sort((a, b) => a.name.localeCompare(b.name))

export function buildCatalog(roster: Roster, faction: Faction, view: CatalogView): AddCatalog {
  const { query, codexView, hiddenRoles, legendsShown, shelf } = view
  const sort = faction.hasDatasheets ? view.sort : 'alpha'
  const hints = new Map<string, string>()
  const close = new Map<string, number>()
  const shown: UnitPredicate = (unit) => {
    if (!isInCodexView(unit, codexView)) return false
    if (shelf && !ownedAs(shelf, ownershipUnitIds(unit))) return false
    const match = query ? unitMatch(unit, query) : null
    if (match) {
      hints.set(unit.id, matchHint(match))
      close.set(unit.id, closeness(unit, match, query))
    }
    return !query || match !== null
  }
  const roomFor = view.fitsOnly ? stillFits(roster) : undefined
  let fitsHid = 0
  const fits: FitsInListPredicate = (unit, alliedFactionId) => {
    const fitting = !roomFor || roomFor(unit, alliedFactionId)
    if (!fitting) fitsHid += 1
    return fitting
  }

  const own = faction.units.filter((unit) => shown(unit) && fits(unit))
  const isCodex = (unit: Datasheet) => Boolean(unit.codexPreview) && !unit.legends
  const main = own.filter((unit) => !unit.legends && !unit.codexPreview)
  const legends = byName(own.filter((unit) => unit.legends))
  const codexUnits = byName(own.filter(isCodex))
  const allies = allyCatalog(roster, faction.name, { shown, fits })
  const doors = detachmentDoors(roster, faction.name, { shown, nameFirst: query })

  const priced = (units: Datasheet[]) =>
    sort === 'points' ? byAddPrice(roster, units, (datasheet) => ({ datasheet })) : units
  const pricedOffers = (offers: AllyOffer[]) =>
    sort === 'points'
      ? byAddPrice(roster, offers, ({ unit, factionId }) => ({ datasheet: unit, ally: factionId }))
      : offers
  const sections: [string, Datasheet[]][] =
    sort === 'category'
      ? groupByRole(main, (unit) => rosterRole(roster, { unitId: unit.id }, unit))
      : main.length
        ? [['', priced(main)]]
        : []

  const groups = sections.filter(([role]) => !hiddenRoles.has(role))
  const legendsOwn = legendsShown ? priced(legends) : []
  const legendsAllied = legendsShown ? pricedOffers(allies.legendsAllied) : []
  const rows = [...groups.map(([, units]) => units), codexUnits, legendsOwn, legendsAllied, allies.allied]
  const hidden = sections.filter(([role]) => hiddenRoles.has(role))
  return {
    groups,
    roles: sort === 'category' ? sections.map(([role]) => role) : [],
    allied: pricedOffers(allies.allied),
    doors,
    archetypes: archetypesFor(roster, view),
    legendsOwn,
    legendsAllied,
    legendsHidden: legendsShown ? 0 : legends.length + allies.legendsAllied.length,
    codexUnits: priced(codexUnits),
    codexLabel: codexUnits[0]?.codexPreview ?? '',
    shown: rows.reduce((sum, { length }) => sum + length, 0),
    fitsHid,
    rolesHid: hidden.reduce((sum, [, units]) => sum + units.length, 0),
    hints,
    closeness: close,
  }
}
