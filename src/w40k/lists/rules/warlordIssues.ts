import { tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import type { Datasheet } from '@/w40k/data/records'
import type { Roster, ValidationIssue } from '../records'
import { unitData } from '../unitData'
import { requiresWarlord } from './cards/cardBans'
import { error, joinNames, warning } from './findings'
import { namedWarlords } from './roles'
import { unitStatusInList } from './unitStatusInList'
import { rosterWarlord } from './warlord'

export function warlordIssues(roster: Roster): ValidationIssue[] {
  const { units } = roster
  const issues: ValidationIssue[] = []
  const nameOf = (datasheet: Datasheet | undefined) => (datasheet ? tg(datasheet.name) : tr('This unit'))
  const warlords = units.filter((unit) => unit.warlord)
  if (units.length && !warlords.length) {
    issues.push(
      warning('no-warlord', tr('No Warlord chosen'), tr('Designate one Character as your Warlord.')),
    )
  }
  for (const unit of warlords) {
    const { data, bans, isCharacter, canBeWarlord, detachmentAlly } = unitStatusInList(roster, unit)
    // Allies brought in by the detachment are reported with its other ally rules.
    if (canBeWarlord || !data || (detachmentAlly && !bans.warlord)) continue
    issues.push({
      ...error(
        'illegal-warlord',
        tr('{v} cannot be your Warlord', { v: nameOf(data) }),
        bans.warlord
          ? tr('{reason} forbids it. Designate a different Character.', { reason: tg(bans.reason ?? '') })
          : isCharacter
            ? tr('Your Warlord must be from your own army. Designate a different one.')
            : tr('Your detachments don’t make it a Character. Designate one.'),
      ),
      uid: unit.uid,
    })
  }
  const named = namedWarlords(roster)
  if (named && warlords.length && !named.names.includes(rosterWarlord(roster)?.name ?? '')) {
    const join = joinNames(named.names, tr(' or '))
    issues.push(
      error('warlord-named', tr('One of {join} must be your Warlord', { join }), tg(named.sentence)),
    )
  }
  const demanding = units.flatMap((unit) => {
    const datasheet = unit.alliedFactionId ? undefined : unitData(roster, unit)
    const { required, reason = '' } = requiresWarlord(datasheet)
    return required ? [{ unit, name: nameOf(datasheet), reason: tg(reason) }] : []
  })
  const [first] = demanding
  if (!first || demanding.some(({ unit }) => unit.warlord)) return issues
  const { reason } = first
  issues.push({
    ...(demanding.length === 1
      ? error(
          'warlord-required',
          tr('{v} must be your Warlord', { v: first.name }),
          tr('{reason} requires it while they are in your army.', { reason }),
        )
      : error(
          'warlord-required',
          tr('One of {join} must be your Warlord', {
            join: demanding.map(({ name }) => name).join(tr(' or ')),
          }),
          tr('Each carries {reason}. You may field them together, but one of them has to hold the slot.', {
            reason,
          }),
        )),
    uid: first.unit.uid,
  })
  return issues
}
