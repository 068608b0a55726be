/*
 * Runs the pairing of two teams in a match, in which both sides make choices step by step until
 * games exist. The choices are stored as bids, and everything on screen is derived from them:
 * which step is next, who has to choose and which games are settled. A choice is sent to the
 * service and the bids are then loaded again; a live subscription does the same when others
 * choose. Once the match has games, all that remains is a button for those who run the event to
 * start over, and only while nothing has been played.
 */
import { useState } from 'react'
import { View } from 'react-native'
import { useQuery } from '@/community/useQuery'
import type { TeamMatch } from '@/events/records'
import {
  type RitualBid,
  type RitualState,
  type RitualStep,
  ritualModules,
  ritualState,
  TERRAIN_LAYOUTS,
  validateBid,
} from '@/events/ritual'
import { subscribeRitual } from '@/events/service/live'
import {
  clearRitual,
  clearRitualStep,
  deleteMatchGames,
  fetchRitualBids,
  placeRitualBid,
} from '@/events/service/rounds'
import { bySeat, captainOf } from '@/events/teams'
import { tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { Factions } from '@/theme/factionThemes'
import { Spacing, themedSheet } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { Chip } from '@/ui/Chip'
import { confirm } from '@/ui/confirm'
import { Labelled } from '@/ui/Labelled'
import { Notice } from '@/ui/Notice'
import { usePageEffect } from '@/ui/pageOpening'
import { rowStyles } from '@/ui/rowStyles'
import { Text } from '@/ui/Text'
import { useEvent, useEventAction } from './EventProvider'

/**
 * The sides are fixed by the match record, so a side's team id is looked up through it wherever
 * bids or players are compared.
 */
type Side = 't1' | 't2'
const SIDES = ['t1', 't2'] as const
const otherSide = (side: Side): Side => (side === 't1' ? 't2' : 't1')

interface PairingProps {
  match: TeamMatch
}

/** Lets the captains of two teams pair their players, choice by choice, until the match has its games. */
export function TeamPairing({ match }: PairingProps) {
  const { event, pairings, runs } = useEvent()
  const { id, t2, result, organizerRuled, t1Report, t2Report } = match
  const games = pairings.filter(({ matchId }) => matchId === id)
  // A result counts as agreed if the organizer has set it or both captains have reported. A result
  // without either still lets the pairing go on.
  const isAgreed = result !== undefined && (organizerRuled || (t1Report && t2Report))
  // Nothing is shown outside active team events, for a match without a second team, or after an
  // agreed result.
  if (event.kind !== 'teams' || event.status !== 'active' || t2 === null || isAgreed) return null
  if (!games.length) return <OpenPairing match={match} />
  // One result or one dispute is enough to count as played. From then on the games can't be
  // cleared here.
  const isPlayed = result || games.some((game) => game.result || game.disputed)
  return runs && !isPlayed ? <PairAgainButton match={match} /> : null
}

/**
 * The early returns below all come after the hooks, which have to run in the same order on every
 * render.
 */
function OpenPairing({ match: { id, round, t1, t2, result }, match }: PairingProps) {
  const { players, pairings, teams, userId, runs, me } = useEvent()
  const { busy, problem, run } = useEventAction()
  const { data: bids, error, reload } = useQuery(id, () => fetchRitualBids(id))
  // When the subscription reports a change, the bids are loaded again, so the other captain's
  // choice appears without any action by the reader.
  usePageEffect(() => subscribeRitual(id, reload), [id, reload])
  // Set by the button below, for a match that already has a result but no bids. As soon as there
  // is a bid, the pairing shows without it.
  const [goesOn, setGoesOn] = useState(false)

  // TeamPairing shows this component only if t2 isn't null.
  const sides = { t1, t2: t2! }
  const team = (side: Side) => teams.find((each) => each.id === sides[side])
  const nameOfTeam = (side: Side) => team(side)?.name ?? tr('n/a')
  /** The people who run the event choose for a team that has no captain, or whose captain has no account. */
  const mayChoose = (side: Side) => {
    // A captain with an account is the only one who may choose for the team, so even those who run
    // the event can't step in for them.
    const captain = captainOf(team(side), players)
    return captain?.userId ? captain.userId === userId : runs
  }
  // The match already has a result, so the pairing may not be needed. Show only a button to start it.
  if (result && !goesOn && !bids?.length)
    return bids && SIDES.some(mayChoose) ? (
      <AccentButton
        fullWidth
        variant="ghost"
        title={tr('Pair the Players')}
        onPress={() => setGoesOn(true)}
      />
    ) : null
  /** A player who came from another team may already have a game in this round. */
  const isPaired = (player: string) =>
    pairings.some((game) => game.round === round && (game.p1 === player || game.p2 === player))
  // The filter returns a new array, so sorting it leaves the shared list of players untouched. The
  // order by seat goes into the ritual's state.
  const membersOf = (side: Side) =>
    players
      .filter(({ id, teamId, dropped }) => teamId === sides[side] && !dropped && !isPaired(id))
      .sort(bySeat)
      .map((member) => member.id)
  const members = { t1: membersOf('t1'), t2: membersOf('t2') }
  // Both teams must have the same number of free players, and there must be a split into modules
  // for that number. A player who drops out before the games exist changes the size and can bring
  // up this message.
  const teamSize = members.t1.length
  if (teamSize !== members.t2.length || !ritualModules(teamSize).length)
    return (
      <Text variant="caption" tone="warning">
        {tr('The captains can pair once both teams have the same number of players, from 3 to 8.')}
      </Text>
    )
  // Without bids the next step can't be known. This shows the error if loading failed.
  if (!bids) return <Notice tone="warning" text={error} />

  // The state is computed on each render from members and bids and isn't stored anywhere, so a
  // fresh load of the bids is all it takes to move on.
  const state = ritualState({ teamSize, teams: sides, members, bids, round })
  const { step, moduleIndex, awaiting } = state
  const awaited = SIDES.filter((side) => awaiting[side])
  // The sides for which this reader may choose now. Someone who runs the event can get both at
  // once, if neither team has a captain with an account.
  const choosing = awaited.filter(mayChoose)
  /** The choices to show. For the current step, each team sees only its own until both have chosen. */
  const known = bids.filter(
    (bid) => bid.moduleIndex !== moduleIndex || bid.step !== step || bid.teamId === me?.teamId,
  )
  // A member of a team that still has to choose reads only that team's name. If both teams are
  // awaited, a player of t1 who isn't its captain sees just t1; everybody else outside the two
  // teams sees both.
  const own = awaited.filter((side) => !runs && sides[side] === me?.teamId)
  const waiting = (own.length ? own : awaited).map(nameOfTeam).join(tr(' and '))
  // Load the bids again even if the choice was refused: the state on screen may have been out of
  // date. There is a step whenever a choice can be made, since the controls appear only then.
  const choose = async (side: Side, value: string[]) => {
    await run(() => placeRitualBid(id, { teamId: sides[side], moduleIndex, step: step!, value }))
    reload()
  }
  return (
    <Labelled tone="muted" label={tr('PAIRING')}>
      <PairingsSoFar state={state} sides={sides} bids={known} />
      {step &&
        choosing.map((side) => (
          <Choice
            key={[side, moduleIndex, step].join()}
            side={side}
            step={step}
            state={state}
            team={sides[side] === me?.teamId ? undefined : nameOfTeam(side)}
            offered={choiceIn(bids, sides[otherSide(side)], moduleIndex, 'attackers')}
            busy={busy}
            onChoose={(value) => void choose(side, value)}
          />
        ))}
      {awaited.length > 0 && !choosing.length && (
        <Text tone="secondary">{tr('Waiting for {teams}.', { teams: waiting })}</Text>
      )}
      <Notice tone="danger" text={problem} />
      {runs && bids.length > 0 && <PairAgainButton match={match} module={moduleIndex} onDone={reload} />}
    </Labelled>
  )
}

/**
 * Gives an empty list if the team hasn't made that choice yet, so callers can test its length or
 * take its first entry.
 */
const choiceIn = (bids: readonly RitualBid[], team: string, module: number, step: RitualStep) =>
  bids.find((bid) => bid.teamId === team && bid.moduleIndex === module && bid.step === step)?.value ?? []

// ---- Pairings so far ----

interface PairingsSoFarProps {
  state: RitualState
  sides: Record<Side, string>
  /**
   * These are the bids the reader may know, so the other team's choice in the current step doesn't
   * show up in the list.
   */
  bids: readonly RitualBid[]
}

/** The games that are settled, and each Defender with the players they may still face. */
function PairingsSoFar({ state: { games, moduleIndex }, sides, bids }: PairingsSoFarProps) {
  const { nameOf } = useEvent()
  // Looks only at the current module. Games of earlier modules come from the state as settled.
  const made = (side: Side, step: RitualStep) => choiceIn(bids, sides[side], moduleIndex, step)
  // A side without a known Defender adds no row.
  const open = SIDES.flatMap((side) => {
    const [defender] = made(side, 'defender')
    const chosen = made(side, 'choice')
    // Once the side has chosen its opponent, that is the only rival. Before that, the rivals are
    // the two players offered by the other team, as in "A vs B / C", and before the offer the row
    // reads "A vs …".
    const rivals = chosen.length ? chosen : made(otherSide(side), 'attackers')
    return defender ? [{ defender, rivals, layout: made(side, 'layout')[0] }] : []
  })
  // Settled games take the same shape as open ones, with the player of t1 in the Defender's place,
  // so one piece of code can draw both.
  const rows = [
    ...games.map(({ t1Player, t2Player, layout }) => ({ defender: t1Player, rivals: [t2Player], layout })),
    ...open,
  ]
  return rows.map(({ defender, rivals, layout }) => (
    <Text key={defender} variant="bodySm">
      {`${nameOf(defender)} ${tr('vs')} ${rivals.map(nameOf).join(' / ') || '…'}`}
      {layout && `  ·  ${tr('Layout {layout}', { layout })}`}
    </Text>
  ))
}

// ---- The next choice of a team ----

interface ChoiceProps {
  side: Side
  step: RitualStep
  state: RitualState
  /** Name of the team; undefined if it is the user's own. */
  team: string | undefined
  /** The Attackers of the other team. */
  offered: readonly string[]
  /**
   * True while a choice is being sent, which keeps it from being confirmed twice.
   */
  busy: boolean
  onChoose: (value: string[]) => void
}

function Choice({ side, step, state, team, offered, busy, onChoose }: ChoiceProps) {
  const { players, nameOf } = useEvent()
  // The parent's key contains side, module and step, so each new step mounts this component afresh
  // and starts with nothing picked.
  const [picked, setPicked] = useState<string[]>([])
  const { available, defending } = state
  // Offering Attackers is the only step that takes two options. It uses switches, the others a
  // radio group.
  const several = step === 'attackers'
  const own = nameOf(defending[side] ?? null)
  // Each question is a function, so only the current step's text is built, and names that other
  // steps need aren't looked up.
  const questions: Record<RitualStep, () => string> = {
    defender: () => tr('Choose your Defender. The other team offers two players, and you pick one to face.'),
    attackers: () =>
      tr('Offer two players against {name}.', { name: nameOf(defending[otherSide(side)] ?? null) }),
    choice: () => tr('Who does {name} play?', { name: own }),
    layout: () => tr('Which layout does {name} play on?', { name: own }),
  }
  // Defender and Attackers both come from the side's own available players, while the choice is
  // among the players that the other team has offered.
  const options = {
    defender: available[side],
    attackers: available[side],
    choice: offered,
    layout: TERRAIN_LAYOUTS,
  }
  // Tapping a picked option removes it. Otherwise it is added and the oldest pick gives way: with
  // B and C picked, tapping D leaves C and D when offering Attackers, and only D in the other
  // steps.
  const pick = (option: string) =>
    setPicked((before) =>
      before.includes(option)
        ? before.filter((each) => each !== option)
        : [...before, option].slice(several ? -2 : -1),
    )
  return (
    <>
      <Text>{[team, questions[step]()].filter(Boolean).join(': ')}</Text>
      <View accessibilityRole={several ? undefined : 'radiogroup'} style={rowStyles.pills}>
        {options[step].map((option) => {
          // A layout matches no player, so its chip has no faction below the label.
          const faction = players.find(({ id }) => id === option)?.factionId
          return (
            <Chip
              key={option}
              role={several ? 'switch' : 'radio'}
              label={step === 'layout' ? option : nameOf(option)}
              sub={faction && tg(Factions[faction]?.name ?? faction)}
              style={styles.player}
              on={picked.includes(option)}
              onPress={() => pick(option)}
            />
          )
        })}
      </View>
      <AccentButton
        fullWidth
        title={tr('Confirm')}
        disabled={busy || validateBid(state, side, step, picked, offered) !== null}
        onPress={() => onChoose(picked)}
      />
    </>
  )
}

// ---- Choosing again ----

interface PairAgainButtonProps extends PairingProps {
  /** Index of the current module: teams pair their players in modules of one to three games. */
  module?: number
  /**
   * Runs after each attempt, successful or not. It is left out where no list of bids is on screen.
   */
  onDone?: () => void
}

/** Captains can't change their choices, but the people who run the event can let both teams choose again. */
function PairAgainButton({ match: { id }, module = 0, onDone }: PairAgainButtonProps) {
  // This button has its own busy state and its own problem, apart from those of the choices above
  // it.
  const { busy, problem, run } = useEventAction()
  const clear = async (change: Parameters<typeof run>[0]) => {
    await run(change)
    onDone?.()
  }
  // Delete the teams' choices first, then the games paired from them. If deleting the games fails, they can still be
  // played.
  const all = async () => {
    // The games are deleted only if the choices are gone. Otherwise the first error is returned,
    // so that it is the one to be shown.
    const choices = await clearRitual(id)
    return choices.error === null ? deleteMatchGames(id) : choices
  }
  // Keeping the earlier games is offered only from the second module on, because in module 0 there
  // are none to keep. A match that already has its games passes no module, so it gets only the
  // full restart.
  const ask = () =>
    confirm({
      title: tr('Pair Again?'),
      message: tr('Both captains choose again.'),
      buttons: [
        { text: tr('Cancel'), style: 'cancel' },
        ...(module > 0
          ? [
              {
                text: tr('Keep the Games So Far'),
                // Passes the current module, so the teams choose again from that point instead of
                // from the start.
                onPress: () => void clear(() => clearRitualStep(id, module)),
              },
            ]
          : []),
        { text: tr('Pair Again'), style: 'destructive', onPress: () => void clear(all) },
      ],
    })
  return (
    <>
      <AccentButton fullWidth variant="ghost" title={tr('Pair Again')} disabled={busy} onPress={ask} />
      <Notice tone="danger" text={problem} />
    </>
  )
}

const styles = themedSheet(() => ({ player: { paddingVertical: Spacing.one } }))
