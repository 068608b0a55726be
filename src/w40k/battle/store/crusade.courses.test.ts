/*
 * Plays random courses of Crusade actions on the devices of one test account and checks that the
 * devices agree in the end. An action picks something that is possible on its device, performs it
 * and returns a description, or returns nothing if it can't be done. Along the way, the actions
 * note in the `Table` what must come of them: who fought, what experience was gained, which
 * honours are left and which battles were deleted. When a course ends, the devices are brought to
 * rest, and the force, its armies and the battle log are compared with each other and with these
 * notes.
 */
import { expect, vi } from 'vitest'
import { playRandomCourses } from '@/platform/testing/courses'
import type { ItemCloud } from '@/sync/syncedStore'
import { moveOnRandomDevice, setUpTestAccount, type TestAccount, type TestApp } from '@/sync/testing/devices'
import { draftToSettlement, newSettleDraft, setDraftUnit } from '@/w40k/lists/crusade/battleSettlementDraft'
import { musterArmy } from '@/w40k/lists/crusade/muster'
import { type CrusadeList, newEntryTimeAndIds } from '@/w40k/lists/crusade/records'
import { settleBattleTx } from '@/w40k/lists/crusade/settle'
import { addHonourTx, buyRequisitionTx, setMusterTx } from '@/w40k/lists/crusade/transactions'
import { unitFacts } from '@/w40k/lists/crusade/unitCard'
import { crusadeForce, entry, list } from '@/w40k/lists/testing'
import { crusadeGameOf, unsettledCrusadeGames } from '../rules/formats/crusade'
import { battle } from '../testing'

vi.spyOn(console, 'warn').mockReturnValue()

/**
 * The id has to begin like those of other lists. Otherwise, `isList` would assign the force to the
 * battles.
 */
const FORCE = 'list-force'
const isList = (id: string) => id.startsWith('list-')

/** The cloud table holds lists and battles. This pulls only one of the two kinds. */
const tableOf = <T>(cloud: ItemCloud<T>, isOwn: (id: string) => boolean): ItemCloud<T> => ({
  ...cloud,
  // Only pulls are filtered. A pull that gives null stays null and doesn't turn into an empty
  // list, which would look like an answer without items.
  pull: async (...args) => (await cloud.pull(...args))?.filter(({ id }) => isOwn(id)) ?? null,
})

/**
 * Joins a list store and a battle store, on the same storage and cloud, into the single store that
 * the account's moves and the actions below work with.
 */
const account = await setUpTestAccount(
  async () => ({
    ...(await import('@/w40k/lists/listStore')),
    ...(await import('@/w40k/lists/operations')),
    ...(await import('./battleStore')),
  }),
  ({ createListStore, createListOperations, createBattleStore }, storage, cloud) => {
    const lists = createListStore(storage, tableOf(cloud, isList))
    const log = createBattleStore(
      storage,
      tableOf(cloud, (id) => !isList(id)),
    )
    // Either store can have an open offer. The joined store shows the first one, so it has an
    // offer until both are answered.
    const offers = () => [lists, log].filter((store) => store.data.getState().offer)
    return {
      ...createListOperations(lists),
      ...log,
      lists: () => lists.data.getState().items,
      // Gives access to the battle store's state, because `data` is replaced below by one that
      // holds only the offer.
      now: () => log.data.getState(),
      data: { getState: () => ({ offer: offers()[0] }) },
      answerOffer: (yes: boolean) => offers().map((store) => store.answerOffer(yes)),
      follow(...user: Parameters<typeof log.follow>) {
        lists.follow(...user)
        log.follow(...user)
      },
      saved: () => Promise.all([lists.saved(), log.saved()]).then(() => {}),
      stop() {
        lists.stop()
        log.stop()
      },
    }
  },
)

type Store = Awaited<ReturnType<typeof account.begin>>['apps'][number]['store']

