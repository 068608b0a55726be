import { groupBy } from '@/basics/grouping'
import { norm } from '@/basics/names'
import type { Side } from '@/battle/sides'
import { EDITION_IDS, EDITION_IF_UNNAMED } from '@/w40k/data/editionIds'
import { PHASE_IDS, type PhaseId } from '@/w40k/data/phases'
import { getFactionData } from '@/w40k/data/registry'
import type { ArmyChoicePick, BattleSession } from '../../records'
import { ARMY_CHOICES, type ArmyChoice, datasheetChoiceByRule, printedChoices } from './armyChoices'
import type { ExtraOptionUses } from './armyChoiceTable'
import type { RuleOption } from './optionLists'

// Works out from the battle's stored picks when a choice can be made, how often, and how long a pick lasts. Uses are
// counted per window (a round or a turn), so that a player can change their mind within one.

/** The army of the player who makes the choice. */
export interface UnitsAndDetachments {
  units: readonly { name: string }[]
  detachments: readonly string[]
}

type Picks = Pick<BattleSession, 'armyChoices'>

/**
 * Whether both are the same player of a doubles team. Undefined means the first player, and any name means the second:
 * names aren't compared.
 */
export const isSameOwner = (one: string | undefined, other: string | undefined): boolean =>
  (one === undefined) === (other === undefined)

const picksOf = ({ armyChoices = [] }: Picks, side: Side, { rule }: ArmyChoice, owner?: string) =>
  armyChoices.filter((pick) => pick.side === side && isSameOwner(pick.owner, owner) && pick.rule === rule)

const windowKey = ({ window }: ArmyChoice, round: number, turn: Side) =>
  window === 'round' ? `r${round}` : `r${round}:${turn}`

const keyOf = (choice: ArmyChoice, { round, turn }: ArmyChoicePick) => windowKey(choice, round, turn)

/** The rounds or turns in which the player picked an option of this choice. */
const windowsOf = (session: Picks, side: Side, choice: ArmyChoice, owner?: string) =>
  new Set(picksOf(session, side, choice, owner).map((pick) => keyOf(choice, pick)))

const isAnswered = (session: BattleSession, side: Side, choice: ArmyChoice, owner?: string) =>
  windowsOf(session, side, choice, owner).has(windowKey(choice, session.round, session.activeTurn))

/** The picks that a choice shows as selected. */
export function windowPicks(session: BattleSession, side: Side, choice: ArmyChoice, owner?: string) {
  const picks = picksOf(session, side, choice, owner)
  const { round, activeTurn } = session
  if (choice.supersede) return picks.filter((pick) => pickActive(pick, session))
  if (choice.rounds || choice.duration === 'round') return picks.filter((pick) => pick.round === round)
  if (choice.oncePerBattle || choice.duration === 'battle') return picks
  return picks.filter((pick) => pick.round === round && pick.turn === activeTurn)
}

export const windowsUsed = (session: Picks, side: Side, choice: ArmyChoice, owner?: string): number =>
  windowsOf(session, side, choice, owner).size

export const windowAnswered = (
  choice: ArmyChoice,
  picks: readonly ArmyChoicePick[] | undefined,
  side: Side,
  owner: string | undefined,
  round: number,
  turn: Side,
): boolean =>
  windowsOf({ armyChoices: picks && [...picks] }, side, choice, owner).has(windowKey(choice, round, turn))

/** Whether the turn has reached this phase. */
export const hasReachedPhase = (session: BattleSession, phase: PhaseId): boolean =>
  PHASE_IDS.indexOf(session.phase) >= PHASE_IDS.indexOf(phase)

export function choiceWindowOpen(
  choice: ArmyChoice,
  session: BattleSession,
  side: Side,
  owner?: string,
): boolean {
  const { rounds, oncePerBattle, maxWindows = Number.POSITIVE_INFINITY } = choice
  const used = windowsUsed(session, side, choice, owner)
  if (rounds && !rounds.includes(session.round)) return false
  if (oncePerBattle && used > 0) return false
  if (used >= maxWindows && !isAnswered(session, side, choice, owner)) return false
  if (choice.window === 'round') return true
  const isTurn = choice.window === 'turn' || (session.activeTurn === side) === (choice.window === 'your')
  return isTurn && hasReachedPhase(session, choice.phase)
}

