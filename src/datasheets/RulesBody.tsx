/*
 * Draws rules prose as formatted paragraphs, with titled sections in boxes and, on request,
 * keywords as links. The English text is translated first, then split into paragraphs of runs, and
 * these are grouped into a lead, sections and a coda. The English original stays in use beside the
 * translation: it helps to find the section bounds, gives the turn of each section and shows which
 * paragraphs were left untranslated. Each paragraph is drawn by one component that looks up its
 * keywords and reports a tap together with its own text element, so that the caller can measure
 * where it is.
 */
import { type ReactNode, useMemo, useRef } from 'react'
import {
  type ColorValue,
  type Text as PlatformText,
  StyleSheet,
  type TextStyle,
  View,
  type ViewStyle,
} from 'react-native'
import { memoize } from '@/basics/memoize'
import { translatedLabels } from '@/i18n/content'
import { placeholdersAsLetters } from '@/i18n/glossary'
import { tr } from '@/i18n/tr'
import { useFactionTheme } from '@/theme/ThemeProvider'
import {
  accentOnPage,
  FontFamily,
  Palette,
  Radius,
  SMALLEST_TEXT,
  Spacing,
  type TextVariant,
  Type,
  themedSheet,
} from '@/theme/tokens'
import { useGameText } from '@/ui/gameText'
import { Tag } from '@/ui/Tag'
import { Text, type TextProps, type TextTone } from '@/ui/Text'
import {
  CAPS_KEYWORDS,
  formatRulesText,
  type RulesSpan,
  type Paragraph as Runs,
  rulesPlainText,
} from './rulesFormat'
import { type KeywordEntry, keywordFormat, useRulesKeywords } from './rulesKeywords'
import { rulesSections, sectionTurns } from './rulesSections'
import { translatedSpanText } from './translatedSpanText'
import { STRAT_TURN, type TurnKind } from './turns'

/** The text element of one paragraph of rules. */
export const Paragraph = (props: TextProps) => <Text {...props} />

export interface RulesBodyProps {
  /** English rules prose; it is shown in the language of the game data. */
  text: string | null | undefined
  variant?: TextVariant
  tone?: TextTone
  color?: ColorValue
  /**
   * Style of the outer view that holds the whole text.
   */
  box?: ViewStyle
  /**
   * Style of each paragraph. Inside a boxed section its margins are dropped.
   */
  paragraph?: TextStyle
  /** Shows only the first paragraph, cut to this many lines. */
  numberOfLines?: number
  /** Turns known keywords into links. Called on a tap, with the paragraph that holds the keyword. */
  onKeyword?: (entry: KeywordEntry, paragraph: PlatformText | null) => void
  /**
   * Drawn before the paragraphs in the same outer view. Not drawn if the text yields no
   * paragraphs.
   */
  children?: ReactNode
}

const MARGINS = /^margin/
/**
 * Turns { marginTop: 8, color: 'red' } into { color: 'red' }. In a box the section's own gap and
 * padding do the spacing, and margins would add to them.
 */
const withoutMargins = (style: TextStyle | undefined): TextStyle =>
  Object.fromEntries(Object.entries(style ?? {}).filter(([key]) => !MARGINS.test(key)))

/**
 * Unit keywords in capitals, both translated and in English, since lines without a translation contain the English
 * ones.
 */
const translatedCapitals = memoize((tg: (text: string) => string): string[] =>
  CAPS_KEYWORDS.flatMap((keyword) => [keyword, tg(keyword)]).map((keyword) => keyword.toUpperCase()),
)

/** Rules prose with its paragraphs, boxed sections and keywords. */
export function RulesBody(props: RulesBodyProps) {
  const { text: given, variant = 'bodySm', tone = 'secondary', color, numberOfLines, onKeyword } = props
  const { accent } = useFactionTheme().faction
  const source = useRulesKeywords()
  const tg = useGameText()
  // Without a handler the text isn't even formatted for keywords, so none of its runs is looked up
  // or drawn as a link.
  const linked = onKeyword !== undefined
  const text = given ?? ''
  const { paragraphs, lead, sections, coda } = useMemo(() => {
    const shown = tg(text)
    // Undefined if translating changed nothing, which also switches off the options for translated
    // labels and capitals below.
    const english = shown === text ? undefined : text
    const formatted = formatRulesText(shown, {
      ...(linked && keywordFormat(source, english)),
      ...(english && {
        translated: { labels: translatedLabels(english), capitals: translatedCapitals(tg) },
      }),
    })
    // A shortened text is just its first paragraph, without boxes. Otherwise the English text goes
    // along, because the closing paragraphs of a translation are recognised by their English
    // counterparts.
    const split = numberOfLines
      ? { lead: formatted.slice(0, 1), sections: [], coda: [] }
      : rulesSections(formatted, text)
    // All paragraphs are returned beside the split, since the accessibility label is made from
    // them: it holds the whole rule even where only the first paragraph is drawn.
    return { paragraphs: formatted, ...split }
  }, [text, source, tg, linked, numberOfLines])
  // Read from the English text, whose phrases `sectionTurns` knows. The result is used only if it
  // has as many entries as there are sections; with three turns for two sections, no section is
  // marked, rather than the wrong one.
  const turns = useMemo(() => (sections.length ? sectionTurns(text) : []), [sections, text])
  if (!paragraphs.length) return null

  const look = { variant, tone, color }
  // A paragraph whose shown words also occur in the English text counts as untranslated, so its
  // runs still go through the game-text lookup. `place` keeps the keys of equal paragraphs apart.
  const draw = (runs: Runs, place: string, style?: TextStyle) => (
    <RunsOfText
      untranslated={text.includes(rulesPlainText([runs]))}
      // Keeps a paragraph's element for as long as its words stay the same.
      key={`${place} ${rulesPlainText([runs])}`}
      runs={runs}
      look={look}
      accent={accent}
      numberOfLines={numberOfLines}
      style={style}
      lookup={linked ? source.lookup : undefined}
      onKeyword={onKeyword}
    />
  )
  const boxed = withoutMargins(props.paragraph)
  return (
    <View accessible accessibilityLabel={rulesPlainText(paragraphs)} style={[styles.block, props.box]}>
      {props.children}
      {lead.map((runs, at) => draw(runs, `lead ${at}`, props.paragraph))}
      {sections.map(({ head, body }, section) => (
        <Section
          key={`${section} ${rulesPlainText([head])}`}
          turn={turns.length === sections.length ? turns[section] : undefined}
          head={draw(head, 'head', boxed)}
        >
          {body.map((runs, at) => draw(runs, `body ${at}`, boxed))}
        </Section>
      ))}
      {coda.map((runs, at) => draw(runs, `coda ${at}`, props.paragraph))}
    </View>
  )
}

