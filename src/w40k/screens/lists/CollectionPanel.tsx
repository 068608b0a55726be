/*
 * Shows a panel that leads to the collection page, with its text depending on whether any models
 * are recorded. The summary is computed from the collection store, and its model count decides
 * both the total in the header and the hint below.
 */
import { CollectionHint } from '@/collection/CollectionHint'
import { useCollection } from '@/collection/CollectionProvider'
import { collectionSummary } from '@/collection/queries'
import { tr } from '@/i18n/tr'
import { Panel } from '@/ui/Panel'
import { Text } from '@/ui/Text'
import { useWayToPage } from '@/ui/wayTo'
import { ownedModelsText } from '../home/tiles'

/** Link to the collection of the player's own models. */
export function CollectionPanel() {
  const wayTo = useWayToPage()
  const summary = useCollection(({ collection }) => collectionSummary(collection))
  // With no models, `headerRight` is `false`, so the header shows no total.
  const owned = summary.models > 0
  return (
    <Panel
      title={tr('Collection')}
      headerRightWraps
      headerRight={
        owned && (
          <Text variant="label" tone="muted" numberOfLines={2}>
            {ownedModelsText(summary)}
          </Text>
        )
      }
      {...wayTo('/collection')}
    >
      <CollectionHint>
        {owned
          ? tr('Your lists show which units you own and what is still to buy.')
          : tr('Record the models you own, and your lists will show what you can field.')}
      </CollectionHint>
    </Panel>
  )
}
