import { useRouter } from 'expo-router'
import { useState } from 'react'
import { View } from 'react-native'
import { DraftNotice } from '@/account/DraftNotice'
import { useDraft } from '@/account/useDraft'
import { newId } from '@/basics/ids'
import { TrackingPanel } from '@/battle/TrackingPanel'
import { tr } from '@/i18n/tr'
import { RosterOrGangPicker } from '@/lists/RosterOrGangPicker'
import { battleTracking } from '@/prefs/commonPrefs'
import { trackingForSession, trackingToOffer } from '@/prefs/trackingMode'
import { usePref } from '@/prefs/usePref'
import { AccentButton } from '@/ui/AccentButton'
import { EmptyState } from '@/ui/EmptyState'
import { Panel } from '@/ui/Panel'
import { rowStyles } from '@/ui/rowStyles'
import { Screen } from '@/ui/Screen'
import { ScreenHeader } from '@/ui/ScreenHeader'
import { StepControl } from '@/ui/StepControl'
import { Text } from '@/ui/Text'
import { ENEMIES_MAX } from '../../battle/firefight'
import { startBattle, usualEnemyCounts } from '../../battle/startBattle'
import { archetypesOf, ktTeamRules, selectionRules } from '../../data/rules'
import { ktTeam } from '../../data/teams'
import type { KTRoster } from '../../lists/records'
import { rosters, useKillTeam } from '../../lists/rosters'
import {
  ArchetypePills,
  type KTMission,
  MissionPanel,
  type Opponent,
  OpponentPanel,
  opponentName,
} from '../GameParts'
import { UnfinishedBattles } from '../UnfinishedBattles'
import { rosterCaption } from '../words'
import { type ChangeChoices, PreBattlePicks, type RuleChoices } from './PreBattlePicks'
import { UnscoredEnemiesRow } from './UnscoredEnemiesRow'

/** The choices that a player makes before a battle. */
export function BattleSetup() {
  const { items, active } = useKillTeam((state) => ({ items: state.items, active: state.active }))
  const usable = items.filter(({ ops }) => ops.length > 0)
  const roster = usable.find(({ id }) => id === active?.id) ?? usable[0]
  return (
    <Screen>
      <ScreenHeader showBack={false} title={tr('Battle')} overline={tr('Kill Team')} />
      <UnfinishedBattles />
      {roster ? <Setup usable={usable} roster={roster} /> : <NoRoster />}
    </Screen>
  )
}

function NoRoster() {
  const router = useRouter()
  return (
    <EmptyState
      accent
      title={tr('No Roster Yet')}
      text={tr('Build a roster with its operatives first: they are the ones Quorvel tracks.')}
    >
      <AccentButton
        fullWidth
        title={tr('Build a Roster')}
        onPress={() => router.navigate({ pathname: '/killteam/rosters', params: { pick: '1' } })}
      />
    </EmptyState>
  )
}

interface ChangedChoices {
  /** The id and picks of the roster for which the player made these choices. */
  source: string
  choices: RuleChoices
}

interface Plan {
  opponent: Opponent
  mission: KTMission
  stepped?: number
  steppedOthers?: number
  archetype?: string
  made?: ChangedChoices
}

const EMPTY_PLAN: Plan = { opponent: { name: '' }, mission: {} }

/** The rule options for the battle, and a function that changes them. They start as the roster's own options. */
function choicesIn(
  { id, choices: own = {} }: KTRoster,
  { made }: Plan,
  onMake: (next: (plan: Plan) => ChangedChoices) => void,
): [RuleChoices, ChangeChoices] {
  const source = JSON.stringify([id, own])
  const present = (now: ChangedChoices | undefined) => (now?.source === source ? now.choices : own)
  return [present(made), (change) => onMake((plan) => ({ source, choices: change(present(plan.made)) }))]
}

interface SetupProps {
  usable: readonly KTRoster[]
  roster: KTRoster
}

