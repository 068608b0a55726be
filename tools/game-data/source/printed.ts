import type {
  Composition,
  DatasheetAbility,
  ModelProfile,
  WeaponProfile,
} from '../../../src/w40k/data/records.ts'
import { ruleKey, takeMostAlike, withoutArticle, withoutRemark } from './alike.ts'
import { baseSizeOf, currentBaseSize } from './baseSizes.ts'
import type { PrintedRule, PrintedSheet } from './cards.ts'
import type { SheetFacts } from './datasheet.ts'
import { CORE_RULES_PATTERN, fold, foldPlural, weaponKey } from './names.ts'

/**
 * Updates a datasheet from a card, but keeps which weapons each model can take. `from` is "shared" if several Chapters
 * share the card.
 */
export function applyPrintedCard(
  sheet: SheetFacts,
  card: PrintedSheet,
  from: 'own' | 'shared' | 'other',
  wording: (text: string) => string,
): void {
  applyStatlines(sheet, card)
  applyWeapons(sheet, card)
  if (from === 'other') return
  applyAbilities(sheet, card, from === 'own', wording)
  applyKeywords(sheet, card, from === 'own')
}

// ---- Characteristics ----

const STATS = ['M', 'T', 'Sv', 'W', 'Ld', 'OC'] as const

