/*
 * Pins the title of an open section in a bar once its heading has scrolled above the page's line,
 * and collapses the section when the bar is pressed. Open sections register with the host from the
 * context; registering, removing and scrolling all ask for a measuring pass over the registered
 * sections. When all have answered, `pickPinned` chooses from the samples, and only a changed id
 * or title reaches React state. Passes never overlap: a request during one leads to another pass
 * after it.
 */
import { createContext, type ReactNode, type RefObject, use, useEffect, useRef, useState } from 'react'
import { StyleSheet, View } from 'react-native'
import { tr } from '@/i18n/tr'
import { Pressable } from '@/platform/Pressable'
import { scrollPageBehindProps } from '@/platform/scrollPageBehindProps'
import { hexToRgba } from '@/theme/colour'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Palette, Radius, Spacing, themedSheet } from '@/theme/tokens'
import { Icon } from './Icon'
import { collapseTarget, pickPinned, type SectionPosition, STICKY_HEAD_HEIGHT } from './stickyHeadRules'
import { Text } from './Text'

export { STICKY_HEAD_HEIGHT } from './stickyHeadRules'

/**
 * What an open section gives the host. Title and collapse are functions, so the host gets their
 * current versions when it calls them.
 */
export interface StickyHead {
  id: string
  headRef: RefObject<View | null>
  /** The whole section. */
  bodyRef: RefObject<View | null>
  title(): string
  collapse(): void
}

export interface StickyHeadHost {
  /** Returns the function that removes the section. */
  register(head: StickyHead): () => void
}

export const StickyHeadCtx = createContext<StickyHeadHost | undefined>(undefined)

interface StickySection {
  id: string
  open: boolean
  title: string
  collapse: () => void
}

/** Lets the head of an open section pin at the top of a page that hosts sticky heads. */
export function useStickyHead({ id, open, title, collapse }: StickySection) {
  const host = use(StickyHeadCtx)
  const headRef = useRef<View>(null)
  const bodyRef = useRef<View>(null)
  // Kept in a ref so that a new title or collapse function on a later render doesn't make the
  // effect register the section again.
  const latest = useRef({ title, collapse })
  latest.current = { title, collapse }
  useEffect(() => {
    // A closed section isn't registered. Closing or unmounting it runs the function returned by
    // `register`, which also lets go of its pin.
    if (!host || !open) return
    return host.register({
      id,
      headRef,
      bodyRef,
      title: () => latest.current.title,
      collapse: () => latest.current.collapse(),
    })
  }, [host, open, id])
  return { headRef, bodyRef }
}

interface HostOptions {
  /** A section's heading is pinned once it has scrolled above this line, measured from the top of the window. */
  line: number
  /** Scrolls the page's scroll view to a content offset, animated. */
  scrollTo: (offset: number) => void
}

interface PinnedHead {
  id: string
  title: string
}

/** Called by a page whose section heads should pin to its top. */
export function useStickyHeadHost(options: HostOptions) {
  const [pinned, setPinned] = useState<PinnedHead>()
  const latest = useRef(options)
  latest.current = options
  // Created once, so `host.ctx` stays the same object and sections don't register again on each
  // render of the page. The host reads the options through the ref and so sees a changed line.
  const [host] = useState(() => createHost(() => latest.current, setPinned))

  const bar: ReactNode = pinned && (
    <StickyHeadBar
      title={pinned.title}
      top={options.line + Spacing.two}
      onPress={() => host.collapse(pinned.id)}
    />
  )
  return { ctx: host.ctx, onScroll: host.onScroll, bar, shown: pinned !== undefined }
}

