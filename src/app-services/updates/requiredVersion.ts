import { asRecord } from '@/basics/readers'

/** For each phone system, the lowest version of the installed app that still gets updates. */
export interface RequiredVersions {
  ios: string
  android: string
}

const VERSION = /^\d+(\.\d+)*$/

const isVersion = (value: unknown): value is string => typeof value === 'string' && VERSION.test(value)

/** Undefined unless the answer has valid versions for both iOS and Android. */
export function parseRequired(answer: unknown): RequiredVersions | undefined {
  const { ios, android } = asRecord(asRecord(answer)?.required) ?? {}
  return isVersion(ios) && isVersion(android) ? { ios, android } : undefined
}

/** Below 0 when `a` is older than `b`. */
export function compareVersions(a: string, b: string): number {
  const [left, right] = [a, b].map((version) =>
    version.split('.').map((part) => Number.parseInt(part, 10) || 0),
  )
  for (let at = 0; at < Math.max(left!.length, right!.length); at++) {
    const difference = (left![at] ?? 0) - (right![at] ?? 0)
    if (difference) return difference
  }
  return 0
}

export const updateRequired = (
  installed: string | null | undefined,
  required: string | null | undefined,
): boolean => isVersion(installed) && isVersion(required) && compareVersions(installed, required) < 0
