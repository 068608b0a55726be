import { tr } from '@/i18n/tr'
import { KILLTEAM_THEME } from '@/prefs/gameSystems'
import { GameSection } from './GameSection'
import { parts } from './parts'
import { SectionTabs } from './SectionTabs'

const Section = parts.killteam.page('KillTeamSection')

/** The Kill Team section, in the colours of its game. */
export const KillTeamLayout = () => <GameSection theme={KILLTEAM_THEME} Around={Section} />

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
