import { groupBy } from '@/basics/grouping'
import { norm } from '@/basics/names'
import { tg } from '@/i18n/content'
import { tr, trn } from '@/i18n/tr'
import { codexGameOf } from '@/w40k/data/codex'
import { canonDisposition, detachmentObjectives } from '@/w40k/data/missions'
import type { Datasheet, Detachment } from '@/w40k/data/records'
import { rosterEdition } from '@/w40k/data/registry'
import { CRUCIBLE_MAX_PER_ARMY, decodeCrucibleId, isCrucibleId } from '../formats/crucibleIds'
import { isKotc } from '../formats/kotc'
import { kotcIssues } from '../formats/kotcIssues'
import { patrolIssues } from '../formats/patrolIssues'
import { isPatrol, PATROL } from '../formats/patrolLists'
import { patrolForDetachment } from '../formats/patrols'
import { defaultDp, rosterPoints } from '../loadout/points'
import { memoByRecord } from '../memo'
import { playOf } from '../play'
import type { Roster, RosterUnit, ValidationIssue } from '../records'
import { unitData } from '../unitData'
import { allyContext, datasheetMax, ownContext, titanicCharacters } from './addLimits'
import { alliedIssues, borrowedUnitCapIssues, detachmentAllyIssues, summonedIssues } from './allyIssues'
import { attachmentIssues, enhancementIssues } from './cardIssues'
import { error, once, shown, warning } from './findings'
import {
  armyRuleBanIssues,
  bookChangedIssues,
  detachmentBanIssues,
  patrolCarrierIssues,
  pickOverflowIssues,
  rangedCapIssues,
  tierMakeupIssues,
} from './loadoutIssues'
import { chapterIssues, enhancementDetachments, isOpenPlay, openPlayIssues } from './openPlay'
import { rosterDetachments } from './roles'
import { detachmentDpUsed, rosterBattleSize, sizeName } from './sizes'
import { splitIssues } from './split'
import {
  armyExclusions,
  datasheetBans,
  liftedMaxCopies,
  phrasesOfFaction,
  requiresWarlord,
  subjectNamesUnit,
  subjectTokens,
} from './warlord'

// ---- Points ----

function pointsIssues(roster: Roster): ValidationIssue[] {
  const used = rosterPoints(roster)
  const { pointsLimit } = roster
  if (used <= pointsLimit) return []
  return [
    error(
      'points-over',
      tr('Over points limit by {v}', { v: used - pointsLimit }),
      tr('{used} / {pointsLimit} pts', { used, pointsLimit }),
    ),
  ]
}

function unpublishedPointsIssues(roster: Roster): ValidationIssue[] {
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
          join: once(cards.map((card) => card.name)).join(', '),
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
          { join: once(units.map((unit) => unit.name)).join(', ') },
        ),
      ),
    )
  }
  return issues
}

// ---- Detachments ----

function budgetIssues(roster: Roster, chosen: readonly Detachment[]): ValidationIssue[] {
  const issues: ValidationIssue[] = []
  const dpUsed = detachmentDpUsed(roster)
  const dpCap = defaultDp(roster.pointsLimit)
  if (dpUsed > dpCap) {
    issues.push(
      error(
        'det-dp',
        tr('Detachments cost {dpUsed} DP, over the {dpCap} DP budget', { dpUsed, dpCap }),
        trn(
          dpCap,
          '{size} allows {n} Detachment Point; {join} costs {dpUsed}.',
          '{size} allows {n} Detachment Points; {join} costs {dpUsed}.',
          { size: sizeName(roster), join: shown(roster.detachmentNames, ' & '), dpUsed },
        ),
      ),
    )
  }
  for (const [tag, sharing] of groupBy(chosen, (detachment) => detachment.tag)) {
    if (sharing.length < 2) continue
    const names = sharing.map((detachment) => detachment.name)
    issues.push(
      error(
        `det-tag-${tag}`,
        tr("Detachments can't be combined ({tag})", { tag }),
        tr('{join} both carry the {tag} tag, so pick only one.', { join: shown(names, ' & '), tag }),
      ),
    )
  }
  return issues
}