interface SectionProps {
  turn: TurnKind | undefined
  head: ReactNode
  children: ReactNode
}

function Section({ turn, head, children }: SectionProps) {
  // Undefined for a section without a known turn, which then gets neither the coloured bar nor the
  // tag.
  const colours = turn && STRAT_TURN[turn]
  return (
    <View
      testID={`section-${turn ?? 'any'}`}
      style={[styles.section, colours && { borderLeftWidth: 3, borderLeftColor: colours.bar }]}
    >
      {colours ? (
        <View style={styles.head}>
          <View style={styles.shrinking}>{head}</View>
          <Tag label={tr(colours.label)} color={accentOnPage(colours.tag)} />
        </View>
      ) : (
        head
      )}
      {children}
    </View>
  )
}

interface Look {
  variant: TextVariant
  tone: TextTone
  color?: ColorValue
}

interface RunsProps extends Pick<RulesBodyProps, 'onKeyword' | 'numberOfLines'> {
  runs: Runs
  /** The text has no translation, so only its keywords are translated. */
  untranslated?: boolean
  look: Look
  accent: string
  style?: TextStyle
  lookup?: (keyword: string) => KeywordEntry | null
}

/**
 * For paragraphs that are already translated, whose runs must not be looked up a second time.
 */
const asWritten = (text: string) => text

function RunsOfText(props: RunsProps) {
  const { runs, untranslated, look, accent, numberOfLines, style, lookup, onKeyword } = props
  // Given to `onKeyword` on a tap. It is the whole paragraph, so a card is placed beside the
  // paragraph and not beside the single word.
  const element = useRef<PlatformText>(null)
  const gameText = useGameText()
  const tg = untranslated ? gameText : asWritten
  const runStyle = ({ bold, caps }: RulesSpan) => {
    // Capitals win over bold. A variant of size 14 gives 14 * 0.85 = 11.9, rounded to 12, unless
    // `SMALLEST_TEXT` is larger.
    if (caps) return capsStyle(look.variant)
    return bold && inline.bold
  }
  return (
    <Paragraph ref={element} {...look} numberOfLines={numberOfLines} style={style}>
      {runs.map((span, at) => {
        // The position is part of the key because the same words can occur twice in a paragraph.
        const key = `${at} ${span.text}`
        // Null or undefined if the run is no keyword, links are off or the keyword has no known
        // rule. The run is then drawn as ordinary text.
        const entry = span.keyword === undefined ? null : lookup?.(span.keyword)
        if (entry && onKeyword) {
          return (
            <Text
              key={key}
              variant={look.variant}
              color={accent}
              accessibilityRole="button"
              accessibilityLabel={tr('{title}: tap for the rule', {
                title: placeholdersAsLetters(entry.title),
              })}
              onPress={() => onKeyword(entry, element.current)}
              style={inline.link}
            >
              {translatedSpanText(span, tg)}
            </Text>
          )
        }
        return (
          <Text key={key} {...look} style={runStyle(span)}>
            {translatedSpanText(span, tg)}
          </Text>
        )
      })}
    </Paragraph>
  )
}

/** Style of small capitals, whose font size doesn't follow the text scale. */
const capsStyle = (variant: TextVariant): TextStyle => ({
  fontFamily: FontFamily.medium,
  fontSize: Math.max(SMALLEST_TEXT, Math.round(Type[variant].fontSize * 0.85)),
  letterSpacing: 0.4,
})

const inline = StyleSheet.create({
  bold: { fontFamily: FontFamily.semibold },
  link: { textDecorationLine: 'underline', textDecorationStyle: 'dotted' },
})

const styles = themedSheet(() => ({
  block: { gap: Spacing.two },
  section: {
    gap: Spacing.one,
    padding: Spacing.two,
    borderRadius: Radius.sm,
    borderWidth: StyleSheet.hairlineWidth,
    borderColor: Palette.lineStrong,
    backgroundColor: Palette.well,
  },
  head: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: Spacing.two },
  shrinking: { flexShrink: 1 },
}))
