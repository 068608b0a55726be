/*
 * Shows rules prose and keeps the state of the card that a tapped keyword opens. `RulesBody`
 * reports the entry and its paragraph, the paragraph is measured in the window, and the result
 * becomes the card's anchor. The caller's single style is divided beforehand, because the body
 * styles its block and its paragraphs separately.
 */
import { useState } from 'react'
import { type StyleProp, StyleSheet, type TextStyle, type ViewStyle } from 'react-native'
import type { Rect } from './cardPlacement'
import { KeywordCard } from './KeywordCard'
import { RulesBody, type RulesBodyProps } from './RulesBody'
import type { KeywordEntry } from './rulesKeywords'

export { Paragraph } from './RulesBody'

export interface RulesTextProps
  extends Pick<RulesBodyProps, 'text' | 'variant' | 'tone' | 'color' | 'numberOfLines'> {
  style?: StyleProp<TextStyle>
  /** If set, no keyword becomes a link. */
  inert?: boolean
}

/**
 * These keys place the block within its parent. Left on the paragraphs, they would stretch or
 * align each of them instead.
 */
const BOX_KEYS: readonly string[] = ['flex', 'flexGrow', 'flexShrink', 'flexBasis', 'alignSelf']

/** Splits a style into the part for the whole block and the part for each paragraph. */
function splitRulesStyle(style: TextStyle | undefined): { box?: ViewStyle; paragraph?: TextStyle } {
  if (!style) return {}
  const entries = Object.entries(style)
  const box = entries.filter(([key, value]) => BOX_KEYS.includes(key) && value !== undefined)
  // { flex: 1, color: 'red' } becomes a box of { flex: 1 } and a paragraph style of { color: 'red'
  // }.
  return {
    ...(box.length ? { box: Object.fromEntries(box) } : {}),
    paragraph: Object.fromEntries(entries.filter(([key]) => !BOX_KEYS.includes(key))),
  }
}

/** Rules prose. Tapping a keyword shows its rule on a card. */
export function RulesText({ style, inert = false, ...options }: RulesTextProps) {
  const [card, setCard] = useState<{ entry: KeywordEntry; anchor: Rect | null }>()
  const onKeyword: RulesBodyProps['onKeyword'] = (entry, paragraph) => {
    // Without an element there is nothing to measure, and the card goes to the top left margin.
    if (!paragraph) return setCard({ entry, anchor: null })
    paragraph.measureInWindow((x, y, width, height) => setCard({ entry, anchor: { x, y, width, height } }))
  }
  return (
    <RulesBody
      {...options}
      {...splitRulesStyle(StyleSheet.flatten(style))}
      onKeyword={inert ? undefined : onKeyword}
    >
      {card && <KeywordCard {...card} onClose={() => setCard(undefined)} />}
    </RulesBody>
  )
}
