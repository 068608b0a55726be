/*
 * Draws the unit's keywords as chips and, in a second panel, the rules in play as tags.
 * KeywordPanel compares each member's own keywords with the destroyed marks, and fades a keyword
 * once all who carried it are gone. Keywords that only some models or members have also get a line
 * of text that names them. The small components below the panel just lay out what it has decided.
 */
import type { ReactNode } from 'react'
import { View } from 'react-native'
import { KeywordChip } from '@/datasheets/KeywordChip'
import { tg, tgRule } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { Palette, Spacing, themedSheet } from '@/theme/tokens'
import { Panel } from '@/ui/Panel'
import { Tag } from '@/ui/Tag'
import { Text } from '@/ui/Text'
import type { UnitViewMember } from '@/w40k/datasheets/derived/records'
import { Faded, useDestroyedMembers } from './destroyedMembers'
import type { SectionProps } from './sheet'
import { ruleRefs } from './sheet'

export function KeywordPanel({ sheet, hold }: SectionProps) {
  const { view } = sheet
  const isDestroyed = useDestroyedMembers(sheet)
  /** Whether all members with the keyword have been destroyed. */
  const gone = (keyword: string, ofMember: (member: UnitViewMember) => readonly string[]) => {
    // Collects the indexes of the members with the keyword, since isDestroyed works by index.
    // flatMap drops the empty arrays: if members 0 and 2 of three carry it, the result is [0, 2].
    const carriers = view.members.flatMap((member, at) => (ofMember(member).includes(keyword) ? at : []))
    // The length check is needed because every() is true for an empty array. Without it, a keyword
    // that stands on no member would be faded from the start.
    return carriers.length > 0 && carriers.every(isDestroyed)
  }
  // Extra keywords are looked up in unit.keywords too, so one that no member lists there stays
  // unfaded.
  const isGone = (keyword: string) => gone(keyword, ({ unit }) => unit.keywords)
  const { shownKeywords, shownExtraKeywords, factionKeywords, factionGranted } = view
  // The addition is done before the comparison. The result decides whether the first row of chips
  // is drawn, and whether the faction heading needs space above it.
  const own = shownKeywords.length + shownExtraKeywords.length > 0
  return (
    <Panel title={tr('Keywords')} hold={hold}>
      {own && (
        <Chips>
          {shownKeywords.map((keyword) => (
            <Keyword key={keyword} keyword={keyword} gone={isGone(keyword)} />
          ))}
          {shownExtraKeywords.map((keyword) => (
            <Keyword key={keyword} keyword={keyword} gained gone={isGone(keyword)} />
          ))}
        </Chips>
      )}
      {view.modelKeywords.map(({ keyword, models }) => (
        <KeywordCarriers key={keyword} keyword={keyword} names={models} />
      ))}
      {factionKeywords.length > 0 && (
        <>
          <Text variant="label" tone="muted" style={[styles.heading, own && styles.apart]}>
            {tr('Faction Keywords')}
          </Text>
          <Chips>
            {factionKeywords.map((keyword) => (
              <Keyword
                key={keyword}
                keyword={keyword}
                gained={factionGranted.includes(keyword)}
                gone={gone(keyword, ({ factionKeywords: own }) => own)}
              />
            ))}
          </Chips>
          {view.factionKeywordMembers.map(({ keyword, members }) => (
            <KeywordCarriers key={keyword} keyword={keyword} names={members} />
          ))}
        </>
      )}
    </Panel>
  )
}

const Chips = ({ children }: { children: ReactNode }) => <View style={styles.chips}>{children}</View>

/**
 * The colour test uses the untranslated keyword, so it holds in any display language but needs the
 * exact spelling 'Summoned', capital included.
 */
function Keyword({ keyword, gained, gone }: { keyword: string; gained?: boolean; gone: boolean }) {
  return (
    <Faded when={gone}>
      <KeywordChip
        label={keyword}
        accent={gained}
        color={keyword === 'Summoned' ? Palette.summoned : undefined}
      />
    </Faded>
  )
}

/** Tells who carries a keyword that not everyone in the unit has. */
function KeywordCarriers({ keyword, names }: { keyword: string; names: readonly string[] }) {
  return (
    <Text variant="caption" tone="secondary" style={styles.some}>
      {tr('{keyword}: {join} only', { keyword: tg(keyword), join: names.map(tg).join(', ') })}
    </Text>
  )
}

/**
 * Each rule is also its React key, so ruleRefs must not return the same rule twice.
 */
export function RulesInPlayPanel({ sheet, hold }: SectionProps) {
  return (
    <Panel title={tr('Rules in play')} hold={hold}>
      <Chips>
        {ruleRefs(sheet).map((rule) => (
          <Tag key={rule} accent label={tgRule(rule)} />
        ))}
      </Chips>
    </Panel>
  )
}

const styles = themedSheet(() => ({
  chips: { flexDirection: 'row', flexWrap: 'wrap', gap: Spacing.one + 2 },
  some: { marginTop: Spacing.two },
  heading: { marginBottom: Spacing.two },
  apart: { marginTop: Spacing.three },
}))
