/*
 * Shows a form for a new fighter's type, value and role, and adds the fighter to the gang when the
 * player confirms. The fields live in local state until then, so closing the sheet changes nothing
 * in the gang. On confirming, `take` builds the fighter from them, passes it to the gang's edit
 * and opens the fighter's page.
 */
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
import { Text } from '@/ui/Text'
import type { FighterRole } from '../../data/fighters'
import { NAME_MAX, newFighter, recruit, withUniqueName } from '../../lists/gang'
import { gangs } from '../../lists/gangs'
import type { NecroGang } from '../../lists/records'
import { CreditsRow, RolePills } from '../FighterParts'
import { newEntryIdAndTime } from '../words'

/**
 * Credits the value starts at; the player can change it before recruiting.
 */
const USUAL_VALUE = 50

interface RecruitSheetProps {
  visible: boolean
  /**
   * The credits are for display and for working out a shortfall; the id tells the store which gang
   * to edit.
   */
  gang: Pick<NecroGang, 'id' | 'credits'>
  onClose: () => void
}

/** Asks for a new fighter's basic details. The rest is entered on the fighter's own page. */
export function RecruitSheet({ visible, gang, onClose }: RecruitSheetProps) {
  const router = useRouter()
  const [type, setType] = useState('')
  const [cost, setCost] = useState(USUAL_VALUE)
  // Being short of credits brings up a warning but doesn't disable the button: a value of 60 with
  // 45 credits shows 15 short, and the player can still recruit.
  const [pays, setPays] = useState(true)
  const [role, setRole] = useState<FighterRole>('ganger')
  const take = () => {
    onClose()
    // Made before the edit, as the fighter and the log entry share one time.
    const entry = newEntryIdAndTime()
    const fighter = newFighter({ id: newId('f'), role, type: type.trim(), cost, time: entry.at })
    // Works from `now`, the gang as the edit hands it over, not from the `gang` prop, which has no
    // fighters to compare names with.
    gangs.edit(gang.id, (now) => recruit(now, withUniqueName(fighter, now.fighters), pays, entry))
    router.push({ pathname: '/necromunda/fighter', params: { gang: gang.id, fighter: fighter.id } })
  }
  return (
    <CrusadeSheet
      visible={visible}
      onClose={onClose}
      eyebrow={tr('NECROMUNDA')}
      icon="rosters"
      title={tr('Recruit a Fighter')}
      primary={{ title: tr('Recruit'), disabled: !type.trim(), onPress: take }}
    >
      <View style={rowStyles.roomy}>
        <Labelled tone="muted" label={tr('Fighter Type')}>
          <Field
            label={tr('Fighter Type')}
            placeholder={tr('As your gang list names it')}
            value={type}
            onChangeText={(text) => setType(cutText(text, NAME_MAX))}
          />
        </Labelled>
        <Labelled tone="muted" label={tr('Value')}>
          <CreditsRow label={tr('Value')} value={cost} onChange={setCost} />
          <ChoiceRow selected={pays} onPress={() => setPays(!pays)}>
            <View style={rowStyles.name}>
              <Text>{tr('Pay from the gang’s credits')}</Text>
              <Text variant="caption" tone="muted">
                {tr('{credits} credits now', { credits: gang.credits })}
              </Text>
              {pays && cost > gang.credits && (
                <Text variant="caption" tone="warning">
                  {tr('{n} credits short', { n: cost - gang.credits })}
                </Text>
              )}
            </View>
            <ChoiceCheck on={pays} />
          </ChoiceRow>
        </Labelled>
        <Labelled tone="muted" label={tr('Role')}>
          <RolePills role={role} onChange={setRole} />
        </Labelled>
      </View>
    </CrusadeSheet>
  )
}
