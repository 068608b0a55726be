import { distinctBy } from '@/basics/grouping'
import { tr } from '@/i18n/tr'
import type { HH3Data, HH3RitePackage, HH3Unit } from '../data/records'
import { bundleFor } from './reactions'
import type { HH3UnitCondition } from './records'
import { applyStatus } from './statuses'
import { CHAMPION_TYPES, hasAnyType, modelsOf, statOfEachModel } from './unitModels'

/** The models that may fight a challenge. */
export const championModels = (unit: HH3Unit): string[] =>
  modelsOf(unit)
    .filter((model) => hasAnyType(model, CHAMPION_TYPES))
    .map(({ name }) => name)

export function challengeRefusal(unit: HH3Unit, condition: HH3UnitCondition): string | undefined {
  if (condition.destroyed) return tr('removed as a casualty')
  if (!condition.lockedInCombat) return tr('not locked in combat')
  if (condition.statuses.includes('routed')) return tr('a Routed unit cannot fight a challenge')
  if (!championModels(unit).length) return tr('no Paragon, Command or Champion model')
}

export const refuseChallenge = (condition: HH3UnitCondition, vehicle = false): HH3UnitCondition =>
  applyStatus(condition, 'disgraced', vehicle)

/** The Leadership for a unit's panic check: that of most of its models, or of a better leader. */
export function panicCheckTarget(unit: HH3Unit, modifier = 0): number {
  const values = statOfEachModel(unit, 'LD')
  const countOf = (ld: number) =>
    values.reduce(
      (total, { model, value }) => (value === ld ? total + Math.max(1, model.min ?? 1) : total),
      0,
    )
  const [most = 7] = values.map(({ value }) => value).sort((a, b) => countOf(b) - countOf(a) || b - a)
  const leaders = values.filter(({ model }) => hasAnyType(model, ['Command', 'Sergeant']))
  return Math.max(most, ...leaders.map(({ value }) => value)) - Math.max(0, modifier)
}

export interface HH3Gambit {
  name: string
  effect: string
  via: 'core' | 'character' | 'legion' | 'discipline'
}

export function gambitsFor(
  data: HH3Data,
  unit: HH3Unit,
  gifts: ReadonlySet<string>,
  legion?: string,
  rite?: HH3RitePackage,
): HH3Gambit[] {
  const ofRite = bundleFor(data.battle, legion, rite)?.gambit
  const core = data.battle?.challenge?.coreGambits ?? []
  const granted = (data.battle?.gambits ?? []).flatMap((gambit): HH3Gambit[] => {
    const { name, effect } = gambit
    if (gambit.unit === unit.name) return [{ name, effect, via: 'character' }]
    if (name === ofRite || (legion && gambit.legion === legion)) return [{ name, effect, via: 'legion' }]
    if (gambit.discipline && gifts.has(gambit.discipline)) return [{ name, effect, via: 'discipline' }]
    return []
  })
  return [
    ...core.map(({ name, effect }): HH3Gambit => ({ name, effect, via: 'core' })),
    ...distinctBy(granted, ({ name }) => name),
  ]
}
