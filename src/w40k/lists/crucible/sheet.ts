/*
 * Turns a character id into a full datasheet. `crucibleSheet` decodes the id, applies its picks to
 * the archetype and evaluates the character; the other functions then shape that evaluation into
 * weapon rows, abilities and a composition. The Leader text is resolved after the evaluation,
 * since it depends on the resulting keywords. Whether there is more than one model decides the
 * wording, the statlines and the form of the composition.
 */
import { CRUCIBLE_RULE, type CrucibleBook, type CrucibleNode } from '@/w40k/data/crucible'
import type {
  CompModel,
  Composition,
  Datasheet,
  DatasheetAbility,
  Faction,
  ModelProfile,
  WeaponProfile,
} from '@/w40k/data/records'
import { CRUCIBLE_MARK, decodeCrucibleId } from '../formats/crucibleIds'
import { weaponKey } from '../loadout/nameKeys'
import type { PickMap } from '../records'
import { CrucibleCharacter } from './character'
import { type CrucibleEvaluation, type CrucibleWeapon, evaluate } from './evaluate'
import { crucibleLeaderText, resolveCrucibleLeader } from './leader'

/**
 * A note that isn't a key here gets the unrestricted sentence of `saveText`.
 */
const INVULN_TEXTS = new Map([
  ['against ranged attacks only', 'Against ranged attacks, this model has a {X} invulnerable save.'],
  ['against psychic attacks only', 'Against psychic attacks, this model has a {X} invulnerable save.'],
])

/** Includes the kind, because a spear that is both thrown and used in melee has two rows with the same name. */
const rowKey = ({ kind, name }: Pick<WeaponProfile, 'kind' | 'name'>): string => `${kind}|${name}`

/**
 * Keeps the first weapon of each kind and name. The model is dropped from the row, so equal
 * weapons of two models share one.
 */
function weaponRows(weapons: readonly CrucibleWeapon[]): WeaponProfile[] {
  const rows = new Map<string, WeaponProfile>()
  for (const { model: _, ...row } of weapons) if (!rows.has(rowKey(row))) rows.set(rowKey(row), row)
  return [...rows.values()]
}

/** Counts of the weapons that are carried more than once. */
function weaponCounts(weapons: readonly CrucibleWeapon[]): Record<string, number> | undefined {
  const copies = new Map<string, number>()
  for (const weapon of weapons) copies.set(rowKey(weapon), (copies.get(rowKey(weapon)) ?? 0) + 1)
  const counts = new Map<string, number>()
  for (const { kind, name } of weaponRows(weapons)) {
    const count = copies.get(rowKey({ kind, name })) ?? 0
    const key = weaponKey(name)
    // The thrown and the melee row of a spear have the same key, so the larger count is taken and
    // not the sum: two such spears count as 2, not 4.
    if (count > 1) counts.set(key, Math.max(count, counts.get(key) ?? 0))
  }
  return counts.size ? Object.fromEntries(counts) : undefined
}

/**
 * The replacements differ in their capital, for the sentence that opens with the phrase and for
 * those that have it after a comma.
 */
function saveText({ value, note = '' }: { value: string; note?: string }, ofUnit: boolean): string {
  const text = (INVULN_TEXTS.get(note) ?? 'This model has a {X} invulnerable save.').replace('{X}', value)
  if (!ofUnit) return text
  return text
    .replace('This model has', 'Models in this unit have')
    .replace('this model has', 'models in this unit have')
}

/** Space Marine army rules that replace each other. A character gets the first one that its faction has. */
const CHAPTER_RULES = ['Combat Doctrines', 'Templar Vows', 'Oath of Moment']

/**
 * A rule outside the list keeps its name, as does a listed one when the faction has none of them.
 * With both Oath of Moment and Templar Vows in the faction, Templar Vows wins because it comes
 * earlier in the list.
 */
const ruleOfEdition = (name: string, { armyRules = [] }: Faction): string =>
  (CHAPTER_RULES.includes(name) &&
    CHAPTER_RULES.find((rule) => armyRules.some((own) => own.name === rule))) ||
  name

function abilitiesOf(
  book: CrucibleBook,
  faction: Faction,
  result: CrucibleEvaluation,
  leaderText: string,
  ofUnit: boolean,
): DatasheetAbility[] {
  const rows: DatasheetAbility[] = []
  const textOf = (key = '') => book.texts.get(key) ?? ''
  // Either part may be missing, and a blank line separates them if both exist.
  if (leaderText || result.leaderNote) {
    const description = [leaderText, textOf(result.leaderNote)].filter(Boolean).join('\n\n')
    rows.push({ name: 'Leader', description })
  }
  for (const name of result.rules) {
    // A null or unknown text becomes undefined and leaves the rule out, while an empty one keeps
    // its row.
    const description = book.rules.get(name) ?? undefined
    // These two get their rows outside the loop and would otherwise appear twice.
    const own = name === 'Leader' || name === CRUCIBLE_RULE.name
    if (description !== undefined && !own) rows.push({ name: ruleOfEdition(name, faction), description })
  }
  rows.push({ name: CRUCIBLE_RULE.name, description: CRUCIBLE_RULE.text })
  for (const { name, text } of result.abilities) {
    // The first row of a name stays, so a rule takes precedence over an ability with the same
    // name.
    if (!rows.some((row) => row.name === name)) rows.push({ name, description: textOf(text) })
  }
  if (result.invuln) {
    rows.push({ name: 'Invulnerable Save', description: saveText(result.invuln, ofUnit) })
  }
  return rows
}

