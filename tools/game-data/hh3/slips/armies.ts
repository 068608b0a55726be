import type { Node } from '../../source/catalogue.ts'
import type { Slip } from './slip.ts'

const EXPENDABLE = '6372-e537-5617-fe60'
const EXPENDABLE_RULE = 'c4d4-e053-9564-540b'

/** As the Hermes Veletaris has it, in its Tercio alone. */
const VELETARIS_TRAIT = 'd3a4-12d3-ad71-3dc8'

const AUXILIA_PINTLES = '0266-b015-86e4-8953'

/** The armies beside the Legions. */
export const ARMY_SLIPS: readonly Slip[] = [
  // Combat Technicians and the Macrocarid.
  ['ed5e-b201-07ad-e41e', carryAll],
  ['fa83-8f31-56c8-f35d', carryAll],
  // One gun stands on a pintle. The catalogue says so for half of the Auxilia's tanks.
  [
    AUXILIA_PINTLES,
    (list) => {
      list.constraints = [
        { id: AUXILIA_PINTLES, type: 'max', value: 1, field: 'selections', scope: 'parent' },
      ]
    },
  ],
  // A Tercio gives its trait to all its units. The catalogue forgets the Raiders alone.
  [
    '3a4a-25ff-746e-58db',
    (raiders, find) => {
      const trait = find(VELETARIS_TRAIT)
      if (trait) raiders.profiles = [...(raiders.profiles ?? []), trait]
    },
  ],
  // This upgrade is a rule. The catalogue tells its name alone.
  [
    EXPENDABLE,
    (upgrade) => {
      const name = 'Expendable (1)'
      const modifiers = [{ type: 'set', field: 'name', value: name }]
      const rule = { id: `${EXPENDABLE}-rule`, type: 'rule', targetId: EXPENDABLE_RULE, modifiers }
      Object.assign(upgrade, { name, infoLinks: [rule] })
    },
  ],
]

/**
 * Grenades and a decrypter are printed wargear, and the shield of a Mechanicum transport. The catalogue doesn't say here
 * that they are there.
 */
function carryAll({ selectionEntries = [], entryLinks = [] }: Node): void {
  const items = [...selectionEntries, ...entryLinks]
  for (const item of items.filter(({ name = '' }) => /grenades$|Decrypter$|^Flare Shield$/.test(name)))
    item.constraints = [{ id: `${item.id}-min`, type: 'min', value: 1, field: 'selections', scope: 'parent' }]
}
