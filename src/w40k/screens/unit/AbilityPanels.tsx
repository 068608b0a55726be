/*
 * Draws the two ability panels of a unit's sheet: its own abilities, and the rules from its army
 * and detachments. Both turn the sheet into rows for `AbilityRowView`, which shows the name, tags
 * and text, and adds the controls for limited uses, spawning and command points. The first panel
 * can also reduce well-known core abilities to chips, gathered where the first of them would
 * stand. What was used or destroyed is read through hooks; the only state held here is whether a
 * folded rule is open.
 */
import { useState } from 'react'
import { View } from 'react-native'
import { KeywordChip } from '@/datasheets/KeywordChip'
import { RulesText } from '@/datasheets/RulesText'
import { tg, tgRule } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { usePref } from '@/prefs/usePref'
import { hexToRgba } from '@/theme/colour'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Radius, relicGold, relicGoldBright, Spacing, themedSheet } from '@/theme/tokens'
import { Panel } from '@/ui/Panel'
import { Tag } from '@/ui/Tag'
import { Text } from '@/ui/Text'
import { coreAbilityRule } from '@/w40k/datasheets/coreAbilities'
import { isWellKnownCoreAbility } from '@/w40k/datasheets/derived/abilityRows'
import type { UnitAbilityRow } from '@/w40k/datasheets/derived/records'
import { foldsRule, RuleFold } from '@/w40k/screens/shared/RuleFold'
import { coreNames } from '../shared/sheetPrefs'
import {
  ClaimCommandPointsButton,
  claimableCpOf,
  LimitedUse,
  SpawnButtons,
  useLimitedUse,
} from './AbilityActions'
import { Faded, useDestroyedMembers } from './destroyedMembers'
import { enhancementRowPoints, isEnhancementRow } from './enhancementRows'
import type { SectionProps } from './sheet'
import { forceRuleRows, isRuleUsedByArmy, ownAbilityRows, type ShownDatasheet } from './sheet'

/** The unit's own abilities. */
export function AbilityPanel({ sheet, hold }: SectionProps) {
  const [asNames] = usePref(coreNames)
  const rows = ownAbilityRows(sheet)
  // Decides whether a row shrinks to a chip. A well-known ability without a description does so
  // even if the preference is off, as it has no text to show. Rows with an attachment or claimable
  // command points stay full, because a chip has no place for that line or button.
  const asName = ({ name, attachedTo, description }: UnitAbilityRow) =>
    (asNames || !description) && !attachedTo && isWellKnownCoreAbility(name) && !claimableCpOf(sheet, name)
  const named = rows.filter(asName)
  // This is -1 if there are no chips. The code below must then check `named.length` before it
  // slices, since `slice(0, -1)` would drop the last row.
  const firstNamed = rows.findIndex(asName)
  // Skips the chips again, because more of them can follow the first. Rows A, chip 1, B, chip 2
  // are drawn as A, both chips together, then B.
  const full = (part: readonly UnitAbilityRow[]) =>
    part.filter((row) => !asName(row)).map((row) => <AbilityRowView key={row.key} row={row} sheet={sheet} />)
  return (
    <Panel title={tr('Abilities')} hold={hold}>
      <View style={styles.rows}>
        {sheet.view.grantedAbilities.map(({ ability, source, from }) => (
          <View key={`${ability} ${source}`} style={styles.granted}>
            <Text variant="label" tone="accent">
              {tgRule(ability).toUpperCase()}
            </Text>
            <Text variant="caption" tone="muted" numberOfLines={2} style={styles.grow}>
              {[source, from].map(tg).join(' · ')}
            </Text>
          </View>
        ))}
        {full(named.length ? rows.slice(0, firstNamed) : rows)}
        {named.length > 0 && (
          <View style={styles.chips}>
            {named.map((row) => (
              <KeywordChip
                key={row.key}
                accent
                label={[tgRule(row.name), ...carriers(row)].join(' · ')}
                entry={
                  row.description
                    ? { title: row.name, text: row.description }
                    : (coreAbilityRule(row.name, sheet.edition) ?? null)
                }
              />
            ))}
          </View>
        )}
        {named.length > 0 && full(rows.slice(firstNamed))}
      </View>
    </Panel>
  )
}

/** The rules that the unit has from its army and its detachments. */
export function ForceRulePanel({ sheet, hold }: SectionProps) {
  return (
    <Panel title={tr('Army and Detachment Rules')} hold={hold}>
      <View style={styles.rows}>
        {forceRuleRows(sheet).map((row) => (
          <AbilityRowView key={row.key} row={row} sheet={sheet} />
        ))}
      </View>
    </Panel>
  )
}

