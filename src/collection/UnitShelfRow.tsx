import { memo, type ReactNode } from 'react'
import { View } from 'react-native'
import { countBy } from '@/prefs/commonPrefs'
import { usePref } from '@/prefs/usePref'
import { hexToRgba } from '@/theme/colour'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { Palette, Radius, Spacing, themedSheet } from '@/theme/tokens'
import { useGameText } from '@/ui/gameText'
import { MatchHint } from '@/ui/SearchField'
import { Text } from '@/ui/Text'
import { useCollection } from './CollectionProvider'
import { unitCaption } from './EntryRow'
import type { ShelfUnit } from './game'
import { soldByMakeup } from './makeup'
import { type CollectionEdition, type CollectionTarget, entryFor } from './records'
import { ShelfCount } from './ShelfCount'
import { WishChip } from './WishChip'

interface UnitShelfRowProps {
  unit: ShelfUnit
  shelf: string
  edition: CollectionEdition
  accent: string
  /** Number of models in a box: what the first tap on "+" adds, and what a wish asks for. */
  box: number
  /** Says how many models the first tap on "+" adds: "+ adds a box of 10". */
  boxHint: string
  /** Why the search found the unit. */
  hint?: string
  /** Other shelves that hold models of the unit. */
  elsewhere?: string
  tag?: ReactNode
}

/** A datasheet whose models can be put on a shelf. */
export const UnitShelfRow = memo(function UnitShelfRow(props: UnitShelfRowProps) {
  const { unit, shelf, edition, accent, box, boxHint, hint, elsewhere, tag } = props
  useThemeRepaint()
  const tg = useGameText()
  const [counted] = usePref(countBy)
  const { id: unitId, formerIds } = unit
  const target: CollectionTarget = { factionId: shelf, unitId, name: unit.name, edition, formerIds }
  const entry = useCollection(({ collection }) => entryFor(collection, target))
  const isOwned = Boolean(entry?.models)
  // If the unit's models are counted by name, each of them has its own box size.
  const comesInBoxes = box > 1 && counted === 'models' && !soldByMakeup(unit)
  const name = tg(unit.name)
  return (
    <View
      style={[styles.frame, isOwned && { borderColor: hexToRgba(accent, 0.7) }]}
      testID={`shelve-${unit.id}`}
    >
      <View style={styles.name}>
        <Text variant="subheading" numberOfLines={1} style={styles.nameText}>
          {name}
        </Text>
        {tag}
      </View>
      <MatchHint hint={hint} lines={2} />
      <Text variant="caption" tone="muted" numberOfLines={2}>
        {unitCaption(unit, tg) + (!isOwned && comesInBoxes ? ` · ${boxHint}` : '')}
      </Text>
      {elsewhere ? (
        <Text variant="caption" color={accent} numberOfLines={2}>
          {elsewhere}
        </Text>
      ) : null}
      <View style={styles.controls}>
        <WishChip target={target} count={box} label={name} accent={accent} />
        <ShelfCount boxOnFirst target={target} entry={entry} unit={unit} label={name} accent={accent} />
      </View>
    </View>
  )
})

const styles = themedSheet(() => ({
  frame: {
    gap: Spacing.one,
    marginBottom: Spacing.two,
    padding: Spacing.twoAndHalf,
    borderWidth: 1,
    borderRadius: Radius.sm,
    borderColor: Palette.lineStrong,
    backgroundColor: Palette.surface,
  },
  name: { flexDirection: 'row', alignItems: 'center', gap: Spacing.two },
  nameText: { flexShrink: 1 },
  controls: {
    flexDirection: 'row',
    alignItems: 'flex-end',
    justifyContent: 'space-between',
    gap: Spacing.two,
    marginTop: Spacing.one,
  },
}))
