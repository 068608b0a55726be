/*
 * Turns the points of a list into issues: a total above the limit is an error, while units and
 * carried cards whose points are still to be announced give warnings. Both functions only read the
 * roster and return an empty array when there is nothing to report.
 */
import { tr } from '@/i18n/tr'
import { rosterPoints } from '../loadout/points'
import type { Roster, ValidationIssue } from '../records'
import { unitData } from '../unitData'
import { error, unique, warning } from './findings'
import { enhancementDetachments } from './openPlay'

export function pointsIssues(roster: Roster): ValidationIssue[] {
  const used = rosterPoints(roster)
  const { pointsLimit } = roster
  // A total equal to the limit is allowed: with a limit of 2000, a total of 2000 gives no issue
  // and 2005 gives an error “by 5”.
  if (used <= pointsLimit) return []
  return [
    error(
      'points-over',
      tr('Over points limit by {v}', { v: used - pointsLimit }),
      tr('{used} / {pointsLimit} pts', { used, pointsLimit }),
    ),
  ]
}

export function unpublishedPointsIssues(roster: Roster): ValidationIssue[] {
  // Enhancement and upgrade names share one set, so a single lookup below serves both kinds of
  // card. Cards that no unit carries are left out.
  const carried = new Set(roster.units.flatMap((unit) => [unit.enhancementName, unit.upgradeName]))
  const cards = enhancementDetachments(roster)
    .flatMap((detachment) => [...(detachment.enhancements ?? []), ...(detachment.upgrades ?? [])])
    .filter((card) => card.pointsTbd && carried.has(card.name))
  const units = roster.units.filter((unit) => unitData(roster, unit)?.pointsTbd)
  const issues: ValidationIssue[] = []
  if (cards.length) {
    issues.push(
      warning(
        'enh-points-tbd',
        tr('Enhancement points not yet published'),
        tr('{join}. Counted as 0 pts until official costs land.', {
          join: unique(cards.map((card) => card.name)).join(', '),
        }),
      ),
    )
  }
  if (units.length) {
    issues.push(
      warning(
        'unit-points-tbd',
        tr('Unit points not yet published'),
        tr(
          "{join}. Counted as 0 pts until official costs land, so this list's total is lower than it will be.",
          { join: unique(units.map((unit) => unit.name)).join(', ') },
        ),
      ),
    )
  }
  return issues
}
