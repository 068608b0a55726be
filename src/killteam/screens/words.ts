import { trn } from '@/i18n/tr'
import { ktTeam } from '../data/teams'
import type { KTRoster } from '../lists/records'

export const operativesText = (n: number): string => trn(n, '{n} operative', '{n} operatives', { n })

/** "Death Korps · 10 operatives" */
export const rosterCaption = ({ teamId, ops }: KTRoster): string =>
  [ktTeam(teamId)?.name, operativesText(ops.length)].filter(Boolean).join(' · ')
