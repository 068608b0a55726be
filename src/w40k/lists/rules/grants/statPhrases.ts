/*
 * Reads clauses that change characteristics and returns at most one grant for each, holding unit
 * changes, fixed unit values or weapon changes. Each wording is a row that pairs a matcher with a
 * function building the change from the captured texts, and firstOf walks a table of such rows.
 * readStats first simplifies the clause, then tries BEFORE_SKIPPING, then AFTER_SKIPPING if no
 * timing or condition words remain, and last UNIT_RULES. The functions `added` and `improved`
 * decide the sign of a number from LOWER_IS_BETTER.
 */
import { norm } from '@/basics/names'
import { lookupKeyword } from '@/i18n/glossary'
import type { StatKey, WeaponScope, WeaponStatKey } from '@/w40k/data/records'
import { LOWER_IS_BETTER } from '@/w40k/lists/stats/characteristics'
import { type CapturedTexts, matchedWeaponKind, phrasePattern } from './grantForms'
import { createGrantReader, type FoundGrant, type GrantClause } from './grantReader'
import type { LeaderStatGrant } from './grantRecords'

// The wordings in which abilities change the characteristics of a unit and its weapons.

const UNIT_NAMES: ReadonlyMap<string, StatKey> = new Map([
  ['objective control', 'OC'],
  ['leadership', 'Ld'],
  ['move', 'M'],
  ['toughness', 'T'],
  ['wounds', 'W'],
  ['save', 'Sv'],
])
/**
 * Both skills share one key, so a wording that names both sets `skill` once and doesn't double the
 * change. The names here must be in the form that norm returns, as deltas looks them up that way.
 */
const WEAPON_NAMES: ReadonlyMap<string, WeaponStatKey> = new Map([
  ['attacks', 'a'],
  ['strength', 's'],
  ['armour penetration', 'ap'],
  ['range', 'range'],
  ['damage', 'd'],
  ['ballistic skill', 'skill'],
  ['weapon skill', 'skill'],
])
/**
 * The map's keys go through norm because deltas normalises the captured text before the lookup;
 * the values keep the spelling of StatKey.
 */
const UNIT_SHORT = new Map((['OC', 'M', 'T', 'W', 'Ld', 'Sv'] as const).map((key) => [norm(key), key]))
const WEAPON_SHORT = new Map((['a', 's', 'ap', 'd'] as const).map((key) => [key as string, key]))

type Deltas<K extends string> = Partial<Record<K, number>>
type Change = Pick<LeaderStatGrant, 'statDelta' | 'statSet' | 'weaponDelta' | 'weaponScope'>

/** "Add" raises a number, so ignore it for characteristics that are better when lower. */
const added = (n: string | undefined) => (key: string) => (LOWER_IS_BETTER.has(key) ? undefined : Number(n))
/**
 * "Improve" always means better, so the number turns negative where lower is better: 1 becomes -1
 * for such a key and stays 1 for others.
 */
const improved = (n: string | undefined) => (key: string) =>
  LOWER_IS_BETTER.has(key) ? -Number(n) : Number(n)
type Rule = typeof added

/**
 * Gives each recognised name its value. Names that are missing, unknown or refused by `change` are
 * left out, so one good name of two still counts. The result is undefined, not an empty object,
 * when nothing is left, and callers test for that.
 */
function deltas<K extends string>(
  keys: ReadonlyMap<string, K>,
  names: readonly (string | undefined)[],
  change: (key: string) => number | undefined,
): Deltas<K> | undefined {
  const result: Deltas<K> = {}
  for (const name of names) {
    const key = keys.get(norm(name ?? ''))
    const value = key && change(key)
    // Compares with undefined so that a value of 0 is kept.
    if (key && value !== undefined) result[key] = value
  }
  return Object.keys(result).length ? result : undefined
}

