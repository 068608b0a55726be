/*
 * Brings together what the phone already knows (route parameters, setup draft, saved rosters) and
 * the state received over the live link, and lays them out as one page. The first group decides
 * the seat and the player's army, which go into useWatchedBattle; that hook returns the received
 * state, the current position and the request functions. The player's army and the partner's then
 * form one force, from which the playable actions are worked out for the panel. The same actions
 * go back into settleAsks, so that a request is dropped once its use shows up in the received
 * state.
 */
import { useLocalSearchParams } from 'expo-router'
import { useMemo, useState } from 'react'
import { View } from 'react-native'
import { useAuth } from '@/account/AuthProvider'
import { tr } from '@/i18n/tr'
import { Palette, Spacing, themedSheet } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { Icon } from '@/ui/Icon'
import { Panel } from '@/ui/Panel'
import { usePageEffect } from '@/ui/pageOpening'
import { Screen } from '@/ui/Screen'
import { ScreenHeader, useGoBack } from '@/ui/ScreenHeader'
import { Text } from '@/ui/Text'
import { useWayToPage } from '@/ui/wayTo'
import { useBattles } from '@/w40k/battle/BattlesProvider'
import type { LiveState } from '@/w40k/battle/link/messages'
import { asRoomTeam } from '@/w40k/battle/link/readers'
import { playedArmy, stratagemsAndAbilities, type WatchedBattle } from '@/w40k/battle/room/watching'
import { armyFromShared, buildForce } from '@/w40k/battle/rules/forces'
import { crusadeSetupFor } from '@/w40k/battle/rules/formats/crusade'
import { teamLabel } from '@/w40k/battle/rules/formats/teams'
import { phaseLabel } from '@/w40k/battle/rules/rows/phaseTexts'
import { getSetupDraft, onSetupDraftLoaded, type SetupDraft } from '@/w40k/battle/store/setupDraft'
import type { SharedArmy } from '@/w40k/lists/armyRecord'
import { useRosters } from '@/w40k/lists/RostersProvider'
import { rosterToShared } from '@/w40k/sharing/sharedArmy'
import { DoublesPairCard } from './DoublesPairCard'
import { UsableActionsPanel } from './UsableActionsPanel'
import { useWatchedBattle } from './useWatchedBattle'

/**
 * An empty display name also gives way to the army's own name, because this uses || and not ??.
 */
const nameOf = (army: SharedArmy | undefined) => army?.displayName || army?.name

/** The player's choices from battle setup. Null until they have been loaded. */
function useDraftAtOpening(): SetupDraft | null {
  // Passed as a function, so the draft is read during the first render only; later changes arrive
  // through the effect below.
  const [draft, setDraft] = useState(getSetupDraft)
  usePageEffect(() => {
    // Reads once more straight away, because the draft may have finished loading between the first
    // render and this effect. Without that, a load in the gap would leave the page on null.
    const read = () => setDraft(getSetupDraft())
    read()
    return onSetupDraftLoaded(read)
  }, [])
  return draft
}

