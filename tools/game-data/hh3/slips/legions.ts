import type { Node } from '../../source/catalogue.ts'
import {
  addItemsById,
  hiddenIf,
  inside,
  type NodeCorrection,
  setCharacteristics,
  setCost,
  setLimit,
} from './slip.ts'

/** Corrects what Reavers give up for claws: the catalogue names the weapons of Terminators. */
const correctExchangeForClaws = (list: Node): void => {
  list.name = 'May exchange chainaxe and bolt pistol for'
}

const INVULNERABLE = 'a951-a772-7ce0-0b64'
const MHARA_GAL = '87ac-c2df-6bd9-33e3'
const GARRIUS = '6819-8014-fe49-2e96'
const GARRIUS_MODEL = '6efb-ae05-8ed9-50a7'
const SPEAKER = 'ccd7-9485-4759-aa84'

const BOLT_PISTOL = 'e98a-48e9-44d2-b25e'
const FRAG_GRENADES = 'e3e3-5e8d-0e09-c000'
const KRAK_GRENADES = '56d6-1d86-c89f-7773'

const ASPHYX_PISTOL = 'a615-e090-4f00-3cd7'

const CHAINGLAIVE = '6158-fe79-eaec-ebcb'
const ATRAMENTAR = 'ff9f-4970-7f72-e517'

const STANDARD_BEARER = '07ac-f857-ceab-ad83'
const BLADE_OF_PERDITION = '7d13-ed02-8de8-7853'

