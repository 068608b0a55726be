import { Fragment, memo, useDeferredValue, useLayoutEffect, useMemo, useState } from 'react'
import { View } from 'react-native'
import { RulesText } from '@/datasheets/RulesText'
import { tg, tgRule } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { isLocked } from '@/lists/locks'
import { Pressable } from '@/platform/Pressable'
import { hexToRgba } from '@/theme/colour'
import { useFactionTheme, useThemeRepaint } from '@/theme/ThemeProvider'
import { Palette, Radius, Spacing, themedSheet } from '@/theme/tokens'
import { confirm } from '@/ui/confirm'
import { Panel } from '@/ui/Panel'
import { SectionLabel } from '@/ui/SectionLabel'
import { Text } from '@/ui/Text'
import { Tick } from '@/ui/Tick'
import { useStableCallback } from '@/ui/useStableCallback'
import { objectivesLabel } from '@/w40k/data/missions'
import type { Detachment, Enhancement } from '@/w40k/data/records'
import { detachmentsOfferedTo } from '@/w40k/lists/formats/patrols'
import { defaultDp } from '@/w40k/lists/loadout/points'
import { detachmentPicking } from '@/w40k/lists/playRules'
import { useRosters } from '@/w40k/lists/RostersProvider'
import { isOpenPlay } from '@/w40k/lists/rules/openPlay'
import { retiredDetachmentNames } from '@/w40k/lists/rules/sizes'
import { CodexHeading } from '../shared/CodexHeading'
import { RuleTexts } from '../sheets/RuleTexts'
import { StratagemList } from '../sheets/StratagemList'
import {
  type DetachmentRow,
  detachmentRows,
  isDetachmentLimitReached,
  usedDetachmentPoints,
} from './detachmentRows'

interface DetachmentPickerProps {
  id: string
  /** False if the panel has enough room and never has to collapse. */
  foldable?: boolean
  /** Also called once on mount. */
  onOpenChange?: (open: boolean) => void
  /** Called when the last choice collapses the long panel, which moves everything below it up. */
  onFold?: () => void
}

/** Picks the list's detachments. What matched play does not allow can still be taken, for a friendly game. */
export const DetachmentPicker = memo(function DetachmentPicker(props: DetachmentPickerProps) {
  const { id, foldable = true, onOpenChange, onFold } = props
  useThemeRepaint()
  const offered = useRosters((state) => {
    const roster = state.getRoster(id)
    return roster ? detachmentsOfferedTo(roster) : []
  })
  const selected = useRosters((state) => state.getRoster(id)?.detachmentNames ?? [])
  const { single, showDp, fixed, openPlay, dpLimit } = useRosters((state) => {
    const roster = state.getRoster(id)
    return {
      fixed: false,
      ...detachmentPicking(roster ?? {}),
      openPlay: Boolean(roster && isOpenPlay(roster)),
      dpLimit: defaultDp(roster?.pointsLimit ?? 0),
    }
  })
  const { getRoster, toggleDetachment } = useRosters((state) => ({
    getRoster: state.getRoster,
    toggleDetachment: state.toggleDetachment,
  }))
  const rows = useMemo(
    () => detachmentRows(offered, { selected, dpLimit, single, openPlay }),
    [offered, selected, dpLimit, single, openPlay],
  )
  const isDone = (names: readonly string[]) =>
    isDetachmentLimitReached(offered, { selected: names, dpLimit, single, openPlay })
  // A tick shows at once; the long texts that it opens or closes follow a moment later.
  const detailed = useDeferredValue(selected)
  const retired = retiredDetachmentNames(selected, offered)
  // Set once the player has opened or folded the panel. Until then, the panel folds by itself when the detachments are
  // chosen.
  const [wish, setWish] = useState<'open' | 'folded'>()
  const [wereChosen] = useState(selected.length > 0 && !retired.length)
  const chosen = wereChosen ? selected.length > 0 : isDone(selected)
  const folded = wish === undefined ? chosen && !retired.length : wish === 'folded'
  const open = offered.length > 0 && !folded
  useLayoutEffect(() => onOpenChange?.(open), [open, onOpenChange])

  const toggle = (name: string) => {
    const done = toggleDetachment(id, name, offered)
    if (done && !folded && wish === undefined && isDone(getRoster(id)?.detachmentNames ?? [])) onFold?.()
  }

  const press = useStableCallback(({ detachment, barredBy }: Pressed) => {
    const roster = getRoster(id)
    // A locked list can't be changed, so don't ask whether to break its limits.
    if (barredBy && roster && !isLocked(roster))
      askToBreakLimits(detachment, barredBy, dpLimit, () => toggle(detachment.name))
    else toggle(detachment.name)
  })
  if (!offered.length) return null

  return (
    <Panel
      title={single ? tr('Detachment') : tr('Detachments')}
      headerRight={
        showDp && (
          <Text variant="label" tone="accent">
            {tr('{dpUsed} DP', { dpUsed: usedDetachmentPoints(offered, selected) })}
          </Text>
        )
      }
      collapsible={foldable}
      collapsed={folded}
      onCollapsedChange={(next) => setWish(next ? 'folded' : 'open')}
      collapsedSummary={
        selected.length > 0 && (
          <Text variant="subheading" tone="accent" numberOfLines={2}>
            {selected.map(tg).join(' · ')}
          </Text>
        )
      }
    >
      <View style={styles.rows}>
        {retired.map((name) => (
          <RetiredRow key={name} name={name} onPress={() => toggle(name)} />
        ))}
        {rows.map((row) => (
          <Fragment key={row.detachment.name}>
            {row.codex && (
              <View style={styles.codex}>
                <CodexHeading codex={row.codex} />
              </View>
            )}
            <Row {...row} showDp={showDp} fixed={fixed} onPress={press} />
            {detailed.includes(row.detachment.name) && <Details detachment={row.detachment} />}
          </Fragment>
        ))}
      </View>
    </Panel>
  )
})

