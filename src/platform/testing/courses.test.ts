/*
 * Checks that a failing random course is cut down to the moves that matter, and that its name
 * replays it. Only opening, editing and closing in this order breaks the final check; looking at
 * pages is noise that must vanish from the report.
 */
import { expect, test } from 'vitest'
import { type CourseMove, type Courses, shortestFailingCourse } from './courses'

const step =
  (name: string, after: string): CourseMove<string[]> =>
  (done) => {
    if ((done.at(-1) ?? '') !== after) return
    done.push(name)
    return name
  }

const courses: Courses<string[]> = {
  times: 100,
  length: 60,
  begin: () => [],
  moves: [
    [5, (_, chance) => `looks at page ${chance.below(9)}`],
    [1, step('opens', '')],
    [1, step('edits', 'opens')],
    [1, step('closes', 'edits')],
  ],
  end: (done) => expect(done).not.toContain('closes'),
}

test('the shortest sequence of random moves that fails is reported, and can be replayed by its name', async () => {
  const fault = await shortestFailingCourse(courses)
  expect(fault?.message).toMatch(/^Course .+\nopens\nedits\ncloses\nexpected/)
  // The first line holds the seed and path, which lead straight to the failing course, so one run
  // is enough.
  const [, name] = /^Course (.+)/.exec(fault!.message)!
  expect((await shortestFailingCourse(courses, 1, name))?.message).toBe(fault!.message)
})