/** The weapons meant by the words before "weapons": undefined for all weapons, null if the words aren't recognised. */
function scopeOf(qualifier: string | undefined): WeaponScope | undefined | null {
  const text = qualifier?.trim()
  if (!text) return undefined
  if (/^(?:ranged|melee)$/i.test(text)) return { kind: matchedWeaponKind(text) }
  if (!/^[A-ZÀ-Þ]/.test(text)) return null
  // Capitalised words are a weapon keyword if the glossary lists them as one. Otherwise they are
  // taken as the name of a weapon.
  return lookupKeyword(text)?.kind === 'weapon' ? { keywords: [text] } : { names: [text] }
}

/**
 * An unrecognised scope (null) gives an empty change. Treating it like undefined would spread the
 * bonus to all weapons.
 */
const withScope = (weaponDelta: Change['weaponDelta'], scope: WeaponScope | undefined | null): Change =>
  weaponDelta && scope !== null ? { weaponDelta, ...(scope ? { weaponScope: scope } : {}) } : {}

/**
 * `ledWeapons` captures up to four words before "weapons", with the space after them, which
 * scopeOf trims. With no such words the capture is empty and the change applies to all weapons.
 */
const NAMED = {
  name: String.raw`([\w ]+?)`,
  name2: String.raw`([\w ]+?)`,
  n2: String.raw`(\d+)`,
  ledModels: "(?:models in (?:that unit|it)|that unit['’]s models)",
  ledWeapons: "((?:[\\wÀ-ɏ'’-]+ ){0,4})weapons equipped by models in (?:that unit|it)",
  of: 'characteristics? of',
}
const wording = (pattern: string) => phrasePattern(pattern, NAMED)

/**
 * A row's second function returns undefined to let firstOf try the next row. An empty change is a
 * result too and ends the search.
 */
type Row = [(clause: string) => CapturedTexts | undefined, (found: CapturedTexts) => Change | undefined]

/**
 * Wordings that are recognised even if they contain words such as "each time". Other clauses with these words are
 * skipped.
 */
const BEFORE_SKIPPING: readonly Row[] = [
  [
    wording(
      '<opener>add <n> to the hit roll (?:each time a model in <led> makes an? <kind>attack|for each attack made by a model in <led>)\\.',
    ),
    ({ n, kind }) => withScope({ skill: -Number(n) }, scopeOf(kind)),
  ],
  [
    wording('models in the unit this (?:model|unit) leads have <n><inch> more <name>\\.'),
    ({ n, name }) => {
      // An unknown name makes this undefined, so later rows still get a chance at the clause.
      const statDelta = deltas(UNIT_NAMES, [name], added(n))
      return statDelta && { statDelta }
    },
  ],
  [
    wording(
      '<opener><models> (?:has|have) a save characteristic of <d>\\+ and an? \\d\\+ invulnerable save\\.',
    ),
    ({ d }) => ({ statSet: { Sv: Number(d) } }),
  ],
  [
    wording(
      '<opener>(?:every |each )?models? in <led> (?:have|has) an? <name>(?: characteristic)? of <n>(?:<inch>|\\+)\\.',
    ),
    ({ n, name }) => {
      // The number replaces the characteristic, so it needs no sign rule: "a Leadership
      // characteristic of 6+" gives { Ld: 6 }.
      const statSet = deltas(UNIT_NAMES, [name], () => Number(n))
      return statSet && { statSet }
    },
  ],
]

/**
 * Unlike the rows above, this returns an empty change when no name is usable, which stops the
 * search; readStats then returns no grant.
 */
const units =
  (rule: Rule) =>
  ({ n, name, name2 }: CapturedTexts): Change => {
    const statDelta = deltas(UNIT_NAMES, [name, name2], rule(n))
    return statDelta ? { statDelta } : {}
  }
/**
 * `name2` is undefined for wordings with a single name, and deltas then adds nothing for it.
 */
const weapons =
  (rule: Rule) =>
  ({ n, name, name2, ledWeapons }: CapturedTexts): Change =>
    withScope(deltas(WEAPON_NAMES, [name, name2], rule(n)), scopeOf(ledWeapons))

