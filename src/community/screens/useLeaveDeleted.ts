import { useNavigation, useRouter } from 'expo-router'
import type { OpenPage } from '@/community/useServicePage'

/** Gives what leaves the page of a club or venue once that is deleted, where the player hasn't left it meanwhile. */
export function useLeaveDeleted({ load }: Pick<OpenPage<unknown>, 'load'>) {
  const router = useRouter()
  const navigation = useNavigation()
  return () => {
    if (!navigation.isFocused()) void load()
    else if (router.canGoBack()) router.back()
    else router.replace('/community')
  }
}
