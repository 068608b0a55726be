import { withFields } from '@/basics/fields'
import type { Side } from '@/battle/sides'
import { tg } from '@/i18n/content'
import { tr, trk } from '@/i18n/tr'
import type { PhaseId } from '@/w40k/data/phases'
import { PATROL } from '@/w40k/lists/formats/patrolLists'
import { type CombatPatrol, patrolById, patrolForDetachment, patrolsFor } from '@/w40k/lists/formats/patrols'
import type { Roster } from '@/w40k/lists/records'
import type { PhaseTrigger } from '../../force'
import type { BattleSession } from '../../records'
import { type AnyBattle, isPatrolGame } from './gameTypes'
import type { RuleLine } from './kotcBattle'

// Combat Patrol: each side plays its box, with the box's own mission. The texts go through `tr`.

export const PATROL_SETUP_LINES = {
  oneVsOne: trk('Combat Patrol is played one against one.'),
  needsPatrol: trk('This list is not a Combat Patrol.'),
  ownMission: trk('Each player scores their own Combat Patrol’s mission.'),
  noSecondaries: trk('Combat Patrol has no secondary missions and no Twist.'),
  table: trk('Play on a 44" by 30" table. Roll a D6: 1 or 2 is Layout A, 3 or 4 Layout B, 5 or 6 Layout C.'),
  rolled: trk('Rolled {die}: Layout {v}'),
} as const

const PATROL_REMINDERS = {
  reservesName: trk('Combat Patrol Reserves'),
  reserve: trk('{unit} begins in reserve and may arrive from battle round {n} on.'),
  arrive: trk('{unit} can now arrive from reserve.'),
  barredName: PATROL.name,
  barred: trk('Crushing Impact, Explosives and Rapid Ingress are not used in a Combat Patrol.'),
} as const

// ---- The Combat Patrol box of each side ----

/** Facts about a side's army that tell which Combat Patrol box the side plays. */
interface PatrolClues {
  patrolId?: string
  factionId?: string
  detachments?: readonly string[]
}

function opponentClues(battle: AnyBattle): PatrolClues {
  const { opponentFactionId: factionId } = battle
  if ('opponentDetachments' in battle) return { factionId, detachments: battle.opponentDetachments }
  const army = 'opponentArmy' in battle ? battle.opponentArmy : undefined
  return { factionId, patrolId: army?.patrolId, detachments: army?.detachments }
}

/** The Combat Patrol box that a side plays. An opponent whose faction has only one box is assumed to play that one. */
export function patrolOf(
  battle: AnyBattle | null | undefined,
  side: Side,
  roster?: Roster,
): CombatPatrol | undefined {
  if (!battle) return undefined
  const { patrolId, factionId, detachments }: PatrolClues =
    side === 'me'
      ? { patrolId: roster?.patrolId, factionId: battle.myFactionId, detachments: battle.myDetachments }
      : opponentClues(battle)
  const known =
    patrolById(PATROL.edition, battle.patrols?.[side]) ??
    patrolById(PATROL.edition, patrolId) ??
    patrolForDetachment(PATROL.edition, factionId ?? '', detachments?.[0])
  if (known || side === 'me' || !factionId) return known
  const boxes = patrolsFor(PATROL.edition, factionId)
  return boxes.length === 1 ? boxes[0] : undefined
}

/**
 * Sets up a Combat Patrol game, with the missions from the players' boxes. A doubles game becomes a standard battle.
 */
export function patrolOpening(battle: BattleSession, roster?: Roster): BattleSession {
  if (battle.gameType !== 'combat-patrol') return battle
  if (battle.doubles)
    return withFields(battle, { gameType: undefined, patrols: undefined, layoutRoll: undefined })
  const mine = patrolOf(battle, 'me', roster)
  const theirs = patrolOf(battle, 'opponent')
  return withFields(battle, {
    patrols: { ...(mine && { me: mine.id }), ...(theirs && { opponent: theirs.id }) },
    secondaryMode: 'tactical',
    oppSecondaryMode: undefined,
    manualDraws: undefined,
    oppManualDraws: undefined,
    deck: [],
    secondaries: [],
    oppDeck: [],
    oppSecondaries: [],
    secondaryEvents: [],
    twist: undefined,
    myDisposition: undefined,
    opponentDisposition: undefined,
    primaryMission: mine?.mission.name ?? battle.primaryMission,
    opponentPrimaryMission: theirs?.mission.name ?? battle.opponentPrimaryMission,
  })
}

// ---- Reserves ----

interface Reserve {
  unitId: string
  unit: string
  fromRound: number
}

const reservesIn = (box: CombatPatrol | undefined): Reserve[] =>
  (box?.reserves ?? []).map(({ unitId, fromRound }) => ({
    unitId,
    unit: tg(box?.units.find(({ id }) => id === unitId)?.name ?? unitId),
    fromRound,
  }))

const reservesOf = (battle: AnyBattle) =>
  (['me', 'opponent'] as const).flatMap((side) =>
    reservesIn(patrolOf(battle, side)).map((reserve) => ({ ...reserve, side })),
  )

const reserveText = ({ unit, fromRound }: Reserve) => tr(PATROL_REMINDERS.reserve, { unit, n: fromRound })

/** The units that start in reserve, with the round from which they may arrive. */
export const patrolReserveTexts = (box: CombatPatrol | undefined): string[] =>
  reservesIn(box).map(reserveText)

/** Reminders of all reserves in the first round, and of each unit in the round from which it may arrive. */
export function patrolTriggers(battle: BattleSession, phase: PhaseId): PhaseTrigger[] {
  if (!isPatrolGame(battle) || phase !== 'command') return []
  const { round } = battle
  const told = reservesOf(battle).filter(({ fromRound }) => round === 1 || round === fromRound)
  return told.map((reserve) => {
    const unit = `${reserve.side}-${reserve.unitId}`
    return {
      id: round === 1 ? `patrol-reserve-${unit}` : `patrol-arrive-${unit}-${round}`,
      name: tr(PATROL_REMINDERS.reservesName),
      text: round === 1 ? reserveText(reserve) : tr(PATROL_REMINDERS.arrive, { unit: reserve.unit }),
      phase,
      turn: reserve.side === 'me' ? 'your' : 'opponent',
      source: 'patrol',
      prompt: 'reminder',
    }
  })
}

export function patrolRuleLines(battle: AnyBattle): RuleLine[] {
  if (!isPatrolGame(battle)) return []
  const reserves = reservesOf(battle).map((reserve) => ({
    name: tr(PATROL_REMINDERS.reservesName),
    text: reserveText(reserve),
  }))
  return [{ name: tr(PATROL_REMINDERS.barredName), text: tr(PATROL_REMINDERS.barred) }, ...reserves]
}

// ---- Terrain layout ----

const isDie = (roll: number | undefined): roll is number => roll !== undefined && roll >= 1 && roll <= 6

export function patrolLayoutText({ layoutRoll, terrainLayout }: AnyBattle): string | undefined {
  const die = isDie(layoutRoll) ? layoutRoll : undefined
  const rolled = die && PATROL.layoutFor(die)
  const v = terrainLayout ?? rolled
  if (!v) return undefined
  // Leave out the roll if the player has chosen another layout since.
  return die && v === rolled ? tr(PATROL_SETUP_LINES.rolled, { die, v }) : tr('Layout {v}', { v })
}

export function rollLayout(random: () => number = Math.random) {
  const die = Math.min(6, Math.max(1, Math.floor(random() * 6) + 1))
  return { die, layout: PATROL.layoutFor(die) }
}
