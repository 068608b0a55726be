/*
 * Draws a bottom sheet with the points, stats and weapons of one unit in a list. The sheet holds
 * no open state of its own: it shows while `uid` matches a unit of `list`, and hides as soon as
 * the lookup finds nothing. The attached units come first and the unit itself last, each drawn by
 * the same `Member` component. All figures are worked out from the list during the render.
 */
import { StyleSheet, View } from 'react-native'
import { tg, tgRule } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { Palette, Spacing, themedSheet } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { BottomSheet } from '@/ui/BottomSheet'
import { Overlay } from '@/ui/Overlay'
import { SheetHeader } from '@/ui/SheetHeader'
import { SheetScrollView } from '@/ui/SwipeSheet'
import { Text } from '@/ui/Text'
import { unitPointsInRoster } from '@/w40k/lists/loadout/points'
import type { Roster, RosterUnit } from '@/w40k/lists/records'
import {
  attachersOf,
  attachRoleLabel,
  attachRoleOf,
  loadoutPreview,
} from '@/w40k/lists/rules/attachment/attachment'
import { familyContextFor } from '@/w40k/lists/stats/familyContext'
import { unitStatBlocks } from '@/w40k/lists/stats/statBlocks'
import { unitData } from '@/w40k/lists/unitData'
import { StatRows } from './StatRows'
import { joinedWithDots, pointsText } from './texts'

interface UnitPreviewProps {
  list?: Roster
  uid?: string
  /**
   * Called by the overlay, the sheet and the button alike. It has to clear `uid` or `list`, or
   * else the sheet stays open.
   */
  onClose: () => void
}

/** A preview of a unit in a list, with the units attached to it. */
export function UnitPreview({ list, uid, onClose }: UnitPreviewProps) {
  // A missing list or an unknown uid gives undefined, which hides the overlay instead of failing.
  const unit = list?.units.find((entry) => entry.uid === uid)
  return (
    <Overlay visible={unit !== undefined} onRequestClose={onClose}>
      {list && unit && (
        <BottomSheet onClose={onClose} testID="preview">
          <SheetHeader eyebrow={tg(list.name)} title={tg(unit.name)} />
          <SheetScrollView contentContainerStyle={styles.members}>
            {[...attachersOf(list, unit.uid), unit].map((entry) => (
              <Member key={entry.uid} list={list} unit={entry} />
            ))}
          </SheetScrollView>
          <AccentButton fullWidth variant="outline" title={tr('Close')} onPress={onClose} />
        </BottomSheet>
      )}
    </Overlay>
  )
}

function Member({ list, unit }: { list: Roster; unit: RosterUnit }) {
  useThemeRepaint()
  const { name, enhancementName, upgradeName } = unit
  const data = unitData(list, unit)
  // Only a unit that is attached to another one has a role. For the rest, `joinedWithDots` drops
  // the undefined value and the caption is just the points.
  const role = unit.attachedToUid ? attachRoleOf(list, unit) : undefined
  // Without a datasheet the stat rows get an empty list, while the name, points and weapons are
  // still drawn.
  const blocks = data
    ? unitStatBlocks({ data, roster: list, rosterUnit: unit, family: familyContextFor(list, unit) })
    : []
  // An empty enhancement name also falls through to the upgrade, which `??` wouldn't do. If both
  // are set, only the enhancement is shown.
  const pick = enhancementName || upgradeName
  const { weapons } = loadoutPreview(list, unit)
  return (
    <View style={styles.member}>
      <View style={styles.head}>
        <Text variant="subheading" style={styles.name}>
          {tg(name)}
        </Text>
        <Text variant="caption" tone="muted">
          {joinedWithDots([role && attachRoleLabel(role), pointsText(unitPointsInRoster(list, unit))])}
        </Text>
      </View>
      {pick && (
        <Text variant="bodySm" tone="accent">
          {tgRule(pick)}
        </Text>
      )}
      <StatRows blocks={blocks} unit={name} />
      {weapons.length > 0 && (
        <Text variant="caption" tone="secondary">
          {weapons.map(tg).join(' · ')}
        </Text>
      )}
    </View>
  )
}

const styles = themedSheet(() => ({
  members: { gap: Spacing.three },
  member: {
    gap: Spacing.one,
    paddingBottom: Spacing.three,
    borderBottomWidth: StyleSheet.hairlineWidth,
    borderColor: Palette.lineStrong,
  },
  head: { flexDirection: 'row', alignItems: 'baseline', gap: Spacing.two },
  name: { flex: 1 },
}))
