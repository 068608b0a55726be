import { groupBy } from '@/basics/grouping'
import { memoize, memoizeText } from '@/basics/memoize'
import { CHAPTERS } from '@/w40k/data/chapters'
import type { Datasheet, EditionId, Faction } from '@/w40k/data/records'
import { getEditionFactions } from '@/w40k/data/registry'
import { alliedUnitSources } from '@/w40k/lists/rules/allies/listAllies'
import { type LexiconFactory, possibleUnitNames } from '../findUnitLines'
import { FACTION_ALIASES, matchFaction, unitNamed } from '../findUnits'
import { LONGEST_UNIT_TEXT, SMALLEST_LIST_POINTS, stripBullet, titlePieces, unitLine } from '../listLines'
import { singularKey, weaponKey } from '../loadout/keys'
import { isModelName, isRuleName } from '../matchUnits'
import { namesWithin, wordsKey } from '../namesWithin'
import { nameKey } from '../parsedArmy'
import { numberedName } from '../weaponTokens'
import { englishNameFor, englishNameForKey, type ListReverseIndex, wargearNames } from './nameIndex'

/** Number of lines at the top in which a list may name its faction. */
const HEAD = 20

/** Matches a squad such as "10 Sisters of Battle". */
const IS_SQUAD = /^\W*\d{1,2}x?\s/i

/**
 * Matches the name of a Ynnari army, such as "Aeldari (Devoted of Ynnead)". An "Archon" in its list is the datasheet
 * "Ynnari Archon".
 */
const IS_YNNARI = /(?<!\b(?:vs\.?|against) )\b(?:ynnari|ynnead|yvraine)\b/i

/** The words of a unit's name and of each of its keywords. */
const wordsOf = memoize(({ name, keywords }: Datasheet) =>
  [name, ...keywords].map((text) => singularKey(text).split(' ')),
)

const gearOf = memoize((unit: Datasheet) => new Set(wargearNames(unit).map(singularKey)))

/**
 * Whether any of the possible names in a line is a unit's. With `inPart`, part of the name is enough: "Marshal" for a
 * Skitarii Marshal.
 */
const isUnitOf = (names: readonly string[], factions: readonly Faction[], inPart = false): boolean =>
  names.some((name) => unitNamed(name, factions, inPart ? ['same', 'start', 'part'] : ['same', 'start']))

/**
 * The faction that has the most of the listed units. Ties go to a faction that the list names, or else to Space
 * Marines, since all Chapters have units such as a Captain.
 */
function mostlyOf(
  lines: readonly string[][],
  factions: readonly Faction[],
  named: readonly Faction[],
): Faction | undefined {
  // Searching all factions is slow on phones, so don't do it while the first line is being typed.
  if (lines.length < 2) return undefined
  const unitsOf = (faction: Faction) =>
    lines.filter((names) => isUnitOf(names, [faction], named.includes(faction)))
  const found = groupBy(factions, (faction) => unitsOf(faction).length)
  const most = Math.max(...found.keys())
  const first = found.get(most)!
  const told = named.find((one) => first.includes(one))
  // Don't guess the faction from a single unit, unless the list also names that faction.
  if (most < (told ? 1 : 2)) return undefined
  return told ?? first.find(({ id }) => id === CHAPTERS[0]) ?? first[0]
}

/**
 * Returns a function that looks up the factions, units and wargear named in a pasted army list. Without `index`, it
 * only knows their English names.
 */
