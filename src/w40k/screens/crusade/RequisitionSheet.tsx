/*
 * Shows the Requisition points of one Crusade force, lets the player set them by hand, and sells
 * the raise of the Supply Limit. Name, price, text and affordability of that purchase come from
 * one offer, worked out from the force on every render. Both the stepper and the purchase change
 * the force through `updateCrusade`, and the sheet keeps no state of its own. The entries for
 * single units are only for reading, since they are bought on the unit's card.
 */
import { View } from 'react-native'
import { RulesText } from '@/datasheets/RulesText'
import { tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { AccentButton } from '@/ui/AccentButton'
import { CrusadeSheet } from '@/ui/CrusadeSheet'
import { confirm } from '@/ui/confirm'
import { Labelled } from '@/ui/Labelled'
import { ModelStepper } from '@/ui/ModelStepper'
import { Text } from '@/ui/Text'
import { RP_CAP, SUPPLY_STEP } from '@/w40k/lists/crusade/cards'
import { supplyRequisitionOffer, UNIT_REQUISITIONS } from '@/w40k/lists/crusade/forceView'
import { type CrusadeList, newEntryTimeAndIds } from '@/w40k/lists/crusade/records'
import { buyRequisitionTx, setRpTx } from '@/w40k/lists/crusade/transactions'
import { useRosters } from '@/w40k/lists/RostersProvider'
import { RuleBox, ruleBoxStyles } from './RuleBox'

interface RequisitionSheetProps {
  /**
   * The parent must pass the updated force after a change, or the points, the price and the
   * disabled state of the button stay as they were.
   */
  force: CrusadeList
  /**
   * Goes to the sheet alone. A purchase doesn't call it, so the sheet stays open afterwards.
   */
  onClose: () => void
}

/** Spends Requisition points on the whole force, and lists what they could buy for single units. */
export function RequisitionSheet({ force, onClose }: RequisitionSheetProps) {
  const updateCrusade = useRosters((state) => state.updateCrusade)
  const { id, pointsLimit, crusade } = force
  const offer = supplyRequisitionOffer(force)
  const label = tr('Requisition points')

  // Only asks: nothing is spent until the second button of the dialog is pressed. The new limit in
  // the message is added up here from `pointsLimit` and `SUPPLY_STEP`, apart from the transaction
  // that does the raising, so the two have to keep the same step.
  const buy = () =>
    confirm({
      eyebrow: tr('REQUISITION'),
      title: tg(offer.name),
      message: tr('Spend {rp} RP to raise the Supply Limit to {limit} points?', {
        rp: offer.rp,
        limit: pointsLimit + SUPPLY_STEP,
      }),
      buttons: [
        { text: tr('Cancel'), style: 'cancel' },
        {
          text: tr('Buy'),
          // Works on the roster that `updateCrusade` passes in, not on the `force` of the render
          // that opened the dialog.
          onPress: () =>
            updateCrusade(id, (roster) => buyRequisitionTx(roster, 'supply', newEntryTimeAndIds())),
        },
      ],
    })

  return (
    <CrusadeSheet
      visible
      onClose={onClose}
      eyebrow={tr('CRUSADE · {rp} RP', { rp: crusade.rp })}
      title={tr('Requisitions')}
      caption={tr('RP buys them between battles, never during one. Every battle brings 1 RP, up to 10.')}
    >
      <View style={ruleBoxStyles.row}>
        <View style={ruleBoxStyles.texts}>
          <Text>{label}</Text>
          <Text variant="caption" tone="muted">
            {tr('Set them by hand for a Crusade begun away from the app, or for RP your campaign gives.')}
          </Text>
        </View>
        <ModelStepper
          small
          accessibilityLabel={label}
          max={RP_CAP}
          value={crusade.rp}
          onChange={(rp) => updateCrusade(id, (roster) => setRpTx(roster, rp))}
        />
      </View>
      <RuleBox
        name={tg(offer.name)}
        right={tr('{n} RP', { n: offer.rp })}
        rightTone={offer.affordable ? 'accent' : 'danger'}
      >
        <RulesText text={offer.text} />
        <AccentButton
          fullWidth
          variant="outline"
          title={tr('Buy')}
          disabled={!offer.affordable}
          onPress={buy}
        />
      </RuleBox>
      <Labelled tone="muted" label={tr('For One Unit')}>
        {UNIT_REQUISITIONS.map(({ id: key, name, cost, when, text }) => (
          <View key={key}>
            <View style={ruleBoxStyles.row}>
              <Text variant="subheading" style={ruleBoxStyles.texts}>
                {tg(name)}
              </Text>
              <Text variant="caption" tone="muted">
                {tg(cost)}
              </Text>
            </View>
            <Text variant="caption" tone="muted">
              {tg(when)}
            </Text>
            <RulesText text={text} />
          </View>
        ))}
      </Labelled>
      <Text variant="caption" tone="muted">
        {tr('Open a unit’s card to buy one of these for it.')}
      </Text>
    </CrusadeSheet>
  )
}
