/*
 * Shows players their own place in an event: the current game, a note that they sit out the round,
 * or their registration. Around that, the card offers whatever the event's state allows, such as
 * tracking a battle, reporting a result, answering the opponent's report, choosing a list or
 * leaving. Reporting itself happens in a sheet that the parent opens through wayToReport, and the
 * parent hands back the success message. Changes to the entry run through the shared event action,
 * and each part that makes them shows its own errors.
 */
import { useRouter } from 'expo-router'
import { View } from 'react-native'
import { useQuery } from '@/community/useQuery'
import { mayBePaired } from '@/events/champion'
import { isNotOver } from '@/events/entryRules'
import { awaitsConfirmation, opponentIn, reportBy, reportedText } from '@/events/handReports'
import { teamFormatFor } from '@/events/kinds'
import { currentGameFor, organizerRoundNumbers, organizerRounds, sitsOutLatestRound } from '@/events/league'
import type { EventPlayer, Pairing } from '@/events/records'
import { listsLockedFor } from '@/events/registrations'
import { removePlayer, updatePlayer } from '@/events/service/entries'
import { listEventAdjustments } from '@/events/service/reads'
import { cutRoundLabel } from '@/events/swiss'
import { tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { CreateFirstItem, useCreateFirstItem } from '@/lists/CreateFirstItem'
import { Factions, listAccentOf } from '@/theme/factionThemes'
import { Spacing, themedSheet } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { ChoiceCheck, ChoiceRow } from '@/ui/ChoiceRow'
import { CrusadeSheet } from '@/ui/CrusadeSheet'
import { confirm } from '@/ui/confirm'
import { prettyDate, todayIso } from '@/ui/dates'
import { FormPanel } from '@/ui/FormPanel'
import { Notice } from '@/ui/Notice'
import { type SheetController, SheetHost, useSheetController } from '@/ui/sheetController'
import { Text } from '@/ui/Text'
import type { PressHandlers } from '@/ui/wayTo'
import { armyFieldsOf } from './armyFieldsOf'
import { ColourBar } from './ColourBar'
import { useEvent, useEventAction } from './EventProvider'
import { type EventList, useEventGameAdapter, useOwnLists } from './game'
import type { ReportTarget } from './HandReportSheet'
import { LockNotice } from './LockNotice'

interface MyGameCardProps {
  /** Message about the last result that the player reported. */
  sent: string | undefined
  /**
   * Returns the press handlers for a button that opens the report sheet for the given target.
   */
  wayToReport: (target: ReportTarget) => PressHandlers
}

/** The reader's own place in the event: their game, or their entry until there is one. */
export function MyGameCard({ sent, wayToReport }: MyGameCardProps) {
  const { event, pairings, me, isOpen } = useEvent()
  if (!me) return null
  // Once the event is over there is no current game, so the card falls back to the registration.
  const game = isNotOver(event) ? currentGameFor(event.pairing, pairings, me.id) : undefined
  // Tracking and reporting need a running event and a player who hasn't dropped out.
  const plays = event.status === 'active' && !me.dropped
  // A game in a team match isn't reported here: the team's panel reports the whole match.
  const toReport = isOpen ? 'new' : game?.p2 && !game.matchId ? game : undefined
  // The main part is the current game if there is one, then the note for somebody left out of the
  // latest round, then the registration. The opponent's report and the report button don't depend
  // on that choice, so they can accompany any of the three.
  return (
    <FormPanel accent>
      {me.dropped && (
        <Text variant="subheading" tone="muted">
          {tr('DROPPED')}
        </Text>
      )}
      {game ? (
        <CurrentGame game={game} me={me} />
      ) : isOpen && plays && sitsOutLatestRound(pairings, me.id) ? (
        <>
          <Text variant="subheading">{tr('No pairing for you this round.')}</Text>
          <TrackButton />
        </>
      ) : (
        <Registered me={me} />
      )}
      {plays && <OpponentReport me={me} wayToReport={wayToReport} />}
      {plays && toReport && (
        <AccentButton fullWidth variant="outline" title={tr('Report a Result')} {...wayToReport(toReport)} />
      )}
      <Notice tone="success" text={sent} />
      {isNotOver(event) && !me.dropped && <LeaveButton me={me} />}
    </FormPanel>
  )
}

/** The opponent's report of the latest round's game, until the player confirms or corrects it. */
function OpponentReport({ me, wayToReport }: Pick<MyGameCardProps, 'wayToReport'> & { me: EventPlayer }) {
  const { pairings, nameOf } = useEvent()
  // The first round number is taken as the latest one, so reports from earlier rounds are no
  // longer offered here.
  const [latest] = organizerRoundNumbers(pairings)
  const game = organizerRounds(pairings).find(
    (each) => each.round === latest && awaitsConfirmation(each, me.id),
  )
  // Scores are seen from the reader's side even in the opponent's report. If the opponent reported
  // 85 for themselves and 70 for the reader, theirs is 85 and mine is 70, and the text below pairs
  // them with the names accordingly.
  const report = game && reportBy(game, me.id, 'theirs')
  if (!report) return null
  const name = nameOf(opponentIn(game, me.id))
  return (
    <>
      <Text>{reportedText(name, [name, report.theirs], [me.name, report.mine])}</Text>
      <AccentButton fullWidth title={tr('Confirm or Correct')} {...wayToReport(game)} />
    </>
  )
}

/**
 * Deletes the entry if nothing depends on it. Otherwise the player drops out, and the entry stays with its results, its
 * locked list and the organizer's point adjustments: joining again must not get rid of them.
 */
function LeaveButton({ me: { id, teamId, armyName } }: { me: EventPlayer }) {
  const { event, pairings, matches } = useEvent()
  const { busy, problem, run } = useEventAction()
  // Only a league has point adjustments, so for other events the query gets no key.
  const adjustments = useQuery(event.kind === 'league' ? event.id : undefined, () =>
    listEventAdjustments(event.id),
  )
  // A team match counts as well, even if the player has no pairing of their own.
  const hasGames =
    pairings.some(({ p1, p2 }) => p1 === id || p2 === id) ||
    matches.some(({ t1, t2 }) => t1 === teamId || t2 === teamId)
  const isAdjusted = adjustments.data?.some(({ playerId }) => playerId === id)
  // Any one reason is enough to keep the entry. A player without games or adjustments still only
  // drops out if they have handed in a list and the event locks lists.
  const stays = hasGames || isAdjusted || (armyName !== undefined && listsLockedFor(event))
  const leave = async () => {
    const hasLeft = await run(() => (stays ? updatePlayer(id, { dropped: true }) : removePlayer(id)))
    // An adjustment may have been added since the last load. Loading again after a failure lets
    // the next try choose between deleting and dropping out by the current state.
    if (!hasLeft) adjustments.reload()
  }
  // The message depends on the same value as the action, so the player reads beforehand whether
  // their entry is removed or stays with its results.
  const ask = () =>
    confirm({
      title: tr('Leave {name}?', { name: event.name }),
      message: stays
        ? tr('You won’t be paired again, but your results stand. Only the organizer can let you back in.')
        : tr('This removes your entry. While registration is open, you can join again.'),
      buttons: [
        { text: tr('Cancel'), style: 'cancel' },
        { text: tr('Leave'), style: 'destructive', onPress: () => void leave() },
      ],
    })
  return (
    <>
      <AccentButton fullWidth variant="ghost" title={tr('Leave the Event')} disabled={busy} onPress={ask} />
      <Notice tone="danger" text={problem} />
    </>
  )
}

/**
 * Without a game and an opponent, the button tracks a battle that isn't tied to a pairing of the
 * event.
 */
interface TrackButtonProps {
  title?: string
  quiet?: boolean
  game?: Pairing
  opponent?: EventPlayer
}

/** Opens battle setup, filled in for a game of the event. */
function TrackButton({ title = tr('Track a Game in Battle Mode'), quiet, game, opponent }: TrackButtonProps) {
  const router = useRouter()
  const { event } = useEvent()
  const { trackGame } = useEventGameAdapter()
  const track = () => {
    // Has to come before the navigation, since it hands over the event, game and opponent with
    // which battle setup is filled in.
    trackGame(event, game, opponent)
    router.push('/battle/start')
  }
  return <AccentButton fullWidth variant={quiet ? 'outline' : 'solid'} title={title} onPress={track} />
}

function CurrentGame({ game, me }: { game: Pairing; me: EventPlayer }) {
  const { event, pairings, players, isOpen, nameOf } = useEvent()
  const { round, stage, tableNo, layout, p1, p2 } = game
  // Assumes that the player is one of the two sides. A null opponent means a bye, for which there
  // is nothing to track.
  const opponent = p1 === me.id ? p2 : p1
  const label = () => {
    if (stage !== 'cut') return tr('YOUR ROUND {round} GAME', { round })
    // A cut round is named after its size, not its number. If four pairings share this game's
    // round, the label is the one that cutRoundLabel gives for 4.
    const games = pairings.filter((pairing) => pairing.round === round).length
    return tr('YOUR {toUpperCase} GAME', { toUpperCase: cutRoundLabel(games).toUpperCase() })
  }
  return (
    <>
      <View>
        <Text variant="label" tone="accent">
          {label()}
        </Text>
        <Text variant="heading">
          {tr('vs {name}', { name: nameOf(opponent) })}
          {tableNo !== undefined && `  ·  ${tr('Table {tableNo}', { tableNo })}`}
        </Text>
      </View>
      {layout && <Text tone="secondary">{tr('Terrain layout {layout} for this round.', { layout })}</Text>}
      {opponent === null ? (
        <Text tone="secondary">{tr('You have the bye this round. It scores as a win.')}</Text>
      ) : (
        event.status === 'active' && (
          <>
            <TrackButton
              title={tr('Track This Game in Battle Mode')}
              game={game}
              opponent={players.find(({ id }) => id === opponent)}
            />
            {isOpen && <TrackButton quiet title={tr('Track Another Game')} />}
            <Text variant="caption" tone="muted">
              {isOpen
                ? tr('Scores report to the standings automatically when the battle ends.')
                : tr('Scores report to the bracket automatically when the battle ends.')}
            </Text>
          </>
        )
      )}
    </>
  )
}

// ---- The player's registration ----

function Registered({ me }: { me: EventPlayer }) {
  const { event, pairings, isOpen } = useEvent()
  const { armyName } = me
  const { busy, problem, run } = useEventAction()
  const lists = useSheetController<'lists'>()
  // Closes the sheet before saving, so the busy state and a possible error show on the card rather
  // than behind the sheet.
  const choose = (list: EventList) => {
    lists.close()
    void run(() => updatePlayer(me.id, armyFieldsOf(list)))
  }
  // A lock holds only once a list has been handed in. Somebody who joined without one can still
  // choose it.
  const held = listsLockedFor(event) && armyName !== undefined
  // Unlike the plays of MyGameCard, this one also requires an open event, because only there can a
  // player track a game without a pairing.
  const plays = isOpen && event.status === 'active' && !me.dropped
  // Whether to explain how the player gets a game. Members of a team see their match in the team's panel.
  const awaitsPairing =
    isNotOver(event) &&
    !me.dropped &&
    mayBePaired(event, pairings, me.id) &&
    (teamFormatFor(event.kind) === 'none' || !me.teamId)
  // Outside an open event the player has to wait for a round. In an open one the text depends on
  // whether the event is running and whether the season's first day is still ahead.
  const nextStep = () => {
    if (!isOpen) return tr('Your pairing appears here the moment the organizer starts a round.')
    const first = event.league?.seasonStart ?? ''
    // ISO dates put the year first, so comparing them as text orders them by time. On the season's
    // first day itself the result is false and no date is mentioned.
    const counting = first > todayIso() && tr('Games count from {date}.', { date: prettyDate(first) })
    // Before the event is active, a season start in the future takes the place of the general
    // sentence. Once it is active, the date is added after the invitation to play.
    if (!plays) return counting || tr('Games count from the day the organizer starts the event.')
    const invitation = tr('Play whenever you like. Track the game here and say who you played.')
    return counting ? `${invitation} ${counting}` : invitation
  }
  return (
    <>
      {!me.dropped && (
        <Text variant="subheading" tone="success">
          {tr('✓ YOU’RE REGISTERED')}
        </Text>
      )}
      {armyName && <Text>{tr('Playing {armyName}.', { armyName })}</Text>}
      {awaitsPairing && <Text tone="secondary">{nextStep()}</Text>}
      {held ? (
        <Text variant="bodySm" tone="secondary">
          {tr('The organizer has locked the lists, so yours stays as you submitted it.')}
        </Text>
      ) : (
        isNotOver(event) && (
          <AccentButton
            fullWidth
            variant="outline"
            title={armyName ? tr('Change My List') : tr('Choose My List')}
            disabled={busy}
            {...lists.way('lists')}
          />
        )
      )}
      <Notice tone="danger" text={problem} />
      {plays && <TrackButton />}
      <SheetHost of={lists}>
        {(_, isOpen) => <ListSheet of={lists} me={me} visible={isOpen} onChoose={choose} />}
      </SheetHost>
    </>
  )
}

interface ListSheetProps {
  /**
   * The controller is needed as well as the visible flag, because the sheet closes itself and
   * opens again after a list was created.
   */
  of: SheetController<'lists'>
  me: EventPlayer
  visible: boolean
  onChoose: (list: EventList) => void
}

function ListSheet({ of: sheet, me, visible, onChoose }: ListSheetProps) {
  const { kind } = useEvent().event
  const lists = useOwnLists((state) => state.rosters)
  // If there is a text about lists elsewhere, it replaces the plain request to make a list first.
  const elsewhere = useEventGameAdapter().useListsElsewhere()
  // After creating a list, the player comes back to this sheet. Don't pick the list for them, since the organizer will
  // see it.
  const make = useCreateFirstItem(lists, sheet.way('lists').onPress)
  return (
    <CrusadeSheet
      visible={visible}
      onClose={sheet.close}
      icon="banner"
      eyebrow={tr('YOUR REGISTRATION')}
      title={tr('Your List for This Event')}
      caption={tr('The organizer and the other players see the list you pick.')}
      footer={<LockNotice />}
    >
      {lists.map((list) => {
        const { id, name, factionId, pointsLimit } = list
        // The entry is compared by army name and faction, not by the ID of a list. The name goes
        // through armyFieldsOf, so that it has the same form as the one saved when a list is
        // chosen.
        const chosen = armyFieldsOf(list).armyName === me.armyName && factionId === me.factionId
        return (
          <ChoiceRow key={id} radio selected={chosen} onPress={() => onChoose(list)}>
            <ColourBar accent={listAccentOf(list)} />
            <View style={styles.texts}>
              <Text variant="subheading" numberOfLines={1}>
                {name}
              </Text>
              <Text variant="caption" tone="muted" numberOfLines={1}>
                {tr('{faction} · {points} pts', {
                  faction: tg(Factions[factionId]?.name ?? factionId),
                  points: pointsLimit,
                })}
              </Text>
            </View>
            <ChoiceCheck on={chosen} />
          </ChoiceRow>
        )
      })}
      {!lists.length && (
        <CreateFirstItem
          text={elsewhere ?? tr('Make a list first.')}
          title={tr('New List')}
          onMake={() => {
            // Closes before the page for a new list opens. The handler given to useCreateFirstItem
            // above is what opens the sheet again.
            sheet.close()
            // For a combat patrol event, the new list starts with that size. Other kinds pass no
            // parameters.
            make({ pathname: '/roster/new', params: kind === 'combat-patrol' ? { size: kind } : {} })
          }}
        />
      )}
    </CrusadeSheet>
  )
}

/**
 * With minWidth 0 the text column can become narrower than its content, so long list names are cut
 * off and the check mark keeps its place.
 */
const styles = themedSheet(() => ({
  texts: { flex: 1, minWidth: 0, gap: Spacing.half },
}))
