/*
 * Makes random but permitted changes to a unit's loadout for tests. It picks a model type, then
 * either changes its count or picks an option and goes through the same editors as the screens'
 * code, for the whole type or for one model.
 */
import type { RandomSource } from '@/platform/testing/courses'
import { applyModelFloors, type EditedUnit, instSharedRoom, setCount } from '@/w40k/lists/loadout/edit'
import { optKey } from '@/w40k/lists/loadout/nameKeys'
import type { UnitComp } from '@/w40k/lists/records'
import { modelLoadoutEditor } from './modelPicks'
import { modelTypeLoadoutEditor } from './typePicks'

/** The loadout after a random tap that the editor allows; undefined if the tap would change nothing. */
export function withRandomTap(unit: EditedUnit, chance: RandomSource): UnitComp | undefined {
  const { composition, size, comp } = unit
  const { singleModel } = composition
  const model = chance.oneOf(composition.models)
  const { name, perModel, weaponGroups } = model
  // The upper bound of below() is exclusive, so the count ranges from 0 to size.
  if (!singleModel && chance.oneIn(3)) return setCount(unit, name, chance.below(size + 1))
  const models = singleModel ? 1 : (comp.counts[name] ?? 0)
  const group = chance.oneOf(weaponGroups)
  const option = group && chance.oneOf(group.options)
  if (!option || !models) return undefined
  if (!singleModel && !perModel) {
    const editor = modelTypeLoadoutEditor(unit, model, group, models)
    const { blocked, min, max } = editor.stateOf(option)
    return blocked ? undefined : editor.set(option, min + chance.below(max - min + 1))
  }

  const index = chance.below(models)
  // A single model keeps its picks under its name; otherwise each model has its own entry, and a
  // missing one counts as empty.
  const picks = (singleModel ? comp.weapons[name] : comp.inst?.[name]?.[index]) ?? {}
  const editor = modelLoadoutEditor(model, picks, (other) =>
    singleModel ? Number.POSITIVE_INFINITY : instSharedRoom(unit, { model: name, index }, optKey(other)),
  )
  const { blocked, kept, steps, min, max } = editor.stateOf(group, option)
  if (blocked || kept) return undefined
  const next = steps
    ? editor.step(group, option, min + chance.below(max - min + 1))
    : editor.tap(group, option)
  if (!next || singleModel) return next && { ...comp, weapons: { [name]: next } }
  // Filled up to the model count, because with() throws if the index lies outside the array.
  const each = Array.from({ length: models }, (_, at) => comp.inst?.[name]?.[at] ?? {})
  return { ...comp, inst: { ...comp.inst, [name]: each.with(index, applyModelFloors(model, picks, next)) } }
}
