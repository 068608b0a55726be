/*
 * Shows which event a battle counts for and lets the player name their opponent, or unlink the
 * event altogether. The link itself lives in the setup choices as a handful of event fields, while
 * the entrants and pairings are loaded from the event service. Loaded pairings are checked against
 * the stored link, and an effect rewrites the choices when the linked game no longer awaits a
 * result. Picking an entrant goes through the same helper as that repair, so both produce the link
 * in the same way.
 */
import { View } from 'react-native'
import { useAuth } from '@/account/AuthProvider'
import { useQuery } from '@/community/useQuery'
import { awaitsResult, pickEventOpponent, type UnplayedRound, unplayedRoundsOf } from '@/events/league'
import type { EventPlayer, Pairing } from '@/events/records'
import { getEventBundle, getEventById } from '@/events/service/reads'
import { tr } from '@/i18n/tr'
import { Spacing, themedSheet } from '@/theme/tokens'
import { FieldButton } from '@/ui/FieldButton'
import { FormPanel } from '@/ui/FormPanel'
import { LinkButton } from '@/ui/LinkButton'
import { PickerRow, PickerSheet } from '@/ui/PickerSheet'
import { usePageEffect } from '@/ui/pageOpening'
import { SheetHost, useSheetController } from '@/ui/sheetController'
import { Text } from '@/ui/Text'
import { useChangeSetup, useSetup } from '../SetupProvider'

/**
 * Derived from one loaded event bundle and the signed-in user, so the three lists agree with each
 * other.
 */
interface Entrants {
  others: readonly EventPlayer[]
  /** The player's unreported games in this event. */
  unplayed: readonly UnplayedRound[]
  /** The games that a battle can still count for. Undefined if it isn't known which entrant the player is. */
  open?: readonly Pairing[]
}

/**
 * A shared constant rather than a fresh object, so that `unplayed` keeps its identity between
 * renders while nothing is loaded. The effect below depends on that array and would otherwise run
 * on each render.
 */
const NOBODY: Entrants = { others: [], unplayed: [] }
/**
 * Each field is named with undefined because this object is passed as a change: a key left out
 * would not say that the field has to be cleared.
 */
const NO_LINK = {
  eventId: undefined,
  eventPairingId: undefined,
  eventName: undefined,
  eventKind: undefined,
  eventOpponentId: undefined,
}

/** Loads the event's other players, and the games that still need a result from this player. */
function useEntrants(eventId: string | undefined) {
  const userId = useAuth().user?.id
  // The user id is part of the key because the result depends on who is asking: another account
  // gets different `others`, `unplayed` and `open`. Without an event the key is falsy, and the
  // non-null assertions in the loaders count on not being reached then.
  const key = eventId && `${eventId}|${userId}`
  const event = useQuery(key, () => getEventById(eventId!))
  const entrants = useQuery<Entrants>(key, async () => {
    const { data, error } = await getEventBundle(eventId!)
    if (error !== null) return { data: null, error }
    const { players, pairings } = data
    // Without a matching entrant, `me` stays undefined: nobody is filtered out as the player,
    // `unplayed` is empty and `open` is undefined instead of an empty list. The stale check needs
    // that difference.
    const me = userId ? players.find((player) => player.userId === userId) : undefined
    return {
      data: {
        others: players.filter((player) => !player.dropped && player !== me),
        unplayed: me ? unplayedRoundsOf(pairings, me.id) : [],
        open: me && pairings.filter((game) => awaitsResult(game, me.id)),
      },
      error: null,
    }
  })
  return { isGone: event.data === null, entrants: entrants.data }
}

/** The event that the battle counts for, and the player's opponent in that event. */
export function EventSection() {
  const change = useChangeSetup()
  const picker = useSheetController<'entrants'>()
  const { eventId, eventName, eventPairingId, eventOpponentId } = useSetup(({ choices }) => choices)
  // A pairing with no opponent id is a fixed game, so the picker is hidden. A pairing that does
  // have an opponent id keeps the picker, so the choice can still be changed.
  const asksOpponent = !eventPairingId || eventOpponentId !== undefined
  const { isGone, entrants } = useEntrants(eventId)
  const { others, unplayed, open } = entrants ?? NOBODY
  const opponent = others.find(({ id }) => id === eventOpponentId)
  const game = open?.find(({ id }) => id === eventPairingId)

  // If the linked game has been reported in the meantime, this battle must be a different game.
  const isStale = eventPairingId !== undefined && open !== undefined && !game
  // An undefined `open` never counts as stale, so a link survives loading, a failed load and a
  // player who can't be matched to an entrant.
  usePageEffect(() => {
    // With a known opponent the link is worked out again from the games still unplayed. Without
    // one there is nothing to search by, so the whole event link is dropped.
    if (isStale) change(eventOpponentId ? pickEventOpponent(eventOpponentId, unplayed) : NO_LINK)
  }, [isStale, eventOpponentId, unplayed, change])

  // The order matters: a matched game with an opponent is the most specific case and names the
  // round. Next comes the fixed pairing, and only then the cases where an opponent is, or still
  // has to be, picked.
  const purpose = () => {
    if (game && eventOpponentId)
      return tr('This game counts as your Round {round} game against {name}.', {
        round: game.round,
        name: opponent?.name ?? tr('n/a'),
      })
    if (!asksOpponent) return tr('The result reports to the bracket automatically.')
    if (opponent) return tr('The result reports to the standings when the battle ends.')
    return tr('Pick who you played to report this game.')
  }
  const none = others.length ? tr('Choose an entrant') : tr('No other entrants yet')
  return (
    <FormPanel accent>
      <View style={styles.head}>
        <Text variant="label" tone="accent" style={styles.label}>
          {tr('EVENT GAME')}
        </Text>
        <LinkButton small label={tr('UNLINK')} onPress={() => change(NO_LINK)} />
      </View>
      <Text variant="subheading" numberOfLines={2}>
        {eventName ?? tr('Organized play')}
      </Text>
      <Text variant="bodySm" tone="secondary">
        {purpose()}
      </Text>
      {asksOpponent && (
        <FieldButton
          placeholder={!opponent}
          label={isGone ? tr('This event is no longer available.') : (opponent?.name ?? none)}
          accessibilityLabel={`${tr('OPPONENT')} ${opponent?.name ?? none}`}
          {...picker.way('entrants')}
        />
      )}
      <SheetHost of={picker}>
        {(_, isOpen) => (
          <PickerSheet
            visible={isOpen}
            onClose={picker.close}
            eyebrow={tr('EVENT GAME')}
            title={tr('Who Did You Play?')}
          >
            {others.map(({ id, name }) => (
              <PickerRow
                key={id}
                label={name}
                chosen={id === eventOpponentId}
                onPress={() => {
                  change(pickEventOpponent(id, unplayed))
                  picker.close()
                }}
              />
            ))}
            {!others.length && (
              <Text tone="muted">
                {isGone
                  ? tr('This event is no longer available.')
                  : tr('No other entrants have joined this event yet.')}
              </Text>
            )}
          </PickerSheet>
        )}
      </SheetHost>
    </FormPanel>
  )
}

const styles = themedSheet(() => ({
  head: { flexDirection: 'row', alignItems: 'center', gap: Spacing.two },
  label: { flex: 1 },
}))
