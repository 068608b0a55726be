import { tg } from '@/i18n/content'
import { tr, trk, trn } from '@/i18n/tr'
import { codexBaseName } from '@/w40k/data/codex'
import { rosterFaction } from '@/w40k/data/registry'
import { unitPointsInRoster } from '../loadout/points'
import { playOf } from '../play'
import type { Roster, RosterUnit, ValidationIssue } from '../records'
import { unitData } from '../unitData'
import {
  AGENT_CATEGORIES,
  agentsCounted,
  bans,
  KNIGHT_ALLY_FACTIONS,
  knightTally,
  ownContext,
  SMALL_KNIGHTS_MAX,
  smallKnightName,
} from './addLimits'
import { allyAdmitsArmy, BORROWED_UNIT_CAPS, SUMMONED_CONTINGENT } from './allies'
import { attachedUnitHasKeyword } from './attachment'
import { error, once, shown, warning } from './findings'
import { type AllyTally, allyCapAt, detachmentAllyRule, detachmentAllyTally } from './listAllies'
import { unitWithChosenKeyword } from './muster'
import { isBattleline } from './roles'
import { rosterBattleSize, sizeName } from './sizes'

const pointsOf = (roster: Roster, units: readonly RosterUnit[]) =>
  units.reduce((sum, unit) => sum + unitPointsInRoster(roster, unit), 0)

// ---- The allies that a faction's family admits ----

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
    const v = agentsCounted(roster, category)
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
      datasheet?.keywords.some((keyword) => keyword.toLowerCase() === god.toLowerCase()),
    )
    const battleline = own.filter((datasheet) =>
      isBattleline(datasheet, roster.detachmentNames, ownContext(roster)),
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
  const { edition, allies } = playOf(roster)
  const ruled = allies.ruleAlone
    ? detachmentAllyRule(roster.factionId, roster.detachmentNames, edition)?.factionId
    : undefined
  const factions = once(roster.units.flatMap(({ alliedFactionId }) => alliedFactionId ?? []))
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

// ---- Own daemons, and units borrowed from kindred factions ----

// These caps follow the sizes of the 11th edition in every list.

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
          join: shown(once(units.map((unit) => unit.name))),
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
  const names = new Set(borrowed.units.map((name) => name.toLowerCase()))
  const units = roster.units.filter(
    (unit) => !unit.alliedFactionId && names.has(unitData(roster, unit)?.name.toLowerCase() ?? ''),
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
        join: shown(borrowed.units),
      }),
    ),
  ]
}

// ---- The allies of the list's ally rule ----

function bannedIssue(roster: Roster, { rule }: AllyTally, detachment: string): ValidationIssue[] {
  const { units = [], except = [] } = rule.bans ?? {}
  const banned = roster.units.flatMap((unit) => {
    const datasheet = unit.alliedFactionId ? undefined : unitData(roster, unit)
    return datasheet && bans(rule.bans, datasheet) ? [datasheet.name] : []
  })
  if (!banned.length) return []
  const values = { rule: tg(rule.label), detachment, units: shown(units), allowed: shown(except) }
  return [
    error(
      'det-ally-banned',
      tr("{detachment} can't include {units}", { detachment, units: shown(once(banned)) }),
      except.length
        ? tr(
            '{rule}: a {detachment} army cannot include {units} or Epic Hero units, except {allowed}.',
            values,
          )
        : tr('{rule}: a {detachment} army cannot include {units} or Epic Hero units.', values),
    ),
  ]
}

function allyPointsIssue(
  { rule, pts, limit, size, ...tally }: AllyTally,
  detachment: string,
): ValidationIssue[] {
  if (pts <= limit) return []
  const { attachedCounted, exempted } = tally
  const sentences = [
    tr('{rule}: {size} allows {limit} pts of these units.', {
      rule: tg(rule.label),
      size: tr(size.name),
      limit,
    }),
    ...(attachedCounted.length
      ? [
          trn(
            attachedCounted.length,
            '{names} counts towards it, being attached to one of them.',
            '{names} count towards it, being attached to one of them.',
            { names: shown(attachedCounted) },
          ),
        ]
      : []),
    ...(exempted.length
      ? [trn(exempted.length, '{names} does not count.', '{names} do not count.', { names: shown(exempted) })]
      : []),
  ]
  return [
    error(
      'det-ally-points',
      tr('{detachment} allies over budget ({pts} of max {limit} pts)', { detachment, pts, limit }),
      sentences.join(' '),
    ),
  ]
}

