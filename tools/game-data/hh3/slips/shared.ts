import type { Condition, Node } from '../../source/catalogue.ts'
import {
  addItemsById,
  eachNode,
  type FindNode,
  hiddenIf,
  type NodeCorrection,
  setCharacteristics,
  setCost,
  setLimit,
  setLimitPerFiveModels,
} from './slip.ts'

const CENTURION = '6a17-9220-006e-1cab'
const MEDICAE = '5a3f-b238-4c53-a339'

const CLAW = 'cbf0-9b29-9a16-28b2'
const PAIR_OF_CLAWS = '6754-24dd-5be0-26ff'
const SUITS_OF_ARMOUR = 'f0b2-f00d-3602-b87a'
const UPGRADES_AGAIN = '4f33-32a0-e58f-ea37'

const RECLAIMED_WEAPONS = 'e1d9-d2ce-e0fe-4f54'
const RECLAIMED_BLADE = '8566-6498-2f9b-8930'

const OFFICER_WARGEAR = 'f955-8b22-9362-31c0'
const SHRAPNEL_PISTOL = '214b-58f0-3657-f50f'
const ASPHYX_PISTOL = '9d49-4d81-e6b9-3fe8'
const ASPHYX_BOLTER = 'c500-5cd3-3780-f31e'
const FLAMER = '9a45-35cd-3806-2303'
const HEAVY_FLAMER = '4fa7-ea45-2a89-ad86'
const PROSPERINE_ARCANA = 'd108-7b01-6c11-de20'
const LEGION_UPGRADES = 'ef74-faa7-0d36-762b'
const IS_WARBAND: Condition = {
  type: 'instanceOf',
  value: 1,
  field: 'selections',
  scope: 'force',
  childId: 'c195-9a6a-a56b-4634',
}
const PAIR_OF_TALONS = 'b45d-7def-84b5-fefe'
const TERMINATORS_TALONS = '9f38-3fce-debf-2447'
const SERGEANTS_GAUNTLET = 'cab6-23e4-e3d7-153a'
const NECROTECHNIKA = '5e71-4dc1-992f-1e51'
const RECON_SERGEANT = '5edb-60b4-02ed-5d08'
const HERALDS_GREATSWORD = '3bb6-195f-4b45-4f1a'
const OUTRIDERS_BLADES = 'ef00-780c-dc70-f179'
const PRAETOR = '9ae1-34b8-0b83-f1c5'
const MOUNTED_PRAETOR = '26d7-23ba-4059-8079'
const KRAK_GRENADES = 'fa20-82bc-c7de-9e97'
const SMOKESCREEN = '2846-e904-b8fc-e370'
const HEAVY_CHAINSWORD = 'e175-3b00-8885-b321'
const HEAVY_CHAINSWORDS = '65dd-57db-a157-b802'
const SERVO_ARM = '45f9-2721-4f21-acca'
const AUGURS_ARCANA = 'b1b5-901b-edf5-c7ae'
const COMBI_WEAPONS = 'f335-622e-6b0a-6b08'
const ALPHA_LEGION = '8813-5298-c368-ee16'
const FORGED_HAND_FLAMER = '9e95-2783-b09a-92f5'
const FORGED_HEAVY_FLAMER = 'ee78-3439-4c07-bdc3'
const LEVIATHAN = 'c478-8775-3aa8-1c4b'
const FENRISIAN_AXE = '2c7e-7d42-1375-fb41'
const CHAINAXE = '6d54-6d87-3f22-bd3c'
const COMMAND_ARRAY = '90c8-470d-de50-85c6'

