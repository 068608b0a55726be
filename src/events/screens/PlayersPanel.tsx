/*
 * Lists everybody in the event with their army, faction and detachments, and marks the reader's
 * own row. For those who run the event, guests' rows also show a claim code, which the panel loads
 * separately and hands to each row by player id. The rows take the event and the reader from the
 * event context.
 */
import { View } from 'react-native'
import { ReportNameButton } from '@/community/ReportNameButton'
import { useQuery } from '@/community/useQuery'
import { activePlayerCount } from '@/events/entryRules'
import type { EventPlayer } from '@/events/records'
import { guestClaimsAvailable, listGuestCodes } from '@/events/service/reads'
import { tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { Factions } from '@/theme/factionThemes'
import { themedSheet } from '@/theme/tokens'
import { Panel } from '@/ui/Panel'
import { Text } from '@/ui/Text'
import { ColourBar } from './ColourBar'
import { useEvent } from './EventProvider'
import { HighlightableRow } from './GameRow'

/**
 * One shared empty map serves as the result whenever there are no codes, so its identity doesn't
 * change between renders.
 */
const NO_CODES: ReadonlyMap<string, string> = new Map()

/** The claim codes of guests, for those who run the event. */
function useGuestCodes(): ReadonlyMap<string, string> {
  // Guests are the players whose userId is null.
  const { event, players, runs } = useEvent()
  const guests = players.filter(({ userId }) => userId === null).map(({ id }) => id)
  // The key is the guests' ids joined by commas, such as "a,b", so it changes when a guest joins
  // or leaves. It is undefined for readers who don't run the event, and when there are no guests.
  const codes = useQuery(runs && guests.length ? guests.join() : undefined, async () =>
    (await guestClaimsAvailable()) ? listGuestCodes(event.id) : { data: NO_CODES, error: null },
  )
  // While the codes are loading, or if loading gives no data, the rows simply show no code.
  return codes.data ?? NO_CODES
}

/** Everybody who has joined. Starts collapsed once there are games above it. */
export function PlayersPanel() {
  const { event, players, pairings } = useEvent()
  const codes = useGuestCodes()
  // Gives "12/16" with a limit of 16, and just "12" without a limit. The rows below include
  // players who have dropped out.
  const count = `${activePlayerCount(players)}${event.maxPlayers ? `/${event.maxPlayers}` : ''}`
  return (
    <Panel collapsible defaultCollapsed={pairings.length > 0} title={tr('Players ({count})', { count })}>
      {players.map((player) => (
        <PlayerRow key={player.id} player={player} guestCode={codes.get(player.id)} />
      ))}
      {!players.length && (
        <Text variant="bodySm" tone="muted">
          {tr('Nobody has joined yet.')}
        </Text>
      )}
    </Panel>
  )
}

function PlayerRow({ player, guestCode }: { player: EventPlayer; guestCode: string | undefined }) {
  const { event, me } = useEvent()
  const { id, name, armyName, factionId, detachments, dropped, userId } = player
  // An id that has no entry in Factions still gets a row: the id itself stands in for the name,
  // and there is no accent.
  const faction = factionId ? Factions[factionId] : undefined
  const facts = [
    armyName,
    factionId ? tg(faction?.name ?? factionId) : tr('Faction TBD'),
    dropped && tr('DROPPED'),
  ]
  // Without a player of their own, readers match no row, so every row offers to report the name.
  const mine = id === me?.id
  return (
    <HighlightableRow mine={mine} faded={dropped}>
      <ColourBar accent={faction?.accent} />
      <View style={styles.texts}>
        <Text numberOfLines={1}>
          {name}
          {mine && `  ${tr('(you)')}`}
        </Text>
        <Text variant="caption" tone="muted">
          {facts.filter(Boolean).join(' · ')}
        </Text>
        {detachments.length > 0 && (
          <Text variant="caption" tone="muted">
            {detachments.map((detachment) => tg(detachment)).join(' · ')}
          </Text>
        )}
        {userId === null && guestCode && (
          <Text variant="caption" tone="accent" selectable>
            {tr('Guest code {code}', { code: guestCode })}
          </Text>
        )}
      </View>
      {!mine && (
        <ReportNameButton name={name} context="event" contextId={event.id} accent={faction?.accent} />
      )}
    </HighlightableRow>
  )
}

const styles = themedSheet(() => ({ texts: { flex: 1, minWidth: 0 } }))
