import { useState } from 'react'
import { View } from 'react-native'
import { tr, trn } from '@/i18n/tr'
import { isLocked } from '@/lists/locks'
import { Pressable } from '@/platform/Pressable'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Spacing, themedSheet } from '@/theme/tokens'
import { Icon } from '@/ui/Icon'
import { Text } from '@/ui/Text'
import { modelNamesOf, modelSlots, nameAt, slotLabel, withModelName } from '@/w40k/lists/modelNames'
import { useRosters } from '@/w40k/lists/RostersProvider'
import { NameField } from './NameField'
import type { UnitPartProps } from './unitPartProps'

/** Fields in which the player names the unit and each of its models. */
export function UnitNamesPart({ roster, unit }: UnitPartProps) {
  const updateUnit = useRosters((state) => state.updateUnit)
  const [naming, setNaming] = useState(false)
  const [open, setOpen] = useState(false)
  const { nickname = '' } = unit
  const modelNames = modelNamesOf(roster, unit)
  const locked = isLocked(roster)
  const slots = modelSlots(roster, unit)
  const named = slots.filter((slot) => nameAt(modelNames, slot)).length
  const hasField = naming || nickname !== ''
  const mayName = !hasField && !locked
  if (!hasField && !mayName && !slots.length) return null
  return (
    <View style={styles.part}>
      {hasField && (
        <NameField
          label={tr('Unit Name')}
          placeholder={tr('Give this unit a name')}
          name={nickname}
          locked={locked}
          autoFocus={naming && !nickname}
          onName={(name) => {
            setNaming(false)
            updateUnit(roster.id, unit.uid, { nickname: name || undefined })
          }}
        />
      )}
      {(mayName || slots.length > 0) && (
        <View style={styles.heads}>
          {mayName && <Head title={tr('Name Unit')} onPress={() => setNaming(true)} />}
          {slots.length > 0 && (
            <Head
              title={tr('Name Models')}
              note={named ? trn(named, '{n} named', '{n} named') : undefined}
              open={open}
              onPress={() => setOpen(!open)}
            />
          )}
        </View>
      )}
      {open &&
        slots.map((slot) => {
          const label = slotLabel(slot)
          return (
            <NameField
              key={`${slot.model}|${slot.index}`}
              label={label}
              accessibilityLabel={tr('Name for {model}', { model: label })}
              placeholder={tr('Name this model')}
              name={nameAt(modelNames, slot)}
              locked={locked}
              onName={(name) =>
                updateUnit(roster.id, unit.uid, { modelNames: withModelName(modelNames, slot, name) })
              }
            />
          )
        })}
    </View>
  )
}

interface HeadProps {
  title: string
  note?: string
  /** Whether the list below the heading is open; undefined if there is no list. */
  open?: boolean
  onPress: () => void
}

function Head({ title, note, open, onPress }: HeadProps) {
  const { accent } = useFactionTheme().faction
  return (
    <Pressable
      accessibilityRole="button"
      accessibilityLabel={note ? `${title}, ${note}` : title}
      accessibilityState={open === undefined ? undefined : { expanded: open }}
      hitSlop={{ top: 6, bottom: 6 }}
      onPress={onPress}
      style={({ pressed }) => [styles.head, pressed && styles.pressed]}
    >
      <Text variant="label" tone="secondary">
        {title}
      </Text>
      {note !== undefined && (
        <Text variant="label" color={accent}>
          {note}
        </Text>
      )}
      <Icon name={open ? 'chevron-down' : 'chevron-right'} size={14} color={accent} />
    </Pressable>
  )
}

const styles = themedSheet(() => ({
  part: { gap: Spacing.two },
  heads: { flexDirection: 'row', flexWrap: 'wrap', columnGap: Spacing.four, rowGap: Spacing.one },
  head: { flexDirection: 'row', alignItems: 'center', gap: Spacing.two, minHeight: 32 },
  pressed: { opacity: 0.6 },
}))
