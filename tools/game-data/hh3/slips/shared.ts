import type { Node } from '../../source/catalogue.ts'
import { eachNode, type Slip } from './slip.ts'

const CENTURION = '6a17-9220-006e-1cab'
const MEDICAE = '5a3f-b238-4c53-a339'

const CLAW = 'cbf0-9b29-9a16-28b2'
const PAIR_OF_CLAWS = '6754-24dd-5be0-26ff'
const SUITS_OF_ARMOUR = 'f0b2-f00d-3602-b87a'
const UPGRADES_AGAIN = '4f33-32a0-e58f-ea37'

/** The list that all Legions share. */
export const SHARED_SLIPS: readonly Slip[] = [
  ['4b08-8f3b-4c71-ac64', askForBolters],
  ['1b2e-0672-47bd-890a', askForBolters],
  // A Scout Sergeant exchanges one pistol for another. The catalogue calls that other one two.
  [
    '0d93-4894-4357-b102',
    (list) =>
      eachNode(list, (node) => {
        if (node.value === 'Two shrapnel pistols') node.value = 'Shrapnel pistol'
      }),
  ],
  // A pair of claws takes the place of both weapons. For the Delegatus the catalogue says so of a single one.
  [
    '60f6-7316-4e0a-874b',
    (officer) =>
      eachNode(officer, (node) => {
        if (node.childId === CLAW) node.childId = PAIR_OF_CLAWS
      }),
  ],
  // For the Champion alone the upgrades of his Legion stand among the suits of armour as well.
  [
    'ba85-4d00-429e-bf29',
    (officer) =>
      eachNode(officer, (node) => {
        if (node.id === SUITS_OF_ARMOUR) delete node.entryLinks
      }),
  ],
  // For the Warmonger alone the upgrades of his Legion are there twice.
  [
    'f849-279f-4f2b-abca',
    (officer) =>
      eachNode(officer, (node) => {
        const links = node.entryLinks as Node[] | undefined
        if (links) node.entryLinks = links.filter(({ id }) => id !== UPGRADES_AGAIN)
      }),
  ],
  // The mounted Primus Medicae and the Praetor have the grenades of all officers, the first also what makes him a medic.
  ['9521-cd8c-4aed-aa7d', (officer, find) => equipAs(officer, find(MEDICAE))],
  ['eebd-52dd-594a-86fb', (officer, find) => equipAs(officer, find(CENTURION))],
  ['f001-238e-ad18-a44b', outOfPistol],
  // Veterans and Breachers: the titles of these lists say how many of five models may have something.
  ['367c-1556-77bd-119e', (list) => asTitled(list, 1)],
  ['40ff-2a99-443f-b3fd', (list) => asTitled(list, 2)],
]

/** Bayonets go with bolters. For Scouts alone the catalogue has it the wrong way round. */
function askForBolters({ modifiers = [] }: Node): void {
  for (const group of modifiers.flatMap(({ conditionGroups = [] }) => conditionGroups)) {
    group.type = 'and'
    for (const condition of group.conditions ?? []) condition.type = 'lessThan'
  }
}

function equipAs(officer: Node, other: Node | undefined): void {
  const kit = other?.entryLinks?.filter(({ name = '' }) => /grenades$|^Narthecium$/.test(name)) ?? []
  officer.entryLinks = [...(officer.entryLinks ?? []), ...kit]
}

/** What an oath gives for a bolt pistol stands beside it. For Scimitars' sergeants the catalogue has it inside the pistol. */
function outOfPistol(list: Node): void {
  for (const pistol of list.entryLinks?.filter(({ entryLinks }) => entryLinks) ?? []) {
    list.entryLinks = [...list.entryLinks!, ...pistol.entryLinks!]
    delete pistol.entryLinks
  }
}

/** Lists whose limits say something else than their titles: so many of five models. */
export function asTitled({ constraints = [], modifiers = [] }: Node, models: number): void {
  for (const constraint of constraints) constraint.scope = 'unit'
  for (const modifier of modifiers) {
    Object.assign(modifier, { type: 'increment', value: models })
    for (const repeat of modifier.repeats ?? []) repeat.value = 5
  }
}
