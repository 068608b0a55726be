import { tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import type { Roster, RosterUnit, ValidationIssue } from '../../records'
import { missingKeywordChoice, rosterDatasheet } from '../chosenKeyword'
import { error, joinNames, warning } from '../findings'
import { mismatchedLeaders } from '../muster'
import { attachersOf, bodyguardOf, isUnattachedSupport } from './attachment'
import { isUnjoinedMandatory, isWronglyAttached, lacksRequiredLeader, seatingLegal } from './attachTargets'

export function attachmentIssues(roster: Roster): ValidationIssue[] {
  const units = roster.units
  const name = (unit: RosterUnit) => tg(unit.name)
  return [
    ...units
      .filter((unit) => isUnattachedSupport(roster, unit))
      .map((unit) =>
        error(
          ['support-unattached', unit.uid],
          tr('{name} (Support) must be attached to a unit', { name: name(unit) }),
          tr('Support units cannot fight alone. Attach this to an eligible unit.'),
        ),
      ),
    ...units
      .filter((unit) => isUnjoinedMandatory(roster, unit))
      .map((unit) =>
        warning(
          ['join-unattached', unit.uid],
          tr('{name} has no unit to join', { name: name(unit) }),
          tr(
            'Its datasheet has it join a unit as the battle begins. With no unit to join, it sits the battle out and is counted as destroyed.',
          ),
        ),
      ),
    ...units.flatMap((unit) => {
      const conditionLost = lacksRequiredLeader(roster, unit)
      if (!conditionLost && !isWronglyAttached(roster, unit)) return []
      return [
        error(
          ['join-target-lost', unit.uid],
          tr('{name} cannot join {v}', {
            name: name(unit),
            v: tg(bodyguardOf(roster, unit)?.name ?? '') || tr('that unit'),
          }),
          conditionLost
            ? tr(
                'That unit no longer meets the condition on this datasheet. Attach it elsewhere or detach it.',
              )
            : tr('Its datasheet does not let it join that unit. Attach it elsewhere or detach it.'),
        ),
      ]
    }),
    ...units.flatMap((unit) => {
      const attachers = attachersOf(roster, unit.uid)
      if (attachers.length < 2 || seatingLegal(roster, unit, attachers)) return []
      return [
        error(
          ['attach-overfull', unit.uid],
          tr('{name} has too many units attached to it', { name: name(unit) }),
          tr('{join} cannot all join this unit. Detach one.', { join: attachers.map(name).join(', ') }),
        ),
      ]
    }),
    ...units.flatMap((unit) => {
      const choice = missingKeywordChoice(rosterDatasheet(roster, unit), unit)
      if (!choice) return []
      return [
        error(
          ['keyword-choice', unit.uid],
          tr('{name} has no {name2} yet', { name: name(unit), name2: tg(choice.name) }),
          tr('Choose one keyword for it: {join}.', { join: joinNames(choice.options) }),
        ),
      ]
    }),
    ...mismatchedLeaders(roster).map(({ leader, squad, name: choice, leaderHas, squadHas }) =>
      error(
        ['keyword-share', leader.uid],
        tr('{name} cannot join {name2}', { name: name(leader), name2: name(squad) }),
        tr(
          'Their {name} differs: {name2} has {leaderHas}, {name3} has {squadHas}. A Character may only join a unit that shares it.',
          {
            name: tg(choice),
            name2: name(leader),
            leaderHas: tg(leaderHas),
            name3: name(squad),
            squadHas: tg(squadHas),
          },
        ),
      ),
    ),
  ]
}
