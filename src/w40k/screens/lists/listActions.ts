import { useRouter } from 'expo-router'
import { useMemo } from 'react'
import { tr } from '@/i18n/tr'
import { isLocked } from '@/lists/locks'
import { takesTheSeat } from '@/lists/newListsActive'
import { singleTap } from '@/platform/doubleTap'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { confirm } from '@/ui/confirm'
import { useWayToPage } from '@/ui/wayTo'
import { battles } from '@/w40k/battle/BattlesProvider'
import { unsettledCrusadeGames } from '@/w40k/battle/rules/formats/crusade'
import { isCrusadeForce } from '@/w40k/lists/crusade/records'
import { refuseHeld } from '@/w40k/lists/editGuard'
import { useRosters } from '@/w40k/lists/RostersProvider'
import type { Roster } from '@/w40k/lists/records'
import { isSubmitted } from '@/w40k/lists/submittedLists'

/** Warning about anything else that is lost when the list is deleted. */
function deletionWarning(roster: Roster, getRoster: (id: string) => Roster | undefined): string | undefined {
  if (roster.crusade)
    return tr('Its Crusade is lost too: every unit’s Crusade card, the Requisition points and the log.')
  const force = roster.crusadeArmyOf === undefined ? undefined : getRoster(roster.crusadeArmyOf)
  if (!isCrusadeForce(force)) return undefined
  const log = battles.data.getState().battles
  const left = unsettledCrusadeGames(log, force, (id) => (id === roster.id ? undefined : getRoster(id)))
  return left.length < unsettledCrusadeGames(log, force, getRoster).length
    ? tr(
        'A Crusade battle fought with this list isn’t settled yet. Once the list is deleted, you can’t settle it.',
      )
    : undefined
}

export type ListActions = ReturnType<typeof useListActions>

/** The actions of the cards on the Lists page. */
export function useListActions() {
  const router = useRouter()
  const wayTo = useWayToPage()
  const { setFaction } = useFactionTheme()
  const { activeRosterId, ...store } = useRosters((state) => ({
    activeRosterId: state.activeRosterId,
    getRoster: state.getRoster,
    setActiveRoster: state.setActiveRoster,
    duplicateRoster: state.duplicateRoster,
    setRosterLocked: state.setRosterLocked,
    deleteRoster: state.deleteRoster,
  }))
  const { getRoster, setActiveRoster, duplicateRoster, setRosterLocked, deleteRoster } = store

  return useMemo(() => {
    const askToUnlock = ({ id }: Roster, message: string) =>
      confirm({
        title: tr('List Locked'),
        message,
        buttons: [
          { text: tr('Cancel'), style: 'cancel' },
          { text: tr('Unlock'), onPress: () => setRosterLocked(id, false) },
        ],
      })

    return {
      wayOf: ({ id }: Roster) => wayTo('roster/[id]', { id }),

      setActive({ id, factionId, colour }: Roster) {
        setActiveRoster(id)
        setFaction(factionId, colour)
      },

      duplicate: singleTap(({ id, factionId, colour }: Roster) => {
        const seated = takesTheSeat(activeRosterId, (active) => getRoster(active) !== undefined)
        duplicateRoster(id)
        if (seated) setFaction(factionId, colour)
      }),

      rename(roster: Roster) {
        const { id, name } = roster
        if (isSubmitted(roster)) refuseHeld(roster)
        else if (isLocked(roster)) askToUnlock(roster, tr('Unlock “{name}” to rename it.', { name }))
        else router.push({ pathname: '/roster/[id]', params: { id, rename: '1' } })
      },

      toggleLock: (roster: Roster) => setRosterLocked(roster.id, !isLocked(roster)),

      remove(roster: Roster) {
        const { id, name } = roster
        if (isSubmitted(roster)) return refuseHeld(roster)
        if (isLocked(roster)) return askToUnlock(roster, tr('Unlock “{name}” to delete it.', { name }))
        confirm({
          title: tr('Delete List'),
          message: [
            tr("Delete “{name}”? This can't be undone.", { name }),
            deletionWarning(roster, getRoster),
          ]
            .filter(Boolean)
            .join(' '),
          buttons: [
            { text: tr('Cancel'), style: 'cancel' },
            { text: tr('Delete'), style: 'destructive', onPress: () => void deleteRoster(id) },
          ],
        })
      },
    }
  }, [
    router,
    wayTo,
    setFaction,
    activeRosterId,
    getRoster,
    setActiveRoster,
    duplicateRoster,
    setRosterLocked,
    deleteRoster,
  ])
}
