/*
 * Offers a two-step choice in a sheet: first a kill team, then one of its operatives. The chosen
 * team is local state, and whether it is set decides which list is shown. The result goes to the
 * caller through `onPick`, and the caller has to close the sheet, since a pick doesn't do so here.
 */
import { useState } from 'react'
import { View } from 'react-native'
import { tr } from '@/i18n/tr'
import { ChoiceRow } from '@/ui/ChoiceRow'
import { CrusadeSheet } from '@/ui/CrusadeSheet'
import { LinkButton } from '@/ui/LinkButton'
import { rowStyles } from '@/ui/rowStyles'
import { Text } from '@/ui/Text'
import { ktTeam, ktTeams } from '../../data/teams'
import { operativeLine } from './parts'

/** A picked operative. Without ids, it stands for any operative. */
export interface KTOperativePick {
  /**
   * This picker sets both ids or neither. The operative's id is looked up within the team, so it
   * needs the team's id beside it.
   */
  teamId?: string
  opId?: string
}

/** Which operative is being chosen. */
export type KTThreatRole = 'attacker' | 'target'

interface OperativePickerProps {
  role: KTThreatRole
  visible: boolean
  onClose: () => void
  /**
   * Receives an empty object for "any operative", a row that is offered only for the target.
   */
  onPick: (pick: KTOperativePick) => void
}

/** Asks for a kill team, then for one of its operatives. */
export function OperativePicker({ role, visible, onClose, onPick }: OperativePickerProps) {
  // Undefined shows the list of teams. The link back resets it, and it also serves as the sheet's
  // `page`.
  const [teamId, setTeamId] = useState<string>()
  const team = ktTeam(teamId)
  return (
    <CrusadeSheet
      visible={visible}
      onClose={onClose}
      eyebrow={tr('KILL TEAM')}
      icon="rosters"
      page={teamId}
      title={team?.name ?? (role === 'attacker' ? tr('Attacker') : tr('Target'))}
    >
      {team ? (
        <>
          <LinkButton small label={tr('BACK TO THE KILL TEAMS')} onPress={() => setTeamId(undefined)} />
          {team.operatives.map(({ id, name, save, wounds }) => (
            <Row
              key={id}
              label={name}
              sub={operativeLine(save, wounds)}
              onPress={() => onPick({ teamId: team.id, opId: id })}
            />
          ))}
        </>
      ) : (
        <>
          {role === 'target' && (
            <Row label={tr('Any operative (a Save and Wounds)')} onPress={() => onPick({})} />
          )}
          {ktTeams().map(({ id, name }) => (
            <Row key={id} label={name} onPress={() => setTeamId(id)} />
          ))}
        </>
      )}
    </CrusadeSheet>
  )
}

/**
 * Both lists use this row. Teams and the "any operative" row pass no `sub`, so their second line
 * is left out.
 */
const Row = ({ label, sub, onPress }: { label: string; sub?: string; onPress: () => void }) => (
  <ChoiceRow onPress={onPress}>
    <View style={rowStyles.name}>
      <Text>{label}</Text>
      {sub !== undefined && (
        <Text variant="caption" tone="muted">
          {sub}
        </Text>
      )}
    </View>
  </ChoiceRow>
)
