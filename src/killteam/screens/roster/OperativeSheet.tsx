/*
 * Shows one operative of a roster in a sheet, where the player can rename it, change its loadout,
 * open its datacard or remove it. The outer component finds the operative by its uid and handles
 * opening, closing and the title, while the inner one reads the roster and works out the card.
 * Edits go to the roster store and return through its subscriptions. Both components remember the
 * last operative they found, because a removal deletes the data while the sheet is still closing.
 */
import { useRouter } from 'expo-router'
import { memo, useRef } from 'react'
import { View } from 'react-native'
import { tr } from '@/i18n/tr'
import { useFactionTheme, useThemeRepaint } from '@/theme/ThemeProvider'
import { Palette, Spacing, themedSheet } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { AutoSaveField } from '@/ui/AutoSaveField'
import { ChoiceCheck, ChoiceRow } from '@/ui/ChoiceRow'
import { CrusadeSheet } from '@/ui/CrusadeSheet'
import { confirm } from '@/ui/confirm'
import { Labelled } from '@/ui/Labelled'
import { Text } from '@/ui/Text'
import { useStableCallback } from '@/ui/useStableCallback'
import type { KTChoice, KTChoiceOption, KTOperative, KTTeam } from '../../data/records'
import { abilitiesForTeam, ktTeamRules, pickRuleOptions, unpickedOptions } from '../../data/rules'
import { ktOperative } from '../../data/teams'
import { KTStats, KTWeaponRow } from '../../datasheets/cardParts'
import { effectiveCard, sourcesFor } from '../../datasheets/effects'
import { loadoutOf, ownChoices, pickOf, saveOf } from '../../lists/loadout'
import type { KTRoster, KTRosterOp } from '../../lists/records'
import { pickOption, removeOperative, renameOperative } from '../../lists/roster'
import { rosters, useKillTeam, useRoster } from '../../lists/rosters'
import { OPERATIVE_NAME_MAX } from '../../lists/savedRosters'

interface OperativeSheetProps {
  team: KTTeam
  rosterId: string
  visible: boolean
  /** The operative's id in the roster. */
  uid: string
  onClose: () => void
}

/** One operative of the roster: its name, its loadout, and its datacard with the roster's picks applied. */
export function OperativeSheet({ visible, team, rosterId, uid, onClose }: OperativeSheetProps) {
  // Takes just the two values that the frame of the sheet needs. The name is trimmed so that one
  // made of spaces counts as empty, and the title falls back to the datacard's name.
  const { opId, name } = useKillTeam(({ items }) => {
    const roster = items.find(({ id }) => id === rosterId)
    const entry = roster?.ops.find((op) => op.uid === uid)
    return { opId: entry?.opId, name: entry?.name?.trim() }
  })
  // Undefined once the entry has left the roster, which also makes the sheet invisible below, even
  // if the caller still passes `visible`.
  const op = ktOperative(team, opId)
  // Keep showing a removed operative while the sheet closes.
  const last = useRef<{ op: KTOperative; name?: string }>(undefined)
  if (op) last.current = { op, name }
  // Nothing has been found yet, so there is nothing to show, not even a closing sheet.
  if (!last.current) return null
  const shown = last.current
  return (
    <CrusadeSheet
      visible={visible && op !== undefined}
      onClose={onClose}
      eyebrow={tr('KILL TEAM')}
      icon="rosters"
      title={shown.name || shown.op.name}
      // Always show a caption. If it only appeared together with a name, saving the name would move the buttons that
      // the player is about to tap.
      caption={shown.name ? shown.op.name : team.name}
    >
      <Operative key={uid} op={shown.op} team={team} rosterId={rosterId} uid={uid} onClose={onClose} />
    </CrusadeSheet>
  )
}

/**
 * `visible` is left out because the content is drawn from the remembered operative whether the
 * sheet is opening or closing.
 */
interface OperativeProps extends Omit<OperativeSheetProps, 'visible'> {
  op: KTOperative
}

/**
 * The content of the sheet. Only this part subscribes to the whole roster, so that a new loadout doesn't re-render the
 * sheet around it.
 */
