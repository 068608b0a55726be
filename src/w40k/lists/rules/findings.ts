import { tg } from '@/i18n/content'
import type { ValidationIssue } from '../records'

const finding =
  (severity: ValidationIssue['severity']) =>
  (id: string, message: string, detail?: string): ValidationIssue => ({
    id,
    severity,
    message,
    ...(detail !== undefined && { detail }),
  })

/** The list is not legal. */
export const error = finding('error')

/** The list is legal, but worth a look. */
export const warning = finding('warning')

export const once = <T>(values: Iterable<T>): T[] => [...new Set(values)]

/** Game names in the language of the data. */
export const shown = (names: readonly string[], separator = ', '): string => names.map(tg).join(separator)
