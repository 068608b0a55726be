/*
 * Shows what came out of reading a list before anything is created: a summary, the matched units,
 * the names that matched nothing, and the button that creates the list. What was recognised comes
 * from army, while points and attachment roles are looked up in roster. The two are joined by
 * position alone: the matched units of army must stand in the same order as the units of roster.
 * Without a roster the preview still renders, with 0 points and the attachment kinds given in the
 * text.
 */
import { type RefObject, useRef } from 'react'
import { type ScrollView, View } from 'react-native'
import { tg, tgRule } from '@/i18n/content'
import { tr, trn } from '@/i18n/tr'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Palette, Spacing, themedSheet } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { Panel } from '@/ui/Panel'
import { Tag } from '@/ui/Tag'
import { Text } from '@/ui/Text'
import { KOTC } from '@/w40k/lists/formats/kotc'
import { isPatrol, PATROL } from '@/w40k/lists/formats/patrolLists'
import { rosterPoints, unitPointsInRoster } from '@/w40k/lists/loadout/points'
import type { Roster } from '@/w40k/lists/records'
import { attachRoleLabel, attachRoleOf } from '@/w40k/lists/rules/attachment/attachment'
import type { MatchedArmy } from '@/w40k/sharing/import/matchArmy'
import type { MatchedUnit } from '@/w40k/sharing/import/matchUnits'
import { FORMAT_LABELS, type ListFormat } from '@/w40k/sharing/import/parsedArmy'

interface ImportPreviewProps {
  army: MatchedArmy
  format: ListFormat
  /** The list that would be created. The units' points are taken from it. */
  roster: Roster | undefined
  /**
   * Comes on top of the button's own conditions, which are a matched faction and at least one
   * matched unit.
   */
  disabled: boolean
  /** Used to scroll a new preview into view. */
  scroll: RefObject<ScrollView | null>
  onCreate: () => void
}

/** Shows what was recognised in a list, and what wasn't. */
export function ImportPreview({ army, format, roster, disabled, scroll, onCreate }: ImportPreviewProps) {
  // Filtered before the rows are numbered, because the index is used to look into the roster. If
  // the first and third of three units matched, the third gets index 1 and its points come from
  // roster.units[1].
  const matched = army.units.filter((unit) => unit.matched)
  // The army that was last scrolled to. It is a ref because changing it must not cause another
  // render.
  const fresh = useRef<MatchedArmy>(undefined)
  return (
    <View
      style={styles.panels}
      onLayout={({ nativeEvent }) => {
        // A layout event also comes when the preview merely changes its size, for example when the
        // window does. Comparing the army object limits scrolling to once for each result, so the
        // page doesn't jump while the player is reading.
        if (fresh.current === army) return
        fresh.current = army
        // The position is relative to the parent view, so it fits only if the preview lies
        // directly in the scrolled content. Some space is left above it, and the result is kept
        // from going below 0.
        scroll.current?.scrollTo({ y: Math.max(0, nativeEvent.layout.y - Spacing.three), animated: true })
      }}
    >
      <Summary army={army} format={format} matched={matched.length} roster={roster} />
      {matched.length > 0 && (
        <Panel title={tr('Units to import · {matchedUnitsCount}', { matchedUnitsCount: matched.length })}>
          {matched.map((unit, at) => (
            <UnitRow
              key={at}
              unit={unit}
              points={pointsAt(roster, at)}
              attached={attachLabel(roster, at, unit)}
            />
          ))}
        </Panel>
      )}
      {army.unmatched.length > 0 && (
        <Panel title={tr('Unmatched · {unmatchedCount}', { unmatchedCount: army.unmatched.length })}>
          <Text variant="caption" tone="muted">
            {tr(
              'These couldn’t be matched to a datasheet and will be skipped. Add them by hand after importing.',
            )}
          </Text>
          {army.unmatched.map((name, at) => (
            <Text key={at} variant="bodySm" tone="warning">
              {`• ${name}`}
            </Text>
          ))}
        </Panel>
      )}
      <AccentButton
        fullWidth
        title={tr('Create List')}
        disabled={disabled || !army.factionMatched || !matched.length}
        onPress={onCreate}
      />
    </View>
  )
}

interface SummaryProps extends Pick<ImportPreviewProps, 'army' | 'format' | 'roster'> {
  matched: number
}

/**
 * The total is computed from the list that would be created, whereas the limit comes from what was
 * read. A boxed force shows its name instead of points, and a missing roster counts as 0.
 */
