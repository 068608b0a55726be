import { type TrackingMode, trackingForSession } from '@/prefs/trackingMode'
import type {
  BattleTactic,
  NecroBattle,
  NecroCrewEntry,
  NecroFighter,
  NecroGang,
  NecroTactic,
} from '../lists/records'

/** The most fighters that an opponent can bring. */
export const THEIR_CREW_MAX = 40

interface NewBattleSettings {
  id: string
  startedAt: string
  /** Ids of the fighters that take part. */
  crew: readonly string[]
  opponent: string
  scenario?: string
  tracking?: TrackingMode
  theirCrew?: number
  tactics?: readonly NecroTactic[]
}

/** A fighter's state when it joins the battle. */
const newCrewEntry = ({ id, profile }: NecroFighter): NecroCrewEntry => ({
  fighterId: id,
  status: 'active',
  wounds: profile.W,
  activated: false,
  conditions: [],
  out: [],
  jammed: [],
})

const toBattleTactic = ({ name, note }: NecroTactic): BattleTactic => ({ name, ...(note && { note }) })

/** A battle in its first round, with the crew in the gang's order. */
export function startBattle(gang: NecroGang, plan: NewBattleSettings): NecroBattle {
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
    crew: gang.fighters.filter(({ id }) => plan.crew.includes(id)).map(newCrewEntry),
    log: [],
    ...(tracking ? { tracking } : { step: 'setup' }),
    ...(theirCrew && { theirCrew }),
    ...(tactics.length > 0 && { tactics: tactics.map(toBattleTactic) }),
  }
}

// ---- Changes to a running battle ----

/**
 * Whether the fighter can be added to the battle or removed from it. It can't be removed once anything has happened to
 * it.
 */
export function mayToggleCrew({ crew, activeId }: NecroBattle, fighter: NecroFighter): boolean {
  const entry = crew.find(({ fighterId }) => fighterId === fighter.id)
  return (
    !entry || (activeId !== fighter.id && JSON.stringify(entry) === JSON.stringify(newCrewEntry(fighter)))
  )
}

export function toggleCrew(battle: NecroBattle, fighter: NecroFighter): NecroBattle {
  if (!mayToggleCrew(battle, fighter)) return battle
  const others = battle.crew.filter(({ fighterId }) => fighterId !== fighter.id)
  const isThere = others.length < battle.crew.length
  return { ...battle, crew: isThere ? others : [...others, newCrewEntry(fighter)] }
}

/** Takes a tactic into the battle or out of it; one that has been played stays. */
export function toggleTacticInHand(battle: NecroBattle, tactic: NecroTactic): NecroBattle {
  const { tactics = [] } = battle
  const known = tactics.filter(({ name }) => name === tactic.name)
  if (!known.length) return { ...battle, tactics: [...tactics, toBattleTactic(tactic)] }
  if (known.some(({ played }) => played !== undefined)) return battle
  return { ...battle, tactics: tactics.filter((each) => !known.includes(each)) }
}
