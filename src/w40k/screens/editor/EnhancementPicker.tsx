/*
 * Offers a unit's cards as a column of choice boxes, with a "None" box on top. It keeps no state:
 * the parent's `selected` decides which box is lit, and each press goes to `onSelect`. A card
 * shows its points, its source where that helps, its rules text and a line for each weapon it
 * grants.
 */
import { View } from 'react-native'
import { RulesText } from '@/datasheets/RulesText'
import { tg, tgRule } from '@/i18n/content'
import { titleCaseWeapon } from '@/i18n/naming'
import { tr } from '@/i18n/tr'
import { weaponStrip } from '@/i18n/weaponStrip'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Spacing, themedSheet } from '@/theme/tokens'
import { ChoiceBox } from '@/ui/ChoiceBox'
import { Labelled } from '@/ui/Labelled'
import { Text } from '@/ui/Text'
import { enhancementCardKey } from '@/w40k/data/codex'
import type { WeaponProfile } from '@/w40k/data/records'
import type { OfferedEnhancement } from './entry/offers'

interface EnhancementPickerProps {
  label: string
  options: readonly OfferedEnhancement[]
  selected: (card: OfferedEnhancement) => boolean
  /** Called with `undefined` if the player picks "None". */
  onSelect: (card: OfferedEnhancement | undefined) => void
  /**
   * Hides the points of the cards. Without it, `pointsTbd` wins over any number, and a card with
   * no points reads as +0.
   */
  noPoints?: boolean
  /** The list's detachments. A card from any other detachment shows where it is from. */
  taken?: readonly string[]
}

/** Chooses a unit's Enhancement or Upgrade. */
export function EnhancementPicker(props: EnhancementPickerProps) {
  const { label, options, selected, onSelect, noPoints, taken } = props
  const { accent } = useFactionTheme().faction
  // "None" is lit when no offered card is selected, which includes an empty list of options.
  const nothing = !options.some(selected)
  // A source is shown when the name alone could mislead. Two cards with the same name from X and Y
  // both show theirs; a card with a unique name from Z shows it only if `taken` is given and lacks
  // Z. An empty `from` shows nothing.
  const needsSource = ({ name, from }: OfferedEnhancement) =>
    from !== '' &&
    (options.filter((other) => other.name === name).length > 1 || (taken && !taken.includes(from)))
  return (
    <Labelled label={label}>
      <ChoiceBox on={nothing} onPress={() => onSelect(undefined)}>
        <Text variant="bodySm" tone="secondary" color={nothing ? accent : undefined}>
          {tr('None')}
        </Text>
      </ChoiceBox>
      {options.map((card) => {
        const chosen = selected(card)
        return (
          <ChoiceBox key={enhancementCardKey(card)} on={chosen} onPress={() => onSelect(card)}>
            <View style={styles.head}>
              <Text variant="subheading" color={chosen ? accent : undefined} style={styles.name}>
                {tgRule(card.name)}
              </Text>
              {!noPoints && (
                <Text variant="mono" tone={chosen ? 'accent' : 'secondary'}>
                  {card.pointsTbd ? tr('pts TBD') : tr('+{points} pts', { points: card.points ?? 0 })}
                </Text>
              )}
            </View>
            {needsSource(card) && (
              <Text variant="label" tone="muted">
                {tg(card.from)}
              </Text>
            )}
            {card.text ? <RulesText variant="caption" text={card.text} /> : null}
            {card.grantsWeapon?.map((weapon) => (
              <Text key={weapon.name} variant="caption" tone="secondary" color={chosen ? accent : undefined}>
                {weaponLine(weapon)}
              </Text>
            ))}
          </ChoiceBox>
        )
      })}
    </Labelled>
  )
}

/**
 * Joins name, profile and keywords, as in "name · profile · [A] [B]". A weapon without keywords
 * gives an empty `marks`, which the filter drops so that no separator is left hanging at the end.
 */
function weaponLine(weapon: WeaponProfile): string {
  const marks = weapon.keywords.map((keyword) => `[${tg(keyword)}]`).join(' ')
  return [tg(titleCaseWeapon(weapon.name)), weaponStrip(weapon), marks].filter(Boolean).join(' · ')
}

const styles = themedSheet(() => ({
  head: { flexDirection: 'row', alignItems: 'center', gap: Spacing.two },
  name: { flex: 1 },
}))