interface Table extends TestAccount<Store> {
  /**
   * Numbers the armies, losses and honours, so that their ids and names stay unique across all
   * devices of a course.
   */
  deeds: number
  /** The units that fought each battle. */
  fought: Map<string, string[]>
  /** The experience that each unit gained, by entry in the force's log. */
  gains: Map<string, Record<string, number>>
  /** Honours that must still be there at the end. */
  honours: Set<string>
  /**
   * Battles whose record may be missing at the end. Ending such a battle again can take it off
   * this list.
   */
  deleted: Set<string>
}

/**
 * The cast holds only on a device that has the force. Within the actions, `doing` makes sure of
 * that.
 */
const forceOf = ({ getRoster }: Store) => getRoster(FORCE) as CrusadeList
const armiesOf = ({ lists }: Store) => lists().filter(({ crusadeArmyOf }) => crusadeArmyOf === FORCE)
const isPlaying = ({ apps }: Table) => apps.some(({ store }) => store.now().session)
const now = () => new Date().toISOString()

// ---- What players do ----

type Act = Parameters<typeof moveOnRandomDevice<Store, Table>>[0]

/** Performs an action on some device. Does nothing if the device is signed out, and so doesn't have the force. */
const doing = (act: Act) =>
  moveOnRandomDevice<Store, Table>((app, ...others) => (forceOf(app.store) ? act(app, ...others) : undefined))

const musters = doing(({ store }, table, chance) => {
  const force = forceOf(store)
  // Leaves out about a third of the units. If none is left, there is nothing to muster.
  const uids = force.units.map(({ uid }) => uid).filter(() => !chance.oneIn(3))
  if (!uids.length) return
  const { battles, session } = store.now()
  const last = store.getRoster(force.crusade.armyRosterId ?? '')?.id
  // The previous army is replaced, unless a battle still needs it.
  const needed = unsettledCrusadeGames(battles, force, store.getRoster).map(({ rosterId }) => rosterId)
  // The army is not free if the running battle uses it or an unsettled game still refers to it. It
  // then stays, and the new one gets an id such as list-army4.
  const isFree = last && ![session?.rosterId, ...needed].includes(last)
  const id = isFree ? last : `list-army${++table.deeds}`
  const army = musterArmy(force, { size: { name: '', points: 1000 }, uids }, { id, now: now() })
  if (isFree) store.updateCrusade(id, () => army)
  else store.importRoster(army)
  // The force is pointed to the army only after that army is in the list store.
  store.updateCrusade(FORCE, (roster) => setMusterTx(roster, id, uids))
  return `musters ${id}: ${uids}`
})

const changesArmy = doing(({ store }, table, chance) => {
  const army = chance.oneOf(armiesOf(store))
  const unit = chance.oneOf(army?.units ?? [])
  // `ends` reads the units that fought from the army as it is at the end of the battle. A change
  // during a battle, on whichever device, would blur who took part.
  if (!army || !unit || isPlaying(table)) return
  store.setRosterLocked(army.id, false)
  const change = chance.oneOf(['removeUnit', 'duplicateUnit', 'deleteRoster'] as const)
  store[change](army.id, unit.uid)
  return `${change} ${army.id} ${unit.uid}`
})

const begins = doing(({ store }, _, chance) => {
  // A battle may be fought with the force itself or with one of the armies mustered from it.
  const army = chance.oneOf([forceOf(store), ...armiesOf(store)])
  if (store.now().session) return
  const crusadeGame = { forceId: FORCE, agendas: [], blessings: [], points: 0 }
  // The battle carries a copy of the army, which `ends` uses if the army is no longer in the list
  // store.
  store.startSession(battle({ rosterId: army.id, keptList: army, startedAt: now(), crusadeGame }))
  return `begins a battle with ${army.id}`
})

const losesUnit = doing(({ store }, table, chance) => {
  const { session } = store.now()
  const unit = chance.oneOf(store.getRoster(session?.rosterId ?? '')?.units ?? [])
  if (!session || !unit) return
  const { uid, name } = unit
  const moment = { at: now(), round: 1, phase: 'shooting', turn: 'me' } as const
  const who = { id: `${++table.deeds}`, side: 'me', name, uid, list: session.rosterId } as const
  // The new row is added to the earlier ones. The same unit can be lost twice, which counts as one
  // loss when the battle is settled.
  store.updateSession({ destroyedLog: [...(session.destroyedLog ?? []), { ...who, ...moment, dead: true }] })
  return `loses ${uid}`
})

