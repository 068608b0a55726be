/*
 * Offers to delete a round that was paired by mistake, and hides itself when the round has to
 * stay. It reads the round's matches and games from the event, works out how many were played, and
 * asks for confirmation before it runs the deletion that fits a team round or a round of single
 * games.
 */
import { organizerRounds } from '@/events/league'
import { deleteOrganizerRound, deleteTeamMatches } from '@/events/service/rounds'
import { tr, trn } from '@/i18n/tr'
import { AccentButton } from '@/ui/AccentButton'
import { confirm } from '@/ui/confirm'
import { type EventActionRunner, useEvent } from '../EventProvider'

/** Deletes a round if none of its games was played. In open events, deletes only the games that weren't played. */
export function TakeBackButton({ round, busy, run }: EventActionRunner & { round: number }) {
  const { event, pairings, matches, isOpen } = useEvent()
  const ofTeams = matches.some((match) => match.round === round)
  const games = organizerRounds(pairings).filter((game) => game.round === round)
  // A disputed game counts as played even without a settled result, since somebody has reported
  // it.
  const spared = games.filter(({ result, disputed }) => result || disputed).length
  const played = matches.some((match) => match.round === round && (match.result || match.disputed))
  // A team round stays as soon as one match or game was played. Otherwise, with 1 of 4 games
  // played, the button shows only in an open event, where the other 3 can go. With no games at
  // all, 0 equals 0 and it is hidden.
  if (ofTeams ? played || spared > 0 : spared === games.length || (spared > 0 && !isOpen)) return null
  const ask = () =>
    confirm({
      title: tr('Take Back Round {round}?', { round }),
      message: [
        ofTeams
          ? tr('Its matches are deleted, with the games in them.')
          : tr('Its games without a result are deleted.'),
        spared > 0 && trn(spared, '{n} game that was played stays.', '{n} games that were played stay.'),
      ]
        .filter(Boolean)
        .join(' '),
      buttons: [
        { text: tr('Cancel'), style: 'cancel' },
        {
          text: tr('Take It Back'),
          style: 'destructive',
          onPress: () =>
            void run(() =>
              ofTeams ? deleteTeamMatches(event.id, round) : deleteOrganizerRound(event.id, round),
            ),
        },
      ],
    })
  return (
    <AccentButton
      fullWidth
      variant="ghost"
      title={tr('Take Back Round {round}', { round })}
      disabled={busy}
      onPress={ask}
    />
  )
}
