/*
 * Lists a fighter's lasting injuries and records new ones from a D66 roll. The sheet holds the
 * dice and reports a finished roll; the panel closes it, adds an id and a time, and lets `injure`
 * work out the new fighter. Because `injure` receives the whole fighter, a roll may change more
 * than this list. Removal goes by the entry's id, so one of two equal injuries can be dropped.
 */
import { memo, useState } from 'react'
import { View } from 'react-native'
import { newId } from '@/basics/ids'
import { tr, trc } from '@/i18n/tr'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Palette } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { CrusadeSheet } from '@/ui/CrusadeSheet'
import { Panel } from '@/ui/Panel'
import { rowStyles } from '@/ui/rowStyles'
import { SheetHost, useSheetController } from '@/ui/sheetController'
import { Tag } from '@/ui/Tag'
import { Text } from '@/ui/Text'
import { injuryName } from '../../data/injuries'
import { dropInjury } from '../../lists/fighter'
import { injure } from '../../lists/gang'
import type { D66, NecroInjury } from '../../lists/records'
import { D66Picker, d66Of } from '../D66Picker'
import { RemoveButton } from '../RemoveButton'
import type { EditFighter } from './editFighter'

interface InjuriesPanelProps {
  injuries: readonly NecroInjury[]
  edit: EditFighter
}

export const InjuriesPanel = memo(function InjuriesPanel({ injuries, edit }: InjuriesPanelProps) {
  // The result isn't used: the call makes this memoised panel render again when the theme changes.
  useFactionTheme()
  const rolling = useSheetController<'new'>()
  return (
    <Panel title={tr('Lasting Injuries')}>
      <View style={rowStyles.column}>
        {!injuries.length && <Text tone="muted">{tr('None yet.')}</Text>}
        {injuries.map(({ id, d66, band, note }) => (
          <View key={id} style={rowStyles.row}>
            {d66 !== undefined && (
              <View>
                <Tag small color={Palette.warning} label={String(d66)} />
              </View>
            )}
            <Text variant="bodySm" style={rowStyles.name}>
              {[tr(injuryName(band)), note].filter(Boolean).join(' · ')}
            </Text>
            <RemoveButton
              name={tr(injuryName(band))}
              onRemove={() => edit((fighter) => dropInjury(fighter, id))}
            />
          </View>
        ))}
        <AccentButton
          fullWidth
          variant="outline"
          title={tr('Record a Lasting Injury')}
          {...rolling.way('new')}
        />
      </View>
      <SheetHost of={rolling}>
        {(_, isOpen) => (
          <InjurySheet
            visible={isOpen}
            onClose={rolling.close}
            onRecord={(d66) => {
              rolling.close()
              // Made once, outside the function given to `edit`, so that function depends only on
              // the fighter it receives.
              const entry = { id: newId('inj'), at: new Date().toISOString() }
              edit((fighter) => injure(fighter, d66, entry))
            }}
          />
        )}
      </SheetHost>
    </Panel>
  )
})

interface InjurySheetProps {
  visible: boolean
  onClose: () => void
  /**
   * The two dice read as digits: a 3 and then a 5 is 35, not 8.
   */
  onRecord: (d66: number) => void
}

function InjurySheet({ visible, onClose, onRecord }: InjurySheetProps) {
  // Starts without either dice. `d66Of` gives undefined while the roll is incomplete, and that
  // keeps the Record button disabled.
  const [dice, setDice] = useState<D66>({})
  const d66 = d66Of(dice)
  return (
    <CrusadeSheet
      visible={visible}
      onClose={onClose}
      eyebrow={tr('NECROMUNDA')}
      icon="skull"
      title={tr('Record a Lasting Injury')}
      caption={tr('Roll a D66: the first dice is the tens, the second the units.')}
      primary={{
        title: trc('verb', 'Record'),
        disabled: d66 === undefined,
        // Repeats the check made for `disabled`, because TypeScript can't tell from that property
        // that `d66` is a number here.
        onPress: () => d66 !== undefined && onRecord(d66),
      }}
    >
      <D66Picker value={dice} onChange={setDice} />
    </CrusadeSheet>
  )
}
