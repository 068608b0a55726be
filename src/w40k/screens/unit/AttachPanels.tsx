/*
 * Draws two panels about attaching a character: one names the unit it has joined, the other the
 * units it may join. Both take their content from the sheet they are given and keep no state of
 * their own. On a compact layout both start collapsed, with a short summary in place of the
 * content.
 */
import { View } from 'react-native'
import { KeywordChip } from '@/datasheets/KeywordChip'
import { RulesText } from '@/datasheets/RulesText'
import { tg, tgRule } from '@/i18n/content'
import { tr, trn } from '@/i18n/tr'
import { isCompact } from '@/theme/appearance'
import { Spacing, themedSheet } from '@/theme/tokens'
import { Panel } from '@/ui/Panel'
import { Tag } from '@/ui/Tag'
import { Text } from '@/ui/Text'
import { coreAbilityRule } from '@/w40k/datasheets/coreAbilities'
import { isSupport } from '@/w40k/lists/rules/attachment/attachClauses'
import { attachRoleOf, attachVerbFor } from '@/w40k/lists/rules/attachment/attachment'
import type { SectionProps } from './sheet'
import { firstMemberSheet, leadableUnitNames } from './sheet'

/**
 * Names the unit that the character is attached to. Only needed if that unit's datasheet isn't known: otherwise the
 * page shows both units together.
 */
export function LedUnitPanel({ sheet, hold }: SectionProps) {
  const { list, listUnit } = sheet
  // Both values are needed: bodyguard gives the name, led the upgrade and weapons. If either is
  // missing, nothing is drawn, not even the panel's frame.
  const { bodyguard, led } = firstMemberSheet(sheet)
  if (!bodyguard || !led) return null
  const name = tg(bodyguard.name)
  // The role can be worked out only from a list and its unit, so a sheet without them falls back
  // to 'Leading' as the title.
  return (
    <Panel
      title={list && listUnit ? attachVerbFor(attachRoleOf(list, listUnit)) : tr('Leading')}
      hold={hold}
      collapsible={isCompact()}
      defaultCollapsed={isCompact()}
      collapsedSummary={<Text variant="caption">{name}</Text>}
    >
      <Text variant="subheading">{name}</Text>
      {led.upgrade && (
        <Text variant="bodySm" tone="accent">
          {tr('Upgrade · {upgrade}', { upgrade: tgRule(led.upgrade) })}
        </Text>
      )}
      <Text variant="bodySm" tone="secondary">
        {led.weapons.map(tg).join(' · ')}
      </Text>
    </Panel>
  )
}

/** The units that the character may be attached to. */
export function CanLeadPanel({ sheet, hold }: SectionProps) {
  const names = leadableUnitNames(sheet)
  const { canLeadNote, members } = sheet.view
  // The first member alone decides the role, which serves both as the chip's label and to look up
  // its rule. With no members the result is 'Leader'.
  const role = members[0] && isSupport(members[0].unit) ? 'Support' : 'Leader'
  return (
    <Panel
      title={tr('Can lead')}
      hold={hold}
      collapsible={isCompact()}
      defaultCollapsed={isCompact()}
      collapsedSummary={<Text variant="caption">{trn(names.length, '{n} unit', '{n} units')}</Text>}
    >
      <View style={styles.names}>
        <KeywordChip accent label={role} entry={coreAbilityRule(role, sheet.edition)} />
        {names.map((name) => (
          <Tag key={name} label={tg(name)} />
        ))}
      </View>
      {canLeadNote && <RulesText text={canLeadNote} style={styles.note} />}
    </Panel>
  )
}

const styles = themedSheet(() => ({
  names: { flexDirection: 'row', flexWrap: 'wrap', gap: Spacing.one + 2 },
  note: { marginTop: Spacing.two },
}))
