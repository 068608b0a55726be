import type { Condition, Modifier, Node } from '../../source/catalogue.ts'
import { eachNode, type Slip } from './slip.ts'

const LASPISTOL = '2986-59a6-0463-4ba0'

const ASPHYX_PISTOL = 'a615-e090-4f00-3cd7'

const TRIBUNE = '2aca-4d81-bede-c87f'

const CHAINGLAIVE = '6158-fe79-eaec-ebcb'
const ATRAMENTAR = 'ff9f-4970-7f72-e517'

const STANDARD_BEARER = '07ac-f857-ceab-ad83'
const BLADE_OF_PERDITION = '7d13-ed02-8de8-7853'

/** Limits and exchanges of single units. */
export const LIMIT_SLIPS: readonly Slip[] = [
  // Two Morlocks may have an item each, as the title says.
  ['42a1-744a-4537-8ece', (list) => bound(list, 'max', 2)],
  // Technicians have one blade, as all others who choose from this list.
  ['b010-ac2c-eabb-98bb', inside('04ee-4619-5e60-832b', (list) => bound(list, 'max', 1))],
  // Who exchanges his power sword for a perdition weapon chooses which, also beside the shield.
  ['52b8-ee0e-9c5d-5655', inside('2e3d-c3a6-1259-eb80', (list) => bound(list, 'min', 1))],
  // Who gives up his lasrifle has a laspistol beside the blade, a sergeant too.
  ['fd59-21b4-39b3-d44d', (pistols) => Object.assign(pistols, { defaultSelectionEntryId: LASPISTOL })],
  // Atramentar have chainglaives for nothing. The list that all share would sell their leader another one.
  [
    'd23f-b4f0-0127-9394',
    inside(CHAINGLAIVE, (link) => {
      const own = { type: 'instanceOf', value: 1, field: 'selections', scope: 'unit', childId: ATRAMENTAR }
      link.modifiers = [...(link.modifiers ?? []), hiddenIf(own)]
    }),
  ],
  // An asphyx pistol takes the place of a bolt pistol. Life Wards would have both.
  [
    'ddaa-5e34-46cc-b4a1',
    (ward) => {
      const isAsphyx = ({ id }: Node) => id === ASPHYX_PISTOL
      const entryLinks = ward.entryLinks?.filter(isAsphyx)
      const name = 'May have its bolt pistol exchanged for'
      const list = { id: `${ASPHYX_PISTOL}-list`, name, entryLinks } as Node
      bound(list, 'max', 1)
      ward.entryLinks = ward.entryLinks?.filter((link) => !isAsphyx(link))
      ward.selectionEntryGroups = [...(ward.selectionEntryGroups ?? []), list]
    },
  ],
  // The Captain-General serves the Emperor, as his Tribunes do. The catalogue forgets it for him.
  [
    '9cbb-0abc-5c93-2afd',
    (valdor, find) => {
      valdor.modifiers = [...(valdor.modifiers ?? []), ...(find(TRIBUNE)?.modifiers ?? [])]
    },
  ],
  // The standard takes the place of a Sanguinary Guard's own weapons.
  [
    STANDARD_BEARER,
    (bearer) => {
      const [items] = bearer.selectionEntryGroups ?? []
      Object.assign(bearer, {
        name: 'Legion standard',
        entryLinks: items?.entryLinks,
        selectionEntryGroups: [],
      })
    },
  ],
  [
    '7eed-be8c-4d5f-9c7f',
    (guard) => {
      const bears = {
        type: 'atLeast',
        value: 1,
        field: 'selections',
        scope: 'model',
        childId: STANDARD_BEARER,
      }
      for (const perdition of guard.entryLinks ?? []) perdition.defaultSelectionEntryId = BLADE_OF_PERDITION
      for (const list of [...(guard.entryLinks ?? []), ...(guard.selectionEntryGroups ?? [])])
        list.modifiers = [...(list.modifiers ?? []), hiddenIf(bears)]
    },
  ],
]

const hiddenIf = (condition: Condition): Modifier => ({
  type: 'set',
  field: 'hidden',
  value: true,
  conditions: [condition],
})

/** Links can't be looked up: mends one in what holds it. */
function inside(id: string, mend: (link: Node) => void): Slip[1] {
  return (node) =>
    eachNode(node, (each) => {
      if (each.id === id) mend(each as Partial<Node> as Node)
    })
}

function bound(list: Node, type: 'min' | 'max', value: number): void {
  const others = (list.constraints ?? []).filter((constraint) => constraint.type !== type)
  const id = `${list.id}-${type}`
  list.constraints = [...others, { id, type, value, field: 'selections', scope: 'parent' }]
}
