/*
 * Turns the parsed catalogues into team records. Each catalogue gets its own reader, which walks
 * the tree of entries and gathers a datacard's fixed weapons, choices, abilities and actions in a
 * temporary card. The weapons are then merged into one list that the choices refer to by id,
 * corrections are applied, and withComposition adds the limits. Ids come from the catalogue or
 * from a hash of stable text, so an unchanged source gives the same ids in each build.
 */
import { createHash } from 'node:crypto'
import { groupBy } from '@/basics/grouping'
import type {
  KTAction,
  KTChoice,
  KTChoiceOption,
  KTOperative,
  KTTeam,
  KTWeapon,
} from '@/killteam/data/records'
import type { Catalogues, Condition, Conditional, Node } from '../source/catalogue'
import { slug } from '../source/names'
import { CatalogueTree, type LinkedNode, type ListState } from '../source/tree'
import { withComposition } from './composition'
import {
  ACTION_NAMES,
  allianceOf,
  correctedCard,
  correctedName,
  KEPT_OPERATIVE_IDS,
  MERGED_CHOICES,
  NON_KEYWORD_CATEGORIES,
  sharedAbilities,
} from './corrections'
import { characteristicText, weaponOf } from './weapons'

const HEX_ID = /^([0-9a-f]{4}-){3}[0-9a-f]{4}$/

/** Makes an id from a text, in the catalogues' format. */
const idOf = (text: string): string =>
  createHash('sha1')
    .update(text)
    .digest('hex')
    .slice(0, 16)
    .replace(/(.{4})(?=.)/g, '$1-')

/**
 * Keeps an id that already has the right form; any other text is hashed, and the same text gives
 * the same id again.
 */
const hexId = (id: string): string => (HEX_ID.test(id) ? id : idOf(id))

/** Categories that a catalogue only uses to sort its entries. They aren't keywords. */
export const SORTING_CATEGORIES = new Set([
  'Operative',
  'Three of',
  'Four of',
  'Up to Four',
  'Seven of',
  'Requisitioned Operatives',
  'Gunner or Sharpshooter',
])

/**
 * One way to fill a choice, with the weapons of an entry and of what is nested in it. `ids` grows
 * when nested groups take part, and choicesOf then makes a single id from the list.
 */
interface Arm {
  ids: string[]
  names: string[]
  weapons: KTWeapon[]
  teamMax?: number
}

/**
 * Filled step by step while an entry and its children are read. Choices keep their group's node,
 * because its id, name and default are needed later.
 */
interface Card {
  fixed: KTWeapon[]
  choices: { group: LinkedNode; arms: Arm[] }[]
  abilities: Set<string>
  actions: Map<string, number>
}

/**
 * Flattens nested groups of conditions into one list. How a group joins its conditions isn't kept;
 * teamLimit asks for all of them.
 */
const mentions = (holder: Conditional): Condition[] => [
  ...(holder.conditions ?? []),
  ...(holder.conditionGroups ?? []).flatMap(mentions),
]

/**
 * Reads one catalogue. `operatives`, `limits` and `equipment` don't depend on each other and can
 * be called in any order.
 */
class TeamReader {
  private readonly tree: CatalogueTree
  private readonly forces: Set<string>

  constructor(
    catalogues: Catalogues,
    private readonly root: Node,
  ) {
    this.tree = new CatalogueTree([catalogues], root.id)
    const { forceEntries = [] } = root as Node & { forceEntries?: Node[] }
    this.forces = new Set(forceEntries.map(({ id }) => id))
  }

