import { memo } from 'react'
import { tr } from '@/i18n/tr'
import { TournamentChoice } from '../../tournaments/TournamentChoice'
import { useChangeSetup, useSetup } from '../SetupProvider'
import { EventSection } from './EventSection'

/**
 * Shows the organized event that the battle counts for. If there is none, the player can choose one of their own
 * tournaments.
 */
export const TournamentSection = memo(function TournamentSection() {
  const change = useChangeSetup()
  const { tournament, eventId } = useSetup(({ choices }) => choices)
  if (eventId) return <EventSection />
  return (
    <TournamentChoice
      title={tr('Tournament Game')}
      tag={tournament}
      onChange={(next) => change({ tournament: next })}
    />
  )
})
