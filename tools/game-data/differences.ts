// Lists the differences between the app's data and today's printed datasheets and cards.
import type { Datasheet, Detachment, Faction, ModelProfile, WeaponProfile } from '@/w40k/data/records'
import { stratagemWindows } from '@/w40k/data/stratagems'
import { ruleKey, takeMostAlike, withoutArticle, withoutRemark } from './source/alike'
import type { PrintedDetachment, PrintedFaction, PrintedSheet } from './source/cards'
import { CORE_RULES_PATTERN, fold, foldPlural } from './source/names'
import {
  INVULNERABLE_SAVE,
  isListedWargear,
  LEADER_ABILITY,
  printedStatline,
  printedWeaponKey,
  WARGEAR_STATLINE_LABEL,
} from './source/printed'
import { itemKey } from './source/tables'

/**
 * The order here is the order in which the differences of one datasheet or detachment are listed.
 * A kind that is not in this array would be left out of the result, because both comparisons go
 * through it to collect their findings.
 */
export const DIFFERENCE_KINDS = [
  'datasheet',
  'statline',
  'weapon',
  'ability',
  'keyword',
  'size',
  'wargear',
  'detachment',
  'rule',
  'stratagem',
  'enhancement',
] as const

export interface CardDifference {
  kind: (typeof DIFFERENCE_KINDS)[number]
  /** Name of the datasheet or detachment. */
  owner: string
  /**
   * Says what differs without naming the owner, such as "size" details or "is missing", so it has
   * to be shown together with `owner`.
   */
  text: string
}

/**
 * Compares a faction's data with the printed books that it uses, its own first. Records of a shared book are only
 * compared for the faction to which the book belongs.
 */
export function cardDifferences(
  faction: Pick<Faction, 'units' | 'detachments'>,
  books: PrintedFaction[],
): CardDifference[] {
  const [own] = books
  // Without a book there is nothing to compare with, so nothing is reported, rather than every
  // unit as not printed.
  if (!own) return []
  const out: CardDifference[] = []
  // Both sides go through foldPlural, so a name that differs only in what it evens out still finds
  // its datasheet.
  const units = new Map(faction.units.map((unit) => [foldPlural(unit.name), unit]))
  // Only the faction's own book can show that a datasheet is missing. A shared book may hold
  // sheets that this faction has no use for.
  for (const sheet of own.sheets) {
    const unit = units.get(foldPlural(sheet.name))
    if (unit) out.push(...sheetDifferences(unit, sheet))
    else out.push({ kind: 'datasheet', owner: sheet.name, text: 'is missing' })
  }
  // The opposite direction looks in all books, since a unit may be printed only in a shared one.
  const sheets = new Set(books.flatMap((book) => book.sheets).map(({ name }) => foldPlural(name)))
  for (const { name, legends } of faction.units) {
    // Units marked as legends are allowed to have no card.
    if (!legends && !sheets.has(foldPlural(name)))
      out.push({ kind: 'datasheet', owner: name, text: 'is not printed' })
  }
  const detachments = new Map((faction.detachments ?? []).map((row) => [fold(row.name), row]))
  for (const detachment of own.detachments) {
    const ours = detachments.get(fold(detachment.name))
    if (ours) out.push(...detachmentDifferences(ours, detachment))
    else out.push({ kind: 'detachment', owner: detachment.name, text: 'is missing' })
  }
  // As with datasheets, a detachment counts as printed if any of the books has it, while missing
  // ones are only sought in the faction's own book.
  const printed = new Set(books.flatMap((book) => book.detachments).map(({ name }) => fold(name)))
  for (const { name } of faction.detachments ?? []) {
    if (!printed.has(fold(name))) out.push({ kind: 'detachment', owner: name, text: 'is not printed' })
  }
  return out
}

// ---- Names ----

const nameDifferenceText = (ours: string | undefined, name: string) =>
  ours ? `"${ours}" is printed "${name}"` : `"${name}" is missing`

