/*
 * Turns a roster into the text of a chosen layout and names the file for it. One constant table
 * lists the layouts, its ids form the format type, and a switch hands the roster to the writer of
 * the chosen id. The Discord layout can also be had as separate messages, and the switch joins
 * those same messages into one string.
 */
import { listVoice } from '@/i18n/listWords'
import { trk } from '@/i18n/tr'
import type { Roster } from '@/w40k/lists/records'
import { rosterToText } from '@/w40k/lists/rules/listText'
import { discordMessages } from './discord'
import { newRecruitText } from './newRecruit'
import { officialAppText } from './officialApp'
import { listForgeText, simpleListText } from './plainLists'
import { rosterXml } from './rosterXml'

/** The layouts in the order in which they are offered. */
export const SHARE_FORMATS = [
  { id: 'quorvel', label: trk('Quorvel'), hint: trk('Full detail, reads well anywhere') },
  { id: 'simple', label: trk('Simple'), hint: trk('Units and their points, nothing else') },
  {
    id: 'discord',
    label: trk('Discord'),
    hint: trk('Fits a Discord message, or comes in parts when the list is long'),
  },
  { id: 'gw', label: trk('Official app'), hint: trk('The official army app’s list format') },
  { id: 'wtc', label: trk('New Recruit (WTC)'), hint: trk('The usual tournament submission format') },
  { id: 'listforge', label: trk('ListForge'), hint: trk('ListForge’s plain-text export') },
  {
    id: 'yellowscribe',
    label: trk('Yellowscribe (.ros)'),
    hint: trk('A roster file that spawns the army in Tabletop Simulator'),
  },
] as const

/**
 * Comes from the table, so a new entry there widens this union. The switch in exportRoster still
 * compiles then, and an id without its own case gets the default layout.
 */
export type ExportFormat = (typeof SHARE_FORMATS)[number]['id']

export interface ExportOptions {
  /** Shown under the name of the list in the app's own layout. */
  player?: string
  /** Whether to write in the language of the game data instead of English. Some formats are always English. */
  localized?: boolean
}

export const discordParts = (roster: Roster, { localized }: ExportOptions = {}): string[] =>
  discordMessages(roster, listVoice(localized))

export function exportRoster(roster: Roster, format: ExportFormat, options: ExportOptions = {}): string {
  switch (format) {
    case 'simple':
      return simpleListText(roster, listVoice(options.localized))
    case 'discord':
      return discordParts(roster, options).join('\n\n')
    case 'gw':
      return officialAppText(roster, listVoice(options.localized))
    case 'wtc':
      return newRecruitText(roster)
    case 'listforge':
      return listForgeText(roster)
    case 'yellowscribe':
      return rosterXml(roster)
    // Serves 'quorvel'. No other branch makes use of player; they read localized at most.
    default:
      return rosterToText(roster, options)
  }
}

export function exportFileName({ name }: Pick<Roster, 'name'>, format: ExportFormat): string {
  // "Élite #1" becomes "lite 1". A name with no permitted characters but spaces is empty after the
  // trim, so the trim has to come before the fallback to "army-list".
  const base = name.replace(/[^A-Za-z0-9_\- ]/g, '').trim() || 'army-list'
  if (format === 'yellowscribe') return `${base}.ros`
  // The format id keeps exports of one list apart: "lite 1.txt" for 'quorvel', "lite 1-gw.txt" for
  // 'gw'.
  return format === 'quorvel' ? `${base}.txt` : `${base}-${format}.txt`
}
