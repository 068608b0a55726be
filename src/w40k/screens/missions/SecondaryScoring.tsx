/*
 * Looks up a secondary card by name, picks its variant for the mode and lists the ways to score.
 * Notes and the action belong to the card and are shown in both modes, while the condition, points
 * and maximum come from the variant.
 */
import { View } from 'react-native'
import { tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { Spacing, themedSheet } from '@/theme/tokens'
import { Text } from '@/ui/Text'
import type { SecondaryMode } from '@/w40k/battle/records'
import { activeVariant, secondaryInfo } from '@/w40k/battle/rules/cards/secondaryCards'
import { ActionBlock } from './ActionBlock'
import { ScoringRow } from './ScoringRow'

interface SecondaryScoringProps {
  /** Name of the secondary card. */
  name: string
  mode: SecondaryMode
}

/** Shows how a secondary mission scores as a Tactical or as a Fixed one. */
export function SecondaryScoring({ name, mode }: SecondaryScoringProps) {
  useThemeRepaint()
  // May be undefined for an unknown name, so the card's fields are read with `?.`.
  const card = secondaryInfo(name)
  // Without a variant the closing note replaces the scoring, but the card's own note and action
  // still appear above it.
  const variant = activeVariant(card, mode)
  // The text for drawing a card is shown for Tactical only. A line worth 3 VP reads "3 VP each"
  // with `per` and "3 VP" without. Labels serve as keys, so they must differ within a variant.
  return (
    <View style={styles.card}>
      {mode === 'tactical' && card?.whenDrawn && (
        <Text variant="caption" tone="muted">
          {`${tr('WHEN DRAWN:')} ${tg(card.whenDrawn)}`}
        </Text>
      )}
      {card?.note && (
        <Text variant="caption" tone="muted">
          {tg(card.note)}
        </Text>
      )}
      {card?.action && <ActionBlock action={card.action} />}
      {variant ? (
        <>
          <Text variant="bodySm" tone="accent">
            {tg(variant.when)}
          </Text>
          {variant.scoring.map(({ label, vp, per }) => (
            <ScoringRow
              key={label}
              text={tg(label)}
              points={per ? tr('{vp} VP each', { vp }) : tr('{vp} VP', { vp })}
            />
          ))}
          {variant.max !== undefined && (
            <Text variant="caption" tone="muted">
              {tr('Maximum {max} VP', { max: variant.max })}
            </Text>
          )}
        </>
      ) : (
        <Text variant="caption" tone="muted">
          {tr('Scoring details for this secondary haven’t been added yet.')}
        </Text>
      )}
    </View>
  )
}

const styles = themedSheet(() => ({ card: { gap: Spacing.two } }))
