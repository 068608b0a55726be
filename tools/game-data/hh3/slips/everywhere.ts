import type {
  Catalogues,
  Condition,
  Conditional,
  ConditionGroup,
  Modifier,
  Node,
} from '../../source/catalogue.ts'
import { ARMY_LISTS, LEGION_LISTS, LEGIONS_SHARED_LIST } from '../lists.ts'
import { eachNode, type FindNode } from './slip.ts'

/** Corrects mistakes that occur in many places of the catalogues, with one rule for each. */
export function correctRepeatedMistakes(newer: Catalogues, older: Catalogues, find: FindNode): void {
  const roots = [...older.files.values(), ...newer.files.values()]
  const armouries = armouriesIn(roots)
  eachNode(roots, (item) => openArmoury(item, armouries))
  eachNode(roots, allowBayonetsOnAsphyxBolters)
  for (const root of older.files.values()) eachNode(root, treatTalonsAsClaws)
  eachNode(roots, markFreeCombiBolters)
  const upgrades = find(LEGION_UPGRADES)
  for (const list of [LEGIONS_SHARED_LIST, ...LEGION_LISTS] as const) {
    const name = ARMY_LISTS.get(list)!
    const root = newer.files.get(name) ?? older.files.get(name)
    eachNode(root, (model) => allowPromotion(model, find(SERGEANT)))
    eachNode(root, (unit) => offerUpgradesToLeaders(unit, upgrades))
  }
  for (const root of older.files.values()) {
    const openers = openersIn(root)
    eachNode(root, (list) => openToEachLegion(list, openers))
  }
  for (const root of newer.files.values()) {
    eachNode(root, addSubTypes)
    eachNode(root, hideOutsideTercio)
    eachNode(root, allowInIronTercio)
    eachNode(root, (unit) => moveProvenanceUpgrades(unit, newer.byId.get(PROVENANCES)))
  }
}

/**
 * Whether this is the catalogue's usual condition for a Legion's armoury. The Legion itself can use the armoury, and so
 * can Blackshields with the right oath and Shattered Legions that include the Legion.
 */
const isArmoury = ({ type, conditions = [], conditionGroups = [] }: Partial<ConditionGroup>): boolean =>
  type === 'or' &&
  conditions.length === 1 &&
  conditions[0]!.type === 'instanceOf' &&
  conditionGroups.length === 2 &&
  conditionGroups.every((heirs) => heirs.conditions?.length === 2)

/** The condition for each Legion's armoury, by the Legion's id. */
function armouriesIn(roots: readonly Node[]): ReadonlyMap<string, ConditionGroup> {
  const armouries = new Map<string, ConditionGroup>()
  eachNode(roots, (group: Partial<ConditionGroup>) => {
    if (isArmoury(group)) armouries.set(group.conditions![0]!.childId, group as ConditionGroup)
  })
  return armouries
}

/**
 * Makes a Legion's wargear available to every army with its armoury, such as Blackshields, and not only to the Legion.
 */
function openArmoury(
  { type, targetId, entryLinks = [], modifiers = [], modifierGroups = [] }: Partial<Node>,
  armouries: ReadonlyMap<string, ConditionGroup>,
): void {
  const isListOfSuch = !type && entryLinks.some(({ hidden }) => hidden)
  if (!isListOfSuch && !(targetId && type === 'selectionEntry')) return
  const armouryOf = ({ type: kind, childId }: Condition) =>
    kind === 'instanceOf' ? armouries.get(childId) : undefined
  const askForArmouries = (holder: Conditional): void => {
    const { conditions = [], conditionGroups = [] } = holder
    for (const group of conditionGroups) if (!isArmoury(group)) askForArmouries(group)
    holder.conditions = conditions.filter((condition) => !armouryOf(condition))
    holder.conditionGroups = [...conditionGroups, ...conditions.flatMap((each) => armouryOf(each) ?? [])]
  }
  for (const holder of [...modifiers, ...modifierGroups]) askForArmouries(holder)
}

const SHRAPNEL_BOLTER = '9532-a693-d2ac-f198'
const ASPHYX_BOLTER = '60a8-1455-2c2a-e010'