/** Names that are only in one of the lists. A name that is just spelt differently is reported once. */
function nameDifferences(ours: string[], printed: string[], keyOf: (name: string) => string): string[] {
  // Names are compared by key but returned as written. The Set only merges names that are spelt
  // exactly the same.
  const lacking = (names: string[], others: string[]) => {
    const known = new Set(others.map(keyOf))
    return [...new Set(names)].filter((name) => !known.has(keyOf(name)))
  }
  const extra = lacking(ours, printed)
  // takeMostAlike takes the name it finds out of `extra`, so this has to run before the leftovers
  // are listed. With "Mobs" in our data and "Mob (Aura)" on the card, the result is one line about
  // the spelling instead of one missing and one unprinted name.
  const out = lacking(printed, ours).map((name) => nameDifferenceText(takeMostAlike(extra, name), name))
  return [...out, ...extra.map((name) => `"${name}" is not printed`)]
}

// ---- Datasheets ----

function sheetDifferences(unit: Datasheet, sheet: PrintedSheet): CardDifference[] {
  const keywords = [...unit.keywords, ...(unit.cardFactionKeywords ?? [])]
  // Cards print such a keyword with a remark, as in "Psyker (Nob model)". The remark is cut off
  // before the lookup, and a keyword found here isn't expected among those of the whole unit.
  const ofModels = new Set((unit.modelKeywords ?? []).map(({ keyword }) => foldPlural(keyword)))
  const printedKeywords = [...sheet.keywords, ...sheet.factionKeywords]
  // Invulnerable saves are compared by value in saveDifferences, and the Leader ability isn't
  // compared by name at all.
  const isAbility = (name: string) => !INVULNERABLE_SAVE.test(name) && !LEADER_ABILITY.test(name)
  // Skip core abilities given by wargear: cards print them in the item's text, not on their own.
  const abilities = unit.abilities
    .filter(({ name, wargearConditional }) => !wargearConditional || !CORE_RULES_PATTERN.test(name))
    .map(({ name }) => name)
  // The property names have to be among DIFFERENCE_KINDS, which decides what is returned and in
  // which order.
  const found: Record<string, string[]> = {
    statline: [...statDifferences(unit.statlines, sheet.statlines), ...saveDifferences(unit, sheet)],
    weapon: weaponDifferences(unit.weapons, sheet),
    ability: [
      ...nameDifferences(
        abilities.filter(isAbility),
        sheet.abilities.map(({ name }) => name).filter(isAbility),
        ruleKey,
      ),
      ...choiceDifferences(unit, sheet),
    ],
    keyword: nameDifferences(
      keywords,
      printedKeywords.filter((keyword) => !ofModels.has(foldPlural(keyword.replace(/ \(.+ model\)$/, '')))),
      foldPlural,
    ),
    size: sizeDifferences(unit, sheet),
    wargear: wargearDifferences(unit, sheet),
  }
  return DIFFERENCE_KINDS.flatMap((kind) =>
    (found[kind] ?? []).map((text) => ({ kind, owner: unit.name, text })),
  )
}

/** Abilities that are a choice in our data but not on the card, or the other way round. */
function choiceDifferences(unit: Datasheet, { abilities }: PrintedSheet): string[] {
  // A section marks an ability as one of several to choose from. Only its presence is compared, so
  // a section with a different title is no difference.
  const chosen = new Set(abilities.filter(({ section }) => section).map(({ name }) => ruleKey(name)))
  return unit.abilities
    .filter(({ name, section }) => Boolean(section) !== chosen.has(ruleKey(name)))
    .map(({ name, section }) => `"${name}" is ${section ? 'always active' : 'one to choose'} as printed`)
}

const STATS = ['M', 'T', 'Sv', 'W', 'Ld', 'OC'] as const

/**
 * Makes 6" equal to 6, and a lone dash equal to 0.
 */
const figure = (value: string) => value.replace('"', '').replace(/^-$/, '0')

function statDifferences(ours: ModelProfile[], printed: PrintedSheet['statlines']): string[] {
  // Compares the simplified figures but reports the values as written on each side.
  const apart = (line: ModelProfile, other: PrintedSheet['statlines'][number]) =>
    STATS.filter((key) => figure(line[key]) !== figure(other[key])).map(
      (key) => `${line.label}: ${key} ${line[key]}, printed ${other[key]}`,
    )
  return ours
    .filter((line) => !line.ref && !WARGEAR_STATLINE_LABEL.test(line.label))
    .flatMap((line) => {
      // A line without a counterpart on the card is passed over, so a model that the card doesn't
      // list causes no report.
      const other = printedStatline(line, printed)
      return other ? apart(line, other) : []
    })
}