function createHost(options: () => HostOptions, setPinned: (next: PinnedHead | undefined) => void) {
  const heads = new Map<string, StickyHead>()
  let offset = 0
  let pinned: PinnedHead | undefined
  /** The sections whose positions are still being measured. */
  let asked: Set<StickyHead> | undefined
  let samples: SectionPosition[] = []
  // Set when a measurement is asked for during a pass. Five scroll events in one pass still cause
  // just one more pass.
  let again = false

  function pin(next: PinnedHead | undefined) {
    // Passes follow scroll events closely, so an unchanged result must not set state, or the page
    // would re-render each time.
    if (next?.id === pinned?.id && next?.title === pinned?.title) return
    pinned = next
    setPinned(next)
  }

  function measure() {
    if (asked) {
      again = true
      return
    }
    samples = []
    asked = new Set(heads.values())
    // Loops over a copy, because an answer that comes at once deletes its head from the set.
    for (const head of [...asked]) ask(head)
    // With no sections registered nobody answers, so this call has to end the pass; otherwise
    // `asked` would stay set and block later ones.
    finishIfAnswered()
  }

  function ask(head: StickyHead) {
    // Remembers the pass this question belongs to. An answer that comes after the pass has ended,
    // or a second one from the same head, is dropped.
    const pass = asked
    const answer = (sample?: SectionPosition) => {
      if (asked !== pass || !pass?.delete(head)) return
      if (sample) samples.push(sample)
      finishIfAnswered()
    }
    const body = head.bodyRef.current
    // A section whose views aren't mounted answers without a sample, so the pass doesn't wait for
    // it.
    if (!head.headRef.current || !body) return answer()
    head.headRef.current.measureInWindow((_x, headY, _width, headH) =>
      body.measureInWindow((_bodyX, bodyY, _bodyWidth, bodyH) =>
        answer({ id: head.id, headY, headH, bodyY, bodyH }),
      ),
    )
  }

  function finishIfAnswered() {
    if (!asked || asked.size > 0) return
    // Cleared before the result is used, so that the `measure` call below can start a new pass.
    asked = undefined
    const winner = pickPinned(samples, options().line)
    const head = winner && heads.get(winner.id)
    pin(head && { id: head.id, title: head.title() })
    if (!again) return
    again = false
    measure()
  }

  const ctx: StickyHeadHost = {
    register(head) {
      heads.set(head.id, head)
      measure()
      return () => {
        // Remove the section only if no other one with the same id has replaced it.
        if (heads.get(head.id) === head) heads.delete(head.id)
        // Stop waiting for the section's position: its views may never report one any more.
        if (asked?.delete(head)) finishIfAnswered()
        measure()
      }
    },
  }

  return {
    ctx,
    // Stores the offset before measuring, since `collapse` needs the latest one to work out its
    // target.
    onScroll(next: number) {
      offset = next
      measure()
    },
    collapse(id: string) {
      const head = heads.get(id)
      if (!head?.headRef.current) return head?.collapse()
      // Measures while the section is still open, because collapsing changes the layout. The
      // target is then worked out from the head's position and the scroll offset together.
      head.headRef.current.measureInWindow((_x, y) => {
        const { line, scrollTo } = options()
        head.collapse()
        scrollTo(collapseTarget(offset, y, line))
      })
    },
  }
}

interface StickyHeadBarProps {
  title: string
  top: number
  onPress: () => void
}

function StickyHeadBar({ title, top, onPress }: StickyHeadBarProps) {
  const { accent } = useFactionTheme().faction
  return (
    <View {...scrollPageBehindProps} style={[styles.place, { top }]}>
      <Pressable
        accessibilityRole="button"
        accessibilityLabel={tr('Collapse {name}', { name: title })}
        onPress={onPress}
        style={({ pressed }) => [
          styles.bar,
          { borderColor: hexToRgba(accent, 0.5) },
          pressed && styles.pressed,
        ]}
      >
        <View style={[styles.rail, { backgroundColor: accent }]} />
        <Text variant="subheading" numberOfLines={1} style={styles.title}>
          {title}
        </Text>
        <Text variant="label" color={accent}>
          {tr('COLLAPSE')}
        </Text>
        <View style={styles.up}>
          <Icon name="chevron-down" size={16} color={accent} />
        </View>
      </Pressable>
    </View>
  )
}

const styles = themedSheet(() => ({
  place: { position: 'absolute', left: Spacing.three, right: Spacing.three, pointerEvents: 'box-none' },
  bar: {
    height: STICKY_HEAD_HEIGHT,
    flexDirection: 'row',
    alignItems: 'center',
    gap: Spacing.two + 2,
    paddingLeft: Spacing.twoAndHalf,
    paddingRight: Spacing.two + 2,
    borderRadius: Radius.md,
    borderWidth: StyleSheet.hairlineWidth,
    backgroundColor: Palette.surface,
    overflow: 'hidden',
    shadowColor: '#000000',
    shadowOpacity: 0.35,
    shadowRadius: 8,
    shadowOffset: { width: 0, height: 4 },
    elevation: 6,
  },
  pressed: { backgroundColor: Palette.surfaceHigh },
  rail: { position: 'absolute', left: 0, top: 0, bottom: 0, width: 4 },
  title: { flex: 1 },
  up: { transform: [{ rotate: '180deg' }] },
}))