export function lexiconOf(edition: EditionId, index?: ListReverseIndex): LexiconFactory {
  const all = getEditionFactions(edition)
  const byKey = new Map([
    ...[...FACTION_ALIASES].map(([name, id]) => [name, all.find((faction) => faction.id === id)] as const),
    ...all.map((faction) => [wordsKey(faction.name), faction] as const),
  ])
  const factionOf = (key: string) =>
    byKey.get(wordsKey((index && englishNameForKey(index.factions, key)) ?? key))
  /**
   * The factions that a line names: two in "Space Wolves - Deathwatch Support". For "Space Marines (Blood Angels)", the
   * Chapter comes first.
   */
  const factionsIn = (line: string) => {
    const named = namesWithin(line, factionOf).flatMap(({ found, end }, at, names) => {
      const next = names[at + 1]
      if (!next || found.id !== CHAPTERS[0] || !CHAPTERS.includes(next.found.id)) return found
      // Whether "Deathwatch" is only the start of "Deathwatch Support", a detachment that any Chapter may have.
      const isAllied = next.found.id === 'deathwatch' && /^[\s-]?\p{L}/u.test(line.slice(next.end))
      return !isAllied && /^\s*[(:]?\s*$/.test(line.slice(end, next.start)) ? [next.found, found] : found
    })
    return named.length ? named : [matchFaction(line, all) ?? []].flat()
  }
  const localGearOf = memoize(
    (unit: Datasheet) => new Set(wargearNames(unit).map((name) => wordsKey(index?.names(name) ?? name))),
  )
  const inEnglish = (name: string) => (index && englishNameFor(index.units, name)) ?? name

  /**
   * Whether a shortened name can only mean one datasheet. "Acolytes" and "Nurgle" fit several, but "Daemon Prince"
   * means the one without wings.
   */
  const meansOne = (name: string, factions: readonly Faction[]): boolean => {
    const words = singularKey(name).split(' ')
    const isMeant = (unit: Datasheet) =>
      wordsOf(unit).some((told) => words.every((word) => told.includes(word)))
    const meant = factions.flatMap(({ units }) => units.filter(isMeant).map((unit) => unit.name))
    return !meant.length || meant.some((one) => meant.every((other) => other.includes(one)))
  }

  const alliesOf = (own: readonly Faction[]): Faction[] => {
    const ids = own.flatMap(({ id }) => alliedUnitSources(id, [], edition).map((ally) => ally.factionId))
    return all.filter((other) => !own.includes(other) && ids.includes(other.id))
  }

  return (lines) => {
    const head = lines.slice(0, HEAD)
    const isYnnari = head.some((line) => IS_YNNARI.test(line))
    const told = head.map((line) => (IS_SQUAD.test(line) ? [] : factionsIn(line)))
    const namesIn = (line: string) => {
      const { name } = numberedName(stripBullet(unitLine(line)?.name ?? line))
      const names = name.length > LONGEST_UNIT_TEXT ? [] : possibleUnitNames(name).map(inEnglish)
      return isYnnari ? names.flatMap((one) => [one, `Ynnari ${one}`]) : names
    }
    const named = [...new Set(told.flat())]
    const near = alliesOf(named)
    // "Death Guard Cultists" is a unit, not a faction, and so is the Inquisition's "Deathwatch Kill Team".
    const isUnit = (names: readonly string[]) =>
      isUnitOf(names, named) || names.some((name) => unitNamed(name, near, ['exact']))
    // Whether a name includes a faction and may still be a unit's, as in "Death Guard Cultists". With a dash, as in
    // "Terminators - Space Marines", the name is an army's title instead.
    const tellsBoth = (name: string) => !/\s[–—-]\s/.test(name) && factionsIn(name).length > 0
    /**
     * Whether the line names a faction before its points. After them, the name may be part of wargear: "Commander (100
     * pts): T'au flamer".
     */
    const tellsInName = (line: string) => {
      const { name, points = SMALLEST_LIST_POINTS } = unitLine(line) ?? { name: line }
      return points >= SMALLEST_LIST_POINTS || factionsIn(name).length > 0
    }
    const factionAt = told.findIndex(
      ({ length }, at) =>
        length > 0 && tellsInName(lines[at]!) && !isUnit(namesIn(lines[at]!).filter(tellsBoth)),
    )
    const called = [...new Set(head)].map(namesIn)
    // The opponent's faction may be named, too: "vs Orks" above "Ultramarines", or "Nids vs Tau". The units show whose
    // list it is.
    const owner = named.find((one) => called.some((names) => isUnitOf(names, [one])))
    const isTitle = (line: string) => titlePieces(unitLine(line)?.name ?? line).some(factionOf)
    const others = factionAt < 0 ? called : head.filter((_, at) => !told[at]!.length).map(namesIn)
    const guess = factionAt < 0 || (!owner && !head.some(isTitle)) ? mostlyOf(others, all, named) : undefined
    const own = guess ? [guess] : named
    // In a title such as "Orks 1000 points", the first faction is the army's. Without such a title, the units decide.
    const first = told[factionAt]?.[0]
    const faction = guess ?? (isTitle(lines[factionAt] ?? '') ? first : owner) ?? first ?? own[0]
    if (!faction) return undefined
    const factions = [...own, ...alliesOf(own)]
    const detachments = new Set(
      own.flatMap((faction) => (faction.detachments ?? []).map((row) => nameKey(row.name))),
    )
    // Cached, since each line is read several times.
    const namedWhole = memoizeText((name) => unitNamed(inEnglish(name), factions, ['exact', 'same'])?.unit)
    const namedInPart = memoizeText((name): Datasheet | undefined => {
      const english = inEnglish(name)
      if (detachments.has(nameKey(english))) return undefined
      const ynnari = isYnnari ? unitNamed(`Ynnari ${english}`, own, ['same', 'start'])?.unit : undefined
      if (ynnari || !meansOne(english, own)) return ynnari
      const short = unitNamed(english, own, ['start', 'part'])?.unit
      // "Melta Rifles" is what Eradicators carry, not another name for "Eradicators with Melta Rifles".
      const isGear = short && singularKey(short.name).endsWith(` with ${singularKey(english)}`)
      return isGear ? undefined : short
    })
    return {
      factionAt,
      faction: faction.name,
      unitNamed: (name, inPart) => namedWhole(name) ?? (inPart ? namedInPart(name) : undefined),
      has(unit, name, others, size) {
        const english = inEnglish(name)
        const isGear =
          gearOf(unit).has(singularKey(english)) || (index && localGearOf(unit).has(wordsKey(name)))
        if (isGear || nameKey(unit.name) === nameKey(english)) return isGear || others
        // If another unit has exactly this name, that unit is meant, even if a model of this one has a similar name:
        // "Nobz" isn't the Nob of the Boyz.
        if (unitNamed(english, factions, ['exact'])) return others && isModelName(unit, english, 'exact')
        // "1 flamer" is short for the unit's heavy flamer. But "3 flamer" may be a squad of Flamers.
        const squad = namedWhole(name)
        const isSquad = size ? squad?.pricing.some(({ models }) => models === size) : !others
        const ending = ` ${weaponKey(english.replace(/^an?\s/i, ''))}`
        if (squad && !isSquad && [...gearOf(unit)].some((gear) => gear.endsWith(ending))) return true
        // If adding "Squad" gives a unit's name, that unit is usually meant: "Terminators" below a Terminator Assault
        // Squad are a Terminator Squad, and "Infiltrators" aren't the rule of that name.
        return unitNamed(`${singularKey(english)} squad`, factions, ['exact'])
          ? others && isModelName(unit, english)
          : isModelName(unit, english) || isRuleName(unit, english)
      },
    }
  }
}
