/*
 * Lists the units of both armies in two foldable panels, the acting army first, with the marks of
 * each unit's present condition. The section picks from the round view just the parts it draws,
 * taking only the conditions out of the session, and hands them to `Army`. That looks up the
 * condition of each row by its key and passes it to a memoized `UnitLine`, whose press handlers
 * come from the unit sheet.
 */
import { memo } from 'react'
import { View } from 'react-native'
import { memoizedSection } from '@/battle/memoizedSection'
import { usePanelCollapsed } from '@/battle/usePanelCollapsed'
import { tgHeresy as tg } from '@/i18n/content'
import { tr, trn } from '@/i18n/tr'
import { hexToRgba } from '@/theme/colour'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { Palette, Spacing, themedSheet } from '@/theme/tokens'
import { ChoiceRow } from '@/ui/ChoiceRow'
import { useOwnPicture } from '@/ui/factionArt'
import { Panel } from '@/ui/Panel'
import { Tag } from '@/ui/Tag'
import { Text } from '@/ui/Text'
import type { HH3BattleSession, HH3Side, HH3UnitCondition } from '../../battle/records'
import { type HH3BattleUnitRow, unitConditionOf } from '../../battle/units'
import { useHH3Battle } from '../../battle/useHH3Battle'
import { hullPointsLeft, totalHullPoints } from '../../battle/vehicles'
import { statusName, unitTitleOf } from './changes'
import { Caption, UnitsByForce } from './parts'
import type { RoundSheets, RoundView, SectionProps } from './view'

/** Every unit of both forces at a glance. */
export const ArmiesSection = memoizedSection(
  ({ session, forces, themes, units, acting, reactive, ownSide, sheets }: RoundView) => ({
    conditions: session.conditions,
    forces,
    themes,
    units,
    acting,
    reactive,
    ownSide,
    sheets,
  }),
  ({ view, hold }) => (
    <View style={styles.armies}>
      <Army view={view} side={view.acting} hold={hold} />
      <Army view={view} side={view.reactive} hold={hold} />
    </View>
  ),
)

interface ArmyProps extends Pick<SectionProps, 'hold'> {
  /**
   * `conditions` lies directly on this view, which is why the view itself can be passed to
   * `unitConditionOf` in place of a session.
   */
  view: Pick<RoundView, 'forces' | 'themes' | 'units' | 'acting' | 'ownSide' | 'sheets'> &
    Pick<HH3BattleSession, 'conditions'>
  side: HH3Side
}

function Army({ view, side, hold }: ArmyProps) {
  const { forces, themes, units, acting, ownSide, sheets } = view
  // True on a device that only watches a linked battle. It has no army of its own, so no pictures
  // are shown for either side.
  const watches = useHH3Battle(({ link }) => link?.seat === 'watch')
  const [folded, toggle] = usePanelCollapsed('hh3Armies')
  const { accent } = themes[side]
  const rows = units[side]
  // Counted from the conditions on each render, as the rows themselves stay in the list when a
  // unit is destroyed. With eight units and two of them lost, the folded panel reads "8 units · 2
  // destroyed"; with none lost, just "8 units".
  const lost = rows.filter(({ key }) => unitConditionOf(view, key).destroyed).length
  const count = trn(rows.length, '{n} unit', '{n} units')
  return (
    <Panel
      accent
      accentColor={accent}
      title={tg(forces[side].name)}
      hold={hold}
      collapsible
      collapsed={folded}
      onCollapsedChange={toggle}
      collapsedSummary={
        <Caption>{lost ? `${count} · ${trn(lost, '{n} destroyed', '{n} destroyed')}` : count}</Caption>
      }
      headerRight={
        <Tag
          small
          color={side === acting ? accent : undefined}
          label={side === acting ? tr('Acting') : tr('Reactive')}
        />
      }
    >
      <View style={styles.rows}>
        <UnitsByForce rows={rows}>
          {(row) => (
            <UnitLine
              row={row}
              condition={unitConditionOf(view, row.key)}
              accent={accent}
              pictured={side === ownSide && !watches}
              sheet={sheets.unit}
            />
          )}
        </UnitsByForce>
      </View>
    </Panel>
  )
}

interface UnitLineProps {
  row: HH3BattleUnitRow
  condition: HH3UnitCondition
  accent: string
  /** Whether to show the player's own picture of the unit: only in the player's own army. */
  pictured: boolean
  /**
   * Passed whole, so that the line makes its own handlers with `way(row)`. Handlers made in `Army`
   * would be new on every render and defeat the memo.
   */
  sheet: RoundSheets['unit']
}

/** Re-renders only when its own unit changes. */
const UnitLine = memo(function UnitLine(props: UnitLineProps) {
  const { row, condition, accent, pictured, sheet } = props
  useThemeRepaint()
  // Hooks must run on every render, so an army without pictures passes `undefined` instead of
  // skipping the call.
  const picture = useOwnPicture(pictured ? row.photoKey : undefined)
  const { statuses, legionState, lockedInCombat, embarked, destroyed, hullPointsLost } = condition
  // The statuses must come first, because the tags below take the accent colour by position: with
  // two statuses and "In Combat", tags 0 and 1 are coloured and tag 2 isn't. The filter drops what
  // the conditions leave behind, such as `false`, `undefined` or a `hullPointsLost` of 0. Hull
  // points are left out once the unit is destroyed. Each label is also the key of its tag.
  const marks = [
    ...statuses.map(statusName),
    legionState && statusName(legionState),
    hullPointsLost && !destroyed && `HP ${hullPointsLeft(row.unit, condition)}/${totalHullPoints(row.unit)}`,
    lockedInCombat && tr('In Combat'),
    embarked && tr('Embarked'),
    destroyed && tr('Destroyed'),
  ].filter((label) => typeof label === 'string')
  // A unit with any status gets a border in a faint accent, and a destroyed one is dimmed but can
  // still be pressed. If no marks are left, the line says that the unit is in good order.
  return (
    <ChoiceRow
      accent={accent}
      picture={picture}
      {...sheet.way(row)}
      style={[
        styles.line,
        statuses.length > 0 && { borderColor: hexToRgba(accent, 0.4) },
        destroyed && styles.destroyed,
      ]}
    >
      <Text numberOfLines={1} style={styles.name}>
        {unitTitleOf(row)}
      </Text>
      {marks.length ? (
        <View style={styles.marks}>
          {marks.map((label, at) => (
            <Tag key={label} small color={at < statuses.length ? accent : undefined} label={label} />
          ))}
        </View>
      ) : (
        <Text variant="caption" tone="muted">
          {tr('In good order')}
        </Text>
      )}
    </ChoiceRow>
  )
})

const styles = themedSheet(() => ({
  armies: { gap: Spacing.three },
  rows: { gap: Spacing.one },
  line: { flexWrap: 'wrap', borderColor: Palette.line, minHeight: 44 },
  destroyed: { opacity: 0.5 },
  name: { flexGrow: 1, flexShrink: 1 },
  marks: { flexDirection: 'row', flexWrap: 'wrap', gap: Spacing.one },
}))
