/*
 * Decides whether the newest release note is news to this player and shows it in a dialog that
 * slides in. Once the player's data is ready, the stored marker is read and whatsNew gives a
 * verdict: show the note, adopt it silently as seen, or do nothing. Even a wanted note stays
 * hidden until no app update is expected. Closing the dialog marks the news as seen, except in a
 * preview, which skips both the check and the marking.
 */
import { useRouter } from 'expo-router'
import { type ReactNode, useEffect, useState } from 'react'
import { Animated, Easing, ScrollView, View } from 'react-native'
import { tg } from '@/i18n/content'
import { printedDateLocal, tr } from '@/i18n/tr'
import { nativeDriver } from '@/platform/nativeDriver'
import { storage } from '@/platform/storage'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Radius, Spacing, themedSheet } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { Dialog } from '@/ui/Dialog'
import { Icon } from '@/ui/Icon'
import { Text } from '@/ui/Text'
import { useNoUpdateExpected } from '../updates/updateWork'
import { type NoteSpan, PATCH_NOTES, type PatchNote } from './patchNotes'
import { markNewsSeen } from './seen'
import { ANNOUNCEMENT_SEEN_KEY, whatsNew } from './whatsNew'

interface AnnouncementProps {
  /** Always shows the newest release, and doesn't mark it as seen. */
  preview?: boolean
  /** Whether the player's data has loaded. */
  ready?: boolean
  /**
   * Passed to whatsNew, which weighs it in its verdict.
   */
  newcomer?: boolean
}

/**
 * Undefined if there are no notes, which is why the effect and the render both check it.
 */
const [note] = PATCH_NOTES

/** Shows a returning player once what is new in the latest release. */
export function Announcement({ preview = false, ready = false, newcomer = false }: AnnouncementProps) {
  const router = useRouter()
  const [wanted, setWanted] = useState(preview)
  // Show no news while a newer version of the app is expected: it may bring other news.
  const settled = useNoUpdateExpected()
  // False until the player's data has loaded, so the verdict isn't based on a `newcomer` value
  // that may still change.
  const decides = ready && !preview

  useEffect(() => {
    if (!decides || !note) return
    // Cleared when the effect is cleaned up, so a read that finishes after unmounting, or after
    // `newcomer` has changed, neither sets state nor marks anything. If the read fails, the dialog
    // stays closed and the marker is left as it was.
    let isThere = true
    storage.get(ANNOUNCEMENT_SEEN_KEY).then(
      (seen) => {
        if (!isThere) return
        const verdict = whatsNew(note, seen, { now: Date.now(), newcomer })
        // The release is marked as seen without being shown, as the next line leaves the dialog
        // closed for this verdict.
        if (verdict === 'adopt') void markNewsSeen()
        setWanted(verdict === 'show')
      },
      () => {},
    )
    return () => {
      isThere = false
    }
  }, [decides, newcomer])

  // Must stay below the hooks, which have to run in the same order on each render.
  if (!note) return null
  // Every way out of the dialog comes through here, including the button that leads to the patch
  // notes, so the note counts as seen whichever one the player picks.
  function close() {
    setWanted(false)
    if (!preview) void markNewsSeen()
  }
  return (
    <Dialog visible={wanted && (preview || settled)} onClose={close}>
      <Rising>
        <Release note={note} />
      </Rising>
      <AccentButton
        fullWidth
        title={tr('See what changed')}
        onPress={() => {
          // Closes first, so the dialog isn't left open over the page that is pushed next.
          close()
          router.push('/patch-notes')
        }}
      />
      <AccentButton fullWidth variant="ghost" title={tr('Not now')} onPress={close} />
    </Dialog>
  )
}

const RISE_MS = 190

/** Slides up a little as it appears. */
function Rising({ children }: { children: ReactNode }) {
  // Held in state so that re-renders keep the same value; a new one would start again at 0 and
  // hide the content.
  const [progress] = useState(() => new Animated.Value(0))
  useEffect(() => {
    const easing = Easing.out(Easing.cubic)
    Animated.timing(progress, {
      toValue: 1,
      duration: RISE_MS,
      easing,
      useNativeDriver: nativeDriver,
    }).start()
  }, [progress])
  // Maps the progress from 0 to 1 onto a range. At 0.5 the content sits 7 below its place at a
  // scale of 0.985.
  const between = (from: number, to: number) =>
    progress.interpolate({ inputRange: [0, 1], outputRange: [from, to] })
  const transform = [{ translateY: between(14, 0) }, { scale: between(0.97, 1) }]
  return (
    <Animated.View style={[styles.shrinking, { opacity: progress, transform }]}>{children}</Animated.View>
  )
}

/**
 * Joins the spans into one string, so strong spans lose their emphasis here. The flag still
 * matters, because it selects tg instead of tr for the translation.
 */
const plain = (spans: readonly NoteSpan[]) =>
  spans.map(({ text, strong }) => (strong ? tg(text) : tr(text))).join('')

/**
 * Shortened view of a release: a group's heading is left out if it repeats the note's title, and
 * each item's body is cut after three lines.
 */
function Release({ note }: { note: PatchNote }) {
  const { accent } = useFactionTheme().faction
  return (
    <>
      <View style={styles.head}>
        <View style={[styles.badge, { borderColor: accent }]}>
          <Icon name="spark" size={14} color={accent} />
          <Text variant="label" color={accent}>
            {tr('What’s New')}
          </Text>
        </View>
        <Text variant="caption" tone="muted">
          {printedDateLocal(note.date)}
        </Text>
      </View>
      <Text variant="heading" accessibilityRole="header">
        {tg(note.title)}
      </Text>
      <ScrollView style={styles.shrinking} contentContainerStyle={styles.body}>
        <Text tone="secondary">{plain(note.lead)}</Text>
        {note.groups.map(({ title, items }) => (
          <View key={title} style={styles.group}>
            {title !== note.title && (
              <Text variant="label" color={accent}>
                {tg(title)}
              </Text>
            )}
            {items.map((item) => (
              <View key={item.title} style={styles.item}>
                <View style={[styles.dot, { backgroundColor: accent }]} />
                <View style={styles.words}>
                  <Text variant="subheading">{tg(item.title)}</Text>
                  {item.body.length > 0 && (
                    <Text variant="bodySm" tone="secondary" numberOfLines={3}>
                      {plain(item.body)}
                    </Text>
                  )}
                </View>
              </View>
            ))}
          </View>
        ))}
      </ScrollView>
    </>
  )
}

/**
 * `shrinking` is set on both the animated wrapper and the scroll view inside it. Both must be able
 * to shrink, so that a long note scrolls instead of pushing the buttons out of the dialog.
 */
const styles = themedSheet(() => ({
  shrinking: { flexShrink: 1, flexGrow: 0, gap: Spacing.two },
  head: { flexDirection: 'row', alignItems: 'center', justifyContent: 'space-between', gap: Spacing.two },
  badge: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: Spacing.one,
    paddingHorizontal: Spacing.two,
    paddingVertical: Spacing.one,
    borderWidth: 1,
    borderRadius: Radius.pill,
  },
  body: { gap: Spacing.three, paddingBottom: Spacing.two },
  group: { gap: Spacing.two },
  item: { flexDirection: 'row', gap: Spacing.two },
  dot: { width: 6, height: 6, marginTop: 8, borderRadius: 3 },
  words: { flex: 1 },
}))
