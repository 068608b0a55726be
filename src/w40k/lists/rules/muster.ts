/*
 * Works out which keywords a unit has in its list, beyond those printed on its datasheet.
 * `unitWithChosenKeyword` adds carried and chosen keywords to a datasheet, and `mismatchedLeaders`
 * uses that to find leaders whose mark differs from their squad's. `musteredKeywords` goes
 * further: it collects gains and losses from wargear, attachment, allies, Enhancements and
 * detachments, and reports the difference from the printed keywords. Datasheets aren't modified;
 * changed ones are returned as copies.
 */
import { lowerKey } from '@/basics/names'
import { findEnhancementFor } from '@/w40k/data/enhancements'
import type { Datasheet } from '@/w40k/data/records'
import { rosterEdition, rosterFaction } from '@/w40k/data/registry'
import type { Roster, RosterUnit, UnitComp } from '../records'
import { unitData } from '../unitData'
import { allyRuleFor, detachmentsAffecting } from './allies/listAllies'
import { changesWhileAttached } from './attachment/attachedModel'
import { chosenKeyword, chosenKeywordOption, rosterDatasheet, sameName } from './chosenKeyword'
import {
  carriedKeywordChanges,
  equippedKeyword,
  fieldedModelKeywords,
  unitAsCarried,
  withKeywordChanges,
} from './grants/carriedKeywords'
import { rosterDetachments } from './roles'
import { conferredKeywords, isCharacterUpgraded, keywordPhrasesOfFaction, rosterWarlord } from './warlord'

/**
 * Lets callers that surely have a datasheet use the result without checking for undefined.
 */
export function unitWithChosenKeyword(
  datasheet: Datasheet,
  chosen: string | undefined,
  comp: UnitComp | undefined,
  tierIndex: number,
): Datasheet
export function unitWithChosenKeyword(
  datasheet: Datasheet | undefined,
  chosen: string | undefined,
  comp: UnitComp | undefined,
  tierIndex: number,
): Datasheet | undefined
export function unitWithChosenKeyword(
  datasheet: Datasheet | undefined,
  chosen: string | undefined,
  comp: UnitComp | undefined,
  tierIndex: number,
): Datasheet | undefined {
  if (!datasheet) return undefined
  const carried = unitAsCarried(datasheet, comp, tierIndex)
  // If the datasheet offers a choice, only the saved choice counts, and an invalid or absent one
  // adds nothing. Without a choice, the mark comes from the equipped option.
  const keyword = datasheet.keywordChoice
    ? chosenKeywordOption(datasheet, chosen)
    : equippedKeyword(datasheet, comp)
  // The names are compared loosely, so a keyword that is already there isn't added a second time.
  if (!keyword || carried.keywords.some(sameName(keyword))) return carried
  return { ...carried, keywords: [...carried.keywords, keyword] }
}

/** The datasheet of a list's unit as it takes the field: with its chosen keyword and what it carries. */
export const fieldedDatasheet = (roster: Roster, unit: RosterUnit): Datasheet | undefined =>
  unitWithChosenKeyword(rosterDatasheet(roster, unit), unit.keywordChoice, unit.comp, unit.tierIndex)

export interface LeaderMismatch {
  leader: RosterUnit
  squad: RosterUnit
  /** What both units must have in common: "Mark of Chaos". */
  name: string
  /**
   * Several marks of one unit are joined as "A / B".
   */
  leaderHas: string
  squadHas: string
}

/**
 * Only the first detachment whose keyword leaders must share is considered. Without one, no pair
 * can mismatch.
 */
export function mismatchedLeaders(roster: Roster): LeaderMismatch[] {
  const choice = rosterDetachments(roster).find((entry) => entry.musterKeyword?.leadersShare)?.musterKeyword
  if (!choice) return []
  // Returns the options in the spelling of the choice, not of the datasheet, so that the marks of
  // two units can be compared with a plain `includes`.
  const marksOf = (unit: RosterUnit) => {
    const keywords = fieldedDatasheet(roster, unit)?.keywords ?? []
    return choice.options.filter((option) => keywords.some(sameName(option)))
  }
  return roster.units.flatMap((leader) => {
    const squad = roster.units.find((unit) => unit.uid === leader.attachedToUid)
    if (!squad) return []
    const [leaderHas, squadHas] = [marksOf(leader), marksOf(squad)]
    // One common mark is enough. A unit without marks is passed over, because there is nothing to
    // contradict.
    if (!leaderHas.length || !squadHas.length || leaderHas.some((mark) => squadHas.includes(mark))) return []
    return [
      { leader, squad, name: choice.name, leaderHas: leaderHas.join(' / '), squadHas: squadHas.join(' / ') },
    ]
  })
}

