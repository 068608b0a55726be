/*
 * Turns the active gang into a new battle, or asks the player to found a gang when there is none.
 * The plan lives in a draft: the panels get parts of it and report changes through `change`, while
 * the gang itself is edited through `gangs`. The crew is worked out on each render from the plan
 * and the fighters that are ready now. Start Battle first lets a half-typed tactic be added, then
 * builds the battle, stores it and forgets the draft.
 */
import { useRouter } from 'expo-router'
import { useCallback, useState } from 'react'
import { View } from 'react-native'
import { DraftNotice } from '@/account/DraftNotice'
import { useDraft } from '@/account/useDraft'
import { newId } from '@/basics/ids'
import { toggled } from '@/basics/toggled'
import { TrackingPanel } from '@/battle/TrackingPanel'
import { cutText } from '@/i18n/cutText'
import { joinWithColon, tr, trn } from '@/i18n/tr'
import { RosterOrGangPicker } from '@/lists/RosterOrGangPicker'
import { singleTap } from '@/platform/doubleTap'
import { battleTracking } from '@/prefs/commonPrefs'
import { trackingToOffer } from '@/prefs/trackingMode'
import { usePref } from '@/prefs/usePref'
import { AccentButton } from '@/ui/AccentButton'
import { EmptyState } from '@/ui/EmptyState'
import { LinkButton } from '@/ui/LinkButton'
import { Panel } from '@/ui/Panel'
import { Pill } from '@/ui/Pill'
import { rowStyles } from '@/ui/rowStyles'
import { Screen } from '@/ui/Screen'
import { ScreenHeader } from '@/ui/ScreenHeader'
import { StepControl } from '@/ui/StepControl'
import { Text } from '@/ui/Text'
import { FieldsToSaveContext, useFieldsToSave } from '@/ui/typedText'
import { useFocusEffect } from '@/ui/useFocusEffect'
import { useStableCallback } from '@/ui/useStableCallback'
import { startBattle, THEIR_CREW_MAX } from '../../battle/startBattle'
import {
  addTactic,
  availableFighters,
  awayFighters,
  fighterName,
  hasMissedBattle,
  NAME_MAX,
  needsDoctor,
  setFighterState,
} from '../../lists/gang'
import { gangs, useNecromunda } from '../../lists/gangs'
import type { NecroFighter, NecroGang, NecroTactic } from '../../lists/records'
import { FieldWithAddButton } from '../FieldWithAddButton'
import { FighterChoice } from '../FighterParts'
import { OpponentFields } from '../OpponentFields'
import { UnfinishedBattles } from '../UnfinishedBattles'
import { awayFighterText, gangCaption } from '../words'

/** The choices that a player makes before a battle. */
export function BattleSetup() {
  const { items, gang } = useNecromunda((state) => ({ items: state.items, gang: state.active }))
  return (
    <Screen>
      <ScreenHeader showBack={false} title={tr('Battle')} overline={tr('Necromunda')} />
      <UnfinishedBattles />
      {gang ? <Setup items={items} gang={gang} /> : <NoGang />}
    </Screen>
  )
}

function NoGang() {
  const router = useRouter()
  return (
    <EmptyState accent title={tr('No Gang Yet')} text={tr('Found a gang first: its fighters make the crew.')}>
      <AccentButton
        fullWidth
        title={tr('Found a Gang')}
        onPress={() => router.navigate({ pathname: '/necromunda/gangs', params: { found: '1' } })}
      />
    </EmptyState>
  )
}

/**
 * Opponent count offered when the gang has no ready fighter to go by.
 */
const UNKNOWN_CREW = 5

interface SetupProps {
  items: readonly NecroGang[]
  /**
   * Setup is rendered only with an active gang, so this needs no null check further down.
   */
  gang: NecroGang
}

/**
 * The form's state as the draft keeps it. Ids may outlive what they point to, so crew and tactics
 * are filtered against the gang before use.
 */
interface Plan {
  /** Ids of the fighters that take part; `inHand` has the ids of the tactics. */
  crew: string[]
  inHand: string[]
  opponent: string
  scenario: string
  /**
   * Opponent count set by hand with the stepper. While it is undefined, the count follows the
   * crew.
   */
  stepped?: number
}

const UNPLANNED: Plan = { crew: [], inHand: [], opponent: '', scenario: '' }

