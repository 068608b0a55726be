import { createContext, type ReactNode, use, useCallback, useMemo, useState } from 'react'
import { useStore } from 'zustand'
import { useShallow } from 'zustand/react/shallow'
import { backend } from '@/backend/client'
import { ROOM_CODE_LENGTH, tidyRoomCode } from '@/battle/roomCode'
import { tr } from '@/i18n/tr'
import { confirm } from '@/ui/confirm'
import { usePageEffect } from '@/ui/pageOpening'
import { useFocusEffect } from '@/ui/useFocusEffect'
import { battles } from '@/w40k/battle/BattlesProvider'
import type { BattleProposalState } from '@/w40k/battle/room/battleProposals'
import type { RoomState } from '@/w40k/battle/room/battleRoom'
import { createLinkedSetup, type LinkedSetup } from '@/w40k/battle/room/linkedSetup'
import type { Setup } from '@/w40k/battle/setup/setup'
import { useSetup, useSetupStore } from '../SetupProvider'
import { useStartBattle } from '../useStartBattle'

/** The player whose army is being scanned. */
export type ScanTarget = 'opponentArmy' | 'myPartnerArmy' | 'opponentPartnerArmy'

/** The sheet that is open for the room. */
export type RoomSheet =
  | { kind: 'sync' }
  | { kind: 'scan'; target: ScanTarget }
  /** The code was valid, and this phone is connecting to its room. */
  | { kind: 'joining' }
  /** The other phone's army has been scanned, and this phone now shows its own army as a code. */
  | { kind: 'show' }
  | { kind: 'seat'; code: string }

interface RoomContextValue {
  linked: LinkedSetup
  sheet: RoomSheet | undefined
  open(sheet: RoomSheet | undefined): void
}

const RoomContext = createContext<RoomContextValue | null>(null)

/** Whether the other player's army has arrived, but this player has none to send yet. */
export const isOwnListMissing = ({ list, battle, choices }: Setup): boolean =>
  !list && !battle && choices.opponentArmy !== undefined

/** Holds the link to other phones for as long as the setup is open. */
export function RoomProvider({ children }: { children: ReactNode }) {
  const setup = useSetupStore()
  const startBattle = useStartBattle()
  const [linked] = useState(() => createLinkedSetup(setup, backend, startBattle))
  const [sheet, open] = useState<RoomSheet>()
  usePageEffect(() => linked.start(), [linked])
  useFocusEffect(
    useCallback(() => {
      linked.setInFront(true)
      return () => linked.setInFront(false)
    }, [linked]),
  )

  const isConnected = useStore(linked.room.data, ({ phase }) => phase === 'connected')
  const isCalled = useStore(linked.beginnings.data, (now) => Boolean(now.trackedIn || now.incoming))
  usePageEffect(() => {
    if (isConnected) open((now) => (now?.kind === 'joining' ? { kind: 'sync' } : now))
  }, [isConnected])
  // Close this sheet if a proposal arrives or a teammate tracks the battle. Only one window is shown at a time, so the
  // player wouldn't see the proposal.
  usePageEffect(() => {
    if (isCalled) open(undefined)
  }, [isCalled])

  const value = useMemo(() => ({ linked, sheet, open }), [linked, sheet])
  return <RoomContext value={value}>{children}</RoomContext>
}

function useRoomContext(): RoomContextValue {
  const value = use(RoomContext)
  if (!value) throw new Error('The room is used outside the setup')
  return value
}

export const useLinkedSetup = (): LinkedSetup => useRoomContext().linked

export const useRoom = <T,>(select: (room: RoomState) => T): T =>
  useStore(useLinkedSetup().room.data, useShallow(select))

export const useBattleProposalState = <T,>(select: (beginning: BattleProposalState) => T): T =>
  useStore(useLinkedSetup().beginnings.data, useShallow(select))

export function useRoomSheet() {
  const { linked, sheet, open } = useRoomContext()
  const setup = useSetupStore()
  const { room } = linked
  const isJoining = sheet?.kind === 'joining'
  const isMet = useRoom(({ seatSizes }) => isJoining || seatSizes.size > 0)
  const lacksOnlyList = useSetup(isOwnListMissing) && isMet

  /** Closes the sheet, and gives up the room if nobody has joined it. */
  function close(): void {
    const { phase, code } = room.data.getState()
    if ((isJoining || sheet?.kind === 'sync') && phase !== 'connected') {
      if (lacksOnlyList) setup.change({ linkedCode: code })
      else room.reset()
    }
    open(undefined)
  }

  return {
    sheet,
    open,
    /** Whether the player only has to pick a list to complete the link. */
    lacksOnlyList,
    autoSync(): void {
      room.create()
      open({ kind: 'sync' })
    },
    /**
     * Joins a room. In doubles, the player first says whose side they are on. Returns false if the text can't be a
     * code.
     */
    join(typed: string): boolean {
      const code = tidyRoomCode(typed)
      if (code.length < ROOM_CODE_LENGTH) return false
      // A game is identified by its room everywhere, so a second one in the same room would be taken for the first.
      if (battles.data.getState().battles.some(({ roomCode }) => roomCode === code)) {
        close()
        confirm({
          title: tr('An Old Room Code'),
          message: tr(
            'A battle in your log was played in room {code}. For the next one, tap Auto Sync on one device and enter its new code on the others.',
            { code },
          ),
        })
        return true
      }
      const isDoubles = setup.data.getState().choices.doubles === true
      if (!isDoubles) room.join(code)
      // Leave the current room. In doubles, the player joins the new one after choosing a side.
      else if (sheet?.kind === 'sync') room.reset()
      open(isDoubles ? { kind: 'seat', code } : { kind: 'joining' })
      return true
    },
    close,
  }
}
