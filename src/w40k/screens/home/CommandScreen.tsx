import { useDeferredValue, useState } from 'react'
import { useSignedIn } from '@/account/AuthProvider'
import { buildLabel } from '@/app-services/updates/retiredBuild'
import { tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { hh3Visible, lastSystem } from '@/prefs/gameSystems'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { themedSheet } from '@/theme/tokens'
import { useFactionArt } from '@/ui/factionArt'
import { HQBrandRow } from '@/ui/home/HQBrandRow'
import { SimulatorPanel } from '@/ui/home/SimulatorPanel'
import { SystemPicker } from '@/ui/home/SystemPicker'
import { SystemsPanel } from '@/ui/home/SystemsPanel'
import { ICON_CREDIT } from '@/ui/Icon'
import { lazyWhenIdle } from '@/ui/lazyWhenIdle'
import { Screen } from '@/ui/Screen'
import { Text } from '@/ui/Text'
import { usePageFaction } from '@/ui/usePageFaction'
import { useLayout } from '@/ui/windowLayout'
import { useBattles } from '@/w40k/battle/BattlesProvider'
import { useEdition } from '@/w40k/data/edition'
import { editionRules } from '@/w40k/lists/playRules'
import { useRosters } from '@/w40k/lists/RostersProvider'
import { ActiveForce } from './ActiveForce'
import { BattleLogPanel } from './BattleLogPanel'
import { HQNotices } from './HQNotices'
import { HQTiles } from './HQTiles'

/** Loaded after the page, since nobody opens the app for the news. */
const News = lazyWhenIdle(() => import('./HQNews'))

/** The HQ: the first tab, from which lists, account and game systems are reached. */
export function CommandScreen() {
  const signedIn = useSignedIn()
  const { faction } = useFactionTheme()
  const { simulator } = editionRules(useEdition().edition)
  const active = useRosters((state) => state.activeRoster)
  const [picking, setPicking] = useState(() => hh3Visible() && lastSystem() === null)

  // The HQ always has the colours of the active list, whichever factions the player has looked at since.
  usePageFaction(active?.factionId, active?.colour)

  return (
    <Screen>
      <HQBrandRow accent={faction.accent} isNarrow={useLayout().isNarrow} signedIn={signedIn} />
      <HQNotices />
      <ActiveForce />
      {simulator && <SimulatorPanel path="/threat-range" />}
      <HQTiles />
      <LowerHalf />
      <News />
      {/* Deferred, so that the page renders first. */}
      <SystemPicker visible={useDeferredValue(picking, false)} onClose={() => setPicking(false)} />
    </Screen>
  )
}

/**
 * Rendered only after the battles have loaded, which takes longer in a browser: the battle log would otherwise push
 * down everything below it.
 */
function LowerHalf() {
  const { faction } = useFactionTheme()
  const { battleLog } = editionRules(useEdition().edition)
  const loaded = useBattles((state) => state.loaded)
  if (!loaded) return null
  return (
    <>
      {battleLog && <BattleLogPanel />}
      <GameSystems />
      <Text variant="caption" tone="muted" style={styles.foot}>
        {tr('QUORVEL · {buildLabel} · {toUpperCase} THEME ACTIVE', {
          buildLabel: buildLabel(),
          toUpperCase: tg(faction.name).toUpperCase(),
        })}
      </Text>
      <Text variant="caption" tone="muted" style={styles.foot}>
        {ICON_CREDIT}
      </Text>
    </>
  )
}

function GameSystems() {
  const { edition } = useEdition()
  const { faction } = useFactionTheme()
  const activeFactionId = useRosters((state) => state.activeRoster?.factionId)
  const forceArt = useFactionArt(activeFactionId ?? faction.id).image
  return <SystemsPanel atHQ art={forceArt} isCurrent={(system) => system.edition === edition} />
}

const styles = themedSheet(() => ({
  foot: { textAlign: 'center' },
}))
