/*
 * Draws one group of wargear options, either as radio rows of which one is chosen or as rows with
 * their own counts under a shared cap. The offer says what may be chosen and how many, while the
 * picks come from the unit's saved configuration. Rows send their edits through `edit`, and the
 * totals and remaining room are worked out anew from the resulting configuration.
 */
import { View } from 'react-native'
import { ownPropertyOf } from '@/basics/ownPropertyOf'
import { tgHeresy as tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { Spacing, themedSheet } from '@/theme/tokens'
import { ChoiceCheck } from '@/ui/ChoiceRow'
import { Text } from '@/ui/Text'
import type { HH3Unit } from '../../data/records'
import { drawsOneOf, type GroupOffer, isTakenOnceAtMost, optionHeadroom } from '../../lists/offers'
import { hasPicks, optionsHeading, picksInGroup, picksTotal } from '../../lists/optionGroups'
import { chooseOne } from '../../lists/picks'
import type { HH3FillConfig } from '../../lists/records'
import type { EditConfig } from './editConfig'
import { OptionRow, RowFrame } from './OptionRow'

interface OptionGroupProps {
  unit: HH3Unit
  config: HH3FillConfig | undefined
  offer: GroupOffer
  edit: EditConfig
}

/** The options of one group: a single choice, or a number of each. */
export function OptionGroup({ unit, config, offer, edit }: OptionGroupProps) {
  useThemeRepaint()
  const { key, group, scope, bearers, cap, choosable, kept } = offer
  const picks = picksInGroup(config, key)
  const ofModel = scope === 'model'
  // For a group that belongs to a model, the offer and its present picks decide; for other scopes
  // a cap of 1 or less makes it a single choice. This one flag selects the row style, the counter
  // and the default row.
  const single = ofModel ? drawsOneOf(offer, picks) : cap <= 1
  // May exceed the cap, and the counter then turns red: 3 picks against a cap of 2 read as 3 of 2.
  // With an infinite cap only the total is shown.
  const total = picksTotal(picks)
  // Renamed because `default` is a reserved word. The default is not stored as a pick: its row is
  // on while the group has no picks, and pressing it calls `chooseOne` without an option name.
  const { default: usual } = group
  // Leave out the allegiance: the group is only offered to forces that have it.
  const heading = optionsHeading(group.name).replace(/ \((?:Traitor|Loyalist)\)/, '')
  return (
    <View style={styles.group}>
      <View style={styles.head}>
        <Text variant="bodySm" tone="accent" accessibilityRole="header" style={styles.name}>
          {heading}
        </Text>
        {!single && (
          <Text variant="mono" tone={total > cap ? 'danger' : 'muted'}>
            {Number.isFinite(cap) ? tr('{totalPicked} of {cap}', { totalPicked: total, cap }) : total}
          </Text>
        )}
      </View>
      {single && usual !== undefined && (
        <RowFrame
          name={tg(kept?.name ?? usual)}
          on={!hasPicks(picks)}
          tag={tr('Default')}
          role="radio"
          onPress={() => edit((now) => chooseOne(now, key))}
          control={<ChoiceCheck on={!hasPicks(picks)} />}
        />
      )}
      {choosable.map((option) => (
        <OptionRow
          key={option.name}
          unit={unit}
          option={option}
          groupKey={key}
          single={single}
          once={isTakenOnceAtMost(offer, option)}
          count={ownPropertyOf(picks, option.name) ?? 0}
          max={single ? 1 : optionHeadroom(unit, config, offer, option.name)}
          edit={edit}
        />
      ))}
      {!single && kept && kept.count > 0 && bearers > 1 && (
        <Text variant="caption" tone="muted">
          {tr('The remaining {v} carry the {trim}.', { v: kept.count, trim: tg(kept.name.trim()) })}
        </Text>
      )}
    </View>
  )
}

const styles = themedSheet(() => ({
  group: { gap: Spacing.one + 2 },
  head: { flexDirection: 'row', alignItems: 'baseline', gap: Spacing.two },
  name: { flex: 1 },
}))