/** Corrections for the list that all Legions share. */
export const SHARED_CORRECTIONS: readonly NodeCorrection[] = [
  ['4b08-8f3b-4c71-ac64', requireBolter],
  ['1b2e-0672-47bd-890a', requireBolter],
  // Add the missing description to the krak grenades of the Rapier's crew, which the catalogue lists separately.
  [
    '0c9b-a32b-87e2-fc3e',
    (grenades, find) => {
      grenades.profiles = find(KRAK_GRENADES)?.profiles
    },
  ],
  // Rename a Scout Sergeant's "Two shrapnel pistols" to "Shrapnel pistol": he only exchanges one pistol.
  [
    '0d93-4894-4357-b102',
    (list) =>
      eachNode(list, (node) => {
        if (node.value === 'Two shrapnel pistols') node.value = 'Shrapnel pistol'
      }),
  ],
  // A pair of claws replaces both weapons. For the Delegatus, the catalogue says this of a single claw.
  [
    '60f6-7316-4e0a-874b',
    (officer) =>
      eachNode(officer, (node) => {
        if (node.childId === CLAW) node.childId = PAIR_OF_CLAWS
      }),
  ],
  // Remove the Champion's Legion upgrades from his suits of armour, where the catalogue lists them a second time.
  [
    'ba85-4d00-429e-bf29',
    (officer) =>
      eachNode(officer, (node) => {
        if (node.id === SUITS_OF_ARMOUR) delete node.entryLinks
      }),
  ],
  // The catalogue lists the Warmonger's Legion upgrades twice.
  [
    'f849-279f-4f2b-abca',
    (officer) =>
      eachNode(officer, (node) => {
        const links = node.entryLinks as Node[] | undefined
        if (links) node.entryLinks = links.filter(({ id }) => id !== UPGRADES_AGAIN)
      }),
  ],
  // Add the grenades that the mounted Primus Medicae and the Praetor lack, and the Medicae's narthecium.
  ['9521-cd8c-4aed-aa7d', (officer, find) => equipAs(officer, find(MEDICAE))],
  ['eebd-52dd-594a-86fb', (officer, find) => equipAs(officer, find(CENTURION))],
  // One model in three may have a heavy stubber or a melee weapon. The catalogue leaves out the latter.
  [
    RECLAIMED_WEAPONS,
    (list) => {
      const [stubber] = list.entryLinks?.filter(({ name }) => name === 'Reclaimed heavy stubber') ?? []
      const blade = {
        name: 'Reclaimed melee weapon',
        id: `${RECLAIMED_BLADE}-link`,
        targetId: RECLAIMED_BLADE,
      }
      if (stubber) list.entryLinks!.push({ ...stubber, ...blade })
    },
  ],
  // Assault Squads have Loot the Dead (1), half the value of their Vanguard (2). The catalogue says 1.5.
  [
    'd0f2-f03d-cc9b-f556',
    (loot) =>
      eachNode(loot, (node) => {
        if (node.value === '1.5*') node.value = '1'
      }),
  ],
  // The catalogue closes this shrapnel bolter to other Legions twice. One condition is enough.
  ['15b4-5516-681b-be13', (bolter) => delete bolter.constraints],
  // Add the shrapnel and asphyx weapons that are missing in these lists.
  [OFFICER_WARGEAR, addItemsById(ASPHYX_BOLTER, ASPHYX_PISTOL)],
  ['453d-74f4-89c9-4ff3', addItemsById(SHRAPNEL_PISTOL, ASPHYX_PISTOL)],
  ['7780-4ef2-4b84-4999', addItemsById(SHRAPNEL_PISTOL, ASPHYX_PISTOL)],
  // Give Seekers a bolt pistol and its replacements, which the catalogue leaves out.
  ['f9c6-e107-4e90-5504', addItemsById('7f37-3fee-cde4-3022', '6a93-cdc5-e2b0-04bb')],
  // Recon Legionaries have the Skirmish sub-type, like their sergeant. The catalogue leaves it out.
  [
    'd975-ae05-e0ce-af48',
    (legionary, find) => {
      legionary.categoryLinks = find(RECON_SERGEANT)?.categoryLinks?.filter(
        ({ name = '' }) => !name.startsWith('Sergeant'),
      )
    },
  ],
  // A Scimitar Hunter has one blade: a chainsword or an axe. In the catalogue, he could have both.
  [
    'df2a-765e-ebf1-6d6b',
    (hunter, find) => {
      const isBlade = ({ name = '' }: Node) => /^(?:Chain|Fenrisian)/.test(name)
      const blades = hunter.entryLinks?.filter(isBlade).map(({ constraints: _, ...blade }) => blade)
      hunter.entryLinks = hunter.entryLinks?.filter((link) => !isBlade(link))
      hunter.selectionEntryGroups?.push({ ...find(OUTRIDERS_BLADES)!, entryLinks: blades })
    },
  ],
  // Support Squads: each model has a pistol of its own to exchange.
  ['2f96-9d5c-5c94-58db', (squad) => toEachModel(squad, /bolt pistol/i)],
  ['1734-8863-96bf-f052', (squad) => toEachModel(squad, /bolt pistol/i)],
  // A Support Squad's sergeant can only have a forge-crafted flamer if his squad has chosen flamers. So flamers can't
  // be the default.
  ['c921-b0f1-8b47-03b3', (weapons) => delete weapons.defaultSelectionEntryId],
  ['f184-4cf1-8ab3-2994', (flamer) => requireItem(flamer, FLAMER)],
  ['598a-9779-3510-b956', (flamer) => requireItem(flamer, HEAVY_FLAMER)],
  // Blackshields with a Legion's armoury can only exchange wargear, so hide these upgrades from them.
  [
    LEGION_UPGRADES,
    ({ entryLinks = [], selectionEntryGroups = [] }) =>
      [...entryLinks, ...selectionEntryGroups].forEach(hideFromWarbands),
  ],
  ['bb42-fb24-9e5c-061d', hideFromWarbands],
  // Prosperine Arcana are for all their Legion's infantry and cavalry. The catalogue leaves out two officers.
  ['0c61-a9fb-4a7a-a480', addItemsById(PROSPERINE_ARCANA)],
  ['4f9b-5b2f-4594-8890', addItemsById(PROSPERINE_ARCANA)],
  // Correct the prices of these weapons to what similar models pay.
  ['ea06-7c53-2118-f2c4', setCost(5)],
  ['a7b6-e148-cb9e-82d8', setCost(5)],
  ['2afe-cd12-c6b6-1d7a', setCost(10)],
  ['870f-111b-2132-1c36', setCost(15)],
  ['ebf5-2602-c4b9-691d', setCost(15)],
  ['55e5-db90-9068-8d9c', setCost(5)],
  ['30df-a59f-098e-e0c1', setCost(0)],
  ['2983-194d-fa98-cac3', setCost(0)],
  ['05c7-e2ac-ae2c-9596', setCost(10)],
  // Terminators pay 5 points less than men on foot for each weapon.
  [
    '0523-46e6-6df1-a4c0',
    ({ entryLinks = [] }, find) => {
      const onFoot = find(OFFICER_WARGEAR)?.entryLinks ?? []
      for (const weapon of entryLinks) {
        const price = onFoot.find(({ targetId }) => targetId === weapon.targetId)?.costs?.[0]?.value
        if (price !== undefined) setCost(Number(price) - 5)(weapon, find)
      }
    },
  ],
  // Sergeants may have a Solarite gauntlet, for 5 points more than a power fist.
  ['baa4-51ae-239a-4b22', gauntlet(5)],
  ['c912-94b0-d68c-2fe6', gauntlet(20)],
  ['c16a-e5ff-4a8b-aaaf', gauntlet(20)],
  // Officers who may have a pair of claws may also have a pair of talons.
  ['f0fa-3adf-4f6b-a732', addItemsById(PAIR_OF_TALONS)],
  ['3034-a72b-9995-a0a8', addItemsById(PAIR_OF_TALONS)],
  ['4bf6-0209-527a-7c2e', addItemsById(PAIR_OF_TALONS)],
  ['359c-6c08-468d-98b4', addItemsById(TERMINATORS_TALONS)],
  ['d840-118d-459a-bc88', addItemsById(TERMINATORS_TALONS)],
  // Veteran Breachers may have a Fenrisian axe, and so may their sergeant.
  ['d7cc-676d-d8cb-dc0d', addItemsById('2c7e-7d42-1375-fb41')],
  // All vehicles of the Iron Hands may have Armatus Necrotechnika.
  ['d64c-4fc2-8c74-9658', addItemsById(NECROTECHNIKA)],
  ['3fa0-4271-8af0-0e03', addItemsById(NECROTECHNIKA)],
  // In a Heavy Support Squad, only the sergeant may have a forge-crafted heavy flamer.
  [
    'f3e8-47d6-ac92-2b66',
    (weapons) => {
      weapons.entryLinks = weapons.entryLinks?.filter(({ name }) => name !== 'Forge-crafted heavy flamer')
    },
  ],
  // Sergeants have a higher Leadership than their squad.
  ['41bc-006f-8e95-9d0c', setCharacteristics({ LD: '8' })],
  // Heralds with jump packs or on bikes may have a greatsword, like those on foot.
  ['e0a5-d1e5-45b5-b05c', addItemsById(HERALDS_GREATSWORD)],
  ['1a35-16c8-4f19-afab', addItemsById(HERALDS_GREATSWORD)],
  // Any Praetor may have Burning Lore. The catalogue leaves it out for the mounted one.
  [
    '03b0-db9e-1abd-57f9',
    (lore) =>
      eachNode(lore, ({ conditions }: { conditions?: Condition[] }) => {
        const praetor = conditions?.find(({ childId }) => childId === PRAETOR)
        if (praetor) conditions!.push({ ...praetor, childId: MOUNTED_PRAETOR })
      }),
  ],
  // Veterans and Breachers: the titles of these lists say how many of five models may have something.
  ['367c-1556-77bd-119e', (list) => setLimitPerFiveModels(list, 1)],
  ['40ff-2a99-443f-b3fd', (list) => setLimitPerFiveModels(list, 2)],
  // Let Veteran Breachers also exchange their bolters for shotguns and combi-weapons, as other veterans can. Their
  // sergeant can also take a thunder hammer.
  ['b392-b38f-4cb2-b336', addItemsById('7eef-9340-6fce-dd26', 'd0a5-304e-2d36-d0e3')],
  [
    'd7cc-676d-d8cb-dc0d',
    addItemsById(
      '97e3-6bbf-c44c-7123',
      'aaa9-dd80-3dd2-f5ee',
      'b2dc-7384-92c0-be95',
      'e755-261f-f6a1-d9e6',
      '4054-10af-d6dd-a38f',
    ),
  ],
  // The Kratos has a weapon on either side of its hull, both of the same kind.
  ['b326-bbda-9e72-0b20', ({ entryLinks = [] }) => entryLinks.forEach(double)],
  // The sides on which transports can be entered.
  ['196a-7cdc-85d8-0d51', setCharacteristics({ 'Access Points': 'Sides, Rear' })],
  ['87c2-48c6-931c-949f', setCharacteristics({ 'Access Points': 'All, without a base' })],
  ['4466-5bc3-82b2-3b1e', setCharacteristics({ 'Access Points': 'All, without a base' })],
  // Correct the weapons of the Termite and the Storm Eagle.
  ['b0bd-11a9-46eb-2ae1', setLinkTarget('Twin volkite charger', 'af81-2c71-7fe0-16bd')],
  ['aa16-32a2-2c91-2392', setLinkTarget('Hunter-killer missile', 'b9b7-8297-35b5-74ad')],
  // A Glaive has the hull weapons of a Fellblade.
  ['8e91-c8f9-6cc1-4b3f', addItemsById('c5b9-a59b-4e56-e90c')],
  // A Vigilator can hide in smoke, as vehicles can.
  ['22fd-89ea-04c6-3f3d', (vigilator, find) => vigilator.infoLinks?.push(find(SMOKESCREEN)!)],
  // Destroyers with jump packs carry no rifles and no graviton guns.
  [
    '5ec2-683b-c560-5e2e',
    (weapons) => {
      const isHeavy = ({ name = '' }: Node) => /^(?:Disintegrator rifle|Graviton gun)$/.test(name)
      weapons.entryLinks = weapons.entryLinks?.filter((weapon) => !isHeavy(weapon))
    },
  ],
  // Destroyers pay 2 points for each of the two pistols.
  ['5128-a34c-ed7e-942f', setCost(4)],
  ['360d-3333-88c5-531e', setCost(4)],
  ['5e0e-6c7a-3eaa-8ae0', setCost(4)],
  ['e169-d189-8d5c-9d41', setCost(4)],
  ['5c16-ced0-d4b5-8963', setCost(4)],
  ['4155-8559-c881-6375', setCost(4)],
  ['5e6a-34f1-cb7a-a1a4', setCost(4)],
  ['7513-f1b2-a003-5c57', setCost(4)],
  // One in five Assault Legionaries may exchange his chainsword for a better weapon. Count heavy chainswords among
  // these weapons, as for Despoilers.
  [
    '59b3-1567-c3f2-20dd',
    (melee, find) => {
      const [better] = melee.selectionEntryGroups ?? []
      const heavy = find(HEAVY_CHAINSWORDS)
      if (!better || !heavy) return
      better.entryLinks = [...(better.entryLinks ?? []), ...(heavy.entryLinks ?? [])]
      heavy.entryLinks = []
      eachNode(melee.modifiers, (group: { conditions?: Condition[] }) => {
        if (group.conditions)
          group.conditions = group.conditions.filter(({ childId }) => childId !== HEAVY_CHAINSWORD)
      })
    },
  ],

  // Remove the melee weapons of Recon Legionaries, which are only for their sergeant. The Legionaries can only exchange
  // their shotguns for Nemesis bolters.
  ['dac4-9ddd-e6c1-713b', removeEntry('Legion Sergeant Melee Weapons')],
  // Models with a free combi-bolter pay less for a Banestrike one in the Sons of Horus, but not in the Alpha Legion.
  [COMBI_WEAPONS, splitByLegion],
  // The four models of an Augur Squad learn one Arcana together.
  ['f44b-9e27-98f0-3578', addItemsById(AUGURS_ARCANA)],
  ['f1b1-c53d-92ba-8d6c', removeEntry('Prosperine Arcana')],
  ['2334-e1a9-5fcc-2349', addItemsById(SERVO_ARM)],
  // Attack Bikes exchange their chainswords for chainaxes under the same conditions as Outriders.
  [
    'ae47-7a4e-45f5-a55b',
    (bike, find) => {
      const isChained = ({ name = '' }: Node) => name.startsWith('Chain')
      const blades = find(OUTRIDERS_BLADES)!
      bike.entryLinks = bike.entryLinks?.filter((link) => !isChained(link))
      bike.selectionEntryGroups?.push({ ...blades, entryLinks: blades.entryLinks?.filter(isChained) })
    },
  ],
  // Sergeants of Tartaros Siege Squads and Destroyer Assault Squads may also have forge-crafted flamers. The catalogue
  // leaves these out.
  ['da47-c41b-4c64-182d', offerAtPrice(FORGED_HEAVY_FLAMER, 15)],
  ['4009-adbf-4afd-b1c6', offerAtPrice(FORGED_HAND_FLAMER, 15, 'Two forge-crafted hand flamers')],
  // Make the Deredeo a Heavy model, as newer versions of the army list do.
  [
    '2a07-73f2-b745-9848',
    ({ categoryLinks = [] }, find) => {
      const heavy = find(LEVIATHAN)?.categoryLinks?.find(({ name = '' }) => name.startsWith('Heavy '))
      if (heavy) categoryLinks.push(heavy)
    },
  ],
  // Scouts of two Legions have axes of their own to choose from.
  ['bb16-3b27-4d70-8238', addItemsById(FENRISIAN_AXE, CHAINAXE)],
  ['701c-fb53-4c06-aefc', addItemsById(FENRISIAN_AXE, CHAINAXE)],
  // A Fellblade and a Falchion may have a Decurion of their own.
  ['820a-a1e2-5ec8-7d0e', offerDecurionMagna],
  ['4340-eef5-4169-c22a', offerDecurionMagna],
]

