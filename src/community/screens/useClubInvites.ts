import type { MyClubInvite } from '@/community/records'
import { clubInvitesAvailable } from '@/community/service/lookups'
import { listMyClubInvites } from '@/community/service/members'
import { useQuery } from '@/community/useQuery'
import { useOnReturn } from '@/ui/useOnReturn'

const NONE: MyClubInvite[] = []

export interface ClubInvites {
  /** Whether the service supports invitations. */
  available: boolean
  invites: MyClubInvite[]
  reload: () => void
}

/** The clubs that have invited the player; reloaded whenever the page comes back into view. */
export function useClubInvites(userId: string | undefined): ClubInvites {
  const { data, reload } = useQuery(userId, async () => {
    const available = await clubInvitesAvailable()
    const invites = available ? (await listMyClubInvites(userId!)).data : null
    return { data: { available, invites: invites ?? NONE }, error: null }
  })
  useOnReturn(reload)
  return { available: data?.available ?? false, invites: data?.invites ?? NONE, reload }
}
