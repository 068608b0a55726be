/*
 * Builds the rows from which players mark units as destroyed, along with the units that give
 * command points or weapon keywords. `rowsOf` is the common step: it picks the sides to show,
 * gives each unit a key and looks up its mark. The unit names and labels are cached apart from the
 * destroyed flags, because the flags change far more often during a battle. `markable` puts the
 * two together, and `reuseEqualRows` then keeps the row objects that didn't change.
 */
import { distinctBy } from '@/basics/grouping'
import type { BySide, Side } from '@/battle/sides'
import { tg } from '@/i18n/content'
import { currentLanguage, tr } from '@/i18n/tr'
import { dataVersion } from '@/w40k/data/registry'
import { memoByRecord } from '@/w40k/lists/memo'
import { isMarkedDead, type MarkedUnit, markToken } from '@/w40k/lists/unitMarks'
import type { BattleSession } from '../records'
import { deadRowUids, markRowLabels } from '../rules/marks'
import { type BuffLeader, rosterBuffLeaders, sharedArmyBuffLeaders } from '../rules/rows/buffLeaders'
import { battleCommandPhaseSources } from '../rules/rows/cpSources'
import { type Battle, isLinked } from './battle'
import { unitInstancesOf } from './losses'
import { memoizeLast, reuseEqualRows } from './memo'

// The units that players can mark as destroyed, what bonuses they give while alive, and which of them are destroyed.

const NO_MARKS: NonNullable<BattleSession['deadCpUnits']> = { me: [], opponent: [] }
/**
 * Shared constants, so that a battle without losses or added units gives the same object on each
 * read, and not a new one that looks like a change.
 */
const NO_LOSSES = { me: {}, opponent: {} }
const NO_UNITS: NonNullable<BattleSession['spawned']> = []

const marksOf = ({ session }: Battle) => session.deadCpUnits ?? NO_MARKS

/** The sides that this phone shows. */
const sidesOf = ({ session }: Battle): Side[] => (isLinked(session) ? ['me'] : ['me', 'opponent'])

const leadersOfList = memoByRecord(rosterBuffLeaders)
const leadersOfArmy = memoByRecord(sharedArmyBuffLeaders)

function leadersOf({ session, roster }: Battle): BySide<BuffLeader[]> {
  const { doubles, myPartnerArmy, opponentArmy, opponentPartnerArmy } = session
  const shared = (army: typeof opponentArmy) => (army ? leadersOfArmy(army) : [])
  // A teammate's army that is still in the session after doubles is turned off adds no leaders.
  const partner = (army: typeof opponentArmy) => (doubles ? shared(army) : [])
  return {
    me: [...(roster ? leadersOfList(roster) : []), ...partner(myPartnerArmy)],
    opponent: [...shared(opponentArmy), ...partner(opponentPartnerArmy)],
  }
}

/** Lists the units of both sides, and whether each is destroyed. While linked, lists only this player's side. */
function rowsOf<Unit extends MarkedUnit>(battle: Battle, units: BySide<readonly Unit[]>) {
  const marks = marksOf(battle)
  // The side is part of the key, because both players can field units with the same mark token.
  return sidesOf(battle).flatMap((side) =>
    units[side].map((unit) => ({
      side,
      ...unit,
      key: `${side}|${markToken(unit)}`,
      dead: isMarkedDead(marks[side], unit),
    })),
  )
}

const cpGenerators = (battle: Battle) =>
  rowsOf(battle, battleCommandPhaseSources(battle.session, battle.roster))

const buffLeaders = (battle: Battle) => rowsOf(battle, leadersOf(battle))

/** All units with their labels, each listed once. Those that give command points or weapon keywords come first. */
function nameUnits(battle: Battle) {
  const units = { me: unitInstancesOf(battle, 'me'), opponent: unitInstancesOf(battle, 'opponent') }
  const labels = { me: markRowLabels(units.me), opponent: markRowLabels(units.opponent) }
  // The same unit can appear in all three groups under one key, and the order decides which text
  // it shows: a unit that gives 1 command point reads "+1 CP/ROUND" rather than "IN PLAY".
  const rows = [
    ...cpGenerators(battle).map((row) => ({
      ...row,
      what: tr('+{amount} CP/ROUND', { amount: row.amount }),
    })),
    ...buffLeaders(battle).map((row) => ({
      ...row,
      what: row.keywords.map((keyword) => `[${tg(keyword).toUpperCase()}]`).join(' '),
    })),
    ...rowsOf(battle, units).map((row) => ({ ...row, what: tr('IN PLAY') })),
  ]
  // The `dead` flag that `rowsOf` added is dropped here. This result is cached without the marks
  // among its inputs, so a flag kept in it would go stale; `markable` adds a current one. A unit
  // without a label of its own shows its name.
  return distinctBy(rows, ({ key }) => key).map(({ key, side, name, uid, list, what }) => {
    const label = labels[side].get(markToken({ name, uid, list })) ?? name
    return { key, side, name, uid, list, label, what }
  })
}

/** Caches the units' names and labels, which don't change when a unit is lost. */
const named = memoizeLast(nameUnits, ({ session, roster }) => [
  dataVersion(),
  currentLanguage(),
  roster,
  session.roomCode,
  session.doubles,
  session.teamWarlord,
  session.myPartnerArmy,
  session.opponentArmy,
  session.opponentPartnerArmy,
])

/**
 * `named` serves both as the source and as an input: it returns the same array until a list, the
 * language or the data changes. Destroying a unit therefore only recomputes the flags, and of ten
 * rows `reuseEqualRows` replaces one.
 */
const markable = memoizeLast(
  (battle) => {
    const marks = marksOf(battle)
    return named(battle).map((unit) => ({ ...unit, dead: isMarkedDead(marks[unit.side], unit) }))
  },
  (battle) => [named(battle), battle.session.deadCpUnits],
)

export const markedUnitQueries = {
  cpGenerators,
  buffLeaders,
  markableUnits: reuseEqualRows(markable, ({ key }) => key),
  destroyedUnits: marksOf,
  // Returns a function, as the answer also depends on the side and on the rows being shown. The
  // marks are resolved against all units of the side, not just the given rows.
  deadListRows:
    (battle: Battle) =>
    (side: Side, rows: readonly { uid: string }[], army = 0): Set<string> =>
      deadRowUids(marksOf(battle)[side], unitInstancesOf(battle, side), rows, army),
  modelsLost: ({ session }: Battle) => session.modelsLost ?? NO_LOSSES,
  spawnedUnits: ({ session }: Battle) => session.spawned ?? NO_UNITS,
}
