import { useLocalSearchParams, useNavigation } from 'expo-router'
import { useDeferredValue, useRef, useState } from 'react'
import { usePageEffect } from '@/ui/pageOpening'

/** The round in the address, or the current one if the address has no valid number. */
export const viewedRound = (param: string | undefined, round: number): number =>
  Math.min(round, Math.max(1, Number(param) || round))

/** The round that the page shows. It is also in the address, and follows the battle into each new round. */
export function useViewedRound(round: number): [viewed: number, show: (round: number) => void] {
  const { n } = useLocalSearchParams<{ n: string }>()
  const navigation = useNavigation<{ setParams(params: { n: string }): void }>()
  const [viewed, show] = useState(() => viewedRound(n, round))
  const [seen, setSeen] = useState({ n, round })
  /** The round last sent to the router. By the time it answers, the player may have moved on to another one. */
  const told = useRef(n)
  if (n !== seen.n || round !== seen.round) {
    setSeen({ n, round })
    if (n !== seen.n && n !== told.current) show(viewedRound(n, round))
    else if (round > seen.round || viewed > round) show(round)
  }
  // Changing the address re-renders the router, so show the new round first.
  const painted = useDeferredValue(viewed)
  usePageEffect(() => {
    if (painted !== viewed) return
    told.current = String(viewed)
    if (n !== told.current) navigation.setParams({ n: told.current })
  }, [painted, viewed, n, navigation])
  return [viewed, show]
}