/**
 * Bayonets can be taken with the bolters of every Legion. For most models, the catalogue has left out the asphyx
 * bolter.
 */
function allowBayonetsOnAsphyxBolters({ conditions = [] }: Partial<Conditional>): void {
  const shrapnel = conditions.find(({ childId }) => childId === SHRAPNEL_BOLTER)
  if (shrapnel && !conditions.some(({ childId }) => childId === ASPHYX_BOLTER))
    conditions.push({ ...shrapnel, childId: ASPHYX_BOLTER })
}

const PAIR_OF_CLAWS = '6754-24dd-5be0-26ff'
const PAIR_OF_TALONS = 'ab57-e7ca-3fc7-b256'

/**
 * Makes conditions that require a pair of lightning claws also accept a pair of Raven's Talons: both replace the same
 * weapons.
 */
function treatTalonsAsClaws(holder: Partial<Conditional>): void {
  const [claws, ...others] = holder.conditions ?? []
  if (claws?.childId !== PAIR_OF_CLAWS || claws.type !== 'atLeast' || others.length) return
  const either: ConditionGroup = { type: 'or', conditions: [claws, { ...claws, childId: PAIR_OF_TALONS }] }
  Object.assign(holder, { conditions: [], conditionGroups: [...(holder.conditionGroups ?? []), either] })
}

const FREE_COMBI_BOLTER = 'e734-034b-8652-ffca'
const COMBI_WEAPONS = 'f335-622e-6b0a-6b08'

/** Marks weapon lists of models with a free combi-bolter: they pay less for a Banestrike one. */
function markFreeCombiBolters(list: Partial<Node>): void {
  const { name = '', entryLinks = [] } = list
  if (!entryLinks.some(({ targetId }) => targetId === COMBI_WEAPONS)) return
  const isFree = ({ name: item, costs = [] }: Node) =>
    item === 'Combi-bolter' && !costs.some(({ value }) => Number(value))
  if (!/^(?!.*banestrike).*combi.bolter/i.test(name) && !entryLinks.some(isFree)) return
  const category = { id: `${list.id}-free`, name: 'Free Combi-bolter', targetId: FREE_COMBI_BOLTER }
  list.categoryLinks = [...(list.categoryLinks ?? []), category]
}

const LEGION_UPGRADES = 'ef74-faa7-0d36-762b'

const isOf = ({ categoryLinks = [] }: Partial<Node>, kinds: RegExp): boolean =>
  categoryLinks.some(({ name = '' }) => kinds.test(name))

const SERGEANT = 'ceed-0f03-41ba-081a'

/**
 * Lets every Sergeant become a Champion. The catalogue leaves this out for two of them, and lists the promoted Sergeant
 * of a Rapier Battery as a separate crew.
 */
function allowPromotion(model: Partial<Node>, sergeant: Node | undefined): void {
  const { type, modifiers = [] } = model
  if (type !== 'model' || !isOf(model, /^Sergeant /) || isOf(model, /^(?:Champion|Unique) /)) return
  if (!modifiers.some(({ field }) => field === 'category'))
    model.modifiers = [...modifiers, ...(sergeant?.modifiers ?? [])]
}

/**
 * Offers the Legion upgrades to officers and Champions, and to Sergeants, who can become Champions. Skips units with a
 * named character.
 */
function offerUpgradesToLeaders(unit: Partial<Node>, upgrades: Node | undefined): void {
  const holds = (node: unknown, id: string = LEGION_UPGRADES) => JSON.stringify(node ?? []).includes(id)
  if (unit.type !== 'unit' || !upgrades || holds(unit.entryLinks) || holds(unit, 'Unique Model Sub-Type'))
    return
  eachNode(unit, (model: Partial<Node>) => {
    const isLeader = isOf(model, /^(?:Command|Champion|Sergeant) Model Sub-type$/i)
    if (model.type !== 'model' || !isLeader || !isOf(model, /^(?:Infantry|Cavalry) /) || holds(model)) return
    // Don't offer what the model has anyway.
    const isNew = ({ targetId, entryLinks = [] }: Node): boolean =>
      !(targetId && holds([model, unit.entryLinks], targetId)) && entryLinks.every(isNew)
    const { entryLinks = [], selectionEntryGroups = [] } = upgrades
    model.selectionEntryGroups = [
      ...(model.selectionEntryGroups ?? []),
      ...selectionEntryGroups.filter(isNew),
    ]
    model.entryLinks = [...(model.entryLinks ?? []), ...entryLinks.filter(isNew)]
  })
}

