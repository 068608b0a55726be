/*
 * Shows the core stratagems as panels that can be searched by name, timing, target, effect or
 * restrictions. The list is put in turn order once, when the module loads, and the search filters
 * it on each render of the screen. Each hit becomes a memoized panel whose colours and turn label
 * come from a shared table.
 */
import { memo } from 'react'
import { View } from 'react-native'
import { STRAT_TURN } from '@/datasheets/turns'
import { tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { accentOnPage, Spacing, themedSheet } from '@/theme/tokens'
import { Panel } from '@/ui/Panel'
import { Tag } from '@/ui/Tag'
import { Text } from '@/ui/Text'
import { CORE_STRATAGEMS } from '@/w40k/data/coreStratagems'
import type { Stratagem } from '@/w40k/data/records'
import { inTurnOrder, stratagemPhaseTag } from '@/w40k/data/stratagemList'
import { searchText } from '@/w40k/lists/unitSearch'
import { RuleLine } from '../shared/StratagemText'
import { ReferencePage } from './ReferencePage'
import { useTextSearch } from './useTextSearch'

/**
 * Panels use the name as their React key, so no two stratagems in this list may share one.
 */
const STRATAGEMS = inTurnOrder(CORE_STRATAGEMS)
const textOf = ({ name, when, target, effect, restrictions }: Stratagem) =>
  searchText(name, when, target, effect, restrictions)

/** The stratagems that every army can use. Always those of the 11th edition, whatever edition is played. */
export function CoreStratagemsScreen() {
  const search = useTextSearch(STRATAGEMS, textOf)
  return (
    <ReferencePage
      title={tr('Core Stratagems')}
      overline={tr('Rules Reference')}
      placeholder={tr('Search a stratagem or its timing…')}
      search={search}
    >
      {search.found.map((stratagem) => (
        <StratagemPanel key={stratagem.name} stratagem={stratagem} />
      ))}
    </ReferencePage>
  )
}

/**
 * Typing in the search box renders the screen again, but panels whose stratagem is the same object
 * are skipped. The repaint hook is what still lets a new theme through.
 */
const StratagemPanel = memo(function StratagemPanel({ stratagem }: { stratagem: Stratagem }) {
  useThemeRepaint()
  // A stratagem may leave out its turn. The default is needed because the next line uses the turn
  // as a key and takes the result apart at once.
  const { name, cost, turn = 'either', when, target, effect, restrictions } = stratagem
  const { bar, tag, label } = STRAT_TURN[turn]
  // Can be empty, in which case no phase tag is drawn.
  const phase = stratagemPhaseTag(stratagem)
  return (
    <Panel
      title={tg(name)}
      headerRightWraps
      headerRight={
        <View style={styles.right}>
          <Tag small lines={2} label={tr(label).toUpperCase()} color={accentOnPage(tag)} />
          <Text variant="stat" tone="accent">
            {tr('{cost} CP', { cost })}
          </Text>
        </View>
      }
    >
      <View style={[styles.body, { borderLeftColor: bar }]}>
        {phase && (
          <View style={styles.tag}>
            <Tag label={phase} />
          </View>
        )}
        <RuleLine label={tr('WHEN')} text={when} />
        <RuleLine label={tr('TARGET')} text={target} />
        <RuleLine label={tr('EFFECT')} text={effect} />
        <RuleLine label={tr('LIMITS')} text={restrictions} />
      </View>
    </Panel>
  )
})

/**
 * The header's right side may shrink and wrap, so a long turn label moves the cost to another line
 * instead of squeezing the title.
 */
const styles = themedSheet(() => ({
  right: {
    flexShrink: 1,
    flexDirection: 'row',
    flexWrap: 'wrap',
    alignItems: 'center',
    justifyContent: 'flex-end',
    gap: Spacing.two,
  },
  body: { gap: Spacing.two, paddingLeft: Spacing.twoAndHalf, borderLeftWidth: 3 },
  tag: { flexDirection: 'row' },
}))
