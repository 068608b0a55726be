import { useRouter } from 'expo-router'
import { useState } from 'react'
import { View } from 'react-native'
import { newId } from '@/basics/ids'
import { tr } from '@/i18n/tr'
import { CrusadeSheet } from '@/ui/CrusadeSheet'
import { Labelled } from '@/ui/Labelled'
import { rowStyles } from '@/ui/rowStyles'
import { StepControl } from '@/ui/StepControl'
import { Text } from '@/ui/Text'
import { newGang } from '../lists/gang'
import { gangs } from '../lists/gangs'
import { GangNameField, GangTypes } from './GangIdentity'
import { creditsText } from './words'

const USUAL_CREDITS = 1000
const CREDIT_STEP = 50

interface NewGangSheetProps {
  visible: boolean
  onClose: () => void
}

/** Asks for everything that a new gang needs. */
export function NewGangSheet({ visible, onClose }: NewGangSheetProps) {
  const router = useRouter()
  const [name, setName] = useState('')
  const [factionId, setFactionId] = useState<string>()
  const [credits, setCredits] = useState(USUAL_CREDITS)
  const named = name.trim() !== ''
  const found = () => {
    if (!named || !factionId) return
    const id = newId('gang')
    gangs.add(newGang({ id, name, factionId, credits, time: new Date().toISOString() }))
    onClose()
    router.push({ pathname: '/necromunda/gang/[id]', params: { id } })
  }
  return (
    <CrusadeSheet
      visible={visible}
      onClose={onClose}
      eyebrow={tr('NECROMUNDA')}
      icon="rosters"
      title={tr('Found a Gang')}
      primary={{
        title: !named ? tr('Name the Gang') : factionId ? tr('Found') : tr('Pick a Gang Type'),
        disabled: !named || !factionId,
        onPress: found,
      }}
    >
      <View style={rowStyles.roomy}>
        <GangNameField name={name} onChange={setName} />
        <Labelled tone="muted" label={tr('Starting Credits')}>
          <View style={rowStyles.row}>
            <Text style={rowStyles.name}>{creditsText(credits)}</Text>
            <StepControl
              compact
              label={tr('Starting Credits')}
              value={credits}
              onMinus={credits > 0 ? () => setCredits((now) => Math.max(0, now - CREDIT_STEP)) : undefined}
              onPlus={() => setCredits((now) => now + CREDIT_STEP)}
            />
          </View>
        </Labelled>
        <GangTypes chosen={factionId} onChange={setFactionId} />
      </View>
    </CrusadeSheet>
  )
}
