import { CollectionHint } from '@/collection/CollectionHint'
import { useCollection } from '@/collection/CollectionProvider'
import { collectionSummary } from '@/collection/queries'
import { HH3 } from '@/collection/records'
import { tr, trn } from '@/i18n/tr'
import { Panel } from '@/ui/Panel'
import { Text } from '@/ui/Text'
import { useWayToPage } from '@/ui/wayTo'

/** Panel that sums up the player's collection of models, and opens it. */
export function CollectionPanel() {
  const wayTo = useWayToPage()
  const { models, factions } = useCollection(({ collection }) => collectionSummary(collection, HH3))
  return (
    <Panel
      accent
      title={tr('Collection')}
      headerRightWraps
      headerRight={
        models > 0 && (
          <Text variant="label" tone="muted" numberOfLines={2}>
            {trn(factions, '{models} models · {n} army list', '{models} models · {n} army lists', { models })}
          </Text>
        )
      }
      {...wayTo('/hh3/collection')}
    >
      <CollectionHint>
        {models
          ? tr('Your forces show which units you own and what is still to buy.')
          : tr('Record the models you own, and your forces will show what you can field.')}
      </CollectionHint>
    </Panel>
  )
}
