/*
 * Keeps the score of a mission as plain state: each scoring function takes a state and returns a
 * new one, or the same object if nothing changes, and doesn't modify its input. A battle starts
 * from `newMissionState`; `control` then says who holds each marker, and `scoreVictory` pays for
 * the markers that `victoryPreview` finds. Secondary objectives and Sudden Death add their points
 * through the same helper. The state holds what has happened, while the mission record holds what
 * things are worth, so functions that need both take both.
 */
import { tr } from '@/i18n/tr'
import type { HH3Data, HH3Mission, HH3SecondaryKey } from '../data/records'
import { type HH3MissionState, type HH3Side, type HH3TurnState, otherSide } from './records'

// Works out what a mission scores.

export const SUDDEN_DEATH_BONUS = 3
/**
 * The special rule under which a marker loses 1 from its value each time it pays.
 */
const WEARS_DOWN = 'window-of-opportunity'

export const SECONDARIES: readonly { key: HH3SecondaryKey; label: string }[] = [
  { key: 'slayTheWarlord', label: 'Slay the Warlord' },
  { key: 'giantKiller', label: 'Giant Killer' },
  { key: 'firstStrike', label: 'First Strike' },
  { key: 'lastManStanding', label: 'Last Man Standing' },
]

/** Absent if the battle began with a data pack that had other missions. */
export const missionOf = (data: HH3Data, { missionId }: HH3MissionState): HH3Mission | undefined =>
  data.battle?.missions?.find(({ id }) => id === missionId)

/** The mission that a die roll picks: "1-2" covers 1 and 2. */
export const missionForRoll = (missions: readonly HH3Mission[], roll: number): HH3Mission | undefined =>
  missions.find(({ die }) => die !== undefined && isRollInRange(die, roll))

/** Whether `text` contains the roll: "2-5", "1 or 6" or "3". */
export function isRollInRange(text: string, roll: number): boolean {
  // `Number` ignores the spaces left around "1 or 6" after the split.
  if (text.includes('or')) return text.split('or').some((part) => Number(part) === roll)
  // A single number such as "3" is both ends of its range. Text that isn't a number becomes NaN,
  // which matches no roll.
  const [low = Number.NaN, high = low] = text.split('-').map(Number)
  return roll >= low && roll <= high
}

/**
 * Each objective becomes `count` separate markers: two worth 3 and one worth 2 give `m1` and `m2`
 * with 3 and `m3` with 2. The ids link `markers` to `control`, where null means that nobody holds
 * the marker.
 */
export function newMissionState(mission: HH3Mission): HH3MissionState {
  const values = mission.objectives.flatMap(({ count, value }) => Array<number>(count).fill(value))
  const markers = values.map((value, at) => ({ id: `m${at + 1}`, value }))
  return {
    missionId: mission.id,
    markers,
    control: Object.fromEntries(markers.map(({ id }) => [id, null])),
    vp: [0, 0],
    secondaries: [[], []],
    counterOffensive: null,
    suddenDeath: null,
  }
}

type Turn = Pick<HH3TurnState, 'battleTurn' | 'totalTurns'>

const isLastTurn = ({ battleTurn, totalTurns }: Turn): boolean => battleTurn >= totalTurns

export const counterOffensiveActive = (mission: HH3MissionState, side: HH3Side, turn: Turn): boolean =>
  mission.counterOffensive === side && isLastTurn(turn)

/**
 * One declaration per battle, by either side. With 5 points against 10 it is allowed, with 6 it
 * isn't, as 12 is more than 10. At 0 to 0 both sides qualify.
 */
export const canDeclareCounterOffensive = (mission: HH3MissionState, side: HH3Side, turn: Turn): boolean =>
  mission.counterOffensive === null && isLastTurn(turn) && mission.vp[side] * 2 <= mission.vp[otherSide(side)]

export const declareCounterOffensive = (mission: HH3MissionState, side: HH3Side): HH3MissionState => ({
  ...mission,
  counterOffensive: side,
})

/**
 * `points` may be negative: `withoutSecondary` uses this to take points back.
 */
const withPoints = (mission: HH3MissionState, side: HH3Side, points: number): HH3MissionState => ({
  ...mission,
  vp: side === 0 ? [mission.vp[0] + points, mission.vp[1]] : [mission.vp[0], mission.vp[1] + points],
})

/** What a side would score now for the markers that it holds. */
export function victoryPreview(mission: HH3MissionState, side: HH3Side, turn: Turn) {
  // Doubling changes only what a marker pays, not its value: a marker worth 3 pays 6 and stays at
  // 3 here.
  const doubled = counterOffensiveActive(mission, side, turn)
  const markers = mission.markers
    .filter(({ id }) => mission.control[id] === side)
    .map((marker) => ({ ...marker, pays: doubled ? marker.value * 2 : marker.value }))
  return { markers, total: markers.reduce((total, { pays }) => total + pays, 0), doubled }
}

