import { useRouter } from 'expo-router'
import { useMemo, useRef, useState } from 'react'
import { View } from 'react-native'
import { newId } from '@/basics/ids'
import { tr } from '@/i18n/tr'
import { AccentButton } from '@/ui/AccentButton'
import { Field } from '@/ui/Field'
import { Notice } from '@/ui/Notice'
import { Panel } from '@/ui/Panel'
import { rowStyles } from '@/ui/rowStyles'
import { Screen } from '@/ui/Screen'
import { ScreenHeader } from '@/ui/ScreenHeader'
import { Text } from '@/ui/Text'
import { gangs } from '../lists/gangs'
import type { NecroGang } from '../lists/records'
import { decodeGang, fighterLabel, gangLine } from '../lists/shareCode'
import { fightersText } from './words'

/** Imports a gang that another player has shared. */
export function ImportScreen() {
  const [text, setText] = useState('')
  const found = useMemo(
    () => (text.trim() ? decodeGang(text, newId, new Date().toISOString()) : undefined),
    [text],
  )
  return (
    <Screen>
      <ScreenHeader title={tr('Import Gang')} overline={tr('Necromunda')} />
      <Panel accent>
        <View style={rowStyles.column}>
          <Field
            multiline
            label={tr('Shared Gang')}
            placeholder={tr('Paste the gang another player shared')}
            value={text}
            onChangeText={setText}
          />
          <Notice tone="danger" text={found?.error} />
        </View>
      </Panel>
      {found?.gang && <Found gang={found.gang} />}
    </Screen>
  )
}

function Found({ gang }: { gang: NecroGang }) {
  const router = useRouter()
  const taken = useRef(false)
  const { id, name, fighters } = gang
  const take = () => {
    // Ignore a second press while the next page is opening.
    if (taken.current) return
    taken.current = true
    gangs.add(gang)
    router.replace({ pathname: '/necromunda/gang/[id]', params: { id } })
  }
  return (
    <Panel title={name}>
      <View style={rowStyles.column}>
        <Text variant="bodySm" tone="muted">
          {gangLine(gang)}
        </Text>
        <View>
          {fighters.map((fighter) => (
            <Text key={fighter.id} variant="bodySm" numberOfLines={1}>
              {fighterLabel(fighter)}
            </Text>
          ))}
        </View>
        <Text variant="caption" tone="muted">
          {fightersText(fighters.length)}
        </Text>
        <AccentButton fullWidth title={tr('Add to My Gangs')} onPress={take} />
      </View>
    </Panel>
  )
}
