/*
 * Turns a Combat Patrol list into the findings shown to the player. One check compares the list
 * with its box and counts Enhancements and Warlords; the other asks whether each bearer fits the
 * restrictions on its Enhancement's card. Both look up the box through patrolLists and share no
 * state. For a list that isn't a Combat Patrol, both return an empty array.
 */
import { tg, tgRule } from '@/i18n/content'
import { joinWithColon, tr } from '@/i18n/tr'
import { rosterEdition } from '@/w40k/data/registry'
import type { Roster, ValidationIssue } from '../records'
import { clausesReachWhole } from '../rules/cards/restrictions'
import { rosterDatasheet } from '../rules/chosenKeyword'
import { error, warning } from '../rules/findings'
import { keywordPhrasesOfFaction } from '../rules/warlord'
import {
  isPatrol,
  matchesBox,
  PATROL,
  patrolEnhancements,
  rosterPatrol,
  rosterPatrolUnits,
} from './patrolLists'

export function patrolIssues(roster: Roster): ValidationIssue[] {
  if (!isPatrol(roster)) return []
  const box = rosterPatrol(roster)
  // Without a box there is nothing to compare with, so this is the only finding. The carrier check
  // stays silent in this case.
  if (!box) {
    const message = tr('This Combat Patrol is not in this version of Quorvel. Update the app to play it.')
    return [error('patrol-unknown', message)]
  }
  const issues: ValidationIssue[] = []
  // The match ignores Enhancements and the Warlord, so those get their own checks below.
  if (!matchesBox(roster)) {
    issues.push(
      error(
        'patrol-box',
        tr('This Combat Patrol has changed since this list was made.'),
        tr('Rebuild it from the box to play it.'),
      ),
    )
  }
  // Names are compared exactly. If the box has no Enhancements the set is empty, and each carrier
  // is reported.
  const offered = new Set(patrolEnhancements(roster).map((item) => item.name))
  const carriers = roster.units.filter((unit) => unit.enhancementName)
  for (const { uid, name, enhancementName: enhancement = '' } of carriers) {
    if (offered.has(enhancement)) continue
    issues.push(
      error(
        ['patrol-enh', uid],
        tr("{enhancement} is not one of this Combat Patrol's Enhancements.", {
          enhancement: tgRule(enhancement),
        }),
        tg(name),
      ),
    )
  }
  // Carriers of unknown Enhancements count too: one valid and one foreign Enhancement make 2,
  // which is more than 1.
  if (carriers.length > PATROL.enhancements) {
    issues.push(
      error(
        'patrol-enh-count',
        tr('A Combat Patrol plays one of its two Enhancements.'),
        carriers.map((unit) => joinWithColon(tg(unit.name), tgRule(unit.enhancementName ?? ''))).join(', '),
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

/**
 * Finds units of a Combat Patrol that have one of its Enhancements, although the Enhancement's card doesn't name them.
 */
export function patrolCarrierIssues(roster: Roster): ValidationIssue[] {
  const box = rosterPatrol(roster)
  if (!box) return []
  const units = rosterPatrolUnits(roster)
  const reach = { extra: keywordPhrasesOfFaction(rosterEdition(roster), roster.factionId), resolvers: units }
  const onModels: string[] = []
  const onUnits: string[] = []
  for (const unit of roster.units) {
    const card = box.detachment.enhancements?.find((item) => item.name === unit.enhancementName)
    // Skips units without an Enhancement, units with one that isn't the box's (patrolIssues
    // reports those), and cards without restrictions.
    if (!card?.restrictedTo?.length) continue
    if (clausesReachWhole(rosterDatasheet(roster, unit), card.restrictedTo, reach)) continue
    // Bearers are gathered in two lists because the wording and id differ, so there is at most one
    // finding of each kind.
    const entries = card.onUnit ? onUnits : onModels
    entries.push(joinWithColon(tg(unit.name), tgRule(card.name)))
  }
  const message = tr('Enhancement on an ineligible unit')
  const issues: ValidationIssue[] = []
  if (onModels.length) {
    const join = onModels.join(', ')
    const detail = tr('{join}. An Enhancement goes only on the models its card names.', { join })
    issues.push(error('enh-keyword', message, detail))
  }
  if (onUnits.length) {
    const join = onUnits.join(', ')
    const detail = tr('{join}. An Upgrade goes only on the units its card names.', { join })
    issues.push(error('patrol-upgrade-carrier', message, detail))
  }
  return issues
}
