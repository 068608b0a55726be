/*
 * Warns the players before a battle that an army is illegal, and leaves the decision to them. The
 * caller runs the check and passes in the results. The sheet gives a block to each illegal army
 * and names the armies that couldn't be checked in one shared line. One button leads back, or to
 * the player's own list if that is at fault, and the other lets the caller begin the battle.
 */
import { useRouter } from 'expo-router'
import { View } from 'react-native'
import { tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { Palette, Spacing, themedSheet } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { BottomSheet } from '@/ui/BottomSheet'
import { Overlay } from '@/ui/Overlay'
import { rowStyles } from '@/ui/rowStyles'
import { SheetHeader } from '@/ui/SheetHeader'
import { SheetScrollView } from '@/ui/SwipeSheet'
import { Text } from '@/ui/Text'
import { type ArmyLegality, isIllegal, legalityIssueText } from '@/w40k/battle/setup/legality'
import { useSetup } from './SetupProvider'

/**
 * The results should hold at most one entry per side: `side` is the key of the blocks, and two
 * illegal entries are worded as "Both lists". At least one entry should be illegal, because the
 * title says so whatever the results are.
 */
interface LegalitySheetProps {
  /** Results of the check of both sides' armies, which runs when the player presses "Begin Battle". */
  checked: readonly ArmyLegality[]
  visible: boolean
  onClose: () => void
  onBegin: () => void
}

/** Says what is wrong with the armies before the battle begins. The players may begin anyway. */
export const LegalitySheet = ({ visible, ...sheet }: LegalitySheetProps) => (
  <Overlay visible={visible} onRequestClose={sheet.onClose}>
    <Sheet {...sheet} />
  </Overlay>
)

function Sheet({ checked, onClose, onBegin }: Omit<LegalitySheetProps, 'visible'>) {
  useThemeRepaint()
  const router = useRouter()
  const ownList = useSetup(({ list }) => list?.id)
  // The two filters are independent. A result that is neither illegal nor unknown isn't mentioned
  // in the sheet.
  const illegal = checked.filter(isIllegal)
  const unknown = checked.filter(({ known }) => !known)
  // Set only if the player's own army is illegal and has a list to open. If just the opponent's
  // army is illegal, this is undefined, and the button reads "Back" and only closes the sheet.
  const toFix = illegal.some(({ side }) => side === 'me') ? ownList : undefined
  const fix = () => {
    onClose()
    if (toFix !== undefined) router.push({ pathname: '/roster/[id]', params: { id: toFix } })
  }
  return (
    <BottomSheet dismissible={false} onClose={onClose} testID="legality">
      <SheetHeader
        danger
        eyebrow={tr('PRE-BATTLE CHECK')}
        title={tr('Army Not Legal For This Game')}
        caption={
          illegal.length > 1
            ? tr('Both lists break the rules of this battle size.')
            : tr('{v} breaks the rules of this battle size.', { v: illegal[0]?.who })
        }
      />
      <SheetScrollView style={styles.armies} contentContainerStyle={styles.list}>
        {illegal.map((army) => (
          <Army key={army.side} {...army} />
        ))}
        {unknown.length > 0 && (
          <Text variant="caption" tone="muted">
            {tr('{join} isn’t in Quorvel, so it couldn’t be checked.', {
              join: unknown.map(({ who }) => who).join(tr(' and ')),
            })}
          </Text>
        )}
      </SheetScrollView>
      <View style={rowStyles.buttons}>
        <AccentButton
          variant="outline"
          title={toFix === undefined ? tr('Back') : tr('Fix My List')}
          onPress={fix}
          style={rowStyles.half}
        />
        <AccentButton
          accentColor={Palette.danger}
          title={tr('Start Anyway')}
          onPress={onBegin}
          style={rowStyles.half}
        />
      </View>
    </BottomSheet>
  )
}

/**
 * Without a list name the heading is `who` alone. Findings use their position as key. Errors and
 * warnings are separate arrays, so error 0 and warning 0 don't clash.
 */
function Army({ who, listName, points, limit, sizeName, errors, warnings }: ArmyLegality) {
  return (
    <View style={styles.army}>
      <Text variant="subheading" tone="danger">
        {listName ? `${who} · ${tg(listName)}` : who}
      </Text>
      <Text variant="caption" tone="muted">
        {tr('{points} / {limit} pts · {sizeName}', { points, limit, sizeName })}
      </Text>
      {errors.map((finding, at) => (
        <Text key={at} variant="bodySm" tone="danger">
          {`• ${legalityIssueText(finding)}`}
        </Text>
      ))}
      {warnings.map((finding, at) => (
        <Text key={at} variant="bodySm" tone="warning">
          {`• ${legalityIssueText(finding)}`}
        </Text>
      ))}
    </View>
  )
}

/**
 * `maxHeight` caps the scrolling part, so a long row of findings scrolls and doesn't push the
 * buttons out of reach.
 */
const styles = themedSheet(() => ({
  armies: { maxHeight: 320 },
  list: { gap: Spacing.three },
  army: { gap: Spacing.one },
}))
