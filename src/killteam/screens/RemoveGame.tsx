import { askToDelete } from '@/battle/askToDelete'
import { tr } from '@/i18n/tr'
import { IconButton } from '@/ui/IconButton'
import { removeGame } from '../lists/games'
import type { KTGameRecord } from '../lists/records'
import { rosters } from '../lists/rosters'

interface RemoveGameProps {
  rosterId: string
  game: KTGameRecord
}

/** Button in a game's row that removes the game, if it was recorded by mistake. */
export const RemoveGame = ({ rosterId, game }: RemoveGameProps) => (
  <IconButton
    icon="close"
    label={tr('Remove {name}', { name: tr('vs {name}', { name: game.opponent }) })}
    onPress={() => askToDelete(() => rosters.editAside(rosterId, (roster) => removeGame(roster, game.id)))}
  />
)
