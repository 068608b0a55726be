/*
 * Checks a roster for units whose sheets need special care: current and codex printings in one
 * list, Crucible characters, and Legends sheets. Each exported check returns its own issues, or an
 * empty array. Crucible characters are evaluated again from their ids on each call, so a build
 * that no longer works becomes an error on its unit, while the other two checks only warn.
 */
import { tg } from '@/i18n/content'
import { tr, trn } from '@/i18n/tr'
import { codexGameOf } from '@/w40k/data/codex'
import { evaluateCrucibleBuild } from '../crucible/builds'
import { CRUCIBLE_MAX_PER_ARMY, decodeCrucibleId, isCrucibleId } from '../formats/crucibleIds'
import type { Roster, RosterUnit, ValidationIssue } from '../records'
import { unitData } from '../unitData'
import { error, unique, warning } from './findings'

const NAMES_SHOWN = 4

export function mixedCodexIssues(roster: Roster): ValidationIssue[] {
  // A unit without a datasheet counts for neither printing, and several units of the same name are
  // listed once.
  const namesOf = (game: 'current' | 'codex') =>
    unique(
      roster.units
        .filter((unit) => {
          const datasheet = unitData(roster, unit)
          return datasheet && codexGameOf(datasheet) === game
        })
        .map((unit) => unit.name),
    )
  const [current, codex] = [namesOf('current'), namesOf('codex')]
  if (!current.length || !codex.length) return []
  // Keeps the message short: six names give the first four, followed by “ and 2 more”.
  const some = (names: readonly string[]) =>
    names.slice(0, NAMES_SHOWN).join(', ') +
    (names.length > NAMES_SHOWN ? trn(names.length - NAMES_SHOWN, ' and {n} more', ' and {n} more') : '')
  return [
    warning(
      'codex-mixed',
      tr('List mixes the current and the codex printings'),
      tr(
        'Current: {current}. Codex: {codex}. A list plays one game: leaders join, and detachment rules and stratagems reach, only the sheets of their own printing.',
        { current: some(current), codex: some(codex) },
      ),
    ),
  ]
}

/**
 * Checks one Crucible character. An allied character is evaluated against its own faction, any
 * other against the roster's.
 */
function buildIssues(roster: Roster, unit: RosterUnit): ValidationIssue[] {
  const decoded = decodeCrucibleId(unit.unitId)
  const context = { detachments: roster.detachmentNames }
  const build = decoded && evaluateCrucibleBuild(unit.alliedFactionId ?? roster.factionId, decoded, context)
  const name = tg(unit.name)
  // An id that can't be decoded and a build that can't be evaluated both end here, since either
  // leaves `build` empty.
  if (!build) {
    return [
      error(
        ['crucible-lost', unit.uid],
        tr('{name}: this Crucible character can no longer be built', { name }),
        tr('Its archetype is not in the current data. Rebuild it from the Crucible section.'),
      ),
    ]
  }
  const missing = build.dropped.map((dropped) =>
    tr('{name} is not available with these choices', { name: tg(dropped) }),
  )
  // Dropped choices count as problems too, so a build without errors but with one dropped choice
  // is still reported as not legal.
  const problems = unique([...build.result.errors.map(tg), ...missing])
  if (!problems.length) return []
  return [
    error(
      ['crucible-build', unit.uid],
      tr('{name}: the Crucible build is not legal', { name }),
      problems.join('; '),
    ),
  ]
}

export function crucibleIssues(roster: Roster): ValidationIssue[] {
  const characters = roster.units.filter((unit) => isCrucibleId(unit.unitId))
  const issues: ValidationIssue[] = []
  // Going over the maximum doesn't replace the build checks: each character is still checked
  // below.
  if (characters.length > CRUCIBLE_MAX_PER_ARMY) {
    issues.push(
      error(
        'crucible-max',
        tr(
          '{crucibleCount} Crucible characters, more than the {CRUCIBLE_MAX_PER_ARMY} an army has room for',
          {
            crucibleCount: characters.length,
            CRUCIBLE_MAX_PER_ARMY,
          },
        ),
        characters.map((unit) => unit.name).join(', '),
      ),
    )
  }
  for (const unit of characters) issues.push(...buildIssues(roster, unit))
  return issues
}

export function legendsIssues(roster: Roster): ValidationIssue[] {
  // Counts units, not sheets, so two units of one Legends datasheet count as 2.
  const legendsCount = roster.units.filter((unit) => unitData(roster, unit)?.legends).length
  if (!legendsCount) return []
  return [
    warning(
      'legends',
      legendsCount === 1
        ? tr('List contains a Legends unit')
        : tr('List contains {legendsCount} Legends units', { legendsCount }),
      tr('Legends datasheets aren’t used in matched play.'),
    ),
  ]
}