  /**
   * A node's minimum or maximum for the whole team, as it is while the team is empty. In the catalogue, -1 means no
   * limit.
   */
  private teamLimit(node: Node, type: 'min' | 'max', ofRoot = false): number | undefined {
    // For an entry directly under the root, the parent is the team itself, so 'parent' counts as
    // well. For a nested node it would be the operative, and the bound wouldn't concern the team.
    const scopes = ['force', 'roster', ...this.forces, ...(ofRoot ? ['parent'] : [])]
    const values = (node.constraints ?? [])
      .filter((each) => each.type === type && each.field === 'selections' && scopes.includes(each.scope))
      .map((constraint) => {
        let { value } = constraint
        // The node's own modifiers are wrapped as a group without conditions, so that one loop
        // handles both kinds.
        const groups = [{ modifiers: node.modifiers }, ...(node.modifierGroups ?? [])]
        for (const group of groups) {
          for (const modifier of group.modifiers ?? []) {
            // A modifier depends on its own conditions and on those of its group. With none at
            // all, `every` gives true and the modifier applies.
            const conditions = [...mentions(group as Conditional), ...mentions(modifier)]
            // Conditions about one of the root's forces count as met, unless they ask for its
            // absence. With nothing selected yet, other conditions fail, except a 'notInstanceOf'
            // whose target isn't in the tree.
            const holds = conditions.every(({ type: kind, childId }) =>
              this.forces.has(childId)
                ? kind !== 'notInstanceOf'
                : kind === 'notInstanceOf' && !this.tree.target(childId),
            )
            if (modifier.field === constraint.id && modifier.type === 'set' && holds)
              value = Number(modifier.value)
          }
        }
        return value
      })
      .filter((value) => value >= 0)
    // The tightest bound wins: maximums of 3 and 2 give 2, minimums of 0 and 1 give 1.
    return values.length ? (type === 'max' ? Math.min(...values) : Math.max(...values)) : undefined
  }

  /**
   * Returns each visible profile in two forms: as printed, for its name and type, and as the tree
   * figures it for this state, for its values. Links that lead nowhere are dropped.
   */
  private profilesOf(node: Node, state: ListState): { figured: Node; printed: Node }[] {
    const linked = (node.infoLinks ?? [])
      .filter((link) => link.type === 'profile')
      .flatMap((link) => this.tree.resolve(link) ?? [])
    return [...(node.profiles ?? []), ...linked]
      .filter((profile) => !this.tree.hidden(profile, state))
      .map((printed) => ({ figured: this.tree.figured(printed, state), printed }))
  }

