/*
 * Checks the detachments and the Force Disposition of a list. detachmentIssues is the way in: it
 * tests the chosen names, then the chosen detachments together, then the disposition, and collects
 * what it finds in that order. Only a list with several detachments gets to budgetIssues, which
 * adds up their points and compares their tags.
 */
import { groupBy } from '@/basics/grouping'
import { tg } from '@/i18n/content'
import { tr, trn } from '@/i18n/tr'
import { canonDisposition, detachmentObjectives } from '@/w40k/data/missions'
import type { Detachment } from '@/w40k/data/records'
import { PATROL } from '../formats/patrolLists'
import { patrolForDetachment } from '../formats/patrols'
import { defaultDp } from '../loadout/points'
import { playRulesOf } from '../playRules'
import type { Roster, ValidationIssue } from '../records'
import { error, joinNames, warning } from './findings'
import { rosterDetachments } from './roles'
import { detachmentDpUsed, sizeName } from './sizes'

function budgetIssues(roster: Roster, chosen: readonly Detachment[]): ValidationIssue[] {
  const issues: ValidationIssue[] = []
  const dpUsed = detachmentDpUsed(roster)
  const dpCap = defaultDp(roster.pointsLimit)
  // Spending the whole budget is allowed; only going over it is an error.
  if (dpUsed > dpCap) {
    issues.push(
      error(
        'det-dp',
        tr('Detachments cost {dpUsed} DP, over the {dpCap} DP budget', { dpUsed, dpCap }),
        trn(
          dpCap,
          '{size} allows {n} Detachment Point; {join} costs {dpUsed}.',
          '{size} allows {n} Detachment Points; {join} costs {dpUsed}.',
          { size: sizeName(roster), join: joinNames(roster.detachmentNames, ' & '), dpUsed },
        ),
      ),
    )
  }
  // Each shared tag gives one error that names all its detachments, so three with the same tag
  // aren't reported pair by pair.
  for (const [tag, sharing] of groupBy(chosen, (detachment) => detachment.tag)) {
    if (sharing.length < 2) continue
    const names = sharing.map((detachment) => detachment.name)
    issues.push(
      error(
        `det-tag-${tag}`,
        tr("Detachments can't be combined ({tag})", { tag }),
        tr('{join} both carry the {tag} tag, so pick only one.', { join: joinNames(names, ' & '), tag }),
      ),
    )
  }
  return issues
}

export function detachmentIssues(roster: Roster): ValidationIssue[] {
  const { detachments: picking, findings } = playRulesOf(roster)
  const names = roster.detachmentNames
  // This goes by the names stored in the list, so it doesn't depend on what rosterDetachments
  // finds for them.
  const issues = names
    .filter((name) => patrolForDetachment(PATROL.edition, roster.factionId, name))
    .map((name) =>
      error(
        `patrol-detachment-${name}`,
        tr('{name} is a Combat Patrol’s detachment and plays only in its box.', { name: tg(name) }),
      ),
    )
  if (!names.length) {
    issues.push(warning('no-detachment', tr('No detachment selected'), findings.noDetachment()))
  }
  const chosen = rosterDetachments(roster)
  // A finding about having several detachments replaces the budget and tag errors. Where the rules
  // allow only one detachment, the budget isn't checked either.
  if (names.length > 1) {
    const several = findings.severalDetachments?.(names)
    if (several) issues.push(several)
    else if (!picking.single) issues.push(...budgetIssues(roster, chosen))
  }

  // Without any objectives on offer there is nothing to pick, so no warning. A disposition that
  // the present detachments don't offer counts as not chosen, for example after a change of
  // detachment.
  const offered = chosen.flatMap(detachmentObjectives)
  const disposition = canonDisposition(roster.disposition)
  if (offered.length && !(disposition && offered.includes(disposition))) {
    issues.push(
      warning(
        'no-disposition',
        tr('No Force Disposition chosen'),
        tr('Pick one of the objectives your detachment(s) offer.'),
      ),
    )
  }
  return issues
}