function allyWarlordIssue(roster: Roster, { rule }: AllyTally, detachment: string): ValidationIssue[] {
  const warlord = roster.units.find((unit) => unit.warlord)
  if (!rule.warlordFromOwnFaction || !warlord?.alliedFactionId) return []
  const own = rosterFaction(roster)?.name ?? tr('your own faction')
  return [
    error(
      'det-ally-warlord',
      tr("{name} can't be your Warlord under {detachment}", { name: tg(warlord.name), detachment }),
      tr('{label}: a {own} model must be your Warlord.', { label: tg(rule.label), own }),
    ),
  ]
}

function allyEnhancementIssues(roster: Roster, tally: AllyTally, detachment: string): ValidationIssue[] {
  const { rule, alliedUids } = tally
  const issues: ValidationIssue[] = []
  const bearers = roster.units.filter((unit) => alliedUids.has(unit.uid) && unit.enhancementName)
  if (rule.enhancementsBanned && bearers.length) {
    issues.push(
      error(
        'det-ally-enhancement',
        tr("{join} can't take an Enhancement under {detachment}", {
          join: shown(bearers.map((unit) => unit.name)),
          detachment,
        }),
        tr('{label}: none of the units it admits can take Enhancements.', { label: tg(rule.label) }),
      ),
    )
  }
  const keyword = rule.enhancementsFromThisDetachmentOnly?.keyword
  if (!keyword) return issues
  const allowed = new Set(
    (rosterFaction(roster)?.detachments ?? [])
      .filter((record) => codexBaseName(record.name) === codexBaseName(rule.detachment))
      .flatMap((record) => [...(record.enhancements ?? []), ...(record.upgrades ?? [])])
      .map((item) => item.name),
  )
  const strange = (name: string | undefined) => name !== undefined && name !== '' && !allowed.has(name)
  const astray = roster.units.filter(
    (unit) =>
      (strange(unit.enhancementName) || strange(unit.upgradeName)) &&
      (alliedUids.has(unit.uid) || (!unit.alliedFactionId && alliedUids.has(unit.attachedToUid ?? ''))) &&
      attachedUnitHasKeyword(roster, unit, keyword),
  )
  if (!astray.length) return issues
  const values = { rule: tg(rule.label), keyword: tg(keyword), detachment }
  return [
    ...issues,
    error(
      'det-ally-enhancement-source',
      tr('{units} can only take an Enhancement from {detachment}', {
        units: shown(astray.map((unit) => unit.name)),
        detachment,
      }),
      tr(
        "{rule}: a {keyword} unit takes its Enhancement from {detachment} alone, never from another of the army's detachments.",
        values,
      ),
    ),
  ]
}

export function detachmentAllyIssues(roster: Roster): ValidationIssue[] {
  const tally = detachmentAllyTally(roster)
  if (!tally) return []
  const { rule, notAdmitted } = tally
  const detachment = tg(rule.detachment)
  const notListed = notAdmitted.length
    ? [
        error(
          'det-ally-not-listed',
          tr("{detachment} doesn't allow {join}", { detachment, join: shown(notAdmitted) }),
          rule.fromArmyRule
            ? tr('{rule} names the only units this army may bring in from another faction.', {
                rule: tg(rule.label),
              })
            : tr('{rule} names the only units this detachment may bring in from another faction.', {
                rule: tg(rule.label),
              }),
        ),
      ]
    : []
  return [
    ...bannedIssue(roster, tally, detachment),
    ...notListed,
    ...allyPointsIssue(tally, detachment),
    ...allyWarlordIssue(roster, tally, detachment),
    ...allyEnhancementIssues(roster, tally, detachment),
  ]
}
