/*
 * Draws the steppers that change how many of a unit are on a shelf, in one of three forms. A unit
 * with named models gets a stepper for each of them; otherwise the counting preference can ask for
 * one per unit size, and what remains gets a single stepper. The values are derived from the
 * shelf's entry and each change goes out through `edit`, so no count is kept here. The switch for
 * the preference is exported as well, and both read the same setting.
 */
import { View } from 'react-native'
import { tgModel } from '@/i18n/content'
import { tr, trk, trn } from '@/i18n/tr'
import { countBy } from '@/prefs/commonPrefs'
import { usePref } from '@/prefs/usePref'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { Spacing, themedSheet } from '@/theme/tokens'
import { ModelStepper } from '@/ui/ModelStepper'
import { Text } from '@/ui/Text'
import { ChoiceToggle } from '@/ui/Toggle'
import { useEditCollection } from './CollectionProvider'
import { type CountableUnit, fixedCopySize, unitBreakdown, unitSizesOf } from './counting'
import { setMakeup, setModels, setUnitsOfSize } from './edits'
import { entryMakeup, makeupBox, makeupRowsOf } from './makeup'
import type { CollectionEntry, CollectionTarget } from './records'

const MOST = 999

interface ShelfCountProps {
  target: CollectionTarget
  /** The shelf's present entry for the unit. */
  entry: Pick<CollectionEntry, 'models' | 'units' | 'makeup'> | undefined
  /** Missing if the data no longer has the datasheet. */
  unit: CountableUnit | undefined
  /** Name of the unit, as it is shown. */
  label: string
  accent: string
  /** Adding the first model adds its whole box. */
  boxOnFirst?: boolean
}

/** Steppers for how many of a unit are on a shelf: models, units of each size, or each of its models by name. */
export function ShelfCount({ target, entry, unit, label, accent, boxOnFirst }: ShelfCountProps) {
  useThemeRepaint()
  const edit = useEditCollection()
  const [counted] = usePref(countBy)
  const models = entry?.models ?? 0
  // Units with a fixed copy size are counted as whole copies, so they skip the first two forms and
  // reach the single stepper at the end.
  const isCopy = fixedCopySize(unit) !== undefined
  /**
   * Allows more than `MOST` if a merged shelf or an imported sheet has more, so that "−" doesn't cut the count down to
   * `MOST`.
   */
  const stepper = (value: number) => ({ value, max: Math.max(MOST, value), small: true, accentColor: accent })
  // Applies only to the step from an empty entry to 1: with a box of 10, that step gives 10. A
  // jump from 0 to 5 stays 5, and going down from 2 to 1 stays 1, because `models` is still 2
  // then.
  const first = (value: number, box: number) => (boxOnFirst && models === 0 && value === 1 ? box : value)

  const rows = isCopy ? [] : makeupRowsOf(unit)
  if (unit && rows.length) {
    // Needs the total as well, since an entry can have models without a makeup.
    const makeup = entryMakeup(unit, { models, makeup: entry?.makeup })
    return (
      <View style={styles.rows}>
        {rows.map((model) => (
          <View key={model} style={styles.model}>
            <Text variant="caption" tone="secondary" numberOfLines={2}>
              {tgModel(model)}
            </Text>
            <ModelStepper
              {...stepper(makeup[model] ?? 0)}
              accessibilityLabel={`${tgModel(model)} ${tr('models owned')}`}
              onChange={(value) => {
                // Writes the complete makeup with one model changed, so that the others keep their
                // counts. As `first` looks at the unit's total, only the first model of the whole
                // unit brings a box, not the first of each name.
                const next = { ...makeup, [model]: first(value, makeupBox(unit, model)) }
                edit((now, at) => setMakeup(now, target, next, at))
              }}
            />
          </View>
        ))}
      </View>
    )
  }

  const sizes = unitSizesOf(unit)
  // If all sizes are 1, units and models are the same number and the single stepper will do. An
  // empty list of sizes gets there too, since `some` is false for it.
  if (counted === 'units' && !isCopy && sizes.some((size) => size !== 1)) {
    // The array is copied before it is reversed, as `reverse` works in place. The caption with the
    // total appears if models are loose or if there are several sizes to add up.
    const { bySize, loose } = unitBreakdown(models, sizes, entry?.units)
    return (
      <View style={styles.rows}>
        {[...bySize].reverse().map(({ size, units }) => (
          <View key={size} style={styles.size}>
            <Text variant="label" tone="secondary">{`×${size}`}</Text>
            <ModelStepper
              {...stepper(units)}
              accessibilityLabel={tr('{label} units of {size}', { label, size })}
              onChange={(count) => edit((now, at) => setUnitsOfSize(now, target, { sizes, size, count }, at))}
            />
          </View>
        ))}
        {(loose > 0 || sizes.length > 1) && (
          <Text variant="caption" tone="muted">
            {modelCountText(models) + (loose ? ` · ${tr('{loose} loose', { loose })}` : '')}
          </Text>
        )}
      </View>
    )
  }

  return (
    <ModelStepper
      {...stepper(models)}
      accessibilityLabel={`${label} ${isCopy ? tr('owned') : tr('models owned')}`}
      onChange={(value) => {
        // A copy goes up by 1. Other units take their first size as the box, or 1 if there is no
        // size to go by.
        const count = first(value, isCopy ? 1 : (sizes[0] ?? 1))
        edit((now, at) => setModels(now, target, count, at))
      }}
    />
  )
}

/** "12 models" */
export const modelCountText = (models: number): string => `${models} ${trn(models, 'model', 'models')}`

/** Explains how a character with companions is counted. */
export const countingCaption = (unit: CountableUnit | undefined): string => {
  // A size of 3 gives "3 models · counts as one". Units without a fixed copy size get an empty
  // string, so callers needn't check first.
  const size = fixedCopySize(unit)
  return size ? tr('{size} models · counts as one', { size }) : ''
}

/**
 * The values are those of the preference, and `ShelfCount` compares it with 'units', so the two
 * have to change together.
 */
const COUNTINGS = [
  { value: 'models', label: trk('MODELS') },
  { value: 'units', label: trk('UNITS') },
] as const

export function CountByBar() {
  useThemeRepaint()
  // `count` is the setter: a choice made here also decides which steppers `ShelfCount` draws.
  const [counted, count] = usePref(countBy)
  return (
    <View style={styles.bar}>
      <Text variant="label" tone="secondary">
        {tr('Count squads by')}
      </Text>
      <ChoiceToggle options={COUNTINGS} value={counted} onChange={count} />
    </View>
  )
}

const styles = themedSheet(() => ({
  rows: { alignItems: 'flex-end', gap: Spacing.two },
  model: { alignItems: 'flex-end', gap: Spacing.one },
  size: { flexDirection: 'row', alignItems: 'center', gap: Spacing.two },
  bar: { flexDirection: 'row', alignItems: 'center', justifyContent: 'space-between', gap: Spacing.two },
}))
