import { norm } from '@/basics/names'
import { tg } from '@/i18n/content'
import { tr, trk, trn } from '@/i18n/tr'
import { unitPointsInRoster } from '../../loadout/points'
import { playRulesOf } from '../../playRules'
import type { Roster, RosterUnit, ValidationIssue } from '../../records'
import { unitData } from '../../unitData'
import { copyLimitContext } from '../copyLimits'
import { error, joinNames, unique, warning } from '../findings'
import { unitWithChosenKeyword } from '../muster'
import { isBattleline } from '../roles'
import { rosterBattleSize, sizeName } from '../sizes'
import { AGENT_CATEGORIES, agentCountForLimit } from './agents'
import { allyAdmitsArmy, BORROWED_UNIT_CAPS, SUMMONED_CONTINGENT } from './allies'
import { KNIGHT_ALLY_FACTIONS, knightTally, SMALL_KNIGHTS_MAX, smallKnightName } from './knights'
import { allyCapAt, detachmentAllyRule } from './listAllies'

const pointsOf = (roster: Roster, units: readonly RosterUnit[]) =>
  units.reduce((sum, unit) => sum + unitPointsInRoster(roster, unit), 0)

function knightIssues(roster: Roster, factionId: string): ValidationIssue[] {
  const { big, small } = knightTally(roster, factionId)
  if (big === 0 ? small <= SMALL_KNIGHTS_MAX : big === 1 && small === 0) return []
  return [
    error(
      `ally-knights-${factionId}`,
      tr('Too many allied Knights'),
      tr('Allowed: 1 Titanic or up to 3 {small3} (have {big} Titanic, {small} {small3}).', {
        small3: smallKnightName(factionId),
        big,
        small,
      }),
    ),
  ]
}

function agentIssues(roster: Roster): ValidationIssue[] {
  const size = rosterBattleSize(roster)
  return AGENT_CATEGORIES.flatMap(({ category, name: label, cap: capOf }) => {
    const v = agentCountForLimit(roster, category)
    const cap = capOf(size)
    if (v <= cap) return []
    return [
      error(
        `ally-agents-${category}`,
        tr('Too many Imperial Agents {label} units ({v} of max {cap})', { label, v, cap }),
        trn(
          cap,
          '{size}: Assigned Agents allows {n} {label} unit.',
          '{size}: Assigned Agents allows {n} {label} units.',
          { size: tr(size.name), label },
        ),
      ),
    ]
  })
}

const GODS = [trk('Khorne'), trk('Tzeentch'), trk('Nurgle'), trk('Slaanesh')]

function pactIssue({ factionId, factionName }: Roster): ValidationIssue[] {
  if (allyAdmitsArmy('chaos-daemons', factionId)) return []
  const faction = tg(factionName)
  const contingent = SUMMONED_CONTINGENT.get(factionId)
  const detail = contingent
    ? tr(
        'Daemonic Pact: every model in the army must be Heretic Astartes or Chaos Knights, and {faction} units are neither. Its own {label} join through the {detachment} Detachment.',
        { faction, label: tg(contingent.label), detachment: tg(contingent.detachment) },
      )
    : tr(
        'Daemonic Pact: every model in the army must be Heretic Astartes or Chaos Knights, and {faction} units are neither.',
        { faction },
      )
  return [error('ally-daemons-army', tr("{faction} can't take Chaos Daemons allies", { faction }), detail)]
}

