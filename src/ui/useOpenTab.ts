import { type Href, useRouter } from 'expo-router'
import { afterDismissal } from '@/platform/afterDismissal'

/** Returns a function that opens a tab of the section from a page above the tabs. */
export function useOpenTab(): (tab: Href) => void {
  const router = useRouter()
  return (tab) => {
    if (!router.canDismiss()) return router.dismissTo(tab)
    router.dismissAll()
    afterDismissal(() => router.navigate(tab))
  }
}
