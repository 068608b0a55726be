import { View } from 'react-native'
import { useCollection, useEditCollection } from '@/collection/CollectionProvider'
import type { ShelfGroup } from '@/collection/queries'
import { applyCsvRows } from '@/collection/spreadsheet/importing'
import { tg } from '@/i18n/content'
import { tr, trn } from '@/i18n/tr'
import { Spacing, themedSheet } from '@/theme/tokens'
import { ChoiceRow } from '@/ui/ChoiceRow'
import { confirm } from '@/ui/confirm'
import { Panel } from '@/ui/Panel'
import { Text } from '@/ui/Text'
import type { Roster } from '@/w40k/lists/records'
import { listShortfall } from './listCoverage'

interface FromListPanelProps {
  lists: readonly Roster[]
  shelvesOf: (factionId: string) => readonly ShelfGroup[]
  labelOf: (group: ShelfGroup) => string
}

/** Adds the models that the collection lacks for a list. */
export function FromListPanel({ lists, ...shelves }: FromListPanelProps) {
  return (
    <Panel title={tr('From A List')}>
      <View style={styles.rows}>
        {lists.map((roster) => (
          <ListRow key={roster.id} roster={roster} {...shelves} />
        ))}
      </View>
    </Panel>
  )
}

function ListRow({ roster, shelvesOf, labelOf }: Omit<FromListPanelProps, 'lists'> & { roster: Roster }) {
  const edit = useEditCollection()
  const collection = useCollection((state) => state.collection)
  const { models: missing } = listShortfall(roster, collection)
  const name = tg(roster.name)

  const add = (shelf?: string) =>
    edit((now, at) => applyCsvRows(now, listShortfall(roster, now, shelf).rows, at))
  const ask = () => {
    const shelves = shelvesOf(roster.factionId)
    confirm({
      title: tr('Add These Models?'),
      message: trn(
        missing,
        '{n} model from {name} joins your Collection. What you already own counts toward the list.',
        '{n} models from {name} join your Collection. What you already own counts toward the list.',
        { name },
      ),
      buttons: [
        ...(shelves.length > 1
          ? shelves.map((group) => ({
              text: tr('Add to {name}', { name: labelOf(group) }),
              onPress: () => add(group.shelf),
            }))
          : [{ text: tr('Add'), onPress: () => add(shelves[0]?.shelf) }]),
        { text: tr('Cancel'), style: 'cancel' },
      ],
    })
  }
  return (
    <ChoiceRow
      disabled={!missing}
      accessibilityLabel={tr('Add the models of {name} to your Collection', { name })}
      onPress={ask}
    >
      <View style={styles.texts}>
        <Text variant="subheading" numberOfLines={1}>
          {name}
        </Text>
        <Text variant="caption" tone={missing ? 'muted' : 'success'}>
          {missing ? trn(missing, '{n} model to add', '{n} models to add') : tr('Already on your shelf')}
        </Text>
      </View>
      {missing > 0 && (
        <Text variant="label" tone="accent">
          {tr('ADD')}
        </Text>
      )}
    </ChoiceRow>
  )
}

const styles = themedSheet(() => ({ rows: { gap: Spacing.two }, texts: { flex: 1, minWidth: 0 } }))
