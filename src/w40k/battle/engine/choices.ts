import { norm } from '@/basics/names'
import type { BySide, Side } from '@/battle/sides'
import { flip } from '@/battle/sides'
import { tr } from '@/i18n/tr'
import { EDITION_IF_UNNAMED } from '@/w40k/data/editionIds'
import type { EditionId, Faction } from '@/w40k/data/records'
import { dataVersion, getFactionData } from '@/w40k/data/registry'
import type { SharedArmy, SharedArmyUnit } from '@/w40k/lists/armyRecord'
import type { Roster } from '@/w40k/lists/records'
import { rosterToShared } from '@/w40k/sharing/sharedArmy'
import type { SessionPatch } from '../records'
import { secondaryInfo } from '../rules/cards/secondaryCards'
import type { UnitsAndDetachments } from '../rules/choices/armyChoicePicks'
import {
  type ArmyChoice,
  armyChoicesFor,
  cardChoicesFor,
  choiceOptions,
  preBattleChoicesFor,
  teamSharesRule,
} from '../rules/choices/armyChoices'
import { type PickableUnit, reindexedPick, unitChoiceOptions } from '../rules/choices/cardChoices'
import type { RuleOption } from '../rules/choices/optionLists'
import { forceKindOf } from '../rules/formats/doubles'
import { unitChoiceLabels } from '../rules/unitLabels'
import { type Battle, isLinked } from './battle'
import { memoizeLast } from './memo'

// The choices that both players' armies offer, recomputed only when an army changes.

export interface ChoiceOption extends RuleOption {
  /** Labels of the units attached to this one: a pick of any of them counts as this option. */
  covers?: readonly string[]
}

export interface OfferedChoice {
  choice: ArmyChoice
  side: Side
  /** The teammate whose army chooses; absent for the side's own army. */
  owner?: string
  /** The choice is made on the other phone; this one only shows the result. */
  isElsewhere?: true
  army: UnitsAndDetachments
  options: readonly ChoiceOption[]
}

interface Chooser {
  side: Side
  owner?: string
  factionId: string
  faction?: Faction
  detachments: readonly string[]
  units: readonly PickableUnit[]
}

function chooser(
  side: Side,
  factionId = '',
  edition: EditionId | undefined,
  army: Pick<Chooser, 'detachments' | 'units' | 'owner'>,
): Chooser {
  return { side, factionId, faction: getFactionData(edition ?? EDITION_IF_UNNAMED, factionId), ...army }
}

const sharedChooser = (side: Side, army: SharedArmy, owner?: string): Chooser =>
  chooser(side, army.faction, army.edition, {
    detachments: army.detachments,
    units: army.units,
    ...(owner !== undefined && { owner }),
  })

/** Every army in the battle, with what its choices depend on. Each side's own army comes before its teammate's. */
function choosersOf({ session, roster }: Battle): Chooser[] {
  const { edition, doubles, myFactionId, myDetachments = [], opponentArmy, opponentFactionId } = session
  const partner = (side: Side, army: SharedArmy | undefined, name: string) =>
    doubles && army ? [sharedChooser(side, army, name)] : []
  return [
    chooser('me', myFactionId, roster?.edition, { detachments: myDetachments, units: roster?.units ?? [] }),
    ...partner('me', session.myPartnerArmy, session.myPartnerName || tr('Teammate')),
    opponentArmy
      ? sharedChooser('opponent', opponentArmy)
      : chooser('opponent', opponentFactionId, edition, { detachments: [], units: [] }),
    ...partner('opponent', session.opponentPartnerArmy, session.opponentPartnerName || tr('Their Teammate')),
  ]
}

/** Choices on datasheets come first. For example, Angron can re-roll the dice from which Blessings are then chosen. */
function choicesOf(who: Chooser, captain: Chooser): ArmyChoice[] {
  const { factionId, faction, detachments, units, owner } = who
  const names = units.map(({ name }) => name)
  const ofArmy = armyChoicesFor(factionId, detachments, faction?.edition)
  const ofCards = cardChoicesFor(faction, names)
  if (owner === undefined) return [...ofCards, ...ofArmy, ...preBattleChoicesFor(faction, names)]
  const unified = forceKindOf([captain.factionId, factionId]) === 'unified'
  const shared = armyChoicesFor(captain.factionId, captain.detachments, captain.faction?.edition)
  return [...ofCards, ...ofArmy.filter((choice) => !teamSharesRule(choice, unified, shared))]
}

function targetOptions(enemies: readonly PickableUnit[]): ChoiceOption[] {
  // Leave out nicknames, which only the units' own player knows.
  const units = enemies.map((unit) => ({ ...unit, nickname: undefined }))
  const labels = unitChoiceLabels(units)
  return unitChoiceOptions(units).map(({ label, group }) => ({
    name: label,
    text: '',
    covers: group.flatMap((at) => (labels[at] === label ? [] : labels[at]!)),
  }))
}

