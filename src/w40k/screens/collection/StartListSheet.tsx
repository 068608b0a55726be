import { useRouter } from 'expo-router'
import { View } from 'react-native'
import { tr, trn } from '@/i18n/tr'
import { Spacing, themedSheet } from '@/theme/tokens'
import { Chip } from '@/ui/Chip'
import { CrusadeSheet } from '@/ui/CrusadeSheet'
import { Labelled } from '@/ui/Labelled'
import { Text } from '@/ui/Text'
import type { Faction } from '@/w40k/data/records'
import { KOTC } from '@/w40k/lists/formats/kotc'
import { useRosters } from '@/w40k/lists/RostersProvider'
import type { FieldableSet } from './fieldable'
import {
  createListFromShelf,
  formatAndPointsLimitOf,
  hasKingOfTheColosseum,
  START_LIST_SIZES,
  type StartListChoices,
} from './startList'

interface StartListSheetProps {
  faction: Faction
  name: string
  set: FieldableSet
  choices: StartListChoices
  onChoose: (choices: StartListChoices) => void
  onClose: () => void
}

/** Asks for the game size, then makes a list from the player's collection. */
export function StartListSheet({ faction, name, set, choices, onChoose, onClose }: StartListSheetProps) {
  const router = useRouter()
  const operations = useRosters(({ createRoster, addUnit }) => ({ createRoster, addUnit }))
  const { edition } = faction
  const { points } = set
  const { gameType, pointsLimit: limit } = formatAndPointsLimitOf(edition, choices)
  const units = set.units.reduce((sum, { copies }) => sum + copies, 0)
  const isPlain = gameType === undefined
  return (
    <CrusadeSheet
      visible
      onClose={onClose}
      icon="rosters"
      eyebrow={tr('START A LIST · {toUpperCase}', { toUpperCase: name.toUpperCase() })}
      title={trn(units, '{n} unit · {v} pts', '{n} units · {v} pts', { v: points })}
      caption={tr(
        'A new list named “{fid} Shelf” with everything {v} above, opened in the editor. Trim it there; the shelf is not changed.',
        { fid: name, v: choices.paintedOnly ? tr('painted') : tr('owned') },
      )}
      primary={{
        title: tr('Create the List'),
        disabled: !units,
        onPress: () => {
          onClose()
          const id = createListFromShelf(operations, { faction, name, set, choices })
          router.push({ pathname: '/roster/[id]', params: { id } })
        },
      }}
    >
      <Labelled tone="muted" label={tr('GAME SIZE')}>
        <View style={styles.chips}>
          {START_LIST_SIZES.map((size) => (
            <Chip
              key={size}
              small
              role="radio"
              label={String(size)}
              on={isPlain && size === choices.size}
              onPress={() => onChoose({ ...choices, size, kotc: false })}
            />
          ))}
          {hasKingOfTheColosseum(edition) && (
            <Chip
              small
              role="radio"
              label={tr(KOTC.name)}
              on={!isPlain}
              onPress={() => onChoose({ ...choices, kotc: true })}
            />
          )}
        </View>
      </Labelled>
      {points > limit && (
        <Text variant="bodySm" tone="warning">
          {tr('{points} pts is over the {limit} pt limit; the editor will show what to cut.', {
            points,
            limit,
          })}
        </Text>
      )}
    </CrusadeSheet>
  )
}

const styles = themedSheet(() => ({ chips: { flexDirection: 'row', flexWrap: 'wrap', gap: Spacing.two } }))
