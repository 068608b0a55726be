import { join } from 'node:path'
import {
  type Catalogues,
  type ConditionGroup,
  type Modifier,
  type Node,
  readCatalogues,
} from '../source/catalogue.ts'
import { Tree } from '../source/tree.ts'
import { LISTS, type ListId } from './lists.ts'

/** The sources: the newer catalogues, and behind them the older ones, for what only they have. */
export interface Sources {
  tree: Tree
  all: Catalogues[]
  /** The root of each army list's catalogue. */
  roots: ReadonlyMap<ListId, Node>
}

export function readSources(dir: string): Sources {
  const newer = readCatalogues(join(dir, 'catalogues'))
  const older = readCatalogues(join(dir, 'legion'))
  for (const id of SCOUTS_BAYONETS) askForBolters(older.byId.get(id))
  eachNode(older.byId.get(SCOUTS_PISTOL), asOne)
  withoutArcana(newer.byId.get(THOUSAND_SONS_INDUCTII))
  eachNode(older.byId.get(DELEGATUS), askForPair)
  eachNode(older.byId.get(CHAMPION), keepToArmour)
  withoutHeading(newer.byId.get(RAIDERS_WEAPONS))
  eachNode(older.byId.get(WARMONGER), withoutTwin)
  for (const id of REAVERS_CLAWS) Object.assign(newer.byId.get(id) ?? {}, { name: FOR_CLAWS })
  carryAll(newer.byId.get(TECHNICIANS))
  carryAll(newer.byId.get(MACROCARID))
  takeOne(newer.byId.get(AUXILIA_PINTLES))
  equipAs(older.byId.get(MOUNTED_MEDICAE), older.byId.get(MEDICAE))
  equipAs(older.byId.get(PRAETOR), older.byId.get(CENTURION))
  outOfPistol(older.byId.get(SCIMITAR_PISTOLS))
  for (const root of older.files.values()) {
    const openers = openersIn(root)
    eachNode(root, (list) => openForEach(list, openers))
  }
  asTitled(older.byId.get(VETERANS_GUNS), 1)
  asTitled(older.byId.get(BREACHERS_GUNS), 2)
  asTitled(newer.byId.get(OUTRIDERS_BOMBS), 1)
  besideArmour(newer.byId.get(DIABOLIST))
  healAs(newer.byId.get(MOUNTED_SPEAKER), newer.byId.get(SPEAKER))
  secondOfTen(newer.byId.get(CHOOSER))
  asRule(newer.byId.get(EXPENDABLE))
  for (const root of newer.files.values()) {
    eachNode(root, hover)
    eachNode(root, (unit) => bringOut(unit, newer.byId.get(PROVENANCES)))
  }
  return sourcesOf(newer, older)
}

const SCOUTS_BAYONETS = ['4b08-8f3b-4c71-ac64', '1b2e-0672-47bd-890a']

/** Bayonets go with bolters. For Scouts alone the catalogue has it the wrong way round. */
function askForBolters(bayonets: Node | undefined): void {
  for (const group of bayonets?.modifiers?.flatMap(({ conditionGroups = [] }) => conditionGroups) ?? []) {
    group.type = 'and'
    for (const condition of group.conditions ?? []) condition.type = 'lessThan'
  }
}

const SCOUTS_PISTOL = '0d93-4894-4357-b102'

/** A Scout Sergeant exchanges one pistol for another. The catalogue calls that other one two. */
function asOne(node: Record<string, unknown>): void {
  if (node.value === 'Two shrapnel pistols') node.value = 'Shrapnel pistol'
}

const THOUSAND_SONS_INDUCTII = 'caa4-12ac-4a19-b409'

/** The Legion adds 1 to the Willpower of all its models. In this profile alone the catalogue has counted that in. */
function withoutArcana(profile: Node | undefined): void {
  for (const cell of profile?.characteristics ?? []) if (cell.name === 'WP') cell.$text = '6'
}

