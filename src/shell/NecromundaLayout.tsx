import { tr } from '@/i18n/tr'
import { NECROMUNDA_THEME } from '@/prefs/gameSystems'
import { AccentScope, useThemeRepaint } from '@/theme/ThemeProvider'
import { accentOnPage } from '@/theme/tokens'
import { parts } from './parts'
import { SectionLayout } from './SectionLayout'
import { SectionTabs } from './SectionTabs'

const Section = parts.necromunda.page('NecromundaSection')

/** The Necromunda section, in the colours of its game. */
export function NecromundaLayout() {
  useThemeRepaint()
  const { accent, accentBright } = NECROMUNDA_THEME
  return (
    <AccentScope accent={accentOnPage(accent)} bright={accentOnPage(accentBright)}>
      <Section>
        <SectionLayout />
      </Section>
    </AccentScope>
  )
}

export const NecromundaTabs = () => (
  <SectionTabs
    tabs={[
      { name: 'index', title: 'HQ', icon: 'hq' },
      { name: 'gangs', title: tr('Gangs'), icon: 'rosters' },
      { name: 'battle', title: tr('Battle'), icon: 'battle' },
      { name: 'rules', title: tr('Rules'), icon: 'patch-notes' },
    ]}
  />
)
