/*
 * Finds the keyword choice that a list's detachments add to a unit's datasheet, and the option the
 * unit has taken from it. rosterDatasheet looks up the datasheet and lets musterChoiceFor attach
 * the first detachment choice that suits the unit. chosenKeyword goes through that lookup, but
 * chosenKeywordOption and missingKeywordChoice read only the datasheet they are given, so a
 * detachment's choice counts there only if the caller passes the result of rosterDatasheet.
 */
import { norm } from '@/basics/names'
import type { Datasheet, Detachment, KeywordChoice } from '@/w40k/data/records'
import { rosterEdition } from '@/w40k/data/registry'
import type { Roster, RosterUnit } from '../records'
import { unitData } from '../unitData'
import { cardKeywords } from './cards/cardKeywords'
import { rosterDetachments } from './roles'
import { keywordPhrasesOfFaction } from './warlord'

export const sameName = (wanted: string) => (name: string) => norm(name) === norm(wanted)

function musterChoiceFor(
  datasheet: Datasheet | undefined,
  detachments: readonly Detachment[],
  armyPhrases: readonly string[],
): KeywordChoice | undefined {
  if (!datasheet || datasheet.keywordChoice) return undefined
  const own = new Set([...cardKeywords(datasheet), ...armyPhrases, datasheet.role ?? ''].map(norm))
  const has = (keyword: string) => own.has(norm(keyword))
  for (const { musterKeyword: choice } of detachments) {
    // All keywords in `units` must be present; a choice without `units` is open to every
    // datasheet.
    if (!choice || (choice.units && !choice.units.every(has))) continue
    // A unit that already has one of the options has nothing to choose.
    if (choice.except?.some(has) || choice.options.some(has)) continue
    const barred = new Map(Object.entries(choice.barred ?? {}))
    const options = choice.options.filter((option) => !barred.get(option)?.some(has))
    // If every option is barred, the search goes on to the next detachment instead of offering an
    // empty choice.
    if (options.length) return { name: choice.name, options }
  }
  return undefined
}

/** The unit's datasheet with the keyword choice that the list's detachments offer it. */
export function rosterDatasheet(roster: Roster, unit: RosterUnit): Datasheet | undefined {
  const datasheet = unitData(roster, unit)
  if (!datasheet || datasheet.keywordChoice) return datasheet
  const detachments = rosterDetachments(roster).filter((detachment) => detachment.musterKeyword)
  if (!detachments.length) return datasheet
  const phrases = keywordPhrasesOfFaction(rosterEdition(roster), unit.alliedFactionId ?? roster.factionId)
  const keywordChoice = musterChoiceFor(datasheet, detachments, phrases)
  // The choice goes on a copy, so the datasheet that was looked up stays unchanged.
  return keywordChoice ? { ...datasheet, keywordChoice } : datasheet
}

/**
 * Gives the option as the datasheet spells it, or undefined when the stored choice is no longer
 * offered.
 */
export const chosenKeywordOption = (datasheet: Datasheet | undefined, chosen: string | undefined) =>
  chosen ? datasheet?.keywordChoice?.options.find(sameName(chosen)) : undefined

export const chosenKeyword = (roster: Roster, unit: RosterUnit): string | undefined =>
  unit.keywordChoice ? chosenKeywordOption(rosterDatasheet(roster, unit), unit.keywordChoice) : undefined

/** The keyword choice that the unit still has to make. */
export const missingKeywordChoice = (
  datasheet: Datasheet | undefined,
  unit: RosterUnit,
): KeywordChoice | undefined =>
  chosenKeywordOption(datasheet, unit.keywordChoice) === undefined ? datasheet?.keywordChoice : undefined
