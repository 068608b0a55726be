import type { Node } from '../../source/catalogue.ts'
import { asTitled } from './shared.ts'
import { alsoHas, type Slip } from './slip.ts'

/** What Reavers give up for claws. The catalogue tells of the weapons of Terminators there. */
const forClaws = (list: Node): void => {
  list.name = 'May exchange chainaxe and bolt pistol for'
}

const SPEAKER = 'ccd7-9485-4759-aa84'

const BOLT_PISTOL = 'e98a-48e9-44d2-b25e'
const FRAG_GRENADES = 'e3e3-5e8d-0e09-c000'
const KRAK_GRENADES = '56d6-1d86-c89f-7773'

/** The Legions' own lists. */
export const LEGION_SLIPS: readonly Slip[] = [
  // The Legion adds 1 to the Willpower of all its models. For its Inductii alone the catalogue has counted that in.
  [
    'caa4-12ac-4a19-b409',
    ({ characteristics = [] }) => {
      for (const cell of characteristics) if (cell.name === 'WP') cell.$text = '6'
    },
  ],
  // A pistol and a blade stand beside each other. For the Raiders' sergeant the catalogue has put both under a heading.
  [
    'e9e5-cb09-7337-637f',
    (weapons) => {
      const [heading] = weapons.selectionEntryGroups ?? []
      if (heading?.selectionEntryGroups) weapons.selectionEntryGroups = heading.selectionEntryGroups
    },
  ],
  // Palatine Warriors and Immortals have the bolt pistols that their leaders exchange, Immortals also their grenades.
  ['34df-3bf1-75f0-8ee0', alsoHas(BOLT_PISTOL)],
  ['de2c-ac8f-4ed3-47d2', alsoHas(BOLT_PISTOL)],
  ['c54a-6c98-0f74-d45c', alsoHas(FRAG_GRENADES, KRAK_GRENADES)],
  ['aaf2-7534-86bd-b72c', forClaws],
  ['fe2d-7375-535a-a0e1', forClaws],
  ['8b34-552b-d9b4-ecab', forClaws],
  ['8952-4baf-bd4b-d27b', forClaws],
  // Melta bombs of Outriders: one in five, as the title says.
  ['e333-775c-42ad-8f42', (list) => asTitled(list, 1)],
  // For the Diabolist the upgrades of his Legion stand among the suits of armour, and nowhere else.
  [
    '3b3c-42db-4812-b856',
    (officer) => {
      for (const list of officer.entryLinks?.filter(({ name }) => name === 'Terminator Armour') ?? []) {
        officer.entryLinks = [...officer.entryLinks!, ...(list.entryLinks ?? [])]
        delete list.entryLinks
      }
    },
  ],
  // Who carries a narthecium is a medic. The catalogue forgets it where the Speaker of the Dead rides.
  [
    '9266-0c4a-4f48-81d6',
    (officer, find) => {
      const medic = find(SPEAKER)?.infoLinks?.filter(({ name }) => name === 'Medic (X)') ?? []
      officer.infoLinks = [...(officer.infoLinks ?? []), ...medic]
    },
  ],
  // The Prefector is the Champion whom the upgrades of his Legion ask for. Here alone they stand beside him.
  [
    '8f1b-e5a5-5607-612c',
    (squad, find) => {
      const isOfLegion = ({ name }: Node) => name === 'Legion Specific Upgrade'
      const prefector = find('bacc-a740-b0ed-2d55')
      if (!prefector) return
      prefector.entryLinks = [
        ...(prefector.entryLinks ?? []),
        ...(squad.entryLinks?.filter(isOfLegion) ?? []),
      ]
      squad.entryLinks = squad.entryLinks?.filter((link) => !isOfLegion(link))
    },
  ],
  // Ten models have room for a second Chooser of the Slain. The catalogue counts the eight others.
  [
    '9b5f-3411-f1b0-f87d',
    ({ modifiers = [] }) => {
      for (const { conditions = [] } of modifiers)
        for (const condition of conditions.filter(({ value }) => value === 8))
          Object.assign(condition, { type: 'atLeast', value: 10, childId: 'model' })
    },
  ],
]
