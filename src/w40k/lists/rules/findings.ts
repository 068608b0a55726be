import { tg } from '@/i18n/content'
import type { ValidationIssue } from '../records'

/** The subject of an issue. If it concerns one unit, its kind and that unit's uid. */
type Subject = string | readonly [kind: string, uid: string]

const finding =
  (severity: ValidationIssue['severity']) =>
  (about: Subject, message: string, detail?: string): ValidationIssue => ({
    id: typeof about === 'string' ? about : about.join('-'),
    severity,
    message,
    ...(detail !== undefined && { detail }),
    ...(typeof about !== 'string' && { uid: about[1] }),
  })

/** Makes an issue that keeps the list from being legal. */
export const error = finding('error')

/** Makes an issue that is worth a look, although the list is legal. */
export const warning = finding('warning')

export const once = <T>(values: Iterable<T>): T[] => [...new Set(values)]

/** Game names in the language of the data. */
export const shown = (names: readonly string[], separator = ', '): string => names.map(tg).join(separator)
