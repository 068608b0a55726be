import { StyleSheet } from 'react-native'
import { Text } from '@/ui/Text'
import { useCollection } from './CollectionProvider'

/**
 * Explains what the collection does for a game's lists. While the collection loads, the text is invisible but takes up
 * its space.
 */
export function CollectionHint({ children }: { children: string }) {
  const loaded = useCollection((state) => state.loaded)
  return (
    <Text variant="bodySm" tone="secondary" style={!loaded && styles.waiting}>
      {children}
    </Text>
  )
}

const styles = StyleSheet.create({ waiting: { opacity: 0 } })
