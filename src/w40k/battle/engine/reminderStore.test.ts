/*
 * Checks that a reminder choice equal to its default leaves nothing stored, and that changes made
 * before the first read are merged with the stored settings instead of replacing them.
 */
import { expect, test, vi } from 'vitest'
import { storage } from '@/platform/storage'
import { NO_REMINDERS, normalizeReminders, reminderChoice, setReminder } from '../rules/rows/rowReminders'
import { loadReminderMutes, muteReminder, setRowReminder } from './reminderStore'

vi.mock('@/backend/client', () => ({ backend: {} }))

const shock = { source: 'core', name: 'Battle-shock Rolls' } as const
const rage = { source: 'army', name: 'Blood Rage' } as const

test('a reminder switched off and on again leaves nothing stored, and each side has its own setting', () => {
  // False differs from the default passed as the fifth argument, true, so the choice is kept.
  // Choosing true again matches that default and drops the entry.
  const off = setReminder(NO_REMINDERS, 'list:a', shock, false, true, 'opponent')
  expect(reminderChoice(off, 'list:a', shock, 'opponent')).toBe(false)
  expect(reminderChoice(off, 'list:a', shock, 'me')).toBeUndefined()
  expect(setReminder(off, 'list:a', shock, true, true, 'opponent')).toEqual(NO_REMINDERS)

  const listed = setReminder(NO_REMINDERS, 'list:a', rage, true, false)
  expect(reminderChoice(listed, 'list:b', rage)).toBeUndefined()
  expect(normalizeReminders(JSON.stringify(listed))).toEqual(listed)
  expect(setReminder(listed, 'list:a', rage, false, false)).toEqual(NO_REMINDERS)
})

test('reminder settings changed before the stored ones have been read are added to them', async () => {
  const key = 'quorvel.prefs.rowReminders'
  const mutes = 'quorvel.battle.reminderMutes:b1'
  const earlier = setReminder(NO_REMINDERS, 'list:a', rage, true, false)
  // Written straight to storage, past the store under test, like settings left by an earlier
  // session.
  await storage.set(key, JSON.stringify(earlier))
  await storage.set(mutes, '["waaagh!|"]')

  setRowReminder('list:a', shock, true, false)
  await vi.waitFor(async () =>
    expect(normalizeReminders(await storage.get(key))).toEqual(
      setReminder(earlier, 'list:a', shock, true, false),
    ),
  )

  // Not awaited, so the mute arrives while the stored keys are still unread. The old key has to
  // survive it.
  void loadReminderMutes('b1')
  await muteReminder(shock, 'opponent')
  expect(await storage.get(mutes)).toBe('["waaagh!|","opponent:battle-shock rolls|"]')
  // Unmuting may take out only its own key.
  await muteReminder(shock, 'opponent', false)
  expect(await storage.get(mutes)).toBe('["waaagh!|"]')
})
