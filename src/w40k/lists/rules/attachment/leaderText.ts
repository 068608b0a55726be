import { norm } from '@/basics/names'
import { trk } from '@/i18n/tr'

export const LEADER_HEADING = trk('This model can lead any one of these units:')

/** The Leader text with its printed list replaced by `targets`. */
export function leaderTextFor(
  text: string | undefined,
  targets: { names: readonly string[]; phrases: readonly string[] },
): string {
  const lines = (text ?? '').split('\n')
  const bullets = lines.map((line) => /^\s*[•▪■-]/.test(line))
  const first = bullets.indexOf(true)
  const last = bullets.lastIndexOf(true)
  let heading = (first < 0 ? lines : lines.slice(0, first)).join('\n').trim()
  if (!heading) heading = LEADER_HEADING
  else if (first < 0 && !heading.endsWith(':')) heading += `\n${LEADER_HEADING}`
  const tail =
    first < 0
      ? ''
      : lines
          .slice(last + 1)
          .join('\n')
          .trim()
  const entries = [...targets.names, ...targets.phrases].map((entry) => `• ${entry}`)
  return [heading, ...entries, ...(tail ? [tail] : [])].join('\n')
}

const listBullet = (line: string | undefined) => line !== undefined && /^[•▪■]\s/.test(line)

/** The Leader text of a character that is already attached: without the list of units. */
export function settledAttachText(text: string | undefined): string {
  const lines = (text ?? '').split('\n')
  return lines
    .filter((line, at) => !listBullet(line) && !(line.trim().endsWith(':') && listBullet(lines[at + 1])))
    .join('\n')
    .trim()
}

const STANDARD_SENTENCE =
  /This (?:CHARACTER )?unit can be attached to one eligible Bodyguard unit[;,]? together they form an Attached unit that is treated as a single unit for rules purposes\.?/gi

/** The part of a Leader or Support text that remains without the standard sentence and the list of units. */
export function canLeadNoteText(text: string | undefined): string {
  return settledAttachText(text)
    .replace(STANDARD_SENTENCE, '')
    .split('\n')
    .map((line) => line.trim())
    .filter(Boolean)
    .join('\n')
}

export const isAttachRow = (abilityName: string): boolean => /^(?:leader|support)$/.test(norm(abilityName))
