/*
 * Loads the team data when it is first asked for and keeps it in `read`, through which the lookups
 * here go. Callers get the shared objects themselves, not copies, so changing one would change it
 * for everybody.
 */
import { trk } from '@/i18n/tr'
import type { KTAlliance, KTOperative, KTTeam } from './records'

interface KillTeamData {
  weaponRules: string[]
  universalEquipment: string[]
  teams: KTTeam[]
}

let read: KillTeamData | undefined

/** The whole data set, loaded on first use. */
export function killTeamData(): KillTeamData {
  if (!read) {
    // The file is an array of JSON strings: the first holds the lists common to all teams, each
    // further one a team.
    const [head, ...teams]: string[] = require('./teams.json')
    read = { ...JSON.parse(head!), teams: teams.map((team) => JSON.parse(team)) }
  }
  return read!
}

export const ktTeams = (): readonly KTTeam[] => killTeamData().teams

/**
 * An empty or unknown id gives undefined.
 */
export const ktTeam = (id: string | undefined): KTTeam | undefined =>
  id ? ktTeams().find((team) => team.id === id) : undefined

export const ktOperative = (team: KTTeam | undefined, id: string | undefined): KTOperative | undefined =>
  id ? team?.operatives.find((op) => op.id === id) : undefined

export const ktUniversalEquipment = (): readonly string[] => killTeamData().universalEquipment

export const KT_ALLIANCES: readonly { id: KTAlliance; name: string }[] = [
  { id: 'imperium', name: trk('Imperium') },
  { id: 'chaos', name: trk('Chaos') },
  { id: 'xenos', name: trk('Xenos') },
]

/** The publisher's own page with the rules of every team. */
export const KT_FREE_RULES_URL = 'https://www.warhammer-community.com/en-gb/downloads/kill-team/'
