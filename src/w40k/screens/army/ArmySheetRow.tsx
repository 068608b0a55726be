import { memo } from 'react'
import { View, type ViewStyle } from 'react-native'
import { tgRule } from '@/i18n/content'
import { gearLine } from '@/i18n/gearNames'
import { tr, trc } from '@/i18n/tr'
import { UnitRow } from '@/lists/UnitRow'
import { copyKeyFor } from '@/photos/listPhotos'
import { hexToRgba } from '@/theme/colour'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Radius, relicGold, Spacing, themedSheet } from '@/theme/tokens'
import { Tag } from '@/ui/Tag'
import { Text } from '@/ui/Text'
import type { PressHandlers } from '@/ui/wayTo'
import type { DestroyedUnits } from '@/w40k/datasheets/derived/unitViewInList'
import { isPatrol } from '@/w40k/lists/formats/patrolLists'
import type { RosterItem, UnitWithAttachments } from '@/w40k/lists/listItems'
import type { Roster, RosterUnit } from '@/w40k/lists/records'
import { attachRoleLabel, attachRoleOf } from '@/w40k/lists/rules/attachment/attachment'
import { StatChip } from '../shared/StatChip'
import { type UnitFacts, unitFacts, unitName, unitPrice } from './armyFigures'

interface InArmy {
  army: Roster
  live: boolean
  /** Set for the player's own army, whose units show the player's photos of them. */
  pictured?: boolean
  loadoutFor?: (uid: string) => readonly string[] | undefined
  destroyed?: DestroyedUnits
  /** Press handlers that open a unit's datasheet; undefined if this army's datasheets can't be opened. */
  wayOf: (item: RosterItem) => PressHandlers | undefined
}

/** A single unit, or several that are attached to each other, in one frame. */
export function ArmySheetUnit({ family, destroyed, ...inArmy }: InArmy & { family: UnitWithAttachments }) {
  const { accent } = useFactionTheme().faction
  const [first, ...others] = family
  if (!first) return null
  if (!others.length) return <ArmySheetRow item={first} {...inArmy} />
  const touched = family.some(({ ru }) => destroyed?.has(ru.uid)) ? destroyed : undefined
  return (
    <View
      style={[
        styles.family,
        { borderColor: hexToRgba(accent, 0.45), backgroundColor: hexToRgba(accent, 0.06) },
      ]}
    >
      <Text variant="label" tone="accent">
        {tr('ATTACHED UNIT')}
      </Text>
      {family.map((item, at) => (
        <ArmySheetRow
          key={item.ru.uid}
          item={item}
          tag={attachRoleLabel(at === family.length - 1 ? 'Bodyguard' : attachRoleOf(inArmy.army, item.ru))}
          destroyed={touched}
          {...inArmy}
        />
      ))}
    </View>
  )
}

/** One unit of an army sheet. */
export const ArmySheetRow = memo(function ArmySheetRow(props: InArmy & { item: RosterItem; tag?: string }) {
  const { item, army, live, pictured, tag, loadoutFor, destroyed, wayOf } = props
  const { ru, data } = item
  const { faction, mode } = useFactionTheme()
  const facts = unitFacts(army, item, destroyed)
  const loadout = gearLine(loadoutFor?.(ru.uid) ?? facts.loadout)
  const frame = (pressed: boolean): ViewStyle => ({
    borderColor: hexToRgba(faction.accent, pressed ? 0.6 : 0.22),
    ...(pressed && { backgroundColor: hexToRgba(faction.accent, 0.1) }),
    ...(!data && { opacity: 0.55 }),
  })
  return (
    <UnitRow
      name={unitName(army, ru)}
      points={isPatrol(army) ? undefined : (unitPrice(army, item, live) ?? tr('TBD'))}
      photoKey={pictured ? copyKeyFor(army, ru) : undefined}
      rail={{ width: 3, backgroundColor: faction.accent }}
      frame={frame}
      pointsColor={faction.accentBright}
      {...(data && wayOf(item))}
      tags={
        <>
          {tag && <Tag small accent label={tag} />}
          {ru.warlord && <Tag small color={relicGold(mode)} label={tr('Warlord')} />}
          {ru.alliedFactionId && <Tag small accent label={trc('unit', 'Allied')} />}
        </>
      }
    >
      {ru.nickname && (
        <Text variant="bodySm" tone="accent" numberOfLines={1}>
          {ru.nickname}
        </Text>
      )}
      <StatChips {...facts} />
      <Relic unit={ru} />
      {loadout !== '' && (
        <Text variant="caption" tone="muted" numberOfLines={2}>
          {loadout}
        </Text>
      )}
    </UnitRow>
  )
})

function Relic({ unit: { enhancementName, upgradeName } }: { unit: RosterUnit }) {
  const { mode } = useFactionTheme()
  if (!enhancementName && !upgradeName) return null
  const label = enhancementName ? tgRule(enhancementName) : `${tr('Upgrade')} · ${tgRule(upgradeName ?? '')}`
  return <Tag small lines={2} color={relicGold(mode)} label={label} />
}

/**
 * Chips for the size ("×5") and the characteristics. If there are models of several kinds, each kind has its own line.
 */
function StatChips({ size, rows }: UnitFacts) {
  const models = size > 1 ? `×${size}` : ''
  if (!rows.length) return models ? <ChipLine head={models} parts={[]} /> : null
  const [first, ...others] = rows
  if (first && !others.length) return <ChipLine head={models} parts={first.parts} />
  return rows.map(({ label, count, parts }) => (
    <ChipLine
      key={`${label} ${parts}`}
      head={count > 0 ? `${count}×${label ? ` ${label}` : ''}` : ''}
      parts={parts}
    />
  ))
}

const ChipLine = ({ head, parts }: { head: string; parts: readonly string[] }) => (
  <View style={styles.chips}>
    {head !== '' && <StatChip strong text={head} />}
    {parts.map((part) => (
      <StatChip key={part} text={part} />
    ))}
  </View>
)

const styles = themedSheet(() => ({
  family: { gap: Spacing.one + 2, padding: Spacing.one + 2, borderWidth: 1, borderRadius: Radius.md },
  chips: { flexDirection: 'row', flexWrap: 'wrap', gap: Spacing.one, marginVertical: 2 },
}))
