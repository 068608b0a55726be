/*
 * Checks a list for too many copies of a unit and for units that may not serve together, and
 * returns the errors. datasheetLimitIssues applies the caps and exclusions tied to single
 * datasheets and groups units by normalised name. copyLimitIssues applies the limits of the battle
 * size or game type and groups by unit id and allied faction. The two don't depend on each other
 * and can run in any order.
 */
import { groupBy } from '@/basics/grouping'
import { norm } from '@/basics/names'
import { tg } from '@/i18n/content'
import { tr, trn } from '@/i18n/tr'
import { rosterEdition } from '@/w40k/data/registry'
import { decodeCrucibleId } from '../formats/crucibleIds'
import { isKotc } from '../formats/kotc'
import type { Roster, RosterUnit, ValidationIssue } from '../records'
import { unitData } from '../unitData'
import { titanicCharacters } from './addLimits'
import { armyExclusions, liftedMaxCopies } from './cards/cardBans'
import { allyCopyLimitContext, copyLimitContext, datasheetMax } from './copyLimits'
import { error, joinNames } from './findings'
import { subjectNamesUnit, subjectTokens } from './phrases'
import { rosterBattleSize, sizeName } from './sizes'
import { keywordPhrasesOfFaction } from './warlord'

/** Errors for too many copies of a unit whose datasheet limits them, and for pairs that a datasheet forbids. */
export function datasheetLimitIssues(roster: Roster): ValidationIssue[] {
  const entries = roster.units.map((unit) => ({ unit, datasheet: unitData(roster, unit) }))
  // Allies stay out of the groups, so they don't count towards a cap and their own exclusions
  // aren't read. They remain in `entries`, where the exclusions by kind still find them.
  const groups = groupBy(
    entries.filter(({ unit }) => !unit.alliedFactionId),
    ({ unit, datasheet }) => norm(datasheet?.name ?? unit.name),
  )
  const issues: ValidationIssue[] = []
  const told = new Set<string>()
  const forbid = (keys: [string, string], names: { name: string; v: string }, reason = '') => {
    // Sorting gives the pair the same key from either side, so two datasheets that forbid each
    // other cause one error, not two.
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
    // Undefined means no cap. With a cap of 2, two entries pass and a third causes the error.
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
    // Exclusions by name look only at the groups, so an allied unit of that name doesn't trigger
    // them.
    for (const excluded of notWith) {
      const other = groups.get(norm(excluded))
      const v = other?.[0]?.datasheet?.name ?? excluded
      if (other) forbid([key, norm(excluded)], { name: datasheet.name, v }, reason)
    }
    // Exclusions by kind look at every entry, allies included, and read each unit with the
    // keywords of its own faction.
    for (const { phrase, except } of notWithKinds) {
      for (const { unit, datasheet: other } of entries) {
        const otherKey = norm(other?.name ?? '')
        // Units of the same name are skipped, so a datasheet that fits its own phrase doesn't
        // forbid itself.
        if (!other || !otherKey || otherKey === key) continue
        const factionId = unit.alliedFactionId ?? roster.factionId
        const tokens = subjectTokens(other, keywordPhrasesOfFaction(rosterEdition(roster), factionId))
        if (!subjectNamesUnit(phrase, tokens) || (except && subjectNamesUnit(except, tokens))) continue
        forbid([key, otherKey], { name: datasheet.name, v: other.name }, reason)
      }
    }
  }
  return issues
}

/**
 * The "_" stands for the list's own faction, which keeps an ally with the same unit id in a
 * separate group.
 */
const datasheetKey = (unit: RosterUnit): string => `${unit.alliedFactionId ?? '_'}|${unit.unitId}`

/** In King of the Colosseum, Crucible characters of the same archetype count as copies of each other. */
const kotcDatasheetKey = (unit: RosterUnit): string => {
  // Characters with different ids but one archetype share a key, so two of them form a group of
  // two.
  const build = decodeCrucibleId(unit.unitId)
  return build ? `${unit.alliedFactionId ?? '_'}|crucible:${build.archetype}` : datasheetKey(unit)
}

/**
 * Errors for more copies of a datasheet than the battle size or game type allows, and for too many
 * Titanic Characters. Allied units are counted only in King of the Colosseum.
 */
export function copyLimitIssues(roster: Roster): ValidationIssue[] {
  const kotc = isKotc(roster)
  const counted = kotc ? roster.units : roster.units.filter((unit) => !unit.alliedFactionId)
  const issues: ValidationIssue[] = []
  for (const [key, group] of groupBy(counted, kotc ? kotcDatasheetKey : datasheetKey)) {
    const first = group[0] as RosterUnit
    const ally = first.alliedFactionId
    const datasheet = unitData(roster, first)
    // All units in a group share the same allied faction, so the first one can decide which
    // context applies.
    const max = datasheetMax(datasheet, ally ? allyCopyLimitContext(roster, ally) : copyLimitContext(roster))
    if (group.length <= max) continue
    const unit = tg(first.name)
    const id = `count-${key}`
    // The error is attached to the last unit of the group, not to the first.
    const last = group.at(-1)?.uid
    if (kotc) {
      const message =
        max === 1
          ? tr('{unit}: one per army in King of the Colosseum', { unit })
          : tr('{unit}: two per army in King of the Colosseum', { unit })
      const detail = tr('This list has {n}.', { n: group.length })
      issues.push({
        ...error(id, message, ally ? `${detail} ${tr('Allied units count too.')}` : detail),
        uid: last,
      })
    } else {
      issues.push({
        ...error(
          id,
          tr('Too many {name} ({groupCount} of max {max})', { name: unit, groupCount: group.length, max }),
          max === 1
            ? tr('Epic Heroes are limited to 1 per army.')
            : tr('{size}: max {max} of this datasheet.', { size: sizeName(roster), max }),
        ),
        uid: last,
      })
    }
  }
  // Undefined means that this battle size sets no limit, and then the characters aren't collected
  // at all.
  const { titanicCharacters: max } = rosterBattleSize(roster)
  const titans = max === undefined ? [] : titanicCharacters(roster)
  if (max !== undefined && titans.length > max) {
    issues.push(
      error(
        'titanic-characters',
        tr('Too many Titanic Characters ({count} of max {max})', { count: titans.length, max }),
        tr('{size} allows one TITANIC CHARACTER: {join}.', {
          size: sizeName(roster),
          join: joinNames(titans.map((unit) => unit.name)),
        }),
      ),
    )
  }
  return issues
}
