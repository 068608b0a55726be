import { tr } from '@/i18n/tr'
import type { CrucibleGroupView } from '@/w40k/lists/crucible/groupView'
import type { PickMap } from '@/w40k/lists/records'

const optionsIn = ({ options, groups }: CrucibleGroupView): string[] => [
  ...options.map(({ node }) => node.key),
  ...groups.flatMap(optionsIn),
]

/** The outermost group that contains the option and allows only one choice. */
function singleGroupOf(groups: readonly CrucibleGroupView[], option: string): CrucibleGroupView | undefined {
  const around = groups.find((group) => optionsIn(group).includes(option))
  return around && (around.max === 1 ? around : singleGroupOf(around.groups, option))
}

/** Sets the count of an option. It replaces any other choice if its group allows only one. */
export function pickOption(
  picks: PickMap,
  groups: readonly CrucibleGroupView[],
  option: string,
  count: number,
): PickMap {
  const next = new Map(Object.entries(picks))
  const single = count > 0 && singleGroupOf(groups, option)
  if (single) for (const other of optionsIn(single)) next.delete(other)
  if (count > 0) next.set(option, count)
  else next.delete(option)
  return Object.fromEntries(next)
}

export function choiceLimitText({ min, max }: Pick<CrucibleGroupView, 'min' | 'max'>): string {
  if (min === max) return tr('choose {min}', { min })
  if (!Number.isFinite(max)) return min > 0 ? tr('at least {min}', { min }) : ''
  return min > 0 ? tr('choose {min} to {max}', { min, max }) : tr('up to {max}', { max })
}

/** Corrects the spellings of "Abilities" that the catalogues use. */
export const optionGroupTitle = (name: string): string =>
  name.replace(/\babil(?:iti|it|ti)es\b/gi, 'Abilities').replace(/^Ability$/, 'Abilities')

export const isBelowMinimum = ({ min, count }: Pick<CrucibleGroupView, 'min' | 'count'>): boolean =>
  count < min