/**
 * With several models, each one gets its own weapons and counts. With one model, the counts are
 * also given for the composition as a whole.
 */
function compositionOf(book: CrucibleBook, result: CrucibleEvaluation, name: string): Composition {
  const { weapons, models, abilities, statlines } = result
  // Every entry stands for exactly one model.
  const plain = { min: 1, max: 1, sizeRules: [], weaponGroups: [] }
  const ofModels = models.map(({ node }): CompModel => {
    const carried = weapons.filter(({ model }) => model === node.key)
    const own = abilities.filter(({ model }) => model === node.key)
    const fixedWeaponCounts = weaponCounts(carried)
    // The conditional spreads leave a property out entirely when there is nothing to put in it.
    return {
      ...plain,
      name: node.name,
      fixedWeapons: weaponRows(carried),
      ...(statlines[0] && { statMatch: statlines[0].label }),
      ...(fixedWeaponCounts && { fixedWeaponCounts }),
      ...(own.length && {
        fixedAbilities: own.map(({ name, text }) => ({ name, text: book.texts.get(text) ?? '' })),
      }),
    }
  })
  if (models.length > 1) return { groupMax: models.length, models: ofModels }
  const counts = weaponCounts(weapons)
  // An archetype without model nodes still needs one model, which takes the character's name and
  // all the weapons.
  return {
    singleModel: true,
    models: ofModels.length ? ofModels : [{ ...plain, name, fixedWeapons: weaponRows(weapons) }],
    ...(counts && { weaponCounts: counts }),
  }
}

/**
 * The parts follow the order of the character's nodes, not the order in which the picks were
 * stored.
 */
function partsOf(character: CrucibleCharacter, picks: PickMap): string[] {
  const picked = new Map(Object.entries(picks))
  /**
   * Whether the node could be mistaken for an earlier, unpicked option of the same name: an axe to throw, an axe to
   * strike with.
   */
  const isSecond = (node: CrucibleNode, at: number) =>
    character.order
      .slice(0, at)
      .some(
        (other) =>
          other.name === node.name &&
          other.kind === 'entry' &&
          !picked.has(other.key) &&
          character.modelFor(other) === character.modelFor(node),
      )
  return character.order.flatMap((node, at) => {
    const count = picked.get(node.key) ?? 0
    if (node === character.root || node.kind !== 'entry' || count <= 0) return []
    const model = character.modelFor(node)
    // A model that was itself picked gets no prefix, or it would read "two: two"; its blade reads
    // "two: Blade".
    const prefix = model && model !== node && character.present(model) ? `${model.name}: ` : ''
    const group = isSecond(node, at) ? character.groupName(node) : undefined
    // The count stands directly before the name, after the model and the group, as in "two: 2×
    // Blade".
    return [prefix + (group ? `${group}: ` : '') + (count > 1 ? `${count}× ` : '') + node.name]
  })
}

/** Builds a character's datasheet from its id, which is all that is stored of it. */
export function crucibleSheet(
  book: CrucibleBook,
  faction: Faction,
  id: string,
  factions: Faction[],
): Datasheet | undefined {
  const build = decodeCrucibleId(id)
  const archetype = book.archetypes.find(({ key }) => key === build?.archetype)
  // An id that can't be decoded and an archetype that the book lacks both end here.
  if (!build || !archetype) return undefined

  const character = new CrucibleCharacter(archetype, build.picks)
  const result = evaluate(character)
  const { points, keywords, weapons } = result
  // An empty name in the id falls back to the archetype's.
  const name = build.name || archetype.name
  // An evaluation without models still counts as one model, for the price and the wording.
  const models = Math.max(1, result.models.length)
  const ofUnit = models > 1
  const leader = resolveCrucibleLeader(result.leaderText, keywords, faction, factions)
  const leaderText = crucibleLeaderText(leader, ofUnit ? 'unit' : 'model')
  const profiles: ModelProfile[] = result.statlines.map((statline) => ({ ...statline, base: '' }))
  // Keeps one profile per label, so models with the same statline share a row. Of several with one
  // label, the last is kept.
  const byLabel = new Map(profiles.map((profile) => [profile.label, profile]))

  // A single model shows only its first statline, relabelled with its name. `attachTo` and
  // `attachToKeywords` are absent, not empty, when the Leader text yields nothing for them.
  return {
    id,
    name,
    points,
    role: 'Character',
    keywords,
    statlines: ofUnit ? [...byLabel.values()] : profiles.slice(0, 1).map((own) => ({ ...own, label: name })),
    weapons: weaponRows(weapons),
    abilities: abilitiesOf(book, faction, result, leaderText, ofUnit),
    ruleRefs: [],
    composition: compositionOf(book, result, name),
    pricing: [{ models, points }],
    ...(leader.names.length && { attachTo: leader.names }),
    ...(leader.keywords.length && { attachToKeywords: leader.keywords }),
    sheetNote: CRUCIBLE_MARK + archetype.name,
    crucible: {
      archetype: archetype.key,
      archetypeName: archetype.name,
      picks: build.picks,
      parts: partsOf(character, build.picks),
    },
  }
}