/** Hides bayonets from Scouts without a bolter. The catalogue hides them from Scouts with one. */
function requireBolter({ modifiers = [] }: Node): void {
  for (const group of modifiers.flatMap(({ conditionGroups = [] }) => conditionGroups)) {
    group.type = 'and'
    for (const condition of group.conditions ?? []) condition.type = 'lessThan'
  }
}

/** Corrects the target of a link, and its name. */
function setLinkTarget(name: string, targetId: string): NodeCorrection[1] {
  return (link) => Object.assign(link, { name, targetId })
}

function hideFromWarbands(thing: Node): void {
  thing.modifiers = [...(thing.modifiers ?? []), hiddenIf(IS_WARBAND)]
}

function equipAs(officer: Node, other: Node | undefined): void {
  const kit = other?.entryLinks?.filter(({ name = '' }) => /grenades$|^Narthecium$/.test(name)) ?? []
  officer.entryLinks = [...(officer.entryLinks ?? []), ...kit]
}

/** Doubles a weapon: "Heavy bolter" becomes "Two Hull Mounted heavy bolters". */
function double(weapon: Node): void {
  const value = `Two Hull Mounted ${weapon.name?.toLowerCase()}s`
  weapon.modifiers = [...(weapon.modifiers ?? []), { type: 'set', field: 'name', value }]
}

