/*
 * Shows and edits how many of an entry's models are painted, built or still on the sprue. Each
 * tracked model counts in exactly one of these: "built" means built but unpainted, and the sprue
 * gets whatever is left, so the steppers send only the other two. The line sums up the progress in
 * words and a bar, and the panel changes it. All changes pass through one function in the panel,
 * which sends either both counts or, to end the tracking, none.
 */
import { use } from 'react'
import { View } from 'react-native'
import { tr } from '@/i18n/tr'
import { Pressable } from '@/platform/Pressable'
import { hexToRgba } from '@/theme/colour'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { Palette, Spacing, themedSheet } from '@/theme/tokens'
import { Chip } from '@/ui/Chip'
import { confirm } from '@/ui/confirm'
import { Icon } from '@/ui/Icon'
import { ModelStepper, StepperLock } from '@/ui/ModelStepper'
import { Text } from '@/ui/Text'
import { useEditCollection } from './CollectionProvider'
import { clampHobby, setHobby } from './edits'
import { type HobbyTally, hobbyOf } from './queries'
import type { CollectionEntry, HobbyProgress } from './records'

/**
 * Makes `untracked` optional, so that a tally without it can be shown too. A missing number is
 * treated like 0.
 */
type Progress = Omit<HobbyTally, 'untracked'> & Partial<Pick<HobbyTally, 'untracked'>>

/** "3 painted · 5 built · 2 on sprue", followed by the models whose progress isn't tracked. */
export const hobbyProgressText = ({ painted, built, onSprue, untracked }: Progress): string =>
  tr('{painted} painted · {built} built · {onSprue} on sprue{v}', {
    painted,
    built,
    onSprue,
    v: untracked ? tr(' · {untracked} untracked', { untracked }) : '',
  })

interface HobbyBarProps {
  tally: Progress
  accent: string
  height?: number
}

/** Bar that shows how many models are painted, built and on the sprue. */
export function HobbyBar({ tally, accent, height = 4 }: HobbyBarProps) {
  useThemeRepaint()
  // Runs from the most finished to the least. Untracked models still take up width but are
  // transparent, so the bar's background shows there. The colours also serve as React keys and
  // therefore have to differ.
  const shares = [
    { count: tally.painted, colour: accent },
    { count: tally.built, colour: hexToRgba(accent, 0.45) },
    { count: tally.onSprue, colour: Palette.lineStrong },
    { count: tally.untracked ?? 0, colour: 'transparent' },
  ].filter(({ count }) => count > 0)
  // With all counts at 0 there would be nothing but an empty track.
  if (!shares.length) return null
  // The counts are used directly as `flexGrow`, so no percentages are needed: 3 painted, 5 built
  // and 2 on the sprue fill 30, 50 and 20 percent of the width.
  return (
    <View style={[styles.bar, { height, borderRadius: height / 2 }]}>
      {shares.map(({ count, colour }) => (
        <View key={colour} style={{ flexGrow: count, backgroundColor: colour }} />
      ))}
    </View>
  )
}

interface HobbyLineProps {
  entry: CollectionEntry
  accent: string
  open: boolean
  onToggle: () => void
}

/** Sums up a row's painting progress; a press opens or closes the row. */
export function HobbyLine({ entry, accent, open, onToggle }: HobbyLineProps) {
  useThemeRepaint()
  // Having no tally isn't the same as a tally of zeros: without one, the line says "Not tracked"
  // and has no bar.
  const hobby = hobbyOf(entry)
  // An entry can exist with 0 models, for instance if it is only wished for. It has no progress to
  // sum up.
  if (!entry.models) return null
  return (
    <Pressable
      accessibilityRole="button"
      accessibilityLabel={tr('Hobby progress')}
      accessibilityState={{ expanded: open }}
      hitSlop={12}
      onPress={onToggle}
      style={styles.line}
    >
      <View style={styles.summary}>
        <Text variant="caption" color={accent} style={styles.words}>
          {hobby ? hobbyProgressText(hobby) : tr('Not tracked')}
        </Text>
        <Icon name={open ? 'chevron-down' : 'chevron-right'} size={12} color={accent} />
      </View>
      {hobby && <HobbyBar tally={hobby} accent={accent} height={3} />}
    </Pressable>
  )
}

