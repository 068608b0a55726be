/*
 * Shows stratagems in a collapsible section and offers the controls that decide how they are
 * listed. The list and the control bar don't pass anything to each other: both read the stored
 * `stratagemView` preference, which the bar writes and the rows use for sorting. The list applies
 * only the order from that preference; the grouping is set here but not read here.
 */
import { useMemo } from 'react'
import { View } from 'react-native'
import { tr, trk } from '@/i18n/tr'
import { usePref } from '@/prefs/usePref'
import { Palette, Spacing, themedSheet } from '@/theme/tokens'
import { Labelled } from '@/ui/Labelled'
import { Tag } from '@/ui/Tag'
import { ChoiceToggle } from '@/ui/Toggle'
import type { Stratagem } from '@/w40k/data/records'
import { inStratagemOrder } from '@/w40k/data/stratagemList'
import { StratSection } from '../shared/StratagemCard'
import { StratagemFrame } from '../shared/StratagemFrame'
import { StratagemText } from '../shared/StratagemText'
import { stratagemView } from '../shared/sheetPrefs'

interface StratagemListProps {
  stratagems: readonly Stratagem[]
  /** Leaves a gap above the list. */
  gap?: boolean
  title?: string
  defaultOpen?: boolean
  /** Names the source of a stratagem, if that should be shown. */
  sourceOf?: (stratagem: Stratagem) => string | undefined
}

/** Stratagems in the order that the player has chosen for the whole app. */
export function StratagemList(props: StratagemListProps) {
  // The section takes the opposite flag, so `defaultOpen` is negated below. A caller's title
  // replaces the default one completely, including its count.
  const { stratagems, gap, title, defaultOpen = true, sourceOf } = props
  return (
    <StratSection
      title={title ?? tr('Stratagems · {stratagemsCount}', { stratagemsCount: stratagems.length })}
      gap={gap}
      defaultCollapsed={!defaultOpen}
    >
      <Rows stratagems={stratagems} sourceOf={sourceOf} />
    </StratSection>
  )
}

function Rows({ stratagems, sourceOf }: Pick<StratagemListProps, 'stratagems' | 'sourceOf'>) {
  const [{ order }] = usePref(stratagemView)
  // Sorting is repeated only when the array or the chosen order changes, so a caller that builds a
  // new array on each render loses the benefit.
  const ordered = useMemo(() => inStratagemOrder(stratagems, order), [stratagems, order])
  // The key joins name and source, so stratagems of the same name from two sources stay apart.
  // Without `sourceOf` the names alone must be unique.
  return ordered.map((strat, at) => {
    const source = sourceOf?.(strat)
    return (
      <StratagemFrame
        key={`${strat.name} ${source ?? ''}`}
        strat={strat}
        first={at === 0}
        cost={tr('{cost} CP', { cost: strat.cost })}
        tags={
          <>
            {strat.restrictions ? <Tag label={tr('Limited')} color={Palette.warning} /> : null}
            {source ? <Tag label={source} /> : null}
          </>
        }
        text={StratagemText}
      />
    )
  })
}

/**
 * The labels are only marked for translation here, since this runs once at load. The values are
 * what the preference stores as its order.
 */
const ORDERS = [
  { value: 'turn', label: trk('By Turn') },
  { value: 'phase', label: trk('By Phase') },
] as const
const GROUPINGS = [
  { value: 'apart', label: trk('Apart') },
  { value: 'together', label: trk('Together') },
] as const

/** The controls for how the whole app lists stratagems. */
export function StratagemViewBar() {
  // Each control spreads the current view before it sets its own field, or a change of order would
  // drop the grouping. The grouping is stored as a boolean and mapped to "together" or "apart" for
  // the toggle.
  const [view, setView] = usePref(stratagemView)
  return (
    <Labelled tone="muted" label={tr('Stratagems')}>
      <View style={styles.choices}>
        <ChoiceToggle options={ORDERS} value={view.order} onChange={(order) => setView({ ...view, order })} />
        <ChoiceToggle
          options={GROUPINGS}
          value={view.together ? 'together' : 'apart'}
          onChange={(grouping) => setView({ ...view, together: grouping === 'together' })}
        />
      </View>
    </Labelled>
  )
}

const styles = themedSheet(() => ({
  choices: { flexDirection: 'row', flexWrap: 'wrap', columnGap: Spacing.three, rowGap: Spacing.two },
}))
