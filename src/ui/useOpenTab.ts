import { type Href, useRouter } from 'expo-router'
import { afterDismissal } from '@/platform/afterDismissal'

/** Returns a function that goes back to the tabs and opens one of them. */
export function useOpenTab(): (tab: Href) => void {
  const router = useRouter()
  return (tab) => {
    if (!router.canDismiss()) return router.dismissTo(tab)
    router.dismissAll()
    afterDismissal(() => router.navigate(tab))
  }
}
