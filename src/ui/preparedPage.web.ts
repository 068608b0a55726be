import { type Href, useNavigation, useRouter } from 'expo-router'
import { CommonActions, StackActions } from 'expo-router/react-navigation'
import { useCallback, useMemo } from 'react'
import { whenIdle } from '@/platform/idle'
import { whenAnswered } from '@/platform/whenAnswered'
import { useFocusEffect } from '@/ui/useFocusEffect'
import type { PageOpener, PreparedPage, Way } from './preparedPage'

/** Builds the page that comes next in all likelihood: the function given only has to show it. */
export function usePreparedPage(page: string, id: string): () => void {
  const navigation = useNavigation()
  useFocusEffect(
    useCallback(() => {
      const payload: PreparedPage = { name: page, params: { id }, stays: true }
      return whenIdle(() => navigation.dispatch({ type: 'PRELOAD', payload }))
    }, [navigation, page, id]),
  )
  const { open } = usePageOpener(page)
  return () => open({ id })
}

export function usePageOpener(page: string): PageOpener {
  const navigation = useNavigation()
  return useMemo(() => {
    let callOff = () => {}
    return {
      prepare(params) {
        callOff()
        // What is pressed shows it first. A browser has no pause while a finger rests on it.
        callOff = whenAnswered(() => navigation.dispatch(CommonActions.preload(page, params)))
      },
      open(params) {
        callOff()
        navigation.dispatch(StackActions.push(page, params))
      },
    }
  }, [navigation, page])
}

export function useWayTo(): (address: Href) => Way {
  const router = useRouter()
  return useMemo(() => {
    let callOff = () => {}
    return (address) => ({
      onPressIn() {
        callOff()
        callOff = whenAnswered(() => router.prefetch(address))
      },
      onPress() {
        callOff()
        router.push(address)
      },
    })
  }, [router])
}
