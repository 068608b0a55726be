/*
 * Turns a roster into text for Discord. The army becomes heading lines and blocks of unit lines,
 * and the blocks are then packed in order into as few messages as this simple filling allows.
 */
import { type ListVoice, labelled } from '@/i18n/listWords'
import type { Roster } from '@/w40k/lists/records'
import { byRole, type ExportedArmy, type ExportRow, exportedArmy, localizedGameSize } from './exportedArmy'

/** The most characters that Discord allows in a message. */
export const DISCORD_LIMIT = 2000
/** Leaves room for the line "(1/3)" at the top of each message. */
const PART_LIMIT = DISCORD_LIMIT - 12

function unitLine({ box }: ExportedArmy, row: ExportRow, voice: ListVoice): string {
  const { name, word, count } = voice
  const label = labelled(voice, row.ru.enhancementName ? 'Enhancement' : 'Upgrade')
  const unit = `${row.models > 1 ? `${row.models}x ` : ''}${name(row.name)}`
  // Two models with an enhancement give "2x Name (80 points) - Enhancement Pick", in the words of
  // the chosen voice. Boxed armies leave out the points.
  return [
    `${unit}${box ? '' : ` (${count('points', row.points)})`}`,
    ...(row.warlord ? [word('Warlord')] : []),
    ...(row.pick ? [`${label} ${name(row.pick)}`] : []),
  ].join(' - ')
}

function headLines(army: ExportedArmy, voice: ListVoice): string[] {
  const { roster, box, total, disposition } = army
  const { name, count } = voice
  const about = [name(roster.factionName), roster.detachmentNames.map(name).join(', ')].filter(Boolean)
  return [
    [`**${roster.name}**`, ...about].join(' - ') + (box ? '' : ` (${count('points', total)})`),
    [localizedGameSize(army, voice), ...(disposition ? [name(disposition)] : [])].join(' - '),
  ]
}

/** The list as one message, or as several numbered ones. Attached units stay in the same message. */
export function discordMessages(roster: Roster, voice: ListVoice): string[] {
  const army = exportedArmy(roster)
  const line = (row: ExportRow) => unitLine(army, row, voice)
  const head = [...headLines(army, voice), '']
  // A block is never split. Leaders come first, and the "+ " line ties the unit they join to them.
  const blocks = [
    ...army.families.map(({ leaders, anchor }) => [...leaders.map(line), `+ ${line(anchor)}`]),
    ...byRole(army.solo).flatMap(([, rows]) => rows.map((row) => [line(row)])),
  ]
  // A single message has no number line, so it may use the full limit.
  const whole = [...head, ...blocks.flat()].join('\n')
  if (whole.length <= DISCORD_LIMIT) return [whole]

  const parts: string[][] = []
  let part = head
  blocks.forEach((block, at) => {
    // With 1900 characters in the part, a block of 100 and a line break make 2001, so a new part
    // starts. The first block always stays with the heading.
    if (at > 0 && [...part, ...block].join('\n').length > PART_LIMIT) {
      parts.push(part)
      part = []
    }
    part = [...part, ...block]
  })
  parts.push(part)
  // Numbered last, because the total is known only now.
  return parts.map((lines, at) => [`(${at + 1}/${parts.length})`, ...lines].join('\n'))
}