/** Matches the separate statline that our data has for a model whose wargear changes its characteristics. */
export const WARGEAR_STATLINE_LABEL = / \(| w\//

type Line = PrintedSheet['statlines'][number]

/**
 * The printed line of a model. If none has its name, the most similar one is used, unless it has no value in common: a
 * pilot, for example, isn't on his machine's card.
 */
export function printedStatline(line: ModelProfile, printed: Line[]): Line | undefined {
  const named = printed.filter(({ label }) => foldPlural(label) === foldPlural(line.label))
  const apart = (other: Line) => STATS.filter((key) => line[key] !== other[key]).length
  const alike = named.length ? named : printed.filter((other) => apart(other) < STATS.length)
  return alike.sort((a, b) => apart(a) - apart(b))[0]
}

function applyStatlines(sheet: SheetFacts, card: PrintedSheet): void {
  if (!sheet.statlines.length) {
    sheet.statlines = card.statlines.map((line) => ({ ...line, base: card.base }))
  }
  for (const line of sheet.statlines) {
    const printed = !WARGEAR_STATLINE_LABEL.test(line.label) && printedStatline(line, card.statlines)
    for (const key of printed ? STATS : [])
      if (printed && /^-$|\d/.test(printed[key])) line[key] = printed[key]
    // Keep the known base size of a model that only appears during the battle, such as a Brimstone Horror: the card
    // doesn't print it.
    if ((printed && !line.ref) || !line.base)
      line.base = currentBaseSize(line.base, baseSizeOf(card.base, line.label))
  }
  if (card.invulnerable) applySave(sheet, card.invulnerable)
}

/** Adds the printed invulnerable save as an ability, unless models have different saves in their statlines. */
function applySave(sheet: SheetFacts, save: string): void {
  const lines = sheet.statlines.filter((line) => !line.ref)
  if (lines.length > 1 && lines.some((line) => line.InvSv)) return
  for (const line of lines) delete line.InvSv
  const description = / /.test(save) ? `${save}.` : save
  const row = sheet.abilities.find(
    ({ name, wargearConditional }) => INVULNERABLE_SAVE.test(name) && !wargearConditional,
  )
  if (row) Object.assign(row, { name: 'Invulnerable Save', description })
  else sheet.abilities.push({ name: 'Invulnerable Save', description })
}

// ---- Weapons ----

const FIGURES = ['range', 'a', 'skill', 's', 'ap', 'd'] as const

export const printedWeaponKey = ({ kind, name }: Pick<WeaponProfile, 'kind' | 'name'>): string =>
  `${kind} ${foldPlural(withoutRemark(withoutArticle(name)))}`

/** The number of characteristics in which two weapons differ. Different abilities count as one more. */
function distance(a: WeaponProfile, b: WeaponProfile): number {
  const words = ({ keywords }: WeaponProfile) =>
    keywords
      .map((word) => word.toLowerCase())
      .sort()
      .join()
  return FIGURES.filter((key) => a[key] !== b[key]).length + Number(words(a) !== words(b))
}

const nearest = (weapon: WeaponProfile, among: WeaponProfile[]): WeaponProfile | undefined =>
  [...among].sort((a, b) => distance(weapon, a) - distance(weapon, b))[0]

/** Finds the printed profiles of the weapons in our data, even if their printed names differ. */
function matched(ours: WeaponProfile[], printed: WeaponProfile[]): Map<string, WeaponProfile[]> {
  const known = new Set(ours.map(printedWeaponKey))
  const told = new Set(printed.map(printedWeaponKey))
  const out = new Map<string, WeaponProfile[]>()
  for (const weapon of printed)
    out.set(printedWeaponKey(weapon), [...(out.get(printedWeaponKey(weapon)) ?? []), weapon])
  const extra = ours.filter((weapon) => !told.has(printedWeaponKey(weapon)) && !weapon.ref)
  for (const weapon of printed.filter((each) => !known.has(printedWeaponKey(each)))) {
    const left = extra.filter((other) => other.kind === weapon.kind && !out.has(printedWeaponKey(other)))
    const alike = takeMostAlike(
      left.map(({ name }) => name),
      weapon.name,
    )
    const same = left.find(({ name }) => name === alike) ?? left.find((other) => !distance(other, weapon))
    if (same) out.set(printedWeaponKey(same), [weapon])
  }
  return out
}

function applyWeapons(sheet: SheetFacts, { weapons: printed, wargear }: PrintedSheet): void {
  const found = matched(sheet.weapons, printed)
  const renamed = new Map<string, string>()
  const lay = (weapon: WeaponProfile): WeaponProfile => {
    const card = nearest(weapon, found.get(printedWeaponKey(weapon)) ?? [])
    if (!card) return weapon
    const isSame =
      printedWeaponKey(card) === printedWeaponKey(weapon) || isListedWargear(weapon.name, wargear)
    const name = isSame ? weapon.name : card.name
    if (name !== weapon.name) renamed.set(weapon.name, name)
    const figures = Object.fromEntries(
      FIGURES.map((key) => [key, /\w/.test(card[key]) ? card[key] : weapon[key]]),
    )
    return { ...weapon, ...figures, name, keywords: card.keywords }
  }
  const once = (weapons: WeaponProfile[]) => [
    ...new Map(weapons.map((weapon) => [JSON.stringify(weapon), weapon])).values(),
  ]
  sheet.weapons = once(sheet.weapons.map(lay))
  for (const model of sheet.composition?.models ?? []) {
    model.fixedWeapons = once(model.fixedWeapons.map(lay))
    for (const option of model.weaponGroups.flatMap((group) => group.options))
      option.weapons = once(option.weapons.map(lay))
  }
  const known = new Set(sheet.weapons.map(printedWeaponKey))
  const taken = new Set([...found].filter(([key]) => known.has(key)).flatMap(([, cards]) => cards))
  const others = printed.filter((weapon) => !taken.has(weapon) && !known.has(printedWeaponKey(weapon)))
  // These weapons are on the card, but no model has them.
  sheet.weapons.push(...others.map((weapon) => ({ ...weapon, ref: true })))
  sheet.weapons.sort((a, b) => Number(a.kind === 'melee') - Number(b.kind === 'melee'))
  const items = new Map([...renamed].map((names) => names.map(itemName) as [string, string]))
  for (const [from, to] of items) renameItem(sheet, from, to)
}

/** Whether a wargear option on the card has this name. The weapon's profile may have another one. */
export const isListedWargear = (weapon: string, wargear: string[]): boolean =>
  wargear.some((item) => foldPlural(withoutArticle(item)) === foldPlural(withoutArticle(itemName(weapon))))

/** The item to which a profile belongs: "Missile launcher" for "➤ Missile launcher - Krak". */
export const itemName = (weapon: string) => weapon.replace(/^➤ /, '').replace(/ - .*$/, '')

/** Renames an item on every model that has it. Picks in saved lists are migrated. */
export function renameItem(sheet: SheetFacts, from: string, to: string): void {
  if (!sheet.composition || from === to) return
  const { optionMigrations = [], ...composition } = sheet.composition
  const options = composition.models.flatMap((model) => model.weaponGroups.flatMap((group) => group.options))
  if (options.some(({ name }) => name === to)) return
  const countOf = (item: string) => `${JSON.stringify(weaponKey(item))}:`
  const renamed = JSON.stringify(composition)
    .replaceAll(JSON.stringify(from), JSON.stringify(to))
    .replaceAll(countOf(from), countOf(to))
  const carried = [
    ...composition.models.flatMap(({ fixedWeapons, fixedAbilities = [] }) => [
      ...fixedWeapons,
      ...fixedAbilities,
    ]),
    ...options.flatMap(({ weapons }) => weapons),
  ].map(({ name }) => itemName(name))
  // Whether a saved or imported list may name the item. This includes standard equipment: lists from other tools may
  // name it, and Crusade forces may have modified it.
  const isKnown = options.some(({ name }) => name === from) || carried.includes(from) || carried.includes(to)
  const migrations = isKnown ? [...optionMigrations, { from: [from], to }] : optionMigrations
  sheet.composition = {
    ...(JSON.parse(renamed) as Composition),
    ...(migrations.length && { optionMigrations: migrations }),
  }
  for (const price of sheet.wargear ?? []) if (price.name === from) price.name = to
}

// ---- Abilities ----

export const INVULNERABLE_SAVE = /^Invulnerable Save/

/** Skipped on cards: the points document says which units a character can lead. */
export const LEADER_ABILITY = /^(?:Leader|Support)$/

function applyAbilities(
  sheet: SheetFacts,
  card: PrintedSheet,
  own: boolean,
  wording: (text: string) => string,
): void {
  const models = sheet.composition?.models ?? []
  const carried = new Set(
    models.flatMap((model) => [
      ...(model.fixedAbilities ?? []).map(({ name }) => name),
      ...model.weaponGroups.flatMap((group) => group.options.flatMap((option) => option.grantsAbility ?? [])),
    ]),
  )
  const isArmyRule = ({ name, text }: PrintedRule) => !text && !CORE_RULES_PATTERN.test(name)
  const printed = card.abilities.filter(
    (rule) => !LEADER_ABILITY.test(rule.name) && (own || !isArmyRule(rule)),
  )
  renameCarried(sheet, carried, printed)
  const keys = new Set(printed.map(({ name }) => ruleKey(name)))
  const keeps = ({ name }: DatasheetAbility) =>
    keys.has(ruleKey(name)) ||
    INVULNERABLE_SAVE.test(name) ||
    LEADER_ABILITY.test(name) ||
    carried.has(name) ||
    (!own && sheet.ruleRefs.includes(name) && !CORE_RULES_PATTERN.test(name))
  const gone = sheet.abilities.filter((row) => !keeps(row)).map(({ name }) => name)
  sheet.abilities = sheet.abilities.filter(keeps)
  sheet.ruleRefs = sheet.ruleRefs.filter((name) => !gone.includes(name))
  for (const name of gone) delete sheet.wordings[name]
  const known = new Set(sheet.abilities.map(({ name }) => ruleKey(name)))
  for (const rule of printed.filter(({ name }) => !known.has(ruleKey(name)))) {
    known.add(ruleKey(rule.name))
    sheet.abilities.push({ name: rule.name, description: '' })
    if (rule.text) sheet.wordings[rule.name] = wording(rule.text)
    else sheet.ruleRefs.push(rule.name)
  }
}

/** Renames wargear that the card spells differently: "Comms array" becomes "Multiwave Comms Array". */
function renameCarried(sheet: SheetFacts, carried: Set<string>, printed: PrintedRule[]): void {
  const told = new Set(printed.map(({ name }) => ruleKey(name)))
  const known = new Set(sheet.abilities.map(({ name }) => ruleKey(name)))
  const extra = [...carried].filter((name) => !told.has(ruleKey(name)))
  for (const { name } of printed.filter((rule) => !known.has(ruleKey(rule.name)))) {
    const other = extra.find((each) => ruleKey(name).includes(ruleKey(each))) ?? takeMostAlike(extra, name)
    if (!other || CORE_RULES_PATTERN.test(other)) continue
    renameItem(sheet, other, name)
    for (const row of sheet.abilities) if (row.name === other) row.name = name
    carried.add(name)
    if (sheet.wordings[other]) sheet.wordings[name] = sheet.wordings[other]
    delete sheet.wordings[other]
  }
}

// ---- Keywords ----

function applyKeywords(sheet: SheetFacts, card: PrintedSheet, own: boolean): void {
  const printed = [...card.keywords, ...card.factionKeywords]
  const keys = new Set(printed.map(foldPlural))
  const isPrinted = (keyword: string) => keys.has(foldPlural(keyword))
  sheet.keywords = sheet.keywords.filter(isPrinted)
  if (own) sheet.cardFactionKeywords = sheet.cardFactionKeywords?.filter(isPrinted)
  // Keywords that the datasheet already has, even if only for some of its models.
  const known = new Set(
    [
      ...sheet.keywords,
      ...(sheet.modelKeywords ?? []).map(({ keyword }) => keyword),
      ...(sheet.cardFactionKeywords ?? []),
    ].map(foldPlural),
  )
  const missing = (keywords: string[]) => keywords.filter((keyword) => !known.has(foldPlural(keyword)))
  const self = sheet.keywords.filter((keyword) => fold(keyword) === fold(sheet.name))
  const others = sheet.keywords.filter((keyword) => !self.includes(keyword))
  sheet.keywords = [...others, ...missing(card.keywords), ...self]
  if (own || !sheet.cardFactionKeywords)
    sheet.cardFactionKeywords = [...(sheet.cardFactionKeywords ?? []), ...missing(card.factionKeywords)]
}
