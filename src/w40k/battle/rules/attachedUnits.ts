import { groupBy } from '@/basics/grouping'
import { tg } from '@/i18n/content'
import type { ForceUnit } from '../force'

type Attachable = Pick<ForceUnit, 'list' | 'uid' | 'name' | 'leads'>

const keyOf = (list: string | undefined, id: string) => `${list ?? ''}::${id}`

/**
 * The squad that a unit stands with: a bodyguard can go with a leader who leads another unit. Units that lead each other
 * end the walk too.
 */
export function lastLed<U>(unit: U, ledBy: (unit: U) => U | undefined): U {
  const met = new Set([unit])
  let last = unit
  for (let led = ledBy(last); led !== undefined && !met.has(led); led = ledBy(last)) {
    met.add(led)
    last = led
  }
  return last
}

/** Units with those that lead them; the led unit stands last. */
export function attachedUnits<U extends Attachable>(units: readonly U[]): U[][] {
  const ownKey = ({ list, uid, name }: U) => keyOf(list, uid || name)
  const known = new Map(units.map((unit) => [ownKey(unit), unit]))
  const ledBy = ({ list, leads }: U) => (leads ? known.get(keyOf(list, leads)) : undefined)
  return [...groupBy(units, (unit) => ownKey(lastLed(unit, ledBy)))].map(([host, group]) => [
    ...group.filter((unit) => ownKey(unit) !== host),
    ...group.filter((unit) => ownKey(unit) === host),
  ])
}

/** "Captain + Intercessor Squad" */
export const attachedLabel = (units: readonly Attachable[]): string =>
  units.map(({ name }) => tg(name)).join(' + ')
