/*
 * Compares two shared army lists and returns what stands against playing them as one team, each
 * finding graded as a warning or an error. It also collects the units from which the team can pick
 * its Warlord. `doublesMusterIssues` appends to a single array, so the issues come out in the
 * order of its checks. Names are compared as the lists store them and translated only for the
 * message, and keywords come from the data sheet that `sheetOf` finds.
 */
import { tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { getUnit, rosterEdition } from '@/w40k/data/registry'
import type { SharedArmy, SharedArmyUnit } from '@/w40k/lists/armyRecord'
import { requiresWarlord } from '@/w40k/lists/rules/cards/cardBans'
import { sharedUnitUid } from '../marks'
import { unitChoiceLabels } from '../unitLabels'

// Checks whether two lists can form a team: one Warlord, one disposition, and no Epic Hero or Enhancement twice.

const sheetOf = (army: SharedArmy, { unitId, alliedFactionId }: SharedArmyUnit) =>
  unitId ? getUnit(rosterEdition(army), alliedFactionId ?? army.faction, unitId) : undefined

export interface WarlordOption {
  /** Tells the unit apart from others of its kind in the list. */
  name: string
  /**
   * Built from the unit's position in its list, so the index must be that of the complete,
   * unfiltered `units`.
   */
  uid: string
  list?: string
  marked: boolean
}

/**
 * A unit already marked as Warlord stays an option even if its sheet is unknown or lacks the
 * Character keyword. Other units need the keyword.
 */
export const teamWarlordOptions = (armies: readonly SharedArmy[]): WarlordOption[] =>
  armies.flatMap((army) => {
    // Don't label the list's own Warlord as such: the team may have another one.
    const labels = unitChoiceLabels(army.units.map((unit) => ({ ...unit, warlord: false })))
    // Dropping a unit by returning an empty array, instead of filtering first, keeps `index` in
    // step with `labels`.
    return army.units.flatMap((unit, index) => {
      const marked = unit.warlord === true
      if (!marked && !sheetOf(army, unit)?.keywords.includes('Character')) return []
      return [{ name: labels[index]!, uid: sharedUnitUid(unit, index), list: army.listId, marked }]
    })
  })

export interface MusterIssue {
  level: 'warning' | 'error'
  kind?: 'warlords'
  message: string
}

/**
 * Either the keyword or the role is enough. A unit without a sheet is never counted.
 */
const epicHeroes = (army: SharedArmy): string[] =>
  army.units.flatMap((unit) => {
    const sheet = sheetOf(army, unit)
    return sheet?.keywords.includes('Epic Hero') || sheet?.role === 'Epic Hero' ? [unit.name] : []
  })

/**
 * Each shared name appears once: A, A, B against A, A gives just A. With nothing in common the
 * text is empty, which callers take as no issue.
 */
const inBoth = (first: readonly string[], second: readonly string[]): string =>
  [...new Set(second)]
    .filter((name) => first.includes(name))
    .map(tg)
    .join(', ')

function requiredWarlordIssue(armies: readonly SharedArmy[]): MusterIssue[] {
  const required = armies.flatMap((army) =>
    army.units.flatMap((unit) => {
      // For an allied unit no sheet is passed on, so its own sheet can't make it a required
      // Warlord.
      const { required, reason = '' } = requiresWarlord(
        unit.alliedFactionId ? undefined : sheetOf(army, unit),
      )
      return required ? [{ unit, label: `${tg(unit.name)} (${army.name})`, reason: tg(reason) }] : []
    }),
  )
  const [first] = required
  // One marked unit among the required ones settles it, even if several units make the demand.
  if (!first || required.some(({ unit }) => unit.warlord)) return []
  const { reason } = first
  const message =
    required.length === 1
      ? tr("{v} must be the team's Warlord ({reason}).", { v: first.label, reason })
      : tr("One of {join} must be the team's Warlord ({reason}).", {
          join: required.map(({ label }) => label).join(tr(' or ')),
          reason,
        })
  return [{ level: 'error', message }]
}

export function doublesMusterIssues(
  armies: readonly (SharedArmy | undefined)[],
  teamDisposition?: string,
): MusterIssue[] {
  const [first, second] = armies
  if (!first || !second) return []
  const issues: MusterIssue[] = []
  const heroes = inBoth(epicHeroes(first), epicHeroes(second))
  if (heroes)
    issues.push({
      level: 'warning',
      message: tr('Both lists include {names}. A team takes each Epic Hero once.', { names: heroes }),
    })
  // One Warlord marked in each list gives 2 and so a warning, as does 0.
  const n = [...first.units, ...second.units].filter(({ warlord }) => warlord).length
  if (n !== 1)
    issues.push({
      level: 'warning',
      kind: 'warlords',
      message: n
        ? tr('{n} Warlords are marked. A team has one.', { n })
        : tr('No Warlord is marked. A team has one.'),
    })
  issues.push(...requiredWarlordIssue(armies.flatMap((army) => army ?? [])))
  const { disposition: a } = first
  const { disposition: b } = second
  // Once the team has settled on a disposition, differing lists no longer matter. A list that
  // names none can't conflict either.
  if (a && b && a !== b && !teamDisposition)
    issues.push({
      level: 'warning',
      message: tr('The lists name two Force Dispositions ({a}, {b}). A team plays one.', {
        a: tg(a),
        b: tg(b),
      }),
    })
  // Units without an Enhancement are dropped here. Otherwise two of them would count as a match.
  const enhancementsOf = ({ units }: SharedArmy) =>
    units.flatMap(({ enhancementName }) => enhancementName || [])
  const items = inBoth(enhancementsOf(first), enhancementsOf(second))
  if (items)
    issues.push({
      level: 'error',
      message: tr('Both lists take {names}. A team takes each Enhancement once.', { names: items }),
    })
  return issues
}