// ---- How often an option may be used ----

const hasUnit = (units: readonly { name: string }[], name: string) =>
  units.some((unit) => norm(unit.name).startsWith(norm(name)))

const openGrants = (
  { extraUses = [] }: ArmyChoice,
  army: UnitsAndDetachments | undefined,
): ExtraOptionUses[] =>
  army
    ? extraUses.filter(
        ({ detachment, unit }) =>
          army.detachments.includes(detachment) && (unit === undefined || hasUnit(army.units, unit)),
      )
    : []

/** Extra uses that the option doesn't share with others. */
const extraUsesOpen = (choice: ArmyChoice, army: UnitsAndDetachments | undefined, option: string): number =>
  openGrants(choice, army)
    .filter((grant) => !grant.shared && (grant.option === undefined || norm(grant.option) === norm(option)))
    .reduce((sum, { extra }) => sum + extra, 0)

export interface UsesSharedByOptions {
  rule: string
  left: number
  covers(option: string): boolean
}

/** Extra uses that several options share. */
const sharedUsesOpen = (choice: ArmyChoice, army: UnitsAndDetachments | undefined): UsesSharedByOptions[] =>
  openGrants(choice, army)
    .filter(({ shared }) => shared)
    .map(({ rule, extra, options }) => ({
      rule,
      left: extra,
      covers: (option) => !options || options.map(norm).includes(norm(option)),
    }))

/** Each picked option, with the number of rounds or turns in which it was picked. */
const usesOf = (choice: ArmyChoice, picks: readonly ArmyChoicePick[]): [option: string, uses: number][] =>
  [...groupBy(picks, ({ option }) => option)].map(([option, own]) => [
    option,
    new Set(own.map((pick) => keyOf(choice, pick))).size,
  ])

/** Options that can't be picked any more. A pick that the player can still change doesn't count. */
export function spentOptions(
  session: BattleSession,
  side: Side,
  choice: ArmyChoice,
  owner?: string,
  army?: UnitsAndDetachments,
): Set<string> {
  const now = windowKey(choice, session.round, session.activeTurn)
  const earlier = picksOf(session, side, choice, owner).filter((pick) => keyOf(choice, pick) !== now)
  // Without a limit for the whole battle, an option can be picked once per round.
  if (!choice.optionOncePerBattle)
    return new Set(earlier.flatMap(({ round, option }) => (round === session.round ? option : [])))
  const pools = sharedUsesOpen(choice, army)
  const uses = usesOf(choice, earlier).sort(([a], [b]) => (a < b ? -1 : 1))
  const allowance = (option: string) => 1 + extraUsesOpen(choice, army, option)
  for (const [option, count] of uses) {
    let over = count - allowance(option)
    for (const pool of pools.filter(({ covers }) => covers(option))) {
      const drawn = Math.max(0, Math.min(over, pool.left))
      pool.left -= drawn
      over -= drawn
    }
  }
  const isSpent = ([option, count]: [string, number]) =>
    count >= allowance(option) && !pools.some(({ left, covers }) => left > 0 && covers(option))
  return new Set(uses.filter(isSpent).map(([option]) => option))
}

export function choiceExhausted(
  session: BattleSession,
  side: Side,
  choice: ArmyChoice,
  options: readonly Pick<RuleOption, 'name'>[],
  owner?: string,
  repeat = false,
  army?: UnitsAndDetachments,
): boolean {
  if (!choice.optionOncePerBattle || !options.length || repeat) return false
  if (isAnswered(session, side, choice, owner)) return false
  const spent = spentOptions(session, side, choice, owner, army)
  return options.every(({ name }) => spent.has(name))
}

const spentUnlockUsed = (session: Picks, side: Side, choice: ArmyChoice, owner?: string): boolean =>
  usesOf(choice, picksOf(session, side, choice, owner)).some(([, uses]) => uses > 1)

