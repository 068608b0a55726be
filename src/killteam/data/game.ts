/*
 * Holds the constants and rule texts of the game, with small pure functions that derive scores,
 * states and labels from them. Kill scoring starts from a table of thresholds: a side's starting
 * number selects a row, the fallen are compared with that row to get a grade, and the grade
 * becomes capped victory points. Weapon rule text is first split into entries, and each entry can
 * then be matched to its explanation by its beginning. Limits on a team's operatives are turned
 * into readable names and ranges. Nothing here keeps state between calls.
 */
import { tr, trk } from '@/i18n/tr'
import type { KTLimit } from './records'

// The fixed numbers and words of a Kill Team game.

export const TURNING_POINTS = 4
/**
 * Each side of a new battle begins with this many; what the ready step adds comes from `cpGain`.
 */
export const STARTING_CP = 2
/** The most victory points that one op scores. */
export const OP_CAP = 6
/**
 * This and the maximum are the smallest and largest keys of `KILL_GRADES`. Change them together
 * with the table: a number allowed by the range but absent from the table would find no row.
 * `usualEnemyCounts` keeps the enemy's starting number in the same range.
 */
export const KILL_GRADE_MIN = 5
export const KILL_GRADE_MAX = 14

/** How many operatives have to fall for each kill grade, by the number that their side started with. */
export const KILL_GRADES: ReadonlyMap<number, readonly number[]> = new Map([
  [5, [1, 2, 3, 4, 5]],
  [6, [1, 2, 4, 5, 6]],
  [7, [1, 3, 4, 6, 7]],
  [8, [2, 3, 5, 6, 8]],
  [9, [2, 4, 5, 7, 9]],
  [10, [2, 4, 6, 8, 10]],
  [11, [2, 4, 7, 9, 11]],
  [12, [2, 5, 7, 10, 12]],
  [13, [3, 5, 8, 10, 13]],
  [14, [3, 6, 8, 11, 14]],
])

/**
 * A battle side stores points under `crit` and `tac` only. Points for `kill` are worked out from
 * kill grades by `killOpVp`.
 */
export const KT_OPS = [
  {
    id: 'crit',
    name: trk('Crit Op'),
    text: trk('Mission actions and objective markers: the mission you play says how.'),
  },
  {
    id: 'kill',
    name: trk('Kill Op'),
    text: trk('Enemy operatives incapacitated, counted in kill grades.'),
  },
  {
    id: 'tac',
    name: trk('Tac Op'),
    text: trk('The one you chose in secret from your team’s archetypes.'),
  },
] as const

/**
 * `as const` keeps the ids as literal types instead of plain strings. A new battle gives every
 * operative the `conceal` order.
 */
export const KT_ORDERS = [
  { id: 'engage', name: trk('Engage'), text: trk('Acts as normal and can counteract.') },
  {
    id: 'conceal',
    name: trk('Conceal'),
    text: trk('Cannot Shoot, Charge or counteract, and cannot be targeted while in cover.'),
  },
] as const

/**
 * `ap` is the cost in action points. The texts also carry the restrictions on combining actions;
 * no code here enforces them.
 */
export const UNIVERSAL_ACTIONS = [
  {
    name: trk('Reposition'),
    ap: 1,
    text: trk(
      'Move up to its Move. Not while an enemy is within its control range, nor with Fall Back or Charge.',
    ),
  },
  {
    name: trk('Dash'),
    ap: 1,
    text: trk(
      'Move up to 3" without climbing. Not while an enemy is within its control range, nor with Charge.',
    ),
  },
  {
    name: trk('Fall Back'),
    ap: 2,
    text: trk(
      'Move up to its Move out of an enemy’s control range. Only with an enemy within it, and not with Reposition or Charge.',
    ),
  },
  {
    name: trk('Charge'),
    ap: 1,
    text: trk(
      'Move up to its Move plus 2" and end within an enemy’s control range. Engage order only; not with Reposition, Dash or Fall Back.',
    ),
  },
  {
    name: trk('Pick Up Marker'),
    ap: 1,
    text: trk('Take a marker it controls. Not near an enemy, nor while it carries one.'),
  },
  {
    name: trk('Place Marker'),
    ap: 1,
    text: trk('Put down a marker it carries, within its control range.'),
  },
  {
    name: trk('Shoot'),
    ap: 1,
    text: trk('Fire a ranged weapon. Not on a Conceal order, nor with an enemy within its control range.'),
  },
  {
    name: trk('Fight'),
    ap: 1,
    text: trk('Attack an enemy within its control range, which strikes back.'),
  },
] as const

export interface KTWeaponRule {
  /** As datacards print it, with x for the number. */
  name: string
  /**
   * What an entry has to begin with, ignoring case, to count as this rule. It leaves out the x,
   * and it can cover variants: `Piercing` also matches "Piercing Crits 1", which is why that text
   * explains both.
   */
  prefix: string
  text: string
}

