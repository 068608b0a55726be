import { useLocalSearchParams, useNavigation } from 'expo-router'
import { useDeferredValue, useRef, useState } from 'react'
import { usePageEffect } from '@/ui/pageOpening'

/** What the address says; what is no number stands for the round being played. */
export const viewedRound = (param: string | undefined, round: number): number =>
  Math.min(round, Math.max(1, Number(param) || round))

/** The round that the page shows. It lies in the address too, and follows the battle into each new round. */
export function useViewedRound(round: number): [viewed: number, show: (round: number) => void] {
  const { n } = useLocalSearchParams<{ n: string }>()
  const navigation = useNavigation<{ setParams(params: { n: string }): void }>()
  const [viewed, show] = useState(() => viewedRound(n, round))
  const [seen, setSeen] = useState({ n, round })
  /** What the router was told last. By the time it answers, the player may have gone on to another round. */
  const told = useRef(n)
  if (n !== seen.n || round !== seen.round) {
    setSeen({ n, round })
    if (n !== seen.n && n !== told.current) show(viewedRound(n, round))
    else if (round > seen.round || viewed > round) show(round)
  }
  // The router draws its layers anew for each address. It hears of a round that has been painted.
  const painted = useDeferredValue(viewed)
  usePageEffect(() => {
    if (painted !== viewed) return
    told.current = String(viewed)
    if (n !== told.current) navigation.setParams({ n: told.current })
  }, [painted, viewed, n, navigation])
  return [viewed, show]
}
