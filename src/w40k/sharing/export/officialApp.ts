/*
 * Writes a roster in the official app's layout, in the language of the given voice. The head comes
 * first, then the attached units in numbered groups, then the single units under headings for
 * their roles. Both kinds of unit go through unitBlock, which adds the "Attached as" line for
 * members of a group. The roster's own name is written as it is, without the voice.
 */
import { type ListVoice, type ListWord, labelled } from '@/i18n/listWords'
import { getFactionData, rosterEdition } from '@/w40k/data/registry'
import { detachmentPicking } from '@/w40k/lists/playRules'
import type { Roster } from '@/w40k/lists/records'
import { attachRoleOf } from '@/w40k/lists/rules/attachment/attachment'
import {
  byRole,
  type ExportedArmy,
  type ExportRow,
  exportedArmy,
  localizedGameSize,
  withAsciiTimesSign,
} from './exportedArmy'

/**
 * Both character roles share a heading, and a role that is not listed goes under 'OTHER
 * DATASHEETS'. roleSections merges equal headings only when they follow each other, so roles that
 * share one must be neighbours in the order of byRole.
 */
const HEADINGS = new Map<string, ListWord>([
  ['Epic Hero', 'CHARACTERS'],
  ['Character', 'CHARACTERS'],
  ['Battleline', 'BATTLELINE'],
  ['Dedicated Transport', 'DEDICATED TRANSPORTS'],
  ['Fortification', 'FORTIFICATIONS'],
  ['Allied', 'ALLIED UNITS'],
])

/**
 * Roles that are named in the brackets of the "Attached as" line. For other roles the brackets
 * stay empty.
 */
const ROLE_WORDS = new Map<string, ListWord>([
  ['Epic Hero', 'Character'],
  ['Character', 'Character'],
  ['Battleline', 'Battleline'],
])

function unitBlock({ box }: ExportedArmy, row: ExportRow, voice: ListVoice, attachedAs?: ListWord): string[] {
  const { word, name, gear, count } = voice
  const role = ROLE_WORDS.get(row.role)
  // The voice gets each gear item with its × sign still in place, and the sign is replaced
  // afterwards, so that the translated text has the "5x" form too.
  const details = [
    ...(row.warlord ? [word('Warlord')] : []),
    ...(row.pick ? [`${labelled(voice, 'Enhancement')} ${name(row.pick)}`] : []),
    // Write the brackets even if they are empty: other tools expect "Attached as: Bodyguard ()".
    ...(attachedAs
      ? [`${labelled(voice, 'Attached as')} ${word(attachedAs)} (${role ? word(role) : ''})`]
      : []),
    ...row.gear.map((item) => withAsciiTimesSign(gear(item))),
  ]
  return [
    `${name(row.name)}${box ? '' : ` (${count('points', row.points)})`}`,
    ...details.map((line) => `  • ${line}`),
  ]
}

function attachedUnits(army: ExportedArmy, voice: ListVoice): string[] {
  if (!army.families.length) return []
  const supports = ({ ru }: ExportRow) => attachRoleOf(army.roster, ru) === 'Support'
  // Leaders come first, then Support units, then the anchor as Bodyguard, however the cluster
  // mixed the first two. The number counts the groups from 1.
  const blocks = army.families.flatMap(({ leaders, anchor }, at) => [
    '',
    `${voice.word('Attached unit')} ${at + 1}`,
    ...leaders.filter((row) => !supports(row)).flatMap((row) => unitBlock(army, row, voice, 'Leader')),
    ...leaders.filter(supports).flatMap((row) => unitBlock(army, row, voice, 'Support')),
    ...unitBlock(army, anchor, voice, 'Bodyguard'),
  ])
  return ['', voice.word('ATTACHED UNITS'), ...blocks]
}

function roleSections(army: ExportedArmy, voice: ListVoice): string[] {
  // Carries the last heading from one role to the next. Epic Hero followed by Character gives
  // CHARACTERS twice, and the second time no new heading opens, so both stand in one section.
  let latest: ListWord | undefined
  return byRole(army.solo).flatMap(([role, rows]) => {
    const heading = HEADINGS.get(role) ?? 'OTHER DATASHEETS'
    const opens = heading !== latest
    latest = heading
    return [
      ...(opens ? ['', voice.word(heading)] : []),
      ...rows.flatMap((row) => ['', ...unitBlock(army, row, voice)]),
    ]
  })
}

function detachmentLines(roster: Roster, voice: ListVoice): string[] {
  // Without data for the faction the list is empty. The detachments are still written, with 0
  // points where points are shown.
  const known = getFactionData(rosterEdition(roster), roster.factionId)?.detachments ?? []
  const { showDp } = detachmentPicking(roster)
  return roster.detachmentNames.map((detachment) => {
    // Matched by exact name. A detachment that is not found, or has no value of its own, counts as
    // 0.
    const points = known.find(({ name }) => name === detachment)?.dp ?? 0
    return voice.name(detachment) + (showDp ? ` (${voice.count('Detachment Points', points)})` : '')
  })
}

/** The list in the layout of the official army app. */
export function officialAppText(roster: Roster, voice: ListVoice): string {
  const army = exportedArmy(roster)
  const { box, total, disposition } = army
  return [
    `${roster.name}${box ? '' : ` (${voice.count('points', total)})`}`,
    '',
    voice.name(roster.factionName),
    ...detachmentLines(roster, voice),
    localizedGameSize(army, voice),
    ...(disposition ? [`${labelled(voice, 'Force Disposition')} ${voice.name(disposition)}`] : []),
    ...attachedUnits(army, voice),
    ...roleSections(army, voice),
  ].join('\n')
}
