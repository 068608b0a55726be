import type { TournamentRunView } from '@/w40k/battle/log/tournamentRuns'
import { TournamentChoice } from '../tournaments/TournamentChoice'
import { useForm } from './useForm'

/** `named`: the tournament for which the form was opened. */
export function TournamentPanel({ named }: { named?: TournamentRunView }) {
  const { form, change } = useForm()
  return (
    <TournamentChoice tag={form.tournament} named={named} onChange={(tournament) => change({ tournament })} />
  )
}