const DELEGATUS = '60f6-7316-4e0a-874b'
const CLAW = 'cbf0-9b29-9a16-28b2'
const PAIR_OF_CLAWS = '6754-24dd-5be0-26ff'

/** A pair of claws takes the place of both weapons. For this officer the catalogue says so of a single one. */
function askForPair(node: Record<string, unknown>): void {
  if (node.childId === CLAW) node.childId = PAIR_OF_CLAWS
}

const CHAMPION = 'ba85-4d00-429e-bf29'
const SUITS_OF_ARMOUR = 'f0b2-f00d-3602-b87a'

/** For this officer alone the upgrades of his Legion stand among the suits of armour as well. */
function keepToArmour(node: Record<string, unknown>): void {
  if (node.id === SUITS_OF_ARMOUR) delete node.entryLinks
}

const RAIDERS_WEAPONS = 'e9e5-cb09-7337-637f'

/** A pistol and a blade stand beside each other. For this sergeant alone the catalogue has put both under a heading. */
function withoutHeading(weapons: Node | undefined): void {
  const [heading] = weapons?.selectionEntryGroups ?? []
  if (weapons && heading?.selectionEntryGroups) weapons.selectionEntryGroups = heading.selectionEntryGroups
}

const WARMONGER = 'f849-279f-4f2b-abca'
const UPGRADES_AGAIN = '4f33-32a0-e58f-ea37'

/** For this officer alone the upgrades of his Legion are there twice. */
function withoutTwin(node: Record<string, unknown>): void {
  const links = node.entryLinks as Node[] | undefined
  if (links) node.entryLinks = links.filter(({ id }) => id !== UPGRADES_AGAIN)
}

const REAVERS_CLAWS = [
  'aaf2-7534-86bd-b72c',
  'fe2d-7375-535a-a0e1',
  '8b34-552b-d9b4-ecab',
  '8952-4baf-bd4b-d27b',
]

/** What Reavers give up for claws. The catalogue tells of the weapons of Terminators there. */
const FOR_CLAWS = 'May exchange chainaxe and bolt pistol for'

const TECHNICIANS = 'ed5e-b201-07ad-e41e'

const MACROCARID = 'fa83-8f31-56c8-f35d'

/**
 * Grenades and a decrypter are printed wargear, and the shield of a Mechanicum transport. For this section and this tank
 * alone the catalogue doesn't say that they are there.
 */
function carryAll(unit: Node | undefined): void {
  const items = [...(unit?.selectionEntries ?? []), ...(unit?.entryLinks ?? [])]
  for (const item of items.filter(({ name = '' }) => /grenades$|Decrypter$|^Flare Shield$/.test(name)))
    item.constraints = [{ id: `${item.id}-min`, type: 'min', value: 1, field: 'selections', scope: 'parent' }]
}

const MEDICAE = '5a3f-b238-4c53-a339'
const MOUNTED_MEDICAE = '9521-cd8c-4aed-aa7d'
const CENTURION = '6a17-9220-006e-1cab'
const PRAETOR = 'eebd-52dd-594a-86fb'

/** Of all officers the catalogue leaves two without grenades, one of them also without what makes him a medic. */
function equipAs(officer: Node | undefined, other: Node | undefined): void {
  const kit = other?.entryLinks?.filter(({ name = '' }) => /grenades$|^Narthecium$/.test(name)) ?? []
  if (officer) officer.entryLinks = [...(officer.entryLinks ?? []), ...kit]
}

const AUXILIA_PINTLES = '0266-b015-86e4-8953'

/** One gun stands on a pintle. The catalogue says so for half of the tanks. */
function takeOne(list: Node | undefined): void {
  const limit = { id: AUXILIA_PINTLES, type: 'max' as const, value: 1, field: 'selections', scope: 'parent' }
  if (list) list.constraints = [limit]
}

const SCIMITAR_PISTOLS = 'f001-238e-ad18-a44b'

