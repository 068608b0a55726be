import { norm } from '@/basics/names'
import type { DatasheetAbility } from '@/w40k/data/records'
import { FNP_NAME, INVULN_NAME, SAVE_QUALIFIER } from '@/w40k/lists/stats/saves'
import type { ExtraRow } from '../ruleScopes'
import { ABILITY_BANDS, type AbilityRow, type AbilityRowGroup } from './records'

// Puts the rows of a sheet in the order in which players look for them.

type Innate = Pick<DatasheetAbility, 'name' | 'description' | 'section'>

/** An ability of all Towering units, whether or not their card prints it. */
export const PLUNGING_FIRE: Innate = {
  name: 'Plunging Fire',
  description:
    'While a visible enemy unit is within 12" with one or more of its models on ground level, each ranged attack a model in this unit makes against it improves the Ballistic Skill of that attack by 1.',
}

/**
 * Makes a test for these names, with or without a value: "scouts" also matches `Scouts 6"`, and "damaged" matches
 * "Damaged: 1-5 wounds remaining".
 */
const matchAny =
  (...names: string[]) =>
  (name: string): boolean => {
    const own = norm(name)
    return names.some(
      (entry) => own === entry || (own.startsWith(entry) && /^[:\s]+d?\d/.test(own.slice(entry.length))),
    )
  }

const IMPORTANT = [
  'scouts',
  'infiltrators',
  'lone operative',
  'stealth',
  'fights first',
  'firing deck',
  'deep strike',
  'hover',
]
const isImportant = matchAny(...IMPORTANT)
const isCore = matchAny('leader', 'support', 'deadly demise', 'damaged')
const isDefensive = (name: string) => INVULN_NAME.test(name) || FNP_NAME.test(name)

/** Whether players know what the ability does from its name. */
export const isWellKnownCoreAbility = matchAny(...IMPORTANT, 'deadly demise', 'plunging fire')

type Standing = 'plain' | 'important' | 'defensive' | 'core'

function standingOf(name: string): Standing {
  if (isDefensive(name)) return 'defensive'
  if (isImportant(name)) return 'important'
  return isCore(name) ? 'core' : 'plain'
}

/** Lower is better. A conditional save ranks just after an unconditional one of the same value. */
const saveValue = ({ name, description }: Pick<Innate, 'name' | 'description'>): number =>
  Number(/(\d)\+/.exec(`${name} ${description}`)?.[1] ?? 9) + (SAVE_QUALIFIER.test(description) ? 0.5 : 0)

/** Invulnerable saves before Feel No Pain, the best first. */
const defensiveRank = (row: AbilityRow): number => (FNP_NAME.test(row.name) ? 10 : 0) + saveValue(row)

/** Drops duplicate rows. A choice made in the battle replaces the rule that offers it. */
function withoutDoubles(extras: readonly ExtraRow[]): ExtraRow[] {
  const rows = new Map<string, ExtraRow>()
  for (const row of extras) {
    const key = norm(row.name)
    const first = rows.get(key)
    if (!first || (row.kind === 'Active' && first.kind !== 'Active')) rows.set(key, row)
  }
  return [...rows.values()]
}

interface Gathered {
  innate: readonly Innate[]
  extras?: readonly ExtraRow[]
  towering?: boolean
}

export function orderedAbilityRows({ innate, extras = [], towering = false }: Gathered): AbilityRow[] {
  const printed = new Map(innate.map((ability) => [norm(ability.name), ability]))
  const own: Record<Standing, Innate[]> = { plain: [], important: [], defensive: [], core: [] }
  for (const ability of innate) own[standingOf(ability.name)].push(ability)
  if (towering && !printed.has(norm(PLUNGING_FIRE.name))) own.important.push(PLUNGING_FIRE)

  const added: Record<Standing, ExtraRow[]> = { plain: [], important: [], defensive: [], core: [] }
  for (const row of withoutDoubles(extras)) {
    const standing = standingOf(row.name)
    const same = standing === 'plain' ? undefined : printed.get(norm(row.name))
    const better = standing === 'defensive' && same && saveValue(row) < saveValue(same)
    if (!same || better) added[standing].push(row)
  }

  const innateRows = (prefix: string, band: AbilityRowGroup, abilities: readonly Innate[]): AbilityRow[] =>
    abilities.map(({ name, description, section }, index) => ({
      key: `${prefix}-${name}-${index}`,
      name,
      description,
      ...(section && { tag: section }),
      band,
    }))
  const extraRows = (band: AbilityRowGroup, rows: readonly ExtraRow[]): AbilityRow[] =>
    rows.map(({ name, description, kind, modelsOnly }) => ({
      key: `x-${kind}-${name}`,
      name,
      description,
      ...(kind && { tag: kind }),
      ...(modelsOnly && { modelsOnly }),
      band,
    }))
  const ofKind = (...kinds: ExtraRow['kind'][]) => added.plain.filter((row) => kinds.includes(row.kind))

  return [
    ...innateRows('u', 'own', own.plain),
    ...innateRows('imp', 'own', own.important),
    ...extraRows('own', added.important),
    ...[...innateRows('def', 'own', own.defensive), ...extraRows('own', added.defensive)].sort(
      (a, b) => defensiveRank(a) - defensiveRank(b),
    ),
    ...extraRows('own', ofKind('Enhancement')),
    ...extraRows('rules', ofKind('Army')),
    ...extraRows('rules', ofKind('Active')),
    ...extraRows('rules', ofKind('Detachment')),
    ...extraRows('rules', ofKind('Wargear', 'Leader', 'Upgrade', 'Crusade', '')),
    ...innateRows('core', 'core', own.core),
    ...extraRows('core', added.core),
  ]
}

export const byAbilityBand = <Row extends { band?: AbilityRowGroup }>(rows: readonly Row[]): Row[] =>
  ABILITY_BANDS.flatMap((band) => rows.filter((row) => (row.band ?? 'own') === band))

/** Whether the row is a special rule of the datasheet itself, not a core ability or a save. */
export const isOwnRuleRow = (row: Pick<AbilityRow, 'key'>): boolean => row.key.startsWith('u-')
