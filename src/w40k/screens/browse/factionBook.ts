import { tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import type { ShownSort } from '@/ui/shownSort'
import { type CodexViewMode, filterCodexView } from '@/w40k/data/codex'
import type { ArmyRule, Datasheet, Faction } from '@/w40k/data/records'
import { armyRulesFor } from '@/w40k/data/registry'
import { groupsByBestMatch } from '@/w40k/lists/groupsByBestMatch'
import { groupByRole } from '@/w40k/lists/listItems'
import { byListedPoints, searchHints } from '@/w40k/lists/unitSearch'

/** The search, sort order and codex view on the page of a faction. */
export interface FactionPageFilters {
  /** Normalised by `normalizeSearch`. */
  query: string
  sort: ShownSort
  codexView: CodexViewMode
}

export interface UnitGroup {
  key: string
  /** Heading; undefined for a group that has none. */
  label?: string
  tint?: 'summoned' | 'warning'
  note?: string
  units: Datasheet[]
}

const byName = (units: readonly Datasheet[]) => [...units].sort((a, b) => a.name.localeCompare(b.name))

/** The datasheets of a faction as its page lists them. */
export function unitGroups({ units, hasDatasheets }: Faction, view: FactionPageFilters) {
  const { query, codexView } = view
  const sort = hasDatasheets ? view.sort : 'alpha'
  const hints = searchHints(
    units.map((unit) => [unit.id, unit]),
    query,
  )
  const found = query ? units.filter((unit) => hints.has(unit.id)) : units
  const shown = filterCodexView(found, codexView)
  const ordered = sort === 'points' ? byListedPoints : byName
  const current = shown.filter((unit) => !unit.legends && !unit.codexPreview)
  const codex = ordered(shown.filter((unit) => !unit.legends && unit.codexPreview))
  const legends = ordered(shown.filter((unit) => unit.legends))

  const groups: UnitGroup[] =
    sort === 'category'
      ? groupByRole(current).map(([role, members]) => ({ key: role, label: tr(role), units: members }))
      : [{ key: 'All', units: sort === 'points' ? byListedPoints(current) : current }]
  groups.push(
    {
      key: 'CodexPreview',
      label: tg(codex[0]?.codexPreview ?? ''),
      tint: 'summoned',
      note: tr(
        "The next book's datasheets, previewed beside the current ones. When the codex releases, these replace the versions above.",
      ),
      units: codex,
    },
    { key: 'Legends', label: tr('Legends'), tint: 'warning', units: legends },
  )
  const filled = groups.filter((group) => group.units.length > 0)
  return { groups: groupsByBestMatch(filled, query), shown: shown.length, hints }
}

/** The army rules of the current codex, of the upcoming one, or of both. */
export function armyRulesInCodexView(faction: Faction, view: CodexViewMode): ArmyRule[] {
  const coming = (faction.armyRules ?? []).filter((rule) => rule.codexPreview)
  const current = armyRulesFor(faction)
  if (view === 'codex') return coming
  return view === 'current' ? current : [...current, ...coming]
}
