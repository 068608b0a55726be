import { isRecent } from '@/basics/isRecent'
import type { SharedArmy } from '@/w40k/lists/armyRecord'
import { readSharedArmy } from '@/w40k/sharing/sharedArmy'
import { type Handshake, REPLY_INTERVAL_MS, type RoomServices } from './handshake'

/** Exchanges armies between two phones. Their messages name no sender: whoever answers is the other phone. */
export function createTwoPhoneHandshake(room: RoomServices, onArmy: (army: SharedArmy) => void): Handshake {
  let received = false
  let acknowledged = false
  let lastEcho = 0

  function sendArmy(): void {
    const { army } = room.own()
    if (army) room.send('army', army)
  }

  return {
    handlers: {
      army(payload) {
        const army = readSharedArmy(payload)
        // Ignore the army while phones set to doubles are in the room: it may come from a teammate's phone that is
        // still set to 1v1.
        if (!army || room.isAmongOthers()) return
        room.hear()
        room.send('ack', {})
        received = true
        onArmy(army)
        if (!isRecent(lastEcho, REPLY_INTERVAL_MS)) {
          lastEcho = Date.now()
          sendArmy()
          room.welcome()
        }
        room.look()
      },
      ack() {
        room.hear()
        acknowledged = room.own().army !== undefined
        room.look()
      },
    },
    isAwaited: () => !acknowledged,
    sendArmy,
    isDone: () => received && acknowledged,
    armyChanged() {
      acknowledged = false
    },
    greeted() {
      // The other phone may have restarted and lost this player's army. Send it again as soon as the other phone's army
      // arrives.
      lastEcho = 0
      acknowledged = false
    },
    forget() {
      received = false
      acknowledged = false
    },
  }
}
