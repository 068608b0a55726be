import { datasheetsProblem, ensureDatasheets } from '@/w40k/data/downloads'
import type { EditionId } from '@/w40k/data/records'
import { listNamesOf } from '@/w40k/sharing/import/language/listNames'
import { type OpponentListResult, readOpponentList } from '@/w40k/sharing/import/opponentList'

/** Reads the opponent's army from a text, a code or a link, for a battle of this edition. Never rejects. */
export async function readOpponentArmy(
  text: string,
  edition?: EditionId,
  displayName?: string,
): Promise<OpponentListResult> {
  try {
    await ensureDatasheets(edition)
  } catch (error) {
    return { kind: 'no-data', message: datasheetsProblem(error, edition) }
  }
  try {
    return await readOpponentList(text, { displayName, edition, loadNames: listNamesOf })
  } catch {
    return { kind: 'no-units' }
  }
}
