import { ScrollView } from 'react-native'
import { tr } from '@/i18n/tr'
import {
  DEFAULT_GAME_SYSTEM,
  GAME_SYSTEMS,
  type GameSystem,
  type GameSystemId,
  offeredSystem,
} from '@/prefs/gameSystems'
import { getHH3HeroBanner, hh3DefaultForMode } from '@/theme/hh3Banners'
import { armyTheme, useFactionTheme } from '@/theme/ThemeProvider'
import { accentOnPage, Spacing, themedSheet } from '@/theme/tokens'
import { Dialog } from '../Dialog'
import { useSystemArt } from '../factionArt'
import { SheetHeader } from '../SheetHeader'
import { Text } from '../Text'
import { SystemCard } from './SystemCard'
import { useEnterSystem } from './useEnterSystem'

/** Asks for the game system on the first launch. Closing it without an answer chooses the present edition. */
export function SystemPicker({ visible, onClose }: { visible: boolean; onClose: () => void }) {
  const enter = useEnterSystem({ atHQ: true })

  const choose = (id: GameSystemId) => {
    onClose()
    enter(id)
  }

  return (
    <Dialog visible={visible} onClose={() => choose(DEFAULT_GAME_SYSTEM.id)}>
      <SheetHeader
        eyebrow="Quorvel"
        title={tr('Choose Your Game System')}
        caption={tr('Pick where you muster first.')}
      />
      <ScrollView style={styles.scroll} contentContainerStyle={styles.cards}>
        {GAME_SYSTEMS.filter((system) => offeredSystem(system.id)).map((system) => (
          <OfferedCard key={system.id} system={system} onPress={() => choose(system.id)} />
        ))}
      </ScrollView>
      <Text variant="caption" tone="muted">
        {tr('You can change your game system at any time from the bottom of the HQ screen.')}
      </Text>
    </Dialog>
  )
}

function OfferedCard({ system, onPress }: { system: GameSystem; onPress: () => void }) {
  const tintsOf = useGameSystemTints()
  const { image } = useSystemArt(system.id, fallbackSystemArt(system.id))
  return (
    <SystemCard
      rounded
      title={tr(system.title)}
      sub={tr(system.sub)}
      image={image}
      {...tintsOf(system)}
      onPress={onPress}
    />
  )
}

/** Art of a game system for which `useSystemArt` has no picture. */
export const fallbackSystemArt = (id: GameSystemId) => (id === 'hh3' ? getHH3HeroBanner() : undefined)

export function useGameSystemTints() {
  const army = armyTheme(useFactionTheme())
  return (system: GameSystem): { tint: string; tintBright: string } => {
    const { accent, accentBright } = system.id === 'hh3' ? hh3DefaultForMode() : system
    return {
      tint: accent ? accentOnPage(accent) : army.accent,
      tintBright: accentBright ? accentOnPage(accentBright) : army.accentBright,
    }
  }
}

const styles = themedSheet(() => ({
  scroll: { flexShrink: 1 },
  cards: { gap: Spacing.two },
}))
