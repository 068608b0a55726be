import { Fragment } from 'react'
import { View } from 'react-native'
import { tr } from '@/i18n/tr'
import { GAME_SYSTEMS, type GameSystem, offeredSystem } from '@/prefs/gameSystems'
import { Palette, themedSheet } from '@/theme/tokens'
import type { CoverSource } from '../CoverImage'
import { Panel } from '../Panel'
import { useEnterSystem } from './enterSystem'
import { SystemCard } from './SystemCard'
import { systemArt, useSystemTints } from './SystemPicker'

interface SystemsPanelProps {
  isCurrent: (system: GameSystem) => boolean
  /** Stands behind the current system where that has no picture. */
  art?: CoverSource
  /** Entering the other edition keeps the page. */
  atHQ?: boolean
}

/** At the foot of a game's home: the way into the others. */
export function SystemsPanel({ isCurrent, art, atHQ }: SystemsPanelProps) {
  const enter = useEnterSystem({ atHQ })
  const tintsOf = useSystemTints()
  const offered = GAME_SYSTEMS.filter((system) => offeredSystem(system.id))
  const current = offered.filter(isCurrent)
  const others = offered.filter((system) => !isCurrent(system))
  return (
    <Panel accent padded={false} title={tr('Game System')}>
      {[...current, ...others].map((system, index) => (
        <Fragment key={system.id}>
          {index > 0 ? <View style={styles.divider} /> : null}
          <SystemCard
            title={tr(system.title)}
            sub={tr(system.sub)}
            image={systemArt(system.id) ?? (current.includes(system) ? art : undefined)}
            {...tintsOf(system)}
            {...(current.includes(system)
              ? { chip: tr('ACTIVE'), chipDot: true }
              : { onPress: () => enter(system.id) })}
          />
        </Fragment>
      ))}
    </Panel>
  )
}

const styles = themedSheet(() => ({ divider: { height: 1, backgroundColor: Palette.lineStrong } }))
