import { StyleSheet } from 'react-native'
import { Text } from '@/ui/Text'
import { useCollection } from './CollectionProvider'

/** What a game's lists have of the collection. It keeps its place until it's known which text is true. */
export function CollectionHint({ children }: { children: string }) {
  const loaded = useCollection((state) => state.loaded)
  return (
    <Text variant="bodySm" tone="secondary" style={!loaded && styles.waiting}>
      {children}
    </Text>
  )
}

const styles = StyleSheet.create({ waiting: { opacity: 0 } })