const ends = doing(({ store, device }, { apps, fought, deleted }, chance) => {
  const { session } = store.now()
  if (!session) return
  const army = store.getRoster(session.rosterId!) ?? session.keptList
  // Gives 0, 10 or 20 points against the opponent's 10, so losses, draws and wins all occur.
  const primary = chance.below(3) * 10
  const id = store.endSession(
    { me: { ...session.me, primary }, opponent: { ...session.opponent, primary: 10 } },
    army,
  )!
  // A resumed battle ends under the same id. The units noted at its first end still count, even if
  // the army has changed since.
  const units = fought.get(id) ?? army!.units.map(({ uid }) => uid)
  fought.set(id, units)
  // If the record was deleted in the meantime, the later change counts, by the clocks of both devices.
  if (apps.every((other) => other.device.clock <= device.clock)) deleted.delete(id)
  return `ends the battle ${id}, fought by ${units}`
})

const goesOn = doing(({ store }) => {
  const [last] = store.now().battles
  // Only the battle that this device ended last can be resumed, and only while no other is running
  // on it.
  if (!last || !store.canReopen(last.id)) return
  store.reopenBattle(last.id)
  return `resumes the battle ${last.id}`
})

const settles = doing(async ({ store }, { fought, gains }, chance) => {
  const { battles, session } = store.now()
  const force = forceOf(store)
  const record = chance.oneOf(unsettledCrusadeGames(battles, force, store.getRoster))
  // A battle that is being played again on this device has no final result yet, so it isn't
  // settled now.
  if (!record || session?.endedAs === record.id) return
  let draft = newSettleDraft(crusadeGameOf(record, store.getRoster)!, record)
  const asked = draft.units.filter(({ gone }) => !gone)
  const there = fought.get(record.id)!.filter((uid) => force.units.some((unit) => unit.uid === uid))
  const fell = (uid: string) => record.destroyedLog!.some((row) => row.uid === uid)
  // The form must ask about exactly those units that fought and are still in the force, in the
  // same order, with the lost ones marked as destroyed.
  expect(asked.map(({ uid, destroyed }) => [uid, destroyed])).toEqual(there.map((uid) => [uid, fell(uid)]))
  const gained: Record<string, number> = {}
  for (const { uid, destroyed } of asked) {
    const bonusXp = chance.below(3)
    // A destroyed unit always gets the same roll, so the sum below holds for it too: one point for
    // the battle plus the bonus, for example 1 + 2 = 3.
    draft = setDraftUnit(draft, force, uid, { bonusXp, ...(destroyed && { roll: 6 }) })
    gained[uid] = 1 + bonusXp
  }
  // Another device's changes to the force may arrive while the player fills in the form.
  await vi.advanceTimersByTimeAsync(chance.below(3000))
  const settlement = draftToSettlement(draft)
  // The settlement is applied to the force as it is after the wait, not to the `force` that was
  // read before it.
  store.updateCrusade(FORCE, (roster) =>
    settleBattleTx(roster, settlement, unitFacts(roster), newEntryTimeAndIds()),
  )
  const { id } = forceOf(store).crusade.log.find(({ battleId }) => battleId === record.id)!
  // Another device may have settled this battle during the wait. Gains already noted for the entry
  // stay, and those of this form don't replace them.
  if (!gains.has(id)) gains.set(id, gained)
  return `settles ${record.id}: ${JSON.stringify(gained)}`
})

const earnsHonour = doing(({ store }, table, chance) => {
  const { uid } = chance.oneOf(forceOf(store).units)
  const honour = { kind: 'custom', name: `honour ${++table.deeds}`, points: 1 } as const
  store.updateCrusade(FORCE, (roster) => addHonourTx(roster, uid, honour, newEntryTimeAndIds()))
  // The name is unique, so the check at the end can tell by it whether this honour was lost.
  table.honours.add(honour.name)
  return `gives ${uid} ${honour.name}`
})

