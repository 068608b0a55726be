import { tr } from '@/i18n/tr'
import type { CrucibleGroupView } from '@/w40k/lists/crucible/groupView'
import type { PickMap } from '@/w40k/lists/records'

/** The group in which an option stands, at whatever depth. */
function groupOf(groups: readonly CrucibleGroupView[], option: string): CrucibleGroupView | undefined {
  for (const group of groups) {
    const found = group.options.some(({ node }) => node.key === option)
      ? group
      : groupOf(group.groups, option)
    if (found) return found
  }
  return undefined
}

/** Where only one option may stand, a new one takes the place of the old. */
export function pickOption(
  picks: PickMap,
  groups: readonly CrucibleGroupView[],
  option: string,
  count: number,
): PickMap {
  const next = new Map(Object.entries(picks))
  const group = groupOf(groups, option)
  if (count > 0 && group?.max === 1) for (const { node } of group.options) next.delete(node.key)
  if (count > 0) next.set(option, count)
  else next.delete(option)
  return Object.fromEntries(next)
}

export function limitText({ min, max }: Pick<CrucibleGroupView, 'min' | 'max'>): string {
  if (min === max) return tr('choose {min}', { min })
  if (!Number.isFinite(max)) return min > 0 ? tr('at least {min}', { min }) : ''
  return min > 0 ? tr('choose {min} to {max}', { min, max }) : tr('up to {max}', { max })
}

/** The catalogues write it in several ways. */
export const groupTitle = (name: string): string =>
  name.replace(/\babil(?:iti|it|ti)es\b/gi, 'Abilities').replace(/^Ability$/, 'Abilities')

export const isShort = ({ min, count }: Pick<CrucibleGroupView, 'min' | 'count'>): boolean => count < min
