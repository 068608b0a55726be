import { distinctBy } from '@/basics/grouping'
import type { ChangeLine, NamesChange, RuleChange, RuleValueChange } from '@/w40k/data/latestRules'
import type { Faction, WeaponProfile } from '@/w40k/data/records'
import { weaponColumns } from '@/w40k/datasheets/weaponColumns'
import { areDifferentRules } from './ruleMatters'
import { ruleKey, takeMostAlike, withoutArticle, withoutRemark } from './source/alike'
import type { PrintedDetachment, PrintedFaction, PrintedRule, PrintedSheet } from './source/cards'
import { CORE_RULES_PATTERN, fold, foldPlural, normalizedSpelling } from './source/names'
import { itemName, LEADER_ABILITY } from './source/printed'

// Lists what a new codex changed on its faction's cards, by comparing them with the earlier ones.

type RuleGroup = 'Abilities' | 'Rules' | 'Stratagems' | 'Enhancements'

const namesLine = (change: NamesChange, names: string[]): ChangeLine[] =>
  names.length ? [{ change, names: [...new Set(names)] }] : []

const nameKey = (name: string) => foldPlural(withoutRemark(withoutArticle(name)))
const figuresIn = (name: string) => name.replace(/\D/g, '')

/** Pairs records that have kept their name, even if it is spelt differently now. */
function pairs<T extends { name: string }>(was: readonly T[], now: readonly T[]): { was?: T; now?: T }[] {
  const left = [...was]
  const take = (isIt: (old: T) => boolean) => {
    const at = left.findIndex(isIt)
    return at < 0 ? undefined : left.splice(at, 1)[0]
  }
  const kept = now.map((rule) => ({
    was: take((old) => nameKey(old.name) === nameKey(rule.name)),
    now: rule,
  }))
  for (const pair of kept.filter((each) => !each.was)) {
    const sameFigures = left.filter(({ name }) => figuresIn(name) === figuresIn(pair.now.name))
    const alike = takeMostAlike(
      sameFigures.map(({ name }) => name),
      pair.now.name,
    )
    if (alike) pair.was = take(({ name }) => name === alike)
  }
  return [...kept, ...left.map((old) => ({ was: old }))]
}

/**
 * Lists new, changed and removed rules, compared by name. A rule that kept its name only counts as changed if it
 * clearly does something else.
 */
function ruleChanges<T extends { name: string }>(
  sort: RuleGroup,
  was: readonly T[],
  now: readonly T[],
  areOther: (old: T, rule: T) => boolean,
): ChangeLine[] {
  const found = pairs(was, now)
  const names = (isIt: (pair: { was?: T; now?: T }) => boolean) =>
    found.filter(isIt).map((pair) => (pair.now ?? pair.was)!.name)
  return [
    ...namesLine(
      `new${sort}`,
      names((pair) => !pair.was),
    ),
    ...namesLine(
      `changed${sort}`,
      names(({ was: old, now: rule }) => !!old && !!rule && areOther(old, rule)),
    ),
    ...namesLine(
      `gone${sort}`,
      names((pair) => !pair.now),
    ),
  ]
}

const haveOtherEffects = (old: PrintedRule, rule: PrintedRule) => areDifferentRules(old.text, rule.text)

// ---- Datasheets ----

/** Abilities that aren't compared, since they follow from the points document, the unit's size or its wounds. */
const DERIVED_ABILITIES = /^(?:Attached Unit|Transport|Damaged: .*)$/i

const STATS = [
  ['M', 'M'],
  ['T', 'T'],
  ['SV', 'Sv'],
  ['W', 'W'],
  ['LD', 'Ld'],
  ['OC', 'OC'],
] as const

const figureChanges = (
  rows: (readonly [string, string | undefined, string | undefined])[],
): RuleValueChange[] =>
  rows.flatMap(([figure, was = '-', now = '-']) => (was === now ? [] : [[figure, was, now] as const]))

const saveOf = ({ invulnerable }: PrintedSheet) => invulnerable && normalizedSpelling(invulnerable)

function statlines(was: PrintedSheet, now: PrintedSheet): ChangeLine[] {
  const isOnly = was.statlines.length === 1 && now.statlines.length === 1
  const saves = figureChanges([['INV', saveOf(was), saveOf(now)]])
  const lines = now.statlines.flatMap((line): ChangeLine[] => {
    const old = isOnly
      ? was.statlines[0]
      : was.statlines.find(({ label }) => foldPlural(label) === foldPlural(line.label))
    const figures = figureChanges(old ? STATS.map(([label, key]) => [label, old[key], line[key]]) : [])
    if (isOnly) figures.push(...saves)
    return figures.length ? [{ ...(!isOnly && { of: line.label }), figures }] : []
  })
  return isOnly || !saves.length ? lines : [...lines, { figures: saves }]
}

/** A weapon's abilities as one text, in which names from older cards are replaced by their newer ones. */
const abilitiesOf = ({ keywords }: WeaponProfile) =>
  keywords
    .map((word) => word.toLowerCase().replace(/^pistol$/, 'close-quarters'))
    .sort()
    .join()
    .replace(/anti-monster (\d\+),anti-vehicle \1/, 'anti-monster/vehicle $1')

