/*
 * Builds whole units by cloning a similar one and then adjusting the clone. A table gives each new
 * unit its id, price, role and a function that turns the copy into the new unit, and
 * addMissingUnits works through that table in order. It looks up the brother, copies it, sets the
 * unit's cost, lets the function rework the copy, and only then puts it into the index and the
 * root list. The helpers below build links and limits or filter nodes by name, and they change the
 * nodes they are given in place.
 */
import type { Catalogues, Condition, Node } from '../../source/catalogue.ts'
import { ARMY_LISTS, LEGIONS_SHARED_LIST } from '../lists.ts'
import { addItemsById, eachNode, type FindNode, setCharacteristics, setCost, setLimit } from './slip.ts'

/** A unit that is missing in the sources, built from a similar one that has nearly everything in common with it. */
interface MissingUnit {
  id: string
  name: string
  brother: string
  points: number
  role: Readonly<{ name: string; targetId: string }>
  /**
   * Receives the copied unit and its first selection entry, with the new id, name and cost already
   * set on the unit.
   */
  mend: (unit: Node, model: Node, find: FindNode) => void
}

const PAIR_OF_CLAWS = '6754-24dd-5be0-26ff'
const HEAVY_CHAINSWORD = 'e175-3b00-8885-b321'
const HEAVY_CHAINAXE = '3a14-74ac-8634-c204'
const SQUAD_EQUIPMENT = '9297-c914-b64b-da0d'

const WHIRLWIND_LAUNCHER = '4f69-5473-091b-6331'

/**
 * Serves both as the new unit's id and as the childId in the Burning Lore conditions, so the two
 * have to stay equal.
 */
const PROMETHEUS = '863e-3da7-164a-fe40'
const GRAVIS_BATTERY = '5c0e-33c5-afb1-fed5'
const AUGURY_SCANNER = 'fede-99f5-4c76-4659'
const LEGION_UPGRADES = 'ef74-faa7-0d36-762b'
const BURNING_LORE = '03b0-db9e-1abd-57f9'
const PRAETOR = '9ae1-34b8-0b83-f1c5'

/** Units that are missing in the list shared by all Legions. */
const MISSING_UNITS: readonly MissingUnit[] = [
  {
    id: '5ff1-111c-0f18-f8ce',
    name: 'Veteran Despoiler Squad',
    brother: 'a119-c2a7-ff1a-399c',
    points: 23,
    role: { name: 'Elites', targetId: '5d5e-958f-e388-50b5' },
    mend: (squad, veteran, find) => {
      squad.infoLinks = without(squad.infoLinks, /^(?:Deep Strike|Bulky)/)
      removeJumpPack(veteran, 'Veteran Despoiler', 'Infantry', find)
      // Relies on the brother's order: the veteran is the first selection entry, the sergeant the
      // second.
      removeJumpPack(squad.selectionEntries![1]!, 'Veteran Despoiler Sergeant', 'Infantry (Sergeant)', find)
      setCost(18)(veteran, find)
      addItemsById(SQUAD_EQUIPMENT)(veteran, find)
    },
  },
  {
    id: '0114-3c09-5bcf-ea80',
    name: 'Whirlwind Missile Tank',
    brother: '5999-0699-9293-04b8',
    points: 100,
    role: { name: 'Armour', targetId: '643a-1012-bd51-6537' },
    mend: (_, tank, find) => {
      turnInto(tank, 'Whirlwind', {}, find)
      tank.entryLinks = [
        carries('Turret Mounted Whirlwind missile launcher', WHIRLWIND_LAUNCHER),
        ...without(tank.entryLinks, /^Hyperios/),
      ]
      // Copied because setCost and setLimit change the node they get, and the constant should stay
      // as written.
      const missiles = structuredClone(PYRAX_MISSILES)
      setCost(10)(missiles, find)
      setLimit(missiles, 'max', 1)
      tank.selectionEntries = [missiles]
    },
  },
  {
    id: PROMETHEUS,
    name: 'Spartan Prometheus Command Tank',
    brother: '0f37-da12-bb6f-1a2e',
    points: 420,
    role: { name: 'High Command', targetId: 'd9a6-9b5f-b18a-4d63' },
    mend: (unit, tank, find) => {
      unit.infoLinks!.push(
        namedLink('Master of the Legion', '6cd2-96be-b703-6d57', 'profile'),
        namedLink('Command Transport', '74c4-144a-6329-7669', 'rule'),
        namedLink('Command Vehicle (9)', '581c-cbc9-1f23-d892', 'rule'),
        namedLink('Tank Commander (2)', '8e22-3f6e-10f3-6e80', 'rule'),
      )
      turnInto(tank, 'Prometheus Command Tank', { BS: '5', HP: '12', 'Transport Capacity': '8' }, find)
      tank.selectionEntryGroups = []
      tank.entryLinks = [
        carries('Two Sponson Mounted Gravis heavy bolter batteries', GRAVIS_BATTERY),
        carries('Augury scanner', AUGURY_SCANNER),
        ...without(tank.entryLinks, /Sponsons$/),
        namedLink('Legion Specific Upgrade', LEGION_UPGRADES, 'selectionEntryGroup'),
      ]
      // Offer Burning Lore to the Spartan Prometheus too, since it is open to all High Command units of the Word
      // Bearers.
      eachNode(find(BURNING_LORE), ({ conditions }: { conditions?: Condition[] }) => {
        const praetor = conditions?.find(({ childId }) => childId === PRAETOR)
        // The copy keeps the Praetor condition's type, value and scope and differs only in
        // childId. Lists without a Praetor condition are left alone.
        if (praetor) conditions!.push({ ...praetor, childId: PROMETHEUS })
      })
    },
  },
]

