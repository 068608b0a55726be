// Measures a tap in the character creator, which evaluates the build and creates its datasheet.

import { getEditionFactions, getFactionData } from '@/w40k/data/registry'
import {
  crucibleArchetypes,
  crucibleIdFor,
  crucibleUnit,
  evaluateCrucibleBuild,
} from '@/w40k/lists/crucible/builds'
import { time, timeEach } from './time'

const factions = getEditionFactions('11e')
const sizeOf = (node: { children: readonly unknown[] }): number =>
  1 + (node.children as { children: readonly unknown[] }[]).reduce((sum, child) => sum + sizeOf(child), 0)

const all = time('reading the archetypes of all factions', () =>
  factions.flatMap(({ id }) => crucibleArchetypes(id).map((archetype) => ({ id, archetype }))),
)
const [largest] = all.sort((a, b) => sizeOf(b.archetype) - sizeOf(a.archetype))
const { id: factionId, archetype } = largest!
const faction = getFactionData('11e', factionId)!

/** Name each character differently: the name is part of the id, so no datasheet comes from the cache. */
timeEach(`a tap in the largest tree (${archetype.name}, ${sizeOf(archetype)} nodes)`, 20, (turn) => {
  const build = evaluateCrucibleBuild(factionId, { archetype: archetype.key, picks: {} })!
  return crucibleUnit(faction, crucibleIdFor(archetype.key, build, `Name ${turn}`), factions)
})
