import type { Node } from '../../source/catalogue.ts'
import { addItemsById, inside, type NodeCorrection, setLimit } from './slip.ts'

/** The trait of the Hermes Veletaris, which it only has in its own Tercio. */
const VELETARIS_TRAIT = 'd3a4-12d3-ad71-3dc8'

const AUXILIA_PINTLES = '0266-b015-86e4-8953'

const MISERICORDIA = 'cb75-888e-2a8e-acdd'

const LASPISTOL = '2986-59a6-0463-4ba0'

const TRIBUNE = '2aca-4d81-bede-c87f'

/** Corrections for all armies except the Legions and the Militia. */
export const ARMY_CORRECTIONS: readonly NodeCorrection[] = [
  // All Custodians have a misericordia. The catalogue leaves it out for the bearer of the Sentinels' vexilla.
  ['e229-4062-c85b-655c', addItemsById(MISERICORDIA)],
  // Combat Technicians and the Macrocarid always carry their printed wargear.
  ['ed5e-b201-07ad-e41e', carryAll],
  ['fa83-8f31-56c8-f35d', carryAll],
  // A model can have both a pistol and a blade. For the Raiders' sergeant, the catalogue treats them as one choice.
  [
    'e9e5-cb09-7337-637f',
    (weapons) => {
      const [heading] = weapons.selectionEntryGroups ?? []
      if (heading?.selectionEntryGroups) weapons.selectionEntryGroups = heading.selectionEntryGroups
    },
  ],
  // Only one gun can be mounted on the pintle. The catalogue only says so for half of the Auxilia's tanks.
  [
    AUXILIA_PINTLES,
    (list) => {
      list.constraints = [
        { id: AUXILIA_PINTLES, type: 'max', value: 1, field: 'selections', scope: 'parent' },
      ]
    },
  ],
  // Give the Raiders the trait of their Tercio, which the catalogue leaves out.
  [
    '3a4a-25ff-746e-58db',
    (raiders, find) => {
      const trait = find(VELETARIS_TRAIT)
      if (trait) raiders.profiles = [...(raiders.profiles ?? []), trait]
    },
  ],
  // Technicians can have one blade, like all others who choose from this list.
  ['b010-ac2c-eabb-98bb', inside('04ee-4619-5e60-832b', (list) => setLimit(list, 'max', 1))],
  // A sergeant who exchanges his lasrifle gets a laspistol, unless he picks another pistol.
  ['fd59-21b4-39b3-d44d', (pistols) => Object.assign(pistols, { defaultSelectionEntryId: LASPISTOL })],
  // Only Loyalist armies can include Constantin Valdor. The catalogue has this condition for his Tribunes, but not for
  // him.
  [
    '9cbb-0abc-5c93-2afd',
    (valdor, find) => {
      valdor.modifiers = [...(valdor.modifiers ?? []), ...(find(TRIBUNE)?.modifiers ?? [])]
    },
  ],
]

/** Makes grenades, decrypters and flare shields standard equipment. */
function carryAll({ selectionEntries = [], entryLinks = [] }: Node): void {
  const items = [...selectionEntries, ...entryLinks]
  for (const item of items.filter(({ name = '' }) => /grenades$|Decrypter$|^Flare Shield$/.test(name)))
    item.constraints = [{ id: `${item.id}-min`, type: 'min', value: 1, field: 'selections', scope: 'parent' }]
}