/** What an oath gives for a bolt pistol stands beside it. For this sergeant alone the catalogue has it inside the pistol. */
function outOfPistol(list: Node | undefined): void {
  for (const pistol of list?.entryLinks?.filter(({ entryLinks }) => entryLinks) ?? []) {
    list!.entryLinks = [...list!.entryLinks!, ...pistol.entryLinks!]
    delete pistol.entryLinks
  }
}

const isOpener = ({ field, value }: Modifier): boolean => field === 'hidden' && String(value) === 'false'

/** What opens the weapons that only one Legion has, by their names. */
function openersIn(root: Node): ReadonlyMap<string, Modifier> {
  const openers = new Map<string, Modifier>()
  eachNode(root, ({ entryLinks = [] }: Partial<Node>) => {
    for (const { name = '', hidden, modifiers = [] } of entryLinks) {
      const opener = hidden && /^(?:Shrapnel|Fenrisian) /.test(name) && modifiers.find(isOpener)
      if (opener && !openers.has(name)) openers.set(name, opener)
    }
  })
  return openers
}

/**
 * Some lists are there only for Legions that have weapons of their own in them. The catalogue opens a few of these to the
 * first Legion alone, and then that one's weapons have no condition.
 */
function openForEach(list: Partial<Node>, openers: ReadonlyMap<string, Modifier>): void {
  const { hidden, entryLinks = [], modifiers = [] } = list
  const first = modifiers.find(isOpener)
  if (!hidden || !first || !entryLinks.some(({ name = '' }) => openers.has(name))) return
  for (const weapon of entryLinks) {
    const opener = openers.get(weapon.name ?? '')
    if (opener && !weapon.hidden) Object.assign(weapon, { hidden: true, modifiers: [opener] })
  }
  const openedBy = [first, ...entryLinks.flatMap((weapon) => weapon.modifiers?.filter(isOpener) ?? [])]
  const conditionGroups = openedBy.map(
    ({ conditions, conditionGroups: groups }): ConditionGroup => ({
      type: 'and',
      conditions,
      conditionGroups: groups,
    }),
  )
  for (const modifier of modifiers) {
    delete modifier.conditions
    modifier.conditionGroups = [{ type: 'or', conditionGroups }]
  }
}

const VETERANS_GUNS = '367c-1556-77bd-119e'
const BREACHERS_GUNS = '40ff-2a99-443f-b3fd'
const OUTRIDERS_BOMBS = 'e333-775c-42ad-8f42'

/** The titles of these lists say how many of five models may take something, and their limits say something else. */
function asTitled(list: Node | undefined, models: number): void {
  for (const constraint of list?.constraints ?? []) constraint.scope = 'unit'
  for (const modifier of list?.modifiers ?? []) {
    Object.assign(modifier, { type: 'increment', value: models })
    for (const repeat of modifier.repeats ?? []) repeat.value = 5
  }
}

const DIABOLIST = '3b3c-42db-4812-b856'

/** For this officer the upgrades of his Legion stand among the suits of armour, and nowhere else. */
function besideArmour(officer: Node | undefined): void {
  for (const list of officer?.entryLinks?.filter(({ name }) => name === 'Terminator Armour') ?? []) {
    officer!.entryLinks = [...officer!.entryLinks!, ...(list.entryLinks ?? [])]
    delete list.entryLinks
  }
}

const SPEAKER = 'ccd7-9485-4759-aa84'
const MOUNTED_SPEAKER = '9266-0c4a-4f48-81d6'

/** Who carries a narthecium is a medic. The catalogue forgets it where this officer rides. */
function healAs(officer: Node | undefined, other: Node | undefined): void {
  const medic = other?.infoLinks?.filter(({ name }) => name === 'Medic (X)') ?? []
  if (officer) officer.infoLinks = [...(officer.infoLinks ?? []), ...medic]
}

const CHOOSER = '9b5f-3411-f1b0-f87d'

/** Ten models have room for a second leader. The catalogue counts the eight others. */
function secondOfTen(leader: Node | undefined): void {
  for (const { conditions = [] } of leader?.modifiers ?? [])
    for (const condition of conditions.filter(({ value }) => value === 8))
      Object.assign(condition, { type: 'atLeast', value: 10, childId: 'model' })
}

