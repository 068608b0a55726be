import { expect, vi } from 'vitest'
import { type ActingSide, otherSide } from '@/battle/activations'
import type { ShelfItem, SkirmishGameBattle } from '@/lists/skirmishGameStore'
import type { Courses, RandomSource } from '@/platform/testing/courses'
import type { createDevice } from './device'

// Shared by the random tests of Kill Team and Necromunda: two sides that take turns activating, and the app that tracks
// them.

/** An enemy model. The app only counts them, but the test knows which is which. */
interface Foe {
  out: boolean
}

interface Round {
  first?: ActingSide
  /** Activations in order: the ids of our models, and the enemies themselves. */
  acted: (string | Foe)[]
  /** Enemies that have fallen. */
  fallen: Foe[]
}

export const newRound = (): Round => ({ acted: [], fallen: [] })

/** A step that "Undo" can take back. */
interface Step {
  does: 'leads on' | 'activates' | 'begins a round'
  /**
   * What the page showed before the step, and should show again after "Undo". Undefined after a change that "Undo"
   * keeps, such as the fall of an enemy.
   */
  shown?: string
}

/** What has really happened in a battle, to compare the app with. */
export interface ExpectedBattle {
  foes: Foe[]
  rounds: Round[]
  steps: Step[]
}

export const newExpectedBattle = (foes: number): ExpectedBattle => ({
  foes: Array.from({ length: foes }, () => ({ out: false })),
  rounds: [newRound()],
  steps: [],
})

/** How the app tracks a battle of one of the games. */
interface Tracking<B, T extends ExpectedBattle> {
  /** The parts of a battle that a player sees. */
  shown(battle: B): unknown
  takeBack(battle: B): B
  theyActivated(battle: B): B
  foeFalls(battle: B): B
  foeReturns(battle: B): B
  /** Whether an enemy that falls now had already activated; undefined if the app has to ask the player. */
  fallsActivated(battle: B): boolean | undefined
  lastFellActivated(battle: B): B
  /** Called when a round that was begun too early has been undone. */
  dropRound(truth: T): void
}

type Device<I extends ShelfItem, B extends SkirmishGameBattle> = ReturnType<typeof createDevice<I, B>>

export function createBattleTable<
  I extends ShelfItem,
  B extends SkirmishGameBattle,
  T extends ExpectedBattle,
