import type { Datasheet, ModelKeyword } from '@/w40k/data/records'
import { rosterEdition } from '@/w40k/data/registry'
import { memoByUnit } from '../memoByUnit'
import type { Roster, RosterUnit } from '../records'
import { unitData } from '../unitData'
import { detachmentAllyRule, type ListAllyRule } from './allies/listAllies'
import { bodyguardOf } from './attachment/attachment'
import { type DatasheetBans, datasheetBans, enhancementBans } from './cards/cardBans'
import { modelKeywordRows } from './grants/carriedKeywords'
import { fieldedDatasheet } from './muster'
import { isOpenPlay } from './openPlay'
import { CHARACTER_GRANT_DETACHMENTS, grantsCharacterKeyword } from './warlord'

/** A unit's status in its army: whether it is an ally, a Character, or able to be the Warlord. */
export interface UnitStatusInList {
  /**
   * The unit's datasheet, with the keywords that follow from the player's choices. Absent if the game data no longer
   * has the unit.
   */
  data?: Datasheet
  modelKeywords: ModelKeyword[]
  isSummoned: boolean
  isBaseCharacter: boolean
  isEpicHero: boolean
  canBecomeCharacter: boolean
  characterUpgradeOn: boolean
  isCharacter: boolean
  characterGrantDet?: string
  cuCap: number
  cuCount: number
  cuAtCap: boolean
  canBeWarlord: boolean
  warlordBanReason?: string
  /**
   * Whether the unit is an ally, but neither an Imperial Agent nor from the faction that the list's ally rule admits.
   */
  plainAlly: boolean
  /** The list's ally rule, if it applies to this unit. */
  bindingRule?: ListAllyRule
  detachmentAlly: boolean
  bans: DatasheetBans
}

const AGENTS = 'imperial-agents'

const usesGrant = (unit: RosterUnit) => Boolean(unit.characterUpgrade || unit.enhancementName || unit.warlord)

function allyStanding(roster: Roster, unit: RosterUnit) {
  const { alliedFactionId } = unit
  const rule = detachmentAllyRule(roster.factionId, roster.detachmentNames, rosterEdition(roster))
  const detachmentAlly = Boolean(alliedFactionId && alliedFactionId === rule?.factionId)
  const joinedToAlly =
    !alliedFactionId && Boolean(rule) && bodyguardOf(roster, unit)?.alliedFactionId === rule?.factionId
  return {
    detachmentAlly,
    plainAlly: Boolean(alliedFactionId) && alliedFactionId !== AGENTS && !detachmentAlly,
    ...(rule && (detachmentAlly || joinedToAlly) && { bindingRule: rule }),
  }
}

/** The first chosen detachment that can make this datasheet a Character, with its limit and how many units use it. */
function characterGrant(roster: Roster, data: Datasheet | undefined) {
  const name = roster.detachmentNames.find(
    (detachment) => CHARACTER_GRANT_DETACHMENTS.has(detachment) && grantsCharacterKeyword([detachment], data),
  )
  if (!name) return { cuCap: 0, cuCount: 0 }
  return {
    characterGrantDet: name,
    cuCap: CHARACTER_GRANT_DETACHMENTS.get(name)?.cap ?? 0,
    cuCount: roster.units.filter(
      (unit) => usesGrant(unit) && grantsCharacterKeyword([name], unitData(roster, unit)),
    ).length,
  }
}

export const unitStatusInList = memoByUnit((roster, unit): UnitStatusInList => {
  const edition = rosterEdition(roster)
  const { detachmentNames } = roster
  const data = fieldedDatasheet(roster, unit)
  const keywords = data?.keywords ?? []
  const modelKeywords = modelKeywordRows(data)
  const isSummoned = keywords.includes('Summoned')
  const isBaseCharacter = [...keywords, ...modelKeywords.map(({ keyword }) => keyword)].includes('Character')
  const canBecomeCharacter =
    !unit.alliedFactionId && !isBaseCharacter && grantsCharacterKeyword(detachmentNames, data)
  const characterUpgradeOn = canBecomeCharacter && usesGrant(unit)
  const isCharacter = isBaseCharacter || characterUpgradeOn
  const grant = characterGrant(roster, data)
  const ally = allyStanding(roster, unit)
  const bans = {
    ...datasheetBans(detachmentNames, data, edition, unit.alliedFactionId),
    ...enhancementBans(roster, unit),
  }
  const ledByOwnFaction = ally.detachmentAlly && Boolean(ally.bindingRule?.warlordFromOwnFaction)
  return {
    ...(data && { data }),
    modelKeywords,
    isSummoned,
    isBaseCharacter,
    isEpicHero: keywords.includes('Epic Hero'),
    canBecomeCharacter,
    characterUpgradeOn,
    isCharacter,
    ...grant,
    cuAtCap: !isOpenPlay(roster) && !characterUpgradeOn && grant.cuCount >= grant.cuCap,
    canBeWarlord: !ally.plainAlly && isCharacter && !isSummoned && !bans.warlord && !ledByOwnFaction,
    ...(bans.warlord && isCharacter && { warlordBanReason: bans.reason }),
    ...ally,
    bans,
  }
})
