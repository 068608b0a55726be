import { primaryInfo } from '@/w40k/battle/rules/cards/primaryMissions'
import { layoutsForDispositions } from '@/w40k/boards/layouts'
import type { TerrainLayout } from '@/w40k/boards/records'
import { DISPOSITIONS, type Disposition, type PrimaryMission } from '@/w40k/data/missions'
import { primaryMissionFor } from '@/w40k/data/primaryMissions'

/** Both players' primary missions and the terrain layouts, as given by their Force Dispositions. */
export interface MissionPairing {
  mine?: string
  theirs?: string
  /** Whether both armies have the same disposition. */
  mirror: boolean
  mineInfo?: PrimaryMission
  theirsInfo?: PrimaryMission
  layouts: TerrainLayout[]
}

const infoOf = (mission: string | undefined) => (mission === undefined ? undefined : primaryInfo(mission))

export function missionPairing(mine: Disposition, theirs: Disposition): MissionPairing {
  const [own, other] = [primaryMissionFor(mine, theirs), primaryMissionFor(theirs, mine)]
  return {
    mine: own,
    theirs: other,
    mirror: mine === theirs,
    mineInfo: infoOf(own),
    theirsInfo: infoOf(other),
    layouts: layoutsForDispositions(mine, theirs),
  }
}

export interface MissionRowEntry {
  them: Disposition
  mine?: string
  theirs?: string
}

/** Both sides' missions when this disposition meets each of the dispositions, including itself. */
export const missionRow = (mine: Disposition): MissionRowEntry[] =>
  DISPOSITIONS.map((them) => ({
    them,
    mine: primaryMissionFor(mine, them),
    theirs: primaryMissionFor(them, mine),
  }))