>(device: Device<I, B>, tracking: Tracking<B, T>) {
  /** For each tap since the last save: the app's data, and what has really happened in the battle. */
  let past: { held: string; truth: T }[] = []
  const shown = () => JSON.stringify(tracking.shown(table.battle))
  const foesToAct = () => table.truth.foes.filter((foe) => !foe.out && !table.round.acted.includes(foe))

  const table = {
    truth: undefined as unknown as T,
    get shelf() {
      return device.shelf
    },
    get battle(): B {
      return device.shelf.view().battle!
    },
    get round() {
      return table.truth.rounds.at(-1)!
    },

    /** Makes a change that stays when a step is undone. */
    note(change: (battle: B) => B): void {
      device.shelf.editBattle(change)
      for (const step of table.truth.steps) step.shown = undefined
    },
    step(does: Step['does'], change: (battle: B) => B): void {
      table.truth.steps.push({ does, shown: shown() })
      device.shelf.editBattle(change)
    },
    /** Ends the fight. Enemies that have fallen aren't brought back after it. */
    endFight(change: (battle: B) => B): string {
      table.step('leads on', change)
      table.round.fallen = []
      return 'the fight is over'
    },
    undo(): string | undefined {
      if (tracking.takeBack(table.battle) === table.battle) return
      const { does, shown: before } = table.truth.steps.at(-1)!
      const last = table.round.acted.at(-1)
      // The activation of an enemy that has fallen since can't be undone.
      if (does === 'activates' && typeof last === 'object' && last.out) return
      device.shelf.editBattle(tracking.takeBack)
      if (before) expect(JSON.parse(shown())).toEqual(JSON.parse(before))
      table.truth.steps.pop()
      if (does === 'activates') table.round.acted.pop()
      if (does === 'begins a round') {
        const { fallen } = table.truth.rounds.pop()!
        table.round.fallen.push(...fallen)
        tracking.dropRound(table.truth)
      }
      return `Undo: ${does}`
    },

    /**
     * Checks whose turn it is in the app, and how many models it says can still activate. `standing`: ids of our models
     * that haven't fallen.
     */
    expectTurn(told: { ours: number; theirs: number; side?: ActingSide }, standing: readonly string[]): void {
      const { first, acted } = table.round
      const ours = standing.filter((id) => !acted.includes(id)).length
      const theirs = foesToAct().length
      const left = { us: ours > 0, them: theirs > 0 }
      const last = acted.at(-1)
      const due = last === undefined ? first! : typeof last === 'string' ? 'them' : 'us'
      expect(told).toEqual({ ours, theirs, side: [due, otherSide(due)].find((side) => left[side]) })
    },
    theyActivate(chance: RandomSource): string {
      const foe = chance.oneOf(foesToAct())
      table.step('activates', tracking.theyActivated)
      table.round.acted.push(foe)
      return 'an enemy activates'
    },
    foeFalls(chance: RandomSource): string | undefined {
      const foe = chance.oneOf(table.truth.foes.filter(({ out }) => !out))
      if (!foe) return
      const hadActivated = table.round.acted.includes(foe)
      const asks = tracking.fallsActivated(table.battle) === undefined
      table.note(tracking.foeFalls)
      if (asks && hadActivated) table.note(tracking.lastFellActivated)
      foe.out = true
      table.round.fallen.push(foe)
      return `an enemy that ${hadActivated ? 'has' : 'has not'} activated falls`
    },
    /** Brings back an enemy that was taken out by mistake, in the same round. */
    foeReturns(): string | undefined {
      const foe = table.round.fallen.pop()
      if (!foe) return
      table.note(tracking.foeReturns)
      foe.out = false
      return 'a fallen enemy comes back'
    },

    /**
     * Records the current state, to find out after a restart of the app which taps had been stored. Call this after
     * each tap.
     */
    remember(): void {
      past.push({ held: device.held(), truth: structuredClone(table.truth) })
    },
    async settle(): Promise<void> {
      await device.settle()
      past = past.slice(-1)
    },
    async wait(chance: RandomSource): Promise<string> {
      const isShort = chance.oneIn(2)
      if (isShort) await vi.advanceTimersByTimeAsync(chance.below(50))
      else await table.settle()
      return isShort ? 'less than 50 ms pass' : 'time passes until everything is stored'
    },
    setClock(chance: RandomSource): string {
      const minutes = chance.oneOf([-60, -5, 5, 60])
      vi.setSystemTime(Date.now() + minutes * 60_000)
      return `the clock is changed by ${minutes} minutes`
    },
    async toggleWindow(): Promise<string> {
      if (!device.hasOther()) {
        device.openOther()
        return 'another window opens'
      }
      await table.settle()
      device.closeOther()
      return 'the other window is closed'
    },
    async changeWindow(): Promise<string> {
      await device.change()
      await table.settle()
      return 'the player switches to the other window'
    },
    /**
     * Kills and restarts the app. The last taps may be lost if they weren't stored yet, unless there is a second
     * window.
     */
    async restart(): Promise<string> {
      if (device.hasOther()) await table.settle()
      await device.restart()
      const held = device.held()
      const stored = past.findLast((one) => one.held === held)
      expect(stored, `what is there after a restart: ${held}`).toBeDefined()
      table.truth = stored!.truth
      return 'the app is killed and starts again'
    },
    async stop(): Promise<void> {
      // Let pending work finish, or it would go on during the next random run of the test.
      await device.settle()
      device.close()
    },
  }
  return table
}

export type BattleTable<
  I extends ShelfItem,
  B extends SkirmishGameBattle,
  T extends ExpectedBattle,
> = ReturnType<typeof createBattleTable<I, B, T>>

type Skirmish = Pick<
  BattleTable<ShelfItem, SkirmishGameBattle, ExpectedBattle>,
  'undo' | 'foeFalls' | 'foeReturns' | 'wait' | 'setClock' | 'toggleWindow' | 'changeWindow' | 'restart'
>

/** Random moves that the tests of both games share. */
export const skirmishMoves: Courses<Skirmish>['moves'] = [
  [12, (table) => table.undo()],
  [5, (table, chance) => table.foeFalls(chance)],
  [2, (table) => table.foeReturns()],
  [6, (table, chance) => table.wait(chance)],
  [1, (table, chance) => table.setClock(chance)],
  [1, (table) => table.toggleWindow()],
  [2, (table) => table.changeWindow()],
  [1, (table) => table.restart()],
]
