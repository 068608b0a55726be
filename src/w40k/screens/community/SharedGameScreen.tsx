/*
 * Shows the summary of a game from the feed to whoever opens it. The route's id and the reader's
 * account lead to a feed item, either remembered from the tap or resolved by the service, and a
 * message stands in until there is one. From the item the page builds a battle record, first from
 * the card's own payload and then from the full record once that arrives. Authors who still have
 * the battle in their log are sent to its own page; those who don't can take the game off the feed
 * here.
 */
import { type ErrorBoundaryProps, Redirect, useLocalSearchParams } from 'expo-router'
import { useCallback, useMemo, useState } from 'react'
import { View } from 'react-native'
import { useAuth } from '@/account/AuthProvider'
import type { FeedItem } from '@/community/records'
import { backendMissingText } from '@/community/screens/communityTexts'
import { getSharedGameRecord, resolveSharedGame, unshareGame } from '@/community/service/feed'
import { gamePayloadOf, openedGame, type SharedGameState } from '@/community/sharedGames'
import { useQuery } from '@/community/useQuery'
import { tr } from '@/i18n/tr'
import { useMarkNetworkBusy } from '@/platform/networkIdle'
import { homeOf, lastSystem } from '@/prefs/gameSystems'
import { accentForMode, Factions } from '@/theme/factionThemes'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { DarkPalette, paletteMode, Spacing, themedSheet } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { confirm } from '@/ui/confirm'
import { LinkButton } from '@/ui/LinkButton'
import { Panel } from '@/ui/Panel'
import { Screen } from '@/ui/Screen'
import { ScreenHeader, useGoBack } from '@/ui/ScreenHeader'
import { Text } from '@/ui/Text'
import { useWayToPage } from '@/ui/wayTo'
import { useBattles } from '@/w40k/battle/BattlesProvider'
import type { BattleRecord } from '@/w40k/battle/records'
import { factionName } from '@/w40k/battle/report/facts'
import { readSharedRecord, type SharedGameTexts, sharedWords } from '@/w40k/battle/report/sharedGame'
import { ErrorPage } from '../log/BattleReportErrorPage'
import { ReportPage } from '../log/ReportPage'
import { ReportRow } from '../log/ReportRow'
import { RESULT_COLOURS, ScoreCard } from '../log/ScoreCard'
import { ScoresByRoundPanel } from '../log/ScoresByRoundPanel'
import { SecondariesPanel } from '../log/SecondariesPanel'
import { sideColours } from '../log/sideColours'
import { sharedGameArmies, sharedGameFacts } from './sharedGameFacts'

/** A game that somebody shared, shown from the reader's side. */
export function SharedGameScreen() {
  const { id } = useLocalSearchParams<{ id: string }>()
  const { user, loading } = useAuth()
  const viewerId = user?.id
  // The key remounts the page when the game or the account changes. SharedGame reads the
  // remembered item just once, when it mounts, so without the key it would go on holding the item
  // of the previous reader or game.
  return <SharedGame key={`${viewerId}|${id}`} id={id} viewerId={viewerId} waits={loading} />
}

interface SharedGameProps {
  id: string
  viewerId: string | undefined
  /** Whether the reader's account is still loading. */
  waits: boolean
}

function SharedGame({ id, viewerId, waits }: SharedGameProps) {
  // Read in the state's initialiser so that later renders keep the same item, even if another game
  // is remembered meanwhile.
  const [held] = useState(() => openedGame(id, viewerId))
  // No key is given while the account is loading, so the game isn't resolved before it is known
  // who reads it. The outcome, good or bad, travels as data with a status, which is why error is
  // null here.
  const answer = useQuery<SharedGameState>(waits ? undefined : id, async () => ({
    data: await resolveSharedGame(id, held),
    error: null,
  }))
  // The remembered item fills the page at once, and the service's answer replaces it. An answer
  // without an item wins too: if the game turns out to be missing, the page changes from the
  // summary to the message.
  const settled = answer.data ?? (held && { status: 'ready', item: held })
  if (settled?.item) return <Found item={settled.item} viewerId={viewerId} />
  return <Message status={settled?.status} onRetry={answer.reload} />
}

