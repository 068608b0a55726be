import { Tabs } from 'expo-router'
import type { ComponentProps } from 'react'
import { useSafeAreaInsets } from 'react-native-safe-area-context'
import { tr, trc } from '@/i18n/tr'
import { hexToRgba } from '@/theme/colour'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { FontFamily, Palette } from '@/theme/tokens'
import { Icon } from '@/ui/Icon'
import { useEdition } from '@/w40k/data/edition'
import { comesWithApp } from '@/w40k/data/registry'
import { useTenthData } from '@/w40k/data/tenth'
import { useRosters } from '@/w40k/lists/RostersProvider'
import { TabPage } from './TabPage'
import { TenthDataState } from './TenthDataState'

const BAR_HEIGHT = 56

/** The tab bar of the 40k home, for both of its editions. */
export function TabsLayout() {
  return comesWithApp(useEdition().edition) ? <EditionTabs /> : <TenthTabs />
}

function TenthTabs() {
  const { ready, loading, error, retry } = useTenthData()
  return ready ? <EditionTabs /> : <TenthDataState loading={loading} error={error} onRetry={retry} />
}

type TabIcon = ComponentProps<typeof Icon>['name']
const icon =
  (name: TabIcon) =>
  ({ color }: { color: unknown }) => <Icon name={name} size={22} color={color as string} />

function EditionTabs() {
  const { faction } = useFactionTheme()
  const hasForce = useRosters((state) => !state.loaded || state.activeRoster !== null)
  const { bottom } = useSafeAreaInsets()
  return (
    <Tabs
      screenLayout={({ children }) => <TabPage>{children}</TabPage>}
      screenOptions={{
        headerShown: false,
        tabBarActiveTintColor: faction.accent,
        tabBarInactiveTintColor: Palette.textMuted,
        tabBarLabelStyle: { fontFamily: FontFamily.medium, fontSize: 11, letterSpacing: 1 },
        tabBarStyle: {
          height: BAR_HEIGHT + bottom,
          paddingBottom: bottom,
          backgroundColor: Palette.surface,
          borderTopColor: hexToRgba(faction.accent, 0.25),
        },
      }}
    >
      <Tabs.Screen name="index" options={{ title: 'HQ', tabBarIcon: icon('hq') }} />
      <Tabs.Screen
        name="datasheets"
        options={{
          title: trc('nav', 'Battle Sheets'),
          tabBarIcon: icon('datasheets'),
          tabBarAccessibilityLabel: hasForce
            ? trc('nav', 'Battle Sheets')
            : tr('Battle Sheets, unavailable until you set an active force'),
          tabBarItemStyle: hasForce ? undefined : { opacity: 0.45 },
        }}
        listeners={{ tabPress: (event) => (hasForce ? undefined : event.preventDefault()) }}
      />
      <Tabs.Screen name="rosters" options={{ title: trc('nav', 'Lists'), tabBarIcon: icon('rosters') }} />
      <Tabs.Screen name="explore" options={{ href: null }} />
    </Tabs>
  )
}
