import { vi } from 'vitest'

interface Phone {
  follow(identity: string, userId: string | null): void
}

/**
 * Syncs the phones of an account until `expected` passes. Each attempt gets more time than the last one: on a busy
 * machine, the next sync would otherwise cut it off.
 */
export function syncPhonesUntil(phones: readonly Phone[], user: string, expected: () => void): Promise<void> {
  let patience = 0
  return vi.waitFor(
    async () => {
      for (const phone of phones) {
        phone.follow(user, null)
        phone.follow(user, user)
      }
      patience += 100
      await vi.waitFor(expected, { timeout: patience })
    },
    { timeout: 60_000 },
  )
}
