import { type ReactNode, useState } from 'react'
import { View } from 'react-native'
import { KeywordChip } from '@/datasheets/KeywordChip'
import { RulesText } from '@/datasheets/RulesText'
import { tg, tgRule } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { Spacing, themedSheet } from '@/theme/tokens'
import { Labelled } from '@/ui/Labelled'
import { Tag } from '@/ui/Tag'
import { Text } from '@/ui/Text'
import type { AbilityRow } from '@/w40k/datasheets/derived/records'
import { unitStatusInList } from '@/w40k/lists/rules/unitStatusInList'
import { foldsRule, RuleFold } from '../shared/RuleFold'
import { StatBlocks } from '../unit/ProfilePanel'
import { datasheetInList } from './entry/sheet'
import type { UnitPartProps } from './unitPartProps'

// Parts of the editor's unit panel that show the unit's datasheet.

export function ProfilePart({ roster, unit }: UnitPartProps) {
  const sheet = datasheetInList(roster, unit)
  return sheet?.member.state.statBlocks.length ? <StatBlocks member={sheet.member} /> : null
}

/** Abilities and keywords that the unit gets from the characters attached to it. */
export function GrantedByLeaderPart({ roster, unit }: UnitPartProps) {
  const { grantedAbilities = [], grantedKeywords = [] } = datasheetInList(roster, unit) ?? {}
  if (!grantedAbilities.length && !grantedKeywords.length) return null
  const limits = { melee: tr(' · melee only'), ranged: tr(' · ranged only') }
  return (
    <Labelled label={tr('Granted By Your Leader')}>
      {grantedAbilities.map(({ ability, source, from }) => (
        <Grant key={`${ability}|${source}`} name={tgRule(ability).toUpperCase()} from={[source, from]} />
      ))}
      {grantedKeywords.map(({ keyword, kind, source, from }) => (
        <Grant
          key={`${keyword}|${kind}|${source}`}
          name={`[${tg(keyword).toUpperCase()}]`}
          from={[source, from]}
          limit={kind && limits[kind]}
        />
      ))}
    </Labelled>
  )
}

function Grant({ name, from, limit = '' }: { name: string; from: string[]; limit?: string }) {
  return (
    <View>
      <Text variant="label" tone="accent">
        {name}
      </Text>
      <Text variant="caption" tone="muted">
        {from.map(tg).join(' · ') + limit}
      </Text>
    </View>
  )
}

export function AbilitiesPart({ roster, unit }: UnitPartProps) {
  const { abilities = [] } = datasheetInList(roster, unit) ?? {}
  if (!abilities.length) return null
  return (
    <Labelled label={tr('Abilities')}>
      {abilities.map((row) => (
        <Ability key={row.key} row={row} />
      ))}
    </Labelled>
  )
}

function Ability({ row: { name, tag, description } }: { row: AbilityRow }) {
  const [open, setOpen] = useState(false)
  return (
    <View style={styles.ability}>
      <View style={styles.head}>
        <Text variant="subheading" numberOfLines={2} style={styles.name}>
          {tgRule(name)}
        </Text>
        {tag && <Tag small label={tg(tag)} />}
      </View>
      {description && foldsRule(tag) ? (
        <RuleFold text={description} open={open} onToggle={() => setOpen(!open)} />
      ) : null}
      {description && !foldsRule(tag) ? <RulesText text={description} /> : null}
    </View>
  )
}

export function KeywordsPart({ roster, unit }: UnitPartProps) {
  const sheet = datasheetInList(roster, unit)
  if (!sheet) return null
  const { keywords, factionKeywords, attachedKeywords } = sheet
  return (
    <>
      <Keywords label={tr('Keywords')} keywords={keywords}>
        {unitStatusInList(roster, unit).modelKeywords.map(({ keyword, models }) => (
          <Text key={keyword} variant="caption" tone="secondary">
            {tr('{keyword}: {join} only', { keyword: tg(keyword), join: models.map(tg).join(', ') })}
          </Text>
        ))}
      </Keywords>
      <Keywords label={tr('Faction Keywords')} keywords={factionKeywords} />
      <Keywords label={tr('Attached Unit Keywords')} keywords={attachedKeywords} />
    </>
  )
}

interface KeywordsProps {
  label: string
  keywords: readonly string[]
  children?: ReactNode
}

function Keywords({ label, keywords, children }: KeywordsProps) {
  if (!keywords.length) return null
  return (
    <Labelled label={label}>
      <View style={styles.chips}>
        {keywords.map((keyword) => (
          <KeywordChip key={keyword} label={keyword} />
        ))}
      </View>
      {children}
    </Labelled>
  )
}

const styles = themedSheet(() => ({
  ability: { gap: 2 },
  head: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: Spacing.two },
  name: { flexShrink: 1 },
  chips: { flexDirection: 'row', flexWrap: 'wrap', gap: Spacing.one + 2 },
}))
