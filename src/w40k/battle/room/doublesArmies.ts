import type { SharedArmy } from '@/w40k/lists/armyRecord'
import type { RoomTeam } from '../link/messages'
import { isSameSharedList, type OpposingSlot, routeOpposingSeats } from '../rules/formats/doubles'
import type { SetupChoices } from '../setup/choices'
import { teamRoomCaps } from './doublesHandshake'
import type { RoomSeat } from './messages'

// Sorts out the armies at a doubles table: some come from the seats in its room, others were entered by hand.

type TableArmies = Pick<SetupChoices, 'opponentArmy' | 'myPartnerArmy' | 'opponentPartnerArmy'>

/** The army that the teammate's phone has sent. */
export const teammatesArmy = (seats: readonly RoomSeat[], myTeam: RoomTeam): SharedArmy | undefined =>
  seats.find(({ team, army }) => team === myTeam && army)?.army

const byHand = (army: SharedArmy | undefined): OpposingSlot | undefined => army && { army }

export function createDoublesArmies() {
  /** The opponent and their partner, with the seats from which their armies have come. */
  let opposing: (OpposingSlot | undefined)[] = []

  function opponentsArmies(
    seats: readonly RoomSeat[],
    isAlone: boolean,
    { opponentArmy, opponentPartnerArmy }: TableArmies,
  ) {
    const isSeated = seats.some(({ id, army }) => army && id === opposing[0]?.seatId)
    const before = isAlone
      ? // An opponent who plays alone replaces an army that was entered by hand, and their own previous seat.
        [isSeated ? opposing[0] : undefined]
      : [opposing[0] ?? byHand(opponentArmy), opposing[1] ?? byHand(opponentPartnerArmy)]
    opposing = routeOpposingSeats(before, seats)
    return {
      opponentArmy: opposing[0]?.army,
      opponentPartnerArmy: isAlone
        ? seats.find(({ solo }) => solo)?.partner
        : (opposing[1]?.army ?? opponentPartnerArmy),
    }
  }

  return {
    /** Combines the armies from the room with those that the setup already has. */
    take(seats: readonly RoomSeat[], myTeam: RoomTeam, choices: SetupChoices): TableArmies {
      const { myPartnerArmy, soloTeam = false } = choices
      const { theirs } = teamRoomCaps(seats, myTeam, soloTeam)
      const others = seats.filter(({ team }) => team !== myTeam)
      // Whether the army stored for the partner belongs to an opponent who had joined this team by mistake. Otherwise
      // it is kept, even if the partner's phone has left.
      const isOpponents = others.some(
        ({ army }) => army && myPartnerArmy && isSameSharedList(army, myPartnerArmy),
      )
      return {
        ...opponentsArmies(others, theirs === 1, choices),
        myPartnerArmy:
          (soloTeam ? undefined : teammatesArmy(seats, myTeam)) ?? (isOpponents ? undefined : myPartnerArmy),
      }
    },
    /** Forgets the opponents' armies, and which phones they came from. Call this when this phone has left the room. */
    forget(): void {
      opposing = []
    },
  }
}
