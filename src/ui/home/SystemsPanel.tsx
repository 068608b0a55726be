import { Fragment } from 'react'
import { View } from 'react-native'
import { systemArtKey } from '@/basics/photoKeys'
import { tr } from '@/i18n/tr'
import { GAME_SYSTEMS, type GameSystem, type GameSystemId, offeredSystem } from '@/prefs/gameSystems'
import { Palette, themedSheet } from '@/theme/tokens'
import type { CoverSource } from '../CoverImage'
import { useSystemArt } from '../factionArt'
import { Panel } from '../Panel'
import { SystemCard } from './SystemCard'
import { fallbackSystemArt, useGameSystemTints } from './SystemPicker'
import { useEnterSystem } from './useEnterSystem'

interface SystemsPanelProps {
  isCurrent: (system: GameSystem) => boolean
  /** Shown behind the current system if that has no picture. */
  art?: CoverSource
  /**
   * Whether the panel is on the HQ, 40k's home page. Choosing 40k's other edition then doesn't leave the page, since
   * both editions share it.
   */
  atHQ?: boolean
}

/** The panel at the foot of a game's home that leads to the other games. */
export function SystemsPanel({ isCurrent, art, atHQ }: SystemsPanelProps) {
  const enter = useEnterSystem({ atHQ })
  const offered = GAME_SYSTEMS.filter((system) => offeredSystem(system.id))
  const current = offered.filter(isCurrent)
  const others = offered.filter((system) => !isCurrent(system))
  return (
    <Panel accent padded={false} title={tr('Game System')}>
      {[...current, ...others].map((system, index) => (
        <Fragment key={system.id}>
          {index > 0 ? <View style={styles.divider} /> : null}
          <OfferedCard system={system} art={art} onEnter={current.includes(system) ? undefined : enter} />
        </Fragment>
      ))}
    </Panel>
  )
}

interface OfferedCardProps {
  system: GameSystem
  art: CoverSource | undefined
  /** Absent for the system in use. */
  onEnter: ((id: GameSystemId) => void) | undefined
}

function OfferedCard({ system, art, onEnter }: OfferedCardProps) {
  const { id } = system
  const tintsOf = useGameSystemTints()
  const { image } = useSystemArt(id, fallbackSystemArt(id) ?? (onEnter ? undefined : art))
  return (
    <SystemCard
      title={tr(system.title)}
      sub={tr(system.sub)}
      image={image}
      artKey={systemArtKey(id)}
      {...tintsOf(system)}
      {...(onEnter ? { onPress: () => onEnter(id) } : { chip: tr('ACTIVE'), chipDot: true })}
    />
  )
}

const styles = themedSheet(() => ({ divider: { height: 1, backgroundColor: Palette.lineStrong } }))
