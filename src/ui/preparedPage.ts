import { type Href, useNavigation, useRouter } from 'expo-router'
import { StackActions } from 'expo-router/react-navigation'
import { useMemo } from 'react'

/** Gives the function that opens a page of something; a phone slides the page in while it is being built. */
export function usePreparedPage(page: string, id: string): () => void {
  const { open } = usePageOpener(page)
  return () => open({ id })
}

/** What the browser's page stack reads of the router's action to build a page before it is opened. */
export interface PreparedPage {
  name: string
  params?: object
  /** Until it is opened, however long that takes. */
  stays?: boolean
}

export interface PageOpener {
  /** A finger comes down on what opens the page: it may be built until the finger leaves. */
  prepare(params?: object): void
  open(params?: object): void
}

/** Opens pages of one kind, like 'unit/[id]'. */
export function usePageOpener(page: string): PageOpener {
  const navigation = useNavigation()
  return useMemo(
    () => ({
      prepare() {},
      // The router would first look for the page of an address.
      open: (params) => navigation.dispatch(StackActions.push(page, params)),
    }),
    [navigation, page],
  )
}

/** What a button needs that leads to a page. */
export interface Way {
  onPressIn?(): void
  onPress(): void
}

/** Gives the ways to pages by their addresses. */
export function useWayTo(): (address: Href) => Way {
  const router = useRouter()
  return (address) => ({ onPress: () => router.push(address) })
}
