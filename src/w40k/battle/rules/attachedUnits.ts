import { chainFrom, groupBy } from '@/basics/grouping'
import { tg } from '@/i18n/content'
import type { ForceUnit } from '../force'

type Attachable = Pick<ForceUnit, 'list' | 'uid' | 'name' | 'leads'>

const keyOf = (list: string | undefined, id: string) => `${list ?? ''}::${id}`

/** Groups each unit with its leaders, including leaders of its leaders. The led unit comes last. */
export function attachedUnits<U extends Attachable>(units: readonly U[]): U[][] {
  const ownKey = ({ list, uid, name }: U) => keyOf(list, uid || name)
  const known = new Map(units.map((unit) => [ownKey(unit), unit]))
  const ledBy = ({ list, leads }: U) => (leads ? known.get(keyOf(list, leads)) : undefined)
  const hostKey = (unit: U) => ownKey(chainFrom(unit, ledBy).at(-1)!)
  return [...groupBy(units, hostKey)].map(([host, group]) => [
    ...group.filter((unit) => ownKey(unit) !== host),
    ...group.filter((unit) => ownKey(unit) === host),
  ])
}

/** Names of the attached units, such as "Captain + Intercessor Squad". */
export const attachedLabel = (units: readonly Attachable[]): string =>
  units.map(({ name }) => tg(name)).join(' + ')