/**
 * Covers both waiting and failure: no status means that the game is still loading. Trying again is
 * offered for an error, but not for a missing game or a missing backend.
 */
function Message({ status, onRetry }: { status?: SharedGameState['status']; onRetry: () => void }) {
  useMarkNetworkBusy(!status)
  // The texts are functions, so a text is translated when it is shown. There is none for 'ready',
  // which the check below rules out before the lookup.
  const texts = {
    nobackend: backendMissingText,
    error: () => tr('Couldn’t load this game. Check your connection and try again.'),
    missing: () => tr('Couldn’t find this game. It may have been taken off the feed.'),
  }
  return (
    <Screen>
      <ScreenHeader title={tr('Battle Summary')} />
      <Text tone="muted">{status && status !== 'ready' ? texts[status]() : tr('Loading…')}</Text>
      {status === 'error' && (
        <AccentButton fullWidth variant="outline" title={tr('Try again')} onPress={onRetry} />
      )}
    </Screen>
  )
}

interface FoundProps {
  item: FeedItem
  viewerId: string | undefined
}

function Found({ item, viewerId }: FoundProps) {
  useThemeRepaint()
  const card = gamePayloadOf(item)
  const mine = viewerId === item.authorId
  // Looks in the log only for the reader's own game. Someone else's game is shown as shared even
  // if its key matches a battle in this log.
  const { isLogged, loaded } = useBattles(({ getBattle, loaded }) => ({
    isLogged: mine && card.gameKey !== undefined && getBattle(card.gameKey) !== undefined,
    loaded,
  }))
  // Undefined until the full record arrives. Until then the battle is built from the card and the
  // feed item alone, so the page needn't wait.
  const full = useQuery(item.id, () => getSharedGameRecord(item.id)).data
  const battle = useMemo(() => readSharedRecord(full, card, item), [full, card, item])
  const words = sharedWords(item, battle, viewerId, factionName)
  const { own, left, right } = words
  // Memoised like the foot below, so that ReportPage gets the same objects while their inputs are
  // unchanged.
  const seats = useMemo(() => ({ me: left, opponent: right }), [left, right])
  // The button waits until the log has loaded. Before that it isn't known whether the author will
  // be redirected, and the button could appear for a moment and vanish. Other readers get an empty
  // view.
  const renderFoot = useCallback(
    () => (own && loaded ? <Unshare id={item.id} /> : <View />),
    [own, loaded, item],
  )

  // Both conditions matter: before the log has loaded, a battle that isn't found may still turn
  // up. The gameKey is certain to exist here because isLogged requires it.
  if (loaded && isLogged)
    return <Redirect href={{ pathname: '/battle/[id]', params: { id: card.gameKey! } }} />
  // Authors get no seats, so the report names the sides in its usual way; for other readers the
  // left side takes the place of "me". The moves are left out if the record has no cpLog.
  return (
    <ReportPage
      battle={battle}
      seats={own ? undefined : seats}
      summary={<Summary battle={battle} words={words} />}
      withMoves={battle.cpLog !== undefined}
      renderFoot={renderFoot}
    />
  )
}