/** Removes an item that the unit or model can't have. */
function removeEntry(thing: string): NodeCorrection[1] {
  return (holder) => {
    holder.entryLinks = holder.entryLinks?.filter(({ name }) => name !== thing)
  }
}

/** Offers an item at another price, and under another name if given. */
function offerAtPrice(id: string, points: number, name?: string): NodeCorrection[1] {
  return (list, find) => {
    addItemsById(id)(list, find)
    const item = list.entryLinks!.at(-1)!
    setCost(points)(item, find)
    if (name) item.modifiers = [...(item.modifiers ?? []), { type: 'set', field: 'name', value: name }]
  }
}

/**
 * Splits the Banestrike combi-bolter into one item for each of its two Legions, since only one of them can have it
 * cheaper.
 */
function splitByLegion(list: Node): void {
  const sold = list.entryLinks?.find(({ name }) => name === 'Banestrike combi-bolter')
  if (!sold) return
  const cheaper: Node = { ...structuredClone(sold), id: `${sold.id}-cheaper` }
  const keepFor = ({ modifiers = [] }: Node, isAlpha: boolean) => {
    for (const either of modifiers.flatMap(({ conditionGroups = [] }) => conditionGroups))
      either.conditionGroups = either.conditionGroups?.filter(
        (buyers) => JSON.stringify(buyers).includes(ALPHA_LEGION) === isAlpha,
      )
  }
  keepFor(sold, true)
  keepFor(cheaper, false)
  sold.modifiers = sold.modifiers?.filter(({ field }) => field === 'hidden')
  list.entryLinks!.push(cheaper)
}

