import { exhaustiveRecord, withFields } from '@/basics/fields'
import { flip } from '@/battle/sides'
import type { SharedArmy } from '@/w40k/lists/armyRecord'
import type { Battle } from '../engine/battle'
import { armyToSend } from '../engine/choices'
import type { SetupWire } from '../engine/link'
import type { SetupChange } from '../engine/setupChange'
import type { BattleSession, SessionPatch } from '../records'
import { opponentSlotFor } from '../rules/forces'
import { kotcTableOf } from '../rules/formats/kotcBattle'

// Converts a correction of the setup for sending, and back. The sender's side is the opponent on the phone that
// receives it.

/** The field's new value. A cleared field is sent as an empty text, the only form that other versions understand. */
const orEmpty = (
  patch: SessionPatch,
  field: 'myDisposition' | 'primaryMission' | 'opponentPrimaryMission',
) => (field in patch ? (patch[field] ?? '') : undefined)

/** The change as sent to the other phone; undefined if it concerns only this phone's record. */
export function setupToWire(battle: Battle, change: SetupChange): SetupWire | undefined {
  const { session } = battle
  const { patch, list, firstTurn } = change
  const isNewList = patch.rosterId !== undefined
  const sendsArmy = isNewList || patch.myDetachments !== undefined
  const sendsOwn = sendsArmy || patch.myBattleReady !== undefined
  const mine = exhaustiveRecord<NonNullable<SetupWire['mine']>>({
    army: sendsArmy && list ? armyToSend(battle, list) : undefined,
    replaces: sendsOwn ? withFields({ listId: session.rosterId, name: session.rosterName }) : undefined,
    name: isNewList ? session.myName : undefined,
    factionId: patch.myFactionId,
    battleReady: patch.myBattleReady,
    disposition: orEmpty(patch, 'myDisposition'),
    primaryMission: orEmpty(patch, 'primaryMission'),
    opponentPrimaryMission: orEmpty(patch, 'opponentPrimaryMission'),
  })
  const shared = exhaustiveRecord<NonNullable<SetupWire['shared']>>({
    pointsLimit: patch.pointsLimit,
    gameType: 'gameType' in patch ? (patch.gameType ?? null) : undefined,
    kotcTable: 'kotcTable' in patch ? kotcTableOf(patch.kotcTable) : undefined,
    twist: 'twist' in patch ? (patch.twist ?? null) : undefined,
    terrainLayout: patch.terrainLayout,
    defender: patch.defender,
  })
  const wire = exhaustiveRecord<SetupWire>({
    mine: Object.keys(mine).length ? mine : undefined,
    shared: Object.keys(shared).length ? shared : undefined,
    firstTurn,
  })
  return Object.keys(wire).length ? wire : undefined
}

/** Converts the other phone's setup change to a patch for this phone's battle. Who begins is settled separately. */
export function setupFromWire(session: BattleSession, { mine = {}, shared = {} }: SetupWire): SessionPatch {
  const slot = opponentSlotFor(session, mine.replaces)
  const isPartner = slot === 'opponentPartnerArmy'
  const nameField = isPartner ? 'opponentPartnerName' : 'opponentName'
  const name = session[nameField]
  // Whether the opponent has no name and goes by the name of their list.
  const isOfList = name && [session[slot]?.name, mine.replaces?.name].includes(name)
  const army = mine.army ?? session[slot]
  const details: Partial<SharedArmy> = {
    ...(!mine.army && mine.disposition !== undefined && { disposition: mine.disposition || undefined }),
    ...(mine.battleReady !== undefined && { battleReady: mine.battleReady }),
  }
  const isOther = mine.army || Object.keys(details).length > 0
  const orCleared = (field: keyof SessionPatch, value: string | undefined): SessionPatch =>
    value === undefined ? {} : { [field]: value || undefined }
  return {
    ...withFields<Partial<BattleSession>>({
      [slot]: army && isOther ? withFields(army, details) : undefined,
      [nameField]: mine.name || (isOfList ? mine.army?.name : undefined),
      opponentFactionId: isPartner ? undefined : mine.factionId,
      // In a Combat Patrol game, the box of the opponent's new army replaces their old one.
      patrols:
        session.patrols && mine.army?.patrolId
          ? { ...session.patrols, opponent: mine.army.patrolId }
          : undefined,
      pointsLimit: shared.pointsLimit,
      terrainLayout: shared.terrainLayout,
      defender: shared.defender && flip(shared.defender),
    }),
    ...orCleared('opponentDisposition', mine.disposition),
    ...orCleared('opponentPrimaryMission', mine.primaryMission),
    ...orCleared('primaryMission', mine.opponentPrimaryMission),
    ...(shared.gameType !== undefined && { gameType: shared.gameType ?? undefined }),
    ...(shared.twist !== undefined && { twist: shared.twist ?? undefined }),
    ...(shared.kotcTable && { kotcTable: shared.kotcTable === 'other' ? 'other' : undefined }),
  }
}
