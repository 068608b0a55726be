import type { GameResult } from '@/basics/gameResult'
import { newId } from '@/basics/ids'
import { tr, trc, trn } from '@/i18n/tr'
import { factionName } from '../data/factions'
import { roleName } from '../data/fighters'
import type { NecroFighter, NecroGang } from '../lists/records'

export const fightersText = (n: number): string => trn(n, '{n} fighter', '{n} fighters')

/** "House Escher · 8 fighters" */
export const gangCaption = ({ factionId, fighters }: NecroGang): string =>
  `${tr(factionName(factionId))} · ${fightersText(fighters.length)}`

/** "Death Maiden · Champion"; a type that says the role already stands alone. */
export function fighterCaption({ type, role }: NecroFighter): string {
  const english = roleName(role)
  const says = type.trim().toLowerCase() === english.toLowerCase()
  return [type, says ? '' : tr(english)].filter(Boolean).join(' · ')
}

export const creditsText = (credits: number): string => tr('{credits} credits', { credits })

export const resultName = (result: GameResult): string =>
  ({ win: trc('result', 'Won'), draw: trc('result', 'Drawn'), loss: trc('result', 'Lost') })[result]

/** Of a new entry in a gang's log. */
export const newEntry = () => ({ id: newId('ev'), at: new Date().toISOString() })
