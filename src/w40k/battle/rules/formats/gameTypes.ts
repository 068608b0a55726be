import { tr } from '@/i18n/tr'
import type { EditionId } from '@/w40k/data/records'
import type { MissionLimits } from '@/w40k/lists/editions/records'
import { KOTC } from '@/w40k/lists/formats/kotc'
import { PATROL } from '@/w40k/lists/formats/patrolLists'
import { playRulesOf } from '@/w40k/lists/playRules'
import { type BattleRecord, type BattleSession, GAME_TYPES, type GameType } from '../../records'

// Game types with rules of their own. Doubles always play a standard battle.

/** The running battle, or a logged one. */
export type AnyBattle = BattleSession | BattleRecord

export const asGameType = (value: unknown): GameType | undefined => GAME_TYPES.find((type) => type === value)

export const isCombatPatrolType = (value: unknown): boolean => asGameType(value) === 'combat-patrol'

type Typed = Pick<AnyBattle, 'gameType' | 'doubles'> | null | undefined

const plays = (battle: Typed, type: GameType) => battle?.gameType === type && !battle.doubles

export const isKotcGame = (battle: Typed): boolean => plays(battle, 'kotc')
export const isPatrolGame = (battle: Typed): boolean => plays(battle, 'combat-patrol')

export const secondariesPlayed = (battle: Typed): boolean => !isPatrolGame(battle)

/** Whether the app has mission cards for the battle's edition. Without them, players enter plain points. */
export const hasMissionCards = ({ edition }: Pick<BattleSession, 'edition'>): boolean =>
  playRulesOf({ edition }).missionCards

export const missionLimits = ({ edition }: Pick<BattleSession, 'edition'>): MissionLimits =>
  playRulesOf({ edition }).missionLimits

/** The edition in which a logged battle was played; unknown without its lists. */
export const editionOfRecord = ({ myList, opponentList }: BattleRecord): EditionId | undefined =>
  myList?.edition ?? opponentList?.edition

const patrolSizeText = (battle: Typed): string | undefined =>
  isPatrolGame(battle) ? tr(PATROL.name) : undefined

export function battleSizeText(battle: Pick<AnyBattle, 'gameType' | 'doubles' | 'pointsLimit'>) {
  if (isKotcGame(battle)) return tr(KOTC.name)
  const num = battle.pointsLimit
  return patrolSizeText(battle) ?? (num ? tr('{num} pts', { num }) : undefined)
}