const isOpener = ({ field, value }: Modifier): boolean => field === 'hidden' && String(value) === 'false'

/** The conditions that make the weapons of a single Legion available, by the weapons' names. */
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
 * Some weapon lists contain special weapons of several Legions, but the catalogue only shows the list to one of them.
 * Shows the list to all these Legions, and each special weapon only to its own Legion.
 */
function openToEachLegion(list: Partial<Node>, openers: ReadonlyMap<string, Modifier>): void {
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

/**
 * Hides the trait of a Tercio from units outside that Tercio. For some units, the catalogue has the right condition but
 * shows the trait by default.
 */
function hideOutsideTercio({ infoLinks = [] }: Partial<Node>): void {
  for (const trait of infoLinks)
    if (/ Tercio$/.test(trait.name ?? '') && trait.modifiers?.some(isOpener)) trait.hidden = true
}

const IRON_TERCIO = '9a10-a2d9-5a87-a5a9'

/** Gives a maniple the categories that it has in an Iron Tercio, whatever its detachment. */
function allowInIronTercio(link: Partial<Node>): void {
  const inTercio = link.modifierGroups?.find(({ conditions = [] }) =>
    conditions.some(({ childId }) => childId === IRON_TERCIO),
  )
  if (!inTercio) return
  link.modifiers = inTercio.modifiers
  delete link.modifierGroups
  for (const category of link.categoryLinks ?? []) category.name = category.name?.split(' - ')[0]
}

/**
 * Ids of upgrades, each with the sub-type that it gives to a unit: Antigrav for Voidjumpers, Heavy for Exo-riggers. The
 * catalogue leaves out these sub-types.
 */
const SUB_TYPES = [
  ['6f0c-cd4f-15fd-a798', 'Antigrav'],
  ['8a90-71e4-7479-a77f', 'Heavy'],
] as const

/** Adds the sub-types that units gain with the upgrades in `SUB_TYPES`. */
function addSubTypes({ characteristics = [], modifierGroups = [] }: Partial<Node>): void {
  const type = characteristics.find(({ name }) => name === 'Type')
  const [kind, others] = String(type?.$text).split(/ \(|\)/)
  for (const [upgrade, subType] of SUB_TYPES) {
    const changed = modifierGroups.find(({ conditions = [] }) =>
      conditions.some(({ childId }) => childId === upgrade),
    )
    const value = `${kind} (${others ? `${others}, ` : ''}${subType})`
    if (type?.typeId) changed?.modifiers?.push({ type: 'set', field: type.typeId, value })
  }
}

const PROVENANCES = '681d-491f-d79b-1b81'

/**
 * Copies upgrades from the provenances, where the catalogue lists them, to the unit's own upgrades. Skips any with a
 * rule that the unit already has.
 */
function moveProvenanceUpgrades(unit: Partial<Node>, provenances: Node | undefined): void {
  if (!provenances || !unit.entryLinks?.some(({ targetId }) => targetId === provenances.id)) return
  const isNew = ({ infoLinks = [] }: Node) =>
    !infoLinks.some(({ targetId }) => unit.infoLinks?.some((rule) => rule.targetId === targetId))
  for (const provenance of provenances.selectionEntries ?? []) {
    const { selectionEntries = [], entryLinks = [] } = provenance
    const sold = (upgrades: Node[]) =>
      upgrades.filter(isNew).map((upgrade) => onlyUnderProvenance(provenance, upgrade))
    unit.selectionEntries = [...(unit.selectionEntries ?? []), ...sold(selectionEntries)]
    unit.entryLinks = [...unit.entryLinks, ...sold(entryLinks)]
  }
}

/** Makes an upgrade available only under its provenance. */
function onlyUnderProvenance(provenance: Node, { modifiers = [], ...upgrade }: Node): Node {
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
