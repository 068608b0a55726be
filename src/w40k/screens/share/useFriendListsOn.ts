import { useQuery } from '@/community/useQuery'
import { friendListsAvailable } from '@/w40k/lists/friendShares'

/** Whether this user can share lists with friends. False until the backend has confirmed it. */
export const useFriendListsOn = (userId: string | undefined): boolean =>
  useQuery(userId, async () => ({ data: await friendListsAvailable(), error: null })).data === true
