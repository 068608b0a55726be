import { isWithin } from '@/basics/isWithin'
import type { SharedArmy } from '@/w40k/lists/armyRecord'
import { readArmy } from '@/w40k/sharing/sharedArmy'
import { type Handshake, REPLY_MS, type RoomServices } from './handshake'

/** Two phones swap their armies. Their messages name no sender: whoever answers is the other one. */
export function createDuel(room: RoomServices, onArmy: (army: SharedArmy) => void): Handshake {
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
        const army = readArmy(payload)
        // Where others play doubles, whoever is still set to 1v1 as well may be the teammate.
        if (!army || room.isAmongOthers()) return
        room.hear()
        room.send('ack', {})
        received = true
        onArmy(army)
        if (!isWithin(lastEcho, REPLY_MS)) {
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
      // A phone that was here a moment ago has forgotten what it was sent: its army is answered at once,
      // and this one's goes out until it is there.
      lastEcho = 0
      acknowledged = false
    },
    forget() {
      received = false
      acknowledged = false
    },
  }
}
