import type { BySide, Side } from '@/battle/sides'
import { tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { Factions } from '@/theme/factionThemes'
import type { BattleRecord } from '../records'
import { battleSizeText, isKotcGame, isPatrolGame } from '../rules/formats/gameTypes'
import { playsInArena } from '../rules/formats/kotcBattle'
import { patrolLayoutText } from '../rules/formats/patrolBattle'
import { twistReasonText } from '../rules/formats/twistBattle'
import { recordBattlePoints } from '../rules/results'
import { sideName } from './moves'

// Facts about a recorded game and its players, in the reader's language.

/** The faction's name; undefined if this version doesn't know the faction. */
export const factionName = (id: string | undefined): string | undefined => {
  const name = id && Factions[id]?.name
  return name ? tg(name) : undefined
}

export const partnerFactionName = (id: string | undefined): string => factionName(id) ?? tr('Not recorded')

export const myFactionName = ({ myFactionId }: BattleRecord): string =>
  factionName(myFactionId) ?? myFactionId

export const playerNames = (battle: BattleRecord): BySide<string> => ({
  me: battle.myName || sideName('me'),
  opponent: battle.opponentName || factionName(battle.opponentFactionId) || sideName('opponent'),
})

export function battlePointsLine(battle: BattleRecord): string | undefined {
  const points = recordBattlePoints(battle)
  return points && tr('WTC {me} to {opponent}', { ...points })
}

/** Lines that explain the result, if the scores alone don't. */
export function outcomeLines(battle: BattleRecord, isDisputed = false): string[] {
  const { conceded, reconciledAt, disputeDismissedAt } = battle
  const oppName = playerNames(battle).opponent
  const lines: (string | undefined)[] = []
  if (conceded === 'me') lines.push(tr('By concession: you conceded the battle.'))
  if (conceded === 'opponent') lines.push(tr('By concession: {oppName} conceded the battle.', { oppName }))
  // Check for a dispute first: the player may have accepted the opponent's tally, and later rejected a correction of
  // it.
  if (disputeDismissedAt)
    lines.push(tr('Result disputed: {oppName} reported a different final score.', { oppName }))
  else if (reconciledAt && !isDisputed)
    lines.push(tr('Result confirmed: you accepted {oppName}’s final tally.', { oppName }))
  lines.push(battlePointsLine(battle))
  return lines.filter((line) => line !== undefined)
}

/** Where the battle was played, and who organized it; empty if neither is known. */
export function venueAndOrganizerLine({ venueName, organizerKind, organizerName }: BattleRecord): string {
  const parts: string[] = []
  if (venueName) parts.push(tr('Played at {venue}', { venue: venueName }))
  if (organizerKind === 'me') parts.push(tr('Organized by you'))
  else if (organizerName) parts.push(tr('Organized by {name}', { name: organizerName }))
  return parts.join(' · ')
}

export interface GameFact {
  label: string
  value: string
  /** A further detail, such as the reason for a twist. */
  sub?: string
  /** The side that the fact is about; absent if it concerns both. */
  side?: Side
}

/** The game's size, turn order, missions, twist and battlefield, as far as they are known. */
export function gameFacts(battle: BattleRecord): GameFact[] {
  const { pointsLimit: num, defender, firstTurn, terrainLayout, twist } = battle
  const kotc = isKotcGame(battle)
  const patrol = isPatrolGame(battle)
  const facts: GameFact[] = []
  const add = (label: string, value: string | undefined, more: Partial<GameFact> = {}) => {
    if (value) facts.push({ label, value, ...more })
  }

  add(tr('Game size'), battleSizeText(battle), kotc && num ? { sub: tr('{num} pts', { num }) } : {})
  if (defender) add(tr('Defender'), sideName(defender), { side: defender })
  if (firstTurn) add(tr('First turn'), sideName(firstTurn), { side: firstTurn })
  if (terrainLayout && !kotc && !patrol) add(tr('Terrain layout'), tr('Layout {v}', { v: terrainLayout }))
  for (const { label, name, side } of primaryMissionRows(battle, sideName('opponent')))
    add(label, name, { side })
  if (twist) add(tr('Twist'), tg(twist), { sub: twistReasonText(battle, sideName('opponent')) })
  else if (kotc) add(tr('Twist'), tr('No Twist'))
  if (kotc) add(tr('Battlefield'), playsInArena(battle) ? tr('Colosseum') : tr('Other table'))
  if (patrol) add(tr('Battlefield'), patrolLayoutText(battle))
  return facts
}

/** One row if both sides share the primary mission, otherwise one for each side. */
export function primaryMissionRows(
  { primaryMission, opponentPrimaryMission }: BattleRecord,
  oppName: string,
): { side: Side; label: string; name: string }[] {
  const missions: { side: Side; label: string; name: string }[] = []
  const label = opponentPrimaryMission ? tr('Your primary') : tr('Primary mission')
  if (primaryMission) missions.push({ side: 'me', label, name: tg(primaryMission) })
  if (opponentPrimaryMission) {
    const theirs = tr('{oppName}’s primary', { oppName })
    missions.push({ side: 'opponent', label: theirs, name: tg(opponentPrimaryMission) })
  }
  return missions
}
