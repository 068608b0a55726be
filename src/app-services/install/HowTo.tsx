/*
 * Shows a dialog with numbered steps for adding the app to the home screen, for browsers where the
 * player has to do it from a menu. The kind of phone selects the caption, the steps and the glyph
 * drawn beside the first step. If the browser may delete the player's data, a warning stands above
 * the steps. The caller owns the open state: the dialog only reports that it wants to close.
 */
import { ScrollView, View } from 'react-native'
import Svg, { Circle, Path } from 'react-native-svg'
import { tr } from '@/i18n/tr'
import { hexToRgba } from '@/theme/colour'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Radius, Spacing, themedSheet } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { Dialog } from '@/ui/Dialog'
import { SheetHeader } from '@/ui/SheetHeader'
import { Text } from '@/ui/Text'
import { deletionText, useDataAtRisk } from './Deletion'

interface HowToProps {
  kind: 'ios' | 'android'
  /**
   * Handed on to the dialog, so the component can stay mounted while it is closed.
   */
  visible: boolean
  onClose: () => void
}

interface GlyphProps {
  color: string
  size?: number
}

/** The share button of a phone's browser. */
export const ShareGlyph = ({ color, size = 26 }: GlyphProps) => (
  <Svg width={size} height={size} viewBox="0 0 24 24">
    <Path
      d="M12 15V3M8 7l4-4 4 4M5 11v8.5A1.5 1.5 0 0 0 6.5 21h11a1.5 1.5 0 0 0 1.5-1.5V11"
      stroke={color}
      strokeWidth={1.8}
      strokeLinecap="round"
      strokeLinejoin="round"
      fill="none"
    />
  </Svg>
)

/** The menu button of a phone's browser. */
export const MenuGlyph = ({ color, size = 26 }: GlyphProps) => (
  <Svg width={size} height={size} viewBox="0 0 24 24">
    {[5.4, 12, 18.6].map((y) => (
      <Circle key={y} cx={12} cy={y} r={1.8} fill={color} />
    ))}
  </Svg>
)

/**
 * The first step must be the one that opens the browser's menu, because the glyph is drawn beside
 * the step at index 0. The texts also serve as React keys, so no two steps of one kind may read
 * the same.
 */
const stepsFor = (kind: HowToProps['kind']): readonly string[] =>
  kind === 'ios'
    ? [
        tr(
          'Open the Share menu: the square with an arrow pointing up. On a newer iPhone it hides behind the three dots at the right end of the address bar; on older ones it sits in the middle of the bar at the bottom. If no bar shows, tap the top of the screen.',
        ),
        tr('Scroll that menu down and tap Add to Home Screen.'),
        tr('Tap Add. Quorvel then opens from your home screen, full screen, like any app.'),
      ]
    : [
        tr('Open your browser’s menu: in Chrome, the three dots at the top right.'),
        tr('Tap Install app, or Add to Home screen if your browser names it that way.'),
        tr('Tap Install. Quorvel then opens from your home screen, full screen, like any app.'),
      ]

/** Explains how to add the app to the home screen by hand. */
export function HowTo({ kind, visible, onClose }: HowToProps) {
  const { accent } = useFactionTheme().faction
  // The glyph has to match what the first step tells the player to look for: the share square on
  // iOS, the three dots otherwise.
  const Glyph = kind === 'ios' ? ShareGlyph : MenuGlyph
  // Empty if nothing is at risk, and then the warning is left out. Otherwise one text covers all
  // the kinds of data listed.
  const atRisk = useDataAtRisk()
  return (
    <Dialog visible={visible} onClose={onClose}>
      <SheetHeader
        eyebrow={tr('INSTALL')}
        title={tr('Add Quorvel to your home screen')}
        caption={
          kind === 'ios'
            ? tr('Safari has no install button of its own, so it takes three taps.')
            : tr('Your browser installs it from its own menu.')
        }
      />
      <ScrollView style={styles.steps} contentContainerStyle={styles.list}>
        {atRisk.length > 0 && <Text variant="bodySm">{deletionText(atRisk)}</Text>}
        {stepsFor(kind).map((text, at) => (
          <View key={text} style={styles.step}>
            <View style={[styles.number, { borderColor: accent }]}>
              <Text variant="label" color={accent}>
                {at + 1}
              </Text>
            </View>
            <Text variant="bodySm" style={styles.text}>
              {text}
            </Text>
            {at === 0 && (
              <View style={[styles.tile, { borderColor: hexToRgba(accent, 0.4) }]}>
                <Glyph color={accent} />
              </View>
            )}
          </View>
        ))}
      </ScrollView>
      <AccentButton fullWidth title={tr('Done')} onPress={onClose} />
    </Dialog>
  )
}

/**
 * In a step's row, the number and the tile have fixed widths of 24 and 44, and the text takes what
 * is left. Steps without a tile therefore have wider text.
 */
const styles = themedSheet(() => ({
  // Shrinks and scrolls on a phone held sideways, which has no room for all steps.
  steps: { flexGrow: 0, flexShrink: 1 },
  list: { gap: Spacing.three },
  step: { flexDirection: 'row', alignItems: 'flex-start', gap: Spacing.two },
  number: {
    width: 24,
    height: 24,
    alignItems: 'center',
    justifyContent: 'center',
    borderWidth: 1,
    borderRadius: Radius.pill,
  },
  text: { flex: 1 },
  tile: {
    width: 44,
    height: 44,
    alignItems: 'center',
    justifyContent: 'center',
    borderWidth: 1,
    borderRadius: Radius.md,
  },
}))
