import { memoize } from '@/basics/memoize'
import type { HH3Model, HH3Unit, HH3UnitOrSubUnit } from '../data/records'
import { isSameIgnoringCase } from './names'
import type { HH3Fill } from './records'

/** A type such as "Infantry (Sergeant, Heavy)", split into its parts. */
export interface TypeLine {
  type: string
  subTypes: readonly string[]
}

const beforeBracket = (text: string) => text.split('(', 1)[0]!.trim()

export function typeLineOf(text: string): TypeLine {
  const inside = /\(([^)]*)\)/.exec(text)?.[1] ?? ''
  return {
    type: beforeBracket(text),
    subTypes: inside
      .split(',')
      .map((part) => part.trim())
      .filter(Boolean),
  }
}

export const modelTypeLine = memoize(
  ({ statline, vehicle = {}, blocks: [part] = [] }: HH3Model): TypeLine =>
    typeLineOf(statline?.Type ?? vehicle.Type ?? part?.cells.Type ?? ''),
)

/** All models of a unit, including those of its sub-units. */
export const allModels = (unit: HH3UnitOrSubUnit): HH3Model[] => [
  ...unit.models,
  ...(unit.subUnits ?? []).flatMap((sub) => sub.models),
]

interface Traits {
  rules: ReadonlySet<string>
  types: readonly string[]
  subTypes: ReadonlySet<string>
  paragon: boolean
}

const traitsOf = memoize((unit: HH3Unit): Traits => {
  const models = allModels(unit)
  const lines = models.map(modelTypeLine)
  return {
    rules: new Set(unit.rules.map((rule) => beforeBracket(rule.name).toLowerCase())),
    types: lines.map((line) => line.type.toLowerCase()),
    subTypes: new Set(lines.flatMap((line) => line.subTypes.map((part) => part.toLowerCase()))),
    paragon: models.some((model) => typeLineOf(model.statline?.Type ?? '').type === 'Paragon'),
  }
})

/** Whether the unit has this printed rule, whatever the rule's value. */
export const unitHasRule = (unit: HH3Unit, name: string): boolean =>
  traitsOf(unit).rules.has(name.toLowerCase())

export const unitHasModelType = (unit: HH3Unit, type: string): boolean =>
  traitsOf(unit).types.includes(type.toLowerCase())

export function unitIsAllModelType(unit: HH3Unit, type: string): boolean {
  const { types } = traitsOf(unit)
  return types.length > 0 && types.every((own) => own === type.toLowerCase())
}

/** Counts kinds of models, not the models fielded. */
export const unitModelCount = (unit: HH3Unit): number => traitsOf(unit).types.length

export const unitHasSubType = (unit: HH3Unit, subType: string): boolean =>
  traitsOf(unit).subTypes.has(subType.toLowerCase())

export const isUnique = (unit: HH3Unit): boolean => unitHasSubType(unit, 'Unique')

export const hasParagonModel = (unit: HH3Unit): boolean => traitsOf(unit).paragon

/** Whether an option or upgrade of this name is taken. */
export function fillHasOption({ config }: HH3Fill, name: string): boolean {
  const picked = Object.values(config?.choices ?? {}).some((picks) =>
    Object.entries(picks).some(([option, count]) => count > 0 && isSameIgnoringCase(option, name)),
  )
  return picked || Object.keys(config?.upgrades ?? {}).some((upgrade) => isSameIgnoringCase(upgrade, name))
}

/** Whether the unit has the role. "Prime Troops" also counts as "Troops". */
export const unitFitsRole = (unit: HH3Unit, role: string): boolean =>
  unit.roles.includes(role) || unit.roles.includes(`Prime ${role}`)
