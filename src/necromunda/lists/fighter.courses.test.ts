/*
 * Mixes advances, skills, injuries and removals at random to test that `dropAdvance` and
 * `dropInjury` work in whatever order entries came. The moves change the fighter through the real
 * functions and keep their own list of the entries still in force. The final check rebuilds the
 * expected fighter from that list alone, so each move has to update both sides together.
 */
import { expect } from 'vitest'
import { type CourseMove, playRandomCourses } from '@/platform/testing/courses'
import type { FighterState } from '../data/fighters'
import { atMax, NECRO_STATS, type NecroStat, stepStat } from '../data/profile'
import { testFighter } from '../testing'
import { dropAdvance, dropInjury, raisedStatsText, takeAdvance, takeSkill } from './fighter'
import { injure } from './gang'
import type { NecroFighter } from './records'

interface Table {
  fighter: NecroFighter
  /**
   * Counts the entries ever made and is not lowered by a removal, so an id is not used twice.
   */
  entries: number
  /** What each advance has raised or taught. */
  advances: { id: string; raised?: NecroStat; skill?: string }[]
  /** The state that each injury has put the fighter into, if any. */
  injuries: { id: string; state?: FighterState }[]
}

const entryOf = (table: Table) => ({ id: `entry${table.entries++}`, at: '' })

const raise: CourseMove<Table> = (table, chance) => {
  const raised = chance.oneOf(NECRO_STATS).key
  // A characteristic at its limit is skipped: `stepStat` would leave it as it is, while removal
  // relies on each "+1" in the text having taken effect.
  if (atMax(raised, table.fighter.profile[raised])) return
  const entry = entryOf(table)
  // The line has to come from `raisedStatsText`, because `dropAdvance` reads the raised
  // characteristics back from it.
  table.fighter = takeAdvance(table.fighter, [raised], { ...entry, line: raisedStatsText([raised]) })
  table.advances.push({ id: entry.id, raised })
  return `${entry.id} raises ${raised}`
}

const learn: CourseMove<Table> = (table, chance) => {
  const skill = chance.oneOf(['sprint', 'dodge', 'medicate'])
  if (table.fighter.skills.includes(skill)) return
  const entry = entryOf(table)
  table.fighter = takeSkill(table.fighter, skill, { ...entry, line: 'A skill' })
  table.advances.push({ id: entry.id, skill })
  return `${entry.id} teaches ${skill}`
}

const hurt: CourseMove<Table> = (table, chance) => {
  // The expected states are written out by hand, so the check doesn't depend on the injury table.
  // An injury with undefined leaves the state alone.
  const [d66, state] = chance.oneOf([
    [11, undefined],
    [33, 'recovery'],
    [52, 'recovery'],
    [61, 'captured'],
    [66, 'dead'],
  ] as const)
  const entry = entryOf(table)
  table.fighter = injure(table.fighter, d66, entry)
  table.injuries.push({ id: entry.id, state })
  return `${entry.id} is the injury ${d66}`
}

const takeBack: CourseMove<Table> = (table, chance) => {
  const entry = chance.oneOf([...table.advances, ...table.injuries])
  if (!entry) return
  // Advances and injuries share one sequence of ids, so one of the two calls finds the entry and
  // the other returns the fighter unchanged.
  table.fighter = dropInjury(dropAdvance(table.fighter, entry.id), entry.id)
  table.advances = table.advances.filter((each) => each !== entry)
  table.injuries = table.injuries.filter((each) => each !== entry)
  return `${entry.id} is removed as a mistake`
}

playRandomCourses<Table>('removing an advance or an injury undoes its effects, whatever came later', {
  times: 500,
  length: 12,
  begin: () => ({ fighter: testFighter('f'), entries: 0, advances: [], injuries: [] }),
  moves: [
    [2, raise],
    [1, learn],
    [3, hurt],
    [3, takeBack],
  ],
  always({ fighter, advances, injuries }) {
    const profile = { ...testFighter('f').profile }
    for (const { raised } of advances) if (raised) profile[raised] = stepStat(raised, profile[raised], 1)
    // The latest remaining injury with a state decides. After 33 and then 61, removing 33 leaves
    // the fighter captured, and removing 61 as well leads back to ready.
    expect({ ...fighter.profile, skills: fighter.skills, state: fighter.state }).toEqual({
      ...profile,
      skills: advances.flatMap(({ skill }) => skill ?? []),
      state: injuries.findLast(({ state }) => state)?.state ?? 'ready',
    })
  },
})