/**
 * May stand below the table that uses it, because mend only reads it when addMissingUnits runs.
 */
const PYRAX_MISSILES: Node = {
  id: '9347-933b-fa0a-bea6',
  name: 'Pyrax missiles',
  type: 'upgrade',
  profiles: [
    {
      id: '4bdf-a23b-d686-c00f',
      name: 'Pyrax missiles',
      typeName: 'Ranged Weapon',
      characteristics: [
        { name: 'R', $text: '48' },
        { name: 'FP', $text: '1' },
        { name: 'RS', $text: '5' },
        { name: 'AP', $text: '5' },
        { name: 'D', $text: '1' },
        { name: 'Special Rules', $text: 'Blast (5"), Panic (1), Barrage (1)' },
        { name: 'Traits', $text: 'Missile' },
      ],
    },
  ],
}

/** Adds the missing units to the list shared by all Legions. Returns the ids of any that it didn't add. */
export function addMissingUnits({ files, byId }: Catalogues, find: FindNode): string[] {
  const root = files.get(ARMY_LISTS.get(LEGIONS_SHARED_LIST)!)
  return MISSING_UNITS.flatMap(({ id, name, brother, points, role, mend }) => {
    // A brother that isn't found stays undefined through the clone and is caught by the next
    // check.
    const unit = structuredClone(find(brother))
    // A returned id is collected by flatMap, while the empty array at the end adds nothing.
    // Without a root list, every id is returned.
    if (find(id) || !unit || !root) return id
    Object.assign(unit, { id, name })
    setCost(points)(unit, find)
    mend(unit, unit.selectionEntries![0]!, find)
    // Only the unit itself gets a new id and an index entry. Nodes nested in it keep the ids of
    // the brother's nodes.
    byId.set(id, unit)
    root.sharedSelectionEntries!.push(unit)
    const categoryLinks = [{ id: `${id}-role`, primary: true, ...role }]
    root.entryLinks!.push({ ...namedLink(name, id, 'selectionEntry'), categoryLinks })
    return []
  })
}

/**
 * Nodes without a name count as '' and stay, since none of the patterns match that. Patterns must
 * not have the g flag, or test would carry its position from one name to the next.
 */
const without = (nodes: Node[] = [], names: RegExp): Node[] =>
  nodes.filter(({ name = '' }) => !names.test(name))

/** Creates a link with a name of its own. */
const namedLink = (name: string, targetId: string, type: string): Node => ({
  id: `${targetId}-${name}`,
  name,
  type,
  targetId,
  modifiers: [{ type: 'set', field: 'name', value: name }],
})

/**
 * A minimum and a maximum of 1 together make the item fixed equipment: exactly one, neither
 * removable nor repeatable.
 */
function carries(name: string, targetId: string): Node {
  const link = namedLink(name, targetId, 'selectionEntry')
  setLimit(link, 'min', 1)
  setLimit(link, 'max', 1)
  return link
}

/**
 * Writes the same cells into each profile of the model. Empty cells, as for the Whirlwind, leave
 * it at renaming.
 */
function turnInto(model: Node, name: string, cells: Readonly<Record<string, string>>, find: FindNode): void {
  model.name = name
  for (const profile of model.profiles ?? []) {
    profile.name = name
    setCharacteristics(cells)(profile, find)
  }
}

/**
 * Turns an assault veteran into a Veteran Despoiler, who has no jump pack. Heavy chainswords and heavy chainaxes then
 * replace both his bolt pistol and his chainsword.
 */
function removeJumpPack(veteran: Node, name: string, Type: string, find: FindNode): void {
  // Type has a capital letter because the shorthand makes it the name of the characteristic.
  turnInto(veteran, name, { M: '7', Type }, find)
  veteran.categoryLinks = without(veteran.categoryLinks, /^Antigrav/)
  const [options] = veteran.selectionEntryGroups as [Node]
  // The heavy blades leave the nested lists here and return below in the list that replaces both
  // weapons.
  for (const list of options.selectionEntryGroups!) list.entryLinks = without(list.entryLinks, /^Heavy chain/)
  eachNode(options, (node) => {
    const [claws, ...others] = (node.conditions ?? []) as Condition[]
    // Only nodes whose sole condition is the pair of claws are rewritten. The group made below
    // holds three conditions, so it would be passed over if the walk reached it.
    if (claws?.childId !== PAIR_OF_CLAWS || others.length) return
    const held = [PAIR_OF_CLAWS, HEAVY_CHAINSWORD, HEAVY_CHAINAXE]
    node.conditions = []
    // One condition on the claws becomes three copies in an "or" group, so that holding the claws,
    // a heavy chainsword or a heavy chainaxe is enough.
    node.conditionGroups = [{ type: 'or', conditions: held.map((childId) => ({ ...claws, childId })) }]
  })
  const heavy = [
    namedLink('Heavy chainsword', HEAVY_CHAINSWORD, 'selectionEntry'),
    namedLink('Heavy chainaxe', HEAVY_CHAINAXE, 'selectionEntry'),
  ]
  for (const blade of heavy) setCost(5)(blade, find)
  const both: Node = {
    id: `${veteran.id}-both`,
    name: 'May exchange bolt pistol and chainsword for',
    entryLinks: [...options.entryLinks!, ...heavy],
  }
  setLimit(both, 'max', 1)
  // Emptied because these links now sit in the new list, where they share its maximum of 1 with
  // the heavy blades. Left here as well, they would be offered twice.
  options.entryLinks = []
  options.selectionEntryGroups!.push(both)
}