/**
 * `whose` must contain `<kind>`, because the captured kind becomes the weapon scope. "+1 S" for
 * melee attacks gives { s: 1 } limited to melee weapons.
 */
const attacksHave = (whose: string): Row => [
  phrasePattern(`${whose} have \\+<n> <short>\\s*\\.`, { short: '(A|S|AP|D)' }),
  ({ n, short, kind }) => withScope(deltas(WEAPON_SHORT, [short], improved(n)), scopeOf(kind)),
]

/**
 * The "improve" rows with `<name2>` must stay above their single-name forms. `<name>` can also
 * match "Strength and Attacks" as a whole, which isn't in WEAPON_NAMES, and the clause would then
 * give an empty change.
 */
const AFTER_SKIPPING: readonly Row[] = [
  [
    wording('<opener>improve the <name> and <name2> characteristics of <ledModels> by <n>\\.'),
    units(improved),
  ],
  [wording('<opener>add <n><inch> to the <name> characteristic of <ledModels>\\.'), units(added)],
  [
    wording('<opener>add <n><inch> to the <name> and <name2> characteristics of <ledWeapons>\\.'),
    weapons(added),
  ],
  [wording('<opener>add <n><inch> to the <name> characteristic of <ledWeapons>\\.'), weapons(added)],
  [wording('<opener>improve by <n> the <name> and <name2> <of> <ledWeapons>\\.'), weapons(improved)],
  [wording('<opener>improve the <name> and <name2> <of> <ledWeapons> by <n>\\.'), weapons(improved)],
  [wording('<opener>improve by <n> the <name> characteristic of <ledWeapons>\\.'), weapons(improved)],
  [wording('<opener>improve the <name> characteristic of <ledWeapons> by <n>\\.'), weapons(improved)],
  [wording('<opener><ledWeapons> adds? <n><inch> to the <name> characteristic\\.'), weapons(added)],
  attacksHave('<opener><kind>attacks made by that unit'),
]

const WHETHER = 'whether or not this model leads a unit, '

/** Returns both changes, or neither if one of the characteristics can't be added to. */
const allOrNothing = ({ n, name, n2, name2, kind }: CapturedTexts): Change => {
  const first = deltas(WEAPON_NAMES, [name], added(n))
  // A missing second part counts as an empty success, so the first change stands alone. "Add 1 to
  // the Attacks …, and 2 to the Strength …" gives { a: 1, s: 2 }.
  const second = name2 === undefined ? {} : deltas(WEAPON_NAMES, [name2], added(n2))
  return first && second ? withScope({ ...first, ...second }, scopeOf(kind)) : {}
}

/**
 * A plus sign before a short name means an improvement, hence `improved` and not `added`. A bonus
 * of +1 to hit rolls is stored as a skill change of -1, since a lower skill number hits more
 * often.
 */
const UNIT_RULES: readonly Row[] = [
  [
    phrasePattern('<bullet>this unit has \\+<n><inch> <short>\\s*\\.', { short: '(OC|M|T|W|Ld|Sv)' }),
    ({ n, short }) => ({ statDelta: deltas(UNIT_SHORT, [short], improved(n)) }),
  ],
  attacksHave('<bullet>(?:the )?<kind>attacks (?:made by|of) this unit'),
  [
    wording(
      '<bullet>(?:the )?<kind>attacks (?:made by|of) this unit have \\+<d> to (?:the )?hit rolls?\\s*\\.',
    ),
    ({ d, kind }) => withScope({ skill: -Number(d) }, scopeOf(kind)),
  ],
  [
    wording(
      `${WHETHER}add <n> to the <name> characteristic of <kind>weapons equipped by models in this unit(?:, and <n2> to the <name2> characteristic)?\\s*\\.`,
    ),
    allOrNothing,
  ],
  [
    wording(
      `${WHETHER}the <kind>weapons of this unit['’]s models add <n> to their <name> characteristic(?: and <n2> to their <name2> characteristic)?\\s*\\.`,
    ),
    allOrNothing,
  ],
]

