/*
 * Lists the secondary missions as collapsed panels that open to show their notes, action and
 * scoring. The cards are sorted once when the module loads, searched through their names and
 * texts, and drawn by a memoized component. That one hands the fixed and tactical variants to the
 * same helper, which draws nothing for a variant the card lacks.
 */
import { memo } from 'react'
import { View } from 'react-native'
import { tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { useFactionTheme, useThemeRepaint } from '@/theme/ThemeProvider'
import { Spacing, themedSheet } from '@/theme/tokens'
import { Panel } from '@/ui/Panel'
import { Text } from '@/ui/Text'
import { SECONDARY_INFO, type SecondaryCard, type SecondaryVariant } from '@/w40k/data/secondaryCards'
import { searchText } from '@/w40k/lists/unitSearch'
import { ActionBlock } from '../missions/ActionBlock'
import { ScoringRow } from '../missions/ScoringRow'
import { ReferencePage } from './ReferencePage'
import { useTextSearch } from './useTextSearch'

type Named = readonly [name: string, card: SecondaryCard]

/**
 * Sorts by the stored name, not the translated one, so the order can look different in another
 * language. Object.entries returns a new array, so sorting does not touch the source.
 */
const CARDS: readonly Named[] = Object.entries(SECONDARY_INFO).sort(([a], [b]) => a.localeCompare(b))

/**
 * A missing variant gives an empty array, which adds nothing when spread. Only words are
 * searchable, not points: a variant with when A and scoring labels B and C gives A, B, C.
 */
const variantText = (variant?: SecondaryVariant): string[] =>
  variant ? [variant.when, ...variant.scoring.map(({ label }) => label)] : []

const textOf = ([name, { whenDrawn, note, action, fixed, tactical }]: Named) =>
  searchText(name, whenDrawn, note, action, ...variantText(fixed), ...variantText(tactical))

/** Every secondary mission with its full scoring. */
export function SecondariesScreen() {
  const search = useTextSearch(CARDS, textOf)
  return (
    <ReferencePage
      title={tr('Secondary Missions')}
      overline={tr('Rules Reference')}
      placeholder={tr('Search a card or what it scores…')}
      search={search}
      note={tr(
        'Quorvel’s own summaries of each card. Check the official deck if a game turns on the exact wording.',
      )}
    >
      {search.found.map(([name, card]) => (
        <Card key={name} name={name} card={card} />
      ))}
    </ReferencePage>
  )
}

const Card = memo(function Card({ name, card }: { name: string; card: SecondaryCard }) {
  const { whenDrawn, note, action, fixed, tactical } = card
  // Needed because the memo would otherwise keep the old colours after a change of theme.
  useThemeRepaint()
  return (
    <Panel collapsible defaultCollapsed title={tg(name)}>
      <View style={styles.card}>
        {whenDrawn && (
          <Text variant="caption" tone="secondary">
            <Text variant="label" tone="muted">
              {tr('WHEN DRAWN')}
            </Text>
            {`  ${tg(whenDrawn)}`}
          </Text>
        )}
        {note && (
          <Text variant="caption" tone="muted">
            {tg(note)}
          </Text>
        )}
        {action && <ActionBlock action={action} />}
        <Variant label={tr('Fixed')} variant={fixed} />
        <Variant label={tr('Tactical')} variant={tactical} />
      </View>
    </Panel>
  )
})

function Variant({ label, variant }: { label: string; variant?: SecondaryVariant }) {
  // Must stay above the early return, since React needs the same hooks to run on each render.
  const { accent } = useFactionTheme().faction
  if (!variant) return null
  const { when, max, scoring } = variant
  // The maximum is compared with undefined, so a limit of 0 would still be shown. A line worth 3
  // points for each instance reads 3 VP ea, otherwise 3 VP. Labels are the React keys and must
  // differ within a variant.
  return (
    <View style={styles.variant}>
      <Text variant="label" color={accent}>
        {`${label.toUpperCase()} · ${tg(when)}`}
        {max !== undefined && tr('  ·  max {max} VP', { max })}
      </Text>
      {scoring.map(({ label: text, vp, per }) => (
        <ScoringRow
          key={text}
          text={tg(text)}
          points={tr('{vp} VP{v}', { vp, v: per ? tr(' ea') : '' })}
          color={accent}
        />
      ))}
    </View>
  )
}

const styles = themedSheet(() => ({ card: { gap: Spacing.three }, variant: { gap: Spacing.one } }))
