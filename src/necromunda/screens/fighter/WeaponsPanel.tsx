import { memo } from 'react'
import { View } from 'react-native'
import { newId } from '@/basics/ids'
import { tr } from '@/i18n/tr'
import { Pressable } from '@/platform/Pressable'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Palette, themedSheet } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { Icon } from '@/ui/Icon'
import { Panel } from '@/ui/Panel'
import { rowStyles } from '@/ui/rowStyles'
import { SheetHost, useSheetController } from '@/ui/sheetController'
import { Text } from '@/ui/Text'
import { dropWeapon, putWeapon } from '../../lists/fighter'
import type { NecroWeapon } from '../../lists/records'
import { askToRemove } from '../askToRemove'
import { weaponLine } from '../words'
import type { EditFighter } from './editFighter'
import { WeaponSheet } from './WeaponSheet'

interface WeaponsPanelProps {
  fighterId: string
  weapons: readonly NecroWeapon[]
  edit: EditFighter
}

export const WeaponsPanel = memo(function WeaponsPanel({ fighterId, weapons, edit }: WeaponsPanelProps) {
  const { accent } = useFactionTheme().faction
  const sheet = useSheetController<NecroWeapon>()
  return (
    <Panel title={tr('Weapons')}>
      <View style={rowStyles.column}>
        {!weapons.length && <Text tone="muted">{tr('No weapons yet.')}</Text>}
        {weapons.map((weapon) => (
          <Pressable
            key={weapon.id}
            accessibilityRole="button"
            {...sheet.way(weapon)}
            style={({ pressed }) => [rowStyles.card, pressed && styles.pressed]}
          >
            <Icon name={weapon.melee ? 'melee' : 'ranged'} size={20} color={accent} />
            <View style={rowStyles.name}>
              <Text variant="subheading" numberOfLines={1}>
                {weapon.name}
              </Text>
              <Text variant="bodySm" tone="secondary">
                {weaponLine(weapon)}
              </Text>
              {weapon.traits ? (
                <Text variant="caption" tone="muted">
                  {weapon.traits}
                </Text>
              ) : null}
            </View>
          </Pressable>
        ))}
        <AccentButton
          fullWidth
          variant="outline"
          title={tr('Add a Weapon')}
          {...sheet.way({ id: newId('w'), name: '', melee: false })}
        />
      </View>
      <SheetHost of={sheet}>
        {(weapon, isOpen) => (
          <WeaponSheet
            fighterId={fighterId}
            visible={isOpen}
            weapon={weapon}
            onClose={sheet.close}
            onSave={(saved) => {
              sheet.close()
              edit((fighter) => putWeapon(fighter, saved))
            }}
            onDelete={() =>
              askToRemove(weapon.name, () => {
                sheet.close()
                edit((fighter) => dropWeapon(fighter, weapon.id))
              })
            }
          />
        )}
      </SheetHost>
    </Panel>
  )
})

const styles = themedSheet(() => ({
  pressed: { backgroundColor: Palette.surfaceHigh },
}))
