import type { Registration } from '@/w40k/lists/editGuard'

/** There are no events yet, so nothing is known of them: the locks of a list stay as they are. */
export async function listMyRegistrations(
  _userId: string,
): Promise<{ data: Registration[] | null; error: string | null }> {
  return { data: null, error: null }
}
