import { isSameJson } from '@/basics/fields'
import { isManualTracking } from '@/prefs/trackingMode'
import { isBattleReady } from '@/w40k/data/missions'
import { twistByName } from '@/w40k/data/twists'
import type { SharedArmy } from '@/w40k/lists/armyRecord'
import type { BattleSession } from '../records'
import { secondaryModeFor } from '../rules/cards/secondaryDeck'
import { asGameType } from '../rules/formats/gameTypes'
import { kotcTableOf } from '../rules/formats/kotcBattle'
import { sameArmyList } from '../rules/marks'
import type { SetupChoices } from './choices'

// While a battle runs, the setup shows the battle's choices and updates them when they change.

/** Converts the battle's setup to `SetupChoices`, without the other players' armies and the first turn. */
function setupFromSession(battle: BattleSession) {
  const { rosterId, rosterName, myFactionId, opponentArmy, firstTurn: _ } = battle
  const mode = battle.secondaryMode ?? 'fixed'
  const theirsFixed = !battle.roomCode && secondaryModeFor(battle, 'opponent') === 'fixed'
  const shared = twistByName(battle.twist)?.affectsPrimary === 'mirror'
  return {
    army:
      rosterId && rosterName && myFactionId
        ? { id: rosterId, name: rosterName, factionId: myFactionId }
        : undefined,
    doubles: battle.doubles,
    pointsLimit: battle.pointsLimit,
    gameType: asGameType(battle.gameType),
    kotcTable: kotcTableOf(battle.kotcTable),
    opponentName: battle.opponentName ?? '',
    opponentFactionId: battle.opponentFactionId ?? '',
    opponentDetachments: opponentArmy?.detachments ?? [],
    opponentDisposition: battle.opponentDisposition ?? '',
    opponentBattleReady: isBattleReady(opponentArmy?.battleReady),
    mode,
    oppMode: battle.oppSecondaryMode,
    tracking: isManualTracking(battle) ? 'manual' : 'automatic',
    battlePoints: battle.battlePoints === true,
    manualDraws: battle.manualDraws === true,
    oppManualDraws: battle.oppManualDraws ?? battle.manualDraws === true,
    fixed: mode === 'fixed' ? (battle.secondaries ?? []) : [],
    oppFixed: theirsFixed ? (battle.oppSecondaries ?? []) : [],
    defender: battle.defender,
    twist: battle.twist,
    twistMission: shared ? battle.primaryMission : undefined,
    terrainLayout: battle.terrainLayout ?? 'A',
    teamDisposition: battle.doubles ? battle.myDisposition : undefined,
    linkedCode: battle.roomCode,
    crusadeGame: battle.crusadeGame,
  } satisfies Partial<SetupChoices>
}

/**
 * Returns the battle's army if it has units and isn't the same list as the setup form's army; otherwise the form's
 * army.
 */
export const formListAfterBattleChange = (
  form: SharedArmy | undefined,
  battles: SharedArmy | undefined,
): SharedArmy | undefined => (battles?.units.length && !sameArmyList(form, battles) ? battles : form)

const ARMIES = ['opponentArmy', 'myPartnerArmy', 'opponentPartnerArmy'] as const

/** Updates the choices with what has changed in the battle. The player's other edits stay. */
export function takeBattleSetup(
  choices: SetupChoices,
  before: BattleSession | null,
  now: BattleSession,
): SetupChoices {
  const last = before && setupFromSession(before)
  const changed = Object.entries(setupFromSession(now)).filter(
    ([field, value]) => !last || !isSameJson(value, last[field as keyof typeof last]),
  )
  const next: SetupChoices = { ...choices, ...Object.fromEntries(changed) }
  // If the battle has no list, the chosen one stays.
  next.army ??= choices.army
  for (const army of ARMIES) {
    if (now[army] === before?.[army]) continue
    // Copy a partner's army even if it was entered by hand and has no units. The opponent's faction was copied above.
    const isTypedPartner = army !== 'opponentArmy' && now[army]?.units.length === 0
    next[army] = isTypedPartner ? now[army] : formListAfterBattleChange(choices[army], now[army])
  }
  if (now.firstTurn !== before?.firstTurn) next.firstTurn = now.firstTurn
  return next
}