function Summary({ battle, words }: { battle: BattleRecord; words: SharedGameTexts }) {
  const wayTo = useWayToPage()
  const { left, right, place, byline, authorHandle } = words
  const { tints, markOf } = sideColours(battle)
  const seats = { me: left, opponent: right }
  const winner = words.headlineSide
  // Authors see the colour of their own result. For others, who are on neither side of "win" or
  // "loss", the headline takes the winning side's tint, or the warning colour if no side won.
  const headlineColour = words.own
    ? RESULT_COLOURS[battle.result]
    : winner
      ? tints[winner]
      : DarkPalette.warning
  // The panel for these is left out if there are none. A fact's label is also its React key, so
  // the labels within the list must differ. The side is taken out of each row and turned into its
  // accent.
  const facts = sharedGameFacts(battle, words)
  return (
    <View style={styles.panels}>
      <ScreenHeader title={tr('Battle Summary')} />
      <ScoreCard
        battle={battle}
        told={{
          seats,
          headline: words.headline,
          headlineColour,
          lines: words.concession ? [words.concession] : [],
        }}
      />
      <View style={styles.origin}>
        {place && (
          <Text variant="caption" tone="secondary">
            {place}
          </Text>
        )}
        {authorHandle ? (
          <LinkButton align="flex-start" label={byline} {...wayTo('u/[handle]', { handle: authorHandle })} />
        ) : (
          <Text variant="caption" tone="muted">
            {byline}
          </Text>
        )}
      </View>
      <ScoresByRoundPanel battle={battle} seats={seats} />
      <SecondariesPanel battle={battle} seats={seats} />
      {facts.length > 0 && (
        <Panel title={tr('Game')}>
          <View style={styles.panels}>
            {facts.map(({ side, ...fact }) => (
              <ReportRow key={fact.label} {...fact} accent={markOf(side)} />
            ))}
          </View>
        </Panel>
      )}
      <Panel title={tr('Matchup')}>
        <View style={styles.panels}>
          {sharedGameArmies(battle, words).map(({ side, factionId, ...row }) => (
            <ReportRow key={row.label} {...row} accent={markOf(side) ?? partnerTint(factionId)} />
          ))}
        </View>
      </Panel>
    </View>
  )
}

/**
 * Gives armies whose side has no mark the accent of their faction, adapted to the light or dark
 * palette. An unknown or absent faction gives undefined, and the row has no accent.
 */
function partnerTint(factionId = ''): string | undefined {
  const accent = Factions[factionId]?.accent
  return accent && accentForMode(accent, paletteMode())
}

/** Removes the reader's own game from the feed. */
function Unshare({ id }: { id: string }) {
  const goBack = useGoBack('/community')
  const [busy, setBusy] = useState(false)
  const [problem, setProblem] = useState<string>()
  // Clears the last problem before trying again. On success the page is left, since the game it
  // shows is off the feed; on failure the reader stays, with the message shown and the button
  // enabled again.
  const unshare = async () => {
    setBusy(true)
    setProblem(undefined)
    const { error } = await unshareGame(id)
    setBusy(false)
    if (error === null) goBack()
    else setProblem(error)
  }
  // Nothing is sent until the reader confirms. The button stays enabled while the question is open
  // and is disabled once the request starts.
  const ask = () =>
    confirm({
      title: tr('Take This Game Off The Feed?'),
      message: tr('No one will see it on the feed any more. Your battle log stays as it is.'),
      buttons: [
        { text: tr('Cancel'), style: 'cancel' },
        { text: tr('Unshare'), style: 'destructive', onPress: () => void unshare() },
      ],
    })
  return (
    <View style={styles.foot}>
      <AccentButton fullWidth variant="ghost" title={tr('Unshare')} disabled={busy} onPress={ask} />
      {problem && (
        <Text variant="bodySm" tone="warning" accessibilityLiveRegion="polite">
          {problem}
        </Text>
      )}
    </View>
  )
}

/** Shown instead of a shared game that can't be rendered. */
export const SharedGameErrorPage = (failure: ErrorBoundaryProps) => (
  <ErrorPage
    {...failure}
    source="shared-game-boundary"
    title={tr('Battle Summary')}
    text={tr('This game couldn’t be displayed. If you can, screenshot this screen:')}
    home={homeOf(lastSystem())}
  />
)

const styles = themedSheet(() => ({
  panels: { gap: Spacing.three },
  origin: { gap: Spacing.one },
  foot: { gap: Spacing.two, paddingTop: Spacing.three },
}))
