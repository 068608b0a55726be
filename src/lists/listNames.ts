import { cutText } from '@/i18n/cutText'
import { tr } from '@/i18n/tr'

/** Maximum length of a list name that the player types. */
export const LIST_NAME_MAX = 60

/**
 * A list's name as events and clubs store it: without NULs and broken emoji. The name of an imported list may be a long
 * title, so it is cut.
 */
export const cleanListName = (name: string): string => cutText(name.replace(/[\0\ud800-\udfff]/gu, ''), 200)

/** A name for a copy of `name` that isn't `taken` yet. */
export function copyName(name: string, taken: readonly string[]): string {
  const first = tr('{name} (copy)', { name })
  if (!taken.includes(first)) return first
  let number = 2
  const numbered = () => tr('{name} (copy {number})', { name, number })
  while (taken.includes(numbered())) number++
  return numbered()
}
