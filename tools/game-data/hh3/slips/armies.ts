import type { Node } from '../../source/catalogue.ts'
import { alsoHas, type Slip } from './slip.ts'

/** As the Hermes Veletaris has it, in its Tercio alone. */
const VELETARIS_TRAIT = 'd3a4-12d3-ad71-3dc8'

const AUXILIA_PINTLES = '0266-b015-86e4-8953'

const MISERICORDIA = 'cb75-888e-2a8e-acdd'

/** The armies beside the Legions and the Militia. */
export const ARMY_SLIPS: readonly Slip[] = [
  // All Custodians have a misericordia. The catalogue forgets it for the one who bears the vexilla of the Sentinels.
  ['e229-4062-c85b-655c', alsoHas(MISERICORDIA)],
  // Combat Technicians and the Macrocarid.
  ['ed5e-b201-07ad-e41e', carryAll],
  ['fa83-8f31-56c8-f35d', carryAll],
  // A pistol and a blade stand beside each other. For the Raiders' sergeant the catalogue has put both under a heading.
  [
    'e9e5-cb09-7337-637f',
    (weapons) => {
      const [heading] = weapons.selectionEntryGroups ?? []
      if (heading?.selectionEntryGroups) weapons.selectionEntryGroups = heading.selectionEntryGroups
    },
  ],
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
