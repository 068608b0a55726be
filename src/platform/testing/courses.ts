import fc from 'fast-check'
import { test, vi } from 'vitest'
import { seededRandom } from '@/basics/seededRandom'

// Random courses: players do anything they could do, in any order, on the real stores, while a small model beside them
// tracks what should be true. `npm run courses` plays more of them than `npm test`.

/** Makes the random choices of a test. It is seeded, so that a replayed test makes the same choices again. */
export interface RandomSource {
  /** A whole number from 0 up to, but not including, `limit`. */
  below(limit: number): number
  /** True once in so many times, on average. */
  oneIn(times: number): boolean
  oneOf<T>(options: readonly T[]): T
}

/** Makes a move, and describes it in a few words; undefined if it wasn't possible. */
export type CourseMove<Table> = (
  table: Table,
  chance: RandomSource,
) => string | undefined | Promise<string | undefined>

export interface Courses<Table> {
  /** Sets up the stores under test, and a simple model of what they should contain. */
  begin(chance: RandomSource): Table | Promise<Table>
  /** The possible moves, each with its relative frequency. */
  moves: readonly (readonly [often: number, move: CourseMove<Table>])[]
  /** The largest number of moves in one random sequence. */
  length: number
  /** Checks what has to hold after each move. */
  always?(table: Table): unknown
  /** Lets everything settle, then checks what has to hold. */
  end?(table: Table, chance: RandomSource): unknown
  /** Stops whatever is still running, even after a failure. */
  clear?(table: Table): unknown
  /** How many random sequences of moves `npm test` tries. */
  times: number
  /** The timers to fake if a real server takes part: its connections need the other timers to be real. */
  toFake?: ('Date' | 'setTimeout' | 'clearTimeout' | 'setInterval' | 'clearInterval')[]
}

const START = new Date('2026-03-01T10:00:00.000Z')
const ONE_COURSE_MS = 10_000

/**
 * Set by `npm run courses`: how many random sequences of moves to try, and the seed or the name of a failed sequence to
 * replay.
 */
const { COURSES, COURSE } = process.env

function chanceOf(seed: number): RandomSource {
  const random = seededRandom(seed)
  const below = (limit: number) => Math.floor(random() * limit)
  return {
    below,
    oneIn: (times) => below(times) === 0,
    oneOf: (options) => options[below(options.length)]!,
  }
}

type Step<Table> = [CourseMove<Table>, seed: number]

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

// A seed for random choices. When a test fails, fast-check doesn't try smaller seeds, since they wouldn't make the test
// simpler; it only leaves out moves.
const anyChance = fc.noShrink(fc.nat())

/**
 * Tries random sequences of moves. Returns the error of the shortest one that fails, with its moves and the name by
 * which to replay it; undefined if none fails.
 */
export async function shortestFailingCourse<Table>(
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

/** Adds a test that tries many random sequences of moves, and reports the shortest one that fails. */
export function playRandomCourses<Table>(title: string, courses: Courses<Table>): void {
  const count = Number(COURSES ?? courses.times)
  test(title, { timeout: 60_000 + count * ONE_COURSE_MS }, async () => {
    const fault = await shortestFailingCourse(courses, count, COURSE)
    if (fault) throw fault
  })
}
