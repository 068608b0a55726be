import type { Condition, Node } from '../../source/catalogue.ts'
import { eachNode, type NodeCorrection, setLimitPerFiveModels } from './slip.ts'

const MELEE_WEAPONS = '203f-e5f0-e0a4-62f8'
const ONE_ITEM = '25a6-561f-4fdc-816c'
const LIEUTENANTS_SHOTGUN = '23aa-cc35-3b21-454c'

const EXPENDABLE = '6372-e537-5617-fe60'
const EXPENDABLE_RULE = 'c4d4-e053-9564-540b'

const EXO_RIGGERS = '8a90-71e4-7479-a77f'
const INDUSTRIAL_WEAPONS = new Set([
  'e853-f3dd-6191-03f3',
  '3f48-ae2f-686d-5c58',
  'df14-1335-4512-eb49',
  'e9f1-b171-33d8-7835',
])

const ALCHEM_JACKERS_KIT = 'bd49-67ad-f003-bb9c'
const ALCHEM_JACKERS = '810c-f72a-e8d5-c6dd'
const BEASTMASTERS = '2820-f833-47ef-afa8'
const COMMANDERS_MOUNT = '9f18-7e39-c06a-6f99'

/** Corrections for the Imperialis Militia. */
export const MILITIA_CORRECTIONS: readonly NodeCorrection[] = [
  // A mounted Discipline Master may choose from the Militia Melee Weapons, like one on foot. The catalogue only says so
  // in the title of his list.
  [
    'ff52-e165-4259-b525',
    (list, find) => {
      const blades = find('8dc9-cfbd-4d5f-b9fb')?.entryLinks?.filter(({ id }) => id === MELEE_WEAPONS)
      list.entryLinks = [...(list.entryLinks ?? []), ...(blades ?? [])]
    },
  ],
  // The Lieutenant needs an assault shield to exchange his pistol for a shotgun. The catalogue doesn't require it.
  [
    'b17f-7dad-e5a3-0f69',
    ({ entryLinks = [] }) => {
      for (const gun of entryLinks.filter(({ id }) => id === LIEUTENANTS_SHOTGUN))
        gun.modifiers = gun.modifiers?.filter(({ conditions }) => conditions)
    },
  ],
  // Remove this list: the Outriders' sergeant has the same items in another one.
  [
    '28c9-f84e-3024-167c',
    (options) => {
      options.selectionEntryGroups = options.selectionEntryGroups?.filter(({ id }) => id !== ONE_ITEM)
    },
  ],
  // One in five Outriders may have melta bombs.
  ['e333-775c-42ad-8f42', (list) => setLimitPerFiveModels(list, 1)],
  // This upgrade is a rule, of which the catalogue only has the name.
  [
    EXPENDABLE,
    (upgrade) => {
      const name = 'Expendable (1)'
      const modifiers = [{ type: 'set', field: 'name', value: name }]
      const rule = { id: `${EXPENDABLE}-rule`, type: 'rule', targetId: EXPENDABLE_RULE, modifiers }
      Object.assign(upgrade, { name, infoLinks: [rule] })
    },
  ],
  // Only Grenadiers with the Exo-riggers upgrade can have these weapons.
  [
    '1c5f-7ae7-4503-92ef',
    (unit) =>
      eachNode(unit, (weapon) => {
        if (INDUSTRIAL_WEAPONS.has(String(weapon.id)))
          addConditions(weapon as unknown as Node, atLeastOne(EXO_RIGGERS, 'unit'))
      }),
  ],
  // Frenzon is only for units of Infantry Irregulars, so not for those with beasts or a mounted commander.
  [
    ALCHEM_JACKERS_KIT,
    ({ entryLinks: [frenzon] = [] }) =>
      addConditions(
        frenzon!,
        { ...atLeastOne(BEASTMASTERS, 'unit'), type: 'notInstanceOf' },
        { ...atLeastOne(COMMANDERS_MOUNT, 'unit'), type: 'lessThan' },
      ),
  ],
  // Offer Frenzon to each Discipline Master on foot, even if others of his cadre ride.
  [
    'c3fe-89e1-4b5f-a120',
    (master, find) => {
      const [frenzon] = find(ALCHEM_JACKERS_KIT)?.entryLinks ?? []
      const conditions = [atLeastOne(ALCHEM_JACKERS, 'roster')]
      const own = {
        ...frenzon!,
        id: `${frenzon!.id}-master`,
        modifiers: [{ type: 'set', field: 'hidden', value: false, conditions }],
        costs: frenzon!.costs?.map((cost) => ({ ...cost, value: 1 })),
      }
      master.entryLinks = [...(master.entryLinks ?? []), own]
    },
  ],
]

const atLeastOne = (childId: string, scope: string): Condition => ({
  type: 'atLeast',
  value: 1,
  field: 'selections',
  scope,
  childId,
})

/** Adds conditions under which an item becomes available. */
function addConditions({ modifiers = [] }: Node, ...more: Condition[]): void {
  for (const modifier of modifiers.filter(({ field }) => field === 'hidden')) {
    const all = modifier.conditions ?? modifier.conditionGroups?.[0]?.conditions
    all?.push(...more)
  }
}
