import type { BySide } from '@/battle/sides'
import { tr } from '@/i18n/tr'
import { Factions } from '@/theme/factionThemes'
import type { BattleSession } from '@/w40k/battle/records'
import { teamLabel } from '@/w40k/battle/rules/formats/teams'

/** The fields of a battle that name its players. */
export const PLAYER_NAME_FIELDS = [
  'doubles',
  'myName',
  'myPartnerName',
  'opponentName',
  'opponentPartnerName',
  'opponentFactionId',
] as const

type Named = Pick<BattleSession, (typeof PLAYER_NAME_FIELDS)[number]>

/** The players' names, as the screens of a battle show them. */
export const playerNames = (battle: Named) => ({
  me: battle.myName || tr('You'),
  myPartner: battle.myPartnerName || tr('Teammate'),
  opponent: battle.opponentName || Factions[battle.opponentFactionId ?? '']?.name || tr('Opponent'),
  theirPartner: battle.opponentPartnerName || tr('Their Teammate'),
})

/** Names of both sides: "Ana & Bo" for a side of two players. */
export function sideNames(battle: Named): BySide<string> {
  const { me, opponent } = playerNames(battle)
  if (!battle.doubles) return { me, opponent }
  return {
    me: teamLabel([me, battle.myPartnerName], tr('You')),
    opponent: teamLabel([opponent, battle.opponentPartnerName], tr('Opponent')),
  }
}
