import { memo } from 'react'
import { View } from 'react-native'
import { usePanelCollapsed } from '@/battle/usePanelCollapsed'
import { tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { singleTap } from '@/platform/doubleTap'
import { lazyRowStyle } from '@/platform/longPage'
import { Pressable } from '@/platform/Pressable'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { Palette, Spacing, themedSheet } from '@/theme/tokens'
import { Panel } from '@/ui/Panel'
import { Tag } from '@/ui/Tag'
import { Text } from '@/ui/Text'
import { useDebounced } from '@/ui/useDebounced'
import { useBattleEngine } from '@/w40k/battle/BattleEngineProvider'
import type { BattleEngine } from '@/w40k/battle/engine/engine'
import { lostTotal } from '@/w40k/battle/rules/modelLosses'
import type { RoundIndependentSectionProps } from '../../roundIndependentSection'

type MarkableUnit = BattleEngine['markableUnits'][number]

/** Every unit of the battle; a tap marks one as destroyed, or brings it back. */
export function DestroyedUnits({ view, hold }: RoundIndependentSectionProps) {
  const [folded, toggle] = usePanelCollapsed('destroyed')
  return (
    <Panel
      title={tr('Destroyed Units')}
      collapsible
      collapsed={folded}
      onCollapsedChange={toggle}
      collapsedSummary={<Count />}
      hold={hold}
    >
      <Units sides={view.sides} />
      <Text variant="caption" tone="muted">
        {tr(
          'Tap a unit once it’s destroyed. A CP generator stops feeding CP from the next Command phase; a leader’s keyword comes off its unit’s weapon profiles.',
        )}
      </Text>
    </Panel>
  )
}

function Count() {
  const units = useBattleEngine((engine) => engine.markableUnits)
  const dead = units.filter((unit) => unit.dead).length
  return (
    <Text variant="caption" tone="muted">
      {tr('{dead} of {n} marked destroyed', { dead, n: units.length })}
    </Text>
  )
}

/** Pause before marked rows move, so that a player who marks several units finds each of them in its place. */
const REST_MS = 2000

/**
 * Destroyed units are listed last. A row is marked where it was tapped, and moves once the player has stopped marking.
 */
function Units({ sides }: Pick<RoundIndependentSectionProps['view'], 'sides'>) {
  const { units, modelsLost, toggle } = useBattleEngine((engine) => ({
    units: engine.markableUnits,
    modelsLost: engine.modelsLost,
    toggle: engine.toggleUnitDestroyed,
  }))
  const placed = useDebounced(units, REST_MS)
  const last = new Set(placed.flatMap(({ dead, key }) => (dead ? key : [])))
  return [...units.filter(({ key }) => !last.has(key)), ...units.filter(({ key }) => last.has(key))].map(
    (unit) => (
      <UnitRow
        key={unit.key}
        unit={unit}
        accent={sides[unit.side].accent}
        lost={lostTotal(modelsLost[unit.side] ?? {}, unit)}
        onToggle={toggle}
      />
    ),
  )
}

interface UnitRowProps {
  unit: MarkableUnit
  accent: string
  /** How many of the unit's models were lost. */
  lost: number
  onToggle: BattleEngine['toggleUnitDestroyed']
}

const UnitRow = memo(function UnitRow({ unit, accent, lost, onToggle }: UnitRowProps) {
  useThemeRepaint()
  const { side, name, uid, list, label, what, dead } = unit
  const whose = side === 'me' ? tr('YOU') : tr('OPP')
  const losses = !dead && lost > 0 && tr('{n} LOST', { n: lost })
  const state = dead ? tr('DESTROYED') : what
  return (
    <Pressable
      accessibilityRole="button"
      // Set explicitly: browsers may not know the row's content until it first scrolls into view.
      accessibilityLabel={[whose, tg(label), losses, state].filter(Boolean).join(', ')}
      accessibilityState={{ selected: dead }}
      // Ignore a double tap: its second tap would bring the unit back.
      onPress={singleTap(() => onToggle(side, name, uid, list))}
      style={({ pressed }) => [styles.row, lazyRowStyle, pressed && styles.pressed]}
      testID="destroyed-row"
    >
      <Mark colour={accent} label={whose} />
      <Text tone={dead ? 'muted' : 'primary'} numberOfLines={2} style={[styles.name, dead && styles.struck]}>
        {tg(label)}
      </Text>
      {losses && <Mark colour={Palette.danger} label={losses} />}
      <Mark colour={dead ? Palette.danger : accent} label={state} />
    </Pressable>
  )
})

/** The wrapper centres the tag vertically beside the name. */
const Mark = ({ colour, label }: { colour: string; label: string }) => (
  <View>
    <Tag small color={colour} label={label} />
  </View>
)

const styles = themedSheet(() => ({
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: Spacing.two,
    minHeight: 44,
    borderBottomWidth: 1,
    borderColor: Palette.line,
  },
  pressed: { backgroundColor: Palette.surfaceHigh },
  name: { flex: 1, minWidth: 0 },
  struck: { textDecorationLine: 'line-through' },
}))
