import { tr } from '@/i18n/tr'
import { KILLTEAM_THEME } from '@/prefs/gameSystems'
import { AccentScope, useThemeRepaint } from '@/theme/ThemeProvider'
import { accentOnPage } from '@/theme/tokens'
import { parts } from './parts'
import { SectionLayout } from './SectionLayout'
import { SectionTabs } from './SectionTabs'

const Section = parts.killteam.page('KillTeamSection')

/** The Kill Team section, in the colours of its game. */
export function KillTeamLayout() {
  useThemeRepaint()
  const { accent, accentBright } = KILLTEAM_THEME
  return (
    <AccentScope accent={accentOnPage(accent)} bright={accentOnPage(accentBright)}>
      <Section>
        <SectionLayout />
      </Section>
    </AccentScope>
  )
}

export const KillTeamTabs = () => (
  <SectionTabs
    tabs={[
      { name: 'index', title: 'HQ', icon: 'hq' },
      { name: 'rosters', title: tr('Rosters'), icon: 'rosters' },
      { name: 'battle', title: tr('Battle'), icon: 'battle' },
      { name: 'rules', title: tr('Rules'), icon: 'patch-notes' },
    ]}
  />
)
