import { memoize } from '@/basics/memoize'
import type { Datasheet, Faction } from '@/w40k/data/records'
import { isArchetypeLine } from '@/w40k/lists/crucible/fromList'
import { isEnhancementName } from './enhancements'
import { unitNamed } from './findUnits'
import { wargearNames } from './language/nameIndex'
import { isWarlordMark, LONGEST_UNIT_TEXT, pricedLine, withoutNickname } from './listLines'
import { partsJoinedByAnd, singularKey, withoutNumber } from './loadout/keys'
import type { ParsedUnit } from './parsedArmy'
import { addWeaponTokens, numberedName } from './weaponTokens'

interface Sources {
  faction: Faction
  allies: readonly Faction[]
  detachmentNames: readonly string[]
}

/**
 * Matches the places where a unit's name may end, such as a comma or "with". After "in", it may end at any space:
 * "Captain in Gravis Armour painted".
 */
const PART =
  /\s*[([,:+]\s*|\s+[–—-]\s+|\s+(?:with|w\/?|and|&|in|leading)\s+|(?<=\sin(?:\s(?!with|and)[a-z-]+)+)\s+/gi
const BETWEEN_LISTS = /[()[\]:]|\s[–—-]\s/
/** Marks that are followed by wargear, not by a remark or a name that the player gave the unit. */
const GEAR_FOLLOWS = /^\s*(?:[+&]|(?:with|w|and)\b)/i
/** Matches the price of an Enhancement: "Warboss (Crown +10 pts)", "Warboss (Crown 10)". */
const ADDED_POINTS = /(?:\s*\+\s?|(?<=[a-z])\s)\d+(?:\s?(?:pts?|points?))?(?=\s*(?:[),\]]|$))/gi
const MODELS = /^(\d+)x?(?:\s+models?)?$/i
/**
 * Matches the number of models that have the wargear after "with": "10 Boyz, 2 with big shootas". Skips a single model,
 * which may have several: "1 with bright lances".
 */
const BEARERS = /(?:[,:]|\s[–—-])\s+(?:[2-9]|\d\d)$/

/** All wargear that a unit may have. */
export const gearKeysOf = memoize((datasheet: Datasheet) => new Set(wargearNames(datasheet).map(singularKey)))

/** Single words of a unit's wargear: players write "reapers" for gauss reapers, and "melta" for a meltagun. */
const gearWordsOf = memoize((datasheet: Datasheet) => {
  const words = [...gearKeysOf(datasheet)].flatMap((key) => key.split(' '))
  return new Set(words.flatMap((word) => [word, word.replace(/(?<=.)gun$/, '')]))
})

/**
 * Reads what players write between a unit's name and its points: "Captain (Warlord, Crown)", "Boyz with big choppa".
 */
export function withDetailsFromUnitName(
  unit: ParsedUnit,
  { faction, allies, detachmentNames }: Sources,
): ParsedUnit {
  // Players name the characters that they build as they like, so these names aren't split: "Captain – Fist of the
  // Wall".
  if (unit.weapons?.some(isArchetypeLine) || unit.name.length > LONGEST_UNIT_TEXT) return unit
  const owners = [faction, ...allies]
  const called = (name: string) => unitNamed(name, owners, ['exact', 'same'])
  const inShort = (name: string) => unitNamed(name, owners, ['start', 'part'])
  const isKnown = (name: string) => unitNamed(name, owners, ['exact', 'same', 'start', 'part', 'misspelt'])
  if (!unit.unsure && isKnown(unit.name)) return unit
  const text = withoutNickname(unit.name)
  if (text !== unit.name && isKnown(text)) return { ...unit, ...numberedName(text) }
  // Look for the longest name that the game knows, since a "Captain with Jump Pack" isn't a Captain.
  const parts = [...text.matchAll(PART)].reverse()
  const unitBefore = ({ index }: RegExpExecArray, find = called) => {
    const before = text.slice(0, index)
    const unit = /[([][^)\]]*$/.test(before) ? undefined : find(before)?.unit
    // Compare the first letters after "in" with other units: "Captain in termi" isn't a plain Captain, but "Captain in
    // reserve" is.
    const [, start] = /^\s+in(\s\w{4})/i.exec(text.slice(index)) ?? []
    const isMeant = ({ name }: Datasheet) =>
      name.startsWith(`${unit?.name} in `) && name.toLowerCase().includes(start!.toLowerCase())
    return start && owners.some(({ units }) => units.some(isMeant)) ? undefined : unit
  }
  // Whether a unit's name follows this comma, bracket or word, as in "Gabriel (Captain)". The text before it is then a
  // name that the player gave the unit.
  const isBeforeUnit = ({ 0: mark, index }: RegExpExecArray) => called(text.slice(index + mark.length))
  const part =
    parts.find((each) => unitBefore(each)) ??
    parts.find((each) => !isBeforeUnit(each) && unitBefore(each, inShort))
  if (!part) return unit
  const before = text.slice(0, part.index)
  const host = /^\s+w/i.test(part[0]) ? before.replace(BEARERS, '') : before
  // If there is no other number, this one is the unit's: "Boyz, 20 with shootas".
  const named = numberedName(`${unit.size ?? ''} ${host}`.trim()).size ? host : before
  const gearWords = gearWordsOf(unitBefore(part) ?? unitBefore(part, inShort)!)
  const isGear = (item: string) =>
    partsJoinedByAnd(item).every((part) =>
      singularKey(withoutNumber(part))
        .split(' ')
        .every((word) => gearWords.has(word)),
    )
  // There may be points before the remark: "Boyz (10) 85 in reserve".
  const priced = pricedLine(named)
  // The number may follow the name: "10 Boyz x2 (choppas)".
  const { name, ...numbers } = numberedName(`${unit.size ?? ''} ${priced?.name ?? named}`.trim())
  const told: ParsedUnit = {
    ...(priced && { points: priced.points }),
    ...unit,
    ...numbers,
    name,
    ...(unit.weapons && { weapons: [...unit.weapons] }),
  }
  const rest = text
    .slice(named.length)
    .replace(/^\s*(?:with|w\/?|and|&)\s/i, '')
    // "2 with big shootas" means 2 big shootas.
    .replace(/(?<=\b(?:[2-9]|\d\d))\s+(?:with|w\/)(?=\s+\D)/gi, '')
    .replace(/\s\((?:aura|psychic|upgrade)\)/gi, '')
    .replace(ADDED_POINTS, '')
  const kept: string[] = []
  for (const list of rest.split(BETWEEN_LISTS)) {
    const items = list.split(/[,+]|\s\/\s/).flatMap((text) => text.trim() || [])
    // Beside known wargear such as a power klaw, an unknown "attack squig" is wargear, too.
    const tellsGear = GEAR_FOLLOWS.test(part[0]) || (!unit.weapons && items.some(isGear))
    for (const item of items) {
      const [, models] = MODELS.exec(item) ?? []
      if (models) told.size ??= Number(models)
      else if (isWarlordMark(item)) told.warlord = true
      else if (!told.enhancement && isEnhancementName(item, faction, detachmentNames)) told.enhancement = item
      else if (tellsGear) kept.push(item)
    }
  }
  // Add the wargear as one line of text. An Enhancement with a comma in its name has been split, and is only recognised
  // if both parts are in the same line.
  if (kept.length) addWeaponTokens(told, kept.join(', '), { splitAtAnd: true })
  return told
}
