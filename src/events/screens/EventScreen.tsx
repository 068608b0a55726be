/*
 * Shows the event whose code is in the route, or a placeholder that says why there is none. The
 * provider loads the event and shares it through context, so the sections take it from `useEvent`
 * and get hardly any props. The page owns the single sheet for reporting a result, which the
 * player's game card and the panels of rounds and logged games open through the same function.
 * Sending a report fetches the event again, and the confirmation lasts until the opponent's
 * reports change.
 */
import { type Href, useLocalSearchParams, useRouter } from 'expo-router'
import { useState } from 'react'
import { View } from 'react-native'
import { playerLabel } from '@/community/labels'
import { getClubById } from '@/community/service/clubs'
import { getVenue } from '@/community/service/venues'
import { type QueryState, useQuery } from '@/community/useQuery'
import { eventJoinUrl } from '@/events/codes'
import { isNotOver } from '@/events/entryRules'
import type { FollowedEvent } from '@/events/follower'
import { opponentReportsKey } from '@/events/handReports'
import { joinWithColon, tr } from '@/i18n/tr'
import { useMarkNetworkBusy } from '@/platform/networkIdle'
import { openLink } from '@/platform/openLink'
import { isWebApp } from '@/platform/webApp'
import { Spacing, themedSheet } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { LinkButton } from '@/ui/LinkButton'
import { Notice } from '@/ui/Notice'
import { Panel } from '@/ui/Panel'
import { Screen } from '@/ui/Screen'
import { ScreenHeader } from '@/ui/ScreenHeader'
import { shareMessage } from '@/ui/shareMessage'
import { SheetHost, useSheetController } from '@/ui/sheetController'
import { Text } from '@/ui/Text'
import type { PressHandlers } from '@/ui/wayTo'
import { CampaignPanels } from './CampaignPanels'
import { EventProvider, useEvent } from './EventProvider'
import { eventErrorText, eventStateText, eventSummary } from './eventTexts'
import { HandReportSheet, type ReportTarget } from './HandReportSheet'
import { JoinCode } from './JoinCode'
import { JoinPanels } from './JoinPanels'
import { LeaguePanels } from './LeaguePanels'
import { MyGameCard } from './MyGameCard'
import { OrganizerPanel } from './organizer/OrganizerPanel'
import { PlayersPanel } from './PlayersPanel'
import { ResultNotices } from './ResultNotices'
import { LoggedGamesPanel, RoundPanels } from './RoundPanels'
import { ChampionPanel, Standings } from './Standings'
import { TeamPanel } from './TeamPanel'

/** The page of one event, remounted for each event code. */
export function EventScreen() {
  const { code } = useLocalSearchParams<{ code?: string }>()
  if (!code) return <EventPlaceholder text={tr('Loading…')} />
  // The key is needed because the provider creates its follower once, from the first `code` it
  // gets. Without a remount, a new code in the route would leave the page following the old event.
  return (
    <EventProvider
      key={code}
      code={code}
      without={(state, reload) => <NoEvent code={code} state={state} reload={reload} />}
    >
      <Page />
    </EventProvider>
  )
}

// ---- Without an event ----

function EventPlaceholder({ text, onRetry }: { text: string; onRetry?: () => void }) {
  // The text is a live region, so that a screen reader announces the change from loading to an
  // error. The button appears only where trying again could help, that is, where `onRetry` is
  // passed.
  return (
    <Screen>
      <ScreenHeader title={tr('Event')} />
      <Text variant="bodySm" tone="secondary" accessibilityLiveRegion="polite">
        {text}
      </Text>
      {onRetry && <AccentButton fullWidth variant="outline" title={tr('Try again')} onPress={onRetry} />}
    </Screen>
  )
}

interface NoEventProps {
  code: string
  state: FollowedEvent
  reload: () => Promise<void>
}

/**
 * The order of the checks matters. Loading comes first, so that a retry replaces the old error at
 * once. An error comes before the last case, because "No event found" holds only if the service
 * has answered without a problem and the event wasn't deleted.
 */
function NoEvent({ code, state: { loading, problem, deleted }, reload }: NoEventProps) {
  // Called before the early returns, since hooks must run in the same order on each render.
  useMarkNetworkBusy(loading)
  if (loading) return <EventPlaceholder text={tr('Loading…')} />
  if (problem) return <EventPlaceholder text={eventErrorText(problem)} onRetry={() => void reload()} />
  if (deleted) return <EventPlaceholder text={tr('This event is no longer available.')} />
  return (
    <EventPlaceholder
      text={tr('No event found for code {v}. Double-check it with your organizer.', { v: code })}
    />
  )
}

// ---- The page of an event ----