/** A doubles battle on the phone of the player who doesn't track it. */
export function BattleWatchScreen() {
  const goBack = useGoBack('/battle/start')
  const wayTo = useWayToPage()
  const { code, team } = useLocalSearchParams<{ code?: string; team?: string }>()
  const draft = useDraftAtOpening()
  // The route decides first, then the draft. Until the draft has loaded, a route without a valid
  // team gives 'host', so the seat can change after the first render.
  const seat = asRoomTeam(team) ?? draft?.myRoomTeam ?? 'host'
  const myName = useAuth().profile?.displayName
  // The army kept in the draft belongs to one room. For another code it is ignored, so that an
  // earlier battle's army isn't shown here.
  const played = draft?.watched?.room === code ? draft?.watched?.army : undefined
  // The list played in this battle goes before the one now chosen in setup, which may have changed
  // since.
  const listId = played?.listId ?? draft?.army?.id
  const list = useRosters(({ getRoster }) => (listId ? getRoster(listId) : undefined))
  const isCrusade = useRosters(({ getRoster }) => crusadeSetupFor(list, getRoster) !== undefined)
  // The saved list wins over the kept copy, so later edits to it are picked up. The copy is used
  // if the list isn't found on this phone. The memo keeps the object the same between renders, as
  // the hook below has effects that depend on it.
  const mine = useMemo(() => (list ? rosterToShared(list, myName) : played), [list, myName, played])
  const { watched, position, link, isAsked, ask, settleAsks } = useWatchedBattle(
    code,
    seat,
    nameOf(mine),
    mine,
  )
  // Fixed when the page mounts. ISO strings in UTC sort in order of time, so they can be compared
  // as plain text below.
  const [openedAt] = useState(() => new Date().toISOString())
  // Records made since the battle's last entry count even if they are older than the page: the player may have reloaded
  // it after logging the battle.
  const lastEntryAt = (watched.mine ?? watched.theirs)?.log.at(-1)?.at ?? openedAt
  // Only records of the same list count. Example: the last entry is from 20:00, the battle was
  // logged at 20:05 and the page was reopened at 20:10. The first comparison fails, but the second
  // one matches, so the prompt stays hidden.
  const isLogged = useBattles(({ battles }) =>
    battles.some(
      ({ rosterId, createdAt }) => rosterId === listId && (createdAt > openedAt || createdAt > lastEntryAt),
    ),
  )
  const { armies } = watched
  // The order of this array matters: the partner is taken off the front and the rest are the
  // opponents. Missing armies stay in it as undefined, so the others keep their places.
  const [partner, ...theirs] = useMemo(() => {
    const { myPartnerArmy, opponentArmy, opponentPartnerArmy } = draft ?? {}
    return [myPartnerArmy, opponentArmy, opponentPartnerArmy].map((army) => army && playedArmy(army, armies))
  }, [draft, armies])
  // Without the player's own army there is no force and so nothing to play; a missing partner
  // still leaves a force.
  const force = useMemo(() => {
    const mate = partner && armyFromShared(partner, nameOf(partner) ?? tr('Teammate'))
    return mine && buildForce(armyFromShared(mine, nameOf(mine) ?? tr('You')), mate)
  }, [mine, partner])
  const state = watched.mine
  // Stays empty until force, state and position are all known. The memo matters for the effect
  // below, which would otherwise run after every render with a new array.
  const plays = useMemo(
    () => (force && state && position ? stratagemsAndAbilities(force, state, position) : []),
    [force, state, position],
  )
  usePageEffect(() => settleAsks(plays), [settleAsks, plays])
  // flatMap drops the undefined entries, because an empty array adds nothing to the result.
  const pair = (...armies: (SharedArmy | undefined)[]) => armies.flatMap((army) => army ?? [])
  const [ours, opposing] = [pair(mine, partner), pair(...theirs)]
  // Names the players of one side; their names come with their armies. If this phone doesn't know the armies, it uses
  // the name that the tracking phone has sent.
  const labelOf = (armies: SharedArmy[], state: LiveState | undefined, fallback: string) =>
    teamLabel(armies.map(nameOf), state?.setup?.name ?? fallback)
  // The request panel needs a state and a position and goes away when the battle ends. The prompt
  // to log the battle appears only then, and only for a Crusade list without a matching record.
  return (
    <Screen>
      <ScreenHeader title={tr('Your Seat')} onBack={goBack} />
      <Panel accent>
        <View style={styles.status}>
          <Icon
            name={link.trackers > 1 ? 'check' : 'spark'}
            size={18}
            color={link.trackers > 1 ? Palette.success : Palette.warning}
          />
          <Text style={styles.text}>{statusText(watched, link)}</Text>
        </View>
        {position ? (
          <Text variant="heading">
            {tr('Round {round} · {phase}', { round: position.round, phase: phaseLabel(position.phase) })}
          </Text>
        ) : (
          <Text variant="caption" tone="secondary">
            {tr('Scores update as soon as either player records them.')}
          </Text>
        )}
        {watched.ended && isCrusade && !isLogged && (
          <View style={styles.log}>
            <Text tone="secondary">{tr('To settle it in your Crusade, log this battle yourself.')}</Text>
            <AccentButton fullWidth title={tr('Log Battle')} {...wayTo('/battle/new')} />
          </View>
        )}
      </Panel>
      <DoublesPairCard
        side="me"
        title={tr('Your pair: {pairLabel}', { pairLabel: labelOf(ours, state, tr('you')) })}
        state={state}
        armies={ours}
        ownListId={list?.id}
      />
      {state && position && !watched.ended && (
        <UsableActionsPanel
          plays={plays}
          position={position}
          cp={state.me.cp}
          isAsked={isAsked}
          onAsk={ask}
        />
      )}
      <DoublesPairCard
        side="opponent"
        title={tr('Their pair: {oppPair}', { oppPair: labelOf(opposing, watched.theirs, tr('them')) })}
        state={watched.theirs}
        armies={opposing}
      />
      <AccentButton fullWidth variant="outline" title={tr('Back to Setup')} onPress={goBack} />
    </Screen>
  )
}

/**
 * The order of the checks matters. The end of a battle sets ended and isSolo together, so isSolo
 * must be tested first or its more exact text would never appear.
 */
function statusText(
  { ended, isSolo }: WatchedBattle,
  { trackers, channelUp }: { trackers: number; channelUp: boolean },
): string {
  if (isSolo) return tr('The live link has ended. This is where the battle stood.')
  if (ended) return tr('The battle has ended.')
  if (trackers > 1) return tr('Linked to both trackers.')
  if (trackers) return tr('One tracker connected. Waiting for the other.')
  // No tracker is connected at this point; channelUp tells waiting for one apart from still
  // opening the channel.
  return channelUp ? tr('Waiting for the trackers…') : tr('Connecting…')
}

const styles = themedSheet(() => ({
  status: { flexDirection: 'row', alignItems: 'center', gap: Spacing.two },
  text: { flex: 1 },
  log: { gap: Spacing.two, marginTop: Spacing.two },
}))
