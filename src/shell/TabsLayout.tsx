import { tr, trc } from '@/i18n/tr'
import { useEdition } from '@/w40k/data/edition'
import { comesWithApp } from '@/w40k/data/registry'
import { useTenthData } from '@/w40k/data/tenth'
import { useRosters } from '@/w40k/lists/RostersProvider'
import { SectionTabs } from './SectionTabs'
import { TenthDataState } from './TenthDataState'

/** The tab bar of the 40k home, for both of its editions. */
export function TabsLayout() {
  return comesWithApp(useEdition().edition) ? <EditionTabs /> : <TenthTabs />
}

function TenthTabs() {
  const { ready, ...state } = useTenthData()
  return ready ? <EditionTabs /> : <TenthDataState {...state} />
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
