import { useRouter } from 'expo-router'
import { View } from 'react-native'
import { tr, trn } from '@/i18n/tr'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Spacing, themedSheet } from '@/theme/tokens'
import { QuickAction } from '@/ui/home/QuickAction'
import { quickActionGrid } from '@/ui/home/quickActionGrid'
import { useLayout } from '@/ui/windowLayout'
import { useBattles } from '@/w40k/battle/BattlesProvider'
import { useEdition } from '@/w40k/data/edition'
import { getEditionFactions } from '@/w40k/data/registry'

/** The features of the section, one tile each. */
export function HQTiles() {
  const router = useRouter()
  const { accent } = useFactionTheme().faction
  const { edition } = useEdition()
  const { columnsFor, gridCellWidth } = useLayout()
  const round = useBattles(({ session }) => session?.round)
  const factions = getEditionFactions(edition).length
  const tiles = [
    {
      key: 'forces',
      title: tr('Browse Forces'),
      sub: trn(factions, '{n} faction', '{n} factions'),
      icon: 'forces',
      path: '/explore',
    },
    {
      key: 'search',
      title: tr('Search'),
      sub: tr('Units, rules, stratagems'),
      icon: 'search',
      path: '/search',
    },
    ...(edition === '10e'
      ? []
      : [
          {
            key: 'battle',
            title: round === undefined ? tr('Start Battle') : tr('Resume Battle'),
            sub: round === undefined ? tr('Track a game') : tr('In progress'),
            icon: 'battle',
            path: round === undefined ? '/battle/start' : `/battle/round/${round}`,
          } as const,
          {
            key: 'missions',
            title: tr('Missions'),
            sub: tr('Primaries & battlefields'),
            icon: 'laurel',
            path: '/missions',
          } as const,
        ]),
  ] as const
  const { cols, lastAlone } = quickActionGrid(columnsFor(170, { min: 2, max: 4 }), tiles.length)
  return (
    <View style={styles.grid}>
      {tiles.map(({ key, path, ...tile }, at) => (
        <QuickAction
          key={key}
          {...tile}
          accent={accent}
          width={gridCellWidth(lastAlone && at === tiles.length - 1 ? 1 : cols)}
          onPress={() => router.push(path)}
        />
      ))}
    </View>
  )
}

const styles = themedSheet(() => ({
  grid: { flexDirection: 'row', flexWrap: 'wrap', gap: Spacing.two },
}))
