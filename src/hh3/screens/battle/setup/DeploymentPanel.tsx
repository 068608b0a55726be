/*
 * Lists the reminders that are due in the deployment sub-phase, for whichever forces are already
 * picked. Each force is turned into battle units, those units yield the due reminders, and each
 * reminder becomes a frame in its side's colour. With nothing due, the panel disappears
 * altogether.
 */
import { View } from 'react-native'
import { RulesText } from '@/datasheets/RulesText'
import { tgHeresy as tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { Panel } from '@/ui/Panel'
import { rowStyles } from '@/ui/rowStyles'
import { Text } from '@/ui/Text'
import type { BothSides } from '../../../battle/records'
import { dueHH3Reminders } from '../../../battle/reminders'
import { DEPLOYMENT_SUB_PHASE } from '../../../battle/turns'
import { battleUnits } from '../../../battle/units'
import type { HH3Data } from '../../../data/records'
import type { HH3Roster } from '../../../lists/records'
import { useHH3Theme } from '../../useHH3Theme'
import { Caption, Frame } from '../parts'
import { remindedUnitsText } from '../RememberSection'

interface DeploymentPanelProps {
  data: HH3Data
  forces: BothSides<HH3Roster | undefined>
}

/** Shows what has to be settled before the first turn. */
export function DeploymentPanel({ data, forces }: DeploymentPanelProps) {
  // A side without a force adds nothing, so the list works with one side still open. The force
  // travels with each reminder because the text about its units needs the force's name.
  const due = ([0, 1] as const).flatMap((side) => {
    const force = forces[side]
    return force
      ? dueHH3Reminders(battleUnits(data, force, side), DEPLOYMENT_SUB_PHASE, null).map((reminder) => ({
          reminder,
          force,
        }))
      : []
  })
  // The colours of each side's legion.
  const accents = [useHH3Theme(forces[0]?.legion).accent, useHH3Theme(forces[1]?.legion).accent]
  // This return has to stay below the two theme hooks. Reminders come and go as forces are picked,
  // and React needs the same hooks in the same order on every render.
  if (!due.length) return null
  return (
    <Panel title={tr('Before You Deploy')}>
      <View style={rowStyles.column}>
        <Caption>
          {tr(
            'Rules that are spent when the armies go down, and cannot be taken back once the first turn begins.',
          )}
        </Caption>
        {due.map(({ reminder, force }) => (
          <Frame key={`${reminder.trigger.rule}#${reminder.side}`} accent={accents[reminder.side]}>
            <Text variant="subheading">{tg(reminder.trigger.rule)}</Text>
            <Text variant="caption" tone="muted">
              {remindedUnitsText(reminder, force.name)}
            </Text>
            <RulesText text={reminder.trigger.text} />
          </Frame>
        ))}
      </View>
    </Panel>
  )
}
