import fc from 'fast-check'
import { test, vi } from 'vitest'
import { seededRandom } from '@/basics/seededRandom'

// Random courses: players do what they could do, in any order, on the real stores, and a model beside them reckons in
// a few lines what truly happened. `npm run courses` plays more of them than `npm test`.

/** What a course leaves to chance: the same ones each time that it is played. */
export interface Chance {
  /** A whole number from 0 up to `limit`, which itself never comes. */
  below(limit: number): number
  /** Whether something happens that does once in so many times. */
  oneIn(times: number): boolean
  oneOf<T>(options: readonly T[]): T
}

/** Tells in a few words what was done, or nothing where it couldn't be. */
export type Move<Table> = (table: Table, chance: Chance) => string | undefined | Promise<string | undefined>

export interface Courses<Table> {
  /** Sets up what is played with, and the model beside it. */
  begin(chance: Chance): Table | Promise<Table>
  /** What can happen, each with how often it does beside the others. */
  moves: readonly (readonly [often: number, move: Move<Table>])[]
  /** How many moves a course has at the most. */
  length: number
  /** What holds after each move. */
  always?(table: Table): unknown
  /** Lets all come to rest, and tells what holds then. */
  end?(table: Table, chance: Chance): unknown
  /** Stops what still runs, also after a failure. */
  clear?(table: Table): unknown
  /** How many courses `npm test` plays. */
  times: number
  /** Where a real server answers, only these run on false time: its connections need the others. */
  toFake?: ('Date' | 'setTimeout' | 'clearTimeout' | 'setInterval' | 'clearInterval')[]
}

const START = new Date('2026-03-01T10:00:00.000Z')
const ONE_COURSE_MS = 10_000

/** From `npm run courses`: how many, and which one is the first. */
const { COURSES, COURSE } = process.env

function chanceOf(seed: number): Chance {
  const random = seededRandom(seed)
  const below = (limit: number) => Math.floor(random() * limit)
  return {
    below,
    oneIn: (times) => below(times) === 0,
    oneOf: (options) => options[below(options.length)]!,
  }
}

type Step<Table> = [Move<Table>, seed: number]

async function play<Table>(courses: Courses<Table>, first: number, steps: readonly Step<Table>[]) {
  const { toFake, begin, always, end, clear } = courses
  vi.useFakeTimers({ now: START, toFake })
  const ofTheApp = vi.spyOn(Math, 'random').mockImplementation(seededRandom(first))
  const told: string[] = []
  let table: Table | undefined
  try {
    const chance = chanceOf(first)
    table = await begin(chance)
    for (const [move, seed] of steps) {
      const did = await move(table, chanceOf(seed))
      if (!did) continue
      told.push(did)
      await always?.(table)
    }
    await end?.(table, chance)
  } catch (error) {
    const fault = error instanceof Error ? error : new Error(String(error))
    fault.message = [...told, fault.message].join('\n')
    throw fault
  } finally {
    if (table) await clear?.(table)
    ofTheApp.mockRestore()
    vi.useRealTimers()
  }
}

// A smaller number is no simpler chance: a course that fails gets shorter by leaving moves out.
const anyChance = fc.noShrink(fc.nat())

/** The shortest course found that ends in a fault, told move by move, and how to play it again. */
export async function faultIn<Table>(
  courses: Courses<Table>,
  numRuns = courses.times,
  from = '1',
): Promise<Error | undefined> {
  const { moves, length } = courses
  const anyMove = fc.oneof(...moves.map(([weight, move]) => ({ weight, arbitrary: fc.constant(move) })))
  const steps = fc.array(fc.tuple(fc.noShrink(anyMove), anyChance), { maxLength: length, size: 'max' })
  const [seed, path] = from.split('/')
  const result = await fc.check(
    fc.asyncProperty(anyChance, steps, (first, taken) => play(courses, first, taken)),
    { seed: Number(seed), path, numRuns },
  )
  if (!result.failed) return undefined
  const fault = result.errorInstance as Error
  fault.message = `Course ${result.seed}/${result.counterexamplePath}\n${fault.message}`
  return fault
}

/** Plays courses as one test. */
export function playCourses<Table>(title: string, courses: Courses<Table>): void {
  const count = Number(COURSES ?? courses.times)
  test(title, { timeout: 60_000 + count * ONE_COURSE_MS }, async () => {
    const fault = await faultIn(courses, count, COURSE)
    if (fault) throw fault
  })
}
