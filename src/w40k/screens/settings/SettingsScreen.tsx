/*
 * Builds the settings page from panels that read and write their own preferences through hooks and
 * setters, so the screen itself holds just one piece of state. The theme panel stands directly on
 * the page, while the panels below it share one deferred section, which may be restyled later when
 * it is off-screen. The panels defined here are memoised and take no props, so a render of the
 * screen alone doesn't render them again.
 */
import { memo, useState } from 'react'
import { View } from 'react-native'
import { InstallRow } from '@/app-services/install/InstallRow'
import { SupportDeveloperRow } from '@/app-services/tips/SupportDeveloperRow'
import { tr } from '@/i18n/tr'
import { appVersion } from '@/platform/environment'
import { useLegendsShown } from '@/prefs/commonPrefs'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { AccentButton } from '@/ui/AccentButton'
import { useTurnLayouts } from '@/ui/arrange/arrangementPrefs'
import { TRACKER_11E } from '@/ui/arrange/trackerSections'
import { LanguagePanel } from '@/ui/LanguagePanel'
import { PageRow } from '@/ui/PageRow'
import { Panel } from '@/ui/Panel'
import { rowStyles } from '@/ui/rowStyles'
import { Screen } from '@/ui/Screen'
import { ScreenHeader } from '@/ui/ScreenHeader'
import { useSheetController } from '@/ui/sheetController'
import { Text } from '@/ui/Text'
import { useWayToPage } from '@/ui/wayTo'
import { setRowPrioritiesOn, useRowPriorities } from '@/w40k/battle/engine/priorityStore'
import { useRosters } from '@/w40k/lists/RostersProvider'
import { PrioritiesSheet } from '../priorities/PrioritiesSheet'
import { DeferredThemePage, DeferredThemeSection } from './DeferredThemeSection'
import { OnOffSwitch } from './OnOffSwitch'
import { Settings } from './Setting'
import { ThemePanel } from './ThemePanel'

/** The settings of the whole app. Each is stored by the module that it belongs to. */
export function SettingsScreen() {
  // Set by the theme panel through `onMixing`. While it is true the page can't scroll.
  const [mixing, setMixing] = useState(false)
  // The page wrapper has to enclose the deferred section, because the section registers its view
  // in the context that the wrapper provides. The wrapper then measures that view when the theme
  // or text size changes.
  return (
    <DeferredThemePage>
      <Screen scrollEnabled={!mixing}>
        <ScreenHeader title={tr('Settings')} overline={tr('Command Console')} />
        <ThemePanel onMixing={setMixing} />
        <Text variant="caption" tone="muted" style={CENTRED}>
          {tr(
            'The theme accents every screen. Automatically follows whichever force is active; a manual theme stays put no matter what you browse.',
          )}
        </Text>
        <DeferredThemeSection>
          <Languages />
          <ListsPanel />
          <BattlePanel />
          <InstallRow />
          <SupportPanel />
          <AboutPanel />
        </DeferredThemeSection>
      </Screen>
    </DeferredThemePage>
  )
}

/**
 * Kept outside the component, so that each render passes the same object.
 */
const CENTRED = { textAlign: 'center' } as const

/**
 * The imported panel is wrapped here so that it too is skipped when `mixing` flips.
 */
const Languages = memo(LanguagePanel)

/**
 * The note follows the stored choice: it tells what happens to Legends units now, not what a tap
 * would change.
 */
const ListsPanel = memo(function ListsPanel() {
  const [shown, setShown] = useLegendsShown()
  return (
    <Panel title={tr('Lists')}>
      <OnOffSwitch
        title={tr('Legends Units')}
        on={shown}
        onChange={setShown}
        note={
          shown
            ? tr('Listed last when you add units, each with its Legends tag.')
            : tr('Left out when you add units. A list keeps the Legends units it has.')
        }
        spoken={(label) => tr('Legends Units {label}', { label })}
      />
    </Panel>
  )
})

