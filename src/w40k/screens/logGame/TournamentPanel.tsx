import type { TournamentRunView } from '@/w40k/battle/log/tournamentRuns'
import { TournamentChoice } from '../tournaments/TournamentChoice'
import { useGameForm } from './useGameForm'

/** `named`: the tournament for which the form was opened. */
export function TournamentPanel({ named }: { named?: TournamentRunView }) {
  const { form, change } = useGameForm()
  return (
    <TournamentChoice tag={form.tournament} named={named} onChange={(tournament) => change({ tournament })} />
  )
}
