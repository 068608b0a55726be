import { useCallback } from 'react'
import { beginNeed } from '@/w40k/battle/setup/readiness'
import { useLinkedSetup } from './room/RoomProvider'
import { useSetupStore } from './SetupProvider'
import { useStartBattle } from './useStartBattle'

/** Begins the battle; at a linked table the other player confirms it first. */
export function useProposeOrStartBattle(): () => void {
  const { data } = useSetupStore()
  const { beginnings } = useLinkedSetup()
  const start = useStartBattle()
  return useCallback(() => {
    const setup = data.getState()
    if (beginNeed(setup)) return
    if (setup.choices.linkedCode) beginnings.propose()
    else start()
  }, [data, beginnings, start])
}
