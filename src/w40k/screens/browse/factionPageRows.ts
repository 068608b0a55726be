import { tr } from '@/i18n/tr'
import { type CodexViewMode, filterCodexView } from '@/w40k/data/codex'
import type { ArmyRule, Datasheet, Detachment, Faction } from '@/w40k/data/records'
import { armyRulesInCodexView, type UnitGroup } from './factionBook'

// The rows of a faction's page. Only those near the visible part are rendered.

export type FactionPageRow =
  | { type: 'group'; key: string; group: UnitGroup; open: boolean }
  | { type: 'note'; key: string; text: string }
  | { type: 'units'; key: string; units: Datasheet[] }
  | { type: 'rules'; key: string; rules: ArmyRule[] }
  | { type: 'detachments'; key: string; detachments: Detachment[] }

interface RowsView {
  /** The search text as typed. */
  asked: string
  codexView: CodexViewMode
  /** Number of units in a row. */
  columns: number
  isOpen: (group: string) => boolean
}

export function factionPageRows(
  faction: Faction,
  groups: readonly UnitGroup[],
  detachments: Detachment[],
  { asked, codexView, columns, isOpen }: RowsView,
): FactionPageRow[] {
  const rows = groups.flatMap((group): FactionPageRow[] => {
    const open = !group.label || isOpen(group.key)
    const head: FactionPageRow[] = group.label ? [{ type: 'group', key: group.key, group, open }] : []
    if (!open) return head
    if (group.note) head.push({ type: 'note', key: `${group.key} note`, text: group.note })
    return [...head, ...inRowsOf(columns, group.units)]
  })
  if (!groups.length) rows.push({ type: 'note', key: 'none', text: noMatch(faction.hasDatasheets, asked) })
  const rules = armyRulesInCodexView(faction, codexView)
  if (rules.length) rows.push({ type: 'rules', key: 'rules', rules })
  if (detachments.length) {
    const shown = filterCodexView(detachments, codexView)
    rows.push({ type: 'detachments', key: 'detachments', detachments: shown })
  }
  return rows
}

const inRowsOf = (columns: number, units: readonly Datasheet[]): FactionPageRow[] =>
  units.flatMap((unit, at) =>
    at % columns ? [] : [{ type: 'units', key: unit.id, units: units.slice(at, at + columns) }],
  )

const noMatch = (hasDatasheets: boolean, query: string): string =>
  hasDatasheets ? tr('No datasheets match “{query}”.', { query }) : tr('No units match “{query}”.', { query })
