import { Redirect } from 'expo-router'
import { useBattles } from '@/w40k/battle/BattlesProvider'

/** Redirects to the running battle, or to the setup of a new one if there is none. */
export function TrackRedirect() {
  const { loaded, round } = useBattles(({ loaded, session }) => ({ loaded, round: session?.round }))
  if (round !== undefined)
    return <Redirect href={{ pathname: '/battle/round/[n]', params: { n: String(round) } }} />
  return loaded ? <Redirect href="/battle/start" /> : null
}
