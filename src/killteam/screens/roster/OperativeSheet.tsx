import { useRouter } from 'expo-router'
import { memo, useRef } from 'react'
import { View } from 'react-native'
import { tr } from '@/i18n/tr'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Palette, Spacing, themedSheet } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { ChoiceCheck, ChoiceRow } from '@/ui/ChoiceRow'
import { CrusadeSheet } from '@/ui/CrusadeSheet'
import { Labelled } from '@/ui/Labelled'
import { SavedField } from '@/ui/SavedField'
import { Text } from '@/ui/Text'
import { useSteady } from '@/ui/useSteady'
import type { KTChoice, KTChoiceOption, KTOperative, KTTeam } from '../../data/records'
import { ktTeamRules, pickRuleOptions, unpickedOptions } from '../../data/rules'
import { ktOperative } from '../../data/teams'
import { KTStats, KTWeaponRow } from '../../datasheets/cardParts'
import { effectiveCard, sourcesFor } from '../../datasheets/effects'
import { loadoutOf, ownChoices, pickOf, saveOf } from '../../lists/loadout'
import type { KTRoster, KTRosterOp } from '../../lists/records'
import { pickOption, removeOperative, renameOperative } from '../../lists/roster'
import { rosters } from '../../lists/rosters'
import { OPERATIVE_NAME_MAX } from '../../lists/savedRosters'

interface OperativeSheetProps {
  team: KTTeam
  roster: KTRoster
  visible: boolean
  /** Of the operative. */
  uid: string
  onClose: () => void
}

/** One operative of the roster: its name, what it carries, and its card with all that the roster has picked. */
export function OperativeSheet({ visible, team, roster, uid, onClose }: OperativeSheetProps) {
  const entry = roster.ops.find((op) => op.uid === uid)
  const op = ktOperative(team, entry?.opId)
  // One that was removed still shows while the sheet goes away.
  const last = useRef<{ entry: KTRosterOp; op: KTOperative }>(undefined)
  if (entry && op) last.current = { entry, op }
  if (!last.current) return null
  const shown = last.current
  const own = shown.entry.name?.trim()
  return (
    <CrusadeSheet
      visible={visible && entry !== undefined}
      onClose={onClose}
      eyebrow={tr('KILL TEAM')}
      icon="rosters"
      title={own || shown.op.name}
      caption={own ? shown.op.name : undefined}
    >
      <Operative key={shown.entry.uid} {...shown} team={team} roster={roster} onClose={onClose} />
    </CrusadeSheet>
  )
}

interface OperativeProps {
  team: KTTeam
  roster: KTRoster
  entry: KTRosterOp
  op: KTOperative
  onClose: () => void
}

function Operative({ team, roster, entry, op, onClose }: OperativeProps) {
  const router = useRouter()
  const { accent } = useFactionTheme().faction
  const { uid, picks } = entry
  const { id, choices, equipment } = roster
  const rules = ktTeamRules(team.id)
  const carried = loadoutOf(op, picks, unpickedOptions(rules, choices))
  const card = effectiveCard(
    { ...op, weapons: carried, save: saveOf(op, picks) },
    sourcesFor(rules, op, { choices, equipment }),
  )
  return (
    <View style={styles.column}>
      <KTStats op={card} accent={accent} />
      {card.changedBy.length > 0 && (
        <Text variant="caption" tone="muted">
          {tr('Changed by {rules}.', { rules: card.changedBy.join(', ') })}
        </Text>
      )}
      <Labelled tone="muted" label={tr('Name')}>
        <SavedField
          label={tr('Name')}
          placeholder={op.name}
          longest={OPERATIVE_NAME_MAX}
          stored={entry.name}
          onSave={(name) => rosters.edit(id, (now) => renameOperative(now, uid, name))}
        />
      </Labelled>
      {ownChoices(op, pickRuleOptions(rules)).map((choice) => (
        <Loadout
          key={choice.id}
          choice={choice}
          picked={pickOf(choice, picks)?.id}
          onPick={(option) => rosters.edit(id, (now) => pickOption(now, uid, choice.id, option))}
        />
      ))}
      <Labelled tone="muted" label={tr('Carries')}>
        {card.weapons.map((weapon) => (
          <KTWeaponRow key={weapon.id} w={weapon} accent={accent} />
        ))}
      </Labelled>
      <View style={styles.buttons}>
        <AccentButton
          size="sm"
          variant="outline"
          title={tr('Datacard')}
          onPress={() => {
            onClose()
            router.push({ pathname: '/killteam/operative', params: { team: team.id, op: op.id } })
          }}
        />
        <AccentButton
          size="sm"
          variant="outline"
          accentColor={Palette.danger}
          title={tr('Remove')}
          onPress={() => {
            onClose()
            rosters.edit(id, (now) => removeOperative(now, uid))
          }}
        />
      </View>
    </View>
  )
}

interface LoadoutProps {
  choice: KTChoice
  picked: string | undefined
  onPick: (optionId: string) => void
}

function Loadout({ choice, picked, onPick }: LoadoutProps) {
  const pick = useSteady(onPick)
  return (
    <Labelled tone="muted" label={tr('Loadout')}>
      {choice.options.map((option) => (
        <Option key={option.id} option={option} on={option.id === picked} pick={pick} />
      ))}
    </Labelled>
  )
}

interface OptionProps {
  option: KTChoiceOption
  on: boolean
  pick: (optionId: string) => void
}

const Option = memo(function Option({ option, on, pick }: OptionProps) {
  useFactionTheme()
  const { id, name, teamMax } = option
  return (
    <ChoiceRow radio selected={on} onPress={() => !on && pick(id)}>
      <View style={styles.option}>
        <Text variant="bodySm">{name}</Text>
        {teamMax !== undefined && (
          <Text variant="caption" tone="muted">
            {tr('{n} in the team at most', { n: teamMax })}
          </Text>
        )}
      </View>
      <ChoiceCheck on={on} />
    </ChoiceRow>
  )
})

const styles = themedSheet(() => ({
  column: { gap: Spacing.three },
  option: { flex: 1, minWidth: 0 },
  buttons: { flexDirection: 'row', gap: Spacing.two },
}))
