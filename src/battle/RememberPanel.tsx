import { useState } from 'react'
import { View } from 'react-native'
import { tr } from '@/i18n/tr'
import { Panel } from '@/ui/Panel'
import { Pill } from '@/ui/Pill'
import { rowStyles } from '@/ui/rowStyles'
import { ReminderList, ReminderNames, type ReminderRow } from './ReminderList'

interface RememberPanelProps<Moment extends string> {
  /** The moments of a battle with their titles, in English. */
  titles: Readonly<Record<Moment, string>>
  first: Moment
  rowsAt: (moment: Moment) => readonly ReminderRow[]
  empty: string
  /** Shows only the names of the reminders, to keep what is below within reach. */
  folded?: boolean
}

/** The reminders of any moment, for the player to look up in a battle with manual tracking. */
export function RememberPanel<Moment extends string>(props: RememberPanelProps<Moment>) {
  const { titles, first, rowsAt, empty, folded } = props
  const [moment, setMoment] = useState(first)
  const List = folded ? ReminderNames : ReminderList
  return (
    <Panel title={tr('Remember')}>
      <View style={rowStyles.roomy}>
        <View style={rowStyles.pills}>
          {(Object.keys(titles) as Moment[]).map((each) => (
            <Pill key={each} label={tr(titles[each])} on={each === moment} onPress={() => setMoment(each)} />
          ))}
        </View>
        <List key={moment} rows={rowsAt(moment)} empty={empty} />
      </View>
    </Panel>
  )
}
