import { genId, newId } from '@/basics/ids'
import { tr } from '@/i18n/tr'
import { takesTheSeat } from '@/lists/newListsActive'
import { EDITION_NAMES } from '@/prefs/editions'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { confirm } from '@/ui/confirm'
import { useEditionId } from '@/w40k/data/edition'
import { rosterEdition } from '@/w40k/data/registry'
import { defaultDp } from '@/w40k/lists/loadout/points'
import { useRosters } from '@/w40k/lists/RostersProvider'
import type { Roster } from '@/w40k/lists/records'
import { duplicateRosterTx } from '@/w40k/lists/transactions'

interface Copy {
  /** Prefix of the new list's id. */
  prefix: string
  name: string
  /** Notes on what the copy lacks, compared with the original. */
  lacks: readonly string[]
}

/** Returns a function that copies somebody else's list to the player's own. */
export function useCopyList() {
  const { importRoster, getRoster, activeRosterId } = useRosters((state) => ({
    importRoster: state.importRoster,
    getRoster: state.getRoster,
    activeRosterId: state.activeRosterId,
  }))
  const { setFaction } = useFactionTheme()
  const shown = useEditionId()
  return (list: Roster, { prefix, name, lacks }: Copy) => {
    const isActive = takesTheSeat(activeRosterId, (id) => getRoster(id) !== undefined)
    const points = list.pointsLimit || list.units.reduce((sum, unit) => sum + unit.points, 0)
    const dpLimit = defaultDp(points)
    // Give the units new uids. The original ones are just positions, such as "arc-0", so the copies of two lists would
    // share their units' photos.
    importRoster({ ...duplicateRosterTx(list, { id: newId(prefix), name }, genId), dpLimit })
    setFaction(list.factionId, list.colour)
    const edition = rosterEdition(list)
    const where = isActive ? tr('It is now your active force.') : tr('It’s now at the top of your lists.')
    const isShown = edition === shown
    confirm({
      // Name the copy's edition if the app is showing another edition: the copy isn't listed there.
      eyebrow: isShown ? undefined : tr(EDITION_NAMES[edition]).toUpperCase(),
      title: tr('Copied To Your Lists'),
      message: [...(isShown ? [where] : []), ...lacks].join('\n\n'),
    })
  }
}
