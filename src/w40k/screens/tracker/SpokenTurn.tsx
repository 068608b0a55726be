import { SpokenPlace } from '@/battle/SpokenPlace'
import { tr } from '@/i18n/tr'
import { phaseTitle } from '@/w40k/battle/rules/rows/phaseTexts'
import { useSessionFields } from './useSession'
import { turnTitle, useView } from './view'

/** Says the round that is looked at, and in the one being played whose turn it is. */
export function SpokenTurn({ byPhase = false }: { byPhase?: boolean }) {
  const { viewed, isPast, sides } = useView()
  const { phase, activeTurn } = useSessionFields('phase', 'activeTurn')
  const round = tr('Round {n}', { n: viewed })
  if (isPast) return <SpokenPlace parts={[tr('Round Complete'), round]} />
  const turn = turnTitle(sides, activeTurn)
  return <SpokenPlace parts={byPhase ? [phaseTitle(phase), turn, round] : [turn, round]} />
}
