import { useRouter } from 'expo-router'
import { tr, trn } from '@/i18n/tr'
import { Panel } from '@/ui/Panel'
import { Text } from '@/ui/Text'
import type { EditionId } from '@/w40k/data/records'

/** Models are recorded by the datasheets of this edition. */
export const COLLECTION_EDITION: EditionId = '11e'

/** Leads to the collection of the player's own models, which holds this many of this many factions. */
export function CollectionPanel({ models, factions }: { models: number; factions: number }) {
  const router = useRouter()
  const owned = models > 0
  return (
    <Panel
      title={tr('Collection')}
      headerRightWraps
      headerRight={
        owned && (
          <Text variant="label" tone="muted" numberOfLines={2}>
            {trn(factions, '{models} models · {n} faction', '{models} models · {n} factions', { models })}
          </Text>
        )
      }
      onHeaderPress={() => router.push('/collection')}
    >
      <Text variant="bodySm" tone="secondary">
        {owned
          ? tr('Your lists show which units you own and what is still to buy.')
          : tr('Record the models you own, and your lists will show what you can field.')}
      </Text>
    </Panel>
  )
}
