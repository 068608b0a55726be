import { type Href, useNavigation } from 'expo-router'
import { useGoBack } from '@/ui/ScreenHeader'

/**
 * Returns a function that leaves the page of something that has just been deleted. A player who has already left it
 * stays where they are.
 */
export function useLeaveDeletedPage(above: Href, reload: () => unknown): () => void {
  const goBack = useGoBack(above)
  const navigation = useNavigation()
  return () => {
    if (navigation.isFocused()) goBack()
    else void reload()
  }
}
