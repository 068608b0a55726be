import { lowerKey } from '@/basics/names'
import type { Side } from '@/battle/sides'
import { flip } from '@/battle/sides'
import { tg } from '@/i18n/content'
import { sharedArmyToRoster } from '@/w40k/lists/armyAsList'
import type { SharedArmy } from '@/w40k/lists/armyRecord'
import { type ArmyMove, armyMoves, type MoveKind } from './armyMoves'
import type { SetupChoices } from './choices'
import { playRulesOfSetup, type Setup } from './setup'

// The moves of all armies before the first turn, in the order in which the players make them.

export interface PreBattleMove extends Omit<ArmyMove, 'key'> {
  /** The same on every phone at the table. */
  id: string
  side: Side
  /** Id of the army list whose rules allow the move. */
  list: string
  /** The name of the player who makes the move in a doubles battle; absent for the player of this phone. */
  owner?: string
}

const movesFrom = (moves: readonly ArmyMove[], from: Pick<PreBattleMove, 'side' | 'list' | 'owner'>) =>
  moves.map(({ key, ...move }): PreBattleMove => ({ ...move, ...from, id: `${from.list}|${key}` }))

function movesOfShared(army: SharedArmy | undefined, side: Side, doubles: boolean): PreBattleMove[] {
  if (!army?.units.length) return []
  return movesFrom(armyMoves(sharedArmyToRoster(army)), {
    side,
    list: army.listId ?? `opp:${lowerKey(army.name)}`,
    ...(doubles && { owner: army.displayName ?? army.name }),
  })
}

/**
 * If both sides have the same list, adds the team to each move's id, so that the ids differ. All phones know the teams.
 */
function separateSides(moves: PreBattleMove[], team: SetupChoices['myRoomTeam'] = 'host'): PreBattleMove[] {
  const mine = new Set(moves.filter(({ side }) => side === 'me').map(({ id }) => id))
  if (!moves.some(({ side, id }) => side === 'opponent' && mine.has(id))) return moves
  const teams = { me: team, opponent: team === 'away' ? 'host' : 'away' }
  return moves.map((move) => ({ ...move, id: `${teams[move.side]}|${move.id}` }))
}

/** All moves before the battle; none once it is running. */
export function preBattleMoves({ choices, list, battle }: Setup): PreBattleMove[] {
  if (battle) return []
  const doubles = choices.doubles === true
  const own = list ? movesFrom(armyMoves(list), { side: 'me', list: list.id }) : []
  const moves = [
    ...own,
    ...(doubles ? movesOfShared(choices.myPartnerArmy, 'me', doubles) : []),
    ...movesOfShared(choices.opponentArmy, 'opponent', doubles),
    ...(doubles ? movesOfShared(choices.opponentPartnerArmy, 'opponent', doubles) : []),
  ]
  return separateSides(moves, choices.myRoomTeam)
}

// ---- The order of moves ----

/** All moves of one player, then all of the other. */
const sideBySide = (moves: readonly PreBattleMove[], first: Side = 'me'): PreBattleMove[] =>
  [first, flip(first)].flatMap((side) => moves.filter((move) => move.side === side))

/**
 * Lets the players take turns, beginning with `first`. If that is undefined, all moves of the player's own side come
 * first.
 */
function alternate(moves: readonly PreBattleMove[], first: Side | undefined): PreBattleMove[] {
  if (!first) return sideBySide(moves)
  const of = (side: Side) => moves.filter((move) => move.side === side)
  const [one, other] = [of(first), of(flip(first))]
  const turns = Math.max(one.length, other.length)
  return Array.from({ length: turns }, (_, at) => [one[at], other[at]])
    .flat()
    .filter((move) => move !== undefined)
}

const ofKind = (moves: readonly PreBattleMove[], kind: MoveKind) => moves.filter((move) => move.kind === kind)

export interface PreBattleMovesByStep {
  formations: PreBattleMove[]
  deploy: PreBattleMove[]
  redeploy: PreBattleMove[]
  afterFirstTurn: PreBattleMove[]
}

export function preBattleMovesByStep(setup: Setup): PreBattleMovesByStep {
  const moves = preBattleMoves(setup)
  const { defender, firstTurn } = setup.choices
  const before = moves.filter(({ afterFirstTurn }) => !afterFirstTurn)
  const after = moves.filter(({ afterFirstTurn }) => afterFirstTurn)
  return {
    formations: alternate(ofKind(before, 'formations'), undefined),
    deploy: alternate(ofKind(before, 'infiltrators'), defender),
    redeploy: alternate(ofKind(before, 'redeploy'), defender && flip(defender)),
    afterFirstTurn: (playRulesOfSetup(setup).scoutsInTurns ? alternate : sideBySide)(
      [...ofKind(after, 'redeploy'), ...ofKind(after, 'scouts')],
      firstTurn,
    ),
  }
}

// ---- Ticking off the pre-battle moves that units have made ----

/** A linked phone can tick off only the moves of its own list, and of a teammate who has no phone. */
export const canTick = ({ choices, list }: Setup, move: PreBattleMove): boolean =>
  !choices.linkedCode || (move.side === 'me' && (choices.soloTeam === true || move.list === list?.id))

export const isMoveTicked = ({ choices, room }: Setup, id: string): boolean =>
  choices.prepDone?.includes(id) === true ||
  (choices.linkedCode !== undefined && room.peerDone?.has(id) === true)

export function withMoveTicked({ choices }: Setup, id: string): SetupChoices {
  const done = choices.prepDone ?? []
  const next = done.includes(id) ? done.filter((other) => other !== id) : [...done, id]
  return { ...choices, prepDone: next.length ? next : undefined }
}

/** All moves, in the order in which they are made. */
export function movesInOrder(setup: Setup): PreBattleMove[] {
  const { formations, deploy, redeploy, afterFirstTurn } = preBattleMovesByStep(setup)
  return [...formations, ...deploy, ...redeploy, ...afterFirstTurn]
}

/** The moves that the player of this phone still has to tick. */
export const ownMovesLeft = (setup: Setup): PreBattleMove[] =>
  preBattleMoves(setup).filter((move) => canTick(setup, move) && !setup.choices.prepDone?.includes(move.id))

export const hasPreBattleMovesLeft = (setup: Setup): boolean => ownMovesLeft(setup).length > 0

/** The units that move together, such as "Boyz + Warboss". */
export const movingUnits = ({ unit, riders }: PreBattleMove): string =>
  [unit, ...riders].map((name) => tg(name)).join(' + ')
