/*
 * Describes an option by its weapon profiles and, where possible, a sentence. A text from the book
 * takes precedence. Without one, and only if the option brings no weapons, `gifts` collects
 * phrases from the unconditional modifiers, the invulnerable save and the rules, and
 * `crucibleOptionDetail` joins them into one sentence.
 */
import { tg } from '@/i18n/content'
import { tr, trc } from '@/i18n/tr'
import { weaponStrip } from '@/i18n/weaponStrip'
import type { CrucibleBook, CrucibleModifier, CrucibleNode, CrucibleProfile } from '@/w40k/data/crucible'

interface OptionWeapon {
  name: string
  strip: string
  keywords: string
}

/** The description of an option that a player can read before picking it. */
export interface CrucibleOptionDetail {
  text?: string
  weapons: OptionWeapon[]
}

/**
 * Functions rather than strings, so that a name is translated when it is looked up and not once
 * when the module loads.
 */
const STATS = new Map([
  ['M', () => trc('stat', 'Move')],
  ['T', () => trc('stat', 'Toughness')],
  ['SV', () => trc('stat', 'Save')],
  ['W', () => trc('stat', 'Wounds')],
  ['LD', () => trc('stat', 'Leadership')],
  ['OC', () => trc('stat', 'Objective Control')],
])

/**
 * Takes the node's own weapons first, then those of its child entries, recursively. Children of
 * another kind are not entered.
 */
function weaponsOf(node: CrucibleNode): OptionWeapon[] {
  const own = node.profiles.flatMap(({ type, name, chars = {} }) => {
    if (type !== 'Ranged Weapons' && type !== 'Melee Weapons') return []
    const { Range: range = '', A: a = '', BS, WS = '', S: s = '', AP: ap = '', D: d = '' } = chars
    const kind = type === 'Ranged Weapons' ? ('ranged' as const) : ('melee' as const)
    // `keywords` is left empty here because they are returned beside the strip, each translated on
    // its own.
    const weapon = { kind, range, a, skill: BS ?? WS, s, ap, d, keywords: [] }
    const keywords = chars.Keywords === '-' ? '' : (chars.Keywords ?? '').split(', ').map(tg).join(', ')
    return [{ name, strip: weaponStrip(weapon), keywords }]
  })
  return [...own, ...node.children.filter(({ kind }) => kind === 'entry').flatMap(weaponsOf)]
}

/**
 * A modifier with a condition, even an empty one, can't be promised before the pick. The check
 * against undefined lets a value of 0 through.
 */
const always = (modifiers: readonly CrucibleModifier[] = []) =>
  modifiers.filter(({ when, value }) => when === undefined && value !== undefined)

/**
 * Three names give "A, B and C", one name comes back as it is, and an empty list gives an empty
 * string.
 */
function andList(names: readonly string[]): string {
  const last = names.at(-1) ?? ''
  return names.length < 2 ? last : tr('{items} and {last}', { items: names.slice(0, -1).join(', '), last })
}

/**
 * Returns a list so that `flatMap` drops what can't be phrased, such as an unlisted stat or
 * another modifier type. An increment of 1 on `char:Unit:T` gives "+1 Toughness".
 */
function statChange({ field, type, value }: CrucibleModifier): string[] {
  const stat = field.startsWith('char:Unit:') && STATS.get(field.slice('char:Unit:'.length))?.()
  if (!stat) return []
  if (type === 'set') return [tr('{stat} {value}', { stat, value })]
  if (type === 'increment') return [tr('+{value} {stat}', { stat, value })]
  return type === 'decrement' ? [tr('-{value} {stat}', { stat, value })] : []
}

/**
 * The two notes listed here are translated as interface text, any other note as game content.
 */
function saveGiven({ invuln: value, invulnNote }: CrucibleProfile): string {
  if (!invulnNote) return tr('a {value} invulnerable save', { value })
  const notes = new Map([
    ['against ranged attacks only', () => tr('against ranged attacks only')],
    ['against psychic attacks only', () => tr('against psychic attacks only')],
  ])
  const note = notes.get(invulnNote)?.() ?? tg(invulnNote)
  return tr('a {value} invulnerable save {note}', { value, note })
}

/** Describes what an option without a text of its own gives. */
function gifts(node: CrucibleNode): string[] {
  const modifiers = always(node.modifiers)
  const items: string[] = []
  // All stat changes form a single item, so commas separate them while semicolons separate the
  // items.
  const stats = modifiers.flatMap(statChange)
  if (stats.length) items.push(stats.join(', '))
  const save = node.profiles.find(({ invuln }) => invuln)
  if (save) items.push(saveGiven(save))
  // Appended values become part of the ability's name: "Scouts" with `6"` appended reads `Scouts
  // 6"`. A modifier without `join` is attached with a space.
  const abilities = node.rules
    .filter(({ name }) => name !== 'Leader')
    .map((rule) =>
      always(rule.modifiers)
        .filter(({ field, type }) => field === 'name' && type === 'append')
        .reduce((name, { join = ' ', value }) => name + join + value, tg(rule.name)),
    )
  if (abilities.length === 1) items.push(tr('the {name} ability', { name: abilities[0] }))
  if (abilities.length > 1) items.push(tr('the {names} abilities', { names: andList(abilities) }))
  const keywords = modifiers
    .filter(({ field, type }) => field === 'category' && type === 'add')
    .map(({ value }) => tg(String(value).replace(/^Faction: /, '')).toUpperCase())
  if (keywords.length === 1) items.push(tr('the {name} keyword', { name: keywords[0] }))
  if (keywords.length > 1) items.push(tr('the {names} keywords', { names: andList(keywords) }))
  return items
}

export function crucibleOptionDetail(
  texts: CrucibleBook['texts'],
  node: CrucibleNode,
  severalModels = false,
): CrucibleOptionDetail {
  const weapons = weaponsOf(node)
  // The first Abilities profile with a non-empty text wins; an empty text counts as none.
  const [text] = node.profiles.flatMap((profile) => {
    const own = profile.type === 'Abilities' && texts.get(profile.text ?? '')
    return own ? [own] : []
  })
  if (text) return { text, weapons }
  const items = weapons.length ? [] : gifts(node)
  // `pop` shortens `items`, so the next steps join only what remains before it: three items read
  // "a; b; and c".
  const last = items.pop()
  if (!last) return { weapons }
  const list = items.length ? tr('{items}; and {last}', { items: items.join('; '), last }) : last
  return {
    text: severalModels
      ? tr('Models in this unit get {list}.', { list })
      : tr('This model gets {list}.', { list }),
    weapons,
  }
}
