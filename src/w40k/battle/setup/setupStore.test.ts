/*
 * Drives the setup store as the app would: `change` makes the player's choices, `surround` brings
 * new lists or another battle, and `takeDraft` picks up a draft written elsewhere. The stores
 * share one stored draft, so a second store stands for opening the screen again, and writing or
 * clearing the draft directly stands for another window. Within a test the order of the calls
 * matters, since each step builds on the choices that the last one left.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import type { Roster } from '@/w40k/lists/records'
import { crusadeCard, crusadeForce, entry, list } from '@/w40k/lists/testing'
import { clearSetupDraft, getSetupDraft, setSetupDraft } from '../store/setupDraft'
import { army, battle } from '../testing'
import { eventNameOfWaitingGame } from './setup'
import { createSetupStore, type SetupInputs } from './setupStore'

const lists = [list([], { id: 'a' }), list([], { id: 'b', pointsLimit: 1000 })]
/**
 * Returns a new object on each call, so `surround` doesn't stop at its identity check. The rosters
 * inside stay the same objects, which lets a test compare lists with `toBe`.
 */
const around = (more: Partial<SetupInputs> = {}): SetupInputs => ({
  battle: null,
  lists: { active: lists[0]!, getRoster: (id) => lists.find((one) => one.id === id) },
  usual: { tracking: 'automatic', battlePoints: false, manualDraws: true, oppManualDraws: false },
  ...more,
})
// A new store starts from the stored draft, so without this the choices of one test would turn up
// in the next.
beforeEach(() => clearSetupDraft())

test('choices are kept when the screen opens again, even a preference that was switched off', () => {
  // `manualDraws` is true in the preferences, so the false chosen here has to be stored as a
  // choice of its own; if it were treated as absent, the preference would win again.
  createSetupStore(around()).change({ opponentName: 'Ana', manualDraws: false })
  expect(createSetupStore(around()).data.getState().choices).toMatchObject({
    army: { id: 'a' },
    opponentName: 'Ana',
    manualDraws: false,
  })
  // Anything that was not chosen still follows the preferences.
  expect(getSetupDraft()?.tracking).toBeUndefined()
})

test('the active army list is chosen once the lists have loaded, and stays the same object when another choice changes', () => {
  // Until the lists arrive, the store can't look up a roster, so `list` stays undefined instead of
  // falling back to something else.
  const store = createSetupStore(around({ lists: undefined }))
  expect(store.data.getState().list).toBeUndefined()
  store.surround(around())
  expect(store.data.getState().list).toBe(lists[0])
  const heard = vi.fn()
  // Records whether the list kept its identity across the update. Subscribers that compare by
  // reference would otherwise react to every letter typed into a name.
  store.data.subscribe((now, before) => heard(now.list === before.list))
  store.change({ opponentName: 'A' })
  expect(heard).toHaveBeenCalledExactlyOnceWith(true)
})

test('the setup shows the running battle and follows its changes, even those made in another window', () => {
  const running = battle({ rosterId: 'b', rosterName: 'B', myFactionId: 'orks', opponentName: 'Ana' })
  const store = createSetupStore(around({ battle: running }))
  expect(store.data.getState()).toMatchObject({ list: { id: 'b' }, choices: { opponentName: 'Ana' } })
  store.change({ defender: 'me' })
  // Only the opponent's name differs between the two versions of the battle, so the defender
  // chosen in this window survives.
  store.surround(around({ battle: { ...running, opponentName: 'Ben' } }))
  expect(store.data.getState().choices).toMatchObject({ opponentName: 'Ben', defender: 'me' })
  // Another window corrects the setup, and this window continues with the corrected version.
  setSetupDraft({ ...getSetupDraft(), opponentName: 'Benno' })
  // While a draft exists, `takeDraft` doesn't apply the battle again, so "Benno" isn't overwritten
  // by the battle's "Ben". Without this call, the next change would store this window's older
  // choices over the other window's draft.
  store.takeDraft()
  store.change({ terrainLayout: 'B' })
  expect(getSetupDraft()).toMatchObject({ opponentName: 'Benno', defender: 'me', terrainLayout: 'B' })

  // In another window, the player switches to a different unfinished battle. That clears the setup draft before this
  // window hears of the battle.
  const taken = battle({ ...running, rosterId: 'a', rosterName: 'A', opponentName: 'Ben' })
  clearSetupDraft()
  // With no draft left, the store begins again from the battle it still knows, which is the old
  // one. Only the following `surround` brings the new battle and, with it, list "a".
  store.takeDraft()
  store.surround(around({ battle: taken }))
  expect(store.data.getState()).toMatchObject({ list: { id: 'a' }, choices: { opponentName: 'Ben' } })

  // The battle ends in another window, which clears the draft.
  clearSetupDraft()
  store.surround(around())
  const { opponentName, defender } = store.data.getState().choices
  expect([opponentName, defender]).toEqual(['', undefined])
})