/**
 * Holds two independent switches: `on` turns the priority numbers on or off, and `split` decides
 * whether each turn has its own order. Neither one disables the other.
 */
const BattlePanel = memo(function BattlePanel() {
  // The hook supplies just the value. Changes go through `setRowPrioritiesOn`, a plain function of
  // the store, which should make this panel render again through the hook.
  const { on } = useRowPriorities()
  // The choice is tied to the `TRACKER_11E` layout that is passed in, so another layout would need
  // a switch of its own.
  const [split, setSplit] = useTurnLayouts(TRACKER_11E)
  return (
    <Panel title={tr('Battle Mode')}>
      <Settings>
        <OnOffSwitch
          title={tr('Priority Numbers')}
          on={on}
          onChange={setRowPrioritiesOn}
          note={
            on
              ? tr('Hold a row to move it. Open one to hide it.')
              : tr('Move and hide the actions and reactions.')
          }
          spoken={(label) => tr('Priorities {label}', { label })}
        >
          {on && <ArrangeEveryPhase />}
        </OnOffSwitch>
        <OnOffSwitch
          title={tr('Each Turn Its Own Order')}
          on={split}
          onChange={setSplit}
          note={split ? tr('Their turn keeps an order of its own.') : tr('One order for both turns.')}
          spoken={(label) => tr('Each Turn Its Own Order {label}', { label })}
        />
      </Settings>
    </Panel>
  )
})

/**
 * Rendered only while priorities are on, so turning them off also unmounts the sheet. As a
 * component of its own, it keeps the roster and theme subscriptions out of `BattlePanel`.
 */
function ArrangeEveryPhase() {
  const sheet = useSheetController<'priorities'>()
  // Selects just the active roster, the one whose phases the sheet arranges.
  const roster = useRosters((state) => state.activeRoster)
  const { accent } = useFactionTheme().faction
  // Without an active roster there is nothing to arrange, so the button disappears along with the
  // sheet. This return must stay below the hooks, which have to run in the same order on every
  // render.
  if (!roster) return null
  return (
    <>
      <AccentButton
        variant="outline"
        size="sm"
        title={tr('Arrange Every Phase')}
        {...sheet.way('priorities')}
      />
      <PrioritiesSheet of={sheet} roster={roster} accent={accent} />
    </>
  )
}

/**
 * The row gets its navigation props by spreading what `wayTo` returns for the path.
 * `SupportDeveloperRow` takes no props from here.
 */
const SupportPanel = memo(function SupportPanel() {
  const wayTo = useWayToPage()
  return (
    <Panel title={tr('Support')}>
      <View style={rowStyles.column}>
        <PageRow
          icon="bug"
          title={tr('Report a Bug')}
          caption={tr('Something broken, a data issue, or an idea. Send it to the developer')}
          {...wayTo('/report-bug')}
        />
        <SupportDeveloperRow />
      </View>
    </Panel>
  )
})

/**
 * The version is added only if `appVersion` isn't empty: "1.2" would give " · v1.2" after the
 * tagline, and without a version the tagline ends with no separator. The data source goes in as a
 * parameter, so translations don't have to repeat the licence text.
 */
const AboutPanel = memo(function AboutPanel() {
  const wayTo = useWayToPage()
  return (
    <Panel title={tr('About')}>
      <View style={rowStyles.column}>
        <Text variant="subheading">Quorvel</Text>
        <Text variant="caption" tone="secondary">
          {tr('Army builder & battle companion{v}', { v: appVersion ? ` · v${appVersion}` : '' })}
        </Text>
        <Text variant="caption" tone="muted">
          {tr('Missions and terrain layouts: data from {source}.', { source: '40kdc (CC BY 4.0)' })}
        </Text>
        <PageRow
          icon="patch-notes"
          title={tr('Patch Notes')}
          caption={tr('What shipped in each release')}
          {...wayTo('/patch-notes')}
        />
      </View>
    </Panel>
  )
})
