/*
 * Draws one wished unit with its shelf, the number already owned, a stepper for the number wanted
 * and a link that marks the wish as bought. Both controls change the collection through the same
 * edit function, so the row holds no count itself and shows the entry that its parent passes in.
 * While the stepper lock is on, the link is hidden.
 */
import { memo, use } from 'react'
import { View } from 'react-native'
import { tr, trc } from '@/i18n/tr'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { Palette, Radius, Spacing, themedSheet } from '@/theme/tokens'
import { useGameText } from '@/ui/gameText'
import { LinkButton } from '@/ui/LinkButton'
import { ModelStepper, StepperLock } from '@/ui/ModelStepper'
import { Text } from '@/ui/Text'
import { FieldsToSaveContext, useFieldsToSave } from '@/ui/typedText'
import { useEditCollection } from './CollectionProvider'
import { fulfilWish, setWant } from './edits'
import { type CollectionGameAdapter, nameOf } from './game'
import { type CollectionEntry, shelfFaction } from './records'

interface WishRowProps {
  entry: CollectionEntry
  game: CollectionGameAdapter
  /** Name of the shelf that the models are meant for. */
  shelf: string
}

/** A unit on the wish list. */
export const WishRow = memo(function WishRow({ entry, game, shelf }: WishRowProps) {
  useThemeRepaint()
  const tg = useGameText()
  const edit = useEditCollection()
  const locked = use(StepperLock)
  // The stepper gets `fields` through the context, and the link's handler is wrapped in
  // `afterFields`. Both have to come from the same call, so that the link waits for the fields of
  // this row's stepper.
  const { fields, afterFields } = useFieldsToSave()
  // An entry's `factionId` can name a shelf, such as "orks~x". The accent and the unit have to be
  // looked up by the faction behind it.
  const faction = shelfFaction(entry.factionId)
  const accent = game.accent(faction)
  const name = tg(nameOf(entry, game.unit(faction, entry.unitId)))
  // An entry without a wish counts as 0. The stepper's limit is 999 or the wish itself, whichever
  // is greater, so a stored wish of 1200 still lies within its range.
  const { models, want = 0 } = entry
  return (
    <View style={[styles.row, { borderLeftColor: accent }]} testID={`wished-${entry.unitId}`}>
      <View style={styles.texts}>
        <Text variant="subheading" numberOfLines={2}>
          {name}
        </Text>
        <Text variant="caption" tone="muted" numberOfLines={2}>
          {[shelf, models > 0 && tr('{models} owned', { models })].filter(Boolean).join(' · ')}
        </Text>
        {!locked && (
          <LinkButton
            small
            align="flex-start"
            label={trc('bought', 'GOT IT')}
            accessibilityLabel={tr('Got {name}', { name })}
            onPress={afterFields(() => edit((now, at) => fulfilWish(now, entry, at)))}
          />
        )}
      </View>
      <FieldsToSaveContext value={fields}>
        <ModelStepper
          small
          value={want}
          max={Math.max(999, want)}
          accentColor={accent}
          accessibilityLabel={tr('{name} wanted', { name })}
          onChange={(count) => edit((now, at) => setWant(now, entry, count, at))}
        />
      </FieldsToSaveContext>
    </View>
  )
})

const styles = themedSheet(() => ({
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: Spacing.two,
    marginBottom: Spacing.two,
    padding: Spacing.twoAndHalf,
    borderWidth: 1,
    borderLeftWidth: 4,
    borderRadius: Radius.sm,
    borderColor: Palette.lineStrong,
    backgroundColor: Palette.surface,
  },
  texts: { flex: 1, minWidth: 0, gap: Spacing.one },
}))