function daemonIssues(roster: Roster, units: readonly RosterUnit[]): ValidationIssue[] {
  const issues = pactIssue(roster)
  const { daemonPts } = rosterBattleSize(roster)
  const pts = pointsOf(roster, units)
  if (pts > daemonPts) {
    issues.push(
      warning(
        'ally-daemons',
        tr('Allied Chaos Daemons over budget ({pts} of max {daemonPts} pts)', { pts, daemonPts }),
        tr('Daemonic Pact: {size} allows {daemonPts} pts of allied Daemons.', {
          size: sizeName(roster),
          daemonPts,
        }),
      ),
    )
  }
  const mustered = units.map((unit) =>
    unitWithChosenKeyword(unitData(roster, unit), unit.keywordChoice, unit.comp, unit.tierIndex),
  )
  for (const god of GODS) {
    const own = mustered.filter((datasheet) =>
      datasheet?.keywords.some((keyword) => norm(keyword) === norm(god)),
    )
    const battleline = own.filter((datasheet) =>
      isBattleline(datasheet, roster.detachmentNames, copyLimitContext(roster)),
    ).length
    const other = own.length - battleline
    if (other <= battleline) continue
    issues.push(
      warning(
        `ally-daemons-${god.toLowerCase()}`,
        tr('Too many non-Battleline {god} Daemons ({other} to {battleline} Battleline)', {
          god,
          other,
          battleline,
        }),
        tr(
          "Daemonic Pact: allied {god} units that aren't Battleline cannot outnumber the {god} Battleline units you bring.",
          { god },
        ),
      ),
    )
  }
  return issues
}

export function alliedIssues(roster: Roster): ValidationIssue[] {
  const { edition, allies } = playRulesOf(roster)
  const ruled = allies.ruleAlone
    ? detachmentAllyRule(roster.factionId, roster.detachmentNames, edition)?.factionId
    : undefined
  const factions = unique(roster.units.flatMap(({ alliedFactionId }) => alliedFactionId ?? []))
  return factions
    .filter((factionId) => factionId !== ruled)
    .flatMap((factionId) => {
      if (KNIGHT_ALLY_FACTIONS.includes(factionId)) return knightIssues(roster, factionId)
      if (factionId === 'imperial-agents') return agentIssues(roster)
      if (factionId !== 'chaos-daemons') return []
      return daemonIssues(
        roster,
        roster.units.filter((unit) => unit.alliedFactionId === factionId),
      )
    })
}

// The points caps below follow the battle sizes of the 11th edition, in 10th-edition lists too.

export function summonedIssues(roster: Roster): ValidationIssue[] {
  const contingent = SUMMONED_CONTINGENT.get(roster.factionId)
  if (!contingent) return []
  const units = roster.units.filter(
    (unit) => !unit.alliedFactionId && unitData(roster, unit)?.keywords.includes('Summoned'),
  )
  const label = tg(contingent.label)
  const issues: ValidationIssue[] = []
  if (units.length && !roster.detachmentNames.includes(contingent.detachment)) {
    issues.push(
      error(
        'summoned-detachment',
        tr('{label} need the {detachment} Detachment', { label, detachment: tg(contingent.detachment) }),
        tr("{join}: {label} units join the army only through the {detachment} Detachment's rule.", {
          join: joinNames(unique(units.map((unit) => unit.name))),
          label,
          detachment: tg(contingent.detachment),
        }),
      ),
    )
  }
  const pts = pointsOf(roster, units)
  const limit = allyCapAt(contingent.caps, roster.pointsLimit, '11e')
  if (pts > limit) {
    issues.push(
      error(
        'summoned-cap',
        tr('{label} over limit ({pts} of max {limit} pts)', { label, pts, limit }),
        tr('{size}: combined {label} (Summoned) units may total {limit} pts.', {
          size: sizeName(roster),
          label,
          limit,
        }),
      ),
    )
  }
  return issues
}

export function borrowedUnitCapIssues(roster: Roster): ValidationIssue[] {
  const borrowed = BORROWED_UNIT_CAPS.get(roster.factionId)
  if (!borrowed) return []
  const names = new Set(borrowed.units.map(norm))
  const units = roster.units.filter(
    (unit) => !unit.alliedFactionId && names.has(norm(unitData(roster, unit)?.name ?? '')),
  )
  const pts = pointsOf(roster, units)
  const limit = allyCapAt(borrowed.caps, roster.pointsLimit, '11e')
  if (pts <= limit) return []
  const label = tg(borrowed.label)
  return [
    error(
      'borrowed-units-cap',
      tr('{label} over budget ({pts} of max {limit} pts)', { label, pts, limit }),
      tr('{label}: {size} allows {limit} pts of {join}.', {
        label,
        size: sizeName(roster),
        limit,
        join: joinNames(borrowed.units),
      }),
    ),
  ]
}
