/*
 * Checks display names and saves them. `displayNameError` holds the rules, and the other checks
 * and the save go through it, so a name counts as usable under the same conditions as it can be
 * saved.
 */
import { backend } from '@/backend/client'
import { accountProblem } from '@/backend/errors'
import { renameMyEntries } from '@/events/service/entries'
import { tr } from '@/i18n/tr'

export const DISPLAY_NAME_MIN = 2
export const DISPLAY_NAME_MAX = 40

interface NamedProfile {
  displayName: string | null
  username: string | null
}

/** The error in a display name, in words for the user; null if it is valid. */
export function displayNameError(name: string): string | null {
  // Lengths are measured without outer spaces: " A " counts as 1 and is too short.
  const trimmed = name.trim()
  if (trimmed === '') return tr('Enter a display name.')
  if (trimmed.length < DISPLAY_NAME_MIN)
    return tr('At least {DISPLAY_NAME_MIN} characters.', { DISPLAY_NAME_MIN })
  if (trimmed.length > DISPLAY_NAME_MAX)
    return tr('At most {DISPLAY_NAME_MAX} characters.', { DISPLAY_NAME_MAX })
  return /[\u0000-\u001f\u007f]/.test(trimmed) ? tr('That contains characters we can’t display.') : null
}

export const usableAsName = (name: string | null): boolean => name !== null && displayNameError(name) === null

/**
 * A usable username is enough, even if the display name is missing. A null profile gives false, so
 * nobody is asked for a name before there is a profile to judge.
 */
export const needsDisplayName = (profile: NamedProfile | null): boolean =>
  profile !== null && !usableAsName(profile.displayName) && !usableAsName(profile.username)

/** Changes the name in the user's event entries too. If that fails, they keep the old one. */
export async function entriesFollowName(userId: string, name: string): Promise<void> {
  if (name) await renameMyEntries(userId, name)
}

export async function saveDisplayName(userId: string, name: string): Promise<{ error: string | null }> {
  const refusal = displayNameError(name)
  if (refusal) return { error: refusal }
  const display_name = name.trim()
  try {
    // The profile is written first, so a refused write leaves the event entries alone. The client
    // may return an error or throw one; both end up as text for the form.
    const { error } = await backend
      .from('my_profile')
      .upsert({ id: userId, display_name }, { onConflict: 'id' })
    if (error) return { error: accountProblem(error) ?? tr('Could not save that right now.') }
    await entriesFollowName(userId, display_name)
    return { error: null }
  } catch (thrown) {
    return { error: accountProblem(thrown) ?? tr('Could not save that right now.') }
  }
}