/** Corrections for the Legions' own lists. */
export const LEGION_CORRECTIONS: readonly NodeCorrection[] = [
  // Remove the Thousand Sons' extra point of Willpower from their Inductii: the app adds it to all their models.
  ['caa4-12ac-4a19-b409', setCharacteristics({ WP: '6' })],
  // Give two Casters of Runes the characteristics of similar models, and remove the invulnerable save of an Oathbearer,
  // who has to buy one.
  ['4ff5-468c-4102-9ed7', setCharacteristics({ W: '4' })],
  ['0d82-d526-4525-9aea', setCharacteristics({ CL: '7' })],
  ['8b7e-e3a5-29cf-2956', setCharacteristics({ INV: '-' })],
  // All frost weapons cost the same, and so do all asphyx pistols.
  ['07df-4ac1-47a2-9fe4', setCost(15)],
  ['844a-61a0-3683-b641', setCost(2)],
  // Any Inductii may have a vexilla. The catalogue leaves it out for those of one Legion.
  ['69c5-56f8-49c9-aca4', addItemsById('6ad7-00b2-4d08-93c6')],
  // In Tartaros armour, a Diabolist has an invulnerable save of 5+, and a Dark Emissary keeps the Unique sub-type. The
  // catalogue leaves out both.
  [
    '8078-274f-4814-833b',
    (profile) => {
      const ofTartaros = profile.modifierGroups?.find(({ modifiers }) =>
        modifiers?.some(({ value }) => value === 'Infantry (Command)'),
      )
      ofTartaros?.modifiers?.push({ type: 'set', field: INVULNERABLE, value: '5+' })
    },
  ],
  [
    '86fa-bbe2-4cdb-99f0',
    ({ modifiers = [] }) => {
      for (const modifier of modifiers)
        if (modifier.value === 'Infantry (Command)') modifier.value = 'Infantry (Unique, Command)'
    },
  ],
  // Malefic models can't serve Loyalists.
  [
    '56a7-a810-598c-7309',
    (unit, find) => {
      unit.modifiers = [...(unit.modifiers ?? []), ...(find(MHARA_GAL)?.modifiers ?? [])]
    },
  ],
  // Exodus is a named character, so there can only be one of him.
  [
    '9258-8867-220d-429f',
    (unit, find) => {
      unit.constraints = find(GARRIUS)?.constraints
    },
  ],
  [
    '98ce-4529-24a2-5bbd',
    (exodus, find) => {
      const unique = find(GARRIUS_MODEL)?.categoryLinks?.filter(
        ({ name }) => name === 'Unique Model Sub-Type',
      )
      exodus.categoryLinks = [...(exodus.categoryLinks ?? []), ...(unique ?? [])]
    },
  ],
  [
    'deb1-8042-beda-d985',
    (mode) => {
      mode.name = 'The Medusan Carapace - Epsilon-415'
    },
  ],
  // Palatine Warriors and Medusan Immortals have bolt pistols, and the Immortals also frag and krak grenades. The
  // catalogue leaves these out.
  ['34df-3bf1-75f0-8ee0', addItemsById(BOLT_PISTOL)],
  ['de2c-ac8f-4ed3-47d2', addItemsById(BOLT_PISTOL)],
  ['c54a-6c98-0f74-d45c', addItemsById(FRAG_GRENADES, KRAK_GRENADES)],
  ['aaf2-7534-86bd-b72c', correctExchangeForClaws],
  ['fe2d-7375-535a-a0e1', correctExchangeForClaws],
  ['8b34-552b-d9b4-ecab', correctExchangeForClaws],
  ['8952-4baf-bd4b-d27b', correctExchangeForClaws],
  // Move the Diabolist's Legion upgrades out of the list of armour.
  [
    '3b3c-42db-4812-b856',
    (officer) => {
      for (const list of officer.entryLinks?.filter(({ name }) => name === 'Terminator Armour') ?? []) {
        officer.entryLinks = [...officer.entryLinks!, ...(list.entryLinks ?? [])]
        delete list.entryLinks
      }
    },
  ],
  // A model with a narthecium is a medic. The catalogue leaves this out for the mounted Speaker of the Dead.
  [
    '9266-0c4a-4f48-81d6',
    (officer, find) => {
      const medic = find(SPEAKER)?.infoLinks?.filter(({ name }) => name === 'Medic (X)') ?? []
      officer.infoLinks = [...(officer.infoLinks ?? []), ...medic]
    },
  ],
  // Offer the Legion's upgrades to the Prefector, who is a Champion, and not to his squad.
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
  // Allow a second Chooser of the Slain once the unit has ten models in all.
  [
    '9b5f-3411-f1b0-f87d',
    ({ modifiers = [] }) => {
      for (const { conditions = [] } of modifiers)
        for (const condition of conditions.filter(({ value }) => value === 8))
          Object.assign(condition, { type: 'atLeast', value: 10, childId: 'model' })
    },
  ],
  // Two Morlocks of a squad may have one item each, as the title of this list says. The catalogue only allows one item.
  ['42a1-744a-4537-8ece', (list) => setLimit(list, 'max', 2)],
  // A model that exchanges its power sword for a perdition weapon must choose which, even if it has a shield.
  ['52b8-ee0e-9c5d-5655', inside('2e3d-c3a6-1259-eb80', (list) => setLimit(list, 'min', 1))],
  // Hide this chainglaive from Atramentar: they can have one for free.
  [
    'd23f-b4f0-0127-9394',
    inside(CHAINGLAIVE, (link) => {
      const own = { type: 'instanceOf', value: 1, field: 'selections', scope: 'unit', childId: ATRAMENTAR }
      link.modifiers = [...(link.modifiers ?? []), hiddenIf(own)]
    }),
  ],
  // An asphyx pistol replaces a bolt pistol. In the catalogue, Life Wards would have both.
  [
    'ddaa-5e34-46cc-b4a1',
    (ward) => {
      const isAsphyx = ({ id }: Node) => id === ASPHYX_PISTOL
      const entryLinks = ward.entryLinks?.filter(isAsphyx)
      const name = 'May have its bolt pistol exchanged for'
      const list = { id: `${ASPHYX_PISTOL}-list`, name, entryLinks } as Node
      setLimit(list, 'max', 1)
      ward.entryLinks = ward.entryLinks?.filter((link) => !isAsphyx(link))
      ward.selectionEntryGroups = [...(ward.selectionEntryGroups ?? []), list]
    },
  ],
  // A Sanguinary Guard gives up his own weapons for the Legion standard, a banner. Hide his weapon lists while he
  // carries it.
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
