import { type Href, useNavigation } from 'expo-router'
import { useGoBack } from '@/ui/ScreenHeader'

/** Gives what leaves the page of a thing once that is deleted. A player who has left it meanwhile stays where they are. */
export function useLeaveDeleted(above: Href, reload: () => unknown): () => void {
  const goBack = useGoBack(above)
  const navigation = useNavigation()
  return () => {
    if (navigation.isFocused()) goBack()
    else void reload()
  }
}