  /** Adds an entry's actions and abilities to `card`, and returns its weapons. */
  private read(node: Node, state: ListState, card: Card): KTWeapon[] {
    const weapons: KTWeapon[] = []
    for (const { figured, printed } of this.profilesOf(node, state)) {
      const name = cleanRuleName(printed.name ?? '')
      if (printed.typeName === 'Weapons') weapons.push(weaponOf(figured, printed))
      else if (printed.typeName === 'Unique Actions') {
        // A few actions have no cost printed: they cost 1 AP, as usual.
        const ap = /\((?:AP)?(\d)\S*\s*(?:AP)?\)/i.exec(printed.name ?? '')?.[1] ?? 1
        // The name has already lost its cost in cleanRuleName, so an action printed with "(2AP)"
        // is stored under its bare name with the number 2. If a name occurs twice, the cost read
        // last stays.
        card.actions.set(ACTION_NAMES.get(name) ?? name, Number(ap))
      } else if (['Abilities', 'Boons of Tzeentch'].includes(printed.typeName ?? '')) card.abilities.add(name)
    }
    const rules = [
      ...(node.rules ?? []),
      ...(node.infoLinks ?? [])
        .filter((link) => link.type === 'rule')
        .flatMap((link) => this.tree.resolve(link) ?? []),
    ]
    // A team's own weapon rules have names that begin with an asterisk or an apostrophe. All other rules apply to the
    // whole team, so they aren't on the operative's card.
    for (const { name = '' } of rules)
      if (/^[*']/.test(name) && !/Torrent 0/.test(name)) card.abilities.add(cleanRuleName(name))
    return weapons
  }

  /**
   * Starts with one arm for the node itself and combines it with each child that brings weapons.
   * The weapons of a plain child are added to the arm, while a nested group splits it into one arm
   * for each of its options.
   */
  private armsOf(node: LinkedNode, state: ListState, card: Card): Arm[] {
    const teamMax = this.teamLimit(node, 'max')
    let arms: Arm[] = [
      {
        ids: [hexId(node.id)],
        names: [],
        weapons: this.read(node, state, card),
        ...(teamMax !== undefined && { teamMax }),
      },
    ]
    for (const child of this.tree.children(node, state)) {
      const more = child.group ? this.groupArms(child, state, card) : this.armsOf(child, state, card)
      // A child without weapons offers nothing to choose, but reading it has already put its
      // abilities and actions on the card. The call above must therefore come before this test.
      if (!more.some(({ weapons }) => weapons.length)) continue
      // Each arm so far is paired with each new one: after a nested group of two and another of
      // three, one arm has become six. A plain child adds neither id nor name, since it doesn't
      // tell the arms apart.
      arms = arms.flatMap((arm) =>
        more.map((other) => ({
          ids: child.group ? [...arm.ids, ...other.ids] : arm.ids,
          names: child.group ? [...arm.names, ...other.names] : arm.names,
          weapons: [...arm.weapons, ...other.weapons],
          ...((arm.teamMax ?? other.teamMax) !== undefined && { teamMax: arm.teamMax ?? other.teamMax }),
        })),
      )
    }
    // If nested options were picked, they name the arm; otherwise it takes the name of its own
    // entry.
    return arms.map((arm) => ({ ...arm, names: arm.names.length ? arm.names : [correctedName(node.name)] }))
  }

  /**
   * Lists the arms of the children one after another, as they are alternatives, whereas armsOf
   * combines them. The two call each other down through nested groups.
   */
  private groupArms(group: LinkedNode, state: ListState, card: Card): Arm[] {
    return this.tree.children(group, state).flatMap((child) => this.armsOf(child, state, card))
  }

  private cardOf(entry: Node, state: ListState): Card {
    const card: Card = { fixed: [], choices: [], abilities: new Set(), actions: new Map() }
    card.fixed.push(...this.read(entry, state, card))
    for (const child of this.tree.children(entry, state)) {
      const arms = child.group ? this.groupArms(child, state, card) : this.armsOf(child, state, card)
      if (!arms.some(({ weapons }) => weapons.length)) continue
      // A group with weapons becomes a choice, while the weapons of a plain child are always
      // carried.
      if (child.group) card.choices.push({ group: child, arms })
      else card.fixed.push(...arms.flatMap(({ weapons }) => weapons))
    }
    return card
  }

  operatives(): KTOperative[] {
    const entries = [
      ...(this.root.selectionEntries ?? []),
      ...(this.root.entryLinks ?? []).flatMap((link) => this.tree.resolve(link) ?? []),
    ]
    const cards = entries.flatMap((entry) => {
      const categories = entry.categoryLinks ?? []
      // Describes a single operative of this kind, with its entry, link and categories as
      // ancestors. The same state goes along with each question to the tree while this datacard is
      // read.
      const state: ListState = {
        size: 1,
        ancestors: new Set([
          entry.id,
          entry.linkId ?? '',
          ...categories.map(({ targetId = '' }) => targetId),
        ]),
      }
      // An entry without an 'Operative' profile is no datacard and is left out.
      const profile = this.profilesOf(entry, state).find(({ printed }) => printed.typeName === 'Operative')
      return profile && profile.printed.name !== 'Shape Reference'
        ? [this.operative(entry, profile.figured, state)]
        : []
    })
    // The catalogue may list a datacard twice, once for each limit towards which it can count.
    return [...groupBy(cards, ({ id }) => id).values()].map(([first, ...copies]) => {
      // Takes the first sorting category of each copy. A datacard listed under 'Three of' and
      // again under 'Operative' gets both as slots and loses them from `cats`, where they would
      // count as fixed categories. Everything else comes from the first copy.
      const slots = [first!, ...copies].map(({ cats }) => cats.find((cat) => SORTING_CATEGORIES.has(cat))!)
      if (!copies.length) return first!
      return { ...first!, cats: first!.cats.filter((cat) => !slots.includes(cat)), slots }
    })
  }

  private operative(entry: Node, profile: Node, state: ListState): KTOperative {
    const team = correctedName(this.root.name!)
    const name = correctedName(entry.name!)
    const card = this.cardOf(entry, state)
    // Colons at the end and curly apostrophes go, so that the names can be compared with the sets
    // and with the limits. A target that isn't found gives an empty name, which the next step
    // drops.
    const categories = (entry.categoryLinks ?? []).map(({ targetId }) =>
      (this.tree.target(targetId)?.name ?? '').replace(/:$/, '').replace(/[’‘]/g, "'").trim(),
    )
    const named = [...new Set(categories)].filter((each) => each && !NON_KEYWORD_CATEGORIES.has(each))
    const keywords = named.filter((each) => !SORTING_CATEGORIES.has(each))
    // A leader that the catalogue also sorts under 'Operative' loses that category, or it would
    // use up one of the operatives' places.
    const sorting = named.filter(
      (each) => SORTING_CATEGORIES.has(each) && !(keywords.includes('Leader') && each === 'Operative'),
    )
    // The team's and the operative's corrected names form the key under which MERGED_CHOICES is
    // searched.
    const { choices, weapons } = choicesOf(`${team}/${name}`, card, this.tree)
    // Below, a minimum of 0 is left out because it asks for nothing, while a maximum of 0 is kept.
    const [min, max] = (['min', 'max'] as const).map((type) => this.teamLimit(entry, type, true))
    const abilities = [...card.abilities, ...sharedAbilities(team, name)]
    const actions: KTAction[] = [...card.actions].map(([action, ap]) => ({ name: action, ap }))
    return correctedCard(team, {
      id: KEPT_OPERATIVE_IDS.get(name) ?? slug(name),
      name,
      keywords,
      apl: Number(characteristicText(profile, 'APL')),
      move: characteristicText(profile, 'Move'),
      save: characteristicText(profile, 'Save'),
      wounds: Number(characteristicText(profile, 'Wounds')),
      weapons,
      ...(abilities.length && { abilities }),
      ...(actions.length && { actions }),
      cats: [...keywords, ...sorting],
      ...(choices.length && { choices }),
      ...(min && { min }),
      ...(max !== undefined && { max }),
    })
  }

  /** The minimum and maximum number of operatives in each of the team's categories. */
  limits(): { category: string; min?: number; max?: number }[] {
    const { forceEntries = [] } = this.root as Node & { forceEntries?: Node[] }
    return forceEntries.flatMap((force) =>
      (force.categoryLinks ?? []).flatMap((link) => {
        // As in teamLimit, a negative number means that there is no bound. Modifiers aren't
        // considered here.
        const value = (type: 'min' | 'max') => {
          const found = link.constraints?.find((each) => each.type === type)?.value
          return found === undefined || found < 0 ? undefined : found
        }
        const [min, max] = [value('min'), value('max')]
        // The colon is removed as it is for the datacards' categories, because withComposition
        // matches the two by name.
        const category = (this.tree.target(link.targetId)?.name ?? '').replace(/:$/, '')
        return min === undefined && max === undefined ? [] : [{ category, min, max }]
      }),
    )
  }

  equipment(): string[] {
    const groups: Node[] = []
    // Goes down only through entries with "Equipment" in their name, and stops at a group of
    // faction equipment, whose children are the items. Other branches, such as the operatives,
    // aren't searched.
    const look = (node: Node) => {
      const children = [
        ...(node.selectionEntries ?? []),
        ...(node.selectionEntryGroups ?? []),
        ...(node.entryLinks ?? []).flatMap((link) => this.tree.resolve(link) ?? []),
      ]
      for (const child of children) {
        if (/^Faction Equipment$/i.test(child.name ?? '')) groups.push(child)
        else if (/Equipment/.test(child.name ?? '')) look(child)
      }
    }
    look(this.root)
    const names = groups.flatMap((group) =>
      this.tree.children(group, { size: 1 }).map(({ name }) => cleanRuleName(name)),
    )
    return [...new Set(names)]
  }
}

/** A rule's name without its cost and the marks for its kind. */
export function cleanRuleName(name: string): string {
  // The steps build on each other: the mark at the start must go before a prefix can be found
  // there. "*2x Grenade (1AP)" loses its cost, then the asterisk, then "2x ", and "Grenade" goes
  // on to correctedName.
  const clean = name
    .replace(/\s*\([^)]*AP\d?\)\s*$/i, '')
    .replace(/^\s*[*']+\s*/, '')
    .replace(/^(Reference - |\d+x )/, '')
    .replace(/[’‘]/g, "'")
    .replace(/\s+/g, ' ')
    .trim()
  return correctedName(clean)
}

/**
 * Blanks out the id and the group, so that weapons from different entries are equal if everything
 * else about them is.
 */
const sameWeapon = (weapon: KTWeapon): string => JSON.stringify({ ...weapon, id: '', group: '' })

/** The default option for new operatives: not one that only a limited number in the team can have. */
function defaultOptionFor(options: readonly KTChoiceOption[], standard: KTChoiceOption | undefined) {
  const first = standard ?? options[0]
  // If the preset, or else the first option, has no team maximum, the preset stands, and it may be
  // undefined. Only a limited candidate gives way to the first unlimited option; if there is none,
  // the preset stays.
  if (first?.teamMax === undefined) return standard
  return options.find(({ teamMax }) => teamMax === undefined) ?? standard
}

/** Collects the weapons of a datacard in one list, to which its options refer. */
function choicesOf(
  place: string,
  card: Card,
  tree: CatalogueTree,
): Pick<KTOperative, 'weapons'> & { choices: KTChoice[] } {
  const weapons: KTWeapon[] = []
  const add = (weapon: KTWeapon, group?: string): string => {
    // Within one group, an equal weapon is stored once and its id is used again. In another group
    // it is stored anew, because a weapon refers to a single group.
    const known = weapons.find((each) => each.group === group && sameWeapon(each) === sameWeapon(weapon))
    if (known) return known.id
    let id = hexId(weapon.id)
    // If the id is taken by a different weapon or group, a new one is made from the id, the group
    // and the content. It doesn't change from build to build as long as these stay the same.
    if (weapons.some((each) => each.id === id)) id = idOf(`${id} ${group} ${sameWeapon(weapon)}`)
    weapons.push({ ...weapon, id, ...(group && { group }) })
    return id
  }
  const merge = MERGED_CHOICES.get(place)
  const found = merge ? merge(card.choices) : card.choices
  const choices = found.map(({ group, arms }): KTChoice => {
    const id = hexId(group.id)
    const options = arms.map(
      (arm): KTChoiceOption => ({
        id: arm.ids.length > 1 ? idOf(arm.ids.join(' ')) : arm.ids[0]!,
        name: arm.names.join('; ').replace(/[’‘]/g, "'"),
        weapons: [...new Set(arm.weapons.map((weapon) => add(weapon, id)))],
        ...(arm.teamMax !== undefined && { teamMax: arm.teamMax }),
      }),
    )
    // The preset may be a link to an entry, while an option can have the id of the entry itself,
    // so the link's target is compared as well.
    const preset = tree.target(group.defaultSelectionEntryId)
    const standard = options.find(
      (option) => option.id === preset?.id || option.id === tree.target(preset?.targetId)?.id,
    )
    const usual = defaultOptionFor(options, standard)
    // With both bounds at 1, exactly one option is chosen.
    return { id, name: group.name, min: 1, max: 1, options, ...(usual && { default: usual.id }) }
  })
  // Fixed weapons come after the choices. If ids clash, the weapon of a choice keeps the
  // catalogue's id and the fixed one gets a hash, so another order would change ids.
  for (const weapon of card.fixed) add(weapon)
  return { choices, weapons }
}

export type { Arm }

/** All kill teams in the catalogues, sorted by name. */
export function convertTeams(catalogues: Catalogues): KTTeam[] {
  const teams = [...catalogues.files.values()]
    // Leave out the rules of the game itself, which are stored beside the teams.
    .filter((root) => root.type === 'catalogue' && root.name !== 'Non-player Operatives')
    .map((root): KTTeam => {
      const reader = new TeamReader(catalogues, root)
      const name = correctedName(root.name!)
      const id = slug(name)
      const team = { id, name, alliance: allianceOf(id), rules: [], equipment: reader.equipment() }
      // The datacards are complete before the limits are applied, because withComposition looks up
      // who holds each category.
      return withComposition({ ...team, operatives: reader.operatives(), limits: [] }, reader.limits())
    })
  return teams.sort((a, b) => (a.name < b.name ? -1 : 1))
}
