import { useNavigation } from 'expo-router'
import { CommonActions, StackActions } from 'expo-router/react-navigation'
import { useCallback } from 'react'
import { whenIdle } from '@/platform/idle'
import { useFocusEffect } from '@/ui/useFocusEffect'

/** Builds the page that comes next in all likelihood: the function given only has to show it. */
export function usePreparedPage(page: string, id: string): () => void {
  const navigation = useNavigation()
  useFocusEffect(
    useCallback(
      () => whenIdle(() => navigation.dispatch(CommonActions.preload(page, { id }))),
      [navigation, page, id],
    ),
  )
  // The router would first look for the page of an address.
  return () => navigation.dispatch(StackActions.push(page, { id }))
}
