import { tr, trk } from '@/i18n/tr'
import type { Pairing } from './records'

// The pairing ritual, in which two teams decide who plays whom. They settle one to three games at a time, called a
// module: for each of its steps, both teams commit a choice before the next step begins. The state of the ritual is
// computed from these choices alone.

export type RitualStep = 'defender' | 'attackers' | 'choice' | 'layout'
export type RitualModule = 'skirmish' | 'main' | 'champion'
export type RoundLayout = 'A' | 'B' | 'C'

export const MODULE_STEPS: readonly RitualStep[] = ['defender', 'attackers', 'choice', 'layout']
export const TERRAIN_LAYOUTS: readonly RoundLayout[] = ['A', 'B', 'C']

export const STEP_LABEL: Readonly<Record<RitualStep, string>> = {
  defender: trk('defender'),
  attackers: trk('attackers'),
  choice: trk('choice'),
  layout: trk('layout'),
}

export const PAIRING_ROLE_LABEL: Readonly<Record<NonNullable<Pairing['role']>, string>> = {
  skirmish: trk('skirmish'),
  main: trk('main'),
  refused: trk('refused'),
  champion: trk('champion'),
}

/** A team's choice for one step of the pairing ritual: one or two players, or a terrain layout. */
export interface RitualBid {
  teamId: string
  moduleIndex: number
  step: RitualStep
  value: string[]
}

export interface RitualGame {
  role: NonNullable<Pairing['role']>
  moduleIndex: number
  t1Player: string
  t2Player: string
  layout: RoundLayout
}

type Sides<T> = Record<'t1' | 't2', T>

export interface RitualState {
  teamSize: number
  modules: readonly RitualModule[]
  /**
   * Index in `modules` of the group of games that the teams are pairing now; the length of `modules` once all are
   * paired.
   */
  moduleIndex: number
  /** The current step, such as "defender", in which each team chooses its Defender. */
  step?: RitualStep
  /** Which teams have not committed their choice for `step` yet. */
  awaiting: Sides<boolean>
  /** The players whom each team can still choose. */
  available: Sides<string[]>
  /** The player whom each team has chosen as its Defender for the games that are being paired now. */
  defending: Partial<Sides<string>>
  games: RitualGame[]
  complete: boolean
}

const MODULES = new Map<number, readonly RitualModule[]>([
  [3, ['main']],
  [4, ['main', 'champion']],
  [5, ['skirmish', 'main']],
  [6, ['skirmish', 'main', 'champion']],
  [7, ['skirmish', 'skirmish', 'main']],
  [8, ['skirmish', 'skirmish', 'main', 'champion']],
])

export const ritualModules = (teamSize = 0): readonly RitualModule[] =>
  MODULES.get(Math.round(teamSize)) ?? []

/** Layout of the games for which no team chooses one. It changes with each round. */
export const roundLayout = (round = 1): RoundLayout =>
  TERRAIN_LAYOUTS[(Math.max(1, Math.trunc(round) || 1) - 1) % TERRAIN_LAYOUTS.length]!

interface Ritual {
  teamSize: number
  /** Ids of the two teams. `members` has the ids of their players' entries. */
  teams: Sides<string>
  members: Sides<readonly string[]>
  bids: readonly RitualBid[]
  round: number
}

const NOBODY: Sides<boolean> = { t1: false, t2: false }

