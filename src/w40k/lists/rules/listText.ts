/*
 * Writes a roster as plain text: a header, the units by section, units that may be added in
 * battle, and a footer. rosterToText picks a ListVoice once and passes it down, so wording and
 * names stay in one language throughout. sectionLines groups the attached units, clusterLines lays
 * out each group, and unitLine writes a single unit. A Combat Patrol box changes the result in
 * several places: points, prices and the limit are left out.
 */
import { groupBy } from '@/basics/grouping'
import { type ListVoice, labelled, listSizeName, listVoice } from '@/i18n/listWords'
import { webService } from '@/platform/webService'
import { canonDisposition } from '@/w40k/data/missions'
import type { Datasheet } from '@/w40k/data/records'
import { PATROL, rosterPatrol } from '../formats/patrolLists'
import { sectionRank } from '../listItems'
import { rosterPoints, unitPointsInRoster } from '../loadout/points'
import { modelsFielded } from '../loadout/unitSizes'
import type { Roster, RosterUnit } from '../records'
import { unitData } from '../unitData'
import { attachRoleOf, bodyguardOf, clusterByAttachment } from './attachment/attachment'
import { unitDetailLines } from './loadoutText'
import { isOpenPlay } from './openPlay'
import { rosterRole } from './roles'
import { detachmentPointsLabel, gameSizeName, validationSummary } from './sizes'
import { validateRoster } from './validate'

const RULE_LINE = '─'.repeat(30)
const DOT = ' · '
/**
 * No-break spaces keep the indent where runs of ordinary spaces are collapsed, as in HTML.
 */
const STEP = '\u00a0'.repeat(3)

/** A unit that the list can create during a battle, and what creates it. */
export interface UnitAddedInBattle {
  data: Pick<Datasheet, 'name'>
  /**
   * `kind` decides which field holds the name to show.
   */
  sources: readonly ({ kind: 'unit'; name: string } | { kind: 'detachment'; detachment: string })[]
}

export interface ListTextOptions {
  /** In the language of the game data instead of English. */
  localized?: boolean
  player?: string
  addedInBattle?: readonly UnitAddedInBattle[]
}

/**
 * A unit that isn't attached to another is never marked as support, whatever its role could be.
 */
const supports = (roster: Roster, unit: RosterUnit) =>
  Boolean(unit.attachedToUid) && attachRoleOf(roster, unit) === 'Support'

function unitLine(roster: Roster, unit: RosterUnit, voice: ListVoice): string {
  const datasheet = unitData(roster, unit)
  const size = datasheet?.pricing[unit.tierIndex]?.models
  // Without a datasheet or a matching price tier the size is unknown and counts as 1, so unitLine
  // shows no "×" number.
  const models = size === undefined ? 1 : modelsFielded(datasheet, unit, size)
  const price = rosterPatrol(roster) ? '' : ` (${unitPointsInRoster(roster, unit)} ${voice.word('pts')})`
  const marks = [
    ...(unit.warlord ? [voice.word('Warlord')] : []),
    ...(unit.alliedFactionId ? [voice.word('Allied')] : []),
    ...(supports(roster, unit) ? [voice.word('Support')] : []),
  ]
  return [`${voice.name(unit.name)}${models > 1 ? ` ×${models}` : ''}${price}`, ...marks].join(DOT)
}

/** The lines of an attached unit: the characters first, then the unit that they lead, indented. */
function clusterLines(roster: Roster, cluster: readonly RosterUnit[], voice: ListVoice): string[] {
  // The unit at the bottom of the group is the last in the cluster, and the ones above it are its
  // leaders. A cluster must not be empty; a unit on its own has no leaders and gets neither indent
  // nor prefix.
  const anchor = cluster.at(-1) as RosterUnit
  const leaders = cluster.slice(0, -1)
  const details = (unit: RosterUnit, indent: string) =>
    unitDetailLines(roster, unit, voice).map((line) => `${indent}${STEP}· ${line}`)
  const leadLabel = (supporting: boolean) => labelled(voice, supporting ? 'Supports' : 'Leads')
  const lines = leaders.flatMap((leader) => {
    const led = bodyguardOf(roster, leader)
    // A leader may be attached to another leader. The "└" line would then name the wrong unit for
    // it, so it gets a line of its own.
    const elsewhere = led && led.uid !== anchor.uid
    return [
      unitLine(roster, leader, voice),
      ...details(leader, ''),
      ...(elsewhere ? [`${STEP}· ${leadLabel(supports(roster, leader))} ${voice.name(led.name)}`] : []),
    ]
  })
  const indent = leaders.length ? STEP : ''
  // The label is "Supports" only if every leader is a supporting one; a single ordinary leader
  // makes it "Leads". The length is tested first because `every` is true for an empty array.
  const prefix = leaders.length ? `└ ${leadLabel(leaders.every((leader) => supports(roster, leader)))} ` : ''
  return [...lines, indent + prefix + unitLine(roster, anchor, voice), ...details(anchor, indent)]
}

