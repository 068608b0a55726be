import { tr } from '@/i18n/tr'
import type { BattleEngine } from '@/w40k/battle/engine/engine'
import type { BattleSession, SpawnedUnit } from '@/w40k/battle/records'
import { activePicks } from '@/w40k/battle/rules/choices/armyChoicePicks'
import {
  type ArmyChoice,
  armyChoicesFor,
  cardChoicesFor,
  choiceOptions,
  choiceRow,
  detachmentRowsFor,
  preBattleChoicesFor,
  teamSharesRule,
} from '@/w40k/battle/rules/choices/armyChoices'
import { forceKindOf } from '@/w40k/battle/rules/formats/doubles'
import { type DatasheetRouteParams, sheetMarkPlan } from '@/w40k/battle/rules/sheetMarks'
import { getFactionData, rosterEdition } from '@/w40k/data/registry'
import type { BattleChoice } from '@/w40k/datasheets/derived/records'
import type { Roster } from '@/w40k/lists/records'

// The part of the running battle that a datasheet shows and changes.

/** What a datasheet may show (`reads`) and change (`writes`) in the running battle. */
export interface DatasheetBattleAccess extends ReturnType<typeof sheetMarkPlan> {
  /** Whether the sheet was opened from the battle, for the player's own army. */
  own: boolean
}

export interface DatasheetBattleData extends DatasheetBattleAccess {
  round?: number
  twist?: string
  /** Destroyed units of the side that the sheet's unit belongs to. */
  destroyed?: readonly string[]
  /** The battle's choices as text, so that the sheet is derived again only when they change. */
  choices: string
  /** Set if the sheet was opened for a unit that a rule added during the battle. */
  onTable?: SpawnedUnit
}

export type BattleSheetRoute = DatasheetRouteParams & { spawnedId?: string }

export function datasheetBattleData(
  route: BattleSheetRoute,
  engine: BattleEngine,
  list: Roster | undefined,
): DatasheetBattleData {
  const { session, destroyedUnits, spawnedUnits, activationRows } = engine
  const plan = sheetMarkPlan(route, session, engine.canMarkDestroyed, list?.id)
  const onTable = route.spawnedId ? spawnedUnits.find(({ id }) => id === route.spawnedId) : undefined
  if (!session || !plan.reads) return { ...plan, own: false, choices: '', onTable }
  const own = route.opp !== '1'
  const choices = [...pickedRows(route, session, list), ...(plan.side === 'me' ? activationRows : [])]
  return {
    ...plan,
    own,
    round: own ? session.round : undefined,
    twist: session.twist,
    destroyed: destroyedUnits[plan.side],
    choices: choices.length ? JSON.stringify(choices) : '',
  }
}

export const battleChoicesIn = (choices: string): BattleChoice[] | undefined =>
  choices ? JSON.parse(choices) : undefined

/** The choices that the sheet's player has made for their army rules. */
function pickedRows(
  route: DatasheetRouteParams,
  session: BattleSession,
  list: Roster | undefined,
): BattleChoice[] {
  const { edition, myFactionId = '', myDetachments, myPartnerArmy, myPartnerName } = session
  const ownChoices = armyChoicesFor(myFactionId, myDetachments, edition)
  const picks = activePicks(session, 'me')
  if (route.opp !== '1') return rowsOf(ownChoices, picks, myFactionId, list)

  if (route.army !== 'my-partner' || !myPartnerArmy) return []
  const { faction, detachments } = myPartnerArmy
  const choices = armyChoicesFor(faction, detachments, edition)
  const unified = forceKindOf([myFactionId, faction]) === 'unified'
  const shared = choices
    .filter((choice) => teamSharesRule(choice, unified, ownChoices))
    .map(({ rule }) => rule)
  const theirs = activePicks(session, 'me', myPartnerName || tr('Teammate'))
  return rowsOf(choices, [...theirs, ...picks.filter(({ rule }) => shared.includes(rule))], faction, list)
}

function rowsOf(
  ofArmy: readonly ArmyChoice[],
  picks: ReturnType<typeof activePicks>,
  factionId: string,
  list: Roster | undefined,
): BattleChoice[] {
  const faction = getFactionData(rosterEdition(list), factionId)
  const units = list?.units.map(({ name }) => name) ?? []
  const choices = [...ofArmy, ...cardChoicesFor(faction, units), ...preBattleChoicesFor(faction, units)]
  if (!choices.length) return []
  return picks.flatMap((pick) => {
    const choice = choices.find(({ rule }) => rule === pick.rule)
    const options = choice ? choiceOptions(choice, faction, list?.detachmentNames) : []
    return [
      choiceRow(choice, pick, options, faction, list?.detachmentNames),
      ...detachmentRowsFor(pick, faction, list?.detachmentNames),
    ]
  })
}