/**
 * `weaponRuleOf` takes the first match in this order. No prefix is currently the beginning of
 * another; if a new one were, the longer prefix would have to come first to be found at all.
 */
export const WEAPON_RULES: readonly KTWeaponRule[] = [
  {
    name: 'Accurate x',
    prefix: 'Accurate',
    text: trk(
      'Up to x attack dice count as normal successes and aren’t rolled. Several Accurate rules together count as Accurate 2.',
    ),
  },
  { name: 'Balanced', prefix: 'Balanced', text: trk('Re-roll one attack dice.') },
  {
    name: 'Blast x',
    prefix: 'Blast',
    text: trk(
      'After the target, everyone within x of it whom it can see is attacked too, friends as well, whatever their order. They have cover and are obscured if the target was.',
    ),
  },
  {
    name: 'Brutal',
    prefix: 'Brutal',
    text: trk('Only a critical success blocks its strikes.'),
  },
  {
    name: 'Ceaseless',
    prefix: 'Ceaseless',
    text: trk('Pick one result and re-roll every attack dice that shows it.'),
  },
  {
    name: 'Devastating x',
    prefix: 'Devastating',
    text: trk(
      'Every critical success that you keep deals x damage at once, and still counts later. With a distance in front, everyone that close to the target and visible to it takes that damage too.',
    ),
  },
  {
    name: 'Heavy',
    prefix: 'Heavy',
    text: trk(
      'No moving and firing it in the same activation or counteraction. A move named in brackets is the only one allowed. Guard stays possible.',
    ),
  },
  {
    name: 'Hot',
    prefix: 'Hot',
    text: trk(
      'Roll a D6 after each action with it. Below the weapon’s Hit, the user takes twice the result as damage.',
    ),
  },
  {
    name: 'Lethal x+',
    prefix: 'Lethal',
    text: trk('Attack dice of x+ are critical successes.'),
  },
  {
    name: 'Limited x',
    prefix: 'Limited',
    text: trk('Uses per battle: x, then it is gone. One action is one use, however many it hits.'),
  },
  {
    name: 'Piercing x',
    prefix: 'Piercing',
    text: trk(
      'The target rolls x fewer defence dice. With Piercing Crits that needs at least one critical success.',
    ),
  },
  {
    name: 'Punishing',
    prefix: 'Punishing',
    text: trk('With a critical success, one failed dice becomes a normal success.'),
  },
  { name: 'Range x', prefix: 'Range', text: trk('Reaches targets within x.') },
  { name: 'Relentless', prefix: 'Relentless', text: trk('Re-roll as many attack dice as you like.') },
  {
    name: 'Rending',
    prefix: 'Rending',
    text: trk('With a critical success, one normal success becomes critical as well.'),
  },
  {
    name: 'Saturate',
    prefix: 'Saturate',
    text: trk('Cover gives the target no save.'),
  },
  {
    name: 'Seek',
    prefix: 'Seek',
    text: trk(
      'Cover doesn’t keep anyone from being picked as the target, though it still gives its save. Seek Light looks past Light terrain only.',
    ),
  },
  {
    name: 'Severe',
    prefix: 'Severe',
    text: trk(
      'Without a critical success, one normal success becomes critical. Devastating and Piercing Crits then work, Punishing and Rending don’t.',
    ),
  },
  {
    name: 'Shock',
    prefix: 'Shock',
    text: trk(
      'Your first critical strike in a fight also removes one of the opponent’s unused successes: a normal one if there is any.',
    ),
  },
  {
    name: 'Silent',
    prefix: 'Silent',
    text: trk('Can be fired on a Conceal order.'),
  },
  {
    name: 'Stun',
    prefix: 'Stun',
    text: trk('With a critical success, the target has 1 APL less until its next activation is over.'),
  },
  {
    name: 'Torrent x',
    prefix: 'Torrent',
    text: trk('Also attacks any other valid targets within x of the first one, each with its own roll.'),
  },
]

/** The command points that a side gains in the ready step. */
export const cpGain = (turningPoint: number, hasInitiative: boolean): number =>
  turningPoint <= 1 || hasInitiative ? 1 : 2

/**
 * True from the first lost wound, and still true at 0 wounds, unlike `isInjured`.
 */
export const isWounded = (wounds: number, start: number): boolean => wounds < start

/**
 * Exactly half isn't injured: 8 of 16 is false, while 7 of 15 is true because half is 7.5. The
 * number isn't rounded first. A fallen operative, with 0 wounds, doesn't count as injured.
 */
export const isInjured = (wounds: number, start: number): boolean => wounds > 0 && wounds < start / 2

/**
 * Both bounds are included, and `least` must not exceed `most`.
 */
const clamp = (value: number, least: number, most: number): number => Math.min(most, Math.max(least, value))