const raisesLimit = doing(({ store }) => {
  store.updateCrusade(FORCE, (roster) => buyRequisitionTx(roster, 'supply', newEntryTimeAndIds()))
  return 'raises the Supply Limit'
})

const changesForce = doing(({ store }, table, chance) => {
  const { units } = forceOf(store)
  const { uid, name, crusade } = chance.oneOf(units)
  if (chance.oneIn(3)) {
    // Where there is nothing to undo, the action counts as not done. Otherwise, a removed unit may
    // be back with its honours, and these are expected again from now on.
    if (!store.undoRoster(FORCE)) return
    for (const unit of forceOf(store).units)
      for (const honour of unit.crusade?.honours ?? []) table.honours.add(honour.name)
    return 'undoes the last change to the force'
  }
  if (chance.oneIn(3)) {
    // The unit gets another datasheet but keeps its uid. Its experience and honours are still
    // expected at the end.
    store.updateUnit(FORCE, uid, { unitId: 'another datasheet' })
    return `replaces ${uid}`
  }
  // Units are removed only from a force of five or more, so at least four are left for the other
  // actions.
  if (units.length < 5) {
    store.addUnit(FORCE, { unitId: name, name, tierIndex: 0, points: 0 })
    return `buys ${forceOf(store).units.at(-1)!.uid}`
  }
  store.removeUnit(FORCE, uid)
  // The honours were read before the removal. They go with the unit, so they are no longer
  // expected.
  for (const honour of crusade?.honours ?? []) table.honours.delete(honour.name)
  return `removes ${uid}`
})

const correctsRecord = doing(({ store }, { deleted }, chance) => {
  const { battles, session } = store.now()
  const record = chance.oneOf(battles)
  // Leaves alone the record of a battle that has been resumed on this device, because its next end
  // will write the record again.
  if (!record || session?.endedAs === record.id) return
  // Don't delete a corrected record: the other devices might never hear of its new result.
  if (!record.scoredAt && chance.oneIn(3)) {
    store.deleteBattle(record.id)
    deleted.add(record.id)
    return `deletes ${record.id}`
  }
  const myScore = chance.below(3) * 10
  // The result follows from the score against 10: 20 is a win, 10 a draw and 0 a loss.
  const result = myScore > 10 ? 'win' : myScore < 10 ? 'loss' : 'draw'
  store.updateBattle(record.id, { result, myScore, opponentScore: 10 })
  return `corrects ${record.id} to a ${result}`
})

/** Updates the force's results and its armies' unit cards, as the app does by itself while the force's page is open. */
function look({ store }: TestApp<Store>): void {
  const { battles, session } = store.now()
  // For a battle whose record was deleted, the lookup gives undefined.
  store.settleCrusadeResults(FORCE, (id) => battles.find((record) => record.id === id)?.result)
  store.settleCrusadeCards(session?.rosterId ?? null)
}

const looks = doing((app) => {
  look(app)
  return 'opens the force’s page'
})

// ---- Checks ----

/**
 * The force's totals must match its log. Battle results come from the battle log, where they may have been corrected.
 */
function expectForce({ units, crusade, pointsLimit }: CrusadeList, { gains }: Table, { getBattle }: Store) {
  const { rp, battles, wins, draws, losses, log } = crusade
  const settled = log.filter(({ kind }) => kind === 'battle')
  // The battle log has the last word on a result. If the record is gone, the result in the force's
  // own entry counts.
  const results = settled.map(({ battleId, result }) => getBattle(battleId!)?.result ?? result)
  const [won, drawn, lost] = ['win', 'draw', 'loss'].map((one) => results.filter((result) => result === one))
  expect([battles, wins, draws, losses]).toEqual([settled.length, won!.length, drawn!.length, lost!.length])
  // A force starts with 5, and an entry without `rp` changes nothing. Entries of 1, 1 and -1, for
  // example, must give 6.
  expect(rp).toBe(log.reduce((sum, entry) => sum + (entry.rp ?? 0), 5))
  // The force was imported with a limit of 1000. Two supply purchases, for example, must make it
  // 1400.
  expect(pointsLimit).toBe(1000 + 200 * log.filter(({ req }) => req === 'supply').length)
  for (const { uid, crusade: card } of units) {
    // Battles that gave the unit nothing drop out, so the length is the number of its battles.
    // Gains of 1 and 3 mean two battles and 4 experience.
    const gained = settled.flatMap(({ id }) => gains.get(id)?.[uid] ?? [])
    const xp = gained.reduce((sum, one) => sum + one, 0)
    // The uid is on both sides only so that a failed check names the unit.
    expect([uid, card?.battles ?? 0, card?.xp ?? 0]).toEqual([uid, gained.length, xp])
  }
}

