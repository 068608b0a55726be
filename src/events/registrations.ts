import type { Registration } from '@/rosters/editGuard'

/** There are no events yet, so nobody is registered. */
export async function listMyRegistrations(
  _userId: string,
): Promise<{ data: Registration[] | null; error: string | null }> {
  return { data: [], error: null }
}
