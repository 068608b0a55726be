import { cutText } from '@/i18n/cutText'
import { tr } from '@/i18n/tr'

/** How much of a list's name a player can type. */
export const LIST_NAME_MAX = 60

/**
 * A list's name as events and clubs keep it: without NULs and halves of an emoji. That of an imported one may be a whole
 * title.
 */
export const cleanListName = (name: string): string => cutText(name.replace(/[\0\ud800-\udfff]/gu, ''), 200)

/** The name for a copy of `name` that none of the `taken` names equals. */
export function copyName(name: string, taken: readonly string[]): string {
  const first = tr('{name} (copy)', { name })
  if (!taken.includes(first)) return first
  let number = 2
  const numbered = () => tr('{name} (copy {number})', { name, number })
  while (taken.includes(numbered())) number++
  return numbered()
}
