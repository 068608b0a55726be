import { groupBy } from '@/basics/grouping'
import { norm } from '@/basics/names'
import { tg, tgRule } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import type { Datasheet } from '@/w40k/data/records'
import { armyRulesEndedByDetachments, rosterFaction } from '@/w40k/data/registry'
import type { Roster, ValidationIssue } from '../records'
import { unitData } from '../unitData'
import { armyRuleBanning, detachmentBanning } from './bans'
import { error, joinNames, unique } from './findings'

/** Banned datasheets of the list's own faction, grouped by the name of the rule or detachment that bans them. */
function bannedBy(
  roster: Roster,
  banning: (datasheet: Datasheet) => string | undefined,
): [string, Datasheet[]][] {
  const own = roster.units.flatMap((unit) => (unit.alliedFactionId ? [] : (unitData(roster, unit) ?? [])))
  return [...groupBy(unique(own), banning)]
}

const namesOf = (datasheets: Datasheet[]) => joinNames(unique(datasheets.map(({ name }) => name)))
const kindsOf = (datasheets: Datasheet[]) =>
  joinNames(unique(datasheets.flatMap(({ name, cardFactionKeywords = [name] }) => cardFactionKeywords)))

/** Finds a detachment that switches off an army rule, and with it the rule's ban on certain units. */
const detachmentLifting = (roster: Roster, rule: string): string | undefined =>
  rosterFaction(roster)?.detachments?.find(({ name }) =>
    armyRulesEndedByDetachments(rosterFaction(roster), [name]).has(norm(rule)),
  )?.name

export const armyRuleBanIssues = (roster: Roster): ValidationIssue[] =>
  bannedBy(roster, (datasheet) => armyRuleBanning(roster, datasheet)).map(([rule, banned]) => {
    const detachment = detachmentLifting(roster, rule)
    return error(
      'army-rule-banned',
      tr("This army can't include {units}", { units: namesOf(banned) }),
      detachment
        ? tr('{label} need the {detachment} Detachment', {
            label: kindsOf(banned),
            detachment: tg(detachment),
          })
        : tr("{rule}: your army can't include these units under any detachment.", { rule: tgRule(rule) }),
    )
  })

export const detachmentBanIssues = (roster: Roster): ValidationIssue[] =>
  bannedBy(roster, (datasheet) => detachmentBanning(roster, datasheet, { allyRules: false })).map(
    ([name, banned]) => {
      const detachment = tg(name)
      return error(
        'det-banned',
        tr("{detachment} can't include {units}", { detachment, units: namesOf(banned) }),
        tr(
          "{detachment}'s restrictions: an army that takes it cannot include these datasheets. Field them under another detachment, or drop it.",
          { detachment },
        ),
      )
    },
  )
