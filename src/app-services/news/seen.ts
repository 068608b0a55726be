import { kvSet } from '@/platform/kv'
import { PATCH_NOTES } from './patchNotes'
import { ANNOUNCEMENT_SEEN_KEY, noteKey } from './whatsNew'

/** Marks the newest release as seen on this device. */
export async function markNewsSeen(): Promise<void> {
  const [note] = PATCH_NOTES
  if (note) await kvSet(ANNOUNCEMENT_SEEN_KEY, noteKey(note))
}