function Operative({ team, rosterId, uid, op, onClose }: OperativeProps) {
  const { accent } = useFactionTheme().faction
  const roster = useRoster(rosterId)
  const entry = roster?.ops.find((each) => each.uid === uid)
  // The roster and the entry are remembered as a pair, so that the picks and the team's choices
  // always come from the same state. After a removal, the pair from before it stays on screen.
  const last = useRef<{ roster: KTRoster; entry: KTRosterOp }>(undefined)
  if (roster && entry) last.current = { roster, entry }
  if (!last.current) return null
  const { picks, name } = last.current.entry
  const { choices, equipment, ops } = last.current.roster
  const rules = ktTeamRules(team.id)
  // The operative's own picks are settled first: they decide its weapons and save. Options of team
  // rules that the roster hasn't picked are passed along too.
  const carried = loadoutOf(op, picks, unpickedOptions(rules, choices))
  // The effects are applied to the carried weapons and the chosen save, not to the full datacard.
  // They come from the team's rules and choices, the equipment, and abilities that other
  // operatives may bring, hence `ops`. Reversing the two steps would put the unresolved loadout on
  // the card.
  const card = effectiveCard(
    { ...op, weapons: carried, save: saveOf(op, picks) },
    sourcesFor(rules, op, { choices, equipment, forTeam: abilitiesForTeam(team, ops) }),
  )
  return (
    <View style={styles.column}>
      <KTStats op={card} accent={accent} />
      {card.changedBy.length > 0 && (
        <Text variant="caption" tone="muted">
          {tr('Changed by {rules}.', { rules: card.changedBy.join(', ') })}
        </Text>
      )}
      <Name rosterId={rosterId} uid={uid} stored={name} placeholder={op.name} />
      {ownChoices(op, pickRuleOptions(rules)).map((choice) => (
        <Loadout
          key={choice.id}
          choice={choice}
          picked={pickOf(choice, picks)?.id}
          onPick={(option) => rosters.edit(rosterId, (now) => pickOption(now, uid, choice.id, option))}
        />
      ))}
      <Labelled tone="muted" label={tr('Carries')}>
        {card.weapons.map((weapon, at) => (
          // Keyed by position, so that another loadout updates a row instead of mounting a new one.
          <KTWeaponRow key={at} w={weapon} accent={accent} />
        ))}
      </Labelled>
      <Buttons
        teamId={team.id}
        opId={op.id}
        name={name || op.name}
        rosterId={rosterId}
        uid={uid}
        onClose={onClose}
      />
    </View>
  )
}

interface NameProps extends Pick<OperativeProps, 'rosterId' | 'uid'> {
  /**
   * The name as saved, without trimming, or undefined if the operative has none. The field then
   * shows the datacard's name as its placeholder.
   */
  stored: string | undefined
  placeholder: string
}

const Name = memo(function Name({ rosterId, uid, stored, placeholder }: NameProps) {
  useThemeRepaint()
  return (
    <Labelled tone="muted" label={tr('Name')}>
      <AutoSaveField
        label={tr('Name')}
        placeholder={placeholder}
        longest={OPERATIVE_NAME_MAX}
        stored={stored}
        onSave={(name) => rosters.edit(rosterId, (now) => renameOperative(now, uid, name))}
      />
    </Labelled>
  )
})

interface ButtonsProps extends Pick<OperativeProps, 'rosterId' | 'uid' | 'onClose'> {
  teamId: string
  opId: string
  /**
   * The operative's own name or, if that is empty, the datacard's, so that the question before
   * removal can say who is meant.
   */
  name: string
}

const Buttons = memo(function Buttons({ teamId, opId, name, rosterId, uid, onClose }: ButtonsProps) {
  useThemeRepaint()
  const router = useRouter()
  return (
    <View style={styles.buttons}>
      <AccentButton
        size="sm"
        variant="outline"
        title={tr('Datacard')}
        onPress={() => {
          // The sheet closes before the datacard opens, so that it doesn't stay open over the new
          // page.
          onClose()
          router.push({ pathname: '/killteam/operative', params: { team: teamId, op: opId } })
        }}
      />
      <AccentButton
        size="sm"
        variant="outline"
        accentColor={Palette.danger}
        title={tr('Remove')}
        onPress={() =>
          confirm({
            eyebrow: tr('KILL TEAM'),
            title: tr('Remove {name}?', { name }),
            message: tr('Its name and loadout are deleted too.'),
            buttons: [
              { text: tr('Cancel'), style: 'cancel' },
              {
                text: tr('Remove'),
                style: 'destructive',
                onPress() {
                  // Closing starts before the entry is deleted. The content can still be drawn
                  // after that from the remembered roster and entry.
                  onClose()
                  rosters.edit(rosterId, (now) => removeOperative(now, uid))
                },
              },
            ],
          })
        }
      />
    </View>
  )
})

interface LoadoutProps {
  choice: KTChoice
  picked: string | undefined
  onPick: (optionId: string) => void
}

function Loadout({ choice, picked, onPick }: LoadoutProps) {
  // The parent passes a new function at each render. A stable one keeps the memoized options from
  // re-rendering when their own props are the same.
  const pick = useStableCallback(onPick)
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
  /**
   * Takes the option's id, so that all options of a choice can share one function instead of each
   * getting a new closure.
   */
  pick: (optionId: string) => void
}

/**
 * Tapping the option that is already on does nothing, so a pick can be replaced here but not
 * cleared. `teamMax` is shown as a hint and doesn't block the tap; the limit concerns the team as
 * a whole.
 */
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
