/*
 * Shows the text behind one effect switch in a bottom sheet, under a heading that says what kind
 * of effect it is. The parent controls whether it is visible; the overlay, the sheet and the
 * button all report closing through the same onClose.
 */
import { RulesText } from '@/datasheets/RulesText'
import { tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { AccentButton } from '@/ui/AccentButton'
import { BottomSheet } from '@/ui/BottomSheet'
import { Overlay } from '@/ui/Overlay'
import type { SheetProps } from '@/ui/PickerSheet'
import { SheetHeader } from '@/ui/SheetHeader'
import { SheetScrollView } from '@/ui/SwipeSheet'
import { Text } from '@/ui/Text'
import type { EffectToggle } from '@/w40k/threat/offers'
import { ruleSwitchText } from './texts'

/**
 * The first match wins, so the order counts: an effect marked as both support and ability is
 * labelled as support. What is left and isn't a rule is taken for a stratagem, and a cost of 1
 * gives "1CP Stratagem".
 */
function kindOf({ support, ability, rule, cost }: EffectToggle): string {
  if (support) return tr('Support · Another Unit In The List')
  if (ability) return tr('Datasheet Ability')
  return rule ? tr('Rule') : tr('{cost}CP Stratagem', { cost })
}

interface RuleSheetProps extends SheetProps {
  toggle: EffectToggle
}

/** The printed rule behind a switch. */
export function RuleSheet({ toggle, visible, onClose }: RuleSheetProps) {
  // The condition is shown only if the effect has one. An effect that isn't mathable gets a
  // closing note, so the player doesn't expect it to change the calculated numbers.
  return (
    <Overlay visible={visible} onRequestClose={onClose}>
      <BottomSheet onClose={onClose} testID="rule">
        <SheetHeader eyebrow={kindOf(toggle)} title={ruleSwitchText(toggle.name)} />
        <SheetScrollView>
          {toggle.when && (
            <Text variant="caption" tone="secondary">
              {tg(toggle.when)}
            </Text>
          )}
          <RulesText text={toggle.effect} />
          {!toggle.mathable && (
            <Text variant="caption" tone="secondary">
              {tr('Reference only: this one is not folded into the math.')}
            </Text>
          )}
        </SheetScrollView>
        <AccentButton fullWidth variant="outline" title={tr('Close')} onPress={onClose} />
      </BottomSheet>
    </Overlay>
  )
}