function Setup({ usable, roster }: SetupProps) {
  const [preferred, setPreferred] = usePref(battleTracking)
  const [tracking, setTracking] = useState(() => trackingToOffer(undefined, preferred))
  const draft = useDraft('killteam battle', EMPTY_PLAN)
  const { form: plan, change } = draft
  const { opponent, mission, stepped, steppedOthers, archetype } = plan
  const [choices, setChoices] = choicesIn(roster, plan, (next) =>
    change((now) => ({ ...now, made: next(now) })),
  )
  const team = ktTeam(roster.teamId)
  const rules = ktTeamRules(roster.teamId)
  const usual = usualEnemyCounts(opponent.teamId, roster.ops.length)
  const enemies = stepped ?? usual.enemyStart
  const others = steppedOthers ?? usual.enemyOthers

  const changeOpponent = (next: Opponent) =>
    change({ opponent: next, ...(next.teamId !== opponent.teamId && { steppedOthers: undefined }) })

  const begin = () => {
    if (!team) return
    setPreferred(tracking)
    rosters.setBattle(
      startBattle(roster, team, {
        id: newId('battle'),
        startedAt: new Date().toISOString(),
        tracking: trackingForSession(tracking),
        opponent: opponentName(opponent),
        opponentTeamId: opponent.teamId,
        enemyStart: enemies,
        enemyOthers: others,
        ...mission,
        tacArchetype: archetypesOf(rules).find((id) => id === archetype),
        choices,
        rules,
      }),
    )
    draft.forget()
  }
  return (
    <>
      <DraftNotice of={draft} />
      <TrackingPanel
        tracking={tracking}
        captions={{
          automatic: tr(
            'Each turning point step by step, with your kill team’s rules, ploys and abilities brought up as they come into play.',
          ),
          manual: tr(
            'The scoreboard, the operatives and the ploys, all a tap away, with no steps and no pop-ups.',
          ),
        }}
        onChange={setTracking}
      />
      <RosterOrGangPicker
        title={tr('Roster')}
        items={usable}
        captionOf={rosterCaption}
        chosen={roster}
        onChoose={rosters.setActive}
      />
      <OpponentPanel opponent={opponent} onChange={changeOpponent}>
        <View style={rowStyles.row}>
          <View style={rowStyles.name}>
            <Text>{tr('Their Operatives')}</Text>
            <Text variant="caption" tone="muted">
              {tr('How many they start with: the kill op counts from it.')}
            </Text>
          </View>
          <StepControl
            compact
            label={tr('Their Operatives')}
            value={enemies}
            onMinus={enemies > 1 ? () => change({ stepped: enemies - 1 }) : undefined}
            onPlus={enemies < ENEMIES_MAX ? () => change({ stepped: enemies + 1 }) : undefined}
          />
        </View>
        <UnscoredEnemiesRow
          teamId={opponent.teamId}
          value={others}
          onMinus={others > 0 ? () => change({ steppedOthers: others - 1 }) : undefined}
          onPlus={others < ENEMIES_MAX ? () => change({ steppedOthers: others + 1 }) : undefined}
        />
      </OpponentPanel>
      <MissionPanel mission={mission} onChange={(next) => change({ mission: next })}>
        <ArchetypePills rules={rules} chosen={archetype} onChoose={(id) => change({ archetype: id })} />
        <Text variant="caption" tone="muted">
          {tr(
            'Each op scores 6 at most; the crit op and your tac op score as their cards say, and you enter them as you go.',
          )}
        </Text>
      </MissionPanel>
      {selectionRules(rules).length > 0 && (
        <Panel title={tr('Before the Battle')}>
          <PreBattlePicks rules={rules} choices={choices} onChange={setChoices} />
        </Panel>
      )}
      <AccentButton fullWidth title={tr('Start Battle')} onPress={begin} />
    </>
  )
}
