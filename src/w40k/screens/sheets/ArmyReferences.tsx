import { useMemo } from 'react'
import { tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { Panel } from '@/ui/Panel'
import { Text } from '@/ui/Text'
import { type ResolvedDetachment, resolveDetachments } from '@/w40k/data/detachments'
import type { Stratagem } from '@/w40k/data/records'
import { armyRulesFor, rosterFaction } from '@/w40k/data/registry'
import { playRulesOf } from '@/w40k/lists/playRules'
import type { Roster } from '@/w40k/lists/records'
import { StratSection } from '../shared/StratagemCard'
import { RuleNames, RuleTexts } from './RuleTexts'
import { StratagemList } from './StratagemList'

// The fields of a list that decide which rules its whole army has.

type Army = Pick<Roster, 'edition' | 'gameType' | 'factionId' | 'detachmentNames'>

function useDetachments(roster: Army): ResolvedDetachment[] {
  const { detachmentNames } = roster
  const faction = rosterFaction(roster)
  return useMemo(() => resolveDetachments(faction, detachmentNames), [faction, detachmentNames])
}

interface DetachmentReferenceProps {
  roster: Army
  /** Shows only the names of the rules until the player unfolds the texts. */
  foldRules?: boolean
  stratagems?: boolean
}

export function DetachmentReference(props: DetachmentReferenceProps) {
  const { roster, foldRules = false, stratagems: listed = true } = props
  return useDetachments(roster)
    .filter(({ rules }) => listed || rules.length > 0)
    .map(({ name, rules, stratagems }) => (
      <Panel key={name} accent title={tg(name)}>
        {!rules.length && !stratagems.length && (
          <Text variant="bodySm" tone="muted">
            {tr('No rules text for this detachment in the app yet.')}
          </Text>
        )}
        {rules.length > 0 &&
          (foldRules ? (
            <StratSection
              title={tr('Rules · {rulesCount}', { rulesCount: rules.length })}
              defaultCollapsed
              summary={<RuleNames rules={rules} />}
            >
              <RuleTexts rules={rules} />
            </StratSection>
          ) : (
            <RuleTexts rules={rules} />
          ))}
        {listed && stratagems.length > 0 && <StratagemList stratagems={stratagems} gap={rules.length > 0} />}
      </Panel>
    ))
}

export function ArmyRuleReference({ roster }: { roster: Army }) {
  const rules = armyRulesFor(rosterFaction(roster), roster.detachmentNames).filter((rule) => !rule.musterOnly)
  if (!rules.length) return null
  return (
    <Panel
      accent
      collapsible
      defaultCollapsed
      title={tr('Army Rules')}
      collapsedSummary={<RuleNames rules={rules} />}
    >
      <RuleTexts rules={rules} />
    </Panel>
  )
}

export function CoreStratagemReference({ roster }: { roster: Army }) {
  return (
    <Panel accent collapsible defaultCollapsed title={tr('Core Stratagems')}>
      <Text variant="caption" tone="secondary">
        {tr('Every army can use these, whatever the faction or detachment.')}
      </Text>
      <StratagemList stratagems={playRulesOf(roster).coreStratagems} />
    </Panel>
  )
}

/** The stratagems of all detachments in one list, then the core ones. */
export function AllStratagemsReference({ roster }: { roster: Army }) {
  const detachments = useDetachments(roster)
  const core = playRulesOf(roster).coreStratagems
  const { stratagems, sources } = useMemo(() => {
    const holders = detachments.filter((detachment) => detachment.stratagems.length > 0)
    return {
      stratagems: holders.flatMap((holder) => holder.stratagems),
      sources: new Map<Stratagem, string>(
        holders.length > 1
          ? holders.flatMap((holder) => holder.stratagems.map((strat) => [strat, holder.name] as const))
          : [],
      ),
    }
  }, [detachments])
  const sourceOf = (strat: Stratagem) => {
    const name = sources.get(strat)
    return name && tg(name)
  }
  return (
    <Panel accent title={tr('Stratagems')}>
      {stratagems.length > 0 && (
        <StratagemList
          stratagems={stratagems}
          title={tr('Detachment Stratagems · {n}', { n: stratagems.length })}
          sourceOf={sourceOf}
        />
      )}
      <StratagemList
        stratagems={core}
        title={tr('Core Stratagems · {n}', { n: core.length })}
        defaultOpen={false}
        gap={stratagems.length > 0}
      />
    </Panel>
  )
}
