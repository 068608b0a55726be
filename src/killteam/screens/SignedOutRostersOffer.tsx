import { trn } from '@/i18n/tr'
import { ShelfOffer } from '@/lists/ShelfOffer'
import { rosters, useKillTeam } from '../lists/rosters'

/** Offers to add rosters to the account if they were made before signing in. `forBattle`: see `ShelfOffer`. */
export function SignedOutRostersOffer({ forBattle }: { forBattle?: boolean }) {
  const offer = useKillTeam((state) => state.offer)
  const n = offer?.count ?? 0
  return (
    <ShelfOffer
      offer={offer}
      forBattle={forBattle}
      title={trn(n, 'Keep Your Roster?', 'Keep Your Rosters?')}
      caption={trn(
        n,
        'You made a roster on this device before signing in, and this account already has rosters here. Add it too?',
        'You made {n} rosters on this device before signing in, and this account already has rosters here. Add them too?',
      )}
      onAnswer={rosters.answerOffer}
    />
  )
}
