/*
 * Shows at most one of two dialogs about things made before signing in. Lists, games, tournaments
 * and models each have an offer of their own; as long as one is open, `Offer` asks about them all
 * in a single question and passes the answer on to each that asked. Otherwise `Notice` tells how
 * many lists have been added, and stays hidden at zero.
 */
import { useState } from 'react'
import { View } from 'react-native'
import { useAnswerModelsOffer, useCollection } from '@/collection/CollectionProvider'
import { tr, trn } from '@/i18n/tr'
import { madeBeforeSignInText } from '@/lists/ShelfOffer'
import type { SignedOutItemsOffer } from '@/sync/signedOut'
import { Spacing, themedSheet } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { LinkButton } from '@/ui/LinkButton'
import { SheetHeader } from '@/ui/SheetHeader'
import { Text } from '@/ui/Text'
import { useBattles } from '@/w40k/battle/BattlesProvider'
import { tournamentRuns, useTournamentRuns } from '@/w40k/battle/log/useTournamentRuns'
import { useRosters } from '@/w40k/lists/RostersProvider'
import { PromptCard } from './PromptCard'

/** Asks what to do with everything made before signing in, or says that lists have been added to the account. */
export function AnonRostersPrompt() {
  // An object or null, because the dialog needs names as well as a count. The other three offers
  // are plain numbers, where 0 means that there is nothing to ask.
  const lists = useRosters((state) => state.anonRostersOffer)
  const adopted = useRosters((state) => state.anonRostersAdopted)
  const games = useBattles((state) => state.offer?.count ?? 0)
  const tournaments = useTournamentRuns((state) => state.offer?.count ?? 0)
  const models = useCollection((state) => state.offer)
  // Questions go before the notice. An offer that the player has only put off still counts here,
  // so it holds the notice back as well.
  if (lists || games || tournaments || models)
    return <Offer lists={lists} games={games} tournaments={tournaments} models={models} />
  return <Notice count={adopted} />
}

interface OfferProps {
  /**
   * Its `isFirst` picks the caption: if false, the text says that the account already has lists on
   * this device; otherwise the general text is shown.
   */
  lists: SignedOutItemsOffer | null
  games: number
  tournaments: number
  models: number
}

/** Asks in one dialog whether to add to the account everything that was made before signing in. */
function Offer({ lists, games, tournaments, models }: OfferProps) {
  const adoptLists = useRosters((state) => state.adoptAnonRosters)
  const declineLists = useRosters((state) => state.declineAnonRosters)
  const answerGames = useBattles((state) => state.answerOffer)
  const answerModels = useAnswerModelsOffer()
  /**
   * Whether the player has closed the question without an answer. It then comes back at the next start, unlike after a
   * "No".
   */
  const [isPutOff, setPutOff] = useState(false)
  // Passes one answer to each part that has an offer, and leaves the others alone. Nothing here
  // hides the dialog: it goes when the parent finds no offer left. The last three calls are not
  // waited for.
  const answer = (yes: boolean) => {
    // Picks one of the two functions first, then calls it.
    if (lists) (yes ? adoptLists : declineLists)()
    if (games) void answerGames(yes)
    if (tournaments) void tournamentRuns.answerOffer(yes)
    if (models) void answerModels(yes)
  }
  const count = lists?.count ?? 0
  const names = lists?.names ?? []
  // There may be fewer names than lists: with 12 lists and 5 names, this is 7 for the "and {n}
  // more" line. Without an offer of lists it is 0, and the line is left out.
  const more = count - names.length
  // Decides the title only when no lists are offered. Lists come first, then games and
  // tournaments, so models are named only when they are alone.
  const played = games + tournaments > 0
  return (
    <PromptCard visible={!isPutOff} onRequestClose={() => setPutOff(true)}>
      <SheetHeader
        eyebrow={tr('BEFORE YOU SIGNED IN')}
        title={
          lists
            ? trn(count, 'Keep Your Army List?', 'Keep Your Army Lists?')
            : played
              ? tr('Keep Your Games?')
              : tr('Keep Your Models?')
        }
        caption={
          lists && !lists.isFirst
            ? trn(
                count,
                'You built an army before signing in, and this account already has lists on this device. Add it too?',
                'You built {n} armies before signing in, and this account already has lists on this device. Add them too?',
              )
            : madeBeforeSignInText()
        }
      />
      <View style={styles.names}>
        {names.map((name, index) => (
          <Text key={index} numberOfLines={1}>
            {name}
          </Text>
        ))}
        {more > 0 ? <Text tone="muted">{trn(more, 'and {n} more', 'and {n} more')}</Text> : null}
        {games > 0 ? <Text>{trn(games, '{n} logged game', '{n} logged games')}</Text> : null}
        {tournaments > 0 ? <Text>{trn(tournaments, '{n} tournament', '{n} tournaments')}</Text> : null}
        {models > 0 ? <Text>{trn(models, '{n} model', '{n} models')}</Text> : null}
      </View>
      <AccentButton
        fullWidth
        title={trn(count + games + tournaments + models, 'Add It To My Account', 'Add Them To My Account')}
        onPress={() => answer(true)}
      />
      <LinkButton quiet align="center" label={tr('Leave them signed out')} onPress={() => answer(false)} />
    </PromptCard>
  )
}

/**
 * Rendered whenever there is no offer, so a `count` of 0 is an ordinary case that keeps the dialog
 * hidden.
 */
function Notice({ count }: { count: number }) {
  // Both the button and a request to close call this, so the notice can't be put off as the offer
  // can.
  const acknowledge = useRosters((state) => state.ackAnonRosters)
  return (
    <PromptCard visible={count > 0} onRequestClose={acknowledge}>
      <SheetHeader
        eyebrow={tr('BEFORE YOU SIGNED IN')}
        title={trn(count, 'Your Army Came With You', 'Your Armies Came With You')}
        caption={trn(
          count,
          'The army you built before signing in is now on your account, and syncs to your other devices.',
          'The {n} armies you built before signing in are now on your account, and sync to your other devices.',
        )}
      />
      <AccentButton fullWidth title={tr('Got It')} onPress={acknowledge} />
    </PromptCard>
  )
}

const styles = themedSheet(() => ({
  names: { gap: Spacing.one },
}))
