import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { HH3Data, HH3OptionGroup, HH3Unit } from '@/hh3/data/records'
import { addDetachment } from '@/hh3/lists/detachments'
import { newHH3Roster, withDetachment } from '@/hh3/lists/force'
import { groupKeyOf } from '@/hh3/lists/optionGroups'
import type { HH3Fill, HH3Roster } from '@/hh3/lists/records'
import { testForce, withUnits } from '@/hh3/testing/forces'

export const readServedFile = (file: string) =>
  readFileSync(join(import.meta.dirname, '../../../../server/files/data', file), 'utf8')

/** The pack that the app downloads. */
export const data: HH3Data = JSON.parse(readServedFile('hh3.json'))
export const units = data.factions.flatMap((faction) => faction.units)
export const unit = (name: string): HH3Unit => units.find((each) => each.name === name)!

/** A Loyalist force of this list, with the list's own primary detachment. */
export const emptyForceOf = (legion: string): HH3Roster =>
  newHH3Roster(data, { name: 'Test', legion, allegiance: 'loyalist' })

/** Changes the unit in a slot. */
export const withChangedSlotFill = (
  force: HH3Roster,
  key: string,
  slotKey: string,
  fields: Partial<HH3Fill>,
): HH3Roster =>
  withDetachment(force, key, (detachment) => ({
    ...detachment,
    fills: detachment.fills.map((fill) => (fill.slotKey === slotKey ? { ...fill, ...fields } : fill)),
  }))

/** An army of Ultramarines with an allied detachment of another list, led by one of that list's officers. */
export const ultramarinesWithAllies = (legion: string, leader: string): HH3Roster =>
  withUnits(
    addDetachment(data, emptyForceOf('ultramarines'), 'allied', { legion }),
    { 'allied-1/Command#0': leader },
    data,
  )

/** A force with its usual two detachments and those with the ids in `added`, and with units in their slots. */
export function forceWith(
  fields: Partial<HH3Roster>,
  added: string[],
  fielded: Record<string, string>,
): HH3Roster {
  const force = testForce(fields, data)
  const more = added.map((defId) => ({ key: defId, defId, fills: [] }))
  return withUnits({ ...force, detachments: [...force.detachments, ...more] }, fielded, data)
}

/** The key of a model's group that contains an option. */
export function groupKeyOffering({ models }: HH3Unit, modelName: string, option: string): string {
  const groups = models.find(({ name }) => name === modelName)!.weaponGroups!
  const offers = ({ gateUnresolved, options }: HH3OptionGroup) =>
    !gateUnresolved && options.some(({ name }) => name === option)
  return groupKeyOf(modelName, groups.findIndex(offers))
}
