/*
 * Renders a read-only summary of a battle's setup: the forces of the sides asked for, the mission
 * and who has the first turn. It keeps no state and offers no controls, so what it shows changes
 * only with its props.
 */
import { View } from 'react-native'
import { tgHeresy as tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { DataRow } from '@/ui/DataRow'
import { Panel } from '@/ui/Panel'
import { rowStyles } from '@/ui/rowStyles'
import type { HH3SetupChoices } from '../../../battle/battleLink'
import type { HH3Side } from '../../../battle/records'
import type { HH3Data } from '../../../data/records'
import { missionName } from '../../record/names'
import { sideName } from './sideName'

interface ChoicesPanelProps {
  choices: HH3SetupChoices
  data: HH3Data
  /** The sides whose forces are shown. */
  sides: readonly HH3Side[]
}

/** The setup chosen on Side One's phone, as shown on the other phones in the room. */
export function ChoicesPanel({ choices, data, sides }: ChoicesPanelProps) {
  // A row without a value falls back to `none`. The first-turn row needs no such fallback: with no
  // force for `firstSide`, `sideName` gives "Side One" or "Side Two".
  const { forces, missionId, firstSide } = choices
  const none = tr('Not chosen')
  return (
    <Panel title={tr('Side One Chooses')}>
      <View style={rowStyles.column}>
        {sides.map((side) => (
          <DataRow key={side} label={sideName(side)} value={forces[side] && tg(forces[side])} none={none} />
        ))}
        <DataRow label={tr('Mission')} value={missionId && missionName(data, missionId)} none={none} />
        <DataRow label={tr('First Player Turn')} value={sideName(firstSide, forces[firstSide])} />
      </View>
    </Panel>
  )
}