function Setup({ items, gang }: SetupProps) {
  const [preferred, setPreferred] = usePref(battleTracking)
  // Worked out once, on mount. The choice stays local until the battle starts, so trying a mode
  // and leaving doesn't change the saved preference.
  const [tracking, setTracking] = useState(() => trackingToOffer(undefined, preferred))
  const draft = useDraft('necromunda battle', UNPLANNED)
  const { form: plan, change } = draft
  const { opponent, scenario, stepped } = plan
  const inHand = new Set(plan.inHand)
  // `useCallback` keeps this the same function between renders, so that the watch is renewed for
  // another gang id and not on every render.
  useFocusEffect(useCallback(() => gangs.watch(gang.id), [gang.id]))
  // The crew below is filtered from this list, so it keeps this order and not the order of taps.
  // With a, b and c ready and a plan of c, x, a, the crew is a, c.
  const ready = availableFighters(gang.fighters)
  // Leave out fighters that have left the gang or are no longer ready.
  const crew = ready.filter(({ id }) => plan.crew.includes(id)).map(({ id }) => id)
  // A stepped number wins, then the size of the crew, then the number of ready fighters, then the
  // fallback. With 7 ready and none chosen it is 7, with 4 chosen it is 4, and once stepped to 5
  // it stays 5 whatever the crew becomes. The `||` lets a length of 0 fall through, which `??`
  // wouldn't do.
  const theirs = stepped ?? (crew.length || ready.length || UNKNOWN_CREW)

  // Clears the crew and the tactics along with the switch, since both hold ids from the old gang.
  // Opponent, scenario and a stepped count are kept.
  const pick = (id: string) => {
    // Without this, tapping the gang already chosen would wipe the crew and tactics.
    if (id === gang.id) return
    gangs.setActive(id)
    change({ crew: [], inHand: [] })
  }
  // An opponent's name of nothing but spaces becomes the translated "Opponent". Tactics in hand
  // that the gang no longer has drop out in the filter, and a gang without a list of tactics
  // passes undefined.
  const begin = () => {
    setPreferred(tracking)
    gangs.setBattle(
      startBattle(gang, {
        id: newId('battle'),
        startedAt: new Date().toISOString(),
        crew,
        opponent: opponent.trim() || tr('Opponent'),
        scenario,
        tracking,
        theirCrew: theirs,
        tactics: gang.tactics?.filter(({ id }) => inHand.has(id)),
      }),
    )
    // Without this, the next setup would open with the choices made for this battle.
    draft.forget()
  }
  // `fields` reaches the tactics panel through the context, and `afterFields` wraps the start so
  // that text still in the panel's field is added first.
  const { fields, afterFields } = useFieldsToSave()
  // Starts the battle with the latest plan, including a tactic that was still being typed.
  const beginLatest = useStableCallback(begin)
  return (
    <>
      <DraftNotice of={draft} />
      <TrackingPanel
        tracking={tracking}
        captions={{
          automatic: tr(
            'Each round step by step, with your fighters’ skills, statuses and tactics brought up as they come into play.',
          ),
          manual: tr(
            'The crew, the round and the Bottle check, all a tap away, with no steps and no pop-ups.',
          ),
        }}
        onChange={setTracking}
      />
      {items.length > 1 && (
        <RosterOrGangPicker
          title={tr('Gang')}
          items={items}
          captionOf={gangCaption}
          chosen={gang}
          onChoose={pick}
        />
      )}
      <CrewPanel gang={gang} ready={ready} crew={crew} onChange={(ids) => change({ crew: ids })} />
      <Panel title={tr('Opponent')}>
        <View style={rowStyles.roomy}>
          <OpponentFields
            opponent={opponent}
            scenario={scenario}
            onOpponent={(text) => change({ opponent: cutText(text, NAME_MAX) })}
            onScenario={(text) => change({ scenario: cutText(text, NAME_MAX) })}
          >
            <View style={rowStyles.row}>
              <View style={rowStyles.name}>
                <Text>{tr('Their Fighters')}</Text>
                <Text variant="caption" tone="muted">
                  {tr('How many they bring: the tracker counts their activations from it.')}
                </Text>
              </View>
              <StepControl
                compact
                label={tr('Their Fighters')}
                value={theirs}
                onMinus={theirs > 1 ? () => change({ stepped: theirs - 1 }) : undefined}
                onPlus={theirs < THEIR_CREW_MAX ? () => change({ stepped: theirs + 1 }) : undefined}
              />
            </View>
          </OpponentFields>
        </View>
      </Panel>
      <FieldsToSaveContext value={fields}>
        <TacticsPanel
          gangId={gang.id}
          tactics={gang.tactics}
          inHand={inHand}
          onChange={(next) => change((now) => ({ ...now, inHand: [...next(new Set(now.inHand))] }))}
        />
      </FieldsToSaveContext>
      <AccentButton
        fullWidth
        title={tr('Start Battle')}
        disabled={!crew.length}
        onPress={singleTap(afterFields(beginLatest))}
      />
    </>
  )
}

