import { tr } from '@/i18n/tr'
import { confirm } from '@/ui/confirm'
import { datasheetsProblem, ensureDatasheets } from '@/w40k/data/downloads'
import type { Roster } from '@/w40k/lists/records'

/** The datasheets of another edition than the one on the screen may be still to come. */
export async function pickOnceReadable(roster: Roster, onPick: (roster: Roster) => void): Promise<void> {
  try {
    await ensureDatasheets(roster.edition)
    onPick(roster)
  } catch (error) {
    confirm({
      title: tr('Datasheets Unavailable'),
      message: datasheetsProblem(error, roster.edition),
    })
  }
}
