import type { Side } from '@/battle/sides'
import { tr } from '@/i18n/tr'
import { confirm } from '@/ui/confirm'
import { datasheetsProblem, ensureDatasheets } from '@/w40k/data/downloads'
import type { Roster } from '@/w40k/lists/records'

/** The list picked last for each side: one whose datasheets took longer to come doesn't take its place. */
const last = new Map<Side, Roster>()

/** The datasheets of another edition than the one on the screen may be still to come. */
export async function pickOnceReadable(
  side: Side,
  roster: Roster,
  isReadable: boolean,
  onPick: () => void,
): Promise<void> {
  last.set(side, roster)
  const isLast = () => last.get(side) === roster
  try {
    if (!isReadable) await ensureDatasheets(roster.edition)
    if (isLast()) onPick()
  } catch (error) {
    if (!isLast()) return
    confirm({
      title: tr('Datasheets Unavailable'),
      message: datasheetsProblem(error, roster.edition),
    })
  }
}
