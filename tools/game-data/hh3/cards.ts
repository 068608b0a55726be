import type { HH3Model, HH3Rule } from '@/hh3/data/records'
import type { Node } from '../source/catalogue.ts'
import { ASTARTES, SHARED } from './lists.ts'
import type { Place } from './options.ts'
import { modifiersOf } from './world.ts'

/** Ranks and traits that some units have as a category alone. */
const RANK = /^Officer of the Line \(\d\)$/
const MARK = /^(?:Master of the Legion|Psyker|Anathemata|Shield|Smokescreen)$/

/** What the sources forget to tell of some units. */
export function untold({ home }: Place, node: Node, models: readonly HH3Model[]): HH3Rule[] {
  const categories = (node.categoryLinks ?? []).map(({ name = '' }) => name)
  const isOfLegion = ASTARTES.includes(home) || home === SHARED
  const isMachine = models.some(({ statline }) => statline?.Type?.startsWith('Artificia'))
  const traits = [
    ...categories.filter((name) => MARK.test(name)),
    ...(isOfLegion && !isMachine ? ['[Legiones Astartes]', '[Allegiance]'] : []),
  ]
  // One of the three kinds of Delegatus has their limit, but not the rule that tells of it.
  const isDelegate = modifiersOf(node).some(({ modifier }) =>
    /^Only one Delegatus/.test(String(modifier.value)),
  )
  return [
    ...categories.filter((name) => RANK.test(name)).map((name) => ({ name })),
    ...(isDelegate ? [{ name: 'Consul-Delegatus' }] : []),
    ...traits.map((name) => ({ name, kind: 'trait' })),
  ]
}
