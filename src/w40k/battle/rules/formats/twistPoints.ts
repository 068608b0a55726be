import type { BySide } from '@/battle/sides'
import { EDITION_IF_UNNAMED } from '@/w40k/data/editionIds'
import type { EditionId } from '@/w40k/data/records'
import { getFactionData } from '@/w40k/data/registry'
import { KOTC } from '@/w40k/lists/formats/kotc'
import type { BattleSession } from '../../records'
import { isKotcGame } from './gameTypes'

/** Total Detachment Points of the detachments; undefined if one of them is not known. */
export function detachmentPoints(
  edition: EditionId | undefined,
  factionId: string | undefined,
  names: readonly string[] | undefined,
): number | undefined {
  if (!factionId || !names?.length) return undefined
  const known = getFactionData(edition ?? EDITION_IF_UNNAMED, factionId)?.detachments
  const points = names.map((name) => known?.find((detachment) => detachment.name === name)?.dp)
  return points.every((dp) => typeof dp === 'number') ? points.reduce((sum, dp) => sum + dp, 0) : undefined
}

/** The Detachment Points that decided who chose the twist in a King of the Colosseum game. */
export function recordedTwistDp(battle: BattleSession): BySide<number> | undefined {
  if (!isKotcGame(battle)) return undefined
  const { opponentArmy } = battle
  const me = detachmentPoints(KOTC.edition, battle.myFactionId, battle.myDetachments)
  const opponent = detachmentPoints(
    opponentArmy?.edition,
    battle.opponentFactionId,
    opponentArmy?.detachments,
  )
  return me === undefined || opponent === undefined ? undefined : { me, opponent }
}
