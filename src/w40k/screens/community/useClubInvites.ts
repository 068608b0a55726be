import { useFocusEffect } from 'expo-router'
import { useCallback } from 'react'
import { pageExists } from '@/basics/pages'
import type { MyClubInvite } from '@/community/records'
import { clubInvitesAvailable } from '@/community/service/lookups'
import { listMyClubInvites } from '@/community/service/members'
import { useAnswer } from '@/community/useAnswer'

export const CLUBS_OPEN = pageExists('/community/club/[handle]')

const NONE: MyClubInvite[] = []

/** The clubs that have invited the player; asked again whenever the page comes back into view. */
export function useClubInvites(userId: string | undefined) {
  const { data, reload } = useAnswer(CLUBS_OPEN ? userId : undefined, async () => {
    const available = await clubInvitesAvailable()
    const invites = available ? (await listMyClubInvites(userId!)).data : null
    return { data: { available, invites: invites ?? NONE }, error: null }
  })
  useFocusEffect(useCallback(reload, [reload]))
  return { available: data?.available ?? false, invites: data?.invites ?? NONE, reload }
}