function saveDifferences(
  { abilities, statlines }: Datasheet,
  { invulnerable = 'none' }: PrintedSheet,
): string[] {
  // A save that depends on wargear isn't the unit's own, so it can't stand in for the printed one.
  const row = abilities.find(
    ({ name, wargearConditional }) => INVULNERABLE_SAVE.test(name) && !wargearConditional,
  )
  // Don't take a save such as "5+*" from here: its ability also says which attacks it applies to.
  const line = statlines.find(({ InvSv }) => InvSv && !InvSv.endsWith('*'))
  // The statline comes first, then the ability's description, and "none" if there is neither. The
  // final full stop is removed, so "5+." equals "5+".
  const ours = (line?.InvSv ?? row?.description ?? 'none').replace(/\.$/, '')
  return ours === invulnerable ? [] : [`invulnerable save: ${ours}, printed ${invulnerable}`]
}

const FIGURES = ['range', 'a', 'skill', 's', 'ap', 'd'] as const

function profileDifferences(ours: WeaponProfile, printed: WeaponProfile): string[] {
  // Lower case and sorting make the capitals and the order of keywords irrelevant. map returns a
  // new array, so sorting doesn't touch the weapon itself.
  const words = ({ keywords }: WeaponProfile) =>
    keywords
      .map((word) => word.toLowerCase())
      .sort()
      .join(', ')
  // A printed dash is taken as no information and never reported. Strength 5 against 4 gives "s 5,
  // printed 4", and keywords are shown as whole lists as soon as one differs.
  return [
    ...FIGURES.filter((key) => ours[key] !== printed[key] && printed[key] !== '-').map(
      (key) => `${key} ${ours[key]}, printed ${printed[key]}`,
    ),
    ...(words(ours) === words(printed) ? [] : [`[${words(ours)}], printed [${words(printed)}]`]),
  ]
}

function weaponDifferences(ours: WeaponProfile[], { weapons: printed, wargear }: PrintedSheet): string[] {
  const keys = (weapons: WeaponProfile[]) => new Set(weapons.map(printedWeaponKey))
  const [known, told] = [keys(ours), keys(printed)]
  // Weapons that no card entry matches by key. Those with a `ref` are left out, so they are never
  // reported as unprinted.
  const extra = ours.filter((weapon) => !told.has(printedWeaponKey(weapon)) && !weapon.ref)
  // The names still without a printed counterpart. The loop below removes each one that it pairs
  // up, and what remains at the end is reported as not printed.
  const names = extra.map(({ name }) => name)
  const out = printed.flatMap((weapon) => {
    if (known.has(printedWeaponKey(weapon))) {
      const own = ours.filter((other) => printedWeaponKey(other) === printedWeaponKey(weapon))
      // Several of our weapons may share a key. The one with the fewest differences is taken as
      // the counterpart, so one exact match is enough for no report.
      const nearest = own
        .map((other) => profileDifferences(other, weapon))
        .sort((a, b) => a.length - b.length)[0]
      return nearest?.length ? [`${weapon.name}: ${nearest.join('; ')}`] : []
    }
    // A weapon with the same characteristics is the same weapon under another name.
    const same = extra.find(
      (other) =>
        names.includes(other.name) && other.kind === weapon.kind && !profileDifferences(other, weapon).length,
    )
    // A similar name is preferred, and equal characteristics are the fallback. Both ways take the
    // name out of `names`, so it can't be paired twice or be reported again as unprinted.
    const taken = takeMostAlike(names, weapon.name) ?? (same && names.splice(names.indexOf(same.name), 1)[0])
    // Nothing is reported if the card's own wargear list already uses our name for the weapon.
    return taken && isListedWargear(taken, wargear) ? [] : [nameDifferenceText(taken, weapon.name)]
  })
  return [...out, ...names.map((name) => `"${name}" is not printed`)]
}

function sizeDifferences({ pricing }: Datasheet, { size }: PrintedSheet): string[] {
  // A price without a number of models stands for a single model.
  const sizes = pricing.map(({ models }) => models ?? 1)
  // Every size we offer has to lie within the printed range: 10 fits 10 to 20, but 5 does not.
  // With no prices at all, min and max give infinities that pass both tests, so nothing is
  // reported.
  const fits = Math.min(...sizes) >= size.min && Math.max(...sizes) <= size.max
  return fits ? [] : [`${sizes.join(', ')} models, printed ${size.min} to ${size.max}`]
}

