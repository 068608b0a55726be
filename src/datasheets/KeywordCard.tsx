/*
 * Shows one rule card over a veil, beside the spot that was tapped. Inside a modal that offers a
 * layer, the card element is handed to that modal through context and nothing is drawn in place;
 * elsewhere the card gets a modal of its own. Both ways end in the same layer component, which
 * measures itself, lets `placeCard` work out the position and closes on a press outside the card.
 * The caller owns the state: the card stays until `entry` becomes null or the component unmounts.
 */
import { type ReactNode, use, useEffect, useRef, useState } from 'react'
import { Dimensions, ScrollView, StyleSheet, useWindowDimensions, View } from 'react-native'
import { useSafeAreaInsets } from 'react-native-safe-area-context'
import { placeholdersAsLetters } from '@/i18n/glossary'
import { tr } from '@/i18n/tr'
import { Pressable } from '@/platform/Pressable'
import { hexToRgba } from '@/theme/colour'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Palette, Radius, Spacing, themedSheet } from '@/theme/tokens'
import { useGameText } from '@/ui/gameText'
import { Modal, ModalLayerContext } from '@/ui/Modal'
import { Text } from '@/ui/Text'
import { placeCard, type Rect } from './cardPlacement'
import { RulesBody } from './RulesBody'
import type { KeywordEntry } from './rulesKeywords'

export interface KeywordCardProps {
  /** The entry to show; the card is hidden if there is none. */
  entry: KeywordEntry | null
  /** Position of what the player tapped, in window coordinates. The card is shown beside it. */
  anchor: Rect | null
  /**
   * Inside a modal this can run twice for one closing: once for the press on the backdrop, and
   * again when the card is then removed. It must therefore be harmless to repeat, as setting a
   * state to null is.
   */
  onClose: () => void
  /** Shown in place of the entry's text. */
  body?: ReactNode
}

/** A card with the rule of a keyword. Inside a modal it is shown on that modal, otherwise in one of its own. */
export function KeywordCard(props: KeywordCardProps) {
  const { entry, onClose } = props
  if (use(ModalLayerContext)) return <CardInWindow {...props} />
  return (
    <Modal visible={entry !== null} transparent animationType="fade" onRequestClose={onClose}>
      <KeywordCardLayer {...props} />
    </Modal>
  )
}

function CardInWindow({ entry, anchor, body, onClose }: KeywordCardProps) {
  const setLayer = use(ModalLayerContext)
  // Holds the newest callback, so the effect below needn't depend on it. An inline `onClose` would
  // otherwise hand over a new layer on each render.
  const latest = useRef(onClose)
  latest.current = onClose
  const shown = entry !== null
  useEffect(() => {
    if (!entry) return
    const close = () => latest.current()
    setLayer?.(<ClosingLayer entry={entry} anchor={anchor} body={body} onClose={close} />)
  }, [entry, anchor, body, setLayer])
  // Depends on whether there is a card, not on which one, so the layer is emptied when the entry
  // becomes null or this component unmounts, but not when one entry replaces another.
  useEffect(() => {
    if (shown) return () => setLayer?.(null)
  }, [shown, setLayer])
  return null
}

/** Calls `onClose` when the card disappears, since the modal's back action removes it without doing so. */
function ClosingLayer(props: KeywordCardProps) {
  const latest = useRef(props.onClose)
  latest.current = props.onClose
  // The empty dependency list makes the cleanup run on unmounting, and the ref gives it the
  // callback of the last render.
  useEffect(() => () => latest.current(), [])
  return <KeywordCardLayer {...props} />
}

/** The card, on a backdrop that closes it when pressed. */
function KeywordCardLayer({ entry, anchor, onClose, body }: KeywordCardProps) {
  const { accent } = useFactionTheme().faction
  const tg = useGameText()
  const window = useWindowDimensions()
  const insets = useSafeAreaInsets()
  const [screenHeight] = useState(() => Dimensions.get('screen').height)
  const layer = useRef<View>(null)
  // Undefined until the first measurement. Until then the card is placed as if the layer filled
  // the window, and is kept transparent so that it isn't seen to jump.
  const [measured, setMeasured] = useState<{ top: number; height: number }>()
  const { top, height } = measured ?? { top: 0, height: window.height }
  const measure = () =>
    layer.current?.measureInWindow((_x, y, _width, tall) =>
      setMeasured((now) => (now?.top === y && now.height === tall ? now : { top: y, height: tall })),
    )
  // With a screen of 850 and a layer at 50 that is 780 high, `below` is 20. A bottom inset of 34
  // then adds only the 14 that reach into the layer.
  const place = placeCard(anchor, {
    top,
    height,
    windowWidth: window.width,
    insetTop: insets.top,
    insetBottom: insets.bottom,
    below: screenHeight - top - height,
  })
  return (
    <View ref={layer} onLayout={measure} style={StyleSheet.absoluteFill}>
      <Pressable
        testID="card-backdrop"
        accessibilityRole="button"
        accessibilityLabel={tr('Close')}
        tabIndex={-1}
        onPress={onClose}
        style={[StyleSheet.absoluteFill, { backgroundColor: Palette.veil }]}
      />
      {entry && (
        <View
          testID="keyword-card"
          style={[styles.card, place, { borderColor: hexToRgba(accent, 0.5), opacity: measured ? 1 : 0 }]}
        >
          <View style={styles.head}>
            <Text variant="subheading" color={accent}>
              {placeholdersAsLetters(tg(entry.title))}
            </Text>
          </View>
          {body || entry.text ? (
            <ScrollView style={styles.scroll} contentContainerStyle={styles.body}>
              {body ?? <RulesBody text={placeholdersAsLetters(entry.text)} />}
            </ScrollView>
          ) : null}
        </View>
      )}
    </View>
  )
}

/**
 * The scroll area shrinks but doesn't grow: a short rule gives a short card, and a long one
 * scrolls under its title once `maxHeight` is reached.
 */
const styles = themedSheet(() => ({
  card: {
    position: 'absolute',
    overflow: 'hidden',
    borderRadius: Radius.md,
    borderWidth: StyleSheet.hairlineWidth,
    backgroundColor: Palette.surfaceElevated,
  },
  head: {
    paddingHorizontal: Spacing.three,
    paddingVertical: Spacing.two,
    borderBottomWidth: StyleSheet.hairlineWidth,
    borderBottomColor: Palette.line,
  },
  scroll: { flexGrow: 0, flexShrink: 1 },
  body: { padding: Spacing.three },
}))