const cup = { eventId: 'cup', eventName: 'Cup', eventPairingId: 'one' }
const run = (round: number) => ({ tournament: { id: 'run', name: 'Run', round, rounds: 3 } })

// Each row holds the draft, the running battle and the expected name. A different pairing of the
// same event has to wait, but a draft without a pairing counts as the battle's own game once the
// event matches. For tournaments, both id and round must match: round 2 waits while round 1 is
// played.
test.each([
  [cup, {}, 'Cup'],
  [{ ...cup, eventPairingId: 'two' }, cup, 'Cup'],
  [cup, cup, undefined],
  [{ ...cup, eventPairingId: undefined }, cup, undefined],
  [run(2), run(1), 'Run'],
  [run(1), run(1), undefined],
  [{}, run(1), undefined],
])(
  'while another battle runs, the setup names the event or tournament whose game has to wait: %j, %j, %s',
  (draft, running, name) => {
    setSetupDraft(draft)
    const store = createSetupStore(around({ battle: battle(running) }))
    expect(eventNameOfWaitingGame(store.data.getState())).toBe(name)
  },
)

test('a Crusade army picks agendas and blessings, and loses its blessings if either army’s Crusade points change', () => {
  const force = { ...lists[0]!, crusade: crusadeForce() }
  const withForce = (active: Roster) => around({ lists: { active, getRoster: () => active } })
  const store = createSetupStore(withForce(force))
  const record = () => store.data.getState().choices.crusadeGame
  expect(record()).toMatchObject({ forceId: 'a', agendas: [] })
  store.change({ opponentArmy: { ...army('orks', []), crusade: { points: 12 } } })
  store.change({ crusadeGame: { ...record()!, theirPoints: 9, blessings: ['High Strategy'] } })
  store.change({ opponentName: 'Ana' })
  // The 9 entered by hand replaces the 12 of the opponent's army and stays, because a new name
  // leaves that army's points alone.
  expect(record()).toMatchObject({ theirPoints: 9, blessings: ['High Strategy'] })
  store.change({ opponentArmy: { ...army('orks', []), crusade: { points: 20 } } })
  expect(record()).toMatchObject({ theirPoints: 20, blessings: [] })
  store.change({ crusadeGame: { ...record()!, blessings: ['High Strategy'] } })
  // One battle honour raises the player's own points to 1. That alone drops the blessings, while
  // the opponent's 20 points stay.
  store.surround(withForce({ ...force, units: [entry('u', { crusade: crusadeCard({ honours: [{}] }) })] }))
  expect(record()).toMatchObject({ points: 1, theirPoints: 20, blessings: [] })
  // The opponent's next army doesn't belong to a Crusade.
  store.change({ opponentArmy: army('orks', []) })
  expect(record()?.theirPoints).toBeUndefined()

  // Crusade choices, too, are kept if the player leaves the screen or the app is closed.
  store.change({
    crusadeGame: { ...record()!, theirPoints: 9, blessings: ['High Strategy'], agendas: ['a'] },
  })
  expect(createSetupStore(withForce(store.data.getState().list!)).data.getState().choices).toEqual(
    store.data.getState().choices,
  )
})

test('the player’s Crusade points are added up from the chosen army list, but a running battle keeps its own', () => {
  const veterans = (id: string, scars: string[]) => [entry(id, { crusade: crusadeCard({ scars }) })]
  const force = list(veterans('u', []), { id: 'f', crusade: crusadeForce() })
  const army = list(veterans('v', ['Crippling Damage', 'Battle-weary']), { id: 'g', crusadeArmyOf: 'f' })
  const musters = { active: force, getRoster: (id: string) => [force, army].find((one) => one.id === id) }
  const store = createSetupStore(around({ lists: musters }))
  const record = () => store.data.getState().choices.crusadeGame!
  const chosen = { theirPoints: 20, blessings: ['Secret Orders'], agendas: ['a', 'b', 'c'] }
  store.change({ crusadeGame: { ...record(), ...chosen } })
  store.change({ army: { id: 'g', name: 'G', factionId: 'orks' } })
  // Two scars and no honours give -2 points, and the changed total drops the blessings. Of the
  // three agendas, the last two remain.
  expect(record()).toMatchObject({ points: -2, theirPoints: 20, blessings: [], agendas: ['b', 'c'] })

  // The list would add up to -2, so a 7 that comes through unchanged shows that the record was
  // taken from the battle.
  const crusadeGame = { ...record(), points: 7 }
  const running = createSetupStore(around({ lists: musters, battle: battle({ rosterId: 'g', crusadeGame }) }))
  expect(running.data.getState().choices.crusadeGame).toEqual(crusadeGame)
})
