/*
 * Dialog for the phone that has proposed a battle and waits for the answer. It is open while the
 * proposal state has a time of asking and no incoming proposal. A clock that ticks each second is
 * compared with that time and with the last sign from the other phone, to report how far the
 * opponent is and to offer a start without their answer.
 */
import { useState } from 'react'
import { tr } from '@/i18n/tr'
import { AccentButton } from '@/ui/AccentButton'
import { Dialog } from '@/ui/Dialog'
import { usePageEffect } from '@/ui/pageOpening'
import { SheetHeader } from '@/ui/SheetHeader'
import { Text } from '@/ui/Text'
import { ANSWER_WAIT_MS, beginAnywayOffered, SEEN_FRESH_MS } from '@/w40k/battle/room/proposals'
import { movesInOrder } from '@/w40k/battle/setup/moves'
import { moveLabel } from '../PreBattleMoveRow'
import { useSetup } from '../SetupProvider'
import { useBattleProposalState, useLinkedSetup, useRoom } from './RoomProvider'
import { SpinnerWithText } from './SpinnerWithText'

/**
 * Given to the dialog as `onClose`, so a request to close it doesn't withdraw the proposal. The
 * player has to use one of the buttons.
 */
const NOTHING = () => {}

/** Shown while the other player checks the proposed game. */
export function WaitingSheet() {
  const { beginnings } = useLinkedSetup()
  // A proposal from the other phone hides this dialog, even if this phone has asked too.
  const askedAt = useBattleProposalState(({ incoming, askedAt: at }) => (incoming ? undefined : at))
  const opponent = useSetup(({ choices }) => choices.opponentName.trim())
  return (
    <Dialog visible={askedAt !== undefined} onClose={NOTHING} testID="begin-waiting">
      <SheetHeader eyebrow={tr('LINKED BATTLE')} title={tr('Begin Battle')} />
      <SpinnerWithText
        text={tr('Waiting for {v} to confirm the game details…', { v: opponent || tr('your opponent') })}
      />
      {askedAt !== undefined && <Progress askedAt={askedAt} name={opponent || tr('Your opponent')} />}
      <AccentButton fullWidth variant="outline" title={tr('Cancel')} onPress={beginnings.stopWaiting} />
    </Dialog>
  )
}

/**
 * What `Progress` shows depends on the time that has passed, so it must render again even when no
 * message arrives.
 */
function useClock(): number {
  const [now, setNow] = useState(Date.now)
  usePageEffect(() => {
    const tick = setInterval(() => setNow(Date.now()), 1000)
    return () => clearInterval(tick)
  }, [])
  return now
}

function Progress({ askedAt, name }: { askedAt: number; name: string }) {
  const { beginnings } = useLinkedSetup()
  const now = useClock()
  // `seenAt` is 0 until the other phone has reported that it has the details. A report older than
  // `SEEN_FRESH_MS` no longer counts, and the text about it disappears.
  const { seenAt, done } = useRoom(({ prepSeenAt, peerDone }) => ({ seenAt: prepSeenAt, done: peerDone }))
  const setup = useSetup((whole) => whole)
  // Moves of the opponent that their phone hasn't reported as done. When none are left, the text
  // only says that they have the details.
  const left = movesInOrder(setup).filter(({ side, id }) => side === 'opponent' && !done.has(id))
  const list = left.map(moveLabel).join(', ')
  return (
    <>
      {seenAt > 0 && now - seenAt < SEEN_FRESH_MS && (
        <Text variant="bodySm">
          {left.length
            ? tr('{v} has the details and is making their moves before the first turn: {list}.', {
                v: name,
                list,
              })
            : tr('{v} has the details.', { v: name })}
        </Text>
      )}
      {beginAnywayOffered(now - askedAt >= ANSWER_WAIT_MS, seenAt, now) && (
        <>
          <Text variant="caption" tone="secondary">
            {tr(
              'Still waiting. They may be reading the details; an app older than August 2026 cannot confirm, and Begin Anyway starts the game for both of you.',
            )}
          </Text>
          <AccentButton fullWidth title={tr('Begin Anyway')} onPress={beginnings.beginAnyway} />
        </>
      )}
    </>
  )
}
