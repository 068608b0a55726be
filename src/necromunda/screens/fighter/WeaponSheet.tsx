import { View } from 'react-native'
import { DraftNotice } from '@/account/DraftNotice'
import { useDraft } from '@/account/useDraft'
import { cutText } from '@/i18n/cutText'
import { tr } from '@/i18n/tr'
import { Palette } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { CrusadeSheet } from '@/ui/CrusadeSheet'
import { Field } from '@/ui/Field'
import { Labelled } from '@/ui/Labelled'
import { Pill } from '@/ui/Pill'
import { rowStyles } from '@/ui/rowStyles'
import { Text } from '@/ui/Text'
import { NAME_MAX } from '../../lists/gang'
import type { NecroWeapon } from '../../lists/records'

const VALUE_MAX = 8
const TRAITS_MAX = 120

type WeaponValue = 'short' | 'long' | 's' | 'ap' | 'l' | 'ammo'

interface ValueField {
  key: WeaponValue
  label: string
  placeholder: string
}

const ranges = (): ValueField[] => [
  { key: 'short', label: tr('Short'), placeholder: '8"' },
  { key: 'long', label: tr('Long'), placeholder: '16"' },
]

const values = (melee: boolean): ValueField[] => [
  { key: 's', label: 'S', placeholder: '3' },
  { key: 'ap', label: 'AP', placeholder: '-1' },
  { key: 'l', label: 'L', placeholder: '1' },
  ...(melee ? [] : [{ key: 'ammo', label: tr('Ammo'), placeholder: '4+' } as const]),
]

interface WeaponSheetProps {
  fighterId: string
  visible: boolean
  /** The weapon to edit. A new one has no name yet. */
  weapon: NecroWeapon
  onClose: () => void
  onSave: (weapon: NecroWeapon) => void
  onDelete: () => void
}

/** Form for adding a weapon, or for editing its name, values and traits. */
export function WeaponSheet({ fighterId, visible, weapon, onClose, onSave, onDelete }: WeaponSheetProps) {
  const { id, ...card } = weapon
  const draft = useDraft(`weapon ${weapon.name ? id : fighterId}`, card, weapon.name ? card : undefined)
  const { form, change } = draft
  const { name, melee, traits = '' } = form
  const row = (fields: ValueField[]) => (
    <View style={rowStyles.row}>
      {fields.map(({ key, label, placeholder }) => (
        <View key={key} style={[rowStyles.name, rowStyles.column]}>
          <Text variant="label" tone="muted" numberOfLines={1}>
            {label}
          </Text>
          <Field
            label={label}
            placeholder={placeholder}
            value={form[key] ?? ''}
            onChangeText={(text) => change({ [key]: cutText(text, VALUE_MAX) })}
          />
        </View>
      ))}
    </View>
  )
  return (
    <CrusadeSheet
      visible={visible}
      onClose={onClose}
      onCancel={() => {
        draft.forget()
        onClose()
      }}
      eyebrow={tr('NECROMUNDA')}
      icon={melee ? 'melee' : 'ranged'}
      title={weapon.name ? tr('Weapon') : tr('Add a Weapon')}
      primary={{
        title: tr('Save'),
        disabled: !name.trim(),
        onPress: () => {
          draft.forget()
          onSave({ ...form, id, name: name.trim() })
        },
      }}
      footer={
        weapon.name !== '' && (
          <AccentButton
            fullWidth
            variant="ghost"
            accentColor={Palette.danger}
            title={tr('Remove Weapon')}
            onPress={onDelete}
          />
        )
      }
    >
      <View style={rowStyles.roomy}>
        <DraftNotice of={draft} />
        <Labelled tone="muted" label={tr('Name')}>
          <Field
            label={tr('Weapon name')}
            placeholder={tr('As your book names it')}
            value={name}
            onChangeText={(text) => change({ name: cutText(text, NAME_MAX) })}
          />
        </Labelled>
        <View style={rowStyles.pills}>
          <Pill label={tr('Ranged')} on={!melee} onPress={() => change({ melee: false })} />
          <Pill label={tr('Melee')} on={melee} onPress={() => change({ melee: true })} />
        </View>
        {!melee && row(ranges())}
        {row(values(melee))}
        <Labelled tone="muted" label={tr('Traits')}>
          <Field
            label={tr('Traits')}
            placeholder={tr('Rapid Fire (1), Knockback')}
            value={traits}
            onChangeText={(text) => change({ traits: cutText(text, TRAITS_MAX) })}
          />
        </Labelled>
      </View>
    </CrusadeSheet>
  )
}
