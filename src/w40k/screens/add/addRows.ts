/*
 * Turns the catalog of units that can be added into one flat list of rows for the page. Each group
 * becomes a heading, followed by its notes and units if it is open. `catalogRows` builds the
 * groups as separate blocks; a search opens all of them, and `closestFirst` then reorders the
 * blocks before they are joined. `reuseEqualRows` compares two successive results by row key, so a
 * key has to be unique within the list and stay the same from one build to the next.
 */
import { tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import type { CodexViewMode } from '@/w40k/data/codex'
import type { Datasheet } from '@/w40k/data/records'
import type { Roster } from '@/w40k/lists/records'
import { addLimitFor } from '@/w40k/lists/rules/addLimits'
import { addOrder, addSectionOrder } from '@/w40k/lists/rules/addOrder'
import { Closeness } from '@/w40k/lists/unitSearch'
import { type AddCatalog, crucibleNote } from './addCatalog'
import { type AllyOffer, detachmentDoorLine } from './allyCatalog'

export interface GroupRow {
  type: 'group'
  /** The key by which the page remembers whether the group is open. */
  key: string
  label: string
  /**
   * Counts units or archetypes, not rows: notes and detachment lines are left out.
   */
  count: number
  open: boolean
  tint?: 'summoned' | 'warning'
}

export interface NoteRow {
  type: 'note'
  key: string
  text: string
}

export interface UnitRow {
  type: 'unit'
  key: string
  unit: Datasheet
  /** The faction from which the unit would come as an ally. */
  alliedFactionId?: string
  alliedLabel?: string
  hint?: string
  open: boolean
}

/** Row for a character that the player builds on a separate page. */
export interface ArchetypeRow {
  type: 'archetype'
  key: string
  archetype: string
  name: string
  points: number
}

export type CatalogRow = GroupRow | NoteRow | UnitRow | ArchetypeRow

interface RowsView {
  codexView: CodexViewMode
  searching: boolean
  isGroupOpen: (key: string) => boolean
  /**
   * Holds row keys, not datasheet ids, so that a unit can be open as an ally while its own-faction
   * row stays closed.
   */
  openUnits: ReadonlySet<string>
}

/** Key of the note above the datasheets of an upcoming codex. The note is hidden along with them. */
const CODEX_NOTE = 'codex note'

/**
 * Puts groups with units found by name first, the closest match at the top. Units found only by their text follow under
 * a heading of their own.
 */
function closestFirst(blocks: CatalogRow[][], found: AddCatalog['closeness']): CatalogRow[] {
  // A lower rank is a closer match. Rows other than units get -1, which keeps headings and notes
  // at the top when a block is sorted. A unit without a recorded closeness counts as found by
  // text.
  const rankOf = (row: CatalogRow) => (row.type === 'unit' ? (found.get(row.unit.id) ?? Closeness.text) : -1)
  const isByText = (row: CatalogRow) => rankOf(row) === Closeness.text
  const isNamed = (row: CatalogRow) => row.type === 'unit' && rankOf(row) <= Closeness.name
  const rows = blocks.flat()
  // Without a match by name there is nothing to put first, so the usual order stays and no extra
  // heading appears.
  if (!rows.some(isNamed)) return rows
  const named = blocks.flatMap((block) => {
    const left = block.filter((row) => !isByText(row)).sort((a, b) => rankOf(a) - rankOf(b))
    const gone = block.length - left.length
    // Drops a block that lost units to the text section and has nothing left but its heading or
    // the codex note. Other notes and archetype rows keep their block, since they are still of use
    // without units.
    if (gone && left.every(({ type, key }) => type === 'group' || key === CODEX_NOTE)) return []
    const best = left.find(({ type }) => type === 'unit')
    // The heading must match what remains below it: with 5 units, 3 of them found by text, it
    // shows 2. The row is copied, not changed in place.
    const counted = left.map((row) => (row.type === 'group' ? { ...row, count: row.count - gone } : row))
    // A block without a unit, such as one of archetypes, takes the lowest standing and so follows
    // the blocks with closer matches.
    return [{ rank: best ? rankOf(best) : Closeness.text, rows: counted }]
  })
  const byText = rows.filter(isByText)
  const head: GroupRow = {
    type: 'group',
    key: 'found by text',
    label: tr('Also found in rules'),
    count: byText.length,
    open: true,
  }
  return [
    ...named.sort((a, b) => a.rank - b.rank).flatMap((block) => block.rows),
    ...(byText.length ? [head, ...byText] : []),
  ]
}

/** Flattens the catalog into rows, without the units of closed groups. */
export function catalogRows(roster: Roster, catalog: AddCatalog, view: RowsView): CatalogRow[] {
  const { codexView, searching, openUnits } = view
  const limitOf = (unit: Datasheet) => addLimitFor(roster, unit)
  const offerLimit = ({ unit, factionId }: AllyOffer) => addLimitFor(roster, unit, factionId)

  const unitRow = (unit: Datasheet, ally?: AllyOffer): UnitRow => {
    // The part before the slash is empty for the list's own units, so one datasheet offered both
    // ways gets two distinct keys.
    const key = `${ally?.factionId ?? ''}/${unit.id}`
    const hint = catalog.hints.get(unit.id)
    // Optional fields are left out when they have no value, and `sameRow` notices their coming and
    // going by the number of fields.
    return {
      type: 'unit',
      key,
      unit,
      ...(ally && { alliedFactionId: ally.factionId, alliedLabel: ally.factionName }),
      ...(hint && { hint }),
      open: openUnits.has(key),
    }
  }
  const ownRows = (units: readonly Datasheet[]) =>
    addOrder(roster, units, limitOf).map((unit) => unitRow(unit))
  const alliedRows = (offers: readonly AllyOffer[]) =>
    addOrder(roster, offers, offerLimit).map((offer) => unitRow(offer.unit, offer))
  const note = (key: string, text: string): NoteRow => ({ type: 'note', key, text })
  // Takes the rows as a function, so that a closed group costs no sorting and no limit checks.
  const group = (
    { key, label, count, tint }: Pick<GroupRow, 'key' | 'label' | 'count' | 'tint'>,
    rows: () => CatalogRow[],
  ): CatalogRow[] => {
    // A search overrides closed groups. Otherwise their matches would stay hidden, and
    // `closestFirst`, which sees only built rows, would miss them.
    const open = searching || view.isGroupOpen(key)
    return [{ type: 'group', key, label, count, open, ...(tint && { tint }) }, ...(open ? rows() : [])]
  }

  const archetypes = catalog.archetypes.map(
    ({ key, name, pts = 0 }): ArchetypeRow => ({
      type: 'archetype',
      key: `archetype ${key}`,
      archetype: key,
      name,
      points: pts,
    }),
  )
  const crucible = archetypes.length
    ? group(
        { key: 'Crucible of Champions', label: tr('Crucible of Champions'), count: archetypes.length },
        () => [note('crucible note', crucibleNote(roster)), ...archetypes],
      )
    : []
  const { codexUnits, allied, doors, legendsOwn, legendsAllied, legendsHidden } = catalog
  // These units keep the catalog's order instead of going through `addOrder`. The block is placed
  // first in the codex view and after the allies in the other views.
  const codex = codexUnits.length
    ? group(
        {
          key: 'CodexPreview',
          label: tg(catalog.codexLabel),
          count: codexUnits.length,
          tint: 'summoned',
        },
        () => [
          ...(codexView === 'codex'
            ? []
            : [
                note(
                  CODEX_NOTE,
                  tr(
                    "The next book's datasheets, previewed beside the current ones. When the codex releases, these replace the versions above.",
                  ),
                ),
              ]),
          ...codexUnits.map((unit) => unitRow(unit)),
        ],
      )
    : []
  const sections = addSectionOrder(roster, catalog.groups, { itemsOf: ([, units]) => units, limitOf })
  const legendsCount = legendsOwn.length + legendsAllied.length

  // The order here is the order on the page when there is no search. An empty block adds no rows,
  // and a section with an empty role shows its units without a heading.
  const blocks: CatalogRow[][] = [
    codexView === 'codex' ? codex : [],
    ...sections.map(([role, units]) =>
      role
        ? group({ key: role, label: tr(role), count: units.length }, () => ownRows(units))
        : ownRows(units),
    ),
    crucible,
    allied.length || doors.length
      ? group({ key: 'Allied', label: tr('Allied'), count: allied.length }, () => [
          ...doors.map((door) => note(`door ${door.detachment}`, detachmentDoorLine(door, searching))),
          ...alliedRows(allied),
        ])
      : [],
    codexView === 'codex' ? [] : codex,
    legendsCount
      ? group({ key: 'Legends', label: tr('Legends'), count: legendsCount, tint: 'warning' }, () => [
          ...ownRows(legendsOwn),
          ...alliedRows(legendsAllied),
        ])
      : [],
  ]
  // The note about hidden Legends is added after the sorting, so it stays last during a search
  // too.
  return [
    ...(searching ? closestFirst(blocks, catalog.closeness) : blocks.flat()),
    ...(legendsHidden ? [note('legends note', tr('Legends units are hidden. Show them in Settings.'))] : []),
  ]
}

function sameRow(a: CatalogRow | undefined, b: CatalogRow): boolean {
  // The loop below visits only the fields of `b`. Comparing the number of fields first catches one
  // that only `a` has: a row that loses its hint goes from 5 fields to 4.
  if (!a || Object.keys(a).length !== Object.keys(b).length) return false
  // Datasheets are compared by identity, so a new object with equal content counts as a change.
  return Object.entries(b).every(([field, value]) => a[field as keyof CatalogRow] === value)
}

/** Keeps the old record of each row that hasn't changed, so that it doesn't re-render. */
export function reuseEqualRows(before: CatalogRow[], after: CatalogRow[]): CatalogRow[] {
  const known = new Map(before.map((row) => [row.key, row]))
  const rows = after.map((row) => {
    const old = known.get(row.key)
    return old && sameRow(old, row) ? old : row
  })
  // Returns the old array itself if no row was changed, added, removed or moved. After a mere
  // reordering the records are reused, but the array is new.
  return rows.length === before.length && rows.every((row, at) => row === before[at]) ? before : rows
}