/**
 * `gained` and `lost` are measured against the printed keywords. Those that come from the unit's
 * models appear in `keywords` but not in `gained`.
 */
export interface MusteredKeywords {
  keywords: string[]
  gained: string[]
  lost: string[]
}

/**
 * Builds up `gains` step by step, and its order shows in the result. `leaderGains` lets the caller
 * add keywords that a leader gives, since only the unit's own attachment to a host is examined
 * here.
 */
export function musteredKeywords(
  roster: Roster,
  unit: RosterUnit,
  datasheet: Datasheet | undefined = rosterDatasheet(roster, unit),
  leaderGains: readonly string[] = [],
): MusteredKeywords {
  if (!datasheet) return { keywords: [], gained: [], lost: [] }
  const edition = rosterEdition(roster)
  const faction = rosterFaction(roster)
  const host = roster.units.find(({ uid }) => uid === unit.attachedToUid)
  // What the unit carries, followed by what changes beside its host. Without a host the list of
  // host keywords is empty.
  const changes = [
    carriedKeywordChanges(datasheet, unit.comp, unit.tierIndex, unit.wargear),
    ...changesWhileAttached(datasheet, (host && unitData(roster, host)?.keywords) ?? []),
  ]
  const losses = changes.flatMap((change) => change.losses)
  const gains = [...changes.flatMap((change) => change.gains), ...leaderGains]
  const chosen = chosenKeyword(roster, unit)
  if (chosen) gains.push(chosen)
  const { alliedFactionId: ally } = unit
  if (ally) gains.push(...(allyRuleFor(roster, ally)?.ownKeywords ?? []))
  if (isCharacterUpgraded(roster.detachmentNames ?? [], datasheet, unit)) gains.push('Character')
  const items = [
    findEnhancementFor(
      faction,
      roster.detachmentNames,
      unit.enhancementName,
      'Enhancement',
      unit.enhancementDetachment,
    ),
    findEnhancementFor(faction, roster.detachmentNames, unit.upgradeName, 'Upgrade'),
  ]
  gains.push(...items.flatMap((found) => found?.item.grantsKeywords ?? []))
  // A keyword that the unit loses must not return by way of its models.
  const lostKeys = new Set(losses.map(lowerKey))
  const ofModels = fieldedModelKeywords(datasheet, unit.comp, unit.tierIndex).filter(
    (keyword) => !lostKeys.has(lowerKey(keyword)),
  )
  // An interim state, because detachment rules choose units by the keywords they have by now. A
  // Chosen with the Nurgle mark has to have Nurgle here for a grant to "Nurgle Chosen" to add
  // Battleline.
  const soFar = withKeywordChanges(datasheet, { gains: [...gains, ...ofModels], losses })
  const phrases = keywordPhrasesOfFaction(edition, ally ?? roster.factionId)
  gains.push(...conferredKeywords(detachmentsAffecting(roster, ally), soFar, phrases, rosterWarlord(roster)))
  // Start again from the printed datasheet with the completed gains. The keywords of models are
  // left out, so that they don't count as gained.
  const mustered = withKeywordChanges(datasheet, { gains, losses }).keywords
  // An untouched array means that nothing changed. It is the datasheet's own array, so callers
  // must not modify it.
  if (mustered === datasheet.keywords && !ofModels.length) return { keywords: mustered, gained: [], lost: [] }
  const printed = new Set(datasheet.keywords.map(lowerKey))
  const final = new Set(mustered.map(lowerKey))
  // With Infantry printed and Nurgle and Fly added, `keywords` has all three, `gained` has the
  // last two and `lost` is empty.
  return {
    keywords: [...mustered, ...ofModels.filter((keyword) => !final.has(lowerKey(keyword)))],
    gained: mustered.filter((keyword) => !printed.has(lowerKey(keyword))),
    lost: datasheet.keywords.filter((keyword) => !final.has(lowerKey(keyword))),
  }
}
