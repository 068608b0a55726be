import { useMemo } from 'react'
import { useBattleEngine } from '@/w40k/battle/BattleEngineProvider'
import { useBattles } from '@/w40k/battle/BattlesProvider'
import { sheetShareFor } from '@/w40k/battle/rules/sheetMarks'
import { useDatasheetsOf } from '@/w40k/data/downloads'
import { useEditionId } from '@/w40k/data/edition'
import type { EditionId } from '@/w40k/data/records'
import { getUnit } from '@/w40k/data/registry'
import { isReferenceRoute, spawnedView } from '@/w40k/datasheets/derived/spawned'
import { deriveUnitView } from '@/w40k/datasheets/derived/unitView'
import { sharedArmyToRoster } from '@/w40k/lists/armyAsList'
import type { SharedArmy } from '@/w40k/lists/armyRecord'
import { useRosters } from '@/w40k/lists/RostersProvider'
import type { Roster } from '@/w40k/lists/records'
import { viewedArmy } from '@/w40k/screens/shared/viewedArmies'
import { type BattleSheetRoute, battleChoicesIn, datasheetBattleData } from './datasheetBattleData'
import type { ShownDatasheet } from './sheet'

/** What a datasheet is opened with: the parameters of its route. */
export type SheetParams = BattleSheetRoute & {
  id?: string
  faction?: string
  /** Defaults to the edition that the app is showing. */
  edition?: EditionId
  /** One of the user's lists, and the unit's entry in it. */
  roster?: string
  uid?: string
  /** Key of another player's army, if the unit is from that army instead of `roster`. */
  view?: string
}

interface Opened {
  sheet?: ShownDatasheet
  /** The user's own list. */
  own?: Roster
  /** Another player's army. */
  army?: SharedArmy
  /** Whether the sheet was opened for another player's army, even if that is no longer available. */
  fromShare: boolean
  /** Whether the sheet was opened from a battle that is still loading. */
  waits: boolean
}

const holds = ({ units }: Roster, uid: string | undefined): boolean => units.some((unit) => unit.uid === uid)

export function useShownDatasheet(params: SheetParams): Opened {
  const { id, faction, edition: asked, roster, uid, view, opp } = params
  const shown = useEditionId()
  const waits = useBattles(({ loaded }) => !loaded) && (params.battle === '1' || opp === '1')
  const edition = asked ?? shown
  const version = useDatasheetsOf(edition)
  const viewed = viewedArmy(view)
  const inBattle = useBattleEngine(({ session }) =>
    opp === '1' ? sheetShareFor(session, params.army) : undefined,
  )
  const army = viewed ?? inBattle
  const fromShare = opp === '1' || viewed !== undefined
  const listed = useRosters((state) => (roster && !fromShare ? state.getRoster(roster) : undefined))
  /** The battle's copy of the list, if the list or the unit has been deleted since. It can't be edited. */
  const kept = useBattleEngine(({ ownList }) => {
    if (fromShare || !ownList || ownList.id !== roster) return undefined
    return !listed || (!holds(listed, uid) && holds(ownList, uid)) ? ownList : undefined
  })
  const own = kept ? undefined : listed
  const list = army ? sharedArmyToRoster(army) : (own ?? kept)

  const battle = useBattleEngine((engine) => datasheetBattleData(params, engine, list))
  const { side, list: markList, reads, writes, own: ownBattle, onTable } = battle
  const play = useMemo(
    () => ({ side, list: markList, reads, writes, own: ownBattle }),
    [side, markList, reads, writes, ownBattle],
  )
  const { round, twist, destroyed, choices } = battle
  // biome-ignore lint/correctness/useExhaustiveDependencies: the datasheets change with `version`
  const sheet = useMemo(() => {
    const unit = id && faction ? getUnit(edition, faction, id) : undefined
    if (!unit || !faction) return undefined
    const reference = isReferenceRoute(params)
    const listUnit = reference ? undefined : list?.units.find((entry) => entry.uid === uid)
    const place = {
      edition,
      factionId: faction,
      unit,
      list,
      listUnit,
      own: !fromShare && !kept,
      reference,
      play,
      onTable,
    }
    const derived = reference
      ? spawnedView({ edition, factionId: faction, data: unit })
      : deriveUnitView({
          edition,
          factionId: faction,
          unit,
          roster: list,
          rosterUnit: listUnit,
          battleChoices: battleChoicesIn(choices),
          round,
          twist,
          destroyed,
          destroyedList: play.list,
          settled: params.battle === '1' || opp === '1',
        })
    return { ...place, view: derived }
  }, [
    edition,
    faction,
    id,
    uid,
    params.spawned,
    list,
    fromShare,
    kept,
    play,
    onTable,
    round,
    twist,
    destroyed,
    choices,
    version,
  ])
  return { sheet, own: own ?? kept, army, fromShare, waits }
}
