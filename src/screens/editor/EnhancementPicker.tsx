/*
 * Draws a column of cards from which one offered card, or none, is picked. It holds no state of
 * its own: the caller says through a predicate which card is chosen and hears of a tap through a
 * callback, so a tap shows only once the caller passes new props. The first card stands for taking
 * nothing and is lit when no option is chosen. Each further card shows its name and, where they
 * apply, its points, its source, its rules text and a line for each weapon that it grants.
 */
import type { ReactNode } from 'react'
import { View } from 'react-native'
import { enhancementCardKey } from '@/data/codex'
import type { WeaponProfile } from '@/data/records'
import { tg } from '@/i18n/content'
import { titleCaseWeapon, weaponProfileStrip } from '@/i18n/naming'
import { tr } from '@/i18n/tr'
import { weaponStripLabels } from '@/i18n/weaponStrip'
import { Pressable } from '@/platform/Pressable'
import { RulesText } from '@/sheets/RulesText'
import { hexToRgba } from '@/theme/colour'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Palette, Radius, Spacing, themedSheet } from '@/theme/tokens'
import { Text } from '@/ui/Text'
import type { OfferedCard } from './entry/offers'

interface EnhancementPickerProps {
  label: string
  options: readonly OfferedCard[]
  /**
   * Asked of each card on every draw, so it should be quick. Nothing here keeps it to one card:
   * each card for which it gives true is lit.
   */
  selected: (card: OfferedCard) => boolean
  /** Gets none to take nothing. */
  onSelect: (card: OfferedCard | undefined) => void
  /**
   * Leaves out the points text of every card, the one for undecided points included.
   */
  noPoints?: boolean
  /** The detachments of the list; a card from another one says where it is from. */
  taken?: readonly string[]
}

/** Chooses a unit's Enhancement or Upgrade. */
export function EnhancementPicker(props: EnhancementPickerProps) {
  const { label, options, selected, onSelect, noPoints, taken } = props
  const { accent } = useFactionTheme().faction
  // Also true for an empty list of options, and when what the unit has is not among them: "None"
  // is then lit.
  const nothing = !options.some(selected)
  // The count includes the card itself, hence more than 1: two cards of one name both show their
  // source. Without the list of detachments, only such doubles do. With detachments A and B, a
  // card from C shows its source even if its name stands alone.
  const needsSource = ({ name, from }: OfferedCard) =>
    options.filter((other) => other.name === name).length > 1 || (taken && !taken.includes(from))
  return (
    <View style={styles.list}>
      <Text variant="label" tone="secondary">
        {label}
      </Text>
      <Card chosen={nothing} onPress={() => onSelect(undefined)}>
        <Text variant="bodySm" tone="secondary" color={nothing ? accent : undefined}>
          {tr('None')}
        </Text>
      </Card>
      {options.map((card) => {
        // The accent colour is passed only for a chosen card; otherwise the colour is undefined
        // and the tone decides.
        const chosen = selected(card)
        return (
          <Card key={enhancementCardKey(card)} chosen={chosen} onPress={() => onSelect(card)}>
            <View style={styles.head}>
              <Text variant="subheading" color={chosen ? accent : undefined} style={styles.name}>
                {tg(card.name)}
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
          </Card>
        )
      })}
    </View>
  )
}

/**
 * Name and keywords are taken out first, so that the strip gets only the remaining fields of the
 * profile.
 */
function weaponLine({ name, keywords, ...profile }: WeaponProfile): string {
  const strip = weaponProfileStrip(profile, tg('Melee'), weaponStripLabels())
  // Keywords A and B give " · [A] [B]"; with none the line ends after the strip, without a stray
  // dot or empty brackets.
  const marks = keywords.length ? ` · [${keywords.join('] [')}]` : ''
  return `${tg(titleCaseWeapon(name))} · ${strip}${marks}`
}

interface CardProps {
  chosen: boolean
  onPress: () => void
  children: ReactNode
}

/**
 * The later styles win: a chosen card overrides the border and background of the plain one, while
 * a press changes only the opacity and so keeps those colours.
 */
function Card({ chosen, onPress, children }: CardProps) {
  const { accent } = useFactionTheme().faction
  return (
    <Pressable
      accessibilityRole="button"
      accessibilityState={{ selected: chosen }}
      onPress={onPress}
      style={({ pressed }) => [
        styles.card,
        chosen && { borderColor: accent, backgroundColor: hexToRgba(accent, 0.16) },
        pressed && styles.pressed,
      ]}
    >
      {children}
    </Pressable>
  )
}

/**
 * The border is there on every card, so that choosing one recolours it without moving its content.
 * The name takes the free width and pushes the points to the right edge.
 */
const styles = themedSheet(() => ({
  list: { gap: Spacing.two },
  card: {
    minHeight: 44,
    justifyContent: 'center',
    gap: Spacing.one,
    paddingHorizontal: Spacing.two + 4,
    paddingVertical: Spacing.two,
    borderWidth: 1,
    borderRadius: Radius.sm,
    borderColor: Palette.lineStrong,
    backgroundColor: Palette.surfaceElevated,
  },
  pressed: { opacity: 0.7 },
  head: { flexDirection: 'row', alignItems: 'center', gap: Spacing.two },
  name: { flex: 1 },
}))
