import { type Href, useRouter } from 'expo-router'
import { useCallback, useRef } from 'react'
import { AccentButton } from '@/ui/AccentButton'
import { Text } from '@/ui/Text'
import { useFocusEffect } from '@/ui/useFocusEffect'

/** The caller that gets the new item: the last one that sent the player to create it. */
let asking: unknown

/**
 * For a player who has nothing to choose from yet: opens the page on which the first item is created. When the player
 * comes back, `onMade` gets that item.
 */
export function useCreateFirstItem<T>(items: readonly T[], onMade: (item: T) => void): (place: Href) => void {
  const router = useRouter()
  const latest = useRef(onMade)
  latest.current = onMade
  const [newest] = items
  useFocusEffect(
    useCallback(() => {
      // Wait for the new item, and ignore it if another component asked for it. The effect runs again when it arrives.
      if (asking !== latest || newest === undefined) return
      asking = undefined
      latest.current(newest)
    }, [newest]),
  )
  return (place) => {
    asking = latest
    router.push(place)
  }
}

interface CreateFirstItemProps {
  /** Says that there is nothing to choose from yet. Undefined if there is something already. */
  text: string | undefined
  title: string
  onMake: () => void
}

export const CreateFirstItem = ({ text, title, onMake }: CreateFirstItemProps) => (
  <>
    {text !== undefined && <Text tone="muted">{text}</Text>}
    <AccentButton variant="outline" size="sm" title={title} onPress={onMake} />
  </>
)