function Page() {
  const { event, me, pairings, reload } = useEvent()
  const reporting = useSheetController<ReportTarget>()
  // The confirmation is stored with the state of the opponent's reports at the time of sending, so
  // that it can expire without a timer or an effect.
  const [sent, setSent] = useState<{ text: string; basis: string }>()
  // Computed again on each render. `MyGameCard` gets the text only while this equals the stored
  // basis: sent at key "a", it stays through reloads that still give "a", and goes once the key is
  // "b".
  const basis = me ? opponentReportsKey(pairings, me.id) : ''
  // Makes the press handlers for a control that opens the sheet, and drops the earlier
  // confirmation first, so that it doesn't stand beside a new report.
  const wayToReport = (target: ReportTarget): PressHandlers => {
    const way = reporting.way(target)
    const onPress = () => {
      setSent(undefined)
      way.onPress()
    }
    // `onPress` must come after the spread, or the sheet's own handler would replace this one and
    // the old confirmation would stay.
    return { ...way, onPress }
  }
  // A reader without an entry gets no sheet, since a report needs `me`.
  const sheet = me && (
    <SheetHost of={reporting}>
      {(target, isOpen) => (
        <HandReportSheet
          me={me}
          target={target}
          visible={isOpen}
          onClose={reporting.close}
          onSent={(text) => {
            setSent({ text, basis })
            // Not awaited: the confirmation shows at once, while the event is still being fetched.
            void reload()
          }}
        />
      )}
    </SheetHost>
  )
  return (
    <Screen overlays={sheet}>
      <ScreenHeader title={event.name} />
      <Head />
      <OrganizerPanel />
      <JoinPanels />
      <MyGameCard sent={sent?.basis === basis ? sent.text : undefined} wayToReport={wayToReport} />
      <ResultNotices />
      <TeamPanel />
      <ChampionPanel />
      <LeaguePanels />
      <RoundPanels wayToCorrect={wayToReport} />
      <LoggedGamesPanel wayToCorrect={wayToReport} />
      <Standings />
      <CampaignPanels />
      <PlayersPanel />
    </Screen>
  )
}

function Head() {
  // `problem` can be set while an event is shown, when a later load fails. The page then keeps the
  // event and adds a warning, whereas without an event the error takes the whole page.
  const { event, players, pairings, runners, runs, problem } = useEvent()
  const { name, code, status, description, organizerId } = event
  const link = eventJoinUrl(code)
  // A rejected share is swallowed, so it neither shows a message nor becomes an unhandled
  // rejection.
  const share = () => void shareMessage(joinWithColon(name, link)).catch(() => {})
  // Until the runners have loaded, the organizer is listed without a name, so a label is given to
  // fall back on.
  const names = runners.map((runner) => playerLabel(runner, tr('an organizer'))).join(', ')
  // Sharing and the QR code are offered only until the event is over. The link to the web is for
  // those who run the event, also afterwards, and is left out in the web app itself.
  return (
    <View style={styles.head}>
      <View style={styles.facts}>
        <Text tone="secondary">{eventSummary(event, players)}</Text>
        <Hosts />
        {runners.length > 0 && (
          <Text variant="bodySm" tone="muted">
            {tr('Run by {names}', { names })}
          </Text>
        )}
        <Text variant="label" tone={status === 'active' ? 'success' : 'accent'}>
          {eventStateText(event, players, pairings)}
        </Text>
        <Notice tone="warning" text={problem && eventErrorText(problem)} />
      </View>
      {status === 'cancelled' && !organizerId && (
        <Text variant="bodySm" tone="secondary">
          {tr('The organizer has left Quorvel, so the event is off.')}
        </Text>
      )}
      {description && (
        <Text variant="bodySm" tone="secondary">
          {description}
        </Text>
      )}
      {isNotOver(event) && (
        <AccentButton fullWidth variant="outline" title={tr('Share Event')} onPress={share} />
      )}
      {runs && isNotOver(event) && (
        <Panel collapsible defaultCollapsed title={tr('QR Code for Players')}>
          <JoinCode code={code} />
        </Panel>
      )}
      {runs && !isWebApp && (
        <AccentButton
          fullWidth
          variant="ghost"
          title={tr('Run This Event on the Web')}
          onPress={() => void openLink(link)}
        />
      )}
    </View>
  )
}

/** The club and the venue of the event, each with its page. */
function Hosts() {
  const { clubId, venueId } = useEvent().event
  // The `!` here and below relies on `useQuery` not calling its loader while the key is undefined,
  // as for an event without a club or venue.
  const club = useQuery(clubId, () => getClubById(clubId!))
  const venue = useQuery(venueId, () => getVenue(venueId!))
  return (
    <>
      {clubId && (
        <Host
          answer={club}
          label={(name) => tr('Hosted by {name}', { name })}
          page={({ handle }) => ({ pathname: '/community/club/[handle]', params: { handle } })}
        />
      )}
      {venueId && (
        <Host
          answer={venue}
          label={(name) => tr('At {name}', { name })}
          page={({ id }) => ({ pathname: '/community/venue/[id]', params: { id } })}
        />
      )}
    </>
  )
}

interface HostProps<T> {
  answer: QueryState<T | null>
  label: (name: string) => string
  page: (host: T) => Href
}

/** Link to the club or venue of the event. Shows "…" until its name has loaded, so that the page doesn't shift. */
function Host<T extends { name: string }>({ answer: { data, error }, label, page }: HostProps<T>) {
  const router = useRouter()
  // The link is removed only if there is an error and nothing to show. Data that is present keeps
  // its link even if `error` is set.
  if (!data && error) return null
  return (
    <LinkButton
      align="flex-start"
      label={label(data?.name ?? '…')}
      disabled={!data}
      onPress={() => data && router.push(page(data))}
    />
  )
}

const styles = themedSheet(() => ({ head: { gap: Spacing.three }, facts: { gap: Spacing.one } }))
