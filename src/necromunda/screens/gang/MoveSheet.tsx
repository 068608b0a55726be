import { useState } from 'react'
import { View } from 'react-native'
import { cutText } from '@/i18n/cutText'
import { tr } from '@/i18n/tr'
import { CrusadeSheet } from '@/ui/CrusadeSheet'
import { Field } from '@/ui/Field'
import { Labelled } from '@/ui/Labelled'
import { rowStyles } from '@/ui/rowStyles'
import { StepControl } from '@/ui/StepControl'
import { Text } from '@/ui/Text'
import { adjust, type GangCurrency } from '../../lists/gang'
import { gangs } from '../../lists/gangs'
import { numberWithSign } from '../../lists/statistics'
import { newEntryIdAndTime } from '../words'

const REASON_MAX = 80
const STEP = { credits: 5, reputation: 1 }
const LONG_STEPS = 10

interface MoveSheetProps {
  visible: boolean
  gangId: string
  field: GangCurrency
  onClose: () => void
}

/** Changes the gang's credits or its reputation by hand. */
export function MoveSheet({ visible, gangId, field, onClose }: MoveSheetProps) {
  const [amount, setAmount] = useState(0)
  const [reason, setReason] = useState('')
  const title = field === 'credits' ? tr('Credits') : tr('Reputation')
  const step = (steps: number) => () => setAmount((now) => now + steps * STEP[field])
  const apply = () => {
    onClose()
    gangs.edit(gangId, (gang) => adjust(gang, field, amount, reason.trim() || title, newEntryIdAndTime()))
  }
  return (
    <CrusadeSheet
      visible={visible}
      onClose={onClose}
      eyebrow={tr('NECROMUNDA')}
      icon="rosters"
      title={title}
      primary={{ title: tr('Apply'), disabled: amount === 0, onPress: apply }}
    >
      <View style={rowStyles.roomy}>
        <View style={rowStyles.row}>
          <Text variant="statLg" style={rowStyles.name}>
            {numberWithSign(amount)}
          </Text>
          <StepControl
            label={title}
            value={amount}
            onMinus={step(-1)}
            onPlus={step(1)}
            onLongMinus={step(-LONG_STEPS)}
            onLongPlus={step(LONG_STEPS)}
          />
        </View>
        <Labelled tone="muted" label={tr('Reason')}>
          <Field
            label={tr('Reason')}
            placeholder={tr('Income, a purchase, a ransom')}
            value={reason}
            onChangeText={(text) => setReason(cutText(text, REASON_MAX))}
          />
        </Labelled>
      </View>
    </CrusadeSheet>
  )
}
