import { tr, trn } from '@/i18n/tr'
import { ktTeam } from '../data/teams'
import type { KTRoster } from '../lists/records'

export const operativesText = (n: number): string => trn(n, '{n} operative', '{n} operatives', { n })

/** The team and size of a roster, as "Death Korps · 10 operatives". */
export const rosterCaption = ({ teamId, ops }: KTRoster): string =>
  [ktTeam(teamId)?.name, operativesText(ops.length)].filter(Boolean).join(' · ')

/** Shown once all our operatives are expended: their cards show which of them can counteract. */
export const counteractText = (): string =>
  tr(
    'All yours are expended. Between their activations, those with “{counteract}” below can each take a free 1AP action, moving 2" at most, once this turning point.',
    { counteract: tr('Counteract') },
  )

/** Explains how enemy operatives can counteract. Shown once all of them are expended. */
export const theirCounteractText = (alsoConcealed: boolean): string =>
  [
    tr(
      'All theirs are expended. Between your activations they can counteract: one of theirs on Engage takes a free 1AP action, moving 2" at most, each once this turning point.',
    ),
    alsoConcealed && tr('By their rules, some or all of them can do so on Conceal, too.'),
  ]
    .filter(Boolean)
    .join(' ')
