/*
 * Plays battles from a memory store through the tracker's sheet flow, and checks which sheets
 * open, in which order and how often. The `tracker` helper starts a battle; tests change it
 * through `now`, `wish` or the store, then read the open sheet with `open` or dismiss the whole
 * queue with `all`. The clock is faked, so a delayed sheet appears once `open` has moved time
 * forward. Running games are collected in `stops`, which is emptied after each test.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { Side } from '@/battle/sides'
import { createMemoryStore } from '@/platform/testing/memoryStore'
import type { BattleSession } from '@/w40k/battle/records'
import { newSecondaryEvent } from '@/w40k/battle/rules/cards/secondaryDeck'
import { roundSecondaries } from '@/w40k/battle/rules/cards/secondaryRounds'
import { NO_REMINDERS, reminderMuteKey, setReminder } from '@/w40k/battle/rules/rows/rowReminders'
import { army, myList } from '@/w40k/battle/testing'
import type { Roster } from '@/w40k/lists/records'
import type { ReminderSettings } from '../flow/flow'
import { BETWEEN_SHEETS_MS, type TrackerFlowStore } from '../flow/flowStore'
import { openTracker } from '../testing'
import { findOfferedChoice } from './armyChoiceAutomation'
import { currentCardChoice } from './cardChoiceAutomation'

vi.mock('@/backend/client', () => ({ backend: {} }))
vi.mock('@/platform/appState', () => ({ onAppActivity: () => () => {} }))

const stops: (() => void)[] = []
beforeEach(() => {
  vi.useFakeTimers()
})
afterEach(() => {
  // `splice(0)` empties the shared list as it returns the entries, so no game is stopped twice.
  // They stop while the fake clock is still installed.
  for (const stop of stops.splice(0)) stop()
  vi.useRealTimers()
})

const swarm = myList('tyranids', [{ name: 'Termagants', uid: 'u1' }])
const NOTHING: ReminderSettings = { rows: NO_REMINDERS, muted: new Set() }

/** Opens the tracker of a battle. */
async function tracker(fields: Partial<BattleSession>, roster: Roster = swarm) {
  let reminders = NOTHING
  const game = await openTracker(createMemoryStore(), {
    fields: {
      rosterId: roster.id,
      myFactionId: roster.factionId,
      myDetachments: ['Invasion Fleet'],
      ...fields,
    },
    roster,
    // Reads the variable at each call, which is how settings replaced by `wish` reach the flow.
    scene: () => ({ reminders }),
  })
  stops.push(game.stop)
  const { store, flow } = game
  return {
    flow,
    store,
    // A getter, because a plain property would keep the engine as it was when the battle opened.
    get now() {
      return game.engine
    },
    // Merges the change, so muting later keeps the `rows` set before. Assigning the variable
    // notifies nobody, hence the call to `see`.
    wish(next: Partial<ReminderSettings>) {
      reminders = { ...reminders, ...next }
      game.see()
    },
    /** Name of the sheet that is open once everything has settled. */
    async open() {
      await vi.advanceTimersByTimeAsync(BETWEEN_SHEETS_MS)
      const { sheet } = flow.data.getState()
      // An army's choice goes by its rule, a card's sheet by kind and card, as in "cardChoice
      // Burden of Trust", and others by kind alone. The result is null if no sheet is open.
      return (
        sheet && ('rule' in sheet ? sheet.rule : 'name' in sheet ? `${sheet.kind} ${sheet.name}` : sheet.kind)
      )
    },
    /** Closes the sheets one after the other, and returns their names. */
    async all() {
      const seen: unknown[] = []
      // The limit of nine ends the loop if a sheet keeps coming back after it is closed, so the
      // test gets a list to compare instead of running for ever.
      for (let sheet = await this.open(); sheet && seen.length < 9; sheet = await this.open()) {
        seen.push(sheet)
        flow.close()
      }
      return seen
    },
  }
}

