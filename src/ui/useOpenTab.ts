import { type Href, useRouter } from 'expo-router'
import { afterDismissal } from '@/platform/afterDismissal'

/** Gives the way to a tab of the section from a page that lies over its tabs. */
export function useOpenTab(): (tab: Href) => void {
  const router = useRouter()
  return (tab) => {
    if (!router.canDismiss()) return router.dismissTo(tab)
    router.dismissAll()
    afterDismissal(() => router.navigate(tab))
  }
}