/**
 * Returns the first change that isn't undefined, even an empty one, so the order of the rows
 * decides between wordings that overlap.
 */
function firstOf(rows: readonly Row[], clause: string): Change | undefined {
  for (const [match, change] of rows) {
    const found = match(clause)
    const result = found && change(found)
    if (result) return result
  }
  return undefined
}

/** The changes made by a rule about "this unit". */
const codexStatGrant = (clause: string): Change | undefined => firstOf(UNIT_RULES, clause)

/**
 * These words tie an effect to a moment, a roll or a condition, which a plain change of a
 * characteristic can't express. "If" counts only before white space.
 */
const SKIP = String.raw`until the end of|until the start of|each time|at the start of|at the end of|whenever|if(?=\s)|once per|roll one d6`
const SKIPPED = new RegExp(`\\b(?:${SKIP})\\b`, 'i')
/**
 * Wider than SKIPPED: words such as "while" or "only" in a tail may limit what comes before it.
 */
const TAIL_MATTERS = new RegExp(`\\b(?:${SKIP}|while|only|unless|instead|as long as|within|provided)\\b`, 'i')

/** Rewrites a clause about bodyguard models as one about all models. */
function bodyguardSubject(clause: string): { text: string; bodyguardOnly: boolean } {
  if (!/\bbodyguard models\b/i.test(clause)) return { text: clause, bodyguardOnly: false }
  // Once "bodyguard" is gone, the wordings for models in general match. `bodyguardOnly` preserves
  // the limit that the rewritten text no longer states.
  return {
    text: clause
      .replace(/(weapons equipped by )bodyguard (models in (?:that unit|it)\b)/gi, '$1$2')
      .replace(/(?:\b(?:those|the) )?\bbodyguard models(?: in (?:that unit|it)\b)?/gi, 'models in that unit'),
    bodyguardOnly: true,
  }
}

/** Removes a final ", and …" unless it puts a condition on the text before it. */
function withoutTail(clause: string): string {
  // The tail runs from the first ", and" to the end. The full stop is put back because the
  // wordings require one: "… by 1, and that unit can move." becomes "… by 1."
  const tail = /,\s*and\s(.+)\.$/.exec(clause)
  return tail && !TAIL_MATTERS.test(tail[1] ?? '') ? `${clause.slice(0, tail.index)}.` : clause
}

function readStats(clause: GrantClause, unitRules: boolean): FoundGrant<LeaderStatGrant>[] {
  const { text, bodyguardOnly } = bodyguardSubject(clause.text)
  const working = withoutTail(text)
  // This table comes before the SKIPPED test, which would reject its hit-roll wording for
  // containing "each time".
  let change = firstOf(BEFORE_SKIPPING, working)
  let ofUnit = false
  if (!change && !SKIPPED.test(working)) {
    change = firstOf(AFTER_SKIPPING, working)
    if (!change && unitRules && !clause.conditional) {
      // Uses `text`, not `working`: a unit rule may end in ", and 2 to the Strength
      // characteristic", which withoutTail would cut off, losing the second change.
      change = codexStatGrant(text)
      ofUnit = true
    }
  }
  // Drops empty changes too, which come from wordings that matched but had an unusable name or
  // scope.
  if (!change?.statDelta && !change?.statSet && !change?.weaponDelta) return []
  return [
    {
      ...(clause.leads ? { leads: clause.leads } : {}),
      ...(clause.wholeBattle ? { wholeBattle: true } : {}),
      ...(bodyguardOnly ? { bodyguardOnly: true } : {}),
      ...change,
      ...(ofUnit ? { unitScoped: true } : {}),
    },
  ]
}

export const parsedStatGrants = createGrantReader<LeaderStatGrant>({
  read: readStats,
  skipsEnhancements: true,
})