/**
 * Capitals depend on the language: Turkish, for example, turns "i" into "İ".
 */
const capitals = (text: string, voice: ListVoice) => text.toLocaleUpperCase(voice.lang)

function sectionLines(roster: Roster, voice: ListVoice): string[] {
  // The role of the last unit decides the section, so a Captain attached to a Battleline squad is
  // listed under Battleline, not under characters.
  const sections = groupBy(clusterByAttachment(roster, roster.units), (cluster) =>
    rosterRole(roster, cluster.at(-1) as RosterUnit),
  )
  // The sort is stable, so sections of equal rank keep the order in which they first occur. An
  // empty line separates groups, but none follows the heading, as `at` is 0 there.
  return [...sections]
    .sort(([a], [b]) => sectionRank(a) - sectionRank(b))
    .flatMap(([role, clusters]) => [
      '',
      capitals(voice.name(role), voice),
      ...clusters.flatMap((cluster, at) => [...(at ? [''] : []), ...clusterLines(roster, cluster, voice)]),
    ])
}

function addedLines(added: readonly UnitAddedInBattle[], voice: ListVoice): string[] {
  // Without such units the heading is left out as well.
  if (!added.length) return []
  const lines = added.map(({ data, sources }) => {
    const names = sources.map((source) =>
      voice.name(source.kind === 'unit' ? source.name : source.detachment),
    )
    // The names are inserted by a function because `replace` gives "$" a special meaning in a
    // replacement string.
    return (
      voice.name(data.name) + DOT + voice.word('From {sources}').replace('{sources}', () => names.join(', '))
    )
  })
  return ['', capitals(voice.word('Added In Battle'), voice), ...lines]
}

function legality(roster: Roster, voice: ListVoice): string {
  const { status, errors, warnings } = validationSummary(validateRoster(roster))
  // Errors and warnings are counted together: one of each gives 2 issues.
  return status === 'ok'
    ? `✓ ${voice.word('Legal')}`
    : `⚠ ${voice.count('issues', errors.length + warnings.length)}`
}

/** The list as plain text, in the app's own layout. */
export function rosterToText(
  roster: Roster,
  { localized = false, player, addedInBattle = [] }: ListTextOptions = {},
): string {
  const voice = listVoice(localized)
  const { name } = voice
  const pts = voice.word('pts')
  const box = rosterPatrol(roster)
  const size = box
    ? `${listSizeName(voice, PATROL.name)}: ${name(box.name)}`
    : listSizeName(voice, gameSizeName(roster))
  // Open Play is mentioned only beside a points limit, so never for a box.
  const limit = box ? '' : ` (${roster.pointsLimit} ${pts})${isOpenPlay(roster) ? `${DOT}Open Play` : ''}`
  const units = voice.count('units', roster.units.length)
  const total = `${rosterPoints(roster)} / ${roster.pointsLimit} ${pts}`
  // A disposition that canonDisposition doesn't know is shown as it is stored.
  const disposition = canonDisposition(roster.disposition) ?? roster.disposition
  const dp = detachmentPointsLabel(roster)
  // A null label means that there are no detachment points to show, and the "DP" part is dropped
  // with it.
  const worth = box ? [units] : [total, ...(dp === null ? [] : [`${dp} DP`])]
  // Optional lines are spread from arrays that may be empty, so a missing player or disposition
  // leaves no blank line behind.
  return [
    roster.name,
    ...(player ? [player] : []),
    RULE_LINE,
    `${labelled(voice, 'Faction')} ${name(roster.factionName)}`,
    ...(roster.detachmentNames.length
      ? [`${labelled(voice, 'Detachment')} ${roster.detachmentNames.map(name).join(', ')}`]
      : []),
    `${labelled(voice, 'Battle Size')} ${size}${limit}`,
    `${labelled(voice, 'Total')} ${[...worth, legality(roster, voice)].join(DOT)}`,
    ...(disposition ? [`${labelled(voice, 'Disposition')} ${name(disposition)}`] : []),
    ...(roster.battleReady ? [voice.word('Battle Ready')] : []),
    ...sectionLines(roster, voice),
    ...addedLines(addedInBattle, voice),
    '',
    RULE_LINE,
    [...(box ? [] : [total]), units, size].join(DOT),
    [voice.word('Built with Quorvel'), ...(webService ? [webService] : [])].join(DOT),
  ].join('\n')
}