function weapons(was: PrintedSheet, now: PrintedSheet): ChangeLine[] {
  const weaponKey = (name: string) => foldPlural(name).replace(/^astartes/, '')
  const itemKey = ({ name }: WeaponProfile) => weaponKey(itemName(name))
  const profileKey = ({ kind, name }: WeaponProfile) => `${kind} ${weaponKey(name)}`
  const before = new Map(was.weapons.map((weapon) => [profileKey(weapon), weapon]))
  const [older, newer] = [was, now].map((sheet) => new Set(sheet.weapons.map(itemKey))) as [
    Set<string>,
    Set<string>,
  ]
  const others: string[] = []
  const lines = now.weapons.flatMap((weapon): ChangeLine[] => {
    const old = before.get(profileKey(weapon))
    const figures = figureChanges(
      old ? weaponColumns(weapon.kind).map(({ key, label }) => [label, old[key], weapon[key]]) : [],
    )
    if (figures.length) return [{ of: weapon.name.replace(/^➤ /, ''), figures }]
    const isOther = old ? abilitiesOf(old) !== abilitiesOf(weapon) : older.has(itemKey(weapon))
    if (isOther) others.push(itemName(weapon.name))
    return []
  })
  const names = (sheet: PrintedSheet, known: Set<string>) =>
    sheet.weapons.filter((weapon) => !known.has(itemKey(weapon))).map(({ name }) => itemName(name))
  return [
    ...lines,
    ...namesLine('newWeapons', names(now, older)),
    ...namesLine('changedWeapons', others),
    ...namesLine('goneWeapons', names(was, newer)),
  ]
}

/** The abilities to compare. Army rules are left out, since they are listed once for the whole army. */
const abilities = ({ abilities: rules }: PrintedSheet) =>
  rules.filter(
    ({ name, text }) =>
      (text || CORE_RULES_PATTERN.test(name)) && !LEADER_ABILITY.test(name) && !DERIVED_ABILITIES.test(name),
  )

// ---- Detachments ----

function detachmentLines(was: PrintedDetachment, now: PrintedDetachment): ChangeLine[] {
  const costs = now.stratagems.flatMap(({ name, cost }): ChangeLine[] => {
    const old = was.stratagems.find((card) => nameKey(card.name) === nameKey(name))
    const figures = figureChanges([['CP', String(old?.cost ?? cost), String(cost)]])
    return figures.length ? [{ of: name, figures }] : []
  })
  return [
    ...ruleChanges('Rules', was.rules, now.rules, haveOtherEffects),
    ...ruleChanges('Enhancements', was.enhancements, now.enhancements, haveOtherEffects),
    ...ruleChanges('Stratagems', was.stratagems, now.stratagems, (old, card) =>
      areDifferentRules(old.effect, card.effect),
    ),
    ...costs,
  ]
}

// ---- All changes of a faction ----

/** Army rules that work differently now, although a comparison of their texts doesn't show it. */
const REWORKED_ARMY_RULES = new Set(['Waaagh!', "Martial Ka'tah"])

/**
 * Lists what has changed in a faction's rules and cards. `was` and `now` are the books that the faction uses, its own
 * first. A datasheet's name and id are those in the app's data.
 */
export function cardChanges(faction: Faction, was: PrintedFaction[], now: PrintedFaction[]): RuleChange[] {
  const units = new Map(faction.units.map((unit) => [foldPlural(unit.name), unit]))
  const inForce = new Set((faction.armyRules ?? []).map(({ name }) => ruleKey(name)))
  const armyRules = (books: PrintedFaction[]) =>
    distinctBy(
      books.flatMap((book) => book.armyRules),
      ({ name }) => ruleKey(name),
    )
  for (const { name } of armyRules(was)) inForce.add(ruleKey(name))
  const army = ruleChanges(
    'Rules',
    armyRules(was),
    armyRules(now).filter(({ name }) => inForce.has(ruleKey(name))),
    (old, rule) => REWORKED_ARMY_RULES.has(rule.name) || haveOtherEffects(old, rule),
  )
  const [own] = now
  const changes: RuleChange[] = [
    { kind: 'army-rule', name: faction.name, lines: army },
    ...(own?.detachments ?? []).flatMap((each): RuleChange[] => {
      const known = was.flatMap(({ detachments }) => detachments)
      const old = known.find(({ name }) => fold(name) === fold(each.name))
      return old ? [{ kind: 'detachment', name: each.name, lines: detachmentLines(old, each) }] : []
    }),
    ...(own?.sheets ?? []).flatMap((sheet): RuleChange[] => {
      const isSheet = ({ name }: { name: string }) => foldPlural(name) === foldPlural(sheet.name)
      const unit = units.get(foldPlural(sheet.name))
      const old = was.flatMap(({ sheets }) => sheets).find(isSheet)
      if (!unit || !old) return []
      const lines = [
        ...statlines(old, sheet),
        ...weapons(old, sheet),
        ...ruleChanges('Abilities', abilities(old), abilities(sheet), haveOtherEffects),
      ]
      return [{ kind: 'datasheet', name: unit.name, unitId: unit.id, lines }]
    }),
  ]
  return changes.filter(({ lines }) => lines?.length)
}
