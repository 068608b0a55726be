import { type TrackingMode, trackingForSession } from '@/prefs/trackingMode'
import type { NecroBattle, NecroGang, NecroTactic } from '../lists/records'

/** As many fighters as an opponent can bring. */
export const THEIR_CREW_MAX = 40

interface BattlePlan {
  id: string
  startedAt: string
  /** The ids of the fighters that go. */
  crew: readonly string[]
  opponent: string
  scenario?: string
  tracking?: TrackingMode
  theirCrew?: number
  tactics?: readonly NecroTactic[]
}

/** A battle in its first round, with the crew in the gang's order. */
export function startBattle(gang: NecroGang, plan: BattlePlan): NecroBattle {
  const scenario = plan.scenario?.trim()
  const tracking = trackingForSession(plan.tracking)
  const { theirCrew, tactics = [] } = plan
  return {
    id: plan.id,
    gangId: gang.id,
    opponent: plan.opponent.trim(),
    ...(scenario && { scenario }),
    round: 1,
    startedAt: plan.startedAt,
    crew: gang.fighters
      .filter(({ id }) => plan.crew.includes(id))
      .map(({ id, profile }) => ({
        fighterId: id,
        status: 'active',
        wounds: profile.W,
        activated: false,
        conditions: [],
        out: [],
        jammed: [],
      })),
    log: [],
    ...(tracking ? { tracking } : { step: 'setup' }),
    ...(theirCrew && { theirCrew }),
    ...(tactics.length > 0 && {
      tactics: tactics.map(({ name, note }) => ({ name, ...(note && { note }) })),
    }),
  }
}