interface CrewPanelProps {
  gang: NecroGang
  ready: readonly NecroFighter[]
  /** Ids of the fighters that take part. */
  crew: readonly string[]
  onChange: (crew: string[]) => void
}

function CrewPanel({ gang, ready, crew, onChange }: CrewPanelProps) {
  // `crew` is drawn from `ready` without repeats, so equal lengths mean that everyone is chosen.
  // With no fighter ready this is true as well (0 and 0), but the button that uses it needs at
  // least two.
  const all = crew.length === ready.length
  return (
    <Panel title={tr('Crew')} headerRight={trn(crew.length, '{n} chosen', '{n} chosen')}>
      <View style={rowStyles.column}>
        {!ready.length && (
          <Text tone="muted">
            {tr('No fighter is ready to fight: recruit some, or bring them back from Recovery.')}
          </Text>
        )}
        {ready.map((fighter) => (
          <FighterChoice
            key={fighter.id}
            fighter={fighter}
            chosen={crew.includes(fighter.id)}
            onPress={() => onChange([...toggled(new Set(crew), fighter.id)])}
          />
        ))}
        {ready.length > 1 && (
          <LinkButton
            small
            align="center"
            label={all ? tr('CLEAR') : tr('CHOOSE ALL')}
            onPress={singleTap(() => onChange(all ? [] : ready.map(({ id }) => id)))}
          />
        )}
        {awayFighters(gang.fighters).map((fighter) => (
          <Away key={fighter.id} gang={gang} fighter={fighter} />
        ))}
      </View>
    </Panel>
  )
}

/** A fighter that can't take part, with a button that makes it ready again. */
const Away = ({ gang, fighter }: { gang: NecroGang; fighter: NecroFighter }) => (
  <View style={rowStyles.row}>
    <View style={rowStyles.name}>
      <Text numberOfLines={1}>{fighterName(fighter)}</Text>
      <Text variant="caption" tone={needsDoctor(fighter) ? 'danger' : 'muted'}>
        {awayFighterText(fighter)}
      </Text>
      {hasMissedBattle(gang, fighter) && (
        <Text variant="caption">{tr('A battle has been logged since.')}</Text>
      )}
    </View>
    <AccentButton
      size="sm"
      variant="outline"
      title={tr('Bring Back')}
      accessibilityLabel={joinWithColon(tr('Bring Back'), fighterName(fighter))}
      onPress={singleTap(() =>
        gangs.edit(gang.id, (now) => setFighterState(now, fighter.id, 'ready', new Date().toISOString())),
      )}
    />
  </View>
)

interface TacticsPanelProps {
  gangId: string
  tactics?: readonly NecroTactic[]
  inHand: ReadonlySet<string>
  /**
   * Takes a function of the latest set, not a finished set, so that two changes made before the
   * next render both count.
   */
  onChange: (change: (inHand: ReadonlySet<string>) => ReadonlySet<string>) => void
}

function TacticsPanel({ gangId, tactics = [], inHand, onChange }: TacticsPanelProps) {
  // Counts through the gang's tactics, so leftover ids aren't counted: tactics a and b with a and
  // x in hand give 1. At 0 the header shows nothing.
  const n = tactics.filter(({ id }) => inHand.has(id)).length
  // Saves the tactic to the gang and puts it in hand at once. The id is made before both steps,
  // because the gang and the plan must refer to the tactic by the same one.
  const add = (name: string) => {
    const id = newId('tac')
    gangs.edit(gangId, (gang) => addTactic(gang, id, name))
    onChange((now) => new Set([...now, id]))
  }
  return (
    <Panel title={tr('Gang Tactics')} headerRight={n > 0 && trn(n, '{n} in hand', '{n} in hand')}>
      <View style={rowStyles.roomy}>
        {tactics.length ? (
          <View style={rowStyles.pills}>
            {tactics.map(({ id, name }) => (
              <Pill
                key={id}
                label={name}
                on={inHand.has(id)}
                onPress={() => onChange((now) => toggled(now, id))}
              />
            ))}
          </View>
        ) : (
          <Text variant="caption" tone="muted">
            {tr('The tactics your gang can use, by name: those in hand come up as each round begins.')}
          </Text>
        )}
        <FieldWithAddButton label={tr('Gang Tactics')} placeholder={tr('Add a tactic')} onAdd={add} />
      </View>
    </Panel>
  )
}
