import { tg } from '@/i18n/content'
import type { ValidationIssue } from '../records'

/** The id of an issue, or its kind and the uid of the unit that it is about. */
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

/** Creates a warning: the list is legal, but this is worth a look. */
export const warning = finding('warning')

export const unique = <T>(values: Iterable<T>): T[] => [...new Set(values)]

/** Joins names from the game, translated into the language of the game data. */
export const joinNames = (names: readonly string[], separator = ', '): string => names.map(tg).join(separator)
