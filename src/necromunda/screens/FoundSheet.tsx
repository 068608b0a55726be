import { useRouter } from 'expo-router'
import { useState } from 'react'
import { View } from 'react-native'
import { newId } from '@/basics/ids'
import { cutText } from '@/i18n/cutText'
import { tr } from '@/i18n/tr'
import { ChoiceCheck, ChoiceRow } from '@/ui/ChoiceRow'
import { CrusadeSheet } from '@/ui/CrusadeSheet'
import { Field } from '@/ui/Field'
import { Labelled } from '@/ui/Labelled'
import { rowStyles } from '@/ui/rowStyles'
import { StepControl } from '@/ui/StepControl'
import { Text } from '@/ui/Text'
import { NECRO_FACTIONS } from '../data/factions'
import { NAME_MAX, newGang } from '../lists/gang'
import { gangs } from '../lists/gangs'
import { creditsText } from './words'

const USUAL_CREDITS = 1000
const CREDIT_STEP = 50

/** The books are called so in every language. */
const books = () =>
  [
    { id: 'underhive', title: 'Gangs of the Underhive' },
    { id: 'outlands', title: 'Gangs of the Outlands' },
    { id: 'other', title: tr('Other') },
  ] as const

interface FoundSheetProps {
  visible: boolean
  onClose: () => void
}

/** Asks for all that a new gang needs. */
export function FoundSheet({ visible, onClose }: FoundSheetProps) {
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
        <Labelled tone="muted" label={tr('Name')}>
          <Field
            label={tr('Gang name')}
            placeholder={tr('The gang’s name')}
            value={name}
            onChangeText={(text) => setName(cutText(text, NAME_MAX))}
          />
        </Labelled>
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
        {books().map(({ id: book, title }) => (
          <Labelled key={book} tone="muted" label={title}>
            {NECRO_FACTIONS.filter((faction) => faction.book === book).map((faction) => (
              <ChoiceRow
                key={faction.id}
                radio
                selected={faction.id === factionId}
                onPress={() => setFactionId(faction.id)}
              >
                <Text numberOfLines={1} style={rowStyles.name}>
                  {tr(faction.name)}
                </Text>
                <ChoiceCheck on={faction.id === factionId} />
              </ChoiceRow>
            ))}
          </Labelled>
        ))}
      </View>
    </CrusadeSheet>
  )
}
