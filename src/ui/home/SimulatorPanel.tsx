import { type Href, useRouter } from 'expo-router'
import { pageExists } from '@/basics/pages'
import { tr } from '@/i18n/tr'
import { useFactionTheme } from '@/theme/ThemeProvider'
import type { CoverSource } from '../CoverImage'
import { Panel } from '../Panel'
import { HQBanner } from './HQBanner'

/** On a game's home, the way to its simulator. */
export function SimulatorPanel({ path, art }: { path: Href & string; art?: CoverSource }) {
  const router = useRouter()
  const { accent, accentBright } = useFactionTheme().faction
  if (!pageExists(path)) return null
  return (
    <Panel accent padded={false} title={tr('Combat Simulator')}>
      <HQBanner
        title={tr('Threat Range')}
        sub={tr('Combat Simulator')}
        art={art}
        tint={accent}
        tintBright={accentBright}
        onPress={() => router.push(path)}
      />
    </Panel>
  )
}
