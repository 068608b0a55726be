import type { Href } from 'expo-router'
import { featureArtKey } from '@/basics/photoKeys'
import { tr } from '@/i18n/tr'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { useFeatureArt } from '../factionArt'
import { Panel } from '../Panel'
import { useWayToPage } from '../wayTo'
import { HQBanner } from './HQBanner'

const FEATURE = 'threat-range'

/** The panel on a game's home that leads to its simulator. */
export function SimulatorPanel({ path }: { path: Href & string }) {
  const wayTo = useWayToPage()
  const { accent, accentBright } = useFactionTheme().faction
  const { image } = useFeatureArt(FEATURE)
  return (
    <Panel accent padded={false} title={tr('Combat Simulator')}>
      <HQBanner
        title={tr('Threat Range')}
        sub={tr('Combat Simulator')}
        art={image}
        artKey={featureArtKey(FEATURE)}
        tint={accent}
        tintBright={accentBright}
        {...wayTo(path)}
      />
    </Panel>
  )
}
