import { Redirect } from 'expo-router'
import { useBattles } from '@/w40k/battle/BattlesProvider'

/** Leads into the running battle, or where there is none to the setup of a new one. */
export function TrackRedirect() {
  const { loaded, round } = useBattles(({ loaded, session }) => ({ loaded, round: session?.round }))
  if (round !== undefined)
    return <Redirect href={{ pathname: '/battle/round/[n]', params: { n: String(round) } }} />
  return loaded ? <Redirect href="/battle/start" /> : null
}
