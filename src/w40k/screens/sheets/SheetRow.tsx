/*
 * Draws one unit of an army list as a row and works out the text shown on it. The roster supplies
 * what depends on the whole army, such as the profile, the points and the split plan, while the
 * item supplies the unit and its datasheet. The two summaries are memoised, and each optional line
 * is left out when its value is empty.
 */
import { memo, useMemo } from 'react'
import { tgRule } from '@/i18n/content'
import { gearLine } from '@/i18n/gearNames'
import { tr, trc } from '@/i18n/tr'
import { UnitFactLines, UnitRow } from '@/lists/UnitRow'
import { copyKeyFor } from '@/photos/listPhotos'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { relicGold } from '@/theme/tokens'
import type { HoldHandlers } from '@/ui/Panel'
import { MatchHint } from '@/ui/SearchField'
import { Tag } from '@/ui/Tag'
import { Text } from '@/ui/Text'
import type { PressHandlers } from '@/ui/wayTo'
import { type DestroyedUnits, profileInList } from '@/w40k/datasheets/derived/unitViewInList'
import { unitStatSummary } from '@/w40k/datasheets/statRows'
import { isPatrol } from '@/w40k/lists/formats/patrolLists'
import { unitPointsInRoster } from '@/w40k/lists/loadout/points'
import { loadoutSummary } from '@/w40k/lists/loadout/summary'
import { compositionAndSizeOf } from '@/w40k/lists/loadout/unitSizes'
import type { Roster } from '@/w40k/lists/records'
import { splitPlan, splitShown } from '@/w40k/lists/rules/split'
import { halvesLabel } from '@/w40k/lists/rules/splitTexts'
import type { SheetItem } from './sheetGroups'

interface SheetRowProps {
  item: SheetItem
  roster: Roster
  hold?: HoldHandlers
  /** The unit's role in an attached unit, e.g. Leader or Bodyguard. */
  tag?: string
  /** Why the search found the unit, if its name doesn't show it. */
  hint?: string
  /** All destroyed units, if this unit or one attached to it is among them. */
  destroyed?: DestroyedUnits
  active: boolean
  wayOf: (item: SheetItem) => PressHandlers
}

/** A unit of the list, with its characteristics, its loadout and its points. */
export const SheetRow = memo(function SheetRow(props: SheetRowProps) {
  const { item, roster, hold, tag, hint, destroyed, active, wayOf } = props
  const { ru, data } = item
  const { mode } = useFactionTheme()
  // The profile is computed within the roster and with the destroyed units, so all three are
  // dependencies. If no profile is found, the falsy result passes through and the row shows the
  // datasheet's role instead, or an empty text if there is no role either.
  const figures = useMemo(() => {
    const sheet = profileInList(roster, ru, destroyed)
    return sheet && unitStatSummary(sheet)
  }, [roster, ru, destroyed])
  // Without a composition there is nothing to summarise. The empty array then keeps the gear line
  // from being drawn at all.
  const loadout = useMemo(() => {
    const { composition, size } = compositionAndSizeOf(data, ru)
    return composition ? loadoutSummary(composition, size, ru.comp, true) : []
  }, [data, ru])
  // The plan covers the whole roster, so it is only computed for a unit that is marked as split.
  // For other units the falsy `ru.split` ends the expression early and no line appears.
  const halves = ru.split && splitShown(splitPlan(roster), ru)
  // There is room for one gold tag, so an enhancement takes precedence over an upgrade. `||` also
  // skips an empty name.
  const relic = ru.enhancementName || ru.upgradeName
  return (
    <UnitRow
      name={ru.name}
      points={isPatrol(roster) ? undefined : unitPointsInRoster(roster, ru)}
      photoKey={copyKeyFor(roster, ru)}
      active={active}
      hold={hold}
      {...wayOf(item)}
      tags={
        <>
          {tag && <Tag small accent label={tag} />}
          {ru.alliedFactionId && <Tag small accent label={trc('unit', 'Allied')} />}
        </>
      }
    >
      {ru.nickname && (
        <Text variant="bodySm" tone="accent" numberOfLines={1}>
          {ru.nickname}
        </Text>
      )}
      {halves && (
        <Text variant="caption" tone="secondary" numberOfLines={2}>
          {tr('Splits at Declare Battle Formations: {halves}', { halves: halvesLabel(halves) })}
        </Text>
      )}
      <MatchHint hint={hint} />
      <UnitFactLines text={figures || (data.role ?? '')} />
      {relic && <Tag small lines={2} color={relicGold(mode)} label={tgRule(relic)} />}
      {loadout.length > 0 && (
        <Text variant="caption" tone="muted" numberOfLines={2}>
          {gearLine(loadout)}
        </Text>
      )}
    </UnitRow>
  )
})