export function scoreVictory(
  mission: HH3MissionState,
  record: HH3Mission,
  side: HH3Side,
  turn: Turn,
): { state: HH3MissionState; scored: number } {
  // Uses the preview itself, so the points shown beforehand are the points scored.
  const { markers: paying, total } = victoryPreview(mission, side, turn)
  if (total === 0) return { state: mission, scored: 0 }
  const scored = withPoints(mission, side, total)
  if (!record.specialRules?.includes(WEARS_DOWN)) return { state: scored, scored: total }
  const paid = new Set(paying.map(({ id }) => id))
  // Only markers that paid now wear down, and by 1 even if they paid double. Holding markers worth
  // 3 and 1 scores 4, leaves the first at 2 and removes the second.
  const markers = mission.markers
    .map((marker) => (paid.has(marker.id) ? { ...marker, value: marker.value - 1 } : marker))
    .filter(({ value }) => value > 0)
  // Rebuilt from the remaining markers, so that no removed marker keeps a holder.
  const control = Object.fromEntries(markers.map(({ id }) => [id, mission.control[id] ?? null]))
  return { state: { ...scored, markers, control }, scored: total }
}

/** Ends the mission by Sudden Death, with a bonus for a side that still has models. */
export function applySuddenDeath(mission: HH3MissionState, survivor: HH3Side | null): HH3MissionState {
  // A second call must not pay the bonus again. This also holds without a survivor, since
  // `suddenDeath` is then still an object.
  if (mission.suddenDeath) return mission
  const paid = survivor === null ? mission : withPoints(mission, survivor, SUDDEN_DEATH_BONUS)
  return { ...paid, suddenDeath: { survivor } }
}

/** Whether a side has nothing left on the table. */
export const sideTabled = (units: readonly { destroyed: boolean; offTable: boolean }[]): boolean =>
  units.length > 0 && units.every(({ destroyed, offTable }) => destroyed || offTable)

export const seizeSteals = (roll: number): boolean => roll >= 6

export interface SecondaryScoringMoment {
  battleTurn: number
  battleOver: boolean
}

/**
 * Returns the reason why the objective can't be scored now, or undefined if it can. The first
 * reason that applies wins, so Sudden Death is named before the advice to wait for the end of the
 * battle.
 */
export function secondaryRefusal(
  mission: HH3MissionState,
  side: HH3Side,
  key: HH3SecondaryKey,
  { battleTurn, battleOver }: SecondaryScoringMoment,
): string | undefined {
  if (mission.secondaries[side].includes(key)) return tr('already scored this battle')
  if (key === 'firstStrike' && battleTurn > 1) return tr('only in your first player turn')
  if (key === 'lastManStanding' && mission.suddenDeath) return tr('not scored on Sudden Death')
  if (key === 'lastManStanding' && !battleOver) return tr('scored when the battle ends')
}

/** Scores a secondary objective, if the rules allow it and the mission gives points for it. */
export function scoreSecondary(
  mission: HH3MissionState,
  record: HH3Mission,
  side: HH3Side,
  key: HH3SecondaryKey,
  moment: SecondaryScoringMoment,
): { state: HH3MissionState; scored: number; refusal?: string } {
  const refusal = secondaryRefusal(mission, side, key, moment)
  // A mission that doesn't list this objective gives 0 points. The state then stays as it was and
  // `refusal` is undefined, unlike when a rule forbids scoring.
  const points = record.secondaries[key] ?? 0
  if (refusal !== undefined || points <= 0) return { state: mission, scored: 0, refusal }
  const [one, two] = mission.secondaries
  const state: HH3MissionState = {
    ...withPoints(mission, side, points),
    secondaries: side === 0 ? [[...one, key], two] : [one, [...two, key]],
  }
  return { state, scored: points }
}

/** Removes a secondary objective that was scored by mistake, and its points. */
export function withoutSecondary(
  mission: HH3MissionState,
  record: HH3Mission,
  side: HH3Side,
  key: HH3SecondaryKey,
): { state: HH3MissionState; lost: number } {
  // Never takes more than the side has, so its points can't fall below 0: with 2 points left and
  // an objective worth 3, `lost` is 2. Call it only for an objective that the side has scored, as
  // the points go either way.
  const lost = Math.min(mission.vp[side], record.secondaries[key] ?? 0)
  const [one, two] = mission.secondaries.map((scored, at) =>
    at === side ? scored.filter((each) => each !== key) : scored,
  )
  return { state: { ...withPoints(mission, side, -lost), secondaries: [one!, two!] }, lost }
}

/**
 * Equal points give no winner. Only the points count here, not who survived a Sudden Death.
 */
export function missionResult({ vp }: HH3MissionState): { winner: HH3Side | null; vp: [number, number] } {
  return { winner: vp[0] === vp[1] ? null : vp[0] > vp[1] ? 0 : 1, vp }
}
