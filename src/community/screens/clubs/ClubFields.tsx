/*
 * Renders two controlled inputs for club forms: radio chips for the join policy and a multiline
 * description. Neither keeps state, so the parent must store what onChange reports and pass it
 * back as value.
 */
import { View } from 'react-native'
import { JOIN_POLICY_LABEL } from '@/community/labels'
import type { JoinPolicy } from '@/community/records'
import { tr } from '@/i18n/tr'
import { Chip } from '@/ui/Chip'
import { Labelled } from '@/ui/Labelled'
import { rowStyles } from '@/ui/rowStyles'
import { TextField } from '@/ui/TextField'

// Fields shared by the forms for founding and for editing a club.

const POLICIES = Object.keys(JOIN_POLICY_LABEL) as JoinPolicy[]

interface JoinPolicyFieldProps {
  value: JoinPolicy
  onChange: (policy: JoinPolicy) => void
  /** Whether the service supports invitations. */
  invitesPlayers: boolean
}

/**
 * The chips follow the key order of JOIN_POLICY_LABEL, so a policy added there gets a chip here
 * too. With invitesPlayers false the 'invite' chip is left out, and a value of 'invite' would then
 * leave no chip selected.
 */
export const JoinPolicyField = ({ value, onChange, invitesPlayers }: JoinPolicyFieldProps) => (
  <Labelled tone="muted" label={tr('WHO GETS IN')}>
    <View accessibilityRole="radiogroup" style={rowStyles.pills}>
      {POLICIES.filter((each) => invitesPlayers || each !== 'invite').map((each) => (
        <Chip
          key={each}
          small
          role="radio"
          label={tr(JOIN_POLICY_LABEL[each]).toUpperCase()}
          on={each === value}
          onPress={() => onChange(each)}
        />
      ))}
    </View>
  </Labelled>
)

interface DescriptionFieldProps {
  value: string
  onChange: (text: string) => void
}

export const DescriptionField = ({ value, onChange }: DescriptionFieldProps) => (
  <TextField
    multiline
    accessibilityLabel={tr('Description')}
    placeholder={tr('What the club is, when it meets, who is welcome (optional)')}
    maxLength={1000}
    textAlignVertical="top"
    value={value}
    onChangeText={onChange}
    style={{ minHeight: 90 }}
  />
)
