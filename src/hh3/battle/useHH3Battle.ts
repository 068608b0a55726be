import { backend } from '@/backend/client'
import { hydrateClock } from '@/battle/clockStore'
import { tr } from '@/i18n/tr'
import { storage } from '@/platform/storage'
import { whenLoaded } from '@/sync/whenLoaded'
import { confirm } from '@/ui/confirm'
import { useStoreWhileVisible } from '@/ui/useStoreWhileVisible'
import { syncClockWithBattle } from './battleClock'
import { createHH3BattleStore, type HH3BattleState } from './battleStore'
import { battleLog } from './log/useHH3Log'

export const spectatorText = () => tr('You’re watching: only the two sides can change the battle.')

/** The only store of the running battle, for the lifetime of the app. Change the battle through it. */
export const hh3Battle = createHH3BattleStore(
  storage,
  backend,
  battleLog.amend,
  (isTaken) =>
    confirm({
      eyebrow: tr('Linked Battle'),
      title: tr('Watching'),
      message: isTaken
        ? tr('Another device holds this side, so you can only watch the battle here.')
        : spectatorText(),
    }),
  async (id) => {
    await whenLoaded(battleLog.data)
    return battleLog.get(id) !== undefined
  },
)

hh3Battle.data.subscribe(syncClockWithBattle)
void hydrateClock().then(() => syncClockWithBattle(hh3Battle.data.getState()))

/** Re-renders the caller when what it selects changes; on a covered page, only once the page is visible again. */
export const useHH3Battle = <T>(select: (state: HH3BattleState) => T): T =>
  useStoreWhileVisible(hh3Battle.data, select)
