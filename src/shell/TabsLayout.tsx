import { tr, trc } from '@/i18n/tr'
import { useMissingEdition } from '@/w40k/data/downloads'
import { useEdition } from '@/w40k/data/edition'
import { useRosters } from '@/w40k/lists/RostersProvider'
import { EditionDataState } from './EditionDataState'
import { SectionTabs } from './SectionTabs'

/** The tab bar of the 40k home, for all of its editions. */
export function TabsLayout() {
  const { edition } = useEdition()
  const missing = useMissingEdition([edition])
  return missing ? <EditionDataState key={missing} edition={missing} /> : <EditionTabs key={edition} />
}

function EditionTabs() {
  const hasForce = useRosters((state) => !state.loaded || state.activeRoster !== null)
  return (
    <SectionTabs
      tabs={[
        { name: 'index', title: 'HQ', icon: 'hq' },
        {
          name: 'datasheets',
          title: trc('nav', 'Battle Sheets'),
          short: trc('tab', 'Battle Sheets'),
          icon: 'datasheets',
          unavailable: hasForce ? undefined : tr('Battle Sheets, unavailable until you set an active force'),
        },
        { name: 'rosters', title: trc('nav', 'Lists'), icon: 'rosters' },
        { name: 'explore' },
      ]}
    />
  )
}
