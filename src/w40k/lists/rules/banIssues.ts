import { groupBy } from '@/basics/grouping'
import { tg, tgRule } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import type { Datasheet } from '@/w40k/data/records'
import type { Roster, ValidationIssue } from '../records'
import { unitData } from '../unitData'
import { armyRuleBanning, detachmentBanning } from './bans'
import { error, once, shown } from './findings'

/** The banned datasheets of the list's own faction, by the name of what bans them. */
function bannedBy(
  roster: Roster,
  banning: (datasheet: Datasheet) => string | undefined,
): [string, string[]][] {
  const own = roster.units.flatMap((unit) => (unit.alliedFactionId ? [] : (unitData(roster, unit) ?? [])))
  return [...groupBy(once(own), banning)].map(([source, banned]) => [
    source,
    once(banned.map(({ name }) => name)),
  ])
}

export const armyRuleBanIssues = (roster: Roster): ValidationIssue[] =>
  bannedBy(roster, (datasheet) => armyRuleBanning(roster, datasheet)).map(([rule, units]) =>
    error(
      'army-rule-banned',
      tr("This army can't include {units}", { units: shown(units) }),
      tr("{rule}: your army can't include these units under any detachment.", { rule: tgRule(rule) }),
    ),
  )

export const detachmentBanIssues = (roster: Roster): ValidationIssue[] =>
  bannedBy(roster, (datasheet) => detachmentBanning(roster, datasheet, { allyRules: false })).map(
    ([name, units]) => {
      const detachment = tg(name)
      return error(
        'det-banned',
        tr("{detachment} can't include {units}", { detachment, units: shown(units) }),
        tr(
          "{detachment}'s restrictions: an army that takes it cannot include these datasheets. Field them under another detachment, or drop it.",
          { detachment },
        ),
      )
    },
  )