function gauntlet(points: number): NodeCorrection[1] {
  return (link, find) => {
    link.modifiers = find(SERGEANTS_GAUNTLET)?.modifiers
    setCost(points)(link, find)
  }
}

/** Makes an item available only while the unit has something else. */
function requireItem({ modifiers = [] }: Node, childId: string): void {
  const has: Condition = { type: 'atLeast', value: 1, field: 'selections', scope: 'unit', childId }
  for (const modifier of modifiers.filter(({ field }) => field === 'hidden'))
    modifier.conditions = [...(modifier.conditions ?? []), has]
}

function offerDecurionMagna(tank: Node, find: FindNode): void {
  const name = 'Decurion Magna'
  const link: Node = { id: `${tank.id}-magna`, name, type: 'selectionEntry', targetId: COMMAND_ARRAY }
  link.modifiers = [{ type: 'set', field: 'name', value: name }]
  setCost(60)(link, find)
  setLimit(link, 'max', 1)
  tank.entryLinks!.push(link)
}

/** Gives to each model what the catalogue only gives to the squad as a whole. */
function toEachModel(squad: Node, things: RegExp): void {
  const isTheirs = ({ name = '' }: Node) => things.test(name)
  const { entryLinks = [], selectionEntryGroups = [], selectionEntries = [] } = squad
  for (const model of selectionEntries.filter(({ type }) => type === 'model')) {
    model.entryLinks = [...(model.entryLinks ?? []), ...entryLinks.filter(isTheirs)]
    model.selectionEntryGroups = [
      ...(model.selectionEntryGroups ?? []),
      ...selectionEntryGroups.filter(isTheirs),
    ]
  }
  squad.entryLinks = entryLinks.filter((thing) => !isTheirs(thing))
  squad.selectionEntryGroups = selectionEntryGroups.filter((list) => !isTheirs(list))
}
