import type { Condition, Node } from '../../source/catalogue.ts'
import { alsoHas, eachNode, type Slip } from './slip.ts'

const EXPENDABLE = '6372-e537-5617-fe60'
const EXPENDABLE_RULE = 'c4d4-e053-9564-540b'

/** As the Hermes Veletaris has it, in its Tercio alone. */
const VELETARIS_TRAIT = 'd3a4-12d3-ad71-3dc8'

const AUXILIA_PINTLES = '0266-b015-86e4-8953'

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
const MISERICORDIA = 'cb75-888e-2a8e-acdd'
const COMMANDERS_MOUNT = '9f18-7e39-c06a-6f99'

/** The armies beside the Legions. */
export const ARMY_SLIPS: readonly Slip[] = [
  // All Custodians have a misericordia. The catalogue forgets it for the one who bears the vexilla of the Sentinels.
  ['e229-4062-c85b-655c', alsoHas(MISERICORDIA)],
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
  // These weapons of Grenadiers are for Exo-riggers. The catalogue asks for the provenance alone.
  [
    '1c5f-7ae7-4503-92ef',
    (unit) =>
      eachNode(unit, (weapon) => {
        if (INDUSTRIAL_WEAPONS.has(String(weapon.id)))
          askFor(weapon as unknown as Node, atLeastOne(EXO_RIGGERS, 'unit'))
      }),
  ],
  // Frenzon is for units of nothing but Infantry Irregulars. The catalogue forgets beasts, and who rides by choice.
  [
    ALCHEM_JACKERS_KIT,
    ({ entryLinks: [frenzon] = [] }) =>
      askFor(
        frenzon!,
        { ...atLeastOne(BEASTMASTERS, 'unit'), type: 'notInstanceOf' },
        { ...atLeastOne(COMMANDERS_MOUNT, 'unit'), type: 'lessThan' },
      ),
  ],
  // Discipline Masters are units of their own, so those on foot have it whatever the others ride.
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

/** Adds conditions to those that open a thing. */
function askFor({ modifiers = [] }: Node, ...more: Condition[]): void {
  for (const modifier of modifiers.filter(({ field }) => field === 'hidden')) {
    const all = modifier.conditions ?? modifier.conditionGroups?.[0]?.conditions
    all?.push(...more)
  }
}

/**
 * Grenades and a decrypter are printed wargear, and the shield of a Mechanicum transport. The catalogue doesn't say here
 * that they are there.
 */
function carryAll({ selectionEntries = [], entryLinks = [] }: Node): void {
  const items = [...selectionEntries, ...entryLinks]
  for (const item of items.filter(({ name = '' }) => /grenades$|Decrypter$|^Flare Shield$/.test(name)))
    item.constraints = [{ id: `${item.id}-min`, type: 'min', value: 1, field: 'selections', scope: 'parent' }]
}