/** Steppers for how many of a row's models are painted and built. */
export function HobbyPanel({ entry, accent }: { entry: CollectionEntry; accent: string }) {
  useThemeRepaint()
  const edit = useEditCollection()
  const locked = use(StepperLock)
  const { models } = entry
  if (!models) return null
  // The remainder below is right only if painted and built together don't exceed the models, so
  // the saved counts are clamped to the present number first.
  const kept = clampHobby(models, entry.hobby)
  // An untracked entry starts from zeros, and the first change to a stepper begins the tracking.
  const { painted, built } = kept ?? { painted: 0, built: 0 }
  // Derived, never sent: 10 models with 3 painted and 5 built leave 2.
  const onSprue = models - painted - built
  // Called without an argument, it sets the progress to undefined, which ends the tracking.
  const change = (hobby?: HobbyProgress) => edit((now, at) => setHobby(now, entry, hobby, at))
  const stop = () => {
    // With both counts at 0 nothing would be lost, so there is no need to ask.
    if (!painted && !built) return change()
    confirm({
      title: tr('Stop tracking?'),
      message: tr('This deletes your painted and built counts.'),
      buttons: [
        { text: tr('Cancel'), style: 'cancel' },
        { text: tr('Stop'), style: 'destructive', onPress: () => change() },
      ],
    })
  }
  // Painted may rise to all models, so built has to give way: with 10 models, 3 painted and 7
  // built, raising painted to 5 lowers built to min(7, 5) = 5. Models on the sprue are used up
  // first: from 3 painted and 5 built, a fourth painted one leaves built at 5. Built itself stops
  // at the unpainted models and so never reduces painted. The chips appear only where they would
  // change something.
  return (
    <View style={styles.panel}>
      <View style={styles.row}>
        <Text variant="bodySm">{tr('Painted')}</Text>
        <ModelStepper
          small
          value={painted}
          max={models}
          accentColor={accent}
          accessibilityLabel={tr('Painted')}
          onChange={(count) => change({ painted: count, built: Math.min(built, models - count) })}
        />
      </View>
      <View style={styles.row}>
        <Text variant="bodySm">{tr('Built')}</Text>
        <ModelStepper
          small
          value={built}
          max={models - painted}
          accentColor={accent}
          accessibilityLabel={tr('Built, unpainted')}
          onChange={(count) => change({ painted, built: count })}
        />
      </View>
      <View style={styles.row}>
        <Text variant="bodySm">{tr('On sprue')}</Text>
        <Text variant="stat" tone="secondary">
          {onSprue}
        </Text>
      </View>
      {!locked && (
        <View style={styles.quick}>
          {onSprue > 0 && (
            <Chip
              small
              on={false}
              label={tr('ALL BUILT')}
              onPress={() => change({ painted, built: models - painted })}
            />
          )}
          {painted < models && (
            <Chip
              small
              on={false}
              label={tr('ALL PAINTED')}
              onPress={() => change({ painted: models, built: 0 })}
            />
          )}
          {kept && <Chip small on={false} label={tr('STOP TRACKING')} onPress={stop} />}
        </View>
      )}
    </View>
  )
}

/**
 * The bar hides its overflow, so that the square segments are cut to its rounded ends.
 */
const styles = themedSheet(() => ({
  bar: { flexDirection: 'row', overflow: 'hidden', backgroundColor: Palette.well },
  line: { gap: Spacing.one },
  summary: { flexDirection: 'row', alignItems: 'center', gap: Spacing.one },
  words: { flexShrink: 1 },
  panel: { gap: Spacing.two },
  row: { flexDirection: 'row', alignItems: 'center', justifyContent: 'space-between', gap: Spacing.two },
  quick: { flexDirection: 'row', flexWrap: 'wrap', gap: Spacing.two },
}))
