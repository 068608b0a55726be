import { useState } from 'react'
import { View } from 'react-native'
import { tr } from '@/i18n/tr'
import { CrusadeSheet } from '@/ui/CrusadeSheet'
import { rowStyles } from '@/ui/rowStyles'
import { gangs } from '../../lists/gangs'
import type { NecroGang } from '../../lists/records'
import { GangNameField, GangTypes } from '../GangIdentity'

interface EditSheetProps {
  visible: boolean
  gang: Pick<NecroGang, 'id' | 'name' | 'factionId'>
  onClose: () => void
}

/** Corrects the gang's name and type. */
export function EditSheet({ visible, gang, onClose }: EditSheetProps) {
  const [name, setName] = useState(gang.name)
  const [factionId, setFactionId] = useState(gang.factionId)
  const save = () => {
    onClose()
    gangs.edit(gang.id, (now) => ({ ...now, name: name.trim(), factionId }))
  }
  return (
    <CrusadeSheet
      visible={visible}
      onClose={onClose}
      eyebrow={tr('NECROMUNDA')}
      icon="rosters"
      title={tr('Gang')}
      primary={{ title: tr('Save'), disabled: !name.trim(), onPress: save }}
    >
      <View style={rowStyles.roomy}>
        <GangNameField name={name} onChange={setName} />
        <GangTypes chosen={factionId} onChange={setFactionId} />
      </View>
    </CrusadeSheet>
  )
}
