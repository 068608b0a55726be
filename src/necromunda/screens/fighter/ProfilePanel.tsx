/*
 * Shows a fighter's characteristics as a grid, and swaps it for a list of step buttons while the
 * player edits. Only the choice between the two is kept here; values come from the fighter and
 * each step is saved at once, so DONE has nothing left to save. The grid marks the characteristics
 * that are at their maximum.
 */
import { memo, useState } from 'react'
import { View } from 'react-native'
import { joinWithColon, tr } from '@/i18n/tr'
import { singleTap } from '@/platform/doubleTap'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { LinkButton } from '@/ui/LinkButton'
import { Panel } from '@/ui/Panel'
import { rowStyles } from '@/ui/rowStyles'
import { StepControl } from '@/ui/StepControl'
import { Text } from '@/ui/Text'
import { atMax, NECRO_STATS, type NecroProfile, statText, stepStat } from '../../data/profile'
import { changeStatByOne } from '../../lists/fighter'
import { ProfileGrid } from '../ProfileGrid'
import type { EditFighter } from './editFighter'

interface ProfilePanelProps {
  profile: NecroProfile
  edit: EditFighter
}

/** Shows the fighter's characteristics, and lets the player change them. */
export const ProfilePanel = memo(function ProfilePanel({ profile, edit }: ProfilePanelProps) {
  // Called for its subscription alone, so that the memoised panel follows a change of theme.
  useFactionTheme()
  const [editing, setEditing] = useState(false)
  return (
    <Panel
      title={tr('Profile')}
      headerRight={
        <LinkButton
          small
          label={editing ? tr('DONE') : tr('EDIT')}
          accessibilityLabel={joinWithColon(editing ? tr('DONE') : tr('EDIT'), tr('Profile'))}
          onPress={singleTap(() => setEditing(!editing))}
        />
      }
    >
      {editing ? (
        <Editor profile={profile} edit={edit} />
      ) : (
        <ProfileGrid profile={profile} isMarked={(key) => atMax(key, profile[key])} />
      )}
    </Panel>
  )
})

function Editor({ profile, edit }: ProfilePanelProps) {
  return (
    <View style={rowStyles.column}>
      {NECRO_STATS.map(({ key, label, name }) => {
        const value = profile[key]
        // Here 1 means better, not higher: for WS it lowers the target, say from 4+ to 3+. When
        // `stepStat` returns the same value the characteristic is at its limit, and the button
        // gets no handler. The change itself is worked out again from the current fighter, so
        // quick taps build on each other.
        const step = (by: 1 | -1) =>
          stepStat(key, value, by) === value ? undefined : () => edit((now) => changeStatByOne(now, key, by))
        return (
          <View key={key} style={rowStyles.row}>
            <Text variant="label" tone="muted" style={{ width: 36 }}>
              {label}
            </Text>
            <Text style={rowStyles.name}>{name()}</Text>
            <Text variant="stat">{statText(key, value)}</Text>
            <StepControl compact label={name()} value={value} onMinus={step(-1)} onPlus={step(1)} />
          </View>
        )
      })}
      <Text variant="caption" tone="muted">
        {tr(
          '+ makes a characteristic better: a lower target for WS, BS and Save, a higher number for the rest.',
        )}
      </Text>
    </View>
  )
}
