import { useState } from 'react'
import { StyleSheet, View } from 'react-native'
import { RulesText } from '@/datasheets/RulesText'
import { tg, tgRule } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { Pressable } from '@/platform/Pressable'
import { useFactionTheme, useThemeRepaint } from '@/theme/ThemeProvider'
import { Palette, Spacing, themedSheet } from '@/theme/tokens'
import { Icon } from '@/ui/Icon'
import { Labelled } from '@/ui/Labelled'
import { Panel } from '@/ui/Panel'
import { Text } from '@/ui/Text'
import { splitCodexStaged } from '@/w40k/data/codex'
import { objectivesLabel } from '@/w40k/data/missions'
import type { Detachment, Enhancement } from '@/w40k/data/records'
import { CodexHeading } from '../shared/CodexHeading'
import { RuleTexts } from '../sheets/RuleTexts'
import { StratagemList } from '../sheets/StratagemList'

/** Every detachment of a faction. Tapping one shows its rules, Enhancements, Upgrades and Stratagems. */
export function DetachmentsPanel({ detachments }: { detachments: readonly Detachment[] }) {
  useThemeRepaint()
  const { current, codex, label } = splitCodexStaged(detachments)
  return (
    <Panel title={tr('Detachments · {detachmentsCount}', { detachmentsCount: detachments.length })}>
      <Cards detachments={current} />
      {label && (
        <View style={styles.codex}>
          <CodexHeading codex={label} />
        </View>
      )}
      <Cards detachments={codex} />
    </Panel>
  )
}

const Cards = ({ detachments }: { detachments: readonly Detachment[] }) =>
  detachments.map((detachment, at) => (
    <DetachmentCard key={detachment.name} detachment={detachment} first={at === 0} />
  ))

function DetachmentCard({ detachment, first }: { detachment: Detachment; first: boolean }) {
  const { accent } = useFactionTheme().faction
  const [open, setOpen] = useState(false)
  const { name, rules = [] } = detachment
  const facts = factsOf(detachment)
  return (
    <View style={!first && styles.next}>
      <Pressable
        accessibilityRole="button"
        accessibilityState={{ expanded: open }}
        onPress={() => setOpen(!open)}
        style={({ pressed }) => [styles.head, pressed && styles.pressed]}
      >
        <View style={styles.names}>
          <Text variant="subheading" tone="accent">
            {tg(name)}
          </Text>
          {facts && (
            <Text variant="caption" tone="muted">
              {facts}
            </Text>
          )}
          {!open && rules.length > 0 && (
            <Text variant="caption" tone="secondary" numberOfLines={1}>
              {rules.map((rule) => tgRule(rule.name)).join(' · ')}
            </Text>
          )}
        </View>
        <Icon name={open ? 'chevron-down' : 'chevron-right'} size={16} color={accent} />
      </Pressable>
      {open && <DetachmentText detachment={detachment} />}
    </View>
  )
}

/** The detachment's dispositions and its cost. */
function factsOf(detachment: Detachment): string {
  const { dp } = detachment
  return [objectivesLabel(detachment), dp ? tr('{dp} DP', { dp }) : ''].filter(Boolean).join(' · ')
}

function DetachmentText({ detachment }: { detachment: Detachment }) {
  const { rules = [], enhancements = [], upgrades = [], stratagems = [] } = detachment
  const above = rules.length + enhancements.length + upgrades.length > 0
  return (
    <View style={styles.text}>
      {rules.length > 0 && <RuleTexts rules={rules} />}
      <EnhancementList label={tr('Enhancements')} items={enhancements} />
      <EnhancementList label={tr('Upgrades')} items={upgrades} />
      {stratagems.length > 0 && <StratagemList stratagems={stratagems} gap={above} />}
    </View>
  )
}

function EnhancementList({ label, items }: { label: string; items: readonly Enhancement[] }) {
  if (!items.length) return null
  return (
    <Labelled tone="muted" label={label}>
      {items.map((item) => (
        <View key={item.name} style={styles.item}>
          <View style={styles.itemHead}>
            <Text variant="subheading" style={styles.itemName}>
              {tgRule(item.name)}
            </Text>
            <Text variant="mono" tone="accent">
              {priceOf(item)}
            </Text>
          </View>
          {item.text && <RulesText text={item.text} />}
        </View>
      ))}
    </Labelled>
  )
}

function priceOf({ points, pointsTbd }: Enhancement): string {
  if (pointsTbd) return tr('TBD')
  return points === undefined ? '' : `+${points}`
}

const styles = themedSheet(() => ({
  next: { borderTopWidth: StyleSheet.hairlineWidth, borderTopColor: Palette.lineStrong },
  head: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: Spacing.two,
    minHeight: 48,
    paddingVertical: Spacing.two,
  },
  pressed: { opacity: 0.7 },
  names: { flex: 1, minWidth: 0, gap: 1 },
  codex: { marginTop: Spacing.three },
  text: { gap: Spacing.three, paddingTop: Spacing.one, paddingBottom: Spacing.three },
  item: { gap: 2 },
  itemHead: { flexDirection: 'row', alignItems: 'baseline', gap: Spacing.two },
  itemName: { flex: 1, minWidth: 0 },
}))
