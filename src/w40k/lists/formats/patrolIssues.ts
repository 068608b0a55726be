import { tr } from '@/i18n/tr'
import type { Roster, ValidationIssue } from '../records'
import { error, warning } from '../rules/findings'
import { isPatrol, matchesBox, PATROL, patrolEnhancements, rosterPatrol } from './patrolLists'

export function patrolIssues(roster: Roster): ValidationIssue[] {
  if (!isPatrol(roster)) return []
  const box = rosterPatrol(roster)
  if (!box) {
    const message = tr('This Combat Patrol is not in this version of Quorvel. Update the app to play it.')
    return [error('patrol-unknown', message)]
  }
  const issues: ValidationIssue[] = []
  if (!matchesBox(roster)) {
    issues.push(
      error(
        'patrol-box',
        tr('This Combat Patrol has changed since this list was made.'),
        tr('Rebuild it from the box to play it.'),
      ),
    )
  }
  const offered = new Set(patrolEnhancements(roster).map((item) => item.name))
  const carriers = roster.units.filter((unit) => unit.enhancementName)
  for (const { uid, name, enhancementName: enhancement = '' } of carriers) {
    if (offered.has(enhancement)) continue
    issues.push(
      error(
        `patrol-enh-${uid}`,
        tr("{enhancement} is not one of this Combat Patrol's Enhancements.", { enhancement }),
        name,
      ),
    )
  }
  if (carriers.length > PATROL.enhancements) {
    issues.push(
      error(
        'patrol-enh-count',
        tr('A Combat Patrol plays one of its two Enhancements.'),
        carriers.map((unit) => `${unit.name}: ${unit.enhancementName}`).join(', '),
      ),
    )
  }
  if (!roster.units.some((unit) => unit.warlord)) {
    issues.push(
      warning('no-warlord', tr('No Warlord chosen'), tr('Designate one Character as your Warlord.')),
    )
  }
  return issues
}
