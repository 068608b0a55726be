import { useNavigation } from 'expo-router'
import type { OpenPage } from '@/community/useServicePage'
import { useGoBack } from '@/ui/ScreenHeader'

/** Gives what leaves the page of a club or venue once that is deleted, where the player hasn't left it meanwhile. */
export function useLeaveDeleted({ load }: Pick<OpenPage<unknown>, 'load'>) {
  const goBack = useGoBack('/community')
  const navigation = useNavigation()
  return () => {
    if (navigation.isFocused()) goBack()
    else void load()
  }
}
