/*
 * Shows the state of photo syncing and lets the player switch it, start it by hand and see how
 * much is stored. The sync store drives the switch, the status line and the dot, and presses call
 * back into `sync`, so the panel keeps no copy of that state. It only remembers whether a switch
 * is under way. Separately, the photo store supplies the totals at the bottom, which therefore
 * update without redrawing the rest.
 */
import { use, useReducer, useState } from 'react'
import { Animated, Easing, View } from 'react-native'
import { useStore } from 'zustand'
import { useShallow } from 'zustand/react/shallow'
import { tr, trn } from '@/i18n/tr'
import { nativeDriver } from '@/platform/nativeDriver'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { accentOnPage, Palette, Spacing, themedSheet } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { Notice } from '@/ui/Notice'
import { Panel } from '@/ui/Panel'
import { usePageEffect } from '@/ui/pageOpening'
import { Segments } from '@/ui/Segments'
import { Text } from '@/ui/Text'
import { type Photos, PhotosContext } from './photos'
import { formatBytes, SYNC_ABOUT, SYNC_HOW, syncLine } from './texts'

/** How often texts like "2 min ago" are updated. */
const REDRAW_MS = 30_000
/**
 * Length of one leg. Fading out and back takes two, so a full pulse lasts 1.4 seconds.
 */
const PULSE_MS = 700
const PULSE_TO = 0.35

/** Turns Photo Sync on and off, and shows its progress. While the panel is open, it keeps looking for other devices. */
export function PhotoSyncPanel() {
  const photos = use(PhotosContext)
  return photos && <SyncPanel photos={photos} />
}

function SyncPanel({ photos }: { photos: Photos }) {
  const { sync } = photos
  const state = useStore(sync.data)
  const { enabled, signedIn, phase, error } = state
  const [changing, setChanging] = useState(false)
  // The count itself is never read. Raising it makes the panel render again, so that `syncLine`
  // words the elapsed time afresh although the store hasn't changed.
  const [, redraw] = useReducer((count: number) => count + 1, 0)

  // Passes on what `hold` returns as the effect's cleanup, so the hold ends when syncing is
  // switched off or the effect is torn down.
  usePageEffect(() => (enabled ? sync.hold() : undefined), [enabled, sync])
  usePageEffect(() => {
    const timer = setInterval(redraw, REDRAW_MS)
    return () => clearInterval(timer)
  }, [])

  async function change(on: boolean): Promise<void> {
    // Ignores presses during a switch, and presses on the segment that is already selected.
    if (changing || on === enabled) return
    setChanging(true)
    await sync.setEnabled(on)
    setChanging(false)
  }

  const isSyncing = phase === 'syncing'
  // Decides whether the dot pulses. A finished connection still counts, whereas the hint on how to
  // sync is hidden once connected.
  const isActive = isSyncing || phase === 'looking' || phase === 'connected'
  return (
    <Panel title={tr('Photo Sync')}>
      <View style={styles.rows}>
        <Text variant="bodySm" tone="secondary">
          {tr(SYNC_ABOUT)}
        </Text>
        <Segments
          value={enabled ? 'on' : 'off'}
          disabled={changing}
          onChange={(value) => void change(value === 'on')}
          options={[
            { value: 'off', label: tr('Off'), accessibilityLabel: tr('Turn Photo Sync off') },
            { value: 'on', label: tr('On'), accessibilityLabel: tr('Turn Photo Sync on') },
          ]}
        />
        <View style={styles.status}>
          <Dot isOn={phase !== 'off' && phase !== 'signed-out'} pulses={isActive} />
          <Text variant="bodySm" accessibilityLiveRegion="polite" style={styles.line}>
            {syncLine(state)}
          </Text>
        </View>
        {enabled && signedIn && phase !== 'connected' && !isSyncing && (
          <Text variant="caption" tone="muted">
            {tr(SYNC_HOW)}
          </Text>
        )}
        <Notice text={error} tone="danger" />
        {enabled && signedIn && (
          <AccentButton
            fullWidth
            variant="outline"
            title={isSyncing ? tr('Syncing…') : tr('Sync Now')}
            disabled={isSyncing}
            onPress={sync.syncNow}
          />
        )}
        <StoredPhotos photos={photos} />
      </View>
    </Panel>
  )
}

function StoredPhotos({ photos }: { photos: Photos }) {
  // The selector builds a new object on each call, so `useShallow` compares its fields instead; by
  // identity, each result would look like a change. Two photos of 300 and 500 bytes give a count
  // of 2 and 800 bytes, and an empty index gives zeros.
  const { count, bytes } = useStore(
    photos.data,
    useShallow(({ index }) => ({
      count: index.size,
      bytes: [...index.values()].reduce((sum, photo) => sum + photo.bytes, 0),
    })),
  )
  return (
    <Text variant="caption" tone="muted">
      {tr('{v} on this device · {bytes}', {
        v: trn(count, '{n} photo', '{n} photos'),
        bytes: formatBytes(bytes),
      })}
    </Text>
  )
}

function Dot({ isOn, pulses }: { isOn: boolean; pulses: boolean }) {
  const { accent } = useFactionTheme().faction
  // Created once through the initialiser, so that renders in the middle of a pulse keep the same
  // animated value.
  const [opacity] = useState(() => new Animated.Value(1))
  usePageEffect(() => {
    if (!pulses) return
    const leg = (toValue: number) =>
      Animated.timing(opacity, {
        toValue,
        duration: PULSE_MS,
        easing: Easing.inOut(Easing.sin),
        useNativeDriver: nativeDriver,
      })
    // Ends at full opacity, where the next round begins, so the loop repeats without a jump.
    const pulse = Animated.loop(Animated.sequence([leg(PULSE_TO), leg(1)]))
    pulse.start()
    // Stopping freezes the dot at whatever opacity it has reached, so it is set back to 1;
    // otherwise a resting dot could stay dim.
    return () => {
      pulse.stop()
      opacity.setValue(1)
    }
  }, [pulses, opacity])
  const colour = isOn ? accentOnPage(accent) : Palette.textMuted
  return <Animated.View style={[styles.dot, { opacity, backgroundColor: colour }]} />
}

const styles = themedSheet(() => ({
  rows: { gap: Spacing.three },
  status: { flexDirection: 'row', alignItems: 'center', gap: Spacing.two },
  line: { flex: 1 },
  dot: { width: 8, height: 8, borderRadius: 4 },
}))