/** In an attached unit, the members that have the ability. */
function carriers({ memberName, memberNames }: UnitAbilityRow): string[] {
  // A list of names takes precedence over a single one. The result holds at most one string, such
  // as "A + B", so that callers can spread or map it without checking for an empty case.
  const names = memberNames ?? (memberName ? [memberName] : [])
  return names.length ? [names.map(tg).join(' + ')] : []
}

function AbilityRowView({ row, sheet }: { row: UnitAbilityRow; sheet: ShownDatasheet }) {
  const { mode } = useFactionTheme()
  const { name, description, tag, attachedTo } = row
  const relic = isEnhancementRow(row)
  // An enhancement isn't looked up among the core abilities, so it keeps its gold name and doesn't
  // become a chip, even if a core ability has the same name.
  const core = relic ? undefined : coreAbilityRule(name, sheet.edition)
  const isDestroyed = useDestroyedMembers(sheet)
  // For a rule used by the whole army, the hook still runs but gets no ability. It then returns
  // undefined, so the row has no toggle and doesn't fade from use.
  const use = useLimitedUse(sheet, isRuleUsedByArmy(row) ? undefined : row)
  // A destroyed member fades only rows that name a member. The fade covers the name, tags and
  // text; the controls and the attachment line stand outside it and keep their normal look.
  const faded = use?.used || (row.memberName !== undefined && isDestroyed(row.memberIdx))
  return (
    <View
      style={[
        styles.row,
        relic && [
          styles.relic,
          { borderColor: hexToRgba(relicGold(mode), 0.5), borderLeftColor: relicGold(mode) },
        ],
      ]}
    >
      <Faded when={faded}>
        <View style={styles.head}>
          {core ? (
            <KeywordChip variant="subheading" label={tgRule(name)} entry={core} textStyle={styles.name} />
          ) : (
            <Text
              variant="subheading"
              tone="accent"
              color={relic ? relicGoldBright(mode) : undefined}
              style={styles.name}
            >
              {tgRule(name)}
            </Text>
          )}
          <View style={styles.tags}>
            {carriers(row).map((names) => (
              <Tag key={names} small lines={3} label={names} />
            ))}
            {relic ? <RelicTag row={row} sheet={sheet} /> : tag && <Tag accent label={tg(tag)} />}
          </View>
        </View>
        {description !== '' &&
          (foldsRule(tag) ? (
            <FoldedRule text={description} />
          ) : (
            <RulesText text={description} tone="primary" />
          ))}
      </Faded>
      <LimitedUse sheet={sheet} use={use} />
      <SpawnButtons sheet={sheet} ability={name} />
      {attachedTo && (
        <Text variant="bodySm" tone="accent">
          {tr('Attached to: {name}.', { name: tg(attachedTo) })}
        </Text>
      )}
      <ClaimCommandPointsButton sheet={sheet} ability={name} />
    </View>
  )
}

function RelicTag({ row: { name, tag = '' }, sheet }: { row: UnitAbilityRow; sheet: ShownDatasheet }) {
  const { mode } = useFactionTheme()
  const points = enhancementRowPoints(sheet.list, name, sheet.listUnit)
  // Only undefined hides the price, so an enhancement that costs 0 still shows "0 pts". At 25
  // points, the label is the tag followed by " · 25 pts".
  const price = points === undefined ? [] : [tr('{points} pts', { points })]
  return <Tag color={relicGold(mode)} label={[tg(tag), ...price].join(' · ')} />
}

/**
 * Each folded rule has its own state here, so opening one leaves the others as they are. It starts
 * closed whenever it is mounted.
 */
function FoldedRule({ text }: { text: string }) {
  const [open, setOpen] = useState(false)
  return <RuleFold text={text} open={open} onToggle={() => setOpen(!open)} />
}

/**
 * The gold of an enhancement's border isn't set here, because it depends on the mode, which
 * `AbilityRowView` reads when it renders.
 */
const styles = themedSheet(() => ({
  rows: { gap: Spacing.three },
  row: { gap: Spacing.one },
  granted: { flexDirection: 'row', alignItems: 'baseline', gap: Spacing.two },
  grow: { flex: 1 },
  chips: { flexDirection: 'row', flexWrap: 'wrap', gap: Spacing.one + 2 },
  relic: { padding: Spacing.two + 2, borderWidth: 1, borderLeftWidth: 4, borderRadius: Radius.sm },
  head: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    alignItems: 'center',
    gap: Spacing.one + 2,
    marginBottom: 2,
  },
  name: { flexShrink: 1 },
  tags: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    alignItems: 'center',
    gap: Spacing.one,
    maxWidth: '100%',
  },
}))
