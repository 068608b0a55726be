import type { Side } from '@/battle/sides'
import type { SharedArmy } from '@/w40k/lists/armyRecord'
import type { BattleForce, PhaseTrigger } from '../force'
import type { LiveState, RoomTeam, TeamAction } from '../link/messages'
import { withListEdits } from '../link/theirArmy'
import { hasUsedOncePerBattle } from '../rules/choices/armyChoicePicks'
import { type WatchedBattlePosition, watchedPosition } from '../rules/formats/doubles'
import { activationKindOf, type UseLimit, usedActivation } from '../rules/rows/activations'
import {
  activePhaseTriggers,
  activeStratagems,
  reactiveAbilities,
  reactiveStratagems,
} from '../rules/rows/gathering'
import { blockingLimit, stratagemLimitsReached } from '../rules/rows/stratagemUses'

/** A doubles battle as seen by a player whose teammate tracks it. */
export interface WatchedBattle {
  mine?: LiveState
  theirs?: LiveState
  heardLast?: 'mine' | 'theirs'
  /** The armies with the edits that their players have made since the setup. */
  armies?: readonly SharedArmy[]
  ended: boolean
  /** Only the link between the phones has ended, not the battle. */
  isSolo?: boolean
}

/** Stores the latest state from a tracker. Ignores one without a team, which belongs to another kind of game. */
export function withReceivedState(
  watched: WatchedBattle,
  state: LiveState,
  team: RoomTeam | undefined,
  seat: RoomTeam,
): WatchedBattle {
  if (!team) return watched
  const heardLast = team === seat ? 'mine' : 'theirs'
  return { ...watched, [heardLast]: state, heardLast }
}

export const withEditedArmy = (watched: WatchedBattle, army: SharedArmy): WatchedBattle => ({
  ...watched,
  armies: [army, ...(watched.armies ?? []).filter(({ listId }) => listId !== army.listId)],
})

/** An army of the setup with its latest edits. An army entered by hand has no id, and so no edits. */
export function playedArmy(army: SharedArmy, armies: WatchedBattle['armies']): SharedArmy {
  const edited = armies?.find(({ listId }) => listId !== undefined && listId === army.listId)
  return edited ? withListEdits(army, edited) : army
}

export const positionOfWatchedBattle = ({
  mine,
  theirs,
  heardLast,
}: WatchedBattle): WatchedBattlePosition | undefined => watchedPosition(mine, theirs, heardLast)

export interface StratagemOrAbility {
  row: PhaseTrigger
  kind: TeamAction['kind']
  isUsed: boolean
  /** The Stratagem costs more command points than the player's team has. */
  isTooDear: boolean
  /** Absent for a row that is only a reminder. */
  limit?: UseLimit | 'phase'
}

/**
 * Stratagems and abilities for the current phase of a doubles battle, as shown to a player whose teammate tracks it.
 */
export function stratagemsAndAbilities(
  force: BattleForce,
  state: LiveState,
  position: WatchedBattlePosition,
): StratagemOrAbility[] {
  const { round, phase, ourTurn, firstTurnOurs } = position
  const turn: Side = ourTurn ? 'me' : 'opponent'
  const at = { round, activeTurn: turn, phase }
  const { destroyed, log, me } = state
  const [gatherStratagems, gatherAbilities] = ourTurn
    ? [activeStratagems, activePhaseTriggers]
    : [reactiveStratagems, reactiveAbilities]
  const isFirstTurnOfRound = firstTurnOurs !== undefined && ourTurn === firstTurnOurs

  const stratagems = gatherStratagems(force, phase)
    .filter(({ rounds }) => rounds?.includes(round) ?? true)
    .map(
      (row): StratagemOrAbility => ({
        row,
        kind: 'stratagem',
        isUsed:
          blockingLimit(stratagemLimitsReached(log, 'me', row.name, at), row.limit ?? 'phase') !== undefined,
        isTooDear: (row.cost ?? 0) > me.cp,
        limit: 'phase',
      }),
    )
  const reminders = gatherAbilities(force, phase, { midRound: isFirstTurnOfRound, destroyed }).map(
    (row): StratagemOrAbility => {
      const isShared = row.source === 'army' || row.source === 'detachment'
      const limit = (isShared && activationKindOf(row.text)) || undefined
      const isUsed =
        (limit && usedActivation({ cpLog: log }, row.name, limit, round, 'me', turn) !== undefined) ||
        (row.source === 'army' && hasUsedOncePerBattle(state, 'me', row.name))
      return { row, kind: 'ability', isUsed, isTooDear: false, limit }
    },
  )
  return [...stratagems, ...reminders]
}

/**
 * The message that asks the tracker to use a stratagem or ability. `count` tells repeated requests for the same one
 * apart.
 */
export function teamActionMessage(
  play: StratagemOrAbility,
  position: WatchedBattlePosition,
  seat: RoomTeam,
  count: number,
  by?: string,
): TeamAction {
  const { row, kind } = play
  const id = [seat, position.round, position.phase, row.name, count].join('-')
  return kind === 'stratagem'
    ? { id, by, kind, name: row.name, cost: row.cost ?? 0, ...(!position.ourTurn && { reactive: true }) }
    : { id, by, kind, name: row.name, triggerId: row.id }
}
