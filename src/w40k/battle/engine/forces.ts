/*
 * Turns the lists stored for a battle into the two armies that the rules read. Each side goes the
 * same way: its list becomes an army, in doubles the teammate's army is built next to it, and
 * `buildForce` joins the two before `withBarredCore` takes the game type into account. The
 * player's side starts from the roster, the opponent's from the shared army in the session. Each
 * side has its own one-entry cache, so a change to one player's list leaves the other side's force
 * as it was.
 */
import type { BySide } from '@/battle/sides'
import { tr } from '@/i18n/tr'
import { dataVersion } from '@/w40k/data/registry'
import type { BattleForce } from '../force'
import { armyFromRoster, armyFromShared, buildForce, withBarredCore } from '../rules/forces'
import { isPatrolGame } from '../rules/formats/gameTypes'
import { sideTeamScan } from '../rules/rows/cpSources'
import type { Battle } from './battle'
import { memoizeLast } from './memo'

function makeOwnForce({ session, roster }: Battle): BattleForce | undefined {
  if (!roster) return undefined
  const { doubles, myName, myPartnerArmy, myPartnerName, crusadeGame } = session
  const team = sideTeamScan(session, 'me', roster)
  const own = armyFromRoster(roster, doubles && (myName || tr('You')), team)
  // A teammate's army left in the session counts only while `doubles` is on; otherwise
  // `buildForce` gets a falsy partner.
  const partner =
    doubles && myPartnerArmy && armyFromShared(myPartnerArmy, myPartnerName || tr('Teammate'), team)
  const { agendas = [], blessings = [] } = crusadeGame ?? {}
  // Outside a crusade game the army gets no `crusadeGame` key at all; within one, missing agendas
  // or blessings become empty lists.
  const army = crusadeGame ? { ...own, crusadeGame: { agendas, blessings } } : own
  return withBarredCore(buildForce(army, partner), isPatrolGame(session))
}

function makeOpposingForce({ session }: Battle): BattleForce | undefined {
  const { doubles, opponentArmy, opponentName, opponentPartnerArmy, opponentPartnerName } = session
  if (!opponentArmy) return undefined
  const team = sideTeamScan(session, 'opponent')
  const army = armyFromShared(opponentArmy, doubles && (opponentName || tr('Opponent')), team)
  const partner =
    doubles &&
    opponentPartnerArmy &&
    armyFromShared(opponentPartnerArmy, opponentPartnerName || tr('Their Teammate'), team)
  return withBarredCore(buildForce(army, partner), isPatrolGame(session))
}

/**
 * Inputs are compared by identity, so a session field that `makeOwnForce` starts to read has to be
 * added here too, or the old force is still returned after that field changes. `teamWarlord` is
 * listed although it isn't read by name above, as the whole session is passed on to helpers.
 */
const ownForce = memoizeLast(makeOwnForce, ({ session, roster }) => [
  dataVersion(),
  roster,
  session.doubles,
  session.myName,
  session.myPartnerArmy,
  session.myPartnerName,
  session.teamWarlord,
  session.crusadeGame,
  session.gameType,
])

const opposingForce = memoizeLast(makeOpposingForce, ({ session }) => [
  dataVersion(),
  session.opponentArmy,
  session.doubles,
  session.opponentName,
  session.opponentPartnerArmy,
  session.opponentPartnerName,
  session.teamWarlord,
  session.gameType,
])

/**
 * Both sides' armies, in the form that the rules read. Rebuilt only when a list changes, not after every change of the
 * battle.
 */
export const forcesOf = (battle: Battle): Partial<BySide<BattleForce>> => ({
  me: ownForce(battle),
  opponent: opposingForce(battle),
})