const EXPENDABLE = '6372-e537-5617-fe60'
const EXPENDABLE_RULE = 'c4d4-e053-9564-540b'

/** This upgrade is a rule. The catalogue tells its name alone. */
function asRule(upgrade: Node | undefined): void {
  const name = 'Expendable (1)'
  const modifiers = [{ type: 'set', field: 'name', value: name }]
  const rule = { id: `${EXPENDABLE}-rule`, type: 'rule', targetId: EXPENDABLE_RULE, modifiers }
  if (upgrade) Object.assign(upgrade, { name, infoLinks: [rule] })
}

const VOIDJUMPERS = '6f0c-cd4f-15fd-a798'

/** Who becomes one of these hovers. The catalogue changes the speed alone. */
function hover({ characteristics = [], modifierGroups = [] }: Partial<Node>): void {
  const type = characteristics.find(({ name }) => name === 'Type')
  const jumping = modifierGroups.find(({ conditions = [] }) =>
    conditions.some(({ childId }) => childId === VOIDJUMPERS),
  )
  const [kind, others] = String(type?.$text).split(/ \(|\)/)
  const value = `${kind} (${others ? `${others}, ` : ''}Antigrav)`
  if (type?.typeId) jumping?.modifiers?.push({ type: 'set', field: type.typeId, value })
}

const PROVENANCES = '681d-491f-d79b-1b81'

/**
 * What a provenance sells to a unit stands inside that provenance, in a list that the roster program fills by itself.
 * Here it stands beside the unit's own upgrades, unless it is a rule that the unit has anyway.
 */
function bringOut(unit: Partial<Node>, provenances: Node | undefined): void {
  if (!provenances || !unit.entryLinks?.some(({ targetId }) => targetId === provenances.id)) return
  const isNew = ({ infoLinks = [] }: Node) =>
    !infoLinks.some(({ targetId }) => unit.infoLinks?.some((rule) => rule.targetId === targetId))
  for (const provenance of provenances.selectionEntries ?? []) {
    const { selectionEntries = [], entryLinks = [] } = provenance
    const sold = (upgrades: Node[]) => upgrades.filter(isNew).map((upgrade) => soldBy(provenance, upgrade))
    unit.selectionEntries = [...(unit.selectionEntries ?? []), ...sold(selectionEntries)]
    unit.entryLinks = [...unit.entryLinks, ...sold(entryLinks)]
  }
}

/** An upgrade that is there only while the provenance is. */
function soldBy(provenance: Node, { modifiers = [], ...upgrade }: Node): Node {
  const openers = modifiers.filter(({ field }) => field === 'hidden')
  const always: Modifier = { type: 'set', field: 'hidden', value: false }
  return {
    ...upgrade,
    hidden: true,
    modifiers: modifiers.filter((modifier) => !openers.includes(modifier)),
    modifierGroups: (provenance.modifiers ?? [])
      .filter(({ field }) => field === 'hidden')
      .map(({ conditions, conditionGroups }) => ({
        ...(conditions && { conditions }),
        ...(conditionGroups && { conditionGroups }),
        modifiers: openers.length ? openers : [always],
      })),
  }
}

function eachNode(node: unknown, change: (node: Record<string, unknown>) => void): void {
  if (typeof node !== 'object' || node === null) return
  change(node as Record<string, unknown>)
  for (const inner of Object.values(node)) eachNode(inner, change)
}

function sourcesOf(newer: Catalogues, older: Catalogues): Sources {
  const roots = new Map<ListId, Node>()
  for (const [id, name] of LISTS) {
    const root = newer.files.get(name) ?? older.files.get(name)
    if (!root) throw new Error(`the sources lack the catalogue "${name}"`)
    roots.set(id, root)
  }
  return { tree: new Tree([newer, older], ''), all: [newer, older], roots }
}
