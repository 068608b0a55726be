import { expect, test } from 'vitest'
import { getEditionFactions } from '@/data/registry'
import { leadTargets } from './attachment'

/** Leaders that find none of the units the points document names for them, and why. */
const KNOWN_GAPS = new Map<string, string>([])

test('every built-in leader can lead a unit that is named for it', () => {
  const gaps = getEditionFactions('11e').flatMap((faction) =>
    faction.units
      .filter((unit) => unit.attachTo?.length && !leadTargets(faction.units, unit).names.length)
      .map((unit) => `${faction.id}: ${unit.name}`),
  )
  expect(gaps).toEqual([...KNOWN_GAPS.keys()])
})