test.each<Side>(['me', 'opponent'])(
  'an army’s choice is asked for once, in the first Command phase, whoever has the first turn: %s',
  async (firstTurn) => {
    const game = await tracker({ firstTurn })
    expect(await game.open()).toBe('Hyper-adaptations')
    game.flow.close()
    // Closing the sheet without an answer is enough: the choice was noted as asked when its sheet
    // opened.
    expect(await game.all()).not.toContain('Hyper-adaptations')
    const { options } = findOfferedChoice(game.now.offeredChoices, { rule: 'Hyper-adaptations', side: 'me' })!
    game.now.pickArmyChoice('Hyper-adaptations', options[0]!.name, 'me', true)
    game.now.endTurn()
    expect(await game.all()).not.toContain('Hyper-adaptations')
  },
)

test('two choices that are due together are both asked for, even if the first isn’t made', async () => {
  const game = await tracker({
    opponentArmy: army('world-eaters', [{ name: 'Khorne Berzerkers' }]),
  })
  expect((await game.all()).slice(0, 2)).toEqual(['Hyper-adaptations', 'Blessings of Khorne'])
})

test('the choice on a unit’s datasheet is asked for only while the unit is alive', async () => {
  const game = await tracker({}, myList('necrons', [{ name: 'The Silent King' }]))
  // It takes two ended turns, one for each player, to reach the next round.
  const nextRound = async () => {
    game.now.endTurn()
    game.now.endTurn()
    return game.all()
  }
  expect(await game.all()).toContain('Triarch Abilities')
  game.now.toggleUnitDestroyed('me', 'The Silent King')
  expect(await nextRound()).not.toContain('Triarch Abilities')
  // The same toggle brings the unit back to life.
  game.now.toggleUnitDestroyed('me', 'The Silent King')
  expect(await nextRound()).toContain('Triarch Abilities')
})

/**
 * The last test builds its mute key from this same object, so that the key matches the reminder
 * set here.
 */
const shock = { source: 'core', name: 'Battle-shock Rolls' } as const
const REMINDED = setReminder(NO_REMINDERS, '', shock, true, false)

test('every sheet that is due in one Command phase opens once, in order', async () => {
  const deck = ['Burden of Trust', 'A Grievous Blow']
  const game = await tracker({ secondaryMode: 'tactical', manualDraws: true, secondaries: [], deck })
  game.wish({ rows: REMINDED })
  expect(await game.open()).toBe('Hyper-adaptations')
  game.flow.close()
  expect(await game.open()).toBe('draw')
  // Both cards are recorded while the `draw` sheet is still open; their own sheets follow once it
  // has closed.
  game.now.recordDraw('A Grievous Blow')
  game.now.recordDraw('Burden of Trust')
  game.flow.close()
  expect(await game.all()).toEqual(['whenDrawn A Grievous Blow', 'cardChoice Burden of Trust', 'reminders'])
})

test.each<[string, (flow: TrackerFlowStore) => void]>([
  ['was dismissed', ({ close }) => close()],
  ['has swapped its card', ({ change }) => change(() => ({ sheet: null }))],
])(
  'after a sheet that %s, the reminders open with a delay, so that a second tap can’t dismiss them',
  async (_, leave) => {
    const game = await tracker({})
    game.wish({ rows: REMINDED })
    expect(await game.open()).toBe('Hyper-adaptations')
    leave(game.flow)
    // Checked before `open` moves the clock: the reminders must not take the sheet's place at
    // once.
    expect(game.flow.data.getState().sheet).toBeNull()
    expect(await game.open()).toBe('reminders')
  },
)

/**
 * Battle fields in which one side holds a single card. The computed key puts the name in that
 * side's list, with a matching event, and both decks are empty.
 */
const held = (name: string, side: Side = 'me') => ({
  secondaryMode: 'tactical' as const,
  oppSecondaryMode: 'tactical' as const,
  deck: [],
  oppDeck: [],
  [side === 'me' ? 'secondaries' : 'oppSecondaries']: [name],
  secondaryEvents: [newSecondaryEvent(side, name, 1)],
})
const orks = myList('orks', [{ name: 'Boyz' }])

