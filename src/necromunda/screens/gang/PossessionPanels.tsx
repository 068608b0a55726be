import { memo } from 'react'
import { View } from 'react-native'
import { useDraft } from '@/account/useDraft'
import { newId } from '@/basics/ids'
import { withChangedFields } from '@/basics/repaired'
import { cutText } from '@/i18n/cutText'
import { tr } from '@/i18n/tr'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Palette, Radius, Spacing, themedSheet } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { Field } from '@/ui/Field'
import { Panel } from '@/ui/Panel'
import { rowStyles } from '@/ui/rowStyles'
import { Text } from '@/ui/Text'
import { withoutEntry } from '../../lists/fighter'
import { addTactic, NAME_MAX } from '../../lists/gang'
import { gangs } from '../../lists/gangs'
import type { NecroTactic } from '../../lists/records'
import { TACTIC_NOTE_MAX } from '../../lists/shareCode'
import { FieldWithAddButton } from '../FieldWithAddButton'
import { RemovableChips } from '../RemovableChips'
import { RemoveButton } from '../RemoveButton'

interface TextsPanelProps {
  gangId: string
  /** The field of the gang that holds the list. */
  field: 'territories' | 'stash'
  items: readonly string[]
  title: string
  placeholder: string
}

export const TextListPanel = memo(function TextsPanel(props: TextsPanelProps) {
  const { gangId, field, items, title, placeholder } = props
  useFactionTheme()
  return (
    <Panel title={title} headerRight={items.length || undefined}>
      <View style={rowStyles.roomy}>
        <RemovableChips
          items={items}
          onRemove={(at, item) =>
            gangs.edit(gangId, (gang) =>
              withChangedFields(gang, { [field]: withoutEntry(gang[field], at, item) }),
            )
          }
        />
        <FieldWithAddButton
          label={title}
          placeholder={placeholder}
          onAdd={(item) => gangs.edit(gangId, (gang) => ({ ...gang, [field]: [...gang[field], item] }))}
        />
      </View>
    </Panel>
  )
})

const NO_TACTIC = { name: '', note: '' }

interface TacticsPanelProps {
  gangId: string
  tactics?: readonly NecroTactic[]
}

export const TacticsPanel = memo(function TacticsPanel({ gangId, tactics = [] }: TacticsPanelProps) {
  useFactionTheme()
  const { form, change, startAnew } = useDraft(`tactic ${gangId}`, NO_TACTIC)
  const { name, note } = form
  const add = () => {
    gangs.edit(gangId, (gang) => addTactic(gang, newId('tac'), name, note))
    startAnew()
  }
  const remove = (id: string) =>
    gangs.edit(gangId, (gang) => ({ ...gang, tactics: gang.tactics?.filter((each) => each.id !== id) }))
  return (
    <Panel title={tr('Gang Tactics')} headerRight={tactics.length || undefined}>
      <View style={rowStyles.column}>
        {tactics.map((tactic) => (
          <View key={tactic.id} style={styles.tactic}>
            <View style={rowStyles.name}>
              <Text variant="subheading" numberOfLines={2}>
                {tactic.name}
              </Text>
              {tactic.note ? (
                <Text variant="bodySm" tone="secondary">
                  {tactic.note}
                </Text>
              ) : null}
            </View>
            <RemoveButton name={tactic.name} onRemove={() => remove(tactic.id)} />
          </View>
        ))}
        <Field
          label={tr('Gang Tactics')}
          placeholder={tr('Add a tactic')}
          value={name}
          onChangeText={(text) => change({ name: cutText(text, NAME_MAX) })}
        />
        <Field
          multiline
          label={tr('Tactic Note')}
          placeholder={tr('What it does, in your words (optional)')}
          value={note}
          onChangeText={(text) => change({ note: cutText(text, TACTIC_NOTE_MAX) })}
          style={styles.note}
        />
        <AccentButton
          size="sm"
          variant="outline"
          title={tr('Add')}
          disabled={!name.trim()}
          style={styles.add}
          onPress={add}
        />
      </View>
    </Panel>
  )
})

const styles = themedSheet(() => ({
  tactic: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: Spacing.two,
    padding: Spacing.twoAndHalf,
    borderWidth: 1,
    borderRadius: Radius.sm,
    borderColor: Palette.lineStrong,
    backgroundColor: Palette.surfaceElevated,
  },
  note: { minHeight: 60 },
  add: { alignSelf: 'flex-end' },
}))
