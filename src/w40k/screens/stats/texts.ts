import { tg } from '@/i18n/content'
import { formatNumberLocal, tr } from '@/i18n/tr'
import { Factions } from '@/theme/factionThemes'
import type { Tally } from '@/w40k/battle/log/stats'

export const factionTitle = (id: string): string => tg(Factions[id]?.name ?? id)

export type WinLossRecord = Pick<Tally, 'games' | 'wins' | 'losses'> & { draws?: number }

/** Number of games with wins, draws and losses: "12g · 7-1-4". Leaves out the draws if they weren't counted. */
export const winLossRecordText = ({ games, wins, draws, losses }: WinLossRecord): string =>
  `${tr('{games}g', { games: formatNumberLocal(games) })} · ${[wins, draws, losses].filter((count) => count !== undefined).join('-')}`

/** "Space Marines · Gladius Task Force" becomes "space-marines-gladius-task-force.txt". */
export function listFileName(name: string): string {
  const plain = name
    .replace(/[^A-Za-z0-9]+/g, '-')
    .replace(/^-|-$/g, '')
    .toLowerCase()
  return `${plain || 'army-list'}.txt`
}
