import { tr } from '@/i18n/tr'
import { NECROMUNDA_THEME } from '@/prefs/gameSystems'
import { GameSection } from './GameSection'
import { parts } from './parts'
import { SectionTabs } from './SectionTabs'

const Section = parts.necromunda.page('NecromundaSection')

/** The Necromunda section, in the colours of its game. */
export const NecromundaLayout = () => <GameSection theme={NECROMUNDA_THEME} Around={Section} />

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