function optionsOf(
  choice: ArmyChoice,
  { faction, detachments, units }: Chooser,
  enemies: readonly PickableUnit[],
) {
  if (choice.targets === 'opponent-units') return targetOptions(enemies)
  if (choice.targets !== 'own-rule-units') return choiceOptions(choice, faction, detachments)
  const carriers = new Set(
    faction?.units
      .filter(({ abilities }) => abilities.some(({ name }) => norm(name) === norm(choice.rule)))
      .map(({ name }) => name),
  )
  return unitChoiceLabels(units.filter(({ name }) => carriers.has(name))).map((name) => ({ name, text: '' }))
}

function makeChoices(battle: Battle) {
  const choosers = choosersOf(battle)
  const unitsOf = (side: Side) => choosers.filter((who) => who.side === side).flatMap(({ units }) => units)
  const units: BySide<readonly PickableUnit[]> = { me: unitsOf('me'), opponent: unitsOf('opponent') }
  const offered = choosers.flatMap((who) => {
    const { side, owner } = who
    const isElsewhere = side === 'opponent' && isLinked(battle.session)
    const captain = choosers.find((other) => other.side === side)!
    return choicesOf(who, captain).map(
      (choice): OfferedChoice => ({
        choice,
        side,
        ...(owner !== undefined && { owner }),
        ...(isElsewhere && { isElsewhere }),
        army: who,
        options: optionsOf(choice, who, units[flip(side)]),
      }),
    )
  })
  // A choice without options doesn't open a sheet.
  const asking = offered.filter(({ options, isElsewhere }) => options.length && !isElsewhere)
  return { offered, units, rules: new Set(asking.map(({ choice }) => norm(choice.rule))) }
}

const choices = memoizeLast(makeChoices, ({ session, roster }) => [
  dataVersion(),
  roster,
  session.edition,
  session.roomCode,
  session.doubles,
  session.myFactionId,
  session.myDetachments,
  session.myPartnerArmy,
  session.myPartnerName,
  session.opponentFactionId,
  session.opponentArmy,
  session.opponentPartnerArmy,
  session.opponentPartnerName,
])

// ---- Picks for cards: what was picked stays picked, even if the list changes ----

/** Whether the units picked for a secondary card of `side` belong to this phone's player. */
const namesOwn = (side: Side, name: string) =>
  (secondaryInfo(name)?.choice?.from === 'owner') === (side === 'me')

const unitIds = (battle: Battle): string[] => choices(battle).units.me.map(({ uid, name }) => uid ?? name)

/** The order of the player's units, stored when their army is sent: the other phone has them in this order. */
export const pickOrderPatch = (battle: Battle): SessionPatch =>
  isLinked(battle.session) ? { pickOrder: unitIds(battle) } : {}

function ordersOf(battle: Battle): { now: string[]; kept: readonly string[] } {
  const now = unitIds(battle)
  const { pickOrder = [] } = battle.session
  // Ignore the stored order if it belongs to another list.
  return { now, kept: pickOrder.some((id) => now.includes(id)) ? pickOrder : now }
}

const withNew = (kept: readonly string[], now: readonly string[]) => [
  ...kept,
  ...now.filter((id) => !kept.includes(id)),
]

/** The player's list as sent to the other phone. Its units keep their places, since picks refer to them by index. */
export function armyToSend(battle: Battle, roster: Roster): SharedArmy {
  const army = rosterToShared(roster, battle.session.myName)
  const { now, kept } = ordersOf({ ...battle, roster })
  const order = withNew(kept, now)
  const placeOf = ({ uid, name }: SharedArmyUnit) => order.indexOf(uid ?? name)
  return { ...army, units: army.units.sort((one, other) => placeOf(one) - placeOf(other)) }
}

/**
 * Prepares a pick of units for storage: turns each index in the current list into one in `pickOrder`, where units keep
 * their places.
 */
export function asStoredPick(battle: Battle, side: Side, name: string, pick: string) {
  if (!namesOwn(side, name)) return { pick }
  const { now, kept } = ordersOf(battle)
  const pickOrder = withNew(kept, now)
  return { pick: reindexedPick(pick, now, pickOrder), pickOrder }
}

/** Converts a stored pick of units for the screen: turns each index in `pickOrder` into one in the current list. */
const pickToday = (battle: Battle) => (side: Side, name: string, pick: string | undefined) => {
  if (!pick || !namesOwn(side, name)) return pick
  const { now, kept } = ordersOf(battle)
  return reindexedPick(pick, kept, now)
}

export const choiceQueries = {
  pickToday,
  offeredChoices: (battle: Battle) => choices(battle).offered,
  /** Rules whose choice opens a sheet of its own, by name as `norm` returns it. */
  choiceRules: (battle: Battle): ReadonlySet<string> => choices(battle).rules,
  /** Each side's units, including a teammate's. */
  choiceUnits: (battle: Battle) => choices(battle).units,
}