function detachmentIssues(roster: Roster): ValidationIssue[] {
  const { detachments: picking, findings } = playOf(roster)
  const names = roster.detachmentNames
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
  if (names.length > 1) {
    const several = findings.severalDetachments?.(names)
    if (several) issues.push(several)
    else if (!picking.single) issues.push(...budgetIssues(roster, chosen))
  }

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

// ---- The Warlord ----

function warlordIssues(roster: Roster): ValidationIssue[] {
  const { units, detachmentNames } = roster
  const issues: ValidationIssue[] = []
  const nameOf = (datasheet: Datasheet | undefined) => (datasheet ? tg(datasheet.name) : tr('This unit'))
  const warlords = units.filter((unit) => unit.warlord)
  if (units.length && !warlords.length) {
    issues.push(
      warning('no-warlord', tr('No Warlord chosen'), tr('Designate one Character as your Warlord.')),
    )
  }
  for (const unit of warlords) {
    const datasheet = unitData(roster, unit)
    const { warlord: banned, reason = '' } = datasheetBans(detachmentNames, datasheet, rosterEdition(roster))
    if (!banned) continue
    issues.push(
      error(
        'illegal-warlord',
        tr('{v} cannot be your Warlord', { v: nameOf(datasheet) }),
        tr('{reason} forbids it. Designate a different Character.', { reason: tg(reason) }),
      ),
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
  issues.push(
    demanding.length === 1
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
        ),
  )
  return issues
}

// ---- Copies ----

/** Copies of a name that its card limits, and pairs that a card forbids. */
function namedCopyIssues(roster: Roster): ValidationIssue[] {
  const entries = roster.units.map((unit) => ({ unit, datasheet: unitData(roster, unit) }))
  const groups = groupBy(
    entries.filter(({ unit }) => !unit.alliedFactionId),
    ({ unit, datasheet }) => norm(datasheet?.name ?? unit.name),
  )
  const issues: ValidationIssue[] = []
  const told = new Set<string>()
  const forbid = (keys: [string, string], names: { name: string; v: string }, reason = '') => {
    const pair = keys.sort().join('|')
    if (told.has(pair)) return
    told.add(pair)
    issues.push(
      error(
        `exclusive-${pair}`,
        tr('{name} and {v} cannot both be in your army', { name: tg(names.name), v: tg(names.v) }),
        tr('{reason} forbids the pair. Drop one of them.', { reason: tg(reason) }),
      ),
    )
  }
  for (const [key, group] of groups) {
    const datasheet = group[0]?.datasheet
    const { notWith, notWithKinds, reason } = armyExclusions(datasheet)
    if (!datasheet) continue
    const cap = liftedMaxCopies(roster, datasheet)
    if (cap !== undefined && group.length > cap) {
      const values = { reason: tg(reason ?? ''), cap, entriesCount: group.length }
      issues.push(
        error(
          `too-many-${key}`,
          trn(cap, 'Only one {name} is allowed', 'Only {n} {name} are allowed', { name: tg(datasheet.name) }),
          cap === 1
            ? tr('{reason} limits your army to a single one, and this list has {entriesCount}.', values)
            : tr('The selected detachment allows up to {cap}, and this list has {entriesCount}.', values),
        ),
      )
    }
    for (const excluded of notWith) {
      const other = groups.get(norm(excluded))
      const v = other?.[0]?.datasheet?.name ?? excluded
      if (other) forbid([key, norm(excluded)], { name: datasheet.name, v }, reason)
    }
    for (const { phrase, except } of notWithKinds) {
      for (const { unit, datasheet: other } of entries) {
        const otherKey = norm(other?.name ?? '')
        if (!other || !otherKey || otherKey === key) continue
        const factionId = unit.alliedFactionId ?? roster.factionId
        const tokens = subjectTokens(other, phrasesOfFaction(rosterEdition(roster), factionId))
        if (!subjectNamesUnit(phrase, tokens) || (except && subjectNamesUnit(except, tokens))) continue
        forbid([key, otherKey], { name: datasheet.name, v: other.name }, reason)
      }
    }
  }
  return issues
}

const datasheetKey = (unit: RosterUnit): string => `${unit.alliedFactionId ?? '_'}|${unit.unitId}`

/** In King of the Colosseum all characters of one archetype are copies of each other. */
const kotcDatasheetKey = (unit: RosterUnit): string => {
  const build = decodeCrucibleId(unit.unitId)
  return build ? `${unit.alliedFactionId ?? '_'}|crucible:${build.archetype}` : datasheetKey(unit)
}

function copyIssues(roster: Roster): ValidationIssue[] {
  const kotc = isKotc(roster)
  const counted = kotc ? roster.units : roster.units.filter((unit) => !unit.alliedFactionId)
  const issues: ValidationIssue[] = []
  for (const [key, group] of groupBy(counted, kotc ? kotcDatasheetKey : datasheetKey)) {
    const first = group[0] as RosterUnit
    const ally = first.alliedFactionId
    const datasheet = unitData(roster, first)
    const max = datasheetMax(datasheet, ally ? allyContext(roster, ally) : ownContext(roster))
    if (group.length <= max) continue
    const unit = tg(first.name)
    const id = `count-${key}`
    if (kotc) {
      const message =
        max === 1
          ? tr('{unit}: one per army in King of the Colosseum', { unit })
          : tr('{unit}: two per army in King of the Colosseum', { unit })
      const detail = tr('This list has {n}.', { n: group.length })
      issues.push(error(id, message, ally ? `${detail} ${tr('Allied units count too.')}` : detail))
    } else {
      issues.push(
        error(
          id,
          tr('Too many {name} ({groupCount} of max {max})', { name: unit, groupCount: group.length, max }),
          max === 1
            ? tr('Epic Heroes are limited to 1 per army.')
            : tr('{size}: max {max} of this datasheet.', { size: sizeName(roster), max }),
        ),
      )
    }
  }
  const { titanicCharacters: max } = rosterBattleSize(roster)
  const titans = max === undefined ? [] : titanicCharacters(roster)
  if (max !== undefined && titans.length > max) {
    issues.push(
      error(
        'titanic-characters',
        tr('Too many Titanic Characters ({count} of max {max})', { count: titans.length, max }),
        tr('{size} allows one TITANIC CHARACTER: {join}.', {
          size: sizeName(roster),
          join: shown(titans.map((unit) => unit.name)),
        }),
      ),
    )
  }
  return issues
}

// ---- Printings, Crucible characters, Legends ----

const NAMES_SHOWN = 4

function printingIssues(roster: Roster): ValidationIssue[] {
  const namesOf = (game: 'current' | 'codex') =>
    once(
      roster.units
        .filter((unit) => {
          const datasheet = unitData(roster, unit)
          return datasheet && codexGameOf(datasheet) === game
        })
        .map((unit) => unit.name),
    )
  const [current, codex] = [namesOf('current'), namesOf('codex')]
  if (!current.length || !codex.length) return []
  const some = (names: readonly string[]) =>
    names.slice(0, NAMES_SHOWN).join(', ') +
    (names.length > NAMES_SHOWN ? tr(' and {n} more', { n: names.length - NAMES_SHOWN }) : '')
  return [
    warning(
      'codex-mixed',
      tr('List mixes the current and the codex printings'),
      tr(
        'Current: {current}. Codex: {codex}. A list plays one game: leaders join, and detachment rules and stratagems reach, only the sheets of their own printing.',
        { current: some(current), codex: some(codex) },
      ),
    ),
  ]
}

function crucibleIssues(roster: Roster): ValidationIssue[] {
  const characters = roster.units.filter((unit) => isCrucibleId(unit.unitId))
  const issues: ValidationIssue[] = []
  if (characters.length > CRUCIBLE_MAX_PER_ARMY) {
    issues.push(
      error(
        'crucible-max',
        tr(
          '{crucibleCount} Crucible characters, more than the {CRUCIBLE_MAX_PER_ARMY} an army has room for',
          {
            crucibleCount: characters.length,
            CRUCIBLE_MAX_PER_ARMY,
          },
        ),
        characters.map((unit) => unit.name).join(', '),
      ),
    )
  }
  for (const unit of characters) {
    // A character has a datasheet as long as the data holds its archetype.
    if (unitData(roster, unit)) continue
    issues.push(
      error(
        `crucible-lost-${unit.uid}`,
        tr('{name}: this Crucible character can no longer be built', { name: tg(unit.name) }),
        tr('Its archetype is not in the current data. Rebuild it from the Crucible section.'),
      ),
    )
  }
  return issues
}

function legendsIssues(roster: Roster): ValidationIssue[] {
  const legendsCount = roster.units.filter((unit) => unitData(roster, unit)?.legends).length
  if (!legendsCount) return []
  return [
    warning(
      'legends',
      legendsCount === 1
        ? tr('List contains a Legends unit')
        : tr('List contains {legendsCount} Legends units', { legendsCount }),
      tr('Legends datasheets aren’t used in matched play.'),
    ),
  ]
}

// ---- The judge ----

/** The order in which a list's findings stand. */
const CHECKS: readonly ((roster: Roster) => ValidationIssue[])[] = [
  pointsIssues,
  detachmentIssues,
  warlordIssues,
  namedCopyIssues,
  enhancementIssues,
  unpublishedPointsIssues,
  copyIssues,
  attachmentIssues,
  alliedIssues,
  summonedIssues,
  detachmentAllyIssues,
  detachmentBanIssues,
  armyRuleBanIssues,
  chapterIssues,
  borrowedUnitCapIssues,
  (roster) => bookChangedIssues(roster),
  tierMakeupIssues,
  rangedCapIssues,
  pickOverflowIssues,
  splitIssues,
  printingIssues,
  crucibleIssues,
  (roster) => kotcIssues(roster),
  legendsIssues,
]

/** All findings of a list, in a fixed order; the same finding always has the same id. */
export const validateRoster: (roster: Roster) => readonly ValidationIssue[] = memoByRecord(
  (roster: Roster) => {
    if (isPatrol(roster)) return [...patrolIssues(roster), ...patrolCarrierIssues(roster)]
    const issues = CHECKS.flatMap((check) => check(roster))
    return isOpenPlay(roster) ? openPlayIssues(issues) : issues
  },
)

export const rosterBlockers = (roster: Roster): ValidationIssue[] =>
  validateRoster(roster).filter((issue) => issue.severity === 'error')