export function ritualState({ teamSize, teams, members, bids, round }: Ritual): RitualState {
  const modules = ritualModules(teamSize)
  const layout = roundLayout(round)
  const placed = new Set<string>()
  const games: RitualGame[] = []
  const place = (
    role: RitualGame['role'],
    moduleIndex: number,
    t1Player: string,
    t2Player: string,
    on = layout,
  ) => {
    games.push({ role, moduleIndex, t1Player, t2Player, layout: on })
    placed.add(t1Player).add(t2Player)
  }
  const free = (side: 't1' | 't2') => members[side].filter((id) => !placed.has(id))
  const state = (moduleIndex: number, more: Partial<RitualState> = {}): RitualState => ({
    teamSize,
    modules,
    moduleIndex,
    awaiting: NOBODY,
    available: { t1: free('t1'), t2: free('t2') },
    defending: {},
    games,
    complete: false,
    ...more,
  })

  for (const [at, module] of modules.entries()) {
    if (module === 'champion') {
      const [first, second] = [free('t1'), free('t2')]
      if (first.length !== 1 || second.length !== 1) return state(at)
      place('champion', at, first[0]!, second[0]!)
      continue
    }
    const chosen = (side: 't1' | 't2', step: RitualStep): string[] | undefined =>
      bids.find(
        ({ teamId, moduleIndex, step: made, value }) =>
          teamId === teams[side] &&
          moduleIndex === at &&
          made === step &&
          value.length === (step === 'attackers' ? 2 : 1),
      )?.value
    const step = MODULE_STEPS.find((each) => !chosen('t1', each) || !chosen('t2', each))
    if (step) {
      const awaiting = { t1: !chosen('t1', step), t2: !chosen('t2', step) }
      const defending = { t1: chosen('t1', 'defender')?.[0], t2: chosen('t2', 'defender')?.[0] }
      // Leave out each team's own Defender, who already has a game, although `games` doesn't list it yet.
      const others = (side: 't1' | 't2') => free(side).filter((id) => id !== defending[side])
      return state(at, { step, awaiting, defending, available: { t1: others('t1'), t2: others('t2') } })
    }
    const pick = (side: 't1' | 't2', each: RitualStep) => chosen(side, each)![0]!
    const on = (side: 't1' | 't2') => TERRAIN_LAYOUTS.find((each) => each === pick(side, 'layout')) ?? layout
    place(module, at, pick('t1', 'defender'), pick('t1', 'choice'), on('t1'))
    place(module, at, pick('t2', 'choice'), pick('t2', 'defender'), on('t2'))
    if (module === 'skirmish') continue
    const refused = (side: 't1' | 't2', taken: string) =>
      chosen(side, 'attackers')!.find((attacker) => attacker !== taken)
    const first = refused('t1', pick('t2', 'choice'))
    const second = refused('t2', pick('t1', 'choice'))
    if (first && second) place('refused', at, first, second)
  }
  return state(modules.length, { complete: true })
}

/**
 * Why a team can't make this choice in the pairing ritual; null if it can. `offered`: the two players whom the other
 * team offers as Attackers.
 */
export function validateBid(
  state: RitualState,
  side: 't1' | 't2',
  step: RitualStep,
  value: readonly string[],
  offered: readonly string[] = [],
): string | null {
  const { complete, available, defending } = state
  if (complete) return tr('The pairing ritual is already finished.')
  if (step !== state.step)
    return tr('Waiting on the {v} step, not {step}.', {
      v: state.step ? tr(STEP_LABEL[state.step]) : tr('next'),
      step: tr(STEP_LABEL[step]),
    })
  const [first, second] = value
  const isFree = (id: string) => available[side].includes(id)
  if (step === 'defender') {
    if (value.length !== 1) return tr('Pick exactly one Defender.')
    return isFree(first!) ? null : tr('That player is already in a game this round.')
  }
  if (step === 'attackers') {
    if (value.length !== 2) return tr('Pick exactly two Attackers.')
    if (first === second) return tr('Pick two different players.')
    if (value.some((id) => id === defending[side])) return tr('Your Defender already plays. Pick two others.')
    return value.every(isFree) ? null : tr('Those players are already in a game this round.')
  }
  if (step === 'choice') {
    if (value.length !== 1) return tr('Pick one of the two Attackers offered.')
    return offered.includes(first!) ? null : tr('That player is not one of the offered Attackers.')
  }
  return value.length === 1 && TERRAIN_LAYOUTS.some((layout) => layout === first)
    ? null
    : tr('Pick layout A, B or C.')
}