/**
 * Printed items that none of our models can carry. Weapons missing from the datasheet are reported elsewhere, as
 * weapons.
 */
function wargearDifferences({ composition, abilities, weapons }: Datasheet, sheet: PrintedSheet): string[] {
  // Everything a model can have: fixed weapons and abilities, each option by its own name, and the
  // weapons inside an option.
  const carried = (composition?.models ?? []).flatMap((model) => [
    ...model.fixedWeapons,
    ...(model.fixedAbilities ?? []),
    ...model.weaponGroups.flatMap((group) => group.options.flatMap((option) => [option, ...option.weapons])),
  ])
  // Remarks and articles are removed first, so that an item in a sentence on the card has the same
  // key as the plain name in our data.
  const keyOf = (name: string) => itemKey(withoutArticle(withoutRemark(name)))
  const known = new Set([...carried, ...abilities].map(({ name }) => keyOf(name)))
  const own = new Set(weapons.map(({ name }) => keyOf(name)))
  const printed = new Set(sheet.weapons.map(({ name }) => keyOf(name)))
  // An item that no model carries is reported if the datasheet has it as a weapon, or if the card
  // doesn't print it as one. The remaining case, a printed weapon that the datasheet lacks, is
  // left to weaponDifferences.
  return [...new Set(sheet.wargear)]
    .filter((item) => !known.has(keyOf(item)) && (own.has(keyOf(item)) || !printed.has(keyOf(item))))
    .map((item) => `"${item}" is missing`)
}

// ---- Detachments ----

/** Whether the card doesn't print the rule on its own, but within another one or on the page of keywords. */
const isPartOfAnotherRule = (name: string, rules: PrintedDetachment['rules']): boolean =>
  !rules.some((rule) => ruleKey(rule.name) === ruleKey(name)) &&
  rules.some((rule) => fold(rule.text).includes(ruleKey(name)))

function detachmentDifferences(ours: Detachment, printed: PrintedDetachment): CardDifference[] {
  // Our data keeps upgrades apart from enhancements, but they are compared as one list, because
  // the card has them all under enhancements.
  const { rules = [], stratagems = [], enhancements = [], upgrades = [] } = ours
  const apart = (own: { name: string }[], others: { name: string }[]) =>
    nameDifferences(
      own.map(({ name }) => name),
      others.map(({ name }) => name),
      ruleKey,
    )
  const found: Record<string, string[]> = {
    rule: apart(
      rules.filter(({ name }) => !isPartOfAnotherRule(name, printed.rules)),
      printed.rules,
    ),
    // Skip the three detachments whose stratagems the source lacks.
    stratagem: printed.stratagems.length
      ? [...apart(stratagems, printed.stratagems), ...stratagemDifferences(stratagems, printed.stratagems)]
      : [],
    enhancement: apart([...enhancements, ...upgrades], printed.enhancements),
  }
  return DIFFERENCE_KINDS.flatMap((kind) =>
    (found[kind] ?? []).map((text) => ({ kind, owner: ours.name, text })),
  )
}

/** Stratagems whose cost, phase or turn differs from their card's. */
function stratagemDifferences(
  ours: Detachment['stratagems'] = [],
  printed: PrintedDetachment['stratagems'],
): string[] {
  // Turns the windows of a stratagem into one comparable text, such as "your shooting". Sorting
  // keeps the order of several windows from counting as a difference.
  const timeOf = (card: Parameters<typeof stratagemWindows>[0]) =>
    stratagemWindows(card)
      .map(({ phase, turn }) => `${turn} ${phase ?? 'any phase'}`)
      .sort()
      .join(' or ')
  return printed.flatMap((card) => {
    // Stratagems are paired by the key of their name. One without a partner is skipped here, since
    // the comparison of names already reports it.
    const own = ours.find(({ name }) => ruleKey(name) === ruleKey(card.name))
    if (!own) return []
    return [
      ...(own.cost === card.cost ? [] : [`${own.name}: ${own.cost}CP, printed ${card.cost}CP`]),
      ...(timeOf(own) === timeOf(card) ? [] : [`${own.name}: ${timeOf(own)}, printed ${timeOf(card)}`]),
    ]
  })
}
