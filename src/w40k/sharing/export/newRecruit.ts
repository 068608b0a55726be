/*
 * Writes a roster as English text in New Recruit's layout: a header, then the characters, then the
 * other units. The characters are numbered before anything is written, because the header and the
 * attachment lines refer to them by these tags. Tags and attachments are looked up by row object,
 * so all helpers must work on rows of the same ExportedArmy; a second row made for the same unit
 * would not be found.
 */
import { groupBy } from '@/basics/grouping'
import type { Roster } from '@/w40k/lists/records'
import { attachRoleOf } from '@/w40k/lists/rules/attachment/attachment'
import {
  type ExportedArmy,
  type ExportRow,
  englishGameSize,
  exportedArmy,
  withAsciiTimesSign,
} from './exportedArmy'

/** The number of each character ("Char1"), by which other lines refer to it. */
type Tags = ReadonlyMap<ExportRow, string>

const tagged = (tags: Tags, row: ExportRow) => (tags.has(row) ? `${tags.get(row)}: ${row.name}` : row.name)
/**
 * Gives "Char1: Captain" for a unit with a tag, and "3x Name" with its model count for one
 * without.
 */
const reference = (tags: Tags, row: ExportRow) =>
  tags.has(row) ? tagged(tags, row) : `${row.models}x ${row.name}`

function header({ roster, box, total, disposition, rows }: ExportedArmy, tags: Tags): string[] {
  const warlord = rows.find((row) => row.warlord)
  return [
    `+ FACTION KEYWORD: ${roster.factionName}`,
    `+ DETACHMENT: ${roster.detachmentNames.join(', ')}`,
    ...(box ? [] : [`+ TOTAL ARMY POINTS: ${total}pts`]),
    `+ BATTLE SIZE: ${englishGameSize(roster)}`,
    ...(disposition ? [`+ FORCE DISPOSITION: ${disposition}`] : []),
    ...(warlord ? [`+ WARLORD: ${tagged(tags, warlord)}`] : []),
    ...rows.flatMap((row) => (row.pick ? [`+ ENHANCEMENT: ${row.pick} (on ${tagged(tags, row)})`] : [])),
    `+ NUMBER OF UNITS: ${rows.length}`,
  ]
}

function attachLines({ roster, families }: ExportedArmy, row: ExportRow, tags: Tags): string[] {
  // Only the anchor of a family finds leaders here. For a leader's own row or a single unit the
  // list is empty, and both lines are left out.
  const leaders = families.find(({ anchor }) => anchor === row)?.leaders ?? []
  const supports = ({ ru }: ExportRow) => attachRoleOf(roster, ru) === 'Support'
  const line = (label: string, rows: ExportRow[]) =>
    rows.length ? [`${label}: ${rows.map((leader) => reference(tags, leader)).join(', ')}`] : []
  return [
    ...line(
      'Led by',
      leaders.filter((leader) => !supports(leader)),
    ),
    ...line('Supported by', leaders.filter(supports)),
  ]
}

/** Groups the gear by its count, the largest first: "2 with Plasma Pistol, Chainsword". */
export function gearByCount(gear: readonly string[]): string[] {
  const items = gear.map((item) => {
    // "2× Plasma Pistol" gives count 2 and the bare name. An item without a leading count does not
    // match, so the defaults apply: count 1 and the whole item as its name.
    const [, count = '1', name = item] = /^(\d+)[x×]\s*(.*)$/.exec(item) ?? []
    return { count: Number(count), name }
  })
  return [...groupBy(items, ({ count }) => count)]
    .sort(([a], [b]) => b - a)
    .map(([count, same]) => `${count} with ${same.map(({ name }) => name).join(', ')}`)
}

/** The list in New Recruit's layout, which most tournaments ask for. */
export function newRecruitText(roster: Roster): string {
  const army = exportedArmy(roster)
  // Takes text instead of a number so that an Enhancement can show its plus sign, as in " (+25
  // pts)".
  const price = (text: string) => (army.box ? '' : ` (${text} pts)`)
  const characters = army.rows.filter(({ role }) => role === 'Character' || role === 'Epic Hero')
  // Counts characters, not list positions: Captain, Squad, Librarian gives Char1 to the Captain
  // and Char2 to the Librarian.
  const tags: Tags = new Map(characters.map((row, at) => [row, `Char${at + 1}`]))
  const others = army.rows.filter((row) => !tags.has(row))
  const closing = (row: ExportRow) => [
    ...(row.pick ? [`Enhancement: ${row.pick}${price(`+${row.pickPoints}`)}`] : []),
    ...attachLines(army, row, tags),
  ]

  const characterBlocks = characters.flatMap((row) => {
    // A count of one is dropped for characters: "1× Bolt Pistol" becomes "Bolt Pistol", while "2×
    // Bolt Pistol" becomes "2x Bolt Pistol".
    const extras = [
      ...(row.warlord ? ['Warlord'] : []),
      ...row.gear.map((item) => withAsciiTimesSign(item).replace(/^1x\s*/, '')),
    ]
    const head = `${tags.get(row)}: 1x ${row.name}${price(`${row.points}`)}`
    // The extras follow the head after a colon, as in "Char1: 1x Captain (80 pts): Warlord, Bolt
    // Pistol". The empty string at the end separates this block from the next.
    return [[head, ...(extras.length ? [extras.join(', ')] : [])].join(': '), ...closing(row), '']
  })
  const otherBlocks = others.flatMap((row) => [
    `${row.models}x ${row.name}${price(`${row.points}`)}`,
    ...(row.warlord ? ['Warlord'] : []),
    ...closing(row),
    ...gearByCount(row.gear),
    '',
  ])
  // Each block ends with an empty line and each section starts with one, so two meet between the
  // sections. The replacement reduces them to one, and the trim removes the last.
  return [
    ...header(army, tags),
    ...(characters.length ? ['', 'CHARACTER', '', ...characterBlocks] : []),
    ...(others.length ? ['', 'OTHER DATASHEETS', '', ...otherBlocks] : []),
  ]
    .join('\n')
    .replace(/\n{3,}/g, '\n\n')
    .trimEnd()
}