/**
 * Returns the thresholds for grades 1 to 5 in ascending order. Map keys are whole numbers, so the
 * count is rounded before it is limited to the table: 3 uses the row for 5, and 20 the row for 14.
 */
export function killGradeRow(operatives: number): readonly number[] {
  // The empty row is for a count that matches no key, such as NaN. The grade is then 0 and there
  // is no next grade.
  return KILL_GRADES.get(clamp(Math.round(operatives), KILL_GRADE_MIN, KILL_GRADE_MAX)) ?? []
}

/**
 * The grade is the number of thresholds reached. With 10 starting operatives the row is 2, 4, 6,
 * 8, 10, so 7 fallen reach three of them: grade 3.
 */
export const killGrade = (fallen: number, started: number): number =>
  killGradeRow(started).filter((threshold) => fallen >= threshold).length

/** How many more operatives have to fall for the next kill grade. */
export function toNextGrade(fallen: number, started: number): number | undefined {
  // Finding the nearest threshold relies on the rows being in ascending order. With 5 of 10 fallen
  // it is 6, so one more is needed.
  const next = killGradeRow(started).find((threshold) => threshold > fallen)
  // Undefined, not 0, marks that the highest grade is already reached.
  return next === undefined ? undefined : next - fallen
}

/**
 * Negative points become 0 and anything above `OP_CAP` becomes `OP_CAP`.
 */
export const capOp = (points: number): number => clamp(points, 0, OP_CAP)

/**
 * `own` and `theirs` are kill grades, and a grade is worth its own number of points. The extra
 * point needs `final` and a strictly higher grade, so a tie gives it to neither side. Grade 5
 * against 3 scores 5 during the battle and 6 at its end.
 */
export const killOpVp = (own: number, theirs: number, final: boolean): number =>
  capOp(own + (final && own > theirs ? 1 : 0))

/**
 * Half of the op's points, rounded up. Capping comes first, so the bonus is at most 3: 5 points
 * give 3, and 9 count as 6 and also give 3.
 */
export const primaryBonus = (points: number): number => Math.ceil(capOp(points) / 2)

/** Finds the explanation of a weapon rule such as `1" Devastating 3` or "Seek Light". */
export function weaponRuleOf(entry: string): KTWeaponRule | undefined {
  // A distance in front, as in `1" Devastating 3`, would hide the rule's name from the comparison
  // with the prefixes, so it is cut off first.
  const plain = entry
    .replace(/^\s*\d+"\s*/, '')
    .trim()
    .toLowerCase()
  // Comparing only the beginning ignores whatever follows the name, such as a number or "(Dash
  // only)". An unknown rule gives undefined.
  return WEAPON_RULES.find(({ prefix }) => plain.startsWith(prefix.toLowerCase()))
}

/**
 * Asterisks go first, then one closing apostrophe, so that "Wreathed'" becomes "Wreathed". Empty
 * pieces and a lone "-" are dropped, so text without rules gives an empty list. Names aren't
 * checked against `WEAPON_RULES`.
 */
export const weaponRuleEntries = (text: string): string[] =>
  text
    .split(',')
    .map((piece) => piece.replaceAll('*', '').trim().replace(/['’]$/, '').trim())
    .filter((entry) => entry && entry !== '-')

/**
 * Keys are written without a closing colon, because `limitName` removes it before the lookup.
 */
const LIMIT_NAMES: ReadonlyMap<string, string> = new Map([
  ['Leader', trk('Leader')],
  ['Operative', trk('Operatives')],
  ['Three of', trk('Three more')],
  ['Four of', trk('Four more')],
  ['Up to Four', trk('Up to four more')],
  ['Seven of', trk('Specialists')],
  ['Gunner or Sharpshooter', trk('Gunners and Sharpshooters')],
  ['Requisitioned Operatives', trk('Requisitioned')],
  ['Inquisitorial Agent', trk('Inquisitorial Agents')],
])

/**
 * A category without an entry in `LIMIT_NAMES` is shown under its own name, less the colon, and
 * doesn't pass through `tr`.
 */
export function limitName(category: string): string {
  const name = category.replace(/:$/, '')
  const shown = LIMIT_NAMES.get(name)
  return shown ? tr(shown) : name
}

/**
 * The bounds are compared with undefined rather than tested for truth, so 0 is a real limit: a
 * maximum of 0 reads "up to 0".
 */
export function limitWords({ min, max }: Pick<KTLimit, 'min' | 'max'>): string {
  if (min !== undefined && max !== undefined) {
    // Equal bounds shrink to a single number: 5 and 5 give "5", 7 and 10 give "7 to 10".
    return min === max ? String(min) : tr('{a} to {b}', { a: min, b: max })
  }
  if (max !== undefined) return tr('up to {n}', { n: max })
  // Without either bound the result is an empty string.
  return min === undefined ? '' : tr('at least {n}', { n: min })
}
