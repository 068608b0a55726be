import { memo } from 'react'
import { View } from 'react-native'
import { withChangedFields } from '@/basics/repaired'
import { tr } from '@/i18n/tr'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Panel } from '@/ui/Panel'
import { rowStyles } from '@/ui/rowStyles'
import { withoutEntry } from '../../lists/fighter'
import { FieldWithAddButton } from '../FieldWithAddButton'
import { RemovableChips } from '../RemovableChips'
import type { EditFighter } from './editFighter'

interface WargearPanelProps {
  wargear: readonly string[]
  edit: EditFighter
}

export const WargearPanel = memo(function WargearPanel({ wargear, edit }: WargearPanelProps) {
  useFactionTheme()
  return (
    <Panel title={tr('Wargear')}>
      <View style={rowStyles.roomy}>
        <RemovableChips
          items={wargear}
          onRemove={(at, item) =>
            edit((now) => withChangedFields(now, { wargear: withoutEntry(now.wargear, at, item) }))
          }
        />
        <FieldWithAddButton
          label={tr('Wargear')}
          placeholder={tr('Armour, a grenade, a gadget')}
          onAdd={(item) => edit((now) => ({ ...now, wargear: [...now.wargear, item] }))}
        />
      </View>
    </Panel>
  )
})
