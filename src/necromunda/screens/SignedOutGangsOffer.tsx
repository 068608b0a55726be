import { trn } from '@/i18n/tr'
import { ShelfOffer } from '@/lists/ShelfOffer'
import { gangs, useNecromunda } from '../lists/gangs'

/** Asks what to do with gangs that were made before signing in. `forBattle`: see `ShelfOffer`. */
export function SignedOutGangsOffer({ forBattle }: { forBattle?: boolean }) {
  const offer = useNecromunda((state) => state.offer)
  const n = offer?.count ?? 0
  return (
    <ShelfOffer
      offer={offer}
      forBattle={forBattle}
      title={trn(n, 'Keep Your Gang?', 'Keep Your Gangs?')}
      caption={trn(
        n,
        'You made a gang on this device before signing in, and this account already has gangs here. Add it too?',
        'You made {n} gangs on this device before signing in, and this account already has gangs here. Add them too?',
      )}
      onAnswer={gangs.answerOffer}
    />
  )
}