test('the card Burden of Trust asks again in each of my turns which units guard objectives, and keeps my last answer until I change it', async () => {
  const game = await tracker(held('Burden of Trust'), orks)
  expect(await game.all()).toEqual(['cardChoice Burden of Trust'])
  game.now.setSecondaryChoice('Burden of Trust', '{"centre":0}', 'me')
  const asked: unknown[] = []
  // The battle starts in my turn, so the loop visits the opponent's, mine, the opponent's and mine
  // again. The question is therefore expected in the second and fourth lists.
  for (let turn = 0; turn < 4; turn++) {
    game.now.endTurn()
    asked.push(await game.all())
  }
  expect(asked).toEqual([[], ['cardChoice Burden of Trust'], [], ['cardChoice Burden of Trust']])
  expect(game.now.session!.secondaryEvents[0]!.choice).toBe('{"centre":0}')

  // Undo a turn that was ended too early, then end it again.
  game.store.undoSession()
  // Undo leads back into the opponent's turn, where this card asks nothing. The change of turn
  // also clears the list of asked cards; otherwise the question would stay away when the turn is
  // ended again.
  expect(await game.all()).toEqual([])
  game.now.endTurn()
  expect(await game.all()).toEqual(['cardChoice Burden of Trust'])
})

test('each linked phone asks for its own player’s choices for Secondary Mission cards, and asks again if a card is drawn again', async () => {
  const game = await tracker(
    {
      ...held('A Tempting Target', 'opponent'),
      roomCode: 'r',
      secondaries: ['A Tempting Target'],
      secondaryEvents: [
        newSecondaryEvent('me', 'A Tempting Target', 1),
        newSecondaryEvent('opponent', 'A Tempting Target', 1),
      ],
    },
    orks,
  )
  await game.open()
  // The flow looks at my cards first, so a sheet for the opponent's side proves that my own copy
  // of the card was passed over: that choice belongs to the other phone.
  expect(game.flow.data.getState().sheet).toMatchObject({ kind: 'cardChoice', side: 'opponent' })
  game.now.setSecondaryChoice('A Tempting Target', 'centre', 'opponent')
  game.flow.close()
  expect(await game.all()).toEqual([])
  expect(game.now.peerChoiceFor('A Tempting Target')).toBe('centre')
  // A changed answer shows at once, even while the other phone still reports the first one.
  game.now.setSecondaryChoice('A Tempting Target', 'nml-left', 'opponent')
  const [row] = roundSecondaries(game.now.session!, 1, 'opponent')
  // The row with `centre` plays the other phone's outdated report. The choice made on this phone
  // comes first.
  expect(currentCardChoice(game.now, 'opponent', { ...row!, choice: 'centre' })).toBe('nml-left')
  // The card was scored, and drawn again.
  game.store.updateSession(() => ({
    secondaryEvents: [{ ...newSecondaryEvent('opponent', 'A Tempting Target', 1), id: 'again' }],
  }))
  // The new event has another id, so neither the old answer nor the note that the card was asked
  // about applies to it.
  expect(game.now.peerChoiceFor('A Tempting Target')).toBeUndefined()
  expect(await game.all()).toEqual(['cardChoice A Tempting Target'])
})

test.each([
  ['is asked on their own phone', {}, []],
  ['tracks by hand', { oppTracking: 'manual' }, ['cardChoice A Tempting Target']],
] as const)(
  'a linked phone asks for the opponent’s choice on my card only if theirs doesn’t: the opponent %s',
  async (_, fields, asked) => {
    const game = await tracker({ ...held('A Tempting Target'), roomCode: 'r', ...fields }, orks)
    expect(await game.all()).toEqual(asked)
  },
)

test('reminders open once whenever their phase starts, and close once they are muted', async () => {
  const game = await tracker({}, orks)
  game.wish({ rows: REMINDED })
  expect(await game.all()).toEqual(['reminders'])
  game.now.advancePhase()
  expect(await game.all()).toEqual([])
  // Coming back to the phase counts as a new start, although its reminders were already shown.
  game.now.goToPhase('command')
  expect(await game.open()).toBe('reminders')
  // The sheet is still open here, and nobody calls `close`: muting its reminder has to remove it.
  game.wish({ muted: new Set([reminderMuteKey(shock, 'me')]) })
  expect(await game.open()).toBeNull()
})
