import { useLocalSearchParams, useRouter } from 'expo-router'
import { useCallback, useEffect, useRef } from 'react'

/** What the address says; what is no number stands for the round being played. */
export const viewedRound = (param: string | undefined, round: number): number =>
  Math.min(round, Math.max(1, Number(param) || round))

/** The round that the page shows. It lies in the address, and follows the battle into each new round. */
export function useViewedRound(round: number): [viewed: number, show: (round: number) => void] {
  const { n } = useLocalSearchParams<{ n: string }>()
  const router = useRouter()
  const show = useCallback((next: number) => router.setParams({ n: String(next) }), [router])
  const lastRound = useRef(round)
  useEffect(() => {
    if (round > lastRound.current || Number(n) > round) show(round)
    lastRound.current = round
  }, [round, n, show])
  return [viewedRound(n, round), show]
}
