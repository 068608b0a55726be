import { useCallback, useMemo, useRef, useState } from 'react'
import { useStore } from 'zustand'
import { backend } from '@/backend/client'
import { usePageEffect } from '@/ui/pageOpening'
import type { RoomTeam } from '@/w40k/battle/link/messages'
import { createBattleWatcher } from '@/w40k/battle/room/battleWatcher'
import {
  positionOfWatchedBattle,
  type StratagemOrAbility,
  teamActionMessage,
  type WatchedBattle,
  withEditedArmy,
  withReceivedState,
} from '@/w40k/battle/room/watching'
import { endWatchedBattle } from '@/w40k/battle/store/setupDraft'
import type { SharedArmy } from '@/w40k/lists/armyRecord'

/**
 * Follows a doubles battle that a teammate's phone tracks. Requests to use a Stratagem or an ability go to that phone.
 */
export function useWatchedBattle(
  code: string | undefined,
  seat: RoomTeam,
  by: string | undefined,
  army: SharedArmy | undefined,
) {
  const [watched, setWatched] = useState<WatchedBattle>({ ended: false })
  const [watch] = useState(() =>
    createBattleWatcher(backend, {
      onState: (state, { team }) => setWatched((now) => withReceivedState(now, state, team, seat)),
      onArmy: (heard) => setWatched((now) => withEditedArmy(now, heard)),
      onEnd: (isSolo) => setWatched((now) => ({ ...now, ended: true, isSolo })),
    }),
  )
  usePageEffect(() => {
    watch.follow(code)
    return () => watch.follow(undefined)
  }, [watch, code])
  usePageEffect(() => watch.bring(army), [watch, army])
  usePageEffect(() => {
    if (watched.ended && code) endWatchedBattle(code)
  }, [watched.ended, code])

  const position = useMemo(() => positionOfWatchedBattle(watched), [watched])
  const moment = position && [position.round, position.phase, position.ourTurn].join(' ')
  const count = useRef(0)
  // Requests sent in the current phase. They are forgotten afterwards, so that a refused one can be sent again.
  const [asked, setAsked] = useState<{ moment?: string; names: readonly string[] }>({ names: [] })
  const names = asked.moment === moment ? asked.names : []
  /**
   * Forgets requests for Stratagems and abilities that the tracking phone has recorded as used. They can then be sent
   * again if that use is undone.
   */
  const settleAsks = useCallback((plays: readonly StratagemOrAbility[]) => {
    const used = plays.flatMap(({ row, isUsed }) => (isUsed ? row.name : []))
    setAsked((now) =>
      now.names.some((name) => used.includes(name))
        ? { ...now, names: now.names.filter((name) => !used.includes(name)) }
        : now,
    )
  }, [])

  return {
    watched,
    position,
    link: useStore(watch.data),
    settleAsks,
    isAsked: ({ row, isUsed }: StratagemOrAbility) => !isUsed && names.includes(row.name),
    ask(play: StratagemOrAbility): void {
      if (!position || play.isUsed || play.isTooDear || names.includes(play.row.name)) return
      const action = teamActionMessage(play, position, seat, count.current + 1, by)
      if (!watch.sendTeamAction(action, seat)) return
      count.current += 1
      setAsked({ moment, names: [...names, play.row.name] })
    },
  }
}
