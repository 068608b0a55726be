/*
 * Turns a tree of options and its pick counts into points, a datasheet and a list of faults.
 * evaluateCrucible first drops picks that can't stand, rebuilding the character after each pass,
 * and then calls evaluate, which can also be called directly on a character. evaluate collects the
 * present nodes and their modifiers once and hands them to one helper for each part of the
 * datasheet. Each modifier travels with the node that holds it, because its scope and condition
 * are worked out from there. A single faults object is passed to all group views, so its lists are
 * read only after those calls.
 */
import { tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import type { CrucibleArchetype, CrucibleModifier, CrucibleNode, CrucibleProfile } from '@/w40k/data/crucible'
import type { PickMap } from '../records'
import { CrucibleCharacter, type CrucibleContext } from './character'
import { type CrucibleFaults, type CrucibleGroupView, crucibleGroupsOf } from './groupView'

interface CrucibleStatline {
  label: string
  M: string
  T: string
  Sv: string
  W: string
  Ld: string
  OC: string
}

export interface CrucibleWeapon {
  name: string
  kind: 'ranged' | 'melee'
  range: string
  a: string
  /**
   * BS if the profile has it, otherwise WS, otherwise “-”.
   */
  skill: string
  s: string
  ap: string
  d: string
  keywords: string[]
  /** Key of the model that carries the weapon. */
  model?: string
}

interface CrucibleAbility {
  name: string
  /** Key of the ability's text. */
  text: string
  model?: string
}

/** The result of a build: its points, its datasheet and its faults. */
export interface CrucibleEvaluation extends CrucibleFaults {
  points: number
  statlines: CrucibleStatline[]
  keywords: string[]
  rules: string[]
  abilities: CrucibleAbility[]
  /**
   * If several profiles give a save, the last one in tree order stands, not the best.
   */
  invuln?: { value: string; note?: string }
  leaderText: string
  leaderNote?: string
  weapons: CrucibleWeapon[]
  groups: CrucibleGroupView[]
  models: { node: CrucibleNode; groups: CrucibleGroupView[] }[]
}

type Chars = Record<string, string>
interface Placed {
  modifier: CrucibleModifier
  holder: CrucibleNode
}

/**
 * Each pass can expose picks that depended on those just dropped, so this bounds how long a chain
 * of dependent picks is followed.
 */
const MAX_DROPPING_PASSES = 4
const NO_KEYWORDS = new Set(['Crucible', 'Configuration'])

/**
 * False without `affects`. Unit changes accept a missing path separately; weapon changes require
 * one.
 */
const reaches = ({ affects }: CrucibleModifier, type: CrucibleProfile['type']) =>
  affects?.endsWith(`profiles.${type}`) ?? false
const isRecursive = ({ affects }: CrucibleModifier) => affects?.includes('recursive') ?? false

/**
 * Changes `chars` in place, so callers pass a copy of the profile's characteristics. The
 * characteristic is the third part of the field: “char:Unit:M” changes M. A given `join` takes
 * precedence over the modifier's own.
 */
function changeChar(character: CrucibleCharacter, chars: Chars, { modifier, holder }: Placed, join?: string) {
  const { field, type, value = '' } = modifier
  const key = field.split(':')[2] ?? ''
  const text = chars[key] ?? ''
  if (type === 'set') chars[key] = String(value)
  if (type === 'append') chars[key] = text ? text + (join ?? modifier.join ?? ' ') + value : String(value)
  if (type === 'increment' || type === 'decrement') {
    const change = Number(value) * character.times(modifier, holder) * (type === 'increment' ? 1 : -1)
    // Replaces only the digits at the start, keeping what follows: 6" plus 2 is 8". Text without
    // leading digits, such as “-” or “D6”, stays as it is.
    chars[key] = text.replace(/^\d+/, (figure) => String(Number(figure) + change))
  }
}

/**
 * Applies the modifiers that sit on the profile itself. Their scope and `affects` aren't
 * consulted, since the target is already known; only the field's type and the condition count.
 */
function changeOwnChars(
  character: CrucibleCharacter,
  chars: Chars,
  profile: CrucibleProfile,
  holder: CrucibleNode,
) {
  for (const modifier of profile.modifiers ?? []) {
    if (modifier.field.startsWith(`char:${profile.type}:`) && character.cond(modifier.when, holder)) {
      changeChar(character, chars, { modifier, holder })
    }
  }
}

function statlinesOf(character: CrucibleCharacter, placed: Placed[]): CrucibleStatline[] {
  const { root } = character
  const statlines: CrucibleStatline[] = []
  const changes = placed.filter(
    ({ modifier }) =>
      modifier.field.startsWith('char:Unit:') && (!modifier.affects || reaches(modifier, 'Unit')),
  )
  for (const owner of [root, ...character.unitModels().filter((model) => character.present(model))]) {
    for (const profile of owner.profiles) {
      if (profile.type !== 'Unit' || character.itemHidden(profile, owner)) continue
      // A copy, because changeChar writes to it and the profile belongs to the shared archetype
      // data.
      const chars = { ...profile.chars }
      for (const change of changes) {
        const { modifier, holder } = change
        const target = character.scopeNode(modifier.scope, holder)
        // A change aimed at the root reaches the models' statlines only if its path is recursive;
        // otherwise it must target this very owner.
        const meant = target === owner || (target === root && isRecursive(modifier))
        if (meant && character.cond(modifier.when, holder)) changeChar(character, chars, change)
      }
      // Runs after the changes from elsewhere, so a “set” on the profile itself has the last word.
      // For weapons the order is the reverse.
      changeOwnChars(character, chars, profile, owner)
      const { M = '-', T = '-', SV: Sv = '-', W = '-', LD: Ld = '-', OC = '-' } = chars
      statlines.push({ label: profile.name, M, T, Sv, W, Ld, OC })
    }
  }
  return statlines
}

function weaponsOf(
  character: CrucibleCharacter,
  entries: CrucibleNode[],
  placed: Placed[],
): CrucibleWeapon[] {
  const weapons: CrucibleWeapon[] = []
  const changes = placed.filter(
    ({ modifier }) => /^char:(Ranged|Melee) Weapons:/.test(modifier.field) && modifier.value !== undefined,
  )
  for (const entry of entries) {
    for (const profile of entry.profiles) {
      const { type, name } = profile
      if (type !== 'Ranged Weapons' && type !== 'Melee Weapons') continue
      if (character.itemHidden(profile, entry)) continue
      const chars = { ...profile.chars }
      changeOwnChars(character, chars, profile, entry)
      for (const change of changes) {
        const { modifier, holder } = change
        const target = character.scopeNode(modifier.scope, holder)
        // The scope may resolve to nothing or to a string, and neither is a node that the weapon
        // could lie within.
        if (!reaches(modifier, type) || !target || typeof target === 'string') continue
        const meant = target === entry || character.within1(entry, target, isRecursive(modifier))
        if (!meant || !character.cond(modifier.when, holder)) continue
        // Keywords are split at commas below, so an appended one must be joined with a comma
        // whatever the modifier says.
        changeChar(character, chars, change, modifier.field.endsWith(':Keywords') ? ', ' : undefined)
      }
      const keywords = (chars.Keywords ?? '').split(',').map((keyword) => keyword.trim())
      const { Range: range = '-', A: a = '-', S: s = '-', AP: ap = '-', D: d = '-' } = chars
      const weapon: CrucibleWeapon = {
        name,
        kind: type === 'Ranged Weapons' ? 'ranged' : 'melee',
        range,
        a,
        skill: chars.BS ?? chars.WS ?? '-',
        s,
        ap,
        d,
        keywords: [...new Set(keywords)].filter((keyword) => keyword && keyword !== '-'),
        model: character.modelFor(entry)?.key,
      }
      // One element for each copy carried, and none for a count of 0. The copies are the same
      // object, so changing one would change them all.
      for (let copy = 0; copy < character.count(entry); copy++) weapons.push(weapon)
    }
  }
  return weapons
}

function rulesOf(character: CrucibleCharacter, entries: CrucibleNode[]): string[] {
  const names = new Set<string>()
  for (const entry of entries) {
    // Rules of weapon options are left out, but the root's rules are listed even if it counts as a
    // weapon node.
    if (entry !== character.root && character.isWeaponNode(entry)) continue
    for (const rule of entry.rules) {
      if (!character.itemHidden(rule, entry)) {
        // Duplicates are removed after the modifiers have changed the name, so two rules that end
        // up with the same name are listed once.
        names.add(character.applyText(rule.name, rule.modifiers, 'name', entry))
      }
    }
  }
  return [...names]
}

type AbilityPart = Pick<CrucibleEvaluation, 'abilities' | 'invuln' | 'leaderText' | 'leaderNote'>

function abilitiesOf(character: CrucibleCharacter, entries: CrucibleNode[]): AbilityPart {
  const found: AbilityPart = { abilities: [], leaderText: '' }
  for (const entry of entries) {
    for (const profile of entry.profiles) {
      const { type, name, text = '' } = profile
      if (type !== 'Abilities' || character.itemHidden(profile, entry)) continue
      if (name === 'Leader') {
        const { leaderRaw = '', modifiers } = profile
        found.leaderText = character.applyText(leaderRaw, modifiers, 'char:Abilities:Description', entry)
        found.leaderNote = profile.leaderNote
      } else if (/^invulnerable save/i.test(name)) {
        // The number in the name wins: “Invulnerable Save (4+)” gives 4+ even if the profile's
        // field says 5+. With neither, no save is set, and the profile still isn't listed as an
        // ability.
        const value = /\((\d\+)\)/.exec(name)?.[1] ?? profile.invuln
        if (value) found.invuln = { value, note: profile.invulnNote }
      } else {
        found.abilities.push({ name, text, model: character.modelFor(entry)?.key })
      }
    }
  }
  return found
}

function optionErrors(character: CrucibleCharacter, options: CrucibleNode[]): string[] {
  const errors: string[] = []
  for (const option of options) {
    const name = tg(option.name)
    const { max } = character.limitsOf(option)
    // Still needed although evaluateCrucible drops hidden picks: crucibleFromList evaluates
    // characters without that step and counts these errors to compare options.
    if (character.hidden(option)) errors.push(tr('{name} is not available with these choices', { name }))
    if (character.count(option) > max) errors.push(tr('{name}: at most {max}', { name, max }))
  }
  return errors
}

export function evaluate(character: CrucibleCharacter): CrucibleEvaluation {
  const { root } = character
  const present = character.order.filter((node) => character.present(node))
  const entries = present.filter((node) => node.kind === 'entry')
  const options = entries.filter((entry) => entry !== root)
  // Only present nodes contribute, so the modifiers of an option that wasn't taken have no effect.
  const placed = present.flatMap((holder) => holder.modifiers.map((modifier) => ({ modifier, holder })))

  const errors = placed
    .filter(({ modifier: { field, type, value, when }, holder }) => {
      return field === 'error' && type === 'add' && value && character.cond(when, holder)
    })
    .map(({ modifier }) => String(modifier.value))
  // Holds the same array as `errors`, so messages added through either name end up in one list.
  const faults: CrucibleFaults = { errors, unfinished: [] }
  const groups = crucibleGroupsOf(character, root, faults)
  const models = character
    .unitModels()
    .filter((model) => character.present(model))
    .map((node) => ({ node, groups: crucibleGroupsOf(character, node, faults, node.name) }))
  // Comes after the groups, so option errors follow group errors. Duplicates are removed only in
  // the returned result.
  errors.push(...optionErrors(character, options))

  return {
    points: entries.reduce((sum, entry) => sum + character.ptsOf(entry) * character.count(entry), 0),
    statlines: statlinesOf(character, placed),
    keywords: [...character.keywordsOf(root)].filter(
      (keyword) => !keyword.startsWith('Faction: ') && !NO_KEYWORDS.has(keyword),
    ),
    rules: rulesOf(character, entries),
    ...abilitiesOf(character, entries),
    weapons: weaponsOf(character, [...options, root], placed),
    errors: [...new Set(errors)],
    unfinished: faults.unfinished,
    groups,
    models,
  }
}

/** Drops invalid picks. Repeated, because dropping one can make others invalid. */
export function evaluateCrucible(
  root: CrucibleArchetype,
  picks: PickMap,
  context: CrucibleContext = {},
): { picks: PickMap; result: CrucibleEvaluation } {
  let standing = picks
  let character = new CrucibleCharacter(root, standing, context)
  for (let pass = 0; pass < MAX_DROPPING_PASSES; pass++) {
    // Tests all picks against the character as it was before this pass, so a pick that relied on
    // one dropped now falls in the next pass at the earliest.
    const kept = Object.entries(standing).filter(([key]) => {
      const node = character.node(key)
      return node?.kind === 'entry' && !character.hidden(node)
    })
    if (kept.length === Object.keys(standing).length) break
    standing = Object.fromEntries(kept)
    // Rebuilt at once, so that the character matches `standing` when the loop ends, whichever way
    // it ends.
    character = new CrucibleCharacter(root, standing, context)
  }
  return { picks: standing, result: evaluate(character) }
}