function Summary({ army, format, matched, roster }: SummaryProps) {
  const { accent } = useFactionTheme().faction
  // This unread belongs to the list as a whole; each unit has its own, shown in its row.
  const { factionName, factionMatched, disposition, detachmentNames, unread } = army
  return (
    <Panel title={tr('Preview')} accent>
      <View style={styles.summary}>
        <View style={styles.row}>
          <Text variant="heading" style={styles.name}>
            {tg(army.name)}
          </Text>
          <Text variant="subheading" tone="accent">
            {isPatrol(roster)
              ? tr(PATROL.name)
              : tr('{points} / {limit} pts', {
                  points: roster ? rosterPoints(roster) : 0,
                  limit: army.pointsLimit,
                })}
          </Text>
        </View>
        <View style={styles.tags}>
          <Tag
            label={factionName ? tg(factionName) : tr('Unknown faction')}
            color={factionMatched ? accent : Palette.danger}
          />
          <Tag label={tr(FORMAT_LABELS[format])} />
          {army.gameType === 'kotc' && <Tag label={tr(KOTC.name)} accent />}
          {disposition && <Tag label={tg(disposition)} accent />}
        </View>
        {detachmentNames.length > 0 && (
          <Text variant="bodySm" tone="secondary" numberOfLines={2}>
            {detachmentNames.map(tg).join(' · ')}
          </Text>
        )}
        <LeftOut names={unread} />
        {!factionMatched && (
          <Text variant="caption" tone="danger">
            {tr(
              'Faction not recognized, so the list can’t import. Check the faction line near the top of your list.',
            )}
          </Text>
        )}
        <Text variant="caption" tone="muted">
          {trn(
            army.units.length,
            '{matchedUnitsCount} of {n} unit matched',
            '{matchedUnitsCount} of {n} units matched',
            { matchedUnitsCount: matched },
          )}
        </Text>
      </View>
    </Panel>
  )
}

/**
 * Missing and empty names both render nothing: the default turns undefined into an empty array,
 * and the comparison then yields false.
 */
const LeftOut = ({ names = [] }: { names: readonly string[] | undefined }) =>
  names.length > 0 && (
    <Text variant="caption" tone="warning">
      {tr('Not recognised and left out: {names}', { names: names.join(', ') })}
    </Text>
  )

/**
 * Treats missing names as LeftOut does, but doesn't call them unrecognised, which keeps a unit's
 * surplus apart from its unread names.
 */
const Surplus = ({ names = [] }: { names: readonly string[] | undefined }) =>
  names.length > 0 && (
    <Text variant="caption" tone="warning">
      {tr('Left out: {join}.', { join: names.join(', ') })}
    </Text>
  )

/** The new list's unit at this index. Undefined for a boxed force, whose units don't come from the text. */
const entryAt = (roster: Roster, at: number) => (isPatrol(roster) ? undefined : roster.units[at])

/** The unit's points; 0 in a boxed force. */
function pointsAt(roster: Roster | undefined, at: number): number {
  // Undefined without a roster, in a boxed force and past the last unit; all three give 0.
  const unit = roster && entryAt(roster, at)
  return unit ? unitPointsInRoster(roster, unit) : 0
}

/**
 * Says whether the unit is attached as a Leader or as Support: by its datasheet if known, since some tools call every
 * attached unit a Leader.
 */
function attachLabel(roster: Roster | undefined, at: number, { parsed }: MatchedUnit): string {
  const { attachKind } = parsed
  // Other units join a bodyguard, so it gets no label, just like a unit without any attachment.
  if (!attachKind || attachKind === 'bodyguard') return ''
  const unit = roster && entryAt(roster, at)
  // What the text claims, used only if the unit can't be looked up. If the text doesn't say
  // support but the datasheet's role is Support, the row says Support; without a roster it says
  // Leader.
  const told = attachKind === 'support' ? 'Support' : 'Leader'
  return `  ↳ ${attachRoleLabel(unit ? attachRoleOf(roster, unit) : told)}`
}

interface UnitRowProps {
  unit: MatchedUnit
  points: number
  /** How the unit is attached; empty if it isn't. */
  attached: string
}

function UnitRow({ unit, points, attached }: UnitRowProps) {
  // Only one of the two is shown; the enhancement goes before the upgrade.
  const pick = unit.enhancementName || unit.upgradeName
  // An enhancement X on an attached unit gives " · X" followed by the arrow and the role. If both
  // parts are empty, the nested text isn't rendered.
  const marks = (pick ? ` · ${tgRule(pick)}` : '') + attached
  return (
    <View style={[styles.row, styles.unit]}>
      <View style={styles.name}>
        <Text variant="bodySm">
          {tg(unit.unitName ?? '')}
          {marks !== '' && (
            <Text variant="caption" tone="muted">
              {marks}
            </Text>
          )}
        </Text>
        <LeftOut names={unit.unread} />
        <Surplus names={unit.surplus} />
      </View>
      <Text variant="bodySm" tone="secondary">
        {points}
      </Text>
    </View>
  )
}

/**
 * With minWidth 0 a long name can wrap within its share of the row instead of pushing the points
 * out.
 */
const styles = themedSheet(() => ({
  panels: { gap: Spacing.three },
  summary: { gap: Spacing.two },
  row: { flexDirection: 'row', alignItems: 'baseline', gap: Spacing.two },
  name: { flex: 1, minWidth: 0 },
  tags: { flexDirection: 'row', flexWrap: 'wrap', gap: Spacing.one },
  unit: { paddingVertical: Spacing.one },
}))
