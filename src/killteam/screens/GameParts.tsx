/*
 * Panels and pills for entering the opponent and the mission of a game. They hold no form data
 * themselves: the caller passes in the current value, and a change hands back a new object with
 * one field replaced. Both mission choices and the archetype go through `ChoicePills`, so they are
 * picked and cleared in the same way. `opponentName` turns the raw input into the name to show or
 * save.
 */
import type { ReactNode } from 'react'
import { View } from 'react-native'
import { cutText } from '@/i18n/cutText'
import { tr } from '@/i18n/tr'
import { LIST_NAME_MAX } from '@/lists/listNames'
import { ChoiceRow } from '@/ui/ChoiceRow'
import { Field } from '@/ui/Field'
import { Labelled } from '@/ui/Labelled'
import { Panel, type PanelProps } from '@/ui/Panel'
import { Pill } from '@/ui/Pill'
import { rowStyles } from '@/ui/rowStyles'
import { SheetHost, useSheetController } from '@/ui/sheetController'
import { Text } from '@/ui/Text'
import type { KTTeamRules } from '../data/records'
import { archetypeName, archetypesOf, KT_CRIT_OPS, KT_KILLZONES } from '../data/rules'
import { ktTeam } from '../data/teams'
import { TeamPicker } from './TeamPicker'

// Form fields about a game, whether it is about to begin or was played elsewhere.

export interface Opponent {
  /**
   * Kept as typed, including spaces at the ends, so that typing isn't disturbed. `opponentName`
   * trims it, and a name of spaces alone counts as empty.
   */
  name: string
  /**
   * Undefined until a team is picked.
   */
  teamId?: string
}

/** The opponent's name as typed, or else the name of their kill team. */
export const opponentName = ({ name, teamId }: Opponent): string =>
  name.trim() || (ktTeam(teamId)?.name ?? tr('Opponent'))

interface OpponentPanelProps {
  opponent: Opponent
  onChange: (opponent: Opponent) => void
  /**
   * Extra fields, placed below the team row inside the same panel.
   */
  children?: ReactNode
}

export function OpponentPanel({ opponent, onChange, children }: OpponentPanelProps) {
  // Whether the team sheet is open is the one thing this panel tracks itself. `'all'` is its
  // single sheet.
  const teams = useSheetController<'all'>()
  const team = ktTeam(opponent.teamId)
  return (
    <Panel title={tr('Opponent')}>
      <View style={rowStyles.roomy}>
        <Field
          label={tr('Opponent')}
          placeholder={tr('Their name')}
          value={opponent.name}
          onChangeText={(name) => onChange({ ...opponent, name: cutText(name, LIST_NAME_MAX) })}
        />
        <ChoiceRow {...teams.way('all')}>
          <View style={rowStyles.name}>
            <Text variant="caption" tone="muted">
              {tr('Their Kill Team')}
            </Text>
            <Text numberOfLines={1}>{team?.name ?? tr('Not picked')}</Text>
          </View>
          <Text variant="label" tone="accent">
            {tr('CHANGE')}
          </Text>
        </ChoiceRow>
        {children}
      </View>
      <SheetHost of={teams}>
        {(_, isOpen) => (
          <TeamPicker
            visible={isOpen}
            picked={opponent.teamId}
            onClose={teams.close}
            onPick={(teamId) => {
              // The typed name is kept when a team is picked. It still wins over the team's name
              // in `opponentName`.
              onChange({ ...opponent, teamId })
              teams.close()
            }}
          />
        )}
      </SheetHost>
    </Panel>
  )
}

/**
 * An undefined field means that nothing is chosen. Clearing a pill leaves the key in place with
 * the value undefined, so check the value and not whether the key exists.
 */
export interface KTMission {
  critOp?: string
  killzone?: string
}

interface ChoicePillsProps {
  label: string
  options: readonly { id: string; label: string }[]
  /**
   * An id that matches none of the options leaves the pills all off, and the next press simply
   * replaces it.
   */
  chosen: string | undefined
  /**
   * Called with undefined when the chosen pill is pressed again, so callers must accept a cleared
   * choice.
   */
  onChoose: (id: string | undefined) => void
}

/** Pills of which at most one is chosen. Pressing the chosen one clears the choice. */
export const ChoicePills = ({ label, options, chosen, onChoose }: ChoicePillsProps) => (
  <Labelled tone="muted" label={label}>
    <View style={rowStyles.pills}>
      {options.map((option) => (
        <Pill
          key={option.id}
          label={option.label}
          on={option.id === chosen}
          onPress={() => onChoose(option.id === chosen ? undefined : option.id)}
        />
      ))}
    </View>
  </Labelled>
)

interface ArchetypePillsProps {
  /**
   * May be undefined, for example for an unknown team; `archetypesOf` is called with it either
   * way.
   */
  rules: KTTeamRules | undefined
  chosen: string | undefined
  onChoose: (id: string | undefined) => void
}

/**
 * Shows nothing when there are no archetypes to choose from, so callers needn't check first.
 */
export function ArchetypePills({ rules, chosen, onChoose }: ArchetypePillsProps) {
  const archetypes = archetypesOf(rules)
  return (
    archetypes.length > 0 && (
      <ChoicePills
        label={tr('Your Tac Op Archetype')}
        options={archetypes.map((id) => ({ id, label: tr(archetypeName(id)) }))}
        chosen={chosen}
        onChoose={onChoose}
      />
    )
  )
}

/**
 * The two collapse settings are passed straight on to the panel.
 */
interface MissionPanelProps extends Pick<PanelProps, 'collapsible' | 'defaultCollapsed'> {
  mission: KTMission
  onChange: (mission: KTMission) => void
  children?: ReactNode
}

/**
 * Labels are translated, but the ids handed to `onChange` are not, so a stored mission doesn't
 * depend on the language. The number before a crit op is its place in the list plus one: the
 * first, at index 0, shows as 1. Reordering the list renumbers the pills without changing stored
 * ids.
 */
export const MissionPanel = ({ mission, onChange, children, ...panel }: MissionPanelProps) => (
  <Panel {...panel} title={tr('Mission')}>
    <View style={rowStyles.roomy}>
      <ChoicePills
        label={tr('Crit Op')}
        options={KT_CRIT_OPS.map((id, at) => ({ id, label: `${at + 1}. ${tr(id)}` }))}
        chosen={mission.critOp}
        onChoose={(critOp) => onChange({ ...mission, critOp })}
      />
      <ChoicePills
        label={tr('Killzone')}
        options={KT_KILLZONES.map((id) => ({ id, label: tr(id) }))}
        chosen={mission.killzone}
        onChoose={(killzone) => onChange({ ...mission, killzone })}
      />
      {children}
    </View>
  </Panel>
)