const spentUnlockOpen = (
  session: Picks,
  side: Side,
  choice: ArmyChoice,
  units: UnitsAndDetachments['units'],
  owner?: string,
): boolean =>
  choice.spentUnlock !== undefined &&
  hasUnit(units, choice.spentUnlock.unit) &&
  !spentUnlockUsed(session, side, choice, owner)

const repeatWhileOpen = ({ repeatWhile }: ArmyChoice, units: UnitsAndDetachments['units']): boolean =>
  repeatWhile !== undefined && hasUnit(units, repeatWhile.unit)

/** Whether spent options may be taken again. */
export const repeatOpen = (
  session: Picks,
  side: Side,
  choice: ArmyChoice,
  units: UnitsAndDetachments['units'],
  owner?: string,
): boolean =>
  choice.mayBeRolled === true ||
  spentUnlockOpen(session, side, choice, units, owner) ||
  repeatWhileOpen(choice, units)

// ---- How long a pick lasts ----

const ALL_FORMS = ARMY_CHOICES.flatMap((choice) => [choice, ...(choice.earlier ?? [])])

/**
 * Finds a choice by the name of its rule. If the edition has no such choice, returns that of another edition or of a
 * boxed force, since a stored pick may belong to it.
 */
function choiceOfTable(rule: string, edition = EDITION_IF_UNNAMED): ArmyChoice | undefined {
  const isCalled = (choice: ArmyChoice) => choice.rule === rule
  return printedChoices(edition).find(isCalled) ?? ALL_FORMS.find(isCalled)
}

/** The choice that a pick belongs to: one from the table, or one that a unit of the side's factions offers. */
export function choiceOfPickedOption(
  { rule, side }: Pick<ArmyChoicePick, 'rule' | 'side'>,
  session: BattleSession,
): ArmyChoice | undefined {
  const { edition: own = EDITION_IF_UNNAMED, myFactionId, myPartnerArmy } = session
  const built = choiceOfTable(rule, own)
  if (built) return built
  const { opponentFactionId, opponentArmy, opponentPartnerArmy } = session
  const factions =
    side === 'me'
      ? [myFactionId, myPartnerArmy?.faction]
      : [opponentArmy?.faction ?? opponentFactionId, opponentPartnerArmy?.faction]
  for (const id of factions) {
    for (const edition of [own, ...EDITION_IDS]) {
      const faction = id && getFactionData(edition, id)
      const found = faction && datasheetChoiceByRule(faction, rule)
      if (found) return found
    }
  }
  return undefined
}

/** Whether the side has already used this army rule, if it can be used only once per battle. */
export const hasUsedOncePerBattle = ({ armyChoices = [] }: Picks, side: Side, rule: string): boolean =>
  armyChoices.some((pick) => pick.side === side && pick.rule === rule) && !!choiceOfTable(rule)?.oncePerBattle

const turnIndex = (round: number, turn: Side, { firstTurn }: BattleSession) =>
  round * 2 + (turn === firstTurn ? 0 : 1)

function pickActive(pick: ArmyChoicePick, session: BattleSession): boolean {
  const { supersede, duration = 'round' } = choiceOfPickedOption(pick, session) ?? {}
  const madeIn = turnIndex(pick.round, pick.turn, session)
  const isRound = pick.round === session.round
  switch (duration) {
    case 'round':
      return isRound
    case 'phase':
      return isRound && pick.turn === session.activeTurn && pick.phase === session.phase
    case 'two-turns': {
      const since = turnIndex(session.round, session.activeTurn, session) - madeIn
      return since === 0 || since === 1
    }
    case 'battle':
      return !(
        supersede &&
        session.armyChoices?.some(
          ({ side, owner, rule, round, turn }) =>
            side === pick.side &&
            isSameOwner(owner, pick.owner) &&
            rule === pick.rule &&
            turnIndex(round, turn, session) > madeIn,
        )
      )
  }
}

/** The player's picks that are in force now, for all rules. */
export const activePicks = (session: BattleSession, side: Side, owner?: string): ArmyChoicePick[] =>
  (session.armyChoices ?? []).filter(
    (pick) => pick.side === side && isSameOwner(pick.owner, owner) && pickActive(pick, session),
  )