playRandomCourses('a Crusade force has what its battles and purchases gave it, on every device', {
  times: 25,
  length: 50,
  async begin(chance) {
    const table: Table = {
      ...(await account.begin(chance)),
      deeds: 0,
      fought: new Map(),
      gains: new Map(),
      honours: new Set(),
      deleted: new Set(),
    }
    // Two units share a name, so mixing up units by name instead of by uid would show in the
    // totals.
    const units = ['Boyz', 'Boyz', 'Nobz'].map((name, at) => entry(`u${at}`, { name }))
    const crusade = crusadeForce({ startedAt: '2026-02-01T10:00:00.000Z' })
    const times = { createdAt: now(), updatedAt: now() }
    table.apps[0]!.store.importRoster(list(units, { id: FORCE, pointsLimit: 1000, crusade, ...times }))
    // Lets the devices come to rest with the new force before the random moves begin.
    await account.calm(table)
    return table
  },
  moves: [
    ...account.moves,
    [4, musters],
    [3, changesArmy],
    [8, begins],
    [4, losesUnit],
    [8, ends],
    [3, goesOn],
    [10, settles],
    [3, earnsHonour],
    [2, raisesLimit],
    [6, changesForce],
    [3, correctsRecord],
    [3, looks],
  ],
  async end(table) {
    await account.calm(table)
    for (const app of table.apps) {
      look(app)
      // `look` names the army of a battle that is still running. This call names none, because the
      // unit cards of all armies are compared below.
      app.store.settleCrusadeCards(null)
    }
    const { store } = table.apps[0]!
    const [force, { battles }] = [forceOf(store), store.now()]
    for (const { name, store: other } of table.apps) {
      // Nothing is awaited between the updates above and this comparison, so each device must have
      // worked out the same force by itself.
      expect(forceOf(other), name).toEqual(force)
      expect(other.now().battles, name).toEqual(battles)
    }
    expectForce(force, table, store)
    const cards = new Map(force.units.map(({ uid, crusade }) => [uid, crusade?.xp]))
    for (const { uid, crusade } of armiesOf(store).flatMap(({ units }) => units))
      if (cards.has(uid)) expect([uid, crusade?.xp ?? 0]).toEqual([uid, cards.get(uid) ?? 0])

    const logged = battles.map(({ id }) => id)
    // A deleted battle may be missing, but it may also be there, so only the others are required.
    expect(logged).toEqual(
      expect.arrayContaining([...table.fought.keys()].filter((id) => !table.deleted.has(id))),
    )
    const waiting = unsettledCrusadeGames(battles, force, store.getRoster).map(({ id }) => id)
    const settled = force.crusade.log.flatMap(({ battleId }) => battleId ?? [])
    // Each logged battle must be either waiting or settled, and just once: a battle in both lists,
    // or settled twice, would make the right side longer. Settled battles whose record was deleted
    // are left out.
    expect(logged.toSorted()).toEqual([...waiting, ...settled.filter((id) => logged.includes(id))].sort())
    const honours = store
      .lists()
      .flatMap(({ units }) => units.flatMap(({ crusade }) => crusade?.honours ?? []))
    // Honours are looked for in the force and in its armies. Further ones may exist, but none that
    // was noted may be lost.
    expect(honours.map(({ name }) => name)).toEqual(expect.arrayContaining([...table.honours]))
  },
  clear: account.clear,
})