function askToBreakLimits(
  { name, tag }: Detachment,
  barredBy: 'tag' | 'points',
  dpLimit: number,
  take: () => void,
): void {
  confirm({
    title: tr('Not Legal In Matched Play'),
    message:
      barredBy === 'tag'
        ? tr(
            '{name} shares the {tag} tag with a detachment this list already has, and matched play allows only one of them. Take it anyway for a friendly game? The list will say it is not legal. Open Play under Game Size drops these limits.',
            { name: tg(name), tag },
          )
        : tr(
            '{name} takes this list past its {dpLimit} Detachment Points. Take it anyway for a friendly game? The list will say it is not legal. Open Play under Game Size drops these limits.',
            { name: tg(name), dpLimit },
          ),
    buttons: [
      { text: tr('Cancel'), style: 'cancel' },
      { text: tr('Take It Anyway'), onPress: take },
    ],
  })
}

/** A chosen detachment that the army's book no longer has. */
function RetiredRow({ name, onPress }: { name: string; onPress: () => void }) {
  return (
    <Pressable
      accessibilityRole="checkbox"
      accessibilityState={{ checked: true }}
      onPress={onPress}
      style={[styles.row, { backgroundColor: hexToRgba(Palette.danger, 0.1) }]}
    >
      <Tick on colour={Palette.danger} />
      <View style={styles.texts}>
        <Text variant="subheading" tone="danger">
          {tg(name)}
        </Text>
        <Text variant="caption" tone="muted">
          {tr('No longer in this army’s book. Untick it to take it off the list.')}
        </Text>
      </View>
    </Pressable>
  )
}

type Pressed = Pick<DetachmentRow, 'detachment' | 'barredBy'>

interface RowProps extends DetachmentRow {
  showDp: boolean
  fixed: boolean
  onPress: (row: Pressed) => void
}

/** Memoised, so that a tick re-renders only the rows that it changes. */
const Row = memo(function Row({ showDp, fixed, onPress, ...row }: RowProps) {
  const { detachment, chosen, barredBy, clashes } = row
  const { accent } = useFactionTheme().faction
  const objectives = objectivesLabel(detachment)
  const illegal = barredBy !== undefined || clashes
  return (
    <Pressable
      accessibilityRole="checkbox"
      accessibilityState={{ checked: chosen, disabled: fixed }}
      accessibilityHint={illegal ? tr('Not legal in matched play') : undefined}
      disabled={fixed}
      onPress={() => onPress(row)}
      style={({ pressed }) => [
        styles.row,
        chosen && { backgroundColor: hexToRgba(accent, 0.12) },
        pressed && styles.pressed,
      ]}
    >
      <Tick on={chosen} />
      <View style={styles.texts}>
        <Text variant="subheading" tone={chosen ? 'primary' : barredBy ? 'muted' : 'secondary'}>
          {tg(detachment.name)}
        </Text>
        {objectives !== '' && (
          <Text variant="caption" tone="muted">
            {objectives}
          </Text>
        )}
      </View>
      {showDp && <Price row={row} />}
    </Pressable>
  )
})

function Price({ row: { detachment, chosen, barredBy, clashes } }: { row: DetachmentRow }) {
  if (clashes || barredBy === 'tag') {
    return (
      <Text variant="label" tone={clashes ? 'danger' : 'muted'}>
        {`${detachment.tag} ✕`}
      </Text>
    )
  }
  return (
    <Text variant="label" tone={chosen ? 'accent' : 'muted'}>
      {barredBy ? tr('NO DP') : tr('{dp} DP', { dp: detachment.dp ?? 0 })}
    </Text>
  )
}

const Details = memo(function Details({ detachment }: { detachment: Detachment }) {
  useThemeRepaint()
  const { rules = [], enhancements = [], stratagems = [] } = detachment
  if (!rules.length && !enhancements.length && !stratagems.length) return null
  return (
    <View style={styles.details}>
      {rules.length > 0 && <RuleTexts rules={rules} />}
      {enhancements.length > 0 && <SectionLabel>{tr('Enhancements')}</SectionLabel>}
      {enhancements.map((card, at) => (
        <View key={`${card.name}|${at}`} style={styles.detail}>
          <Text variant="subheading">{tgRule(card.name) + cardPrice(card)}</Text>
          {card.text && <RulesText text={card.text} />}
        </View>
      ))}
      {stratagems.length > 0 && <StratagemList stratagems={stratagems} />}
    </View>
  )
})

function cardPrice({ points, pointsTbd }: Enhancement): string {
  if (pointsTbd) return ` · ${tr('pts TBD')}`
  return points === undefined ? '' : ` · ${tr('{n} pts', { n: points })}`
}

const styles = themedSheet(() => ({
  rows: { gap: Spacing.one },
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: Spacing.twoAndHalf,
    minHeight: 48,
    paddingVertical: Spacing.one + 2,
    paddingHorizontal: Spacing.two,
    borderRadius: Radius.sm,
  },
  pressed: { opacity: 0.7 },
  texts: { flex: 1, gap: 1 },
  codex: { marginTop: Spacing.two, paddingHorizontal: Spacing.two },
  details: { gap: Spacing.twoAndHalf, paddingHorizontal: Spacing.two, paddingVertical: Spacing.two },
  detail: { gap: Spacing.one },
}))
