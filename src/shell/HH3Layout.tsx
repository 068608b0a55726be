import { tr, trc } from '@/i18n/tr'
import { parts } from './parts'
import { SectionLayout } from './SectionLayout'
import { SectionTabs } from './SectionTabs'

const Section = parts.hh3.page('HH3Section')
const HasForce = parts.hh3.page('HH3HasForce')

/** The Horus Heresy section, in the colours of the active force. */
export const HH3Layout = () => (
  <Section>
    <SectionLayout />
  </Section>
)

export const HH3Tabs = () => (
  <HasForce>
    {(hasForce) => (
      <SectionTabs
        tabs={[
          { name: 'index', title: 'HQ', icon: 'hq' },
          {
            name: 'datasheets',
            title: trc('nav', 'Battle Sheets'),
            short: trc('tab', 'Battle Sheets'),
            icon: 'datasheets',
            unavailable: hasForce
              ? undefined
              : tr('Battle Sheets, unavailable until you set an active force'),
          },
          { name: 'rosters', title: tr('Forces'), icon: 'rosters' },
          { name: 'stats', title: tr('Stats'), icon: 'star' },
          { name: 'browse' },
        ]}
      />
    )}
  </HasForce>
)
